/*
 * Keeps the rows of projects: makes, restores, renames and reads them, and finds those that belong
 * to a directory. Every new row, whether from create, create_like or restore, goes through insert,
 * which picks the access mode and the owner and adds the scheduler state. Whole projects are read
 * with the shared select and from_row, so the columns of the two must agree. Functions that run
 * several statements begin no transaction themselves; whether the statements hold together is up
 * to the caller.
 */
#include "store/projects/projects.h"

#include <fmt/ranges.h>

#include <algorithm>
#include <array>

#include "base/json.h"
#include "base/log.h"
#include "base/text.h"
#include "core/directory_path.h"
#include "core/project_names.h"
#include "store/errors.h"
#include "store/people/audit_log.h"
#include "store/projects/successor.h"

namespace orvane::projects {
namespace {

using Kind = StoreError::Kind;

constexpr log::Target log_ops{"orvane_store::ops"};

// Reserved names pass, since create has to be able to make those projects; rename has further
// checks for them. restore does not come through here.
void check_name(std::string_view name) {
  if (text::is_blank(name))
    throw StoreError(Kind::invalid_project_name,
                     "project name must not be empty or all whitespace");
  if (name.find('/') != name.npos) {
    throw StoreError(Kind::invalid_project_name,
                     "project name must not contain '/' (it appears in URL paths)");
  }
}

// The name outweighs the mode asked for: with restricted as the ordinary mode, _global still
// becomes open and api restricted. A private profile is restricted even where ordinary projects
// are open.
AccessMode first_mode(std::string_view name, AccessMode ordinary) {
  if (project_names::is_private_profile(name)) return AccessMode::restricted;
  return project_names::is_for_all(name) ? AccessMode::open : ordinary;
}

// Only logs. The workspace of the new project is left out of the search, so its own row, which is
// there already, does not count.
void warn_of_namesakes(db::Connection& db, const Uuid& workspace, std::string_view name) {
  const auto others = db.all<std::string>(
      "SELECT name FROM workspaces w WHERE id <> ?2 AND EXISTS"
      " (SELECT 1 FROM projects WHERE workspace_id = w.id AND name = ?1) ORDER BY name",
      name, workspace);
  if (others.empty()) return;
  log_ops.warn(
      "creating a project whose name already exists in other workspace(s) — legal (id-namespaced) "
      "but often an accidental misroute",
      {{"project", name}, {"also_in", fmt::format("{}", fmt::join(others, ", "))}});
}

// The id comes with the scope, so that create can pass a new one and restore the one on record.
// Unlike in rename, a violated constraint is not turned into a StoreError here.
void insert(db::Connection& db, const Scope& scope, const NewProject& project, AccessMode mode) {
  const auto& identity = project.identity;
  // A private profile belongs to its user, whoever makes it: an agent, a background job, a reindex.
  const auto owner = project_names::owner_of_private_profile(project.name);
  const Micros now = now_micros();
  // The maker, ?7, lands in one of two columns: in created_by if users has that id, else in
  // created_by_person, so that an id without a user is kept too. With neither owner nor creator
  // both are NULL.
  db.run(
      "INSERT INTO projects (id, workspace_id, name, repo_path, created_at, access_mode,"
      " created_by, created_by_person, identity, identity_source, canonical_name, legacy_name)"
      " VALUES (?1, ?2, ?3, ?4, ?5, ?6, (SELECT id FROM users WHERE id = ?7),"
      " IIF(EXISTS (SELECT 1 FROM users WHERE id = ?7), NULL, ?7), ?8, ?9, ?10, ?11)",
      scope.project, scope.workspace, project.name,
      project.repo_path ? std::optional(with_plain_slashes(*project.repo_path)) : std::nullopt, now,
      record::name(first_mode(project.name, mode)), owner ? owner : project.creator,
      identity ? identity->text : "", identity ? record::name(identity->source) : "",
      identity ? identity->canonical_name() : "", identity ? identity->legacy_name() : "");
  // The review of ended sessions counts from here on.
  db.run(
      "INSERT INTO auto_improve_scheduler_state"
      " (workspace_id, project_id, watermark_ended_at, initialized_at, updated_at)"
      " VALUES (?1, ?2, 0, ?3, ?3)",
      scope.workspace, scope.project, now);
  warn_of_namesakes(db, scope.workspace, project.name);
}

// As an error shows it.
std::string described(const Project& project) {
  // In the order text, source, canonical name, legacy name. restore also compares projects by this
  // description, so a field added to or dropped from it changes what counts as the same project.
  std::array<std::string, 4> identity;
  if (const auto& known = project.identity) {
    identity = {known->text, std::string(record::name(known->source)), known->canonical_name(),
                known->legacy_name()};
  }
  for (std::string& value : identity) value = text::quoted(value);
  std::string path = "None";
  if (project.repo_path)
    path = fmt::format("Some({})", text::quoted(with_plain_slashes(*project.repo_path)));
  return fmt::format(
      "name='{}', repo_path={}, identity={}, identity_source={}, canonical_name={}, legacy_name={}",
      project.name, path, identity[0], identity[1], identity[2], identity[3]);
}

}  // namespace

// --- Reading -------------------------------------------------------------------------------------

Project from_row(const db::Row& row) {
  // The numbers are positions in select: 0 and 1 are the ids of workspace and project, 7 is the
  // access mode. Whoever changes one has to change the other.
  Project project{.scope = {row.get<Uuid>(0), row.get<Uuid>(1)},
                  .workspace_name = row.get<std::string>(2),
                  .name = row.get<std::string>(3),
                  .repo_path = row.get<std::optional<std::string>>(4),
                  .access_mode = record::parse<AccessMode>(row.get<std::string_view>(7))};
  // The source decides whether there is an identity at all; if it is no known one, the text is not
  // looked at.
  if (const auto source = record::find<IdentitySource>(row.get<std::string_view>(6)))
    project.identity = {row.get<std::string>(5), *source};
  return project;
}

std::optional<Project> get(db::Connection& db, const Uuid& project) {
  db::Rows rows = db.query(fmt::format("{} WHERE p.id = ?1", select), project);
  return rows.next() ? std::optional(from_row(rows.row())) : std::nullopt;
}

std::vector<Project> all(db::Connection& db) {
  std::vector<Project> projects;
  for (const db::Row& row : db.query(fmt::format("{} ORDER BY w.name, p.name", select)))
    projects.push_back(from_row(row));
  return projects;
}

// Goes up from the directory one folder at a time and asks for the projects with that very
// checkout, which puts the innermost first. For /srv/app/web/ui it tries that folder, then
// /srv/app/web, /srv/app and /srv. The root itself is never tried, since the loop ends at a length
// of one or less.
std::vector<Project> around(db::Connection& db, const Uuid& workspace, std::string_view directory,
                            const std::optional<std::string>& home) {
  // NOCASE may let through paths that differ in the case of ASCII letters; is_within has the last
  // word on each row.
  static const std::string sql =
      fmt::format("{} WHERE p.workspace_id = ?1 AND p.repo_path IS NOT NULL AND p.repo_path = ?2 COLLATE NOCASE", select);
  std::vector<Project> found;
  // The walk only cuts text at slashes, so /srv/app/../x would wrongly pass through /srv/app.
  if (!is_plain_directory(directory)) return found;
  for (std::string folder = with_plain_slashes(directory); folder.size() > 1; folder.resize(folder.rfind('/'))) {
    // Skips homes, and also each folder that contains the given home: with /data/ana these are
    // /data/ana and /data. The walk still goes on above them.
    if (!is_home(folder) && !(home && is_within(*home, folder)))
      for (const db::Row& row : db.query(sql, workspace, folder))
        if (Project each = from_row(row); is_within(directory, *each.repo_path)) found.push_back(std::move(each));
    // C:/work leads to C:, which has no slash left. rfind would then return npos, and resize would
    // throw.
    if (folder.find('/') == folder.npos) break;
  }
  return found;
}

// An observation made exactly at `since` counts as well.
std::optional<Project> last_active(db::Connection& db, Micros since) {
  const auto project = db.one<Uuid>(
      "SELECT project_id FROM observations WHERE created_at >= ?1 ORDER BY created_at DESC LIMIT 1",
      since);
  return project ? get(db, *project) : std::nullopt;
}

Project require(db::Connection& db, const Scope& scope) {
  auto project = get(db, scope.project);
  if (!project)
    throw StoreError(Kind::not_found,
                     fmt::format("project {} does not exist", scope.project.text()));
  // The id alone would find the project in whatever workspace it is. Both failures are of the kind
  // not_found; only the text tells them apart.
  if (project->scope == scope) return std::move(*project);
  throw StoreError(
      Kind::not_found,
      fmt::format("project {} does not belong to workspace {}; it belongs to {}",
                  scope.project.text(), scope.workspace.text(), project->scope.workspace.text()));
}

// --- Making and changing them --------------------------------------------------------------------

Uuid create(db::Connection& db, const Uuid& workspace, const NewProject& project, AccessMode mode) {
  check_name(project.name);
  const Uuid id = Uuid::generate();
  insert(db, {workspace, id}, project, mode);
  return id;
}

// Makes an ordinary project first and then copies maker, profile settings and grants. Grants on
// the other's whole workspace become grants on this project if the workspaces differ, as they
// would not reach it otherwise. Whoever has both kinds gets one row with the higher level; SQLite
// takes granted_by and granted_at from that same row.
Uuid create_like(db::Connection& db, const Uuid& workspace, const Project& other, const NewProject& project,
                 AccessMode mode) {
  // The greater mode wins, so the order of the values in AccessMode matters here. For reserved
  // names insert still decides by the name.
  const Uuid id = create(db, workspace, project, std::max(mode, other.access_mode));
  // Replaces the creator that insert has just stored, whatever `project` says.
  db.run("UPDATE projects SET (created_by, created_by_person, profile_contribute, profile_consume) ="
         " (SELECT created_by, created_by_person, profile_contribute, profile_consume FROM projects WHERE id = ?2)"
         " WHERE id = ?1",
         id, other.scope.project);
  // Whoever may see all of a workspace may not see another one.
  db.run("INSERT INTO project_grants (workspace_id, project_id, user_id, level, granted_by, granted_at)"
         " SELECT ?1, ?2, user_id, MAX(level), granted_by, granted_at FROM"
         " (SELECT * FROM project_grants WHERE project_id = ?4 UNION ALL"
         "  SELECT workspace_id, ?4, user_id, level, granted_by, granted_at FROM workspace_grants"
         "  WHERE workspace_id = ?3 AND ?3 <> ?1) GROUP BY user_id",
         workspace, id, other.scope.workspace, other.scope.project);
  return id;
}

void restore(db::Connection& db, const Project& project, AccessMode mode) {
  // Restoring the same project twice is allowed: the second time nothing is written.
  const auto existing = get(db, project.scope.project);
  if (!existing) {
    // The access mode in `project` is not used, only `mode` and the name. No creator is passed
    // either, so a restored project has no maker, except a private profile, whose owner follows
    // from its name.
    return insert(
        db, project.scope,
        {.name = project.name, .repo_path = project.repo_path, .identity = project.identity}, mode);
  }
  // The access mode is not part of the comparison, so a project whose mode was changed meanwhile
  // still counts as the same.
  if (existing->scope == project.scope && described(*existing) == described(project)) return;
  throw StoreError(
      Kind::duplicate,
      fmt::format("project id {} already exists with workspace_id bytes length {}, {}; manifest "
                  "has workspace={}, {}",
                  project.scope.project.text(), existing->scope.workspace.bytes.size(),
                  described(*existing), project.scope.workspace.text(), described(project)));
}

void rename(db::Connection& db, const Scope& scope, std::string_view requested,
            const std::optional<Uuid>& author, std::string_view op) {
  // Read before the update, because the checks, the successor and the audit entry all need the
  // former name.
  const auto former = get(db, scope.project);
  if (!former || former->scope != scope) {
    throw StoreError(
        Kind::not_found,
        fmt::format("project id {} no longer exists in workspace {} (race with concurrent purge or "
                    "delete)",
                    scope.project.text(), scope.workspace.text()));
  }
  // Trimmed before the checks, so that they see exactly what is stored: " app " becomes app.
  const std::string_view name = text::trim(requested);
  check_name(name);
  if (project_names::is_profile(name)) {
    throw StoreError(Kind::invalid_project_name,
                     fmt::format("{} is reserved for the cross-project profile", name));
  }
  if (project_names::is_profile(former->name))
    throw StoreError(Kind::invalid_project_name,
                     "a cross-project profile project cannot be renamed");
  // Else what holds everywhere would be gone, or one project's pages would hold everywhere.
  if (former->name != name && (project_names::is_reserved(name) || project_names::is_reserved(former->name))) {
    throw StoreError(Kind::invalid_project_name,
                     fmt::format("{} is what all projects share; no other project can have that name, and it keeps it",
                                 project_names::global));
  }
  try {
    db.run("UPDATE projects SET name = ?1 WHERE id = ?2", name, scope.project);
  } catch (const db::Error& error) {
    // The statement sets nothing but the name, so a violated constraint is taken to mean that
    // another project has it. Other database errors go on unchanged.
    if (!error.is_constraint()) throw;
    throw StoreError(Kind::project_name_taken, name);
  }
  // Lets the former name go on leading to this project.
  note_successor(db, *former, scope.project);
  // Comes last, so a refused rename leaves no entry. A rename to the name it already has does
  // leave one.
  audit::record(db,
                {.op = op,
                 .workspace = scope.workspace,
                 .project = scope.project,
                 .author = author,
                 .detail = json::write({{"from", former->name}, {"to", name}})},
                now_micros());
}

// A known path stays unless the caller says that the folder has moved, so later work in a second
// checkout does not replace it. The scratch project never gets a path, as it is tied to no folder.
// Only the row changes; `project` keeps its old path.
void settle(db::Connection& db, const Project& project, std::string_view directory, bool has_moved) {
  if ((project.repo_path && !has_moved) || project.name == project_names::scratch || !is_plain_directory(directory))
    return;
  db.run("UPDATE projects SET repo_path = ?1 WHERE id = ?2", with_plain_slashes(directory),
         project.scope.project);
}

}  // namespace orvane::projects
