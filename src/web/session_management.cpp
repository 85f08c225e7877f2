/*
 * Lists projects, sessions and observations as JSON and purges single sessions. The handlers
 * derive from the caller what may be seen, and those that name a project resolve it before they
 * touch its sessions. They return a JSON value or throw, and answered_by turns a Refusal, a bad
 * query or another exception into the answer. One Management serves all the routes and keeps
 * nothing from one request to the next.
 */
#include "web/session_management.h"

#include <algorithm>
#include <functional>
#include <limits>
#include <memory>

#include "auth/browser_sessions.h"
#include "base/error.h"
#include "base/http_input.h"
#include "base/log.h"
#include "store/projects/listing.h"
#include "store/projects/scope.h"
#include "store/sessions/listing.h"
#include "store/sessions/observation_listing.h"
#include "store/sessions/sessions.h"
#include "wiki/relocation.h"

namespace orvane::web {
namespace {

constexpr log::Target log_management{"orvane_mcp::session_management"};

// Fixed, and told in the answers, so that a caller can work out the next offset.
constexpr std::int64_t page_size = 50;

struct PageQuery {
  std::string workspace;
  std::string project;
  std::uint64_t offset = 0;

  // The store takes a signed offset. One above 2^63 - 1 would turn negative in the cast, so it is
  // held at that number.
  std::int64_t first() const {
    return static_cast<std::int64_t>(
        std::min<std::uint64_t>(offset, std::numeric_limits<std::int64_t>::max()));
  }
  static const record::Table& table() {
    static const auto table = record::Table::of<PageQuery>("ScopePageQuery", {
        record::required<&PageQuery::workspace>("workspace"),
        record::required<&PageQuery::project>("project"),
        record::defaulted<&PageQuery::offset>("offset"),
    });
    return table;
  }
};

// Both flags are false unless sent, so a body with nothing but the names deletes nothing.
struct PurgeBody {
  std::string workspace;
  std::string project;
  bool confirm = false;
  bool dry_run = false;
  static const record::Table& table() {
    static const auto table = record::Table::of<PurgeBody>("PurgeBody", {
        record::required<&PurgeBody::workspace>("workspace"),
        record::required<&PurgeBody::project>("project"),
        record::defaulted<&PurgeBody::confirm>("confirm"),
        record::defaulted<&PurgeBody::dry_run>("dry_run"),
    });
    return table;
  }
};

// The request can't be fulfilled. The answer is {"error": text}.
struct Refusal {
  // What the HTTP answer gets. The text beside it is a bare pointer and must outlive the throw, as
  // the literals used here do.
  int status;
  const char* text;
};

// `refusal` is all that the caller learns when `step` fails.
template <class Step>
auto guarded(const Refusal& refusal, const Step& step) {
  // Passes on what `step` returns, even if that is void. A Refusal thrown by `step` is no
  // std::exception and goes through unchanged.
  try {
    return step();
  } catch (const std::exception& error) {
    log_management.warn(refusal.text, {{"error", describe(error)}});
    throw refusal;
  }
}

// The counts come from `purge`, while `files` is given apart, because a preview has paths to
// remove but no files deleted.
json::Value report(const sessions::Purge& purge, const std::vector<std::string>& files,
                   bool is_preview) {
  return {{"dry_run", is_preview},
          {"observations_deleted", purge.observations_deleted},
          {"handoffs_deleted", purge.handoffs_deleted},
          {"pages_deleted", purge.pages_deleted},
          {"auto_improve_runs_deleted", purge.auto_improve_runs_deleted},
          {"removed_paths", record::to_json(purge.removed_paths)},
          {"collateral_observations_deleted", purge.collateral_observations_deleted},
          {"collateral_handoffs_denulled", purge.collateral_handoffs_denulled},
          {"files_deleted", record::to_json(files)},
          {"files_failed", json::Array()}};
}

// Keeps references to what Services names, so all of that must outlive the routes.
class Management {
 public:
  // The stopwords are worked out once here and not anew for each list of observations.
  explicit Management(const Services& services)
      : services_(services),
        store_(services.wiki.store()),
        stopwords_(stopwords(services.config.search.fts.stopwords)) {}

