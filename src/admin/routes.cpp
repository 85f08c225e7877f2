/*
 * Binds the admin paths to their operations and turns requests into records and results into
 * responses. For most paths operation() builds the handler: it reads the input by the record's
 * table, calls the operation with a Context made for this request, and writes the answer as JSON.
 * Exceptions from the operation end in answer(), which picks the status. There are two routers,
 * one for general administration and one for credentials, users and grants.
 */
#include "admin/routes.h"

#include <functional>
#include <optional>

#include "admin/agent_sessions.h"
#include "admin/api_credentials.h"
#include "admin/audit_contamination.h"
#include "admin/audit_log.h"
#include "admin/auto_improve.h"
#include "admin/backfill_summaries.h"
#include "admin/backup.h"
#include "admin/bootstrap.h"
#include "admin/checkpoints.h"
#include "admin/client_activity.h"
#include "admin/commit.h"
#include "admin/compact.h"
#include "admin/curator.h"
#include "admin/delete_page.h"
#include "admin/embed.h"
#include "admin/export_okf.h"
#include "admin/forget_sweep.h"
#include "admin/grants.h"
#include "admin/handoffs.h"
#include "admin/lint.h"
#include "admin/llm_probe.h"
#include "admin/metrics.h"
#include "admin/open_sessions.h"
#include "admin/pending_writes.h"
#include "admin/profile.h"
#include "admin/project_changes.h"
#include "admin/project_coordinate.h"
#include "admin/projects.h"
#include "admin/read_page.h"
#include "admin/reclaim_ledger_versions.h"
#include "admin/repair_session_times.h"
#include "admin/restore_page.h"
#include "admin/search.h"
#include "admin/session_moves.h"
#include "admin/source_files.h"
#include "admin/status.h"
#include "admin/users.h"
#include "admin/workspaces.h"
#include "admin/write_page.h"
#include "base/error.h"
#include "base/http_input.h"
#include "base/log.h"
#include "base/text.h"
#include "core/page_metadata.h"
#include "store/projects/scope_status.h"
#include "wiki/errors.h"
#include "wiki/frontmatter.h"

