// Which project somebody means.
//
// A project answers to its own name, to those that it had before, and, when its repository is known, to the two that
// follow from that (RepositoryIdentity). The first that fits counts. Two repositories can be called the same for short:
// then nothing is guessed, and the error tells them apart.
//
// What a name leads to stays so: no newer project gets one that leads somewhere. Only a person who renames one may do that.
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
// The workspace may be gone since.
std::optional<Project> find(db::Connection& db, std::string_view workspace, std::string_view name);
// All that answer to the name, first the one that is called so.
std::vector<Project> called(db::Connection& db, const Uuid& workspace, std::string_view name, std::uint64_t limit);
// By its own name alone.
std::optional<Project> find_exactly(db::Connection& db, const Uuid& workspace,
                                    std::string_view name);

Uuid get_or_create(db::Connection& db, const Uuid& workspace, const NewProject& project,
                   AccessMode mode);

// "api", or "api-2" and so on where that leads to another project.
std::string free_name(db::Connection& db, std::string_view workspace, const std::string& wanted);
// A restricted project that the viewer may write and that is called like this, or was, whatever the letter case and accents:
// what begins under such a name must not be open to more people. Another repository with the same short name is none.
std::optional<Project> closed_namesake(db::Connection& db, std::string_view workspace, std::string_view name,
                                       const std::optional<RepositoryIdentity>& repository, const Viewer& viewer);

// A project that somebody calls by its canonical name is renamed to it, unless another has that
// name. Returns the earlier name; the project's files show it until they are refreshed.
std::optional<std::string> promote(db::Connection& db, const Project& project,
                                   std::string_view called, const std::optional<Uuid>& author);

// A condition for projects in which nothing ever happened. `project` is the column with their id.
std::string unused(std::string_view project);
// Removes a project in which nothing ever happened. False when it has been used.
bool remove_unused(db::Connection& db, const Uuid& project);

// --- When the store opens ------------------------------------------------------------------------

// Fills in the names that follow from identities. Returns for how many projects.
int fill_in_names(db::Connection& db);

// Empty projects that take the canonical name of another: the operator can rename them.
void warn_of_twins(db::Connection& db);

}  // namespace orvane::projects
