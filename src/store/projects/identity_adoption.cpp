/*
 * Moves a repository identity from an empty project to the one that holds the work, and renames
 * both where needed. All refusals come before the first write. After that the order matters: the
 * identity is taken from the empty project, its name is freed, the other project takes the name
 * and then the identity, and the audit log gets one entry at the end.
 */
#include "store/projects/identity_adoption.h"

#include <fmt/format.h>

#include "base/time.h"
#include "store/errors.h"
#include "store/people/audit_log.h"

namespace orvane::projects {
namespace {

constexpr std::string_view op = "adopt_project_identity";

[[noreturn]] void refuse(const std::string& reason) { throw StoreError(StoreError::Kind::invalid_state, reason); }

void check_is_empty(db::Connection& db, const Project& project) {
  // The condition is pasted into the SQL as it is, so it has to be fixed text, and has to use ?1
  // for the project.
  const auto has_any = [&](std::string_view condition) {
    return db.value<bool>(fmt::format("SELECT EXISTS (SELECT 1 FROM {})", condition), project.scope.project);
  };
  if (has_any("sessions WHERE project_id = ?1") || has_any("pages WHERE project_id = ?1"))
    refuse(fmt::format("project '{}' holds its own sessions or pages; compare the two projects before merging them",
                       project.name));
  if (has_any("managed_runs r JOIN workstreams w ON w.id = r.workstream_id"
              " WHERE w.project_id = ?1 AND r.state = 'active'"))
    refuse(fmt::format("a managed run is still active in project '{}'; let it finish first", project.name));
}

// A null identity clears the four columns to empty strings, not to NULL. The names are derived
// from the identity here, so that the columns cannot drift apart from it.
void set_identity(db::Connection& db, const Uuid& project, const RepositoryIdentity* identity) {
  db.run("UPDATE projects SET identity = ?2, identity_source = ?3, canonical_name = ?4, legacy_name = ?5 WHERE id = ?1",
         project, identity ? identity->text : "", identity ? record::name(identity->source) : "",
         identity ? identity->canonical_name() : "", identity ? identity->legacy_name() : "");
}

}  // namespace

Adoption adopt_identity(db::Connection& db, const Project& project, const Project& empty,
                        const std::optional<std::string>& archive_name, const std::optional<Uuid>& author) {
  if (project.scope == empty.scope) refuse("a project cannot adopt its own identity");
  check_is_empty(db, empty);
  if (!empty.identity) {
    // Makes a repeated call harmless: the identity has already left the empty project, so the
    // present names are returned and nothing is written or logged.
    if (project.identity) return {project.name, empty.name, *project.identity};  // it was done before
    refuse(fmt::format("project '{}' has no repository identity to move", empty.name));
  }
  const RepositoryIdentity& identity = *empty.identity;
  // The same repository on both sides is no obstacle; a different one would be overwritten, so it
  // is refused.
  if (project.identity && project.identity->text != identity.text)
    refuse(fmt::format("project '{}' already belongs to repository {}", project.name, project.identity->text));

  const std::string canonical = identity.canonical_name();
  // An identity that yields no canonical name leaves the name of the empty project as the one to
  // hand over.
  const std::string name = canonical.empty() ? empty.name : canonical;
  Adoption adoption{name, empty.name, identity};
  set_identity(db, empty.scope.project, nullptr);
  // The empty project sits on the wanted name and must let go of it before the other can be
  // renamed. Without an archive_name, "acme-web" becomes "acme-web-split-" and the day's digits.
  // When its name differs from the wanted one, it keeps it and archive_name goes unused.
  if (empty.name == name) {
    std::string today = utc_date(now_micros());
    std::erase(today, '-');
    adoption.archived = archive_name.value_or(fmt::format("{}-split-{}", empty.name, today));
    rename(db, empty.scope, adoption.archived, author, op);
  }
  if (project.name != name) rename(db, project.scope, name, author, op);
  set_identity(db, project.scope.project, &identity);
  // "from" is the name that the empty project has after the move, not the one it had before.
  audit::record(db,
                {.op = op,
                 .workspace = project.scope.workspace,
                 .project = project.scope.project,
                 .author = author,
                 .detail = json::write({{"identity", identity.text}, {"into", name}, {"from", adoption.archived}})},
                now_micros());
  return adoption;
}

}  // namespace orvane::projects
