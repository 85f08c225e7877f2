// `GET /hook/project`: whoever works in a checkout without reporting events (a command, a bridge for tools)
// learns here to which project it belongs, so that they all mean the same.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/http_router.h"
#include "base/record.h"
#include "hooks/session_start.h"

namespace orvane::hooks {

struct ProjectAnswer {
  std::string workspace;
  std::string project;
  std::optional<std::string> project_id;
  // Without an id, that is what the project will be called, and where it will begin: see scope::Names.
  std::optional<std::string> directory;
  // Whether anybody has worked there, whoever may see it. Older servers don't say it.
  bool is_used = true;

  static const record::Table& table();
};

// `place` is a query, as hooks say it of theirs. Throws AliasError, ScopeError, and a StoreError for those
// in which nothing is captured.
ProjectAnswer project_at(std::string_view place, const Viewer& viewer, const ContextServices& services);

http::Response answer_project(const http::Request& request, const ContextServices& services);

}  // namespace orvane::hooks
