/*
 * Holds the rule of who may see an owned row twice, as SQL and as C++; a change to one must be
 * made to both.
 */
#include "store/ownership.h"

#include <fmt/format.h>

namespace orvane {

// For \"s.actor_user\" and 4 it gives `(?4 OR s.actor_user IS NULL OR s.actor_user = ?5)`. `owner`
// becomes part of the SQL, so it must be a column, not a value.
std::string visible_to_owner(std::string_view owner, int first_parameter) {
  return fmt::format("(?{1} OR {0} IS NULL OR {0} = ?{2})", owner, first_parameter,
                     first_parameter + 1);
}

bool is_visible(const std::optional<std::string>& owner, const OwnerVisibility& visibility) {
  return visibility.sees_all || !owner || owner == visibility.owner;
}

}  // namespace orvane
