// What `orvane run` and the commands around it say to the server, and what it answers: see workstream_routes.h. Declared once
// for both sides.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/record.h"
#include "store/sessions/managed_runs.h"

namespace orvane::hooks {

// Where a person has named a project without choosing it by its id, and several are called so, the answer to any of
// these requests is a 400 with the code "ambiguous_project".
struct CheckoutRequest {
  std::string place;  // a query, as hooks say it of theirs
  std::optional<Uuid> project_id{};  // chosen in place of the one that this leads to, in its workspace
  std::string repo_fingerprint;
  std::string worktree_fingerprint;
};

struct StartRun : CheckoutRequest {
  std::string cwd;
  AgentKind agent = AgentKind::other;
  std::vector<AgentKind> available_agents;
  std::optional<std::string> workstream;
  std::optional<std::string> new_workstream;
  bool force_unlock = false;
  bool fresh = false;
  std::optional<std::string> former_worktree_fingerprint{};  // of a checkout that was moved since
  std::string lease_owner;

  static const record::Table& table();
};

struct RunStatus {
  Uuid run_id;
  Uuid workstream_id;
  AgentKind agent;
  std::optional<std::string> native_session_id;
  bool native_session_linked = false;
  bool context_delivered = false;
  std::string state;

  static const record::Table& table();
};

struct RunContext {
  std::optional<std::string> context;  // nothing when there is nothing to tell

  static const record::Table& table();
};

struct Checkpoint {
  std::optional<std::string> head;
  std::optional<std::string> branch;
  std::optional<std::string> dirty_hash;
  std::vector<std::string> changed_paths;

  static const record::Table& table();
};

struct FinishRun {
  std::optional<std::string> native_session_id;
  std::optional<std::string> source_cursor;
  std::vector<workstreams::NewEvent> events;
  bool complete = true;
  Checkpoint checkpoint;
  std::vector<std::string> losses;
  std::optional<std::int32_t> exit_code;

  static constexpr std::size_t most_events = 4096;
  static const record::Table& table();
};

struct NamedProject {
  std::string workspace;
  std::string project;

  static const record::Table& table();
};
struct ProjectCandidates {
  std::vector<managed_runs::Project> candidates;  // that the caller may write
  bool truncated = false;

  static constexpr std::size_t most = 100;
  static const record::Table& table();
};

struct ListWorkstreams : CheckoutRequest {
  std::uint64_t limit = 20;
  std::uint64_t offset = 0;

  static const record::Table& table();
};

struct RenameWorkstream : CheckoutRequest {
  std::optional<std::string> from;
  std::optional<Uuid> workstream_id;
  std::string to;

  static const record::Table& table();
};

}  // namespace orvane::hooks
