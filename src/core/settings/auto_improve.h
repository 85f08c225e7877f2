// [auto_improve]: edits of instruction pages that a language model proposes after a session.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "base/record.h"

namespace orvane {

// [auto_improve.scheduler.experience_entropy_filter]
struct EntropyFilterConfig {
  bool enabled = false;
  std::uint64_t min_chars = 16;
  double min_entropy_bits_per_char = 2.0;
  double max_repetition_ratio = 0.7;
  std::uint64_t repetition_min_tokens = 6;

  static const record::Table& table();
};

// [auto_improve.scheduler]
struct AutoImproveSchedulerSettings {
  bool enabled = true;
  std::uint64_t interval_secs = 3600;
  std::uint64_t max_sessions_per_tick = 1;
  std::uint64_t min_session_age_secs = 600;
  // At 0 no lessons are looked for across sessions, so the two fields below matter only once this
  // is set.
  std::uint64_t experience_every_sessions = 0;
  std::uint64_t experience_sessions = 10;
  EntropyFilterConfig experience_entropy_filter;

  static const record::Table& table();
};

// [auto_improve.eval]
struct AutoImproveEvalSettings {
  bool enabled = false;
  std::string command;
  std::string builtin;
  std::uint64_t timeout_secs = 120;
  // These need no closing slash, since `covers` tests for the folder's end itself.
  std::vector<std::string> targets = {"_rules", "procedures"};
  double min_delta = 0.0;

  // Whether the operator's own check has a say in this page, or in one below this folder.
  bool covers(std::string_view path) const;

  static const record::Table& table();
};

// Holds its nested parts by value, so a newly made record already has every default, down to the
// entropy filter.
struct AutoImproveSettings {
  AutoImproveSchedulerSettings scheduler;
  AutoImproveEvalSettings eval;
  bool require_approval = false;
  // While this is empty, `require_approval` alone decides. Each entry needs its closing slash, as
  // `needs_approval` compares plain text.
  std::vector<std::string> require_approval_prefixes;
  bool on_session_end = false;
  std::uint64_t min_observations = 8;
  std::uint64_t min_session_duration_secs = 120;
  float min_confidence = 0.75f;
  std::uint64_t max_input_tokens = 24'000;
  std::uint64_t max_proposals_per_run = 5;
  std::uint64_t max_patchable_pages = 8;
  std::vector<std::string> patchable_page_prefixes = {"_rules/", "procedures/"};
  std::uint64_t max_patchable_body_chars = 8000;
  std::uint64_t max_edits_per_proposal = 5;
  std::uint64_t max_edit_content_chars = 4000;
  // Tighter than the two limits above together: 5 edits of 4000 characters would be 20,000.
  std::uint64_t max_changed_chars_per_proposal = 12'000;
  // Counts across all proposals of a review. At 5 proposals with 5 edits each there could be 25,
  // so this one is reached first.
  std::uint64_t max_patch_edits_per_run = 8;
  std::uint64_t max_rejection_context = 50;
  std::uint32_t rejection_context_days = 180;
  // Four times what `max_patchable_body_chars` shows the model, so a page may be longer than the
  // part it has seen.
  std::uint64_t max_final_body_chars = 32'000;
  std::uint64_t max_rule_page_tokens = 2000;
  std::uint64_t max_procedure_page_tokens = 2000;
  bool include_raw_fallback = false;
  bool include_global_titles = false;
  std::string proposal_actor = "auto_improve";
  std::string pending_path = "_pending/auto-improve";

  // What is learned for this page waits for a person, whatever it says.
  bool needs_approval(std::string_view path) const;

  static const record::Table& table();
};

}  // namespace orvane
