// What happens while agents work: launches, sessions, handoffs, projects.
#pragma once

#include <cstdint>
#include <map>
#include <string>

#include "base/record.h"

namespace orvane {

// [run.profiles.<name>]
struct RunProfile {
  std::map<std::string, std::string> env;

  static const record::Table& table();
};

// [run]
struct RunSettings {
  bool exit_prompt = true;
  std::map<std::string, RunProfile> profiles;
  bool require_server = false;

  static const record::Table& table();
};

// [sessions]
struct SessionsSettings {
  std::uint32_t idle_end_after_hours = 0;

  static const record::Table& table();
};

// [handoff]
struct HandoffSettings {
  bool claim_on_session_start = true;
  bool deliver_on_session_start = true;
  bool create_on_session_end = true;

  static const record::Table& table();
};

// [recovery]
struct RecoverySettings {
  bool deliver_on_session_start = true;

  static const record::Table& table();
};

// [slots]
struct SlotSettings {
  bool per_user = false;

  static const record::Table& table();
};

// By what the project that is being worked on is remembered, for calls that name none.
enum class ActiveProjectMode { single, per_session, per_actor };
const record::Names& names_of(ActiveProjectMode);

// [auto_scope]
struct AutoScopeSettings {
  ActiveProjectMode mode = ActiveProjectMode::per_actor;
  std::uint64_t session_ttl_secs = 3600;
  std::uint64_t max_entries = 4096;

  static const record::Table& table();
};

enum class MidSessionRouting { follow_cwd, sticky };
const record::Names& names_of(MidSessionRouting);

// [routing]
struct RoutingSettings {
  MidSessionRouting mid_session = MidSessionRouting::follow_cwd;
  bool brief_on_project_change = false;

  static const record::Table& table();
};

}  // namespace orvane
