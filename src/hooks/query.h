// What a hook's request says beside the agent's payload: in the query of `POST /hook`, and in that
// of each `url` of `POST /hook/batch`.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/record.h"

namespace orvane::hooks {

// As it was sent. Blank values count as absent, and a value that doesn't fit does too, unless
// something else is said.
struct HookQuery {
  std::string event;
  std::string agent;
  std::string cwd;
  std::string workspace;
  std::string project;
  std::string session_id;
  std::string extension;
  std::string source_event;
  std::string drop_subagent;
  std::string default_global;
  std::string session_origin;
  std::string capture_assistant;
  std::string ingest_key;
  std::string all_owners;
  std::string auto_handoff;
  std::string project_src;
  std::string identity;
  std::string identity_src;
  std::string identity_style;
  std::optional<std::string> aliases;  // ones that don't fit refuse the event

  static const record::Table& table();
};

}  // namespace orvane::hooks
