/*
 * Turns the chunks of a plan into wiki pages with a language model. run() takes a turn for the
 * project, asks about one chunk after another and stores each answer before it asks for the next,
 * then writes all pages and, behind them, the manifest. The number of rationales gathered so far
 * is the position in the plan, for a fresh run as for a resumed one. The stored answers are
 * cleared only after the pages are written, so an error before that leaves them for a later run.
 */
#include "knowledge/bootstrap/bootstrap.h"

#include <fmt/format.h>
#include <fmt/ranges.h>
#include <optional>

#include "base/either_stop.h"
#include "base/log.h"
#include "base/text.h"
#include "core/excerpt.h"
#include "knowledge/ask.h"
#include "knowledge/sessions/compiled_page.h"
#include "knowledge/sessions/link_guard.h"
#include "knowledge/sessions/page.h"
#include "knowledge/sessions/prompt_sections.h"
#include "knowledge/whose_page.h"
#include "store/learning/bootstrap_progress.h"
#include "wiki/errors.h"

namespace orvane::knowledge {
namespace {

constexpr log::Target log_bootstrap{"orvane_consolidate::bootstrap"};

// Applied whenever a run stores an answer, not by a clock: older ones may stay until then.
constexpr Micros longest_pause = 30 * micros_per_day;

// Nobody has changed it since the last bootstrap, nor has a session said more.
bool is_from_bootstrap(db::Connection& db, const pages::Page& page) {
  // A pin or a "consolidated" property is enough to keep the page from being overwritten.
  return !page.pinned && !json::find(page.frontmatter, "consolidated") &&
         is_by_model_alone(db, page);
}

PageWrite generated_page(const Scope& project, std::string path, std::string title,
                         std::string body, const std::vector<std::string>& tags, Micros now) {
  // Has no "consolidated" property, which is what lets a later forced run recognise the page as
  // its own and replace it.
  json::Object frontmatter = {{"title", title},
                              {"tier", record::name(Tier::semantic)},
                              {"tags", record::to_json(tags)},
                              {"bootstrapped_at", rfc3339(now)}};
  return {.scope = project,
          .path = std::move(path),
          .body = std::move(body),
          .title = std::move(title),
          .frontmatter = std::move(frontmatter),
          .keeps_properties = true,
          .evidence = {{PageEvidenceKind::reconsolidation, "bootstrap"}},
          // Like everything that an agent reads in files: anybody may have written them.
          .trust = TrustClass::tool_result};
}

}  // namespace

BootstrapOutcome Bootstrapper::run(const BootstrapRun& run) {
  // Joins the caller's leaving and stop(), for the wait below and for the check between chunks.
  const EitherStop in_vain(run.gone, stopping_.get_token());
  // Held until run() returns. The manifest is looked up only after the wait, so a run sees one
  // that was written while it queued.
  const ProjectTurns::Turn turn = turns_.wait(run.project, in_vain.token());
  if (!turn) throw llm::Stopped();

  const std::string manifest(bootstrap_manifest);
  if (!run.is_forced && wiki_.read({run.project, manifest})) throw AlreadyBootstrapped();

  const std::size_t total = run.plan.chunks.size();
  // The key of the stored answers. It is made from plan, project and budget, so answers are looked
  // up only for the same combination.
  const std::string fingerprint = run.plan.fingerprint(run.project, run.budget);
  log_bootstrap.info("bootstrap LLM chunk plan",
                     {{"llm_chunks", total}, {"chunk_budget", run.budget.chunk()}});
  Answers answers = run.goes_on ? kept_answers(run, fingerprint) : Answers();
  // With 5 chunks and 2 kept answers, the loop starts at number 3, which is stored under index 2.
  while (answers.rationales.size() < total) {
    // What is paid for is kept, but nobody pays for what nobody waits for.
    if (in_vain.token().stop_requested()) throw llm::Stopped();
    const std::size_t number = answers.rationales.size() + 1;
    // Does not end when the caller leaves, only on stop(): the answer under way still arrives and
    // is stored, and the check above ends the run before the next one.
    BootstrapBatch batch = ask(run, number, answers.pages);
    // Must come before the loop below, which moves the pages out of the batch.
    wiki_.store().write("record_bootstrap_chunk", [&](db::Connection& db) {
      const Micros now = now_micros();
      bootstrap_progress::forget_before(db, now - longest_pause);
      bootstrap_progress::keep(db, fingerprint, static_cast<std::int64_t>(number - 1),
                               {json::write(record::to_json(batch.pages)), batch.rationale}, now);
    });
    for (BootstrapPage& page : batch.pages) answers.pages.add(std::move(page), number);
    answers.rationales.push_back(std::move(batch.rationale));
  }

  BootstrapOutcome outcome = write_all(run, answers);
  // The count of pages includes the manifest if that was written.
  wiki_.history().checkpoint(
      fmt::format("bootstrap: {} LLM chunk(s), ingested {} sources, wrote {} pages", total,
                  run.collected, outcome.pages_written.size()));
  wiki_.store().write("clear_bootstrap_progress",
                      [&](db::Connection& db) { bootstrap_progress::clear(db, fingerprint); });
  return outcome;
}

Bootstrapper::Answers Bootstrapper::kept_answers(const BootstrapRun& run,
                                                 const std::string& fingerprint) {
  Answers answers;
  const auto kept = wiki_.store().read(
      [&](db::Connection& db) { return bootstrap_progress::load(db, fingerprint); });
  // Rows are numbered by their place here, so they have to come in chunk order, beginning with the
  // first.
  for (const auto& [pages_json, rationale] : kept) {
    const std::size_t number = answers.rationales.size() + 1;
    try {
      // The whole row is parsed before its first page is added, so unreadable JSON leaves no half
      // of a chunk behind.
      for (auto& page : record::from_json<std::vector<BootstrapPage>>(json::parse(pages_json)))
        answers.pages.add(std::move(page), number);
    } catch (const std::exception& error) {
      log_bootstrap.warn("unreadable bootstrap progress row; re-running from this chunk on",
                         {{"chunk", number - 1}, {"error", error.what()}});
      // Skipping the row instead would shift all later ones, as their number is the count of
      // rationales. If the second of four is unreadable, one answer is kept and the run goes on
      // with chunk 2.
      break;
    }
    answers.rationales.push_back(rationale);
  }
  if (!answers.rationales.empty())
    log_bootstrap.info(
        "bootstrap resuming from durable per-chunk progress",
        {{"resumed_chunks", answers.rationales.size()}, {"total", run.plan.chunks.size()}});
  return answers;
}

BootstrapBatch Bootstrapper::ask(const BootstrapRun& run, std::size_t number,
                                 const BootstrapPages& written) {
  llm::Request request = bootstrap_request(run.plan, number, written, run.budget);
  request.system = in_language(*request.system, config_.consolidation.output_language);
  // Chunks are numbered from 1 here, as in the log, but indexed from 0.
  const BootstrapPlan::Chunk& chunk = run.plan.chunks[number - 1];
  std::uint64_t tokens = 0;
  for (const BootstrapSource& source : chunk) tokens += estimated_tokens(source);
  log_bootstrap.info("bootstrap LLM chunk", {{"chunk", number},
                                             {"total", run.plan.chunks.size()},
                                             {"sources", chunk.size()},
                                             {"est_tokens", tokens}});
  // Qualified because the member function of the same name hides the template. The model is
  // dereferenced unchecked, so has_model() must hold before a run begins.
  return knowledge::ask<BootstrapBatch>(
      *models_.find(llm::Workload::bootstrap), request,
      {.workload = llm::Workload::bootstrap,
       .scope = {run.workspace_name, run.project_name, run.caller.actor.user},
       .stop = stopping_.get_token(),
       .is_awaited = true});
}

// Reads which version is the latest, then writes on the condition that it still is. When the write
// yields no ids, the page is read and judged again, up to three times, since the newcomer may be
// one that has to stay. Faults of this one page come back as text; other errors are thrown and end
// the run.
std::string Bootstrapper::write(PageWrite page, const Caller& caller) {
  try {
    for (int tries_left = 3; tries_left > 0; --tries_left) {
      // Stays empty when the path has no page yet, and then that is what the write expects to
      // find.
      std::optional<Uuid> present;
      const bool is_free = wiki_.store().read([&](db::Connection& db) {
        const auto latest = pages::latest(db, page.scope, page.path);
        if (latest) present = latest->id;
        return !latest || is_from_bootstrap(db, *latest);
      });
      if (!is_free) return "there is such a page already, and it stays";
      // The page is copied, not moved, because another try may need it.
      const Wiki::Outcome outcome = wiki_.write_all({{page, pages::Seen{present}}}, caller);
      if (std::holds_alternative<std::vector<Uuid>>(outcome)) return "";
    }
    return "somebody else writes the page at this moment";
  } catch (const AdmissionError& error) {
    // Without a verdict the page waits for the next run.
    if (error.kind() != AdmissionError::Kind::refused) throw;
    return error.what();
  } catch (const StoreError& error) {
    using enum StoreError::Kind;
    // Only these two kinds concern the single page; any other store error would meet the next
    // pages too.
    if (error.kind() != page_path_collides && error.kind() != memory) throw;
    return error.what();
  } catch (const WikiError& error) {
    if (error.kind() != WikiError::Kind::confinement) throw;
    return error.what();
  }
}

BootstrapOutcome Bootstrapper::write_all(const BootstrapRun& run, const Answers& answers) {
  const Micros now = now_micros();
  BootstrapOutcome outcome = run.plan.outcome(run.collected);
  outcome.rationale = joined_rationales(answers.rationales, run.plan.chunks.size());
  std::vector<std::string> left_out = answers.pages.left_out();
  // Filled before the first write, so that a link to a page that comes later in the loop is not
  // taken for a dead one.
  std::set<std::string> arriving;
  for (const auto& [path, page] : answers.pages.all()) arriving.insert(path);
  for (const auto& [path, page] : answers.pages.all()) {
    // A blank title from the model is replaced by one made from the body and the path.
    PageWrite write =
        generated_page(run.project, path,
                       text::is_blank(page.title) ? page_title({}, page.body_markdown, path)
                                                  : usable_title(page.title),
                       page.body_markdown, usable_tags(page.tags), now);
    wiki_.store().read([&](db::Connection& db) {
      remove_dead_links(db, write.scope, path, write.body, write.frontmatter, arriving);
    });
    // One page that the wiki refuses must not cost all the others.
    if (const std::string fault = this->write(std::move(write), run.caller); fault.empty()) {
      outcome.pages_written.push_back(path);
    } else {
      log_bootstrap.warn("skipping bootstrap page", {{"path", path}, {"error", fault}});
      left_out.push_back(fmt::format("{}: {}", path, fault));
    }
  }

  // Last: it says that all is done.
  const std::string manifest(bootstrap_manifest);
  // The text is made before the manifest joins pages_written and before the warning is set, so it
  // contains neither. It passes through the same write() as the others: a manifest that somebody
  // has changed stays as it is.
  const std::string fault =
      this->write(generated_page(run.project, manifest, "Bootstrap manifest",
                                 manifest_text(outcome, now), {"bootstrap", "manifest"}, now),
                  run.caller);
  if (fault.empty())
    outcome.pages_written.push_back(manifest);
  else
    left_out.push_back(fmt::format("{}: {}", manifest, fault));
  // Pages left out take precedence; the second warning appears only when the model gave nothing
  // and nothing was refused. The manifest exists by then, which is why the next run needs --force.
  if (!left_out.empty())
    outcome.manifest_warning = fmt::format("not written: {}", fmt::join(left_out, "; "));
  else if (answers.pages.all().empty())
    outcome.manifest_warning = "the model has named no page; with --force it is asked again";
  return outcome;
}

}  // namespace orvane::knowledge
