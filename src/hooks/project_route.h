// `GET /hook/project`: whoever works in a checkout without reporting events (a command, a bridge for tools)
// learns here to which project it belongs, so that they all mean the same.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/http_router.h"
#include "base/record.h"
#include "hooks/session_start.h"
#include "store/projects/scope.h"
#include "store/sessions/project_of_work.h"

namespace orvane::hooks {

struct ProjectAnswer {
  std::string workspace;
  std::string project;
  std::optional<std::string> project_id;
  // Without an id, that is what the project will be called, and how it will begin.
  std::optional<std::string> directory{};
  // Whether anybody has worked there, whoever may see it. Older servers don't say it.
  bool is_used = true;
  work::Reason why = work::Reason::nothing;
  std::optional<scope::Beginning> beginning{};  // for tools; not a part of the record

  static const record::Table& table();
};

// `place` is a query, as hooks say it of theirs. Throws AliasError, ScopeError, and a StoreError for those
// in which nothing is captured.
ProjectAnswer project_at(std::string_view place, const Caller& caller, const ContextServices& services);

http::Response answer_project(const http::Request& request, const ContextServices& services);

}  // namespace orvane::hooks
