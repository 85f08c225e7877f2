// Sessions, handoffs and pages belong to the person whose agent made them. An owner that is null means that all may see
// it, and "" that nobody knows whose it is: then it is root's, as soon as there are others.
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
// The same for one owner's key, as sessions have it: null or somebody.
bool is_visible(const std::optional<std::string>& owner, const OwnerVisibility& visibility);

// --- Root, whose name stands in the settings and may change there ---------------------------------

// At each start, with root's key: what it did under a former one follows, or whoever is called so next would
// get it. An account of the former name keeps what it shared with root. Returns that key, if root had another one.
std::optional<std::string> follow_root(db::Connection& db, std::string_view root);

// Whoever worked alone until now owns all that there is, before others come, and from then on whatever names
// nobody. Returns how many sessions that were.
int give_rest_to(db::Connection& db, std::string_view root);

// To whom belongs what names no owner; to nobody as long as root works alone.
std::optional<std::string> owner_of_the_rest(db::Connection& db);
// Whether there may be sessions that somebody does not see.
bool hides_sessions(db::Connection& db, const OwnerVisibility& visibility);

}  // namespace orvane
