#include "knowledge/sessions/topic_pages.h"

#include <algorithm>
#include <fmt/format.h>
#include <map>

#include "base/log.h"
#include "base/text.h"
#include "core/excerpt.h"
#include "core/page_metadata.h"
#include "core/page_path.h"
#include "core/title_key.h"
#include "knowledge/people_said.h"
#include "knowledge/sessions/link_guard.h"
#include "knowledge/sessions/page.h"
#include "knowledge/sessions/page_slug.h"
#include "store/pages/listing.h"
#include "wiki/links.h"

namespace orvane::knowledge {
namespace {

constexpr log::Target log_consolidator{"orvane_consolidate::consolidator"};

constexpr std::string_view rules = "_rules/";

class Acceptance {
 public:
  Acceptance(db::Connection& db, const TopicContext& context) : db_(db), context_(context) {}

  void consider(const TopicPage& page) {
    const std::string title = text::is_blank(page.title)
                                  ? page_title({}, page.body_markdown, page.path)
                                  : usable_title(page.title);
    const bool is_rule = page.kind == TopicKind::rule || page.path.starts_with(rules);
    const bool is_refused_rule =
        is_rule &&
        (context_.is_by_tools_alone ||
         !is_from_people(db_, {context_.session}, {.texts = {page.body_markdown}}));
    std::string path = is_refused_rule ? free_path("gotchas/", title)
                       : is_rule       ? free_path(rules, title)
                                       : page_path::of_proposal(page.path);
    if (is_refused_rule)
      log_consolidator.warn(
          "refused _rules/ emission from tool_result-only observations; downgraded to gotchas/",
          {{"session", context_.session.id.text()}, {"downgraded_path", path}});
    if (path.starts_with(page_path::slots))
      path = page_path::for_writing(path, context_.own_slots).value_or("");
    if (const std::string_view fault = fault_of(path); !fault.empty()) {
      log_consolidator.warn("skipped consolidation page update",
                            {{"path", page.path}, {"reason", fault}});
      return;
    }
    if (const auto named = wiki_link_path(page.path); named && *named != path)
      moved_[*named] = path;
    titles_[path] = title_key(title);
    writes_.push_back(write_of(page,
                               is_refused_rule ? TopicKind::gotcha
                               : is_rule       ? TopicKind::rule
                                               : page.kind,
                               title, std::move(path)));
  }

  std::vector<GuardedWrite> take() {
    std::set<std::string> arriving;
    for (const GuardedWrite& write : writes_) arriving.insert(write.page.path);
    for (GuardedWrite& write : writes_) {
      PageWrite& page = write.page;
      if (!moved_.empty()) page.body = retarget_wiki_links(page.body, moved_);
      remove_dead_links(db_, page.scope, page.path, page.body, page.frontmatter, arriving);
    }
    return std::move(writes_);
  }

 private:
  // Two rules may have names that begin alike; none of them takes the place of the other.
  std::string free_path(std::string_view folder, std::string_view title) const {
    const std::string slug = page_slug(title);
    std::string path = fmt::format("{}{}.md", folder, slug);
    const auto other = titles_.find(path);
    const auto present = pages::latest(db_, context_.session.scope, path);
    const bool is_taken = (other != titles_.end() && other->second != title_key(title)) ||
                          (present && title_key(present->title) != title_key(title));
    return is_taken ? fmt::format("{}{}-{}.md", folder, slug, title_hash(title)) : path;
  }

  // Why nothing may be written there. Empty where something may.
  std::string_view fault_of(const std::string& path) const {
    if (path.empty()) return "it is somebody else's slot";
    if (page_path::fault(path)) return "its path is invalid";
    // All are written or none: one that can't be would take the others with it.
    if (path.find(".md/") != path.npos) return "its folder has the name of a page";
    const auto is_same_file = [&](const auto& other) {
      return page_path::key(other.first) == page_path::key(path);
    };
    if (std::ranges::any_of(titles_, is_same_file)) return "another update has its path";
    if (pages::twin(db_, context_.session.scope, path))
      return "another page has this path but for letter case or accents";
    const bool is_own = path == page_path::of_session(context_.session.id);
    if (path.starts_with("sessions/") && !is_own) return "it sums up another session";
    const bool is_slot = path.starts_with(page_path::slots);
    // What is in the other folders steers the server, or was made by it.
    if (path.starts_with('_') && !is_slot && !path.starts_with(rules))
      return "its folder is reserved";
    const auto present = pages::latest(db_, context_.session.scope, path);
    if (is_slot) {
      if (context_.is_by_tools_alone) return "nobody but tools asked for it";
      return present && slot_kind(db_, *present) == SlotKind::invariant ? "the slot is invariant"
                                                                        : "";
    }
    if (!present) return "";
    if (present->pinned) return "the existing page is pinned";
    if (is_own)
      return is_own_work(db_, context_.session, *present) ? "a person or an agent wrote the page"
                                                          : "";
    return is_by_model_alone(db_, *present) ? "" : "a person or an agent wrote the page";
  }

