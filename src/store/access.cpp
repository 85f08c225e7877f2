/*
 * Decides who may read or write a project, in two forms. denial loads the facts about one project
 * and lets refusal judge them in C++, while readable writes the reading rules as an SQL condition;
 * a change to those rules concerns both. viewer_of first turns a caller into the Viewer whose flag
 * and id they work with, and an unrestricted viewer passes either one without its grants being
 * looked at.
 */
#include "store/access.h"

#include <fmt/format.h>

#include <algorithm>

#include "core/project_names.h"
#include "store/errors.h"

namespace orvane {

Viewer viewer_of(const Caller& caller, bool operators_are_distinguished) {
  // The level comes first: a root person with an account is not bound by grants.
  if (caller.level == AuthLevel::root) return {.is_unrestricted = true};
  if (caller.level == AuthLevel::anonymous && !operators_are_distinguished)
    return {.is_unrestricted = true};
  Viewer viewer{.user = caller.user_id};
  const auto identity = caller.actor.identity_key();
  // Only a signed-in caller without an account becomes a visitor, so user and visitor are not both
  // set here. An anonymous caller who gets this far receives no visitor id, whatever its identity.
  if (caller.level == AuthLevel::user && !caller.user_id && identity)
    viewer.visitor = visitor_id(*identity);
  return viewer;
}

Uuid visitor_id(std::string_view identity) {
  // The same identity gives the same id each time. Another namespace would give visitors new ids,
  // and they would no longer match the projects they made.
  return Uuid::from_name(identity, Uuid::urls);
}

const record::Names& names_of(AccessMode) {
  // The SQL in read_facts and readable spells out 'restricted' and 'open', so these names cannot
  // change alone.
  static const record::Names names(
      "AccessMode", {{AccessMode::open, "open"}, {AccessMode::restricted, "restricted"}});
  return names;
}

const record::Names& names_of(Access) {
  static const record::Names names("Access", {{Access::read, "read"}, {Access::write, "write"}});
  return names;
}

namespace access {

std::string maker(std::string_view project) {
  // NULL when neither column is set, hence the COALESCE(... = x, 0) around its uses. The argument
  // goes into the statement as it is, so it must be an alias written in code, such as "p".
  return fmt::format("COALESCE({0}.created_by, {0}.created_by_person)", project);
}

namespace {

// Denial keeps only a view of its reason, which works because these texts live as long as the
// program.
constexpr std::string_view shared_scope =
    "the global scope is shared with every project; writing it requires root or a write grant "
    "on it";
constexpr std::string_view restricted_project =
    "project access is restricted; root, the project creator, or a matching grant is required";
constexpr std::string_view vanished_user = "authenticated user no longer exists";

// Members stand in the order in which read_facts selects its columns, 0 to 6, and fills them; move
// one and the others must follow.
struct Facts {
  std::string name;
  bool is_global;
  bool is_restricted;
  bool is_creator;
  bool user_exists;
  std::optional<Access> project_grant;
  std::optional<Access> workspace_grant;
};

std::optional<Access> level(const db::Row& row, int column) {
  const auto text = row.get<std::optional<std::string_view>>(column);
  return text ? record::find<Access>(*text) : std::nullopt;
}

Facts read_facts(db::Connection& db, const Viewer& viewer, const Uuid& project) {
  static const std::string sql = fmt::format(
      "SELECT p.name, w.name = 'default' AND p.name = '_global', p.access_mode = 'restricted',"
      " COALESCE({} = ?2, 0),"
      " EXISTS (SELECT 1 FROM users WHERE id = ?2),"
      " (SELECT level FROM project_grants"
      "   WHERE workspace_id = p.workspace_id AND project_id = p.id AND user_id = ?2),"
      " (SELECT level FROM workspace_grants WHERE workspace_id = p.workspace_id AND user_id = ?2)"
      " FROM projects p JOIN workspaces w ON w.id = p.workspace_id WHERE p.id = ?1",
      maker("p"));
  // Without a person ?2 is NULL: no grant or user matches, and the COALESCE makes the creator test
  // false.
  db::Rows rows = db.query(sql, project, viewer.person());
  if (!rows.next())
    throw StoreError(StoreError::Kind::not_found,
                     fmt::format("project {} does not exist", project.text()));
  const db::Row& row = rows.row();
  return {row.get<std::string>(0), row.get<bool>(1), row.get<bool>(2), row.get<bool>(3),
          row.get<bool>(4),        level(row, 5),    level(row, 6)};
}

// Why not, or nothing. `readable` says the same for reading.
std::string_view refusal(const Facts& facts, bool has_user, Access needed) {
  const bool is_private = project_names::is_private_profile(facts.name);
  const bool is_shared = facts.is_global || facts.name == project_names::workspace_profile;
  // Asked only of accounts: a visitor has no row in `users` and would otherwise be refused here.
  if (has_user && !facts.user_exists) return vanished_user;
  // Stands before the tests for open projects and creators, so neither of these, nor a grant on
  // the workspace, is enough to write a shared one.
  if (is_shared && needed == Access::write)
    return facts.project_grant == Access::write ? "" : shared_scope;
  if (facts.is_global) return {};
  // An open private profile does not pass for someone without an account, who still needs to be
  // its creator or hold a grant.
  if (!facts.is_restricted && (has_user || !is_private)) return {};
  if (facts.is_creator) return {};
  // An empty optional sorts below any value and read below write, so the stronger grant wins: read
  // on the project and write on the workspace give write.
  const auto grant =
      is_private ? facts.project_grant : std::max(facts.project_grant, facts.workspace_grant);
  // No grant compares as less than anything needed, so it is refused even for reading.
  return grant >= needed ? "" : restricted_project;
}

// A condition: the user may read project `p` although it is restricted.
std::string admitted(std::string_view user) {
  // Expects an enclosing query with `projects p`; the user is an SQL expression such as "?3" or
  // "u.id". The level of a grant is not looked at, as the lowest already allows reading. In GLOB
  // the underscore is an ordinary character, so `_profile` itself does not match the pattern.
  return fmt::format(
      "(COALESCE({1} = {0}, 0)"
      " OR EXISTS (SELECT 1 FROM project_grants g"
      "   WHERE g.workspace_id = p.workspace_id AND g.project_id = p.id AND g.user_id = {0})"
      " OR (p.name NOT GLOB '_profile.*' AND EXISTS (SELECT 1 FROM workspace_grants g"
      "   WHERE g.workspace_id = p.workspace_id AND g.user_id = {0})))",
      user, maker("p"));
}

}  // namespace

std::string Denial::advice() const {
  // Only a grant on the project counts as held. Someone with read access through the workspace who
  // wants to write gets this first text, not the one that compares levels.
  if (!held) {
    return fmt::format(
        "not authorized for {}. This is an access problem, not an empty memory — ask the server "
        "operator to grant you {} access on it.",
        project, record::name(needed));
  }
  return fmt::format(
      "not authorized for {}: you have {} access and this needs {}. Ask the server operator to "
      "raise your access.",
      project, record::name(*held), record::name(needed));
}

std::optional<Denial> denial(db::Connection& db, const Viewer& viewer, const Uuid& project,
                             Access needed) {
  // Returns before the query, so an unrestricted viewer gets no not_found for a missing project.
  if (viewer.is_unrestricted) return std::nullopt;
  Facts facts = read_facts(db, viewer, project);
  const std::string_view reason = refusal(facts, viewer.user.has_value(), needed);
  if (reason.empty()) return std::nullopt;
  return Denial{std::move(facts.name), reason, facts.project_grant, needed};
}

std::string readable(std::string_view project, int first_parameter) {
  // With first_parameter 2 the flag is ?2 and the person ?3.
  const std::string user = fmt::format("?{}", first_parameter + 1);
  return fmt::format(
      "(?{} OR {} IN (SELECT p.id FROM projects p WHERE"
      " (p.access_mode = 'open' AND (p.name NOT GLOB '_profile.*'"
      "   OR EXISTS (SELECT 1 FROM users WHERE id = {})))"
      " OR (p.name = '_global'"
      "   AND p.workspace_id = (SELECT id FROM workspaces WHERE name = 'default')) OR {}))",
      first_parameter, project, user, admitted(user));
}

std::vector<std::string> authors_without_access(db::Connection& db, const Uuid& project) {
  // Also operators: their agents have the rights of everybody.
  static const std::string sql = fmt::format(
      "WITH owners AS (SELECT DISTINCT actor_user AS identity FROM sessions WHERE id IN"
      "   (SELECT id FROM sessions WHERE project_id = ?1 UNION SELECT session_id FROM observations WHERE project_id = ?1)),"
      " writers AS (SELECT DISTINCT author_id, 'user:' || json_extract(frontmatter_json, '$.last_modified_by.username')"
      "   AS identity FROM pages WHERE project_id = ?1)"
      " SELECT u.username AS name FROM users u JOIN projects p ON p.id = ?1 WHERE u.disabled_at IS NULL AND NOT COALESCE({}, 0)"
      "   AND (u.id IN (SELECT author_id FROM writers) OR 'user:' || u.username IN (SELECT identity FROM owners))"
      " UNION SELECT v.identity FROM visitors v JOIN projects p ON p.id = ?1 WHERE NOT COALESCE({}, 0)"
      "   AND v.identity NOT IN (SELECT owner FROM root_owner)"
      "   AND (v.identity IN (SELECT identity FROM owners) OR v.identity IN (SELECT identity FROM writers))"
      "   AND NOT EXISTS (SELECT 1 FROM users WHERE 'user:' || username = v.identity)"
      " ORDER BY name",
      admitted("u.id"), admitted("v.id"));
  return db.all<std::string>(sql, project);
}

}  // namespace access
}  // namespace orvane
