// Forgetting. Pages go when their time is over or when nobody has read them for long, and with them
// what was recorded so long ago that it stands in pages.
//
// Only what nobody has touched since the sweep read it is changed; whatever fails waits for the
// next sweep. But for expired pages, which are deleted, all can come back: `Wiki::restore`, and for
// a while the page's own file put back into the wiki.
#pragma once

#include <cstdint>
#include <optional>
#include <stop_token>
#include <string>
#include <vector>

#include "base/record.h"
#include "core/settings/retention.h"
#include "core/vector_space.h"
#include "wiki/wiki.h"

namespace orvane::knowledge {

struct EvictedPage {
  std::string id;
  std::string path;
  double retention = 0;
  double age_days = 0;
  std::uint64_t access_count = 0;
  bool deleted = false;

  static const record::Table& table();
};

// Cut down to a few sentences.
struct CompactedPage {
  std::string id;
  std::string path;
  double retention = 0;
  double age_days = 0;
  std::uint64_t access_count = 0;
  bool compacted = false;
  std::optional<std::string> new_id{};

  static const record::Table& table();
};

struct MergedPages {
  std::string survivor;
  std::string survivor_id;
  std::vector<std::string> merged;  // paths of the others
  double eps = 0;                   // how far apart they may lie
  bool applied = false;
  std::optional<std::string> new_survivor_id{};

  static const record::Table& table();
};

struct ExpiredPage {
  std::string id;
  std::string path;
  std::string expired_at;
  bool deleted = false;

  static const record::Table& table();
};

// "Prunable" is what was found, "pruned" what was done.
struct SweepReport {
  bool dry_run = false;
  std::uint64_t candidates_evaluated = 0;  // pages of the project
  std::vector<EvictedPage> evicted;
  std::vector<CompactedPage> compacted;
  std::vector<MergedPages> merged;
  std::vector<ExpiredPage> expired;
  std::uint64_t hard_deleted = 0;  // versions of pages that were forgotten long ago
  std::uint64_t observations_prunable = 0;
  std::uint64_t observations_pruned = 0;
  std::uint64_t observation_prune_sessions = 0;
  std::uint64_t observation_prune_batches = 0;
  std::uint64_t token_call_tools_prunable = 0;
  std::uint64_t token_call_tools_pruned = 0;
  std::uint64_t token_call_tool_prune_batches = 0;
  std::uint64_t ledgers_prunable = 0;
  std::uint64_t ledger_bytes_prunable = 0;
  std::uint64_t ledgers_pruned = 0;
  std::uint64_t ledger_bytes_pruned = 0;
  std::uint64_t ledgers_undeleted = 0;      // something refused
  std::uint64_t ledger_page_rows_left = 0;  // pages that were once made of such ledgers

  static const record::Table& table();
};

struct SweepOptions {
  bool is_preview = false;
  bool has_model = false;              // that writes sessions up
  std::optional<VectorSpace> space{};  // by which like pages are found; without it none are merged
};

// Fails when a setting makes no sense, before anything is read. Ends early when it is stopped.
SweepReport sweep(Wiki& wiki, const Scope& project, const DecaySettings& settings,
                  const SweepOptions& options, const std::stop_token& stop = {});

}  // namespace orvane::knowledge
