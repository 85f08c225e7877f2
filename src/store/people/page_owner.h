// Whose a page is. That is settled when a version is written, and stands in its row: a session that is purged, a folder
// that is tidied or a copy that a synchroniser leaves makes nobody's page everybody's.
//
// `pages.owner` is one of
//   null               for all who read the project
//   ""                 somebody's, but nobody knows whose: the operator's
//   "user:anna"        ActorContext::identity_key: what sums up that person's sessions
//   "_slots/u-anna/"   the folder of a slot
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/json.h"
#include "base/sqlite.h"
#include "store/people/reader.h"

namespace orvane {

// The frontmatter names the owner by the id of a person, "owner: 0b0e..". Nobody but the server and whoever edits its
// files can say so: whatever else stands there is a word of people's own.
constexpr std::string_view owner_property = "owner";
std::optional<Uuid> owner_in(const json::Value& frontmatter);
// That id, for a page of this owner. Slots and pages of nobody in particular have none.
std::optional<Uuid> id_of_owner(db::Connection& db, const std::optional<std::string>& owner);

// What operators call that person: the name of an account, or the identity of a visitor.
std::string name_of_owner(db::Connection& db, std::string_view owner);

// `before` is the owner of the version that this one follows. Its frontmatter may know better, as on a machine that gets
// the page by git; else it is the slot or the session that the path names, in whatever folder and under whatever
// name a copy lies.
std::optional<std::string> page_owner(db::Connection& db, std::string_view path, const json::Value& frontmatter,
                                      const std::optional<std::string>& before);

// The condition of `pages::visible`, for rooms that come before that of the pages.
std::string visible_page(std::string_view page, int first_parameter);
// The same for one owner.
bool sees_pages_of(db::Connection& db, const std::optional<std::string>& owner, const Reader& reader);

}  // namespace orvane
