// With which HTTP status a request is refused that names no project, or one that its sender may not use.
#pragma once

#include "store/projects/scope.h"

namespace orvane {

constexpr int status_of(ScopeErrorKind kind) {
  switch (kind) {
    case ScopeErrorKind::forbidden: return 403;
    case ScopeErrorKind::workspace_not_found:
    case ScopeErrorKind::project_not_found:
    case ScopeErrorKind::project_not_begun:
    case ScopeErrorKind::project_not_found_anywhere: return 404;
    default: return 400;
  }
}

}  // namespace orvane