  json::Value projects(const http::Request& request) {
    const Caller& caller = caller_of(request);
    Reader reader = Reader::of(caller, services_.auth.viewer_of(caller), services_.config.slots);
    // Set after Reader::of, so that this list follows the same rule for sessions as the other
    // handlers.
    reader.sessions = visibility_of(request);
    return {{"projects", record::to_json(store_.read([&](db::Connection& db) {
               return projects::list(db, reader, now_micros());
             }))}};
  }

  json::Value sessions(const http::Request& request) {
    const auto query = record::from_query<PageQuery>(request.query);
    const Viewer viewer = services_.auth.viewer_of(caller_of(request));
    return store_.read([&](db::Connection& db) -> json::Value {
      // Throws a Refusal when the project isn't there or may not be read, so the list below isn't
      // reached.
      const Scope project = find_project(db, query, viewer, Access::read).ids;
      const auto found =
          sessions::list(db, project, visibility_of(request), {}, page_size, query.first());
      return {{"sessions", record::to_json(found)}, {"page_size", page_size}};
    });
  }

  json::Value observations(const http::Request& request) {
    const auto query = record::from_query<PageQuery>(request.query);
    const Uuid session = session_of(request);
    const Viewer viewer = services_.auth.viewer_of(caller_of(request));
    return store_.read([&](db::Connection& db) -> json::Value {
      const Scope project = find_project(db, query, viewer, Access::read).ids;
      // observations::list is given no visibility, so it must be settled here that the caller may
      // see the session. A hidden one gets the same 404 as one that doesn't exist.
      if (!sessions::entry(db, project, visibility_of(request), session))
        throw Refusal{404, "session not found"};
      const auto page = observations::list(
          db, {session, project}, {.limit = page_size, .offset = query.first()}, stopwords_);
      return {{"records", record::to_json(page.entries)},
              {"total", page.total},
              {"elided_other_scope", page.elsewhere},
              {"page_size", page_size}};
    });
  }

  json::Value purge(const http::Request& request, const PurgeBody& body);

 private:
  // Root sees all sessions. For anybody else the key of their identity decides.
  static OwnerVisibility visibility_of(const http::Request& request) {
    const Caller& caller = caller_of(request);
    return {.sees_all = caller.level == AuthLevel::root, .owner = caller.actor.identity_key()};
  }

  // A malformed id is a 400, while a well-formed one that isn't found is a 404 from the handlers.
  static Uuid session_of(const http::Request& request) {
    if (const auto session = Uuid::parse(request.parameter("id"))) return *session;
    throw Refusal{400, "the session's id is no UUID"};
  }

  // `Names` is PageQuery or PurgeBody, or whatever else has a workspace and a project. Only a
  // ScopeError becomes a Refusal here; other exceptions go on to answered_by.
  template <class Names>
  static ResolvedScope find_project(db::Connection& db, const Names& names, const Viewer& viewer,
                                    Access access) {
    try {
      return scope::by_names(db, names.workspace, names.project, viewer, access);
    } catch (const ScopeError& error) {
      using enum ScopeError::Kind;
      const auto kind = error.kind();
      if (kind == forbidden) throw Refusal{403, "project access denied"};
      if (kind == workspace_not_found || kind == project_not_found ||
          kind == project_not_found_anywhere)
        throw Refusal{404, "project not found"};
      throw Refusal{400, "invalid scope"};
    }
  }

