// Which project somebody means.
//
// A project answers to its own name and, when its repository is known, to the two names that follow
// from that (RepositoryIdentity). So two projects can answer to one name: then nothing is guessed,
// and the error tells them apart.
#pragma once

#include "store/errors.h"
#include "store/projects.h"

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

std::optional<Project> find(db::Connection& db, const Uuid& workspace, std::string_view name);
// By its own name alone.
std::optional<Project> find_exactly(db::Connection& db, const Uuid& workspace,
                                    std::string_view name);

// By a name and the earlier names that a checkout declares. These say nothing by themselves: the
// project must be that of the checkout's remote.
std::optional<Project> find_by_aliases(db::Connection& db, const Uuid& workspace,
                                       std::string_view name, const Aliases& aliases,
                                       const RepositoryIdentity& identity);

Uuid get_or_create(db::Connection& db, const Uuid& workspace, const NewProject& project,
                   AccessMode mode);

// A project that somebody calls by its canonical name is renamed to it, unless another has that
// name. Returns the earlier name; the project's files show it until they are refreshed.
std::optional<std::string> promote(db::Connection& db, const Project& project,
                                   std::string_view called, const std::optional<Uuid>& author);

// --- Checkouts -----------------------------------------------------------------------------------

struct Checkout {
  RepositoryIdentity identity;
  std::string name;             // for its project, if it has none yet
  bool name_is_chosen = false;  // by a person: no other one is put in its place
  std::optional<std::string> repo_path{};
  std::optional<Uuid> project{};  // that is taken for its own, in place of the one called `name`
};

enum class Recognition {
  matched,           // by the identity
  adopted,           // the project had no identity and got this one
  adoption_refused,  // the viewer may not write that project
  promoted,          // the project got its canonical name
  created,
  created_renamed,  // because `name` belongs to another repository
};

struct Recognized {
  Uuid project;
  Recognition how;
};

// The project of a checkout, also one that would only become it.
std::optional<Project> find(db::Connection& db, const Uuid& workspace, const Checkout& checkout);
// Makes it where there is none.
Recognized recognize(db::Connection& db, const Uuid& workspace, const Checkout& checkout,
                     const Viewer& viewer, AccessMode mode);

// --- When the store opens ------------------------------------------------------------------------

// Fills in the names that follow from identities. Returns for how many projects.
int fill_in_names(db::Connection& db);

// Empty projects that take the canonical name of another: the operator can rename them.
void warn_of_twins(db::Connection& db);

}  // namespace orvane::projects
