// What orvane has left in the files of agents, and those files without it: the way back from
// `install-hooks`, `install-mcp`, `install-instructions` and `install-skills`.
#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/process_env.h"
#include "base/record.h"
#include "cli/agents/own_entry.h"

namespace orvane::cli::agents {

// What people can have taken out alone.
enum class Concern { hooks, mcp, instructions, skills };
const record::Names& names_of(Concern);

struct TraceChoice {
  std::filesystem::path data_dir;
  std::optional<Concern> only;
  // MCP entries that lead to one of these servers are ours, and those that start this program
  // anyway; if `is_exact`, only what leads there, and under that name if there is one.
  std::vector<std::string> mcp_urls;
  bool is_exact = false;
  std::optional<std::string> entry_name;
  std::optional<std::string> omp_profile;
  std::optional<std::filesystem::path> file;  // only what stands there, or below it

  bool takes(Concern concern) const { return !only || *only == concern; }
  bool takes(std::string_view name, const json::Value& entry) const;
};

// A file with something of ours.
struct Trace {
  // Takes one thing of ours out of a text, and puts it in again as installing would.
  struct Way {
    std::function<WithoutEntries(const std::string& text)> out;
    std::function<std::string(const std::string& text)> in;
  };

  std::filesystem::path path;
  std::filesystem::path backups;  // beside the file if empty
  std::vector<Way> ways;

  struct Rest {
    std::optional<std::string> text;              // nothing where the file was made for us: it goes
    std::vector<std::string> removed;             // as people know it: "PreToolUse"
    std::vector<std::filesystem::path> copies{};  // of a file that goes: backups as much ours as it
  };
  // Of the file's present text, what it was before us wherever a backup shows that its user has
  // changed nothing since: even an empty "hooks" of theirs stands there again.
  Rest rest(const std::string& text) const;
};

struct Traces {
  std::vector<Trace> files;
  std::vector<std::filesystem::path> by_hand;  // hold something that only their user can take out
};

// Throws where a file that speaks of us can't be read as what it should be.
Traces find_traces(const TraceChoice& choice, const ProcessEnv& env);

}  // namespace orvane::cli::agents
