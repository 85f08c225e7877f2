// Brings what was said and done in runs to their server: right after the agent's end, or later, where the server was away
// or the launcher was killed.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "cli/line/invocation.h"
#include "cli/server/client.h"
#include "cli/workstreams/journal.h"

namespace orvane::cli {

// Whether anything was said in it.
bool has_sessions(const RunFolder& run);

struct SavedRun {
  std::uint64_t events = 0;  // that the server did not have
  std::string workstream{};
  std::vector<std::string> sessions{};  // in which the agent has worked; it goes on with the last one
  bool is_heard_of = true;  // by the agent's hooks, or its own files
  bool is_read = true;      // from these files; else the hooks tell it all
  bool is_used = false;     // something new stands there
  bool is_linked = true;    // its hooks have reached the server, too
};
// Brings what was said and done in the run to the server, and ends it there. Where the server was away at its start,
// the run begins now. Removes the folder. Throws when the server does not have all of it: then it can be done again.
SavedRun save_run(RunFolder& run, ServerClient& server, const Invocation& invocation);

// One that its user has started without us, and that works in a workstream all the same: see store/sessions/attached_runs.h.
struct AttachedSession {
  AgentKind agent;
  std::string id;
  std::filesystem::path directory;
  std::string silence{};  // for so many seconds it keeps its place from now on
  bool has_ended = false;
};
// Brings what was said since the last time, and what others in this directory could not bring before. Throws when the server
// does not have it: after the session's end it can still be saved like an earlier run, else its next turn brings it. Nobody
// should wait for this.
void save_attached_session(const AttachedSession& attached, const Invocation& invocation);

// One that was left behind, and what came of it now.
struct EarlierRun {
  RunEntry entry;
  std::optional<std::string> session{};  // in which its agent has worked last
  std::optional<SavedRun> saved{};  // nothing: it still waits
  std::string failure{};            // why; empty where the server is just away
};
// Those for the server of a checkout, or all of them. Tells what went wrong.
std::vector<EarlierRun> save_earlier_runs(const Invocation& invocation,
                                          const std::optional<std::filesystem::path>& directory = {});

}  // namespace orvane::cli
