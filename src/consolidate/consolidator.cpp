#include "consolidate/consolidator.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/log.h"
#include "base/text.h"
#include "consolidate/ask.h"
#include "consolidate/error.h"
#include "consolidate/projection.h"
#include "consolidate/prompt_sections.h"
#include "consolidate/session_page.h"
#include "core/clip.h"
#include "core/page_path.h"
#include "store/project_snapshot.h"

namespace orvane::consolidate {
namespace {

constexpr log::Target log_consolidator{"orvane_consolidate::consolidator"};

using Kind = ConsolidateError::Kind;

// How many characters a request may have.
std::size_t longest_request(const ConsolidationSettings& settings) {
  constexpr double characters_per_token = 3, most = 1e12;
  const double characters = static_cast<double>(settings.max_input_tokens) * characters_per_token;
  return static_cast<std::size_t>(std::clamp(characters * settings.input_token_safety_margin, 0.0, most));
}

// The titles that the owner's own agents see too.
std::vector<std::string> other_titles(db::Connection& db, const sessions::Session& session) {
  constexpr std::uint64_t most = 16;
  Reader reader{{.is_unrestricted = true}, {.sees_all = false, .owner = session.owner}, {}};
  if (const auto own = session.actor().slot_namespace())
    reader.own_slots = fmt::format("{}{}/", page_path::slots, *own);
  const std::string own_path = page_path::of_session(session.id);
  std::vector<std::string> titles;
  for (SnapshotPage& page : recent_pages(db, session.scope, reader, most))
    if (page.path != own_path) titles.push_back(std::move(page.title));
  return titles;
}

std::vector<std::string> tags_of(const json::Value& frontmatter) {
  std::vector<std::string> tags;
  const json::Value* listed = json::find(frontmatter, "tags");
  if (listed && listed->is_array())
    for (const json::Value& tag : listed->get_array())
      if (tag.is_string()) tags.emplace_back(tag.get_string());
  return tags;
}

}  // namespace

struct Consolidator::Material {
  std::optional<pages::Page> page{};
  bool stays = false;
  llm::Request request{};
  std::vector<Uuid> covered{};
  llm::CallScope call_scope{};
};

std::optional<std::string> Consolidator::preferences(db::Connection& db,
                                                     const ConsolidationRequest& request) const {
  constexpr std::size_t most = 2000;
  constexpr std::string_view note = "\n[truncated]";
  std::string wanted;
  if (request.instructions) {
    wanted = *request.instructions;
  } else if (auto page = pages::latest(db, request.session.scope, "_prompts/consolidation.md")) {
    if (!page->is_expired()) wanted = std::move(page->body);
  }
  wanted = sanitizer_.clean(wanted);
  if (text::count_code_points(wanted) > most)
    wanted = fmt::format("{}{}", first_characters(wanted, most - note.size()), note);
  const std::string_view text = text::trim(wanted);
  return text.empty() ? std::nullopt : std::optional(std::string(text));
}

Consolidator::Material Consolidator::gather(db::Connection& db, const ConsolidationRequest& request) const {
  const sessions::Session& session = request.session;
  Material material{.page = pages::latest(db, session.scope, page_path::of_session(session.id))};
  material.stays = material.page && is_own_work(db, session, *material.page);
  if (material.stays) return material;

  const std::string header =
      fmt::format("Session id: {}\nObservations (in order):\n\n", session.id.text());
  const std::size_t fixed = text::count_code_points(header) + text::count_code_points(page_prompt()) +
                            schema_length(CompiledPage::table()) + reserve;
  const std::size_t longest = longest_request(settings_);
  constexpr std::size_t most_beside = 20'000;
  std::size_t beside = std::min({longest / 20, left_of(longest, fixed + reserve), most_beside});
  const auto take = [&](std::string section) {
    beside = left_of(beside, text::count_code_points(section));
    return section;
  };
  const std::string wishes = take(preferences_section(preferences(db, request), beside / 2));
  const std::string titles = take(titles_section(other_titles(db, session), beside / 2));
  const std::string present = take(present_page_section(material.page ? material.page->body : "", beside));

  const std::size_t used = text::count_code_points(wishes + titles + present);
  auto projection = project(db, {session.id, session.scope},
                            {.purpose = "single-page consolidation",
                             .budget = left_of(longest, fixed + used),
                             .keeps_literals = settings_.verbatim_residue});
  if (!projection) throw ConsolidateError(Kind::empty_session, session.id.text());
  material.covered = std::move(projection->covered);
  material.request = {.system = in_language(page_prompt(), settings_.output_language),
                      .messages = {{llm::Role::user, wishes + present + titles + header + projection->text}},
                      .max_tokens = settings_.max_output_tokens,
                      .temperature = 0.2f};
  return material;
}

SessionOutcome Consolidator::consolidate(const ConsolidationRequest& request) {
  const sessions::Session& session = request.session;
  const std::string path = page_path::of_session(session.id);
  const projects::Project project =
      store_.read([&](db::Connection& db) { return projects::require(db, session.scope); });
  // Before anything is paid for.
  admission_.admit({.workspace = project.workspace_name,
                    .project = project.name,
                    .actor = request.caller.actor,
                    .op = AdmissionOp::consolidate,
                    .skipped_webhooks = request.caller.skipped_webhooks},
                   path);
  if (request.is_preview) return {SessionOutcome::What::previewed, path};

  Material material = store_.read([&](db::Connection& db) { return gather(db, request); });
  if (material.stays) return write(request, {}, std::move(material));
  log_consolidator.debug("consolidating session", {{"session", session.id.text()},
                                                   {"provider", model_.name()},
                                                   {"model", model_.model()}});
  const llm::Call call{.workload = llm::Workload::consolidation,
                       .scope = {project.workspace_name, project.name, session.actor().user},
                       .stop = request.stop,
                       .is_awaited = request.is_awaited};
  CompiledPage page = ask<CompiledPage>(model_, material.request, call);
  if (text::is_blank(page.title) || text::is_blank(page.body_markdown))
    throw ConsolidateError(Kind::serde, "the page has no title or no text");
  return write(request, std::move(page), std::move(material));
}

SessionOutcome Consolidator::write(const ConsolidationRequest& request, CompiledPage compiled, Material material) {
  const sessions::Session& session = request.session;
  const std::string path = page_path::of_session(session.id);
  for (int tries_left = 3; tries_left > 0; --tries_left) {
    if (material.stays) {
      pages::Page& page = *material.page;
      return {SessionOutcome::What::kept, path, std::move(page.title), std::move(page.body),
              tags_of(page.frontmatter), page.id};
    }
    PageWrite page = store_.read([&](db::Connection& db) { return page_write(db, session, compiled); });
    page.evidence = {{PageEvidenceKind::session, session.id.text(), material.covered}};
    SessionOutcome outcome{SessionOutcome::What::written, path, *page.title, page.body, compiled.tags};
    const pages::Seen seen{material.page ? std::optional(material.page->id) : std::nullopt};
    const Wiki::Outcome written = wiki_.write_all({{std::move(page), seen}}, request.caller);
    if (const auto* versions = std::get_if<std::vector<Uuid>>(&written)) {
      outcome.version = versions->front();
      wiki_.history().checkpoint(fmt::format("consolidate(session {}): {}", session.id.text().substr(0, 8),
                                             first_characters(outcome.title, 60)));
      log_consolidator.info("session consolidated via LLM",
                            {{"session", session.id.text()}, {"page", outcome.version->text()}});
      return outcome;
    }
    // Somebody has written the page meanwhile. Rules may have, because the session went on.
    store_.read([&](db::Connection& db) {
      material.page = pages::latest(db, session.scope, path);
      material.stays = material.page && is_own_work(db, session, *material.page);
    });
  }
  throw ConsolidateError(Kind::session_page_contended, session.id.text());
}

}  // namespace orvane::consolidate
