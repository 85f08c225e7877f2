// What a bootstrap tells a language model of a repository, and in how many calls. The command shows
// this plan before anything leaves the machine; the server makes the same one of what it gets.
#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/record.h"
#include "core/sanitize.h"
#include "core/scope.h"

namespace orvane::knowledge {

// Where there is no room for all, the first ones go first.
enum class SourceKind { module_header, git_commit, doc_file, readme, project_rules };
const record::Names& names_of(SourceKind);

struct BootstrapSource {
  SourceKind kind;
  std::string label;
  std::string text;

  static const record::Table& table();
};

// In tokens, of what goes into the model.
struct BootstrapBudget {
  std::uint64_t whole = 50'000;
  std::uint64_t of_call = 24'000;  // 0: all in one

  std::uint64_t chunk() const { return std::min(whole, of_call); }
};

struct SourceCounts {
  std::uint64_t git_commits = 0;
  std::uint64_t readme = 0;
  std::uint64_t doc_files = 0;
  std::uint64_t module_headers = 0;
  std::uint64_t project_rules = 0;

  static const record::Table& table();
};

struct BootstrapOutcome {
  std::uint64_t sources_collected;
  std::uint64_t sources_sent;
  std::uint64_t sources_dropped;
  SourceCounts sources_by_kind;
  std::uint64_t estimated_input_tokens;
  std::vector<std::string> pages_written{};
  std::string rationale{};
  bool dry_run = false;
  std::uint64_t llm_chunks = 0;
  std::optional<std::string> manifest_warning{};

  static const record::Table& table();
};

struct BootstrapPlan {
  using Chunk = std::vector<BootstrapSource>;

  std::vector<BootstrapSource> sources{};  // without secrets, the most important last
  std::uint64_t tokens = 0;
  std::vector<Chunk> chunks{};

  // What there is to say of it before anybody was asked. `collected` counts what was given up too.
  BootstrapOutcome outcome(std::uint64_t collected) const;
  // Tells apart whatever would make the model answer something else.
  std::string fingerprint(const Scope& project, const BootstrapBudget& budget) const;
};

// Keeps what fits: of each kind the last ones. Planning what a plan has kept gives the same plan.
BootstrapPlan plan_bootstrap(std::vector<BootstrapSource> sources, const BootstrapBudget& budget,
                             const Sanitizer& sanitizer);

std::uint64_t estimated_tokens(const BootstrapSource& source);

// How many bytes the texts of such a plan can have together.
std::uint64_t most_bytes(const BootstrapBudget& budget);

}  // namespace orvane::knowledge
