/*
 * Answers the requests by which hooks fetch text for their agents. `answer` parses the query, runs
 * the handler and turns exceptions into responses: a bad query is refused, a refused alias or
 * scope gives 403, and other failures are logged and give an empty text. The handlers work out who
 * is asking and what that caller may read, then build the text from the store. `BriefedProjects`
 * is kept between requests, behind its own lock, so that a move is told once.
 */
#include "hooks/context.h"

#include <algorithm>

#include "base/error.h"
#include "base/http_input.h"
#include "base/log.h"
#include "hooks/agent_text.h"
#include "hooks/brief.h"
#include "hooks/project_route.h"
#include "hooks/recap.h"
#include "store/projects/scope.h"
#include "store/sessions/sessions.h"

namespace orvane::hooks {
namespace {

constexpr log::Target log_hooks{"orvane_hooks::router"};

struct RecapQuery {
  std::string session_id;
  std::string mode;
  std::string budget;
  std::string agent;

  static const record::Table& table() {
    using Q = RecapQuery;
    static const auto table = record::Table::of<Q>("RecapQuery", {
        record::defaulted<&Q::session_id>("session_id"),
        record::defaulted<&Q::mode>("mode"),
        record::defaulted<&Q::budget>("budget"),
        record::defaulted<&Q::agent>("agent"),
    });
    return table;
  }
};

// Without this mark `is_for_agents` turns the text down, unless the client knows the server in
// another way.
http::Response for_agents(http::Response response) {
  mark_as_ours(response.headers);
  return response;
}

// `failure` is what the log says when there is no answer.
template <class Query, class Answer>
http::Response answer(const http::Request& request, std::string_view failure, Answer&& answer_to) {
  // Declared outside of the first `try` because the handler needs it, and the log entry names its
  // agent.
  Query query;
  try {
    query = record::from_query<Query>(request.query);
  } catch (const record::Error& error) {
    return http::refuse_query(error);
  }
  try {
    return for_agents(answer_to(query));
  } catch (const AliasError& refusal) {
    return http::Response::text(refusal.what(), 403);
  } catch (const ScopeError& refusal) {
    return http::Response::text(refusal.what(), 403);
  } catch (const std::exception& error) {
    log_hooks.warn(failure, {{"error", describe(error)}, {"agent", query.agent}});
    return for_agents(http::Response::text(""));
  }
}

}  // namespace

// Forgets a session's projects after 12 hours without a question, counted from the last one and
// not the first. Asked for A, B and A again, it says true, true, false. Once 64 projects are
// noted, further ones are neither noted nor briefed.
bool BriefedProjects::add(const Session& session, const Uuid& project, Clock::time_point now) {
  constexpr auto lifetime = std::chrono::hours(12);
  constexpr std::size_t most = 64;
  const std::lock_guard lock(lock_);
  Projects& projects = sessions_.get_or_add(session, {});
  if (now - projects.last_asked >= lifetime) projects.ids.clear();
  projects.last_asked = now;
  return projects.ids.size() < most && projects.ids.insert(project).second;
}

http::Response Context::handoff(const http::Request& request) {
  return answer<ContextQuery>(request, "handoff fetch failed", [&](const ContextQuery& query) {
    return http::Response::text(starts_.text(query, caller_of(request), request.gone));
  });
}

bool Context::has_moved(db::Connection& db, const ContextQuery& query, const Caller& caller,
                        const Scope& project) {
  const auto id = query.session(db, {.owner = caller.actor.identity_key()});
  const auto session = id ? sessions::find(db, *id) : std::nullopt;
  // `add` has a side effect, so it stands last: a project is noted only for a session that is
  // known and belongs elsewhere.
  return session && session->scope != project &&
         briefed_.add({session->id, caller.actor.identity_key().value_or("")}, project.project);
}

http::Response Context::brief(const http::Request& request) {
  return answer<ContextQuery>(request, "brief fetch failed", [&](ContextQuery query) {
    const bool follows_move = text::is_truthy(query.project_change);
    if (follows_move) {
      // Only a marker file says surely enough that the work has moved.
      const bool wants_it = services_.config.routing.brief_on_project_change;
      // Replaces whatever the hook asked for, so that `brief_budget` below decides by the server's
      // setting and the marker alone.
      query.briefing = wants_it && query.project_src == "marker" ? "on" : "off";
    }
    auto budget = query.brief_budget();
    if (!budget) return http::Response::text("");
    if (parse_agent_kind(query.agent) == AgentKind::claude_code)
      budget = std::min(*budget, most_for_claude_code);

    const Caller& caller = caller_of(request);
    const Reader reader = services_.reader_of(caller);
    const work::Worker worker = services_.auth.worker_of(caller);
    return http::Response::text(services_.store.read([&](db::Connection& db) -> std::string {
      const auto project = work::find(db, query.place(), worker, services_.ground());
      // `has_moved` must come last. It marks the project as told, and a project that isn't found
      // or is refused as a first visit must not use up that one time.
      if (!project || is_first_visit(db, project->scope, query, reader) ||
          (follows_move && !has_moved(db, query, caller, project->scope)))
        return {};
      return hooks::brief(db, project->scope, reader, *budget).value_or("");
    }));
  });
}

http::Response Context::recap(const http::Request& request) const {
  return answer<RecapQuery>(request, "recap failed", [&](const RecapQuery& query) {
    const std::string_view session = text::trim(query.session_id);
    const std::string_view mode = text::trim(query.mode);
    const bool is_anchor = text::equal_ignoring_ascii_case(mode, "anchor");
    if (session.empty()) return http::Response::text("session_id is required", 400);
    if (!is_anchor && !mode.empty())
      return http::Response::text("mode must be \"anchor\" or absent", 400);

    struct Limits {
      std::size_t usual, least, most;
    };
    // An anchor request without a readable budget gets 2000; one for 100 is raised to 800, and one
    // for 5000 is lowered to 4000.
    const Limits limits = is_anchor ? Limits{2000, 800, 4000} : Limits{8000, 2000, 9500};
    const RecapRequest wanted{
        .session = std::string(session),
        .budget = std::clamp(read_number<std::size_t>(query.budget).value_or(limits.usual),
                             limits.least, limits.most),
        .keeps_answers = services_.config.capture_assistant};
    const Reader reader = services_.reader_of(caller_of(request));
    return http::Response::text(services_.store.read([&](db::Connection& db) {
      return is_anchor ? compaction_anchor(db, wanted, reader) : hooks::recap(db, wanted, reader);
    }));
  });
}

http::Response Context::project(const http::Request& request) const {
  return answer_project(request, services_);
}

scope::Names Context::project_at(std::string_view place, const Caller& caller) const {
  ProjectAnswer found = hooks::project_at(place, caller, services_);
  // The id goes before the name where there is one.
  return {found.workspace, found.project_id.value_or(found.project), std::move(found.beginning)};
}

// The handlers hold `context` by reference.
http::Router routes(Context& context) {
  http::Router router;
  router.get("/handoff", [&](const http::Request& request) { return context.handoff(request); });
  router.get("/brief", [&](const http::Request& request) { return context.brief(request); });
  router.get("/recap", [&](const http::Request& request) { return context.recap(request); });
  router.get("/hook/project", [&](const http::Request& request) { return context.project(request); });
  return router;
}

}  // namespace orvane::hooks
