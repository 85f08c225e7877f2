/*
 * Finds the project that a name leads to in a workspace, and creates, renames or removes projects
 * on that basis. `called` collects those that have the name themselves or through their
 * repository; find chooses among them, follows former names through successor, and throws
 * AmbiguousName where the choice is not clear. The condition from `unused` tells empty projects
 * for find, remove_unused and warn_of_twins alike. fill_in_names completes the columns that
 * `called` searches, without which a repository's names would lead nowhere.
 */
#include "store/projects/lookup.h"

#include <algorithm>
#include <functional>

#include "base/log.h"
#include "core/project_names.h"
#include "store/projects/successor.h"
#include "store/projects/workspaces.h"

namespace orvane::projects {
namespace {

constexpr log::Target log_store{"orvane_store"};

// More projects than anybody wants to read about in an error.
constexpr int most_candidates = 4;
// Bounds the warnings of one run of warn_of_twins.
constexpr int most_twins = 20;

// is_empty stays false until find has asked the database, which it does when there are several
// candidates. Before that it says nothing about the project.
struct Candidate {
  Project project;
  bool has_canonical_name;
  bool is_empty;

  bool is_restricted() const { return project.access_mode == AccessMode::restricted; }
};

// Keeps the order of `called`, so a project that has the name itself is at the front.
std::vector<Candidate> candidates(db::Connection& db, const Uuid& workspace,
                                  std::string_view name) {
  std::vector<Candidate> found;
  for (Project& project : called(db, workspace, name, most_candidates)) {
    Candidate each{.project = std::move(project)};
    // False for a project without a repository, even when its own name happens to be the canonical
    // name of another's.
    each.has_canonical_name =
        each.project.identity && each.project.identity->canonical_name() == name;
    found.push_back(std::move(each));
  }
  return found;
}

// What tells the candidates apart. Restricted ones give nothing away.
std::string describe(const std::vector<Candidate>& candidates, std::string_view name) {
  // The advice is gathered apart and added at the end, so that the list of candidates reads as one
  // sentence: "the name of project 'web' (empty) and the legacy key of project 'site' (owns
  // repository forge/acme/web)".
  std::string text = ": it is ", advice;
  std::vector<const Project*> owners;
  for (std::size_t i = 0; i < candidates.size(); ++i) {
    const auto& [project, has_canonical_name, is_empty] = candidates[i];
    if (i > 0) text += i + 1 == candidates.size() ? " and " : ", ";
    text += project.name == name ? "the name of "
            : has_canonical_name ? "the canonical key of "
                                 : "the legacy key of ";
    // Leaves before name, repository and emptiness are told. It also keeps the project out of
    // `owners`, so the hint below cannot name it.
    if (candidates[i].is_restricted()) {
      text += "a restricted project";
      continue;
    }
    text += fmt::format("project '{}'", project.name);
    if (project.identity) {
      text += fmt::format(" (owns repository {})", project.identity->text);
      owners.push_back(&project);
    } else if (is_empty) {
      text += " (empty)";
      advice += fmt::format(
          "; the empty project '{}' can be renamed out of the way with `orvane rename-project "
          "--project-id {} --to {}-empty`",
          project.name, project.scope.project.text(), project.name);
    }
  }
  // With two owners or more there is no single project to recommend, so the hint is left out.
  if (owners.size() == 1) {
    text += fmt::format("; for the project of repository {}, pass project '{}'",
                        owners[0]->identity->text, owners[0]->name);
  }
  return text + advice;
}

// The condition becomes part of the SQL and must be fixed text; what is looked for is bound as ?2.
// Gives the first row, or nothing.
template <class T>
std::optional<Project> find_where(db::Connection& db, const Uuid& workspace,
                                  std::string_view condition, const T& value) {
  db::Rows rows = db.query(fmt::format("{} WHERE p.workspace_id = ?1 AND {}", select, condition),
                           workspace, value);
  return rows.next() ? std::optional(from_row(rows.row())) : std::nullopt;
}

bool is_taken(db::Connection& db, const Uuid& workspace, std::string_view name) {
  return db.value<bool>(
      "SELECT EXISTS (SELECT 1 FROM projects WHERE workspace_id = ?1 AND name = ?2)", workspace,
      name);
}

}  // namespace

// --- By name -------------------------------------------------------------------------------------

std::vector<Project> called(db::Connection& db, const Uuid& workspace, std::string_view name, std::uint64_t limit) {
  // Each alternative stands whole, so that each finds its index.
  static const std::string sql = fmt::format(
      "{} WHERE (p.workspace_id = ?1 AND p.name = ?2)"
      " OR (p.workspace_id = ?1 AND p.canonical_name = ?2 AND p.canonical_name <> '')"
      " OR (p.workspace_id = ?1 AND p.legacy_name = ?2 AND p.legacy_name <> '')"
      " ORDER BY p.name = ?2 DESC, p.id LIMIT ?3",
      select);
  // A project with the exact name comes first, as find relies on when it looks at found[0]; the
  // rest follow by id, so the result is the same from call to call. Projects without a repository
  // have empty canonical and legacy names, and the SQL excludes these so that an empty `name` does
  // not match them.
  std::vector<Project> found;
  for (const db::Row& row : db.query(sql, workspace, name, limit)) found.push_back(from_row(row));
  return found;
}

std::optional<Project> find_exactly(db::Connection& db, const Uuid& workspace,
                                    std::string_view name) {
  return find_where(db, workspace, "p.name = ?2", name);
}

// Goes from the surest meaning to the weakest: exact name, former name, name of a repository,
// project id. Nothing found gives nullopt; several that cannot be told apart give an exception, so
// callers must be ready for both.
std::optional<Project> find(db::Connection& db, const Uuid& workspace, std::string_view name) {
  // No repository's name makes its project a profile.
  if (project_names::is_reserved(name)) return find_exactly(db, workspace, name);
  std::vector<Candidate> found = candidates(db, workspace, name);
  // A former name goes before the names of repositories: if "web" was renamed to "site", "web"
  // leads there even when another project's repository has the legacy name "web". A project that
  // is called so today goes before both.
  if (found.empty() || found[0].project.name != name)
    if (auto renamed = successor(db, workspaces::name_of(db, workspace).value_or(""), name)) return renamed;
  if (found.empty()) {
    const auto id = Uuid::parse(name);
    if (!id) return std::nullopt;
    // An id is not bound to a workspace, so a project that lives in another one is treated as not
    // found.
    auto project = known_by(db, *id);
    return project && project->scope.workspace == workspace ? std::move(project) : std::nullopt;
  }
  // A single candidate is taken however it matched, even by its legacy name, and the costlier
  // check for emptiness is spared.
  if (found.size() == 1) return std::move(found[0].project);

  static const std::string check = fmt::format("SELECT {}", unused("?1"));
  // Has to run before the two choices below, which both read is_empty.
  for (Candidate& each : found) each.is_empty = db.value<bool>(check, each.project.scope.project);
  // A project that is called so is meant, and not the repositories that are called so for short.
  if (found[0].project.name == name && !found[0].is_empty &&
      std::none_of(found.begin() + 1, found.end(), std::mem_fn(&Candidate::has_canonical_name)))
    return std::move(found[0].project);
  // An empty project that is only named like the repository of another does not stand in its way.
  const auto in_the_way = [](const Candidate& each) {
    return each.project.identity || !each.is_empty;
  };
  // For "acme-web", an empty project of that name without a repository steps aside for "site",
  // whose repository is forge/acme/web: "site" is the one candidate left in the way. If the
  // namesake has a single session, two are in the way and the name is ambiguous. A restricted
  // candidate also prevents this choice.
  const auto owner = std::ranges::find_if(found, &Candidate::has_canonical_name);
  if (owner != found.end() && std::ranges::count_if(found, in_the_way) == 1 &&
      std::ranges::none_of(found, &Candidate::is_restricted)) {
    return std::move(owner->project);
  }
  throw AmbiguousName(name, describe(found, name));
}

std::optional<Project> find(db::Connection& db, std::string_view workspace, std::string_view name) {
  const auto id = workspaces::find(db, workspace);
  // A workspace that is not found may have been left behind by a move or rename, so the successor
  // is asked before giving up.
  return id ? find(db, *id, name) : successor(db, workspace, name);
}

// The exact name is tried first, so that an empty project of that name is returned where find
// would prefer the repository's project or throw. When find throws, nothing is created. `mode`
// applies to a new project and does not change one that is found.
Uuid get_or_create(db::Connection& db, const Uuid& workspace, const NewProject& project,
                   AccessMode mode) {
  if (const auto exact = find_exactly(db, workspace, project.name)) return exact->scope.project;
  if (const auto match = find(db, workspace, project.name)) return match->scope.project;
  return create(db, workspace, project, mode);
}

// `project` is an SQL expression such as "?1" or "t.id", not an id: it is pasted into the text in
// seven places. A new table that holds work of a project has to be added here, or remove_unused
// would take a project for empty that is not.
std::string unused(std::string_view project) {
  return fmt::format(
      "NOT (EXISTS (SELECT 1 FROM sessions WHERE project_id = {0})"
      " OR EXISTS (SELECT 1 FROM observations WHERE project_id = {0})"
      " OR EXISTS (SELECT 1 FROM pages WHERE project_id = {0})"
      " OR EXISTS (SELECT 1 FROM handoffs WHERE project_id = {0})"
      " OR EXISTS (SELECT 1 FROM workstreams WHERE project_id = {0})"
      " OR EXISTS (SELECT 1 FROM agent_messages WHERE from_project_id = {0})"
      " OR EXISTS (SELECT 1 FROM agent_messages WHERE to_project_id = {0}))",
      project);
}

// Gives a project the canonical name of its repository once somebody uses that name for it.
// Returns the name it had before, or nullopt if nothing was changed.
std::optional<std::string> promote(db::Connection& db, const Project& project,
                                   std::string_view called, const std::optional<Uuid>& author) {
  // The name must be the canonical one, so a legacy name such as "web" does not rename anything.
  // It must also be free, because another project may have it already.
  if (called.empty() || project.name == called || !project.identity ||
      project.identity->canonical_name() != called ||
      is_taken(db, project.scope.workspace, called)) {
    return std::nullopt;
  }
  // Somebody has given it another name since.
  const auto heir = successor(db, project.workspace_name, called);
  // If the name leads back to this very project, it was called so once and was renamed on purpose;
  // promoting it would undo that.
  if (heir && heir->scope == project.scope) return std::nullopt;
  rename(db, project.scope, called, author, "promote_project_name");
  return project.name;
}

// Counts up from 2 until a name is free: with "web" and "web-2" in use the result is "web-3".
std::string free_name(db::Connection& db, std::string_view workspace, const std::string& wanted) {
  const auto id = workspaces::find(db, workspace);
  const auto leads_somewhere = [&](std::string_view name) {
    // Former names and the names of repositories count as in use too, since a project created
    // under one would take over what it leads to now. One hit is enough, hence the limit of 1.
    // Where the workspace doesn't exist, former names are still checked.
    return successor(db, workspace, name) || (id && !called(db, *id, name, 1).empty());
  };
  std::string name = wanted;
  for (int number = 2; leads_somewhere(name); ++number) name = fmt::format("{}-{}", wanted, number);
  return name;
}

// Looks for a restricted project that the given name or repository probably means, and returns it
// if the viewer may write there. A namesake without that permission is passed over, so nullopt
// does not prove that there is none.
std::optional<Project> closed_namesake(db::Connection& db, std::string_view workspace, std::string_view name,
                                       const std::optional<RepositoryIdentity>& repository, const Viewer& viewer) {
  const std::string full_name = repository ? repository->canonical_name() : "",
                    short_name = repository ? repository->legacy_name() : "";
  // The full name of the repository is enough by itself. The looser matches, by `name` or the
  // short name, count when at least one side has no repository: two repositories that are both
  // called "web" for short are different projects.
  const auto is_meant = [&](std::string_view known, bool has_repository) {
    using project_names::are_alike;
    if (repository && are_alike(full_name, known)) return true;
    return !(repository && has_repository) && (are_alike(name, known) || are_alike(short_name, known));
  };
  // May hold the same id several times, as a project can match by more than one column or by a
  // trace. The traces are read with 0 for the repository, so the looser match is open to them.
  std::vector<Uuid> found;
  // Whatever had the former name: it may have joined a repository's project since.
  for (const db::Row& row :
       db.query("SELECT p.id, p.identity <> '', p.name, p.canonical_name, p.legacy_name FROM projects p"
                " JOIN workspaces w ON w.id = p.workspace_id"
                " WHERE w.name = ?1 AND p.access_mode = 'restricted' AND p.name NOT GLOB '_profile.*' UNION ALL"
                " SELECT p.id, 0, t.value, '', '' FROM project_traces t JOIN projects p ON p.id = t.project_id"
                " WHERE t.workspace = ?1 AND t.kind = 'name' AND p.access_mode = 'restricted'",
                workspace))
    for (const int column : {2, 3, 4})
      if (is_meant(row.get<std::string_view>(column), row.get<bool>(1))) found.push_back(row.get<Uuid>(0));
  // The first that can be written to wins, in the order of the rows: present names before former
  // ones.
  for (const Uuid& id : found)
    if (!access::denial(db, viewer, id, Access::write)) return get(db, id);
  return std::nullopt;
}

// Test and removal are one statement, so nothing can be added to the project between them. Returns
// false if the project is in use or doesn't exist.
bool remove_unused(db::Connection& db, const Uuid& project) {
  static const std::string sql =
      fmt::format("DELETE FROM projects WHERE id = ?1 AND {}", unused("?1"));
  return db.run(sql, project) > 0;
}

// --- When the store opens ------------------------------------------------------------------------

int fill_in_names(db::Connection& db) {
  // The rows are collected before the updates begin, because an update changes the very columns
  // that the query selects by. INDEXED BY makes SQLite fail if the index cannot serve the query,
  // so the conditions and the index have to be changed together.
  std::vector<std::pair<Uuid, RepositoryIdentity>> incomplete;
  for (const db::Row& row : db.query(
           "SELECT id, identity FROM projects INDEXED BY idx_projects_coordinate_backfill"
           " WHERE identity_source = 'git_remote' AND identity <> ''"
           " AND (canonical_name = '' OR legacy_name = '')"))
    incomplete.push_back({row.get<Uuid>(0), {row.get<std::string>(1), IdentitySource::git_remote}});
  for (const auto& [project, identity] : incomplete) {
    db.run("UPDATE projects SET canonical_name = ?1, legacy_name = ?2 WHERE id = ?3",
           identity.canonical_name(), identity.legacy_name(), project);
  }
  // Counts the rows that were written, also those where the identity yields an empty name; such a
  // row is picked up again by the next call.
  return static_cast<int>(incomplete.size());
}

// Reports empty projects without a repository that sit on the canonical name of another's
// repository, the case in which find passes over the namesake. Nothing is changed. Both projects
// must be open, so that the log doesn't give away the name of a restricted one. In the SQL, `o` is
// the owner of the repository and `t` the empty twin.
void warn_of_twins(db::Connection& db) {
  static const std::string sql = fmt::format(
      "SELECT w.name, t.id, t.name, o.name FROM projects o"
      " JOIN projects t ON t.workspace_id = o.workspace_id AND t.name = o.canonical_name"
      " JOIN workspaces w ON w.id = t.workspace_id"
      " WHERE o.canonical_name <> '' AND o.identity <> '' AND t.identity = ''"
      " AND o.access_mode = 'open' AND t.access_mode = 'open' AND {}"
      " ORDER BY w.name, t.name LIMIT ?1",
      unused("t.id"));
  for (const db::Row& row : db.query(sql, most_twins)) {
    const auto workspace = row.get<std::string>(0), name = row.get<std::string>(2),
               owner = row.get<std::string>(3);
    // The command names the twin by its id, since its name alone would lead find to the owner.
    log_store.warn(fmt::format("empty project '{}' holds the canonical name of '{}'; it is skipped "
                               "when resolving that name, and can be renamed out of the way with "
                               "`orvane rename-project --workspace {} --project-id {} --to {}-empty`",
                               name, owner, workspace, row.get<Uuid>(1).text(), name),
                   {{"workspace", workspace}, {"project", name}, {"owner", owner}});
  }
}

}  // namespace orvane::projects
