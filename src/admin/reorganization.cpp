/*
 * Holds the steps shared by operations that move, merge or purge. An operation first gets its
 * consent checked and its project found, then constructs a Reorganization, makes its change,
 * passes on a warning if files stayed behind, and calls finish(). The warning has to come before
 * finish(), because that is where the webhooks are told about a partial failure.
 */
#include "admin/reorganization.h"

#include <fmt/format.h>

#include "base/error.h"
#include "base/log.h"
#include "core/active_projects.h"
#include "core/project_names.h"
#include "knowledge/meaning.h"
#include "store/projects/exact_scope.h"
#include "store/space.h"

namespace orvane::admin {
namespace {

constexpr log::Target log_admin{"orvane_mcp::admin"};

bool is_purge(AdmissionOp op) {
  return op == AdmissionOp::purge_project || op == AdmissionOp::purge_session || op == AdmissionOp::purge_workspace;
}

}  // namespace

// A preview wins over a confirmation: with both flags set nothing is really done.
wiki::Doing read_consent(bool is_confirmed, bool is_preview) {
  if (is_preview) return wiki::Doing::preview;
  if (!is_confirmed) throw Refusal(400, "destructive operation requires confirm=true");
  return wiki::Doing::really;
}

std::string label(std::string_view workspace, std::string_view project) {
  return fmt::format("{}/{}", workspace, project);
}
std::string label(const projects::Project& project) { return label(project.workspace_name, project.name); }

projects::Project find_exactly(const Context& context, std::string_view workspace,
                               const std::optional<std::string>& name, const std::optional<std::string>& id) {
  return context.store.read([&](db::Connection& db) { return scope::exactly(db, {workspace, name, id}); });
}

void refuse_to_move_reserved(const projects::Project& project) {
  if (project_names::is_profile(project.name))
    throw Refusal(422, "a private cross-project profile stays in the default workspace and cannot be moved");
  if (project_names::is_reserved(project.name))
    throw Refusal(422, fmt::format("{} is what all projects share; it stays where it is", label(project)));
}

// Without a tracker of active projects, every project counts as inactive.
bool is_active(const Context& context, const Uuid& project) {
  return context.active_projects && context.active_projects->is_active(project);
}

// The caller's actor and skipped webhooks are filled in before admit, which reads them from what_.
// The commit comes after it, so an operation that is stopped there by an exception leaves no
// commit behind.
Reorganization::Reorganization(const Context& context, AdmissionContext what, std::string message)
    : context_(context), what_(std::move(what)), message_(std::move(message)) {
  what_.actor = context.caller.actor;
  what_.skipped_webhooks = context.caller.skipped_webhooks;
  if (context.admission) context.admission->admit(what_);
  if (!is_purge(what_.op)) pre_checkpoint_ = context.wiki.history().commit_reported("pre-" + message_);
}

// No warning changes nothing; a second one replaces the first. The flag set here goes out with
// notify in finish().
void Reorganization::warn(const std::optional<std::string>& warning) {
  if (!warning) return;
  warning_ = warning;
  what_.partial_failure = true;
}

// The manifests are refreshed before the checkpoint so that the commit can take them in, and
// webhooks hear of the operation last. A failed refresh is only logged and kept as a warning,
// since the change itself is already made.
void Reorganization::finish() {
  if (context_.meaning) context_.meaning->pages_have_moved();
  try {
    context_.wiki.refresh_scope_manifests();
  } catch (const std::exception& error) {
    log_admin.warn("scope manifests wait for the next start",
                   {{"operation", message_}, {"error", describe(error)}});
    // An earlier warning about files keeps its place; this error is in the log in either case.
    if (!warning_) warning_ = describe(error);
  }
  checkpoint_ = context_.wiki.history().checkpoint(message_);
  if (context_.admission) context_.admission->notify(what_);
}

bool compact_database(const Context& context) {
  try {
    context.store.write_outside_transaction("compact", space::compact);
    return true;
  } catch (const std::exception& error) {
    // Swallowing the error lets finish_purge still return its report, with compacted false.
    log_admin.warn("the database could not be compacted after a purge; what was purged is gone all the same",
                   {{"error", describe(error)}});
    return false;
  }
}

}  // namespace orvane::admin
