// Workspaces hold projects.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/sqlite.h"

namespace orvane::workspaces {

struct Workspace {
  Uuid id;
  std::string name;
};

std::optional<Uuid> find(db::Connection& db, std::string_view name);
std::optional<std::string> name_of(db::Connection& db, const Uuid& workspace);
std::vector<Workspace> all(db::Connection& db);

Uuid get_or_create(db::Connection& db, std::string_view name);

// Its projects are still found by the former name.
void rename(db::Connection& db, const Uuid& workspace, std::string_view name);

// Does nothing while it has projects.
void remove_empty(db::Connection& db, const Uuid& workspace);

// For workspaces that come back from their files, with the ids that these name. Fails when the id
// belongs to a workspace of another name.
void restore(db::Connection& db, const Workspace& workspace);

// The same, unless another one has its name by now: then that stands for it. Returns the id of the one that there is.
Uuid restore_or_join(db::Connection& db, const Workspace& workspace);

}  // namespace orvane::workspaces