namespace orvane::admin {
namespace {

constexpr log::Target log_admin{"orvane_mcp::admin"};

// Gives errors that have no answer of their own a common shape: an object with the single member
// "error".
http::Response refuse(int status, std::string_view text) {
  return http::Response::json({{"error", text}}, status);
}

// --- Requests and answers ------------------------------------------------------------------------

// What changes something has a body, unless it says otherwise.
enum class InputIn { body, query };

// Returns the answer to a request that does not fit the record.
std::optional<http::Response> read_input(const http::Request& request, const record::Table& table,
                                         void* input, InputIn place) {
  // The method has a say besides `place`: GET and HEAD read the query even though body is the
  // default, which is why the GET routes below need not name InputIn.
  if (place == InputIn::body && request.method != "GET" && request.method != "HEAD")
    return http::read_body(request, table, input);
  try {
    // Values in a query are always texts, and Source::texts tells the table so; a flag or number
    // has to be converted from its text. `input` must point to the very type that `table`
    // describes, as the void pointer lets the compiler check nothing.
    table.read(record::members_of_query(table, request.query), input, record::Source::texts);
    return std::nullopt;
  } catch (const record::Error& error) {
    return http::refuse_query(error);
  }
}

// Runs an operation and maps what it throws to a status. The specific types must stay ahead of
// std::exception, which would otherwise catch them first and answer 500. A Refusal brings its own
// body and status, so operations use it for whatever they reject themselves.
http::Response answer(const http::Request& request, const std::function<http::Response()>& run) {
  try {
    return run();
  } catch (const Refusal& refusal) {
    return http::Response::json(refusal.answer(), refusal.status());
  } catch (const ScopeError& error) {
    return refuse(status_of(error.kind()), error.what());
  } catch (const users::Conflict& conflict) {
    return refuse(409, conflict.what());
  } catch (const InvalidDraft& error) {
    return refuse(422, error.what());
  } catch (const PageMetadataError& error) {
    return refuse(422, error.what());
  } catch (const FrontmatterError& error) {
    return refuse(422, error.what());
  } catch (const std::exception& error) {
    // Store and wiki errors are sorted by kind here, because only a few kinds are the caller's
    // doing. A StoreError of kind session_purged gives 409, for example, while one of kind
    // not_found falls through to 500 unless the operation has turned it into a Refusal, as
    // answering_refusals does.
    const auto* refusal = dynamic_cast<const StoreError*>(&error);
    if (refusal && refusal->kind() == StoreError::Kind::session_purged)
      return refuse(409, error.what());
    if (refusal && refusal->kind() == StoreError::Kind::memory) return refuse(422, error.what());  // of a page's path
    const auto* fault = dynamic_cast<const WikiError*>(&error);
    if (fault && fault->kind() == WikiError::Kind::confinement) return refuse(422, error.what());
    // Only failures that end in 500 are logged; the refusals above return without a log entry.
    log_admin.warn("admin request failed",
                   {{"status", 500}, {"operation", request.path}, {"error", describe(error)}});
    return refuse(500, describe(error));
  }
}

// Few operations answer with more than a record.
http::Response response(http::Response answer) {
  return answer;
}
// Takes every other result, which therefore must be a type that record::to_json can write.
template <class Answer>
http::Response response(const Answer& answer) {
  return http::Response::json(record::to_json(answer));
}

// Input and Answer are deduced from the operation's signature, so a new route needs just the
// function and an Input type with a table(). The handler holds its own copy of the services and
// can outlive the caller's.
template <class Input, class Answer>
http::Handler operation(const Services& services, Answer (*run)(const Input&, const Context&),
                        InputIn place = InputIn::body) {
  return [services, run, place](const http::Request& request) {
    // Made anew for each request, so members that the request leaves out keep their defaults and
    // nothing remains from an earlier one.
    Input input;
    // Input that doesn't fit is answered here, before the caller is determined and before the
    // operation runs.
    if (auto refusal = read_input(request, Input::table(), &input, place)) return *std::move(refusal);
    return answer(request, [&] {
      // The caller is determined inside answer(), so an exception from that gets a status too. The
      // Context is a temporary that lives until the whole expression is done, which keeps it valid
      // for objects like Reorganization that hold a reference to it while the operation runs.
      return response(run(input, Context{services, request, caller_of(request)}));
    });
  };
}
// For those that need nothing.
template <class Answer>
http::Handler operation(const Services& services, Answer (*run)(const Context&)) {
  return [services, run](const http::Request& request) {
    return answer(request, [&] {
      return response(run(Context{services, request, caller_of(request)}));
    });
  };
}

}  // namespace

// Takes the services by value because it adds to them: the change stays in this copy and in the
// handlers made from it.
http::Router routes(Services services) {
  // Has to precede the first route. Each handler copies the services, and with them this shared
  // pointer, so GET and POST on /admin/compact work with the same Compaction; set later, it would
  // be missing from the handlers already built.
  services.compaction = std::make_shared<Compaction>(services.store);
  http::Router router;
  router.get("/admin/status", operation(services, status));
  // Registered without operation(), as it needs neither input nor a caller; it gets the services
  // alone.
  router.get("/admin/metrics", [services](const http::Request&) { return metrics(services); });
  router.get("/admin/audit-log", operation(services, audit_log));
  router.get("/admin/activity/by-client", operation(services, client_activity));
  router.get("/admin/projects", operation(services, list_projects));
  router.get("/admin/project-coordinate", operation(services, project_coordinate));
  router.get("/admin/open-sessions", operation(services, open_sessions));
  router.get("/admin/sessions/by-agent", operation(services, agent_sessions));
  router.get("/admin/search", operation(services, search));
  router.get("/admin/recent", operation(services, recent));
  router.get("/admin/read-page", operation(services, read_page));
  router.get("/admin/source-files", operation(services, source_files));
  router.get("/admin/checkpoints", operation(services, checkpoints));
  router.get("/admin/handoffs", operation(services, open_handoffs));
  router.get("/admin/pending-writes", operation(services, list_pending_writes));
  router.get("/admin/pending-writes/{id}", operation(services, show_pending_write));
  router.get("/admin/pending-writes/{id}/diff", operation(services, compare_pending_write));
  router.post("/admin/pending-writes/{id}/approve", operation(services, approve_pending_write));
  router.post("/admin/pending-writes/{id}/reject", operation(services, reject_pending_write));
  router.post("/admin/auto-improve", operation(services, auto_improve));
  router.post("/admin/auto-improve/report", operation(services, auto_improve_report));
  router.post("/admin/handoffs/expire", operation(services, expire_handoffs));
  router.post("/admin/sessions/backfill-summaries", operation(services, backfill_summaries));
  router.post("/admin/commit", operation(services, commit));
  router.post("/admin/backup", operation(services, backup));
  // The one route that names InputIn::query: as a POST it would otherwise have its input read from
  // the body.
  router.post("/admin/export-okf", operation(services, export_okf, InputIn::query));
  router.post("/admin/write-page", operation(services, write_page));
  router.post("/admin/delete-page", operation(services, delete_page));
  router.post("/admin/restore-page", operation(services, restore_page));
  router.post("/admin/rename-project", operation(services, rename_project));
  router.post("/admin/move-project", operation(services, move_project));
  router.post("/admin/merge-project", operation(services, merge_project));
  router.post("/admin/purge-project", operation(services, purge_project));
  router.post("/admin/adopt-project-identity", operation(services, adopt_project_identity));
  router.post("/admin/rename-workspace", operation(services, rename_workspace));
  router.post("/admin/merge-workspace", operation(services, merge_workspace));
  router.post("/admin/delete-workspace", operation(services, delete_workspace));
  router.post("/admin/move-session", operation(services, move_session));
  router.post("/admin/purge-session", operation(services, purge_session));
  router.post("/admin/reorg", operation(services, reorganize));
  router.get("/admin/audit-contamination", operation(services, audit_contamination));
  router.post("/admin/embed", operation(services, embed));
  router.post("/admin/lint", operation(services, lint));
  router.post("/admin/curator", operation(services, curator));
  router.post("/admin/bootstrap", operation(services, bootstrap));
  router.get("/admin/profile/status", operation(services, profile_status));
  router.get("/admin/profile/list", operation(services, profile_list));
  router.get("/admin/profile/review", operation(services, profile_review));
  router.get("/admin/profile/apply", operation(services, profile_lines));
  router.post("/admin/profile/rebuild", operation(services, rebuild_profile));
  router.post("/admin/forget-sweep", operation(services, forget_sweep));
  router.get("/admin/compact", operation(services, compact_job));
  router.post("/admin/compact", operation(services, compact));
  router.post("/admin/reclaim-ledger-versions", operation(services, reclaim_ledger_versions));
  router.post("/admin/repair-session-times", operation(services, repair_session_times));
  // Gets the raw request instead of a parsed record, so read_input and answer() play no part in
  // it.
  router.post("/admin/llm-test",
              [services](const http::Request& request) { return llm_test(services, request); });
  // That is 33,554,432 bytes.
  router.limit_body(32 * 1024 * 1024);
  return router;
}

// Adds nothing to the services, so a reference is enough; operation() copies them into each
// handler, and the router doesn't depend on the argument afterwards.
http::Router routes_for_root(const Services& services) {
  http::Router router;
  router.get("/admin/api-credentials", operation(services, list_credentials));
  router.post("/admin/api-credentials", operation(services, issue_credential));
  router.post("/admin/api-credentials/{id}/rotate", operation(services, rotate_credential));
  router.post("/admin/api-credentials/{id}/revoke", operation(services, revoke_credential));
  router.get("/admin/users", operation(services, list_users));
  router.post("/admin/human-users", operation(services, add_user));
  // Added by naming the method. Not being GET or HEAD, a PATCH has its input read from the body
  // like the POST routes here.
  router.add("PATCH", "/admin/users/{username}", operation(services, change_user));
  router.post("/admin/users/{username}/enable", operation(services, enable_user));
  router.post("/admin/users/{username}/disable", operation(services, disable_user));
  router.post("/admin/users/{username}/reset-password", operation(services, reset_password));
  router.get("/admin/users/{username}/grants", operation(services, grants_of_user));
  router.post("/admin/users/{username}/grant", operation(services, give_grant));
  router.post("/admin/users/{username}/revoke", operation(services, take_grant));
  router.get("/admin/projects/grants", operation(services, grants_on_project));
  router.post("/admin/projects/access", operation(services, set_project_access));
  return router;
}

}  // namespace orvane::admin
