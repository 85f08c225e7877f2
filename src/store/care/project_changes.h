// Projects move to other workspaces, join others and go, with all that belongs to them. These are the rows alone: the
// files follow by wiki/relocation.h, which everybody calls who does any of this.
#pragma once

#include <cstdint>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "base/record.h"
#include "base/sqlite.h"
#include "base/time.h"
#include "store/projects/belongings.h"
#include "store/projects/projects.h"

namespace orvane::project_changes {

// What was closed must not end up where everybody reads, nor what no profile may learn from where one does. Returns
// why the words of the one may not become the other's.
std::optional<std::string> obstacle(db::Connection& db, const projects::Project& from, const projects::Project& into);

// The names of all whose agents may read the project: people with an account, operators among them, and whom a proxy
// signs in.
std::set<std::string> readers(db::Connection& db, const Uuid& project);
// Who gains and who loses by a change: made for each project that it is about, before and afterwards.
struct Readers {
  std::set<std::string> gained, lost;
  void compare(const std::set<std::string>& before, const std::set<std::string>& now);
};

// Fails with project_name_taken where the workspace has one of that name or repository.
belongings::Counts move(db::Connection& db, const projects::Project& project, const Uuid& to_workspace,
                        const std::optional<Uuid>& author);

// The one project is gone afterwards. No path may have a latest page in both.
belongings::Counts join(db::Connection& db, const projects::Project& from, const projects::Project& into,
                        const std::optional<Uuid>& author);

// Machines that come to share a wiki know one project, or workspace, by an id each. This one takes over the other's, and
// what was known by its own still leads there.
void take_id(db::Connection& db, const projects::Project& project, const Uuid& id);
void take_workspace_id(db::Connection& db, const Uuid& workspace, const Uuid& id);

struct Purge {
  std::uint64_t pages_deleted = 0;  // with each of their versions
  std::uint64_t sessions_deleted = 0;
  std::uint64_t observations_deleted = 0;
  std::uint64_t handoffs_deleted = 0;
  std::uint64_t embeddings_deleted = 0;
  // In other projects, where its sessions worked too:
  std::uint64_t collateral_observations_deleted = 0;
  std::uint64_t collateral_handoffs_denulled = 0;
  std::uint64_t workstreams_deleted = 0;
  std::uint64_t managed_runs_deleted = 0;
  std::vector<std::string> workstream_ids{};

  Purge& operator+=(const Purge& other);
};
// What a purge would delete. Fails with managed_run_active, unless forced.
Purge count(db::Connection& db, const projects::Project& project, bool is_forced, Micros now);
// For good, with all that was made of it (care/gone.h): what agents still report of its sessions does not bring them
// back.
void purge(db::Connection& db, const projects::Project& project, const std::optional<Uuid>& author, Micros now);

}  // namespace orvane::project_changes
