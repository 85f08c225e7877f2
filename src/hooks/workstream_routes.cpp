/*
 * Serves the HTTP routes about managed runs and workstreams. A handler reads the body or the
 * query, works out the caller, and calls one method of Routes, whose result is written as JSON or
 * answered with 204 where there is none. The methods follow one pattern: check the input, build an
 * Asker, then enter the store, look up the run or project and check access in there. They refuse
 * by throwing, and answer() turns the exceptions into responses, so whatever may throw has to run
 * inside it.
 */
#include "hooks/workstream_routes.h"

#include <algorithm>
#include <fmt/format.h>
#include <memory>

#include "base/http_input.h"
#include "base/text.h"
#include "core/clean_text.h"
#include "core/project_names.h"
#include "hooks/continuation.h"
#include "hooks/run_events.h"
#include "store/projects/lookup.h"
#include "store/projects/scope_status.h"
#include "store/projects/workspaces.h"
#include "store/sessions/attached_runs.h"

namespace orvane::hooks {
namespace {

constexpr std::size_t longest_name = 256;

// --- Refusals ------------------------------------------------------------------------------------

struct Refusal : std::runtime_error {
  // Carries the status along with the text, for refusals that none of the store's errors
  // expresses.
  Refusal(int code, const std::string& text) : std::runtime_error(text), status(code) {}
  int status;
};

// Conflicts with what is already there become 409. Kinds without a case of their own are answered
// with 500, so a new kind that the caller can put right needs a case here.
int status_of(const StoreError& error) {
  switch (error.kind()) {
    case StoreError::Kind::not_found: return 404;
    case StoreError::Kind::duplicate:
    case StoreError::Kind::workstream_busy:
    case StoreError::Kind::workstream_name_taken: return 409;
    case StoreError::Kind::forbidden: return 403;
    case StoreError::Kind::invalid_state:
    case StoreError::Kind::invalid_project_name:
    case StoreError::Kind::invalid_workspace_name: return 400;
    default: return 500;
  }
}

http::Response refuse(int status, std::string_view text) { return http::Response::json({{"error", text}}, status); }

template <class Answer>
http::Response answer(const Answer& answer_request) {
  // Handlers are tried from top to bottom, so the general StoreError stands last and cannot take
  // an error that has a handler of its own. Exceptions of other types pass through to whoever
  // called the route.
  try {
    return answer_request();
  } catch (const Refusal& refusal) {
    return refuse(refusal.status, refusal.what());
  } catch (const record::Error& error) {
    return http::refuse_query(error);
  } catch (const UnfitEvent& error) {
    return refuse(400, error.what());
  } catch (const UnknownSessionIdentity& error) {
    return refuse(400, error.what());
  } catch (const AliasError& error) {
    return refuse(403, error.what());
  } catch (const ScopeError& error) {
    return refuse(status_of(error.kind()), error.what());
  } catch (const projects::AmbiguousName& error) {
    // The code lets a client tell this 400 from the others and offer a choice.
    return http::Response::json({{"error", error.what()}, {"code", "ambiguous_project"}}, 400);
  } catch (const StoreError& error) {
    return refuse(status_of(error), error.what());
  }
}

template <class Input>
http::Response answer_body(const http::Request& request, const auto& answer_input) {
  Input input;
  // An unreadable body is answered here, and the route is never called. The input is not const, so
  // that a route may move out of it.
  if (auto refusal = http::read_body(request, Input::table(), &input, record::Source::json)) return std::move(*refusal);
  return answer([&] { return answer_input(input); });
}

Uuid id_in(const http::Request& request, std::string_view what) {
  const auto id = Uuid::parse(request.parameter("id"));
  // For example "invalid run id". It throws, so it must be called inside answer().
  if (!id) throw Refusal{400, fmt::format("invalid {} id", what)};
  return *id;
}

work::Place place_of(const CheckoutRequest& request) {
  work::Place place = place_in(request.place);
  // Set after the query was read, so the request's own project_id decides, also when it is empty.
  place.id = request.project_id;
  place.can_ask = true;
  return place;
}

// --- Routes --------------------------------------------------------------------------------------

struct EventsQuery {
  // Used by two routes: the events of one workstream read all three fields, the list across
  // projects takes just the limit.
  std::string q;
  std::uint64_t limit = 20;
  std::optional<std::int64_t> before_sequence;

