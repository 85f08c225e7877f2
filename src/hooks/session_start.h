// The one text that an agent gets when its session starts: what it should know before anybody tells it
// anything, and where the work before it stopped.
#pragma once

#include <optional>
#include <stop_token>
#include <string>

#include "auth/auth_state.h"
#include "base/workers.h"
#include "core/active_projects.h"
#include "core/settings.h"
#include "hooks/deliveries.h"
#include "hooks/query.h"
#include "store/people/reader.h"
#include "store/projects/projects.h"
#include "store/sessions/managed_runs.h"
#include "store/sessions/handoffs.h"
#include "store/store.h"
#include "wiki/admission.h"

namespace orvane::hooks {

// Claude Code shows no more than this of what a hook says, in characters.
constexpr std::size_t most_for_claude_code = 9800;

struct ContextServices {
  Store& store;
  const Config& config;
  AuthState& auth;
  ActiveProjects& active_projects;
  AdmissionChain& admission;
  Deliveries& deliveries;
  std::optional<std::string> home{};  // see work::Ground

  Reader reader_of(const Caller& caller) const;
  work::Ground ground() const { return {store.new_projects(), home}; }
};

// A marker file can name any project, also one of which its repository should know nothing: somebody may just
// have cloned that. So the first session from a checkout is told nothing but the name, and uses nothing up.
bool is_first_visit(db::Connection& db, const Scope& project, const ContextQuery& query,
                    const Reader& reader);

// The one that starts, and what it asks for.
struct StartingSession;

// Any number of threads may use it.
class SessionStart {
 public:
  explicit SessionStart(const ContextServices& services) : services_(services) {}

  // Empty when there is nothing to tell. A handoff that is in the text is the agent's from then on, unless
  // `gone` says that nobody waits for it any more, or the hook takes it back. Throws AliasError and
  // ScopeError.
  std::string text(const ContextQuery& query, const Caller& caller, const std::stop_token& gone);

 private:
  struct Findings;

  // The agent works in the run's workstream from now on, or in one of its checkout, where that wants it.
  std::optional<managed_runs::Run> join_run(const ContextQuery& query, const Caller& caller) const;
  managed_runs::Run attach(db::Connection& db, const ContextQuery& query, const work::Worker& worker) const;
  // What others did there, beside a text of so many bytes.
  std::string told_of_run(const StartingSession& session, std::size_t beside, const std::stop_token& gone) const;
  Findings look_around(db::Connection& db, const StartingSession& session) const;
  std::string digest_of_profile(db::Connection& db, const StartingSession& session,
                                const projects::Project& project) const;
  // The handoff that was found or, where the agent takes none by itself, that it waits.
  std::string hand_over(Findings& found, const StartingSession& session, const std::stop_token& gone);
  bool is_admitted(const AdmissionContext& claim);
  std::optional<handoffs::Handoff> claim(const handoffs::Handoff& handoff,
                                         const StartingSession& session,
                                         const projects::Project& project,
                                         const std::stop_token& gone);
  void give_back(const handoffs::Handoff& claimed);
  // What fits of it all into what the agent reads.
  std::string fitting(Findings found, std::string handoff, const StartingSession& session) const;
  std::string brief_within(std::size_t room, const StartingSession& session,
                           const Scope& project) const;

  const ContextServices services_;
  Workers admissions_{"orvane-claims", 16};  // some take longer than a session can wait
};

}  // namespace orvane::hooks
