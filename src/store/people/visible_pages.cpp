/*
 * Builds the SQL condition for the pages that a reader may see, from the path alone.
 */
#include "store/people/visible_pages.h"

#include <fmt/format.h>

#include "store/people/ownership.h"

namespace orvane {

std::string visible_page(std::string_view page, int first_parameter) {
  // "sessions/" has nine characters, so the 36 of the id start at the tenth.
  return fmt::format(
      "({0}.path NOT GLOB '_slots/*/*' OR substr({0}.path, 1, length(?{1})) = ?{1})"
      " AND ({0}.path NOT GLOB 'sessions/*' OR ?{2} OR NOT EXISTS (SELECT 1 FROM sessions"
      " WHERE id = uuid(substr({0}.path, 10, 36)) AND {3} IS NOT TRUE))",
      page, first_parameter, first_parameter + 1, visible_to_owner("actor_user", first_parameter + 1));
}

}  // namespace orvane