  GuardedWrite write_of(const TopicPage& page, TopicKind kind, const std::string& title,
                        std::string path) const {
    const sessions::Session& session = context_.session;
    const auto seen = context_.seen.find(path);
    const pages::Seen condition{seen == context_.seen.end() ? std::nullopt
                                                            : std::optional(seen->second)};
    if (path == page_path::of_session(session.id))
      return {page_write(db_, session,
                         {title, page.body_markdown, page.tags, page.summary, page.relations}),
              condition};

    json::Object frontmatter = {{"title", title}, {"kind", record::name(kind)}};
    if (auto summary = usable_summary(page.summary, title))
      frontmatter["summary"] = *std::move(summary);
    if (const auto tags = usable_tags(page.tags); !tags.empty())
      frontmatter["tags"] = record::to_json(tags);
    if (const auto entities = normalize_entities(page.entities); !entities.empty())
      frontmatter["entities"] = record::to_json(entities);
    if (path.starts_with(page_path::slots)) frontmatter["slot_kind"] = record::name(page.slot_kind);
    frontmatter["relations"] = record::to_json(page.relations);
    frontmatter["consolidated"] = true;
    return {{.scope = session.scope,
             .path = std::move(path),
             .body = page.body_markdown,
             .title = title,
             .frontmatter = std::move(frontmatter),
             .tier = page.tier,
             .keeps_properties = true,
             .trust = TrustClass::model_generated},
            condition};
  }

  db::Connection& db_;
  const TopicContext& context_;
  std::vector<GuardedWrite> writes_;
  std::map<std::string, std::string> titles_;  // by path
  std::map<std::string, std::string> moved_;   // where links of the model mean to lead
};

}  // namespace

SlotKind slot_kind(db::Connection& db, const pages::Page& slot) {
  const auto said = record::find<SlotKind>(json::text_of(slot.frontmatter, "slot_kind"));
  return said.value_or(is_by_model_alone(db, slot) ? SlotKind::state : SlotKind::invariant);
}

std::vector<GuardedWrite> acceptable(db::Connection& db, const TopicPages& pages,
                                     const TopicContext& context) {
  constexpr std::size_t most = 5;
  Acceptance acceptance(db, context);
  for (std::size_t i = 0; i < std::min(most, pages.updates.size()); ++i)
    acceptance.consider(pages.updates[i]);
  return acceptance.take();
}

const record::Names& names_of(TopicKind) {
  using enum TopicKind;
  static const record::Names names(
      "PageKind",
      {
          {rule, "rule", {}, "Project-wide constraint or convention."},
          {decision, "decision", {}, "The project chose X over Y."},
          {gotcha, "gotcha", {}, "A failure mode or surprise worth remembering."},
          {procedure, "procedure", {}, "A reusable multi-step workflow or operating procedure."},
          {fact, "fact", {}, "Anything that doesn't fit a stronger category."},
      });
  return names;
}

const record::Names& names_of(SlotKind) {
  using enum SlotKind;
  static const record::Names names(
      "SlotKind",
      {
          {invariant, "invariant", {}, "Stable context or preference. High write resistance."},
          {state, "state", {}, "Mutable current-state slot."},
      });
  return names;
}

const record::Table& TopicPage::table() {
  using P = TopicPage;
  static const auto table =
      record::Table::of<P>(
          "ConsolidatedPageUpdate",
          {
              record::required<&P::path>("path").says(
                  "Relative wiki path (`concepts/foo.md`, `decisions/0001.md`, …)."),
              record::required<&P::tier>("tier").says(
                  "Tier classification: working, episodic, semantic, or procedural."),
              record::defaulted<&P::kind>("kind").says("Semantic classification."),
              record::required<&P::title>("title").says("New page title."),
              record::required<&P::body_markdown>("body_markdown").says("New markdown body."),
              record::optional<&P::summary>("summary").says(
                  "One plain sentence describing the page. No heading, bullet, list item, or "
                  "repeated title. Omit rather than guess."),
              record::defaulted<&P::tags>("tags").says("Optional tags surfaced into frontmatter."),
              record::defaulted<&P::slot_kind>("slot_kind")
                  .says(
                      "Write-regime hint for `_slots/*.md` updates. Ignored for non-slot\npaths."),
              record::defaulted<&P::entities>("entities")
                  .says("Salient nouns this page is about — the specific technologies,\n"
                        "components, services, and files the content names."),
              record::defaulted<&P::relations>("relations").says("Typed edges to existing pages."),
          })
          .says("One update inside a multi-page consolidation batch.");
  return table;
}

const record::Table& TopicPages::table() {
  static const auto table = record::Table::of<TopicPages>(
      "ConsolidatedBatch",
      {
          record::required<&TopicPages::updates>("updates").says("Pages to create / update."),
          record::defaulted<&TopicPages::rationale>("rationale")
              .says("Brief note about *why* this batch was produced."),
      });
  return table;
}

}  // namespace orvane::knowledge
