// GET /admin/handoffs and POST /admin/handoffs/expire
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "admin/operation.h"

namespace orvane::admin {

struct HandoffsQuery {
  std::string workspace;
  std::string project;
  std::uint64_t limit = 50;  // 1 to 500
  static const record::Table& table();
};

struct OpenHandoff {
  std::string id;
  std::string from_agent;
  std::optional<std::string> to_agent;
  std::optional<std::string> cwd;
  std::int64_t created_at_ms = 0;
  static const record::Table& table();
};

struct OpenHandoffs {
  std::vector<OpenHandoff> handoffs;
  static const record::Table& table();
};

// What waits for anybody's agents, the oldest first.
OpenHandoffs open_handoffs(const HandoffsQuery& query, const Context& context);

struct ExpireHandoffsRequest {
  std::string workspace;
  std::string project;
  bool confirm = false;
  std::optional<std::uint32_t> older_than_days;
  static const record::Table& table();
};

struct ExpireHandoffsAnswer {
  std::uint64_t expired = 0;
  std::string workspace;
  std::string project;
  static const record::Table& table();
};

// The caller's own and those of nobody: all, or those that are old.
ExpireHandoffsAnswer expire_handoffs(const ExpireHandoffsRequest& request, const Context& context);

}  // namespace orvane::admin
