// The state of a project in numbers and short lists, for whoever comes back to it. What the reader
// may not see is not even counted.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/record.h"
#include "core/agent_kind.h"
#include "store/people/reader.h"
#include "store/statistics.h"

namespace orvane {

// Since a number of days ago.
struct ProjectActivity {
  std::uint32_t days;
  std::uint64_t sessions;
  std::uint64_t observations;
  std::uint64_t pages_updated;

  static const record::Table& table();
};

struct SnapshotPage {
  std::string path;
  std::string title;
  std::string kind;
  std::string updated_at;

  static const record::Table& table();
};

struct SettledPage {
  std::string path;
  std::string title;
  std::string kind;
  std::uint32_t evidence_count;

  static const record::Table& table();
};

// Of the last check of the wiki.
struct LintSummary {
  std::string report_path;
  std::string updated_at;
  std::uint64_t warnings;
  std::uint64_t findings;
  std::vector<std::string> warning_pages;  // the first five

  static const record::Table& table();
};

statistics::Counts project_counts(db::Connection& db, const Scope& project, const Reader& reader);

// Those that changed last, at least 1 and at most 100.
std::vector<SnapshotPage> recent_pages(db::Connection& db, const Scope& project,
                                       const Reader& reader, std::uint64_t count);

std::optional<LintSummary> lint_summary(db::Connection& db, const Scope& project,
                                        const Reader& reader);

// That wait for the project's agents: for all of them, or for this one.
std::uint64_t pending_messages(db::Connection& db, const Scope& project,
                               std::optional<AgentKind> agent = {});

// The rules and decisions that rest on most evidence.
std::vector<SettledPage> settled_pages(db::Connection& db, const Scope& project,
                                       const Reader& reader);

struct ProjectSnapshot {
  statistics::Counts counts;
  ProjectActivity activity_7d;
  ProjectActivity activity_30d;
  std::optional<std::string> last_observation_at;
  std::uint64_t pending_handoff_count;
  std::uint64_t pending_message_count;
  std::vector<SnapshotPage> rules;
  std::vector<SnapshotPage> slots;
  std::vector<SnapshotPage> recent_pages;
  // Other projects whose pages link to this one, and that this one links to.
  std::uint64_t cross_project_dependents;
  std::uint64_t cross_project_dependencies;
  std::vector<SettledPage> settled;  // for whoever asks for them: empty at first
  std::vector<SnapshotPage> pinned;
  std::optional<LintSummary> lint;

  // `recent_pages` of them, 1 to 100.
  static ProjectSnapshot read(db::Connection& db, const Scope& project, const Reader& reader,
                              std::uint64_t recent_pages);
  // Takes in another project's: numbers add up, lists keep their order. What only one project has, such as its lint
  // report, is left out.
  void add(ProjectSnapshot other, std::uint64_t recent_pages);
  static const record::Table& table();
};

}  // namespace orvane
