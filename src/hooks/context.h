// What hooks fetch for their agents: `GET /handoff` when a session starts, `GET /brief` for subagents
// and when the work moves to another project, `GET /recap` after a compaction.
//
// The answers are texts for the agent's context. A hook must not hold up its agent, so what goes wrong
// here is logged, and the text is empty. Only who may not read a project is told so, with a 403.
// `GET /hook/project` is beside them: see project_route.h.
#pragma once

#include <chrono>
#include <mutex>
#include <set>
#include <string>
#include <utility>

#include "base/bounded_map.h"
#include "base/http_router.h"
#include "hooks/session_start.h"
#include "store/projects/scope.h"

namespace orvane::hooks {

// Into which projects sessions were briefed. An agent that goes back and forth hears of each once.
class BriefedProjects {
 public:
  using Clock = std::chrono::steady_clock;
  using Session = std::pair<Uuid, std::string>;  // and whose it is

  // Whether the session should be briefed now.
  bool add(const Session& session, const Uuid& project, Clock::time_point now = Clock::now());

 private:
  struct Projects {
    std::set<Uuid> ids{};
    Clock::time_point last_asked{};
  };

  std::mutex lock_;
  BoundedMap<Session, Projects> sessions_{4096};
};

// Any number of threads may use it.
class Context {
 public:
  explicit Context(const ContextServices& services) : services_(services), starts_(services) {}

  const ContextServices& services() const { return services_; }

  http::Response handoff(const http::Request& request);
  http::Response brief(const http::Request& request);
  http::Response recap(const http::Request& request) const;
  http::Response project(const http::Request& request) const;
  // The same for tools, which go on with what they are told.
  scope::Names project_at(std::string_view place, const Caller& caller) const;

 private:
  // Whether the session works elsewhere than before, for the first time.
  bool has_moved(db::Connection& db, const ContextQuery& query, const Caller& caller,
                 const Scope& project);

  const ContextServices services_;
  SessionStart starts_;
  BriefedProjects briefed_;
};

// `context` must outlive the routes.
http::Router routes(Context& context);

}  // namespace orvane::hooks
