/*
 * Builds the Reader that the page conditions are bound to, from a caller, a viewer and the slot
 * settings.
 */
#include "store/people/reader.h"

#include <fmt/format.h>

#include "core/page_path.h"

namespace orvane {

Reader Reader::of(const Caller& caller, const Viewer& viewer, const SlotSettings& slots) {
  // Without slots per user the prefix "_slots/" fits every slot. With them it is one folder, like
  // "_slots/u-anna/", or null, which fits none.
  std::optional<std::string> own(page_path::slots);
  if (slots.per_user) {
    const auto directory = caller.actor.slot_namespace();
    own = directory ? std::optional(fmt::format("{}{}/", page_path::slots, *directory)) : std::nullopt;
  }
  return {viewer, {.owner = caller.actor.identity_key()}, std::move(own)};
}

Reader Reader::of_everybody(const SlotSettings& slots) { return of({}, {.is_unrestricted = true}, slots); }

const Reader& Reader::everything() {
  static const Reader everything{
      {.is_unrestricted = true}, {.sees_all = true}, std::string(page_path::slots)};
  return everything;
}

}  // namespace orvane
