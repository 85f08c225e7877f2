// GET /admin/open-sessions
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "admin/operation.h"

namespace orvane::admin {

struct OpenSessionsQuery {
  std::string workspace;
  std::string project;
  std::string agent;
  bool all = false;  // not only the newest
  bool all_owners = false;
  std::optional<std::string> session_id;  // whether this one is open
  bool include_ended = false;             // or was there at all

  static const record::Table& table();
};

struct OpenSessions {
  struct Session {
    std::string session_id;
    std::optional<std::string> cwd;
    static const record::Table& table();
  };
  std::vector<Session> sessions;  // the newest first

  static const record::Table& table();
};

OpenSessions open_sessions(const OpenSessionsQuery& query, const Context& context);

}  // namespace orvane::admin
