/*
 * Turns one session into a report of checked page proposals. review_session gathers the session,
 * related pages and events in a single read, fits them into the token budget and builds the
 * prompt; a session that is too short, or a prompt that is too long, returns early without a model
 * call. answer_question then asks the model outside any read, checks and evaluates what comes back
 * and fills the report. It also serves questions about several sessions, and needs question.told
 * to hold at least one, the newest first.
 */
#include "knowledge/reviews/session_review.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/embedded.h"
#include "base/log.h"
#include "base/text.h"
#include "core/clip.h"
#include "core/page_path.h"
#include "knowledge/ask.h"
#include "knowledge/reviews/needs_person.h"
#include "knowledge/sessions/projection.h"
#include "knowledge/sessions/prompt_sections.h"
#include "llm/token_estimate.h"
#include "store/projects/projects.h"

namespace orvane::knowledge {
namespace {

constexpr log::Target log_review{"orvane_consolidate::auto_improve"};

// The bytes that go out besides the prompt, with some in reserve. room_for_prompt and
// estimate_tokens both use it, so the room given out and the later check rest on the same sum. The
// schema does not change, so it is written out once, on the first call.
std::size_t fixed_length(std::string_view system) {
  static const std::size_t schema = json::write(ReviewAnswer::schema()).size();
  return system.size() + schema + reserve;
}

std::string system_prompt(const Reviewing& reviewing) {
  return in_language(embedded::text("knowledge/prompts/session_review.txt"),
                     reviewing.config.consolidation.output_language);
}

// What was left out before anybody looked at it says nothing about pages.
RejectedCandidate remark(std::string_view reason, std::string text) {
  return {.reason = std::string(reason), .evidence = std::move(text)};
}

std::optional<RejectedCandidate> too_short(std::int64_t observations, std::int64_t seconds,
                                           const AutoImproveSettings& settings) {
  // Reaching the minimum is enough: with a minimum of 5, 4 observations are refused and 5 pass.
  // Only the first reason found is reported.
  if (static_cast<std::uint64_t>(observations) < settings.min_observations)
    return remark("too_few_observations", fmt::format("{} observations below configured minimum {}",
                                                      observations, settings.min_observations));
  if (static_cast<std::uint64_t>(seconds) < settings.min_session_duration_secs)
    return remark("session_too_short", fmt::format("{}s below configured minimum {}s", seconds,
                                                   settings.min_session_duration_secs));
  return std::nullopt;
}

// Letters of most scripts take more than a byte.
Projection project_within(db::Connection& db, const observations::Part& part, std::size_t room,
                          std::size_t most_events) {
  // The room is in bytes but the budget in characters, so the first try takes one byte for each.
  // If the text comes out too long, the budget shrinks by the same ratio: 1000 characters that
  // fill 2000 bytes in a room of 1000 give 500 for the next try. It starts from the characters
  // really used, as the text may be shorter than its budget. Since length exceeds room, the budget
  // falls each time, and at 0 the text is taken as it is, so the loop ends.
  for (std::size_t characters = room;;) {
    auto projection = project(db, part,
                              {.purpose = "auto-improve",
                               .budget = characters,
                               .most_events = most_events,
                               .longest_body = 1500,
                               .folds_silent_events = true,
                               .longest_body_with_room = 8000});
    if (!projection) return {};
    const std::size_t length = projection->text.size();
    if (length <= room || characters == 0) return *std::move(projection);
    characters = std::min(characters, text::count_code_points(projection->text)) * room / length;
  }
}

std::string user_prompt(const sessions::Session& session, std::int64_t observations,
                        std::int64_t seconds, const AutoImproveSettings& settings,
                        const ReviewContext& context, std::string_view events) {
  using fmt::arg;
  // The template is only known at run time, so fmt cannot check it when compiling: a placeholder
  // in the text file without an argument here throws. What the session said goes in as an
  // argument, so braces in it are not read as placeholders.
  return fmt::format(
      fmt::runtime(embedded::text("knowledge/prompts/session_review_task.txt")),
      arg("session_id", session.id.text()), arg("observation_count", observations),
      arg("duration", seconds), arg("min_confidence", settings.min_confidence),
      arg("max_proposals_per_run", settings.max_proposals_per_run),
      arg("include_raw_fallback", settings.include_raw_fallback),
      arg("pending_path", settings.pending_path), arg("recent_pages", context.recent_pages),
      arg("global_pages", context.global_pages),
      arg("max_edits_per_proposal", settings.max_edits_per_proposal),
      arg("max_patch_edits_per_run", settings.max_patch_edits_per_run),
      arg("max_edit_content_chars", settings.max_edit_content_chars),
      arg("max_changed_chars_per_proposal", settings.max_changed_chars_per_proposal),
      arg("max_final_body_chars", settings.max_final_body_chars),
      arg("max_rule_page_tokens", settings.max_rule_page_tokens),
      arg("max_procedure_page_tokens", settings.max_procedure_page_tokens),
      arg("patchable_targets", context.patchable_targets), arg("rejections", context.rejections),
      arg("session_page", context.session_page), arg("observations", events));
}

// --- The answer ----------------------------------------------------------------------------------

void clean(ReviewAnswer& answer, const Sanitizer& sanitizer) {
  const auto clean = [&](std::string& text) { text = sanitizer.clean(text); };
  for (ReviewProposal& proposal : answer.proposals) {
    for (std::string* text : {&proposal.title, &proposal.rationale, &proposal.body_markdown})
      clean(*text);
    for (ReviewEvidence& evidence : proposal.evidence) clean(evidence.quote);
    for (AnchoredEdit& edit : proposal.edits) clean(edit.content);
  }
  for (RejectedCandidate& candidate : answer.rejected_candidates) clean(candidate.evidence);
}

// Without secrets: the model may repeat what the session said.
ReviewAnswer ask_model(const Reviewing& reviewing, const ReviewQuestion& question) {
  const auto project = reviewing.store.read(
      [&](db::Connection& db) { return projects::require(db, question.scope); });
  // A user is named only when the question is about one session. Several may belong to different
  // people, and the newest one's user would then stand for all.
  auto answer = ask<ReviewAnswer>(
      reviewing.model,
      {.system = question.system,
       .messages = {{llm::Role::user, question.prompt}},
       .max_tokens = 16'000,
       .temperature = 0.1f},
      {.workload = question.workload,
       .scope = {project.workspace_name, project.name,
                 question.is_about_one() ? question.told.front().actor().user : std::nullopt},
       .stop = reviewing.stop,
       .is_awaited = reviewing.is_awaited});
  // Done before anybody else gets the answer, so the checks, the evaluation and the report work
  // with the cleaned text.
  clean(answer, reviewing.sanitizer);
  return answer;
}

void refuse_rules(CheckedProposals& proposals, std::string_view label) {
  // Moves the rules to the end and keeps the order on both sides: page A, rule B, page C becomes
  // A, C, B, and refused is the range holding B.
  const auto refused = std::ranges::stable_partition(
      proposals.accepted, [](const ReviewProposal& proposal) { return !is_rule(proposal); });
  for (const ReviewProposal& proposal : refused) {
    log_review.warn(
        "auto-improve: refused _rules/ proposal backed only by tool_result observations",
        {{"session", label}, {"path", proposal.path}, {"kind", proposal.kind}});
    proposals.rejected.push_back(RejectedCandidate::of(
        proposal, "tool_result_only_rule_refused",
        fmt::format("refused _rules/ proposal for {} because all supporting session observations "
                    "are tool_result",
                    proposal.path)));
  }
  // Last, because refused points into this very list and the loop above still reads from it.
  proposals.accepted.erase(refused.begin(), refused.end());
}

// What the model itself thought better of. Only pages are worth remembering.
void add_own_rejections(std::vector<RejectedCandidate> candidates,
                        std::vector<RejectedCandidate>& rejected) {
  constexpr std::size_t most = 10, longest = 500;
  // Cut before the filter below, so of 12 candidates the last two are dropped even if some of the
  // first ten turn out to be of no use. The min keeps resize from adding empty ones.
  candidates.resize(std::min(candidates.size(), most));
  for (RejectedCandidate& candidate : candidates) {
    if (text::is_blank(candidate.reason) || !candidate.target_path) continue;
    candidate.reason = first_characters(candidate.reason, longest);
    candidate.evidence = first_characters(candidate.evidence, longest);
    rejected.push_back(std::move(candidate));
  }
}

template <class T>
void append(std::vector<T>& list, std::vector<T> more) {
  std::ranges::move(more, std::back_inserter(list));
}

}  // namespace

std::size_t room_for_prompt(std::uint64_t tokens, std::string_view system) {
  // Keeps the multiplication below from wrapping when the setting is huge. A fifth of the tokens
  // stays unused, as bytes give only an estimate: 10,000 tokens allow the bytes of 8,000, less the
  // fixed part.
  constexpr std::uint64_t most = 100'000'000;
  return left_of(std::min(tokens, most) * llm::bytes_per_token * 80 / 100, fixed_length(system));
}

std::uint64_t estimate_tokens(std::string_view system, std::string_view prompt) {
  return llm::tokens_of_bytes(prompt.size() + fixed_length(system));
}

void answer_question(const Reviewing& reviewing, ReviewQuestion question, std::string_view kind,
                     ReviewReport& report) {
  Store& store = reviewing.store;
  const sessions::Session& newest = question.told.front();
  // A session that has not ended counts as told up to now.
  const Micros told_until = newest.ended_at.value_or(now_micros());
  // Somebody's own, where people have slots of their own.
  const std::string own_focus =
      *page_path::for_writing(focus, question.is_about_one() && reviewing.config.slots.per_user
                                         ? newest.actor().slot_namespace()
                                         : std::nullopt);
  // Asked between the two reads and not within one, since an answer can take long.
  ReviewAnswer answer = ask_model(reviewing, question);
  // Taken out first, because answer is moved into check_proposals below.
  std::vector<RejectedCandidate> own = std::move(answer.rejected_candidates);

  CheckedProposals checked = store.read([&](db::Connection& db) {
    ProposalContext context = proposal_context(db, question.scope, std::move(question.material),
                                               question.patchable_paths);
    const auto slot = pages::detail(db, question.scope, own_focus);
    // The page was changed after the session ended, so what the session says about it may be out
    // of date. If it ended at 10:00 and the page was written at 10:20, this is true.
    context.is_focus_newer = slot && slot->updated_at > told_until;
    CheckedProposals proposals =
        check_proposals(std::move(answer), reviewing.settings, std::move(context));
    // Only after check_proposals, which gets the path as the model wrote it, and before
    // mark_for_people, which has to see the page that will really be written.
    for (ReviewProposal& proposal : proposals.accepted)
      if (proposal.path == focus) proposal.path = own_focus;
    // Before the marking, so that refused rules are no longer among the accepted ones there.
    if (question.is_by_tools_alone) refuse_rules(proposals, report.label);
    mark_for_people(db, question.scope, question.told, question.is_by_tools_alone, proposals);
    return proposals;
  });
  add_own_rejections(std::move(own), checked.rejected);
  // The caller may have put remarks into the report already, such as input_budget_sampled. The
  // lists in the report are replaced below, so these would be lost if they were not added here.
  append(checked.rejected, std::move(report.rejected_candidates));
  append(checked.warnings, std::move(report.warnings));
  report.evaluations = evaluate(store, question.scope, reviewing.settings.eval, reviewing.sanitizer,
                                checked, reviewing.stop);
  report.provider = reviewing.model.name();
  report.model = reviewing.model.model();
  // Counts the accepted proposals, so it has to come before they are moved into the report.
  report.summary =
      checked.accepted.empty()
          ? fmt::format("{} completed; no validated proposals", kind)
          : fmt::format("{} completed; {} proposal(s) validated", kind, checked.accepted.size());
  report.proposals = std::move(checked.accepted);
  report.rejected_candidates = std::move(checked.rejected);
  report.warnings = std::move(checked.warnings);
}

ReviewReport review_session(const Reviewing& reviewing, const Scope& scope, const Uuid& id) {
  const AutoImproveSettings& settings = reviewing.settings;
  // Taken off before the room is worked out, for what the prompt holds besides the context. With
  // max_input_tokens at 10,000, 9,000 go into room_for_prompt, which allows the bytes of 7,200,
  // less the fixed part.
  constexpr std::uint64_t reserved_tokens = 1000;
  ReviewReport report{.label = id.text()};
  ReviewQuestion question{
      .workload = llm::Workload::auto_improve, .scope = scope, .system = system_prompt(reviewing)};
  const bool is_worth_it = reviewing.store.read([&](db::Connection& db) {
    const auto session = sessions::find(db, id);
    // A wrong id or scope throws, unlike a session that is merely skipped. Both are tested before
    // any observation is read, so the words of another project's session cannot get into the
    // prompt.
    if (!session) throw ReviewError(ReviewError::Kind::session_not_found, id);
    if (session->scope != scope) throw ReviewError(ReviewError::Kind::session_out_of_scope, id);
    const observations::Part part{id, scope};
    const observations::Extent extent = observations::extent(db, part);
    // Comes before the pages are loaded and the events projected, which a short session does not
    // need.
    if (auto reason = too_short(extent.count, extent.seconds(), settings)) {
      report.rejected_candidates.push_back(*std::move(reason));
      return false;
    }
    question.material = ReviewMaterial::load(db, scope, settings);
    ReviewContext context = review_context(
        question.material, pages::latest(db, scope, page_path::of_session(id)),
        room_for_prompt(left_of(settings.max_input_tokens, reserved_tokens), question.system),
        settings);
    // Comes after the context, which says how much room and how many events are left over for the
    // observations.
    const Projection events =
        project_within(db, part, context.observation_room, context.most_observations);
    // A remark only, the review goes on. With 1200 events in total and 900 omitted it says that
    // 300 of 1200 were selected.
    if (events.omitted > 0)
      report.rejected_candidates.push_back(remark(
          "input_budget_sampled", fmt::format("selected {} of {} observations for scalable review",
                                              events.total - events.omitted, events.total)));
    // Reads the context as a whole, so it stands before the lines that move parts out of it.
    question.prompt =
        user_prompt(*session, extent.count, extent.seconds(), settings, context, events.text);
    question.patchable_paths = std::move(context.patchable_paths);
    question.is_by_tools_alone = events.is_by_tools_alone;
    question.told = {*session};
    report.warnings = std::move(context.notes);
    return true;
  });
  if (!is_worth_it) {
    report.summary = "session skipped by preflight filters";
    return report;
  }
  // Measures the finished prompt, template and all, while the room above was only a plan. A
  // projection that stayed too long even with a budget of 0 characters is caught here as well.
  // Exactly at the limit still passes.
  report.estimated_input_tokens = estimate_tokens(question.system, question.prompt);
  if (report.estimated_input_tokens > settings.max_input_tokens) {
    report.rejected_candidates.push_back(remark(
        "input_budget_too_small",
        fmt::format("estimated request input {} tokens exceeds the configured {}-token input "
                    "budget",
                    report.estimated_input_tokens, settings.max_input_tokens)));
    report.summary = "session skipped by input budget";
    return report;
  }
  answer_question(reviewing, std::move(question), "review", report);
  return report;
}

}  // namespace orvane::knowledge
