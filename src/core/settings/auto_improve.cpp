/*
 * Decides which pages need a score or a person's approval before a proposal goes through, and
 * lists the keys of the section and its nested parts. The two decisions depend only on the
 * settings and a page's path, so they can be asked in any order. They match paths differently: the
 * one for scoring compares whole folder names, the one for approval compares plain beginnings of
 * text. The tables nest as the structs do, from the section through the scheduler down to the
 * entropy filter.
 */
#include "core/settings/auto_improve.h"

#include <algorithm>

#include "base/text.h"

namespace orvane {

using record::defaulted;

// Says no to every path while scoring is off or no target is given. Otherwise one fitting target
// is enough. With the target "_rules", the paths "_rules" and "_rules/a.md" are covered, but
// "_rules2/a.md" is not. The path is taken as it comes; only the targets are tidied up.
bool AutoImproveEvalSettings::covers(std::string_view path) const {
  return enabled && std::ranges::any_of(targets, [&](std::string_view target) {
    // The view is the lambda's own copy, so trimming it leaves the configured text alone.
    target = text::trim(target);
    // Cuts all slashes from the end, so that "procedures//" and "procedures" mean the same: the
    // last other character is at 9, which keeps 10 characters.
    target = target.substr(0, target.find_last_not_of('/') + 1);  // npos + 1 is 0
    // A target of blanks or slashes alone is empty by now and is skipped; it would otherwise cover
    // every path that begins with a slash. The index in the last test is within the path, because
    // the path begins with the target and is not of equal length.
    return !target.empty() && path.starts_with(target) &&
           (path.size() == target.size() || path[target.size()] == '/');
  });
}

// The general switch settles it before any prefix is looked at. Prefixes are compared letter by
// letter, without trimming or a test for the folder's end, so the closing slash matters: "_rules/"
// holds back "_rules/a.md", while "_rules" would hold back "_rules2/a.md" too. An empty prefix
// fits every path.
bool AutoImproveSettings::needs_approval(std::string_view path) const {
  return require_approval || std::ranges::any_of(require_approval_prefixes, [&](std::string_view prefix) {
           return path.starts_with(prefix);
         });
}

// Reached through two other tables: `experience_entropy_filter` in the scheduler's, and
// `scheduler` in the section's. A key is therefore written as
// `auto_improve.scheduler.experience_entropy_filter.min_chars`.
const record::Table& EntropyFilterConfig::table() {
  using S = EntropyFilterConfig;
  static const auto table = record::Table::of<S>("EntropyFilterConfig", {
      defaulted<&S::enabled>("enabled").says("Leaves out session pages that say next to nothing."),
      defaulted<&S::min_chars>("min_chars").count()
          .says("Fewest characters of a page that counts."),
      defaulted<&S::min_entropy_bits_per_char>("min_entropy_bits_per_char")
          .says("Least information in its text, in bits per character."),
      defaulted<&S::max_repetition_ratio>("max_repetition_ratio")
          .says("Largest share of repeated words, from 0 to 1."),
      defaulted<&S::repetition_min_tokens>("repetition_min_tokens").count()
          .says("Pages of up to so many words may repeat them."),
  });
  return table;
}

const record::Table& AutoImproveSchedulerSettings::table() {
  using S = AutoImproveSchedulerSettings;
  // Two separate rhythms: `interval_secs` goes by time, `experience_every_sessions` by finished
  // sessions. Each has its own 0 for off.
  static const auto table = record::Table::of<S>("AutoImproveSchedulerSettings", {
      defaulted<&S::enabled>("enabled").says("Reviews finished sessions in the background."),
      defaulted<&S::interval_secs>("interval_secs").says("Seconds between reviews. 0 is off."),
      defaulted<&S::max_sessions_per_tick>("max_sessions_per_tick").count()
          .says("Sessions of a project that are reviewed each time."),
      defaulted<&S::min_session_age_secs>("min_session_age_secs")
          .says("Seconds that a session must be old."),
      defaulted<&S::experience_every_sessions>("experience_every_sessions")
          .says("Looks for lessons across sessions each time so many have finished. 0 is off."),
      defaulted<&S::experience_sessions>("experience_sessions").count()
          .says("How many sessions are then read side by side."),
      defaulted<&S::experience_entropy_filter>("experience_entropy_filter"),
  });
  return table;
}

const record::Table& AutoImproveEvalSettings::table() {
  using S = AutoImproveEvalSettings;
  // `covers` reads only `enabled` and `targets`; which scorer runs and what gain it asks for has
  // no part in whether a page is scored.
  static const auto table = record::Table::of<S>("AutoImproveEvalSettings", {
      defaulted<&S::enabled>("enabled").says("Scores proposals before they are accepted."),
      defaulted<&S::command>("command")
          .says("Your own scorer: reads the proposal as JSON and answers with score_before, "
                "score_after and passed."),
      defaulted<&S::builtin>("builtin")
          .says("A scorer of the server instead of a command: \"structure\" looks at the form of "
                "the page."),
      defaulted<&S::timeout_secs>("timeout_secs").says("Seconds that the command may take."),
      defaulted<&S::targets>("targets")
          .says("Only proposals for pages below these paths are scored."),
      defaulted<&S::min_delta>("min_delta").says("Smallest gain of the score that is accepted."),
  });
  return table;
}

const record::Table& AutoImproveSettings::table() {
  using S = AutoImproveSettings;
  // The limits stand at three levels, for a review, a proposal and a single edit, and none is
  // worked out from another. Whoever raises one should look at the others, as the tightest
  // decides.
  static const auto table = record::Table::of<S>("AutoImproveSettings", {
      defaulted<&S::scheduler>("scheduler"),
      defaulted<&S::eval>("eval"),
      defaulted<&S::require_approval>("require_approval")
          .says("Keeps every proposal until somebody approves it."),
      defaulted<&S::require_approval_prefixes>("require_approval_prefixes")
          .says("Keeps proposals for pages below these paths until somebody approves them. Each path "
                "ends with /."),
      defaulted<&S::on_session_end>("on_session_end")
          .says("Also reviews a session as soon as it ends."),
      defaulted<&S::min_observations>("min_observations").count()
          .says("Fewest observations of a session that is reviewed."),
      defaulted<&S::min_session_duration_secs>("min_session_duration_secs")
          .says("Shortest session that is reviewed, in seconds."),
      defaulted<&S::min_confidence>("min_confidence")
          .says("Lowest confidence of a proposal that is kept."),
      defaulted<&S::max_input_tokens>("max_input_tokens").count()
          .says("Roughly how many tokens a review may take in."),
      defaulted<&S::max_proposals_per_run>("max_proposals_per_run").count()
          .says("Most proposals of one review."),
      defaulted<&S::max_patchable_pages>("max_patchable_pages").count()
          .says("Most existing pages that a review may change."),
      defaulted<&S::patchable_page_prefixes>("patchable_page_prefixes")
          .says("Only pages below these paths may be changed."),
      defaulted<&S::max_patchable_body_chars>("max_patchable_body_chars").count()
          .says("Characters of such a page that the model sees."),
      defaulted<&S::max_edits_per_proposal>("max_edits_per_proposal").count()
          .says("Most edits of one proposal."),
      defaulted<&S::max_edit_content_chars>("max_edit_content_chars").count()
          .says("Most characters of one edit."),
      defaulted<&S::max_changed_chars_per_proposal>("max_changed_chars_per_proposal").count()
          .says("Most characters that one proposal changes."),
      defaulted<&S::max_patch_edits_per_run>("max_patch_edits_per_run").count()
          .says("Most edits of one review."),
      defaulted<&S::max_rejection_context>("max_rejection_context").count()
          .says("How many rejected proposals the model is shown, so that it does not repeat them."),
      defaulted<&S::rejection_context_days>("rejection_context_days")
          .says("Days after which a rejected proposal is no longer shown."),
      defaulted<&S::max_final_body_chars>("max_final_body_chars").count()
          .says("Longest page after an edit, in characters."),
      defaulted<&S::max_rule_page_tokens>("max_rule_page_tokens").count()
          .says("Longest rule page, in tokens."),
      defaulted<&S::max_procedure_page_tokens>("max_procedure_page_tokens").count()
          .says("Longest procedure page, in tokens."),
      defaulted<&S::include_raw_fallback>("include_raw_fallback")
          .says("Shows the model raw observations when there is nothing better."),
      defaulted<&S::include_global_titles>("include_global_titles")
          .says("Shows the model the titles of pages that belong to no project."),
      defaulted<&S::proposal_actor>("proposal_actor")
          .says("Name under which proposals are written."),
      defaulted<&S::pending_path>("pending_path").says("Where proposals wait in the wiki."),
  });
  return table;
}

}  // namespace orvane
