/*
 * Finds the folders in which Claude Code and Antigravity keep notes, counts the files there, and
 * tells whether the memory would see them. `find_native_memories` takes each agent through the
 * same steps: where its folder is, whether it exists, how many files it has, and how the
 * checkout's rules judge it. That judgement comes from a made-up tool call put to the rules, not
 * from reading a note. The coverage must already hold the local sessions, for Claude Code's folder
 * is derived from them.
 */
#include "cli/doctor/native_memory.h"

#include <algorithm>

#include "cli/agents/table.h"
#include "cli/checkout/checkout.h"
#include "cli/checkout/checkout_rules.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;

// Counting stops here, so a result of 10,000 means that many or more.
constexpr std::uint64_t most_files = 10'000;  // the doctor has better things to do than count them

// Claude Code has a folder beside the sessions of each project, Antigravity one for all.
fs::path folder_of(AgentKind agent, const Coverage& coverage, const ProcessEnv& env) {
  // "knowledge" lies beside the agent's own folder, not in it, hence the parent.
  if (agent == AgentKind::antigravity_cli)
    return agents::path_of(agents::agent_of(agent).signs->folder, env).parent_path() / "knowledge";
  // Goes by the latest session file: X/ID.jsonl gives X/memory. Without a row or a session the
  // path is empty, which the caller skips as no directory.
  const auto row = std::ranges::find(coverage.rows, agent, &Coverage::Row::agent);
  if (row == coverage.rows.end() || row->local.latest_file.empty()) return {};
  return row->local.latest_file.parent_path() / "memory";
}

// An error on the way ends the walk without throwing, and what was counted until then is returned.
std::uint64_t count_files(const fs::path& folder, bool and_below) {
  std::uint64_t count = 0;
  std::error_code failure;
  for (fs::recursive_directory_iterator
           entry(folder, fs::directory_options::skip_permission_denied, failure),
       last;
       !failure && entry != last && count < most_files; entry.increment(failure)) {
    // Has to be said anew for every entry, as each step of the iterator turns recursion on again.
    if (!and_below) entry.disable_recursion_pending();
    std::error_code gone;
    // Asks for the status of the entry itself, so a symbolic link isn't counted, even if it leads
    // to a file.
    if (fs::is_regular_file(entry->symlink_status(gone))) ++count;
  }
  return count;
}

// As the hooks would judge it if the agent read a file there.
NativeMemory::Status status_of(AgentKind agent, const fs::path& folder, const fs::path& directory,
                               const ProcessEnv& env) {
  const std::string home = env.home().value_or("").native();
  CheckoutRules rules(directory, env);
  // Read only to see whether it can be read; the policy itself is dropped. This has to come before
  // the judgement, so that a broken marker gets a status of its own.
  if (rules.own_marker()) {
    try {
      read_ignore_policy(*rules.own_marker(), home);
    } catch (const std::exception&) {
      return NativeMemory::Status::marker_invalid;
    }
  }
  // Nothing creates this file; it only gives the rules a path inside the folder.
  const std::string file = (folder / "probe.md").native();
  // Each agent has its own name for the reading tool and its own place for the path. The call must
  // have the shape that the agent's hook sends, or the rules would judge something else.
  const json::Value call =
      agent == AgentKind::antigravity_cli
          ? json::Value{{"toolCall", {{"name", "view_file"}, {"args", {{"AbsolutePath", file}}}}}}
          : json::Value{{"tool_name", "Read"}, {"tool_input", {{"file_path", file}}}};
  switch (
      rules.judge(capture::reach_of_tool_call(agent, call, directory.native(), home)).disposition) {
    // The sense turns around here: what the rules keep is not excluded from the memory.
    case capture::Disposition::keep:
      return NativeMemory::Status::not_excluded;
    case capture::Disposition::drop:
      return NativeMemory::Status::excluded;
    case capture::Disposition::metadata_only:
      break;
  }
  return NativeMemory::Status::metadata_only;
}

}  // namespace

const record::Names& names_of(NativeMemory::Status) {
  using enum NativeMemory::Status;
  static const record::Names names("NativeMemoryStatus", {{not_excluded, "not excluded"},
                                                          {excluded, "excluded"},
                                                          {metadata_only, "metadata only"},
                                                          {marker_invalid, "marker invalid"}});
  return names;
}

std::vector<NativeMemory> find_native_memories(const Coverage& coverage, const ProcessEnv& env) {
  std::vector<NativeMemory> memories;
  const auto directory = working_directory(env);
  if (!directory) return memories;
  // The `try` is inside the loop, so that a failure with one agent still leaves the other to be
  // looked at.
  for (const AgentKind agent : {AgentKind::claude_code, AgentKind::antigravity_cli}) {
    try {
      const fs::path folder = folder_of(agent, coverage, env);
      // A folder that is itself a symbolic link is passed over, as is one that doesn't exist.
      if (!fs::is_directory(fs::symlink_status(folder))) continue;
      memories.push_back({.agent = agent,
                          .path = folder,
                          .file_count = count_files(folder, agent == AgentKind::antigravity_cli),
                          .status = status_of(agent, folder, *directory, env)});
    } catch (const std::exception&) {  // its folder can't be known here
    }
  }
  return memories;
}

}  // namespace orvane::cli
