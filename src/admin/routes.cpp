#include "admin/routes.h"

#include <functional>
#include <optional>

#include "admin/agent_sessions.h"
#include "admin/audit_log.h"
#include "admin/auto_improve.h"
#include "admin/backfill_summaries.h"
#include "admin/bootstrap.h"
#include "admin/checkpoints.h"
#include "admin/client_activity.h"
#include "admin/commit.h"
#include "admin/delete_page.h"
#include "admin/embed.h"
#include "admin/handoffs.h"
#include "admin/llm_probe.h"
#include "admin/metrics.h"
#include "admin/open_sessions.h"
#include "admin/pending_writes.h"
#include "admin/project_coordinate.h"
#include "admin/projects.h"
#include "admin/read_page.h"
#include "admin/restore_page.h"
#include "admin/search.h"
#include "admin/status.h"
#include "admin/write_page.h"
#include "base/error.h"
#include "base/http_input.h"
#include "base/log.h"
#include "base/text.h"
#include "core/page_metadata.h"

namespace orvane::admin {
namespace {

constexpr log::Target log_admin{"orvane_mcp::admin"};

http::Response refuse(int status, std::string_view text) {
  return http::Response::json({{"error", text}}, status);
}

// --- Who may -------------------------------------------------------------------------------------

http::Layer for_operators(AuthState& auth) {
  return [&auth](http::Request& request, const http::Handler& next) {
    const Caller& caller = caller_of(request);
    try {
      if (const auto refusal = auth.refuses_as_operator(caller))
        return refuse(caller.level == AuthLevel::user ? 403 : 401, *refusal);
    } catch (const std::exception& error) {
      log_admin.error("admin authorization could not determine whether users exist",
                      {{"error", describe(error)}});
      return refuse(500, "admin authorization unavailable: could not verify user configuration");
    }
    return next(request);
  };
}

// --- Requests and answers ------------------------------------------------------------------------

// Returns the answer to a request that does not fit the record.
std::optional<http::Response> read_input(const http::Request& request, const record::Table& table,
                                         void* input) {
  const bool is_query = request.method == "GET" || request.method == "HEAD";
  try {
    if (is_query) {
      table.read(record::members_of_query(table, request.query), input, record::Source::texts);
      return std::nullopt;
    }
    if (auto refusal = http::refuse_other_than_json(request)) return refusal;
    table.read(json::parse(request.body, json::RepeatedKeys::refused), input, record::Source::json);
    return std::nullopt;
  } catch (const json::ParseError& error) {
    return http::refuse_json(error);
  } catch (const record::Error& error) {
    return is_query ? http::refuse_query(error) : http::refuse_body(error);
  }
}

int status_of(const ScopeError& error) {
  using enum ScopeError::Kind;
  switch (error.kind()) {
    case workspace_not_found:
    case project_not_found:
    case project_not_found_anywhere:
      return 404;
    case forbidden:
      return 403;
    default:
      return 400;
  }
}

http::Response answer(const http::Request& request, const std::function<json::Value()>& run) {
  try {
    return http::Response::json(run());
  } catch (const Refusal& refusal) {
    return http::Response::json(refusal.answer(), refusal.status());
  } catch (const ScopeError& error) {
    return refuse(status_of(error), error.what());
  } catch (const InvalidDraft& error) {
    return refuse(422, error.what());
  } catch (const PageMetadataError& error) {
    return refuse(422, error.what());
  } catch (const std::exception& error) {
    const auto* refusal = dynamic_cast<const StoreError*>(&error);
    if (refusal && refusal->kind() == StoreError::Kind::session_purged)
      return refuse(409, error.what());
    log_admin.warn("administration request failed",
                   {{"path", request.path}, {"error", describe(error)}});
    return refuse(500, describe(error));
  }
}

template <class Input, class Answer>
http::Handler operation(const Services& services, Answer (*run)(const Input&, const Context&)) {
  return [services, run](const http::Request& request) {
    Input input;
    if (auto refusal = read_input(request, Input::table(), &input)) return *std::move(refusal);
    return answer(request, [&] {
      return record::to_json(run(input, Context{services, request, caller_of(request)}));
    });
  };
}
// For those that need nothing.
template <class Answer>
http::Handler operation(const Services& services, Answer (*run)(const Context&)) {
  return [services, run](const http::Request& request) {
    return answer(request, [&] {
      return record::to_json(run(Context{services, request, caller_of(request)}));
    });
  };
}

}  // namespace

http::Router routes(const Services& services) {
  http::Router router;
  router.get("/admin/status", operation(services, status));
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
  router.post("/admin/write-page", operation(services, write_page));
  router.post("/admin/delete-page", operation(services, delete_page));
  router.post("/admin/restore-page", operation(services, restore_page));
  router.post("/admin/embed", operation(services, embed));
  router.post("/admin/bootstrap", operation(services, bootstrap));
  router.post("/admin/llm-test",
              [services](const http::Request& request) { return llm_test(services, request); });
  router.wrap(for_operators(services.auth));
  router.limit_body(32 * 1024 * 1024);
  return router;
}

}  // namespace orvane::admin
