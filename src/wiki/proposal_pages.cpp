/*
 * Carries proposals from a finished run to a decision. A run is cleaned, staged in one store write
 * and then shown as files; an approval turns a proposal into a guarded page write, while
 * rejections and conflicts go through turn_down. The store settles who decides first, and the file
 * is taken away only after the decision is stored. The files merely mirror the rows, so trouble
 * with them is logged and undoes nothing.
 */
#include "wiki/proposal_pages.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/digest.h"
#include "base/error.h"
#include "base/log.h"
#include "base/text.h"
#include "core/page_path.h"
#include "wiki/page_files.h"
#include "wiki/webhook.h"

namespace orvane::wiki {
namespace {

using Outcome = Approval::Outcome;

constexpr log::Target log_proposals{"orvane_wiki::proposals"};

// Works in place and has to run before staging, because the rows, and the files rendered from
// them, take their text from this run. A new free-text field of a run needs a line here.
void clean(proposals::NewRun& run, const Sanitizer& sanitizer) {
  const auto clean_text = [&](std::string& text) { text = sanitizer.clean(text); };
  if (run.summary) clean_text(*run.summary);
  std::ranges::for_each(run.warnings, clean_text);
  sanitizer.clean_texts(run.rejected_candidates);
  sanitizer.clean_texts(run.config);
  for (proposals::NewProposal& proposal : run.proposals) {
    clean_text(proposal.title);
    clean_text(proposal.rationale);
    clean_text(proposal.body);
    sanitizer.clean_texts(proposal.evidence);
    if (proposal.patch) sanitizer.clean_texts(proposal.patch->edits);
  }
}

// Nobody needs the file to decide.
std::string show(Wiki& wiki, const Proposal& proposal) {
  const std::string file = file_of({proposal.scope(), proposal.artifact_path});
  try {
    wiki.files().write(file, proposal_text(proposal));
  } catch (const std::exception& error) {
    log_proposals.warn("the file that shows a proposal could not be written",
                       {{"proposal_id", proposal.summary.id.text()}, {"error", describe(error)}});
  }
  // The path is returned even when writing failed; the log tells about that.
  return (wiki.files().root() / file).string();
}

// It has said that the proposal waits. What somebody wrote into it stays.
void take_away(Wiki& wiki, const Proposal& proposal) {
  const std::string file = file_of({proposal.scope(), proposal.artifact_path});
  try {
    // The text is rendered anew and compared as a whole, so a single changed character keeps the
    // file. A change to the format of proposal_text would likewise keep files written before it.
    if (wiki.files().read(file) == proposal_text(proposal)) wiki.files().remove(file);
  } catch (const std::exception& error) {
    log_proposals.warn("the file of a decided proposal could not be removed",
                       {{"proposal_id", proposal.summary.id.text()}, {"error", describe(error)}});
  }
}

// True only when this call made the decision. Whoever comes too late gets false and leaves the
// file alone, as it belongs to the one who decided.
bool turn_down(Wiki& wiki, const Proposal& proposal, ProposalStatus status,
               std::optional<std::string> reason, const Caller& decider) {
  if (reason) reason = wiki.sanitizer().clean(*reason);  // later reviews tell it to a model
  const bool is_decided_here = wiki.store().write("turn_down_proposal", [&](db::Connection& db) {
    return proposals::turn_down(db, proposal, status, reason, {decider.actor, decider.user_id},
                                now_micros());
  });
  if (is_decided_here) take_away(wiki, proposal);
  return is_decided_here;
}

// Carries the news that the proposal is no longer open out of the callback that approve hands to
// write_all, which has no return value for it.
class DecidedMeanwhile : public std::runtime_error {
 public:
  DecidedMeanwhile() : std::runtime_error(std::string(proposals::decided_already)) {}
};

// Starts from the present frontmatter and overrides only the keys set here, so tags or an owner
// survive. A blank proposed title on a page called "How we work" gives "How we work" again; with
// no present page and a blank title, no title key is set. Tier and pin come from the present page,
// else the page is semantic and not pinned.
PageWrite page_of(const Proposal& proposal, const std::optional<pages::Page>& present) {
  const ProposalSummary& summary = proposal.summary;
  json::Object frontmatter;
  if (present && present->frontmatter.is_object()) frontmatter = present->frontmatter.get_object();
  frontmatter.erase("last_modified_by");
  // Whoever patches a page need not repeat its title.
  const std::string& title =
      present && text::is_blank(summary.title) ? present->title : summary.title;
  frontmatter["kind"] = summary.kind;
  if (!text::is_blank(title)) frontmatter["title"] = title;
  frontmatter["auto_improve_proposal_id"] = summary.id.text();
  frontmatter["auto_improve_run_id"] = summary.run_id.text();
  // What agents are at is told anew after each session. A slot that says nothing is kept by hand.
  if (!present && summary.target_path.starts_with(page_path::slots))
    frontmatter["slot_kind"] = "state";
  return {.scope = proposal.scope(),
          .path = summary.target_path,
          .body = proposal.body_markdown,
          .title = title,
          .frontmatter = std::move(frontmatter),
          .tier = present ? present->tier : Tier::semantic,
          .pinned = present && present->pinned,
          .trust = TrustClass::model_generated};
}

}  // namespace

Proposed propose(Wiki& wiki, proposals::NewRun run) {
  clean(run, wiki.sanitizer());
  Proposed proposed{wiki.store().write("stage_proposals", [&](db::Connection& db) {
    return proposals::stage(db, run, now_micros());
  })};
  for (const Uuid& id : proposed.proposals) {
    const auto proposal =
        wiki.store().read([&](db::Connection& db) { return proposals::find(db, run.scope, id); });
    // An empty string takes the place of a proposal that is not found, so that files[i] still
    // belongs to proposals[i].
    proposed.files.push_back(proposal ? show(wiki, *proposal) : "");
  }
  for (const Proposal& outdated : proposed.outdated) take_away(wiki, outdated);
  return proposed;
}

std::string proposal_text(const Proposal& proposal) {
  const auto fenced = [](const std::optional<json::Value>& value) {
    return fmt::format("```json\n{}\n```", value ? json::write_pretty(*value) : "null");
  };
  const ProposalSummary& summary = proposal.summary;
  const auto& base = proposal.expected_base_body_sha256;
  return fmt::format(
      "# Pending auto-improvement proposal\n\n"
      "- proposal_id: `{}`\n- run_id: `{}`\n- operation: `{}`\n- target_path: `{}`\n- kind: `{}`\n"
      "- title: `{}`\n- confidence: `{}`\n- edit_mode: `{}`\n- expected_base_body_sha256: `{}`\n"
      "- staged_at: `{}`\n\n"
      "## Rationale\n\n{}\n\n## Evidence\n\n{}\n\n## Patch metadata\n\n{}\n\n## Proposed "
      "body\n\n{}\n",
      summary.id.text(), summary.run_id.text(), record::name(summary.operation),
      summary.target_path, summary.kind, summary.title, summary.confidence,
      record::name(proposal.edit_mode), base ? digest::hex(*base) : "none", summary.staged_at,
      proposal.rationale, fenced(proposal.evidence_json), fenced(proposal.patch_json),
      proposal.body_markdown);
}

Approval approve(Wiki& wiki, const Proposal& proposal, const Caller& approver) {
  Store& store = wiki.store();
  const proposals::Decider decider{approver.actor, approver.user_id};
  // Reports a conflict only if this call stored it; when somebody else was faster, the answer is
  // decided_already.
  const auto give_up = [&](const std::string& reason) -> Approval {
    const bool is_decided_here =
        turn_down(wiki, proposal, ProposalStatus::conflict, reason, approver);
    return {is_decided_here ? Outcome::conflict : Outcome::decided_already};
  };
  // An early answer from the caller's copy, which may be out of date. The store is asked again
  // when the decision is written.
  if (proposal.summary.status != ProposalStatus::pending) return {Outcome::decided_already};

  PageWrite page;
  const auto obstacle = store.read([&](db::Connection& db) {
    page = page_of(proposal, pages::latest(db, proposal.scope(), proposal.summary.target_path));
    // An approval by policy does not count as acceptance. If the run may also repeat what tools
    // said, the page gets the trust of a tool result instead of that of a model.
    page.is_accepted = !proposals::is_policy(approver.actor);
    if (!page.is_accepted && proposals::may_repeat_tools(db, proposal.summary.run_id))
      page.trust = TrustClass::tool_result;
    page.evidence = proposals::evidence(db, proposal.summary.run_id);
    return proposals::obstacle(db, proposal);
  });
  if (obstacle) return give_up(*obstacle);

  std::vector<GuardedWrite> writes;
  // The guard is the page id recorded at staging, not the one read just now, so that an edit made
  // between staging and approval stops the write too.
  writes.push_back({std::move(page), pages::Seen{proposal.target_latest_page_id_at_stage}});
  try {
    const Wiki::Outcome outcome = wiki.write_all(
        std::move(writes), approver, [&](db::Connection& db, const std::vector<Uuid>& versions) {
          // The decision is stored together with the new version. False means that somebody
          // decided after the checks above.
          if (!proposals::approve(db, proposal, versions.front(), decider, now_micros()))
            throw DecidedMeanwhile();
        });
    // Any other outcome falls through to the conflict at the end, with changed_since as its
    // reason.
    if (const auto* versions = std::get_if<std::vector<Uuid>>(&outcome)) {
      take_away(wiki, proposal);
      return {Outcome::approved, versions->front()};
    }
  } catch (const DecidedMeanwhile&) {
    return {Outcome::decided_already};
  } catch (const AdmissionError& error) {
    // Stored as failed, not as a conflict, and still thrown on, so the caller sees the refusal as
    // an exception.
    if (error.kind() == AdmissionError::Kind::refused)
      turn_down(wiki, proposal, ProposalStatus::failed, error.what(), approver);
    throw;
  } catch (const StoreError& error) {
    // This one kind becomes a result, a conflict with the error's text as its reason. Other store
    // errors go on to the caller and leave the proposal undecided.
    if (error.kind() != StoreError::Kind::page_path_collides) throw;
    return give_up(error.what());
  }
  return give_up(std::string(proposals::changed_since));
}

bool reject(Wiki& wiki, const Proposal& proposal, const std::optional<std::string>& reason,
            const Caller& decider) {
  return turn_down(wiki, proposal, ProposalStatus::rejected, reason, decider);
}

}  // namespace orvane::wiki
