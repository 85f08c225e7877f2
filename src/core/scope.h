// Where memory belongs: to a project, in a workspace.
#pragma once

#include "base/uuid.h"

namespace orvane {

struct Scope {
  Uuid workspace;
  Uuid project;

  auto operator<=>(const Scope&) const = default;
};

}  // namespace orvane