  static const record::Table& table() {
    static const auto table = record::Table::of<EventsQuery>("WorkstreamEventsQuery", {
        record::defaulted<&EventsQuery::q>("q"),
        record::defaulted<&EventsQuery::limit>("limit"),
        record::optional<&EventsQuery::before_sequence>("before_sequence"),
    });
    return table;
  }
};

// Who asks, looked up before the store is: that takes its turn there too.
struct Asker {
  // Holds who may see what; the owner beside it is used to find runs and workstreams.
  Reader reader;
  std::optional<std::string> owner;  // of what they do

  work::Worker worker() const { return {reader.viewer, owner}; }
  // Joins the project that was found in the store with the fingerprints that the request brought.
  workstreams::Checkout checkout(const CheckoutRequest& request, const Scope& project) const {
    return {project, request.repo_fingerprint, request.worktree_fingerprint, owner};
  }
  // Returns quietly when access is granted and throws otherwise, so callers need no result to
  // test.
  void check(db::Connection& db, const Scope& project, Access access) const {
    if (auto denial = access::denial(db, reader.viewer, project.project, access)) {
      denial->project = "this project";  // its name is for those who may see it
      throw ScopeError(ScopeError::Kind::forbidden, denial->advice());
    }
  }
  managed_runs::Run own_run(db::Connection& db, const Uuid& id, Access access) const {
    // The owner is part of the lookup, so a run that does not match it is answered with 404, like
    // one that does not exist. Access to the project is checked after that, and on every call, as
    // it may have changed since the run began.
    const auto run = managed_runs::find(db, id, {.owner = owner});
    if (!run) throw Refusal{404, "managed run not found"};
    check(db, run->project, access);
    return *run;
  }
};

class Routes {
 public:
  // The services are copied, but the sanitizer is kept by reference and has to outlive the router.
  Routes(const ContextServices& services, const Sanitizer& sanitizer) : services_(services), sanitizer_(sanitizer) {}

  managed_runs::Started start(const StartRun& request, const Caller& caller, const std::stop_token& gone) const {
    // These checks need no store and come first, so a malformed request never takes a turn at
    // writing.
    if (text::is_blank(request.cwd) || text::is_blank(request.lease_owner) || text::is_blank(request.repo_fingerprint) ||
        text::is_blank(request.worktree_fingerprint))
      throw Refusal{400, "managed run fields cannot be empty"};
    if (request.workstream && request.new_workstream)
      throw Refusal{400, "workstream and new_workstream are mutually exclusive"};
    // Trimmed first, so that blanks in front do not hide the reserved prefix.
    if (text::trim(request.lease_owner).starts_with(managed_runs::attached_owner))
      throw Refusal{400, "lease_owner prefix hook-attach: is reserved for hook-attached sessions"};
    const work::Place place = place_of(request);
    // True if a person picked the project, by its id or by a name that does not come from a
    // marker. This is passed on as keeps_project.
    const bool is_chosen = place.id || (!place.project.empty() && !place.is_marked);
    const Asker who = asker(caller);
    return services_.store.write("start_managed_run", [&](db::Connection& db) {
      const Scope project = work::carry_out(db, place, who.worker(), services_.ground());
      // Checked before the checkout is moved or a run is started for it.
      who.check(db, project, Access::write);
      // Comes before the start, so that the run is looked up with the checkout already at its
      // present fingerprint.
      if (request.former_worktree_fingerprint)
        workstreams::move_here(db, who.checkout(request, project), *request.former_worktree_fingerprint);
      auto started = managed_runs::start(db,
                                         {.checkout = who.checkout(request, project),
                                          .directory = request.cwd,
                                          .agent = request.agent,
                                          .available = request.available_agents,
                                          .lease_owner = request.lease_owner,
                                          .workstream = request.workstream,
                                          .new_workstream = request.new_workstream,
                                          .takes_over = request.force_unlock,
                                          .begins_afresh = request.fresh,
                                          .keeps_project = is_chosen},
                                         now_micros());
      // The resolved project is told only to a caller who chose it by id.
      if (place.id) started.resolved_project = shown(projects::require(db, project));
      // The agent has started without us: nobody would end this run, and the next one had to wait for it.
      if (gone.stop_requested()) throw Refusal{408, "the launcher has gone"};
      return started;
    });
  }