  const Services services_;
  Store& store_;
  const Stopwords stopwords_;
};

// The order of steps counts: the session is checked, the purge previewed, the request confirmed,
// and admission asked before anything is deleted.
json::Value Management::purge(const http::Request& request, const PurgeBody& body) {
  const Caller& caller = caller_of(request);
  const Uuid id = session_of(request);
  const bool is_root = caller.level == AuthLevel::root;
  const Viewer viewer = services_.auth.viewer_of(caller);
  const auto project = store_.read([&](db::Connection& db) {
    auto found = find_project(db, body, viewer, Access::write);
    const auto session = sessions::find(db, id);
    // A session that is missing, lies in another project or belongs to somebody else gets one and
    // the same answer, so the caller doesn't learn which it was.
    if (!session || session->scope != found.ids ||
        (!is_root && session->owner != caller.actor.identity_key()))
      throw Refusal{404, "session not found"};
    return found;
  });
  // Preview and purge differ only in `doing`, so both are about the same session and project.
  const auto forget = [&](wiki::Doing doing) {
    return wiki::purge_session(services_.wiki, id, project.ids, caller, doing);
  };
  const sessions::Purge preview = forget(wiki::Doing::preview).rows;
  // Stands before the dry run's answer, so a caller who isn't root gets this 409 for a preview
  // too.
  if (!is_root && preview.reaches_others())
    throw Refusal{409, "session spans projects; an administrator must purge it"};
  // Wins over confirm: with both set, nothing is deleted.
  if (body.dry_run) return report(preview, {}, true);
  if (!body.confirm) throw Refusal{400, "destructive operation requires confirm=true"};

  const AdmissionContext context{.workspace = project.workspace,
                                 .project = project.project,
                                 .actor = caller.actor,
                                 .op = AdmissionOp::purge_session};
  // Admission refuses by throwing. Dry runs and unconfirmed requests have left before this.
  guarded({409, "purge was refused"}, [&] { services_.admission.admit(context); });
  // When this fails, the 500 leaves from here, and neither the notice nor the checkpoint follows.
  guarded({500, "session purge failed"}, [&] { forget(wiki::Doing::really); });
  services_.admission.notify(context);
  services_.wiki.history().checkpoint("management-purge-session " + id.text());
  // The counts are those of the preview, taken before the rows were deleted.
  return report(preview, preview.removed_paths, false);
}

}  // namespace

http::Router session_management_routes(const Services& services) {
  // Each route holds a share of it, which keeps it alive after this function has returned.
  const auto management = std::make_shared<Management>(services);
  // Refusal has a catch of its own because it is no std::exception. The general catch stands last,
  // as the first that matches is taken.
  const auto answered_by = [](const std::function<json::Value(const http::Request&)>& handle) {
    return [handle](const http::Request& request) {
      try {
        return http::Response::json(handle(request));
      } catch (const Refusal& refusal) {
        return browser::refuse(refusal.status, refusal.text);
      } catch (const record::Error& error) {
        return http::refuse_query(error);
      } catch (const std::exception& error) {
        // The cause goes to the log, and the caller gets a fixed text.
        log_management.warn("management store operation failed", {{"error", describe(error)}});
        return browser::refuse(500, "management operation failed");
      }
    };
  };
  http::Router router;
  router.get("/management/v1/projects",
             answered_by(std::bind_front(&Management::projects, management)));
  router.get("/management/v1/sessions",
             answered_by(std::bind_front(&Management::sessions, management)));
  router.get("/management/v1/sessions/{id}/observations",
             answered_by(std::bind_front(&Management::observations, management)));
  router.post("/management/v1/sessions/{id}/purge", [=](const http::Request& request) {
    PurgeBody body;
    // A body that can't be read is answered with read_body's own refusal, before Management is
    // asked.
    if (auto refusal = http::read_body(request, PurgeBody::table(), &body))
      return *std::move(refusal);
    // The wrapped handler is called at once, while `body` still lives, so it can hold it by
    // reference.
    return answered_by([&](const http::Request& same) { return management->purge(same, body); })(
        request);
  });
  return router;
}

}  // namespace orvane::web
