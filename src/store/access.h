// Who may see and change a project.
//
// An open project admits everybody, a restricted one its creator and the holders of a grant on it
// or on its workspace. Three kinds of project have rules of their own:
//   _global in `default`   everybody reads it; writing takes a grant on the project itself
//   _profile               writing takes a grant on the project itself
//   _profile.<user id>     private: a grant on the workspace does not reach it
//
// Every door asks here: `denial` for one project, `readable` for statements about many.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/record.h"
#include "base/sqlite.h"
#include "core/caller.h"

namespace orvane {

// With whose rights an operation works. Without a user it sees and changes what needs no grant.
struct Viewer {
  bool is_unrestricted = false;
  std::optional<Uuid> user{};     // with an account here
  std::optional<Uuid> visitor{};  // whom a proxy has signed in: an id that follows from the identity

  // Who it is, for what belongs to its maker.
  const std::optional<Uuid>& person() const { return user ? user : visitor; }
};

// `operators_are_distinguished`: there are accounts, or the configuration tells people apart. Until
// then whoever reaches the server is its owner.
Viewer viewer_of(const Caller& caller, bool operators_are_distinguished);

enum class AccessMode { open, restricted };
const record::Names& names_of(AccessMode);

// What a grant allows and an operation needs, the lower first.
enum class Access { read, write };
const record::Names& names_of(Access);

// Whom only a proxy knows: the id follows from the identity.
Uuid visitor_id(std::string_view identity);

namespace access {

// Who made the project, with an account or without: a column of `projects`, which are called so in a statement.
// They hold it like a grant to write.
std::string maker(std::string_view project);

struct Denial {
  std::string project;  // its name
  std::string_view reason;
  std::optional<Access> held;  // by a grant on the project itself
  Access needed;

  // What the caller can do about it.
  std::string advice() const;
};

// Nothing when the viewer may.
std::optional<Denial> denial(db::Connection& db, const Viewer& viewer, const Uuid& project,
                             Access needed);

// A condition that holds for the projects that a viewer may read. `project` is the column with
// their id; the viewer is bound to two parameters in a row:
//
//   db.query("SELECT id FROM pages WHERE path = ?1 AND " + access::readable("project_id", 2),
//            path, viewer.is_unrestricted, viewer.person())
std::string readable(std::string_view project, int first_parameter);

// Whether the words of the one project may become the other's: what was closed must not end up in an open one.
constexpr bool may_join(AccessMode from, AccessMode into) {
  return from == AccessMode::open || into == AccessMode::restricted;
}

// The names of people at work in the project who will not see it while it is restricted: by pages or sessions.
std::vector<std::string> authors_without_access(db::Connection& db, const Uuid& project);

}  // namespace access
}  // namespace orvane