  RunStatus status(const Uuid& id, const Caller& caller) const {
    const Asker who = asker(caller);
    const auto run = services_.store.read([&](db::Connection& db) { return who.own_run(db, id, Access::read); });
    // Filled by position, so the order must match the members of RunStatus: three of the fields
    // are texts or flags that the compiler would let change places.
    return {run.id, run.workstream, run.agent, run.session, run.is_linked, run.is_told, run.state};
  }

  void renew(const Uuid& id, const Caller& caller) const {
    const Asker who = asker(caller);
    services_.store.write("renew_managed_run", [&](db::Connection& db) {
      // The run is looked up in the same write that renews it, so nothing can come between the
      // check and the renewal. A lease that has run out is refused with 409 rather than revived
      // here.
      if (!managed_runs::renew(db, who.own_run(db, id, Access::write).id, now_micros()))
        throw Refusal{409, "managed run lease is not active"};
    });
  }

  void cancel(const Uuid& id, const Caller& caller) const {
    const Asker who = asker(caller);
    services_.store.write("cancel_managed_run", [&](db::Connection& db) {
      // There is no result to test here, in contrast to renew.
      managed_runs::cancel(db, who.own_run(db, id, Access::write).id, now_micros());
    });
  }

  // Nothing is used up until the launcher says that the agent has it.
  RunContext context(const Uuid& id, const Caller& caller) const {
    const Asker who = asker(caller);
    return services_.store.read([&](db::Connection& db) -> RunContext {
      const managed_runs::Run run = who.own_run(db, id, Access::read);
      // Says "active" in its text, to tell it from the 404 of own_run: this run exists but is
      // over.
      if (!run.is_active()) throw Refusal{404, "active managed run not found"};
      const auto told = continuation(run, managed_runs::news_for(db, run, run.session), most_of_run);
      // Nothing to tell is a normal answer without a context, not an error.
      return {told ? std::optional(told->text) : std::nullopt};
    });
  }
  // The second half of context: the launcher calls it once the agent has the text, and only then
  // is the news marked as told.
  void accept_context(const Uuid& id, const Caller& caller) const {
    const Asker who = asker(caller);
    services_.store.write("accept_managed_run_context", [&](db::Connection& db) {
      const managed_runs::Run run = who.own_run(db, id, Access::write);
      // Renewed first, because a run without an active lease must not use up news that a later run
      // should get.
      if (!managed_runs::renew(db, run.id, now_micros())) throw Refusal{409, "managed run lease is not active"};
      // The session is named only if it is linked; otherwise none is passed.
      managed_runs::tell(db, run, run.is_linked ? run.session : std::nullopt, run.through);
    });
  }

  // Hooks go on without it.
  attached_runs::Attachment poll(const ContextQuery& query, const Caller& caller) const {
    // There is no run id in this request. The session is identified by agent, session id and owner
    // together, so the same id from another owner is another session.
    const attached_runs::Session session{parse_agent_kind(query.agent), query.session_id, asker(caller).owner};
    return services_.store.write("poll_attached_session", [&](db::Connection& db) {
      return attached_runs::poll(db, session, longest_silence(query.ws_idle), now_micros());
    });
  }

  managed_runs::Kept finish(const Uuid& id, FinishRun& finish, const Caller& caller) const {
    // Exactly 4096 events are accepted; one more is answered with 413 before anything is looked
    // up.
    if (finish.events.size() > FinishRun::most_events)
      throw Refusal{413, fmt::format("at most {} events are accepted per finish", FinishRun::most_events)};
    const Asker who = asker(caller);
    // Only reads, but asks for write access already, so that a caller without it is refused before
    // the events are worked through.
    const auto run = services_.store.read([&](db::Connection& db) { return who.own_run(db, id, Access::write); });
    // Done between the two visits to the store, so that converting up to thousands of events does
    // not hold up other writers. The request is moved from and must not be used below.
    const managed_runs::Yield yield = yield_of(std::move(finish), run, sanitizer_);
    return services_.store.write("finish_managed_run", [&](db::Connection& db) {
      // The run is looked up again, since it or the caller's access may have changed after the
      // read above.
      return managed_runs::keep(db, who.own_run(db, id, Access::write), yield, now_micros());
    });
  }

