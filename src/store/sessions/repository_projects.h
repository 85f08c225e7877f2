// Which project belongs to a repository, and which one becomes its own when its remote is known at last.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "core/repository_identity.h"
#include "store/projects/projects.h"
#include "store/sessions/former_work.h"

namespace orvane::repository_projects {

struct Checkout {
  RepositoryIdentity identity;
  std::string workspace;
  std::string name;             // for its project, if it has none yet
  bool name_is_chosen = false;  // by a person: no other one is put in its place
  bool names_project = false;   // its marker file does, so that project is its own wherever it lies
  former_work::Spot spot{};
};

// Whether a checkout that was in the first folder is in the second one now. The server may run on another machine: then it
// sees neither, and can't know.
bool has_moved(const std::string& from, const std::string& to);

// The one that has the repository, or got the memory of the one that had it. Machines that share a wiki may have begun
// two: the older one stays. Where `is_anywhere`, nobody says in which workspace: then that of the only other one counts, too.
std::optional<projects::Project> owner(db::Connection& db, const Checkout& checkout, bool is_anywhere);

// Those of work in this checkout before anybody knew its remote, the likeliest first.
std::vector<projects::Project> earlier(db::Connection& db, const Checkout& checkout, const former_work::Worker& worker);

// Which one without a repository becomes the checkout's own: an earlier one, else one that is called like it. But not while
// it has another checkout: whoever clones something called "shop" would get the memory of their own shop into it. Nor does
// it where others have worked, unless the worker did so here, too, or it has the repository's full name.
std::optional<projects::Project> adoptable(db::Connection& db, const Checkout& checkout, const former_work::Worker& worker);
void adopt(db::Connection& db, const projects::Project& project, const Checkout& checkout);

// "acme-api", as far as a person has not chosen another name and no other repository is called so. Else nothing.
std::string full_name(db::Connection& db, const Checkout& checkout);
// For a new one.
std::string free_name(db::Connection& db, const Checkout& checkout);

}  // namespace orvane::repository_projects
