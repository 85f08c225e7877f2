// For whom pages are searched and listed. What they may not see is neither shown nor counted.
#pragma once

#include <optional>
#include <string>

#include "core/scope.h"
#include "core/settings.h"
#include "store/access.h"
#include "store/people/ownership.h"

namespace orvane {

struct Reader {
  Viewer viewer;  // of projects
  OwnerVisibility sessions;
  std::optional<std::string> own_slots;  // see pages::visible

  static Reader of(const Caller& caller, const Viewer& viewer, const SlotSettings& slots);
  // Of what all who read the project may see. Whoever gathers material for a page that is for all of them reads as this
  // one: nobody's own slots and sessions.
  static Reader of_everybody(const SlotSettings& slots);
  // Operators see the pages and sessions of everybody.
  static const Reader& everything();
};

}  // namespace orvane
