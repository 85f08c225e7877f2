#include "store/care/endings.h"

#include <fmt/format.h>

#include "store/care/gone.h"
#include "store/care/project_changes.h"
#include "store/projects/successor.h"
#include "store/projects/tombstones.h"
#include "store/sessions/sessions.h"

namespace orvane::endings {
namespace {

using std::optional;

int carry_keys(db::Connection& present, db::Connection& older) {
  int ended = 0;
  for (const db::Row& row : present.query(
           "SELECT id, revoked_at, token_hash, preview, expires_at FROM api_credentials")) {
    const auto id = row.get<Uuid>(0);
    ended += older.run(
        "UPDATE api_credentials SET revoked_at = ?2 WHERE id = ?1 AND revoked_at IS NULL AND ?2 IS NOT NULL",
        id, row.get<optional<Micros>>(1));
    // The former token of a key that was rotated means nothing any more.
    const auto hash = row.get<db::Blob>(2);
    older.run(
        "UPDATE api_credentials SET token_hash = ?2, preview = ?3, expires_at = ?4 WHERE id = ?1",
        id, std::span<const std::uint8_t>(hash), row.get<optional<std::string>>(3),
        row.get<optional<Micros>>(4));
  }
  return ended;
}

int carry_people(db::Connection& present, db::Connection& older) {
  int ended = 0;
  for (const db::Row& row : present.query(
           "SELECT id, disabled_at, role, password_hash, must_change_password FROM users")) {
    const auto id = row.get<Uuid>(0);
    const auto role = row.get<std::string>(2);
    ended += older.run(
        "UPDATE users SET disabled_at = COALESCE(disabled_at, ?2), role = MAX(role, ?3) WHERE id = ?1"
        " AND ((disabled_at IS NULL AND ?2 IS NOT NULL) OR role < ?3)",
        id, row.get<optional<Micros>>(1), role);
    // A former password may have been changed because others knew it.
    older.run("UPDATE users SET password_hash = ?2, must_change_password = ?3 WHERE id = ?1", id,
              row.get<optional<std::string>>(3), row.get<int>(4));
  }
  return ended;
}

// Grants on what both databases know, to people whom both know.
int carry_grants(db::Connection& present, db::Connection& older) {
  int ended = 0;
  struct Grant {
    Uuid target, user;
    std::string level;
  };
  for (const auto& [grants, column, targets] :
       {std::tuple("project_grants", "project_id", "projects"),
        std::tuple("workspace_grants", "workspace_id", "workspaces")}) {
    std::vector<Grant> given;
    for (const db::Row& row :
         older.query(fmt::format("SELECT {}, user_id, level FROM {}", column, grants)))
      given.push_back({row.get<Uuid>(0), row.get<Uuid>(1), row.get<std::string>(2)});
    for (const auto& [target, user, level] : given) {
      const bool is_known = present.value<bool>(
          fmt::format(
              "SELECT EXISTS (SELECT 1 FROM {} WHERE id = ?1) AND EXISTS (SELECT 1 FROM users WHERE id = ?2)",
              targets),
          target, user);
      if (!is_known) continue;
      const auto now = present.one<std::string>(
          fmt::format("SELECT level FROM {} WHERE {} = ?1 AND user_id = ?2", grants, column),
          target, user);
      if (!now)
        ended +=
            older.run(fmt::format("DELETE FROM {} WHERE {} = ?1 AND user_id = ?2", grants, column),
                      target, user);
      else if (*now < level)  // "read" before "write"
        ended += older.run(
            fmt::format("UPDATE {} SET level = ?3 WHERE {} = ?1 AND user_id = ?2", grants, column),
            target, user, *now);
    }
  }
  return ended;
}

int carry_access(db::Connection& present, db::Connection& older) {
  int ended = 0;
  for (
      const db::Row& row : present.query(
          "SELECT id, access_mode, created_by IS NULL AND created_by_person IS NULL FROM projects")) {
    const auto id = row.get<Uuid>(0);
    if (row.get<std::string_view>(1) == "restricted")
      ended += older.run(
          "UPDATE projects SET access_mode = 'restricted' WHERE id = ?1 AND access_mode = 'open'",
          id);
    // Who made it holds it like a grant, until that is taken.
    if (row.get<bool>(2))
      ended += older.run(
          "UPDATE projects SET created_by = NULL, created_by_person = NULL"
          " WHERE id = ?1 AND COALESCE(created_by, created_by_person) IS NOT NULL",
          id);
  }
  // One that has joined another since, or got another id, is what it has become: closed, for those whom that one admits.
  for (const projects::Project& project : projects::all(older)) {
    const Uuid& id = project.scope.project;
    const auto heir = projects::get(present, id) ? std::nullopt : projects::known_by(present, id);
    if (!heir || heir->access_mode == AccessMode::open) continue;
    ended += older.run("UPDATE projects SET access_mode = 'restricted' WHERE id = ?1 AND access_mode = 'open'", id);
    for (const Uuid& person : older.all<Uuid>("SELECT user_id FROM project_grants WHERE project_id = ?1", id))
      if (access::denial(present, {.user = person}, heir->scope.project, Access::read))
        ended += older.run("DELETE FROM project_grants WHERE project_id = ?1 AND user_id = ?2", id, person);
  }
  return ended;
}

// A copy of few tables may have been made before there was this one.
bool has_table(db::Connection& db, std::string_view name) {
  return db.value<bool>("SELECT EXISTS (SELECT 1 FROM sqlite_schema WHERE name = ?1)", name);
}

// Whose words stay out of profiles.
void carry_opt_outs(db::Connection& present, db::Connection& older) {
  for (const Uuid& project : present.all<Uuid>("SELECT id FROM projects WHERE profile_contribute = 0"))
    older.run("UPDATE projects SET profile_contribute = 0 WHERE id = ?1", project);
  if (!has_table(present, "checkout_settings")) return;
  for (const db::Row& row :
       present.query("SELECT project_id, owner_user FROM checkout_settings WHERE profile_contribute = 0"))
    older.run("INSERT INTO checkout_settings (project_id, owner_user, profile_contribute)"
              " SELECT id, ?2, 0 FROM projects WHERE id = ?1 ON CONFLICT DO UPDATE SET profile_contribute = 0",
              row.get<Uuid>(0), row.get<std::string>(1));
}

struct Ending {
  int Counts::* count;
  std::string_view table;
  std::string_view has_ended;  // of a row there
  std::string_view end;
};
constexpr Ending all_endings[] = {
    // Which token a key had is known no more.
    {&Counts::keys, "api_credentials", "revoked_at IS NOT NULL OR former_hash IS NOT NULL",
     "UPDATE api_credentials SET revoked_at = ?2 WHERE id = ?1 AND revoked_at IS NULL"},
    {&Counts::people, "users", "disabled_at IS NOT NULL",
     "UPDATE users SET disabled_at = ?2 WHERE id = ?1 AND disabled_at IS NULL"},
    {&Counts::rights, "projects", "access_mode = 'restricted'",
     "UPDATE projects SET access_mode = 'restricted', created_by = NULL, created_by_person = NULL"
     " WHERE id = ?1 AND ?2 AND access_mode = 'open'"},
};

// Whoever looks for the right backup brings back several. One that doesn't have a person or a project yet must not make
// the next one forget how they ended.
Counts carry_waiting(db::Connection& present, db::Connection& older, Micros now) {
  Counts ended;
  const bool has_waiting = has_table(present, "endings");
  for (const auto& [count, table, has_ended, end] : all_endings) {
    const auto wait = [&](const Uuid& id) {
      const bool is_known = older.value<bool>(fmt::format("SELECT EXISTS (SELECT 1 FROM {} WHERE id = ?1)", table), id);
      if (!is_known) older.run("INSERT OR IGNORE INTO endings (kind, id) VALUES (?1, ?2)", table, id);
      return !is_known;
    };
    for (const Uuid& id : present.all<Uuid>(fmt::format("SELECT id FROM {} WHERE {}", table, has_ended))) wait(id);
    if (!has_waiting) continue;
    for (const Uuid& id : present.all<Uuid>("SELECT id FROM endings WHERE kind = ?1", table)) {
      if (wait(id) || older.run(std::string(end), id, now) == 0) continue;
      ++(ended.*count);
      // Nobody knows whom it admitted in the end.
      if (table == "projects") older.run("DELETE FROM project_grants WHERE project_id = ?1", id);
    }
  }
  return ended;
}

int carry_purged_projects(db::Connection& present, db::Connection& older, Micros now) {
  std::vector<Scope> purged;
  for (const db::Row& row : present.query("SELECT workspace_id, project_id FROM purged_scopes"))
    purged.push_back({row.get<Uuid>(0), row.get<Uuid>(1)});
  for (const Scope& scope : purged) tombstones::add_project(older, scope, now);
  int ended = 0;
  for (const projects::Project& project : projects::all(older)) {
    if (!tombstones::of_project(older, project.scope)) continue;
    project_changes::purge(older, project, {}, now);
    ++ended;
  }
  return ended;
}

int carry_purged_sessions(db::Connection& present, db::Connection& older, Micros now) {
  int ended = 0;
  std::vector<Uuid> without_rows;
  for (const Uuid& id : present.all<Uuid>("SELECT session_id FROM purged_sessions")) {
    if (const auto session = sessions::find(older, id)) {
      gone::purge_session(older, id, session->scope, {}, now);
      ++ended;
    } else {
      without_rows.push_back(id);
    }
  }
  // Their pages may still be there.
  gone::forget(older, gone::collect(older, without_rows), {}, now);
  for (const db::Row& row : present.query("SELECT session_id, project_id FROM sessions_kept_out")) {
    const auto project = row.get<Uuid>(1);
    if (projects::get(older, project)) tombstones::keep_out(older, row.get<Uuid>(0), project);
  }
  return ended;
}

}  // namespace

Counts carry(db::Connection& present, db::Connection& older, Micros now) {
  carry_opt_outs(present, older);
  const Counts known = {.keys = carry_keys(present, older),
                        .people = carry_people(present, older),
                        .rights = carry_grants(present, older) + carry_access(present, older),
                        .projects = carry_purged_projects(present, older, now),
                        .sessions = carry_purged_sessions(present, older, now)};
  return known + carry_waiting(present, older, now);
}

void end_web_sessions(db::Connection& db) {
  db.run("DELETE FROM web_sessions");
}

}  // namespace orvane::endings
