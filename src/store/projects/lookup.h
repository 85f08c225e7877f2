// Which project somebody means.
//
// A project answers to its own name and, when its repository is known, to the two names that follow
// from that (RepositoryIdentity). So two projects can answer to one name: then nothing is guessed,
// and the error tells them apart.
#pragma once

#include "store/errors.h"
#include "store/projects/projects.h"

namespace orvane::projects {

class AmbiguousName : public StoreError {
 public:
  AmbiguousName(std::string_view name, std::string holders)
      : StoreError(Kind::project_name_ambiguous, name, holders), holders_(std::move(holders)) {}

  // ": it is the name of project 'api' (empty) and ...", or nothing.
  const std::string& holders() const { return holders_; }

 private:
  std::string holders_;
};

// Its id is a name as well, one that no other project has.
std::optional<Project> find(db::Connection& db, const Uuid& workspace, std::string_view name);
// All that answer to the name, first the one that is called so.
std::vector<Project> called(db::Connection& db, const Uuid& workspace, std::string_view name, std::uint64_t limit);
// By its own name alone.
std::optional<Project> find_exactly(db::Connection& db, const Uuid& workspace,
                                    std::string_view name);

Uuid get_or_create(db::Connection& db, const Uuid& workspace, const NewProject& project,
                   AccessMode mode);

// "api", or "api-2" and so on where that is taken.
std::string free_name(db::Connection& db, const Uuid& workspace, const std::string& wanted);

// A project that somebody calls by its canonical name is renamed to it, unless another has that
// name. Returns the earlier name; the project's files show it until they are refreshed.
std::optional<std::string> promote(db::Connection& db, const Project& project,
                                   std::string_view called, const std::optional<Uuid>& author);

// Removes a project in which nothing ever happened. False when it has been used.
bool remove_unused(db::Connection& db, const Uuid& project);

// --- Checkouts -----------------------------------------------------------------------------------

struct Checkout {
  RepositoryIdentity identity;
  std::string name;             // for its project, if it has none yet
  bool name_is_chosen = false;  // by a person: no other one is put in its place
  std::optional<std::string> repo_path{};
  std::optional<std::string> root{};  // of the repository around it, where that is known
  std::optional<Uuid> project{};  // that is taken for its own, in place of the one called `name`
  bool names_project = false;     // its marker file does, so that project is its own wherever it lies
};

enum class Recognition {
  matched,           // by the identity
  adopted,           // the project had no identity and got this one
  adoption_refused,  // the viewer may not write that project
  promoted,          // the project got its canonical name
  created,
  created_renamed,  // because `name` belongs to another repository or checkout
};

struct Recognized {
  Uuid project;
  Recognition how;
};

// The project of a checkout, also one that would only become it. A project without a repository becomes
// that of a checkout with its name, but not while it has another checkout: whoever clones something
// called "shop" would get the memory of their own shop into it. Nor does it where others than the viewer have
// worked, unless it has the repository's full name.
std::optional<Project> find(db::Connection& db, const Uuid& workspace, const Checkout& checkout,
                            const Viewer& viewer);
// Makes it where there is none.
Recognized recognize(db::Connection& db, const Uuid& workspace, const Checkout& checkout,
                     const Viewer& viewer, AccessMode mode);

// --- When the store opens ------------------------------------------------------------------------

// Fills in the names that follow from identities. Returns for how many projects.
int fill_in_names(db::Connection& db);

// Empty projects that take the canonical name of another: the operator can rename them.
void warn_of_twins(db::Connection& db);

}  // namespace orvane::projects