  ProjectCandidates candidates(const NamedProject& named, const Caller& caller) const {
    const std::string_view workspace = text::trim(named.workspace), project = text::trim(named.project);
    // Emptiness is judged after trimming but length before it, in bytes: 256 pass, and 257 are
    // refused even if some are blanks.
    if (workspace.empty() || project.empty() || std::max(named.workspace.size(), named.project.size()) > longest_name)
      throw Refusal{400, "workspace and project must be non-empty bounded names"};
    const Asker who = asker(caller);
    return services_.store.read([&](db::Connection& db) {
      const auto id = workspaces::find(db, workspace);
      if (!id) throw ScopeError(ScopeError::Kind::workspace_not_found, workspace);
      // Asks for one more than may be answered: if 101 come back, there are more than 100, and the
      // extra one is dropped.
      auto found = projects::called(db, *id, project, ProjectCandidates::most + 1);
      ProjectCandidates answer{.candidates = {}, .truncated = found.size() > ProjectCandidates::most};
      if (answer.truncated) found.pop_back();
      // Filtering comes after the cut, so a truncated answer can hold fewer than 100 candidates,
      // or none.
      for (const projects::Project& each : found)
        if (!project_names::is_reserved(each.name) &&
            !access::denial(db, who.reader.viewer, each.scope.project, Access::write))
          answer.candidates.push_back(shown(each));
      return answer;
    });
  }

  std::vector<workstreams::Summary> list(const ListWorkstreams& request, const Caller& caller) const {
    const work::Place place = place_of(request);
    const Asker who = asker(caller);
    return services_.store.read([&](db::Connection& db) -> std::vector<workstreams::Summary> {
      const auto project = work::find(db, place, who.worker(), services_.ground());
      // A checkout that leads to no project yet has an empty list. Looking must not fail where
      // nothing has been started.
      if (!project) return {};
      return workstreams::recent(db, who.checkout(request, project->scope), request.limit, request.offset);
    });
  }

  std::vector<workstreams::Placed> list_everywhere(const EventsQuery& query, const Caller& caller) const {
    const Asker who = asker(caller);
    return services_.store.read([&](db::Connection& db) {
      auto found = workstreams::everywhere(db, {.owner = who.owner}, query.limit);
      // The limit applies before this filter, so fewer entries than asked for do not mean that
      // there are no more.
      std::erase_if(found, [&](const workstreams::Placed& each) {
        return access::denial(db, who.reader.viewer, each.project_id, Access::read).has_value();
      });
      return found;
    });
  }

  workstreams::Renamed rename(const RenameWorkstream& request, const Caller& caller) const {
    // Together these two lines let exactly one of the fields through: both are refused, and so is
    // neither.
    if (request.from && request.workstream_id) throw Refusal{400, "from and workstream_id are mutually exclusive"};
    if (!request.from && !request.workstream_id) throw Refusal{400, "one of from or workstream_id is required"};
    const work::Place place = place_of(request);
    const Asker who = asker(caller);
    return services_.store.write("rename_workstream", [&](db::Connection& db) {
      const auto project = work::find(db, place, who.worker(), services_.ground());
      // Renaming needs something that exists, so this is a 404, where list answers with nothing.
      if (!project) throw Refusal{404, "this checkout has no workstreams yet"};
      who.check(db, project->scope, Access::write);
      // Copied into a string at once, because trim returns a view of the temporary that value_or
      // makes. The name is only a placeholder if an id was given, which replaces it in the next
      // line.
      std::variant<Uuid, std::string> which = std::string(text::trim(request.from.value_or("")));
      if (request.workstream_id) which = *request.workstream_id;
      return workstreams::rename(db, who.checkout(request, project->scope), which, request.to);
    });
  }

  std::vector<workstreams::Event> events(const Uuid& workstream, const EventsQuery& query, const Caller& caller) const {
    const bool is_search = !text::is_blank(query.q);
    // A search has no place in the sequence to go on from, so paging backwards works only without
    // a text. A blank text counts as none.
    if (is_search && query.before_sequence)
      throw Refusal{400, "before_sequence cannot be combined with a text query"};
    const Asker who = asker(caller);
    return services_.store.read([&](db::Connection& db) -> std::vector<workstreams::Event> {
      // Finds the project through the sessions that the reader may see; if there is none, the
      // answer is an empty list rather than a 404. The check of access below needs this project,
      // as the request names only the workstream.
      const auto project = workstreams::project_of(db, workstream, who.reader.sessions);
      if (!project) return {};
      who.check(db, *project, Access::read);
      return is_search ? workstreams::search(db, workstream, query.q, query.limit,
                                             stopwords(services_.config.search.fts.stopwords))
                       : workstreams::latest(db, workstream, query.before_sequence, query.limit);
    });
  }

