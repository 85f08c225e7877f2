// Sessions and handoffs belong to the person whose agent made them, or to nobody in particular.
// Those of nobody are for everybody.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/sqlite.h"

namespace orvane {

struct OwnerVisibility {
  bool sees_all = false;
  std::optional<std::string> owner{};  // ActorContext::identity_key
};

// A condition that holds for what somebody may see. `owner` is the column with the owner's key; the
// visibility is bound to two parameters in a row, `sees_all` and `owner`.
std::string visible_to_owner(std::string_view owner, int first_parameter);
// The same for one owner's key.
bool is_visible(const std::optional<std::string>& owner, const OwnerVisibility& visibility);

// Whoever worked alone until now owns all that there is, before others come. Later only sessions without an
// owner, and what they left: agents may have begun a handoff for everybody. Returns how many sessions that were.
int give_all_to(db::Connection& db, std::string_view owner);

// For an owner who is called differently from now on.
int rename_owner(db::Connection& db, std::string_view from, std::string_view to);

}  // namespace orvane