 private:
  // Filled by position as well: the workspace's id, the project's id, then their names in the same
  // order.
  static managed_runs::Project shown(const projects::Project& project) {
    return {project.scope.workspace, project.scope.project, project.workspace_name, project.name};
  }

  Asker asker(const Caller& caller) const {
    return {services_.reader_of(caller),
            services_.auth.distinguishes_operators() ? caller.actor.identity_key() : std::nullopt};
  }

  const ContextServices services_;
  const Sanitizer& sanitizer_;
};

http::Response as_json(const auto& answer) { return http::Response::json(record::to_json(answer)); }
// For routes whose success has nothing to say.
http::Response done() { return {.status = 204}; }

}  // namespace

http::Router workstream_routes(const ContextServices& services, const Sanitizer& sanitizer) {
  // Every handler holds a share of this one object, so it lives as long as the last handler does,
  // also after this function has returned. It is const, so requests that run side by side cannot
  // change it.
  const auto routes = std::make_shared<const Routes>(services, sanitizer);
  http::Router router;
  router.post("/workstream/runs", [routes](const http::Request& request) {
    return answer_body<StartRun>(request, [&](const StartRun& input) {
      // The token request.gone goes along, so that start can notice a launcher that hung up in the
      // meantime.
      return as_json(routes->start(input, caller_of(request), request.gone));
    });
  });
  router.get("/workstream/runs/{id}", [routes](const http::Request& request) {
    return answer([&] { return as_json(routes->status(id_in(request, "run"), caller_of(request))); });
  });
  router.post("/workstream/runs/{id}/heartbeat", [routes](const http::Request& request) {
    // The comma runs renew first, which returns nothing, and then yields the empty response. If
    // renew throws, done() is never reached.
    return answer([&] { return routes->renew(id_in(request, "run"), caller_of(request)), done(); });
  });
  router.post("/workstream/runs/{id}/cancel", [routes](const http::Request& request) {
    return answer([&] { return routes->cancel(id_in(request, "run"), caller_of(request)), done(); });
  });
  router.post("/workstream/runs/{id}/context", [routes](const http::Request& request) {
    return answer([&] { return as_json(routes->context(id_in(request, "run"), caller_of(request))); });
  });
  router.post("/workstream/runs/{id}/context/accept", [routes](const http::Request& request) {
    return answer([&] { return routes->accept_context(id_in(request, "run"), caller_of(request)), done(); });
  });
  router.post("/workstream/runs/{id}/finish", [routes](const http::Request& request) {
    // Takes the input without const, because finish moves the events out of it.
    return answer_body<FinishRun>(request, [&](FinishRun& input) {
      return as_json(routes->finish(id_in(request, "run"), input, caller_of(request)));
    });
  });
  router.post("/hook/attach/poll", [routes](const http::Request& request) {
    // The query is read inside answer(), so that a malformed one becomes a refusal instead of an
    // error that escapes.
    return answer([&] { return as_json(routes->poll(record::from_query<ContextQuery>(request.query), caller_of(request))); });
  });
  router.post("/workstream/project-candidates", [routes](const http::Request& request) {
    return answer_body<NamedProject>(request, [&](const NamedProject& input) {
      return as_json(routes->candidates(input, caller_of(request)));
    });
  });
  router.post("/workstream/recent", [routes](const http::Request& request) {
    return answer_body<ListWorkstreams>(request, [&](const ListWorkstreams& input) {
      return as_json(routes->list(input, caller_of(request)));
    });
  });
  // Shares its path with the POST above but answers another question: that one lists a single
  // checkout's workstreams, this one those of all projects that the caller may read.
  router.get("/workstream/recent", [routes](const http::Request& request) {
    return answer([&] {
      return as_json(routes->list_everywhere(record::from_query<EventsQuery>(request.query), caller_of(request)));
    });
  });
  router.post("/workstream/rename", [routes](const http::Request& request) {
    return answer_body<RenameWorkstream>(request, [&](const RenameWorkstream& input) {
      return as_json(routes->rename(input, caller_of(request)));
    });
  });
  router.get("/workstream/{id}/events", [routes](const http::Request& request) {
    return answer([&] {
      const auto query = record::from_query<EventsQuery>(request.query);
      // Here the id in the path is that of a workstream, while the routes under /workstream/runs
      // take the id of a run.
      return as_json(routes->events(id_in(request, "workstream"), query, caller_of(request)));
    });
  });
  return router;
}

}  // namespace orvane::hooks
