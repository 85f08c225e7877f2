// What a tool knows of a call beside its arguments:
//
//   context.store.read([&](db::Connection& db) {
//     const ResolvedScope scope = scope_to_read(db, args, context);
//     ...
#pragma once

#include <optional>
#include <stop_token>
#include <string>

#include "auth/auth_state.h"
#include "core/active_projects.h"
#include "core/caller.h"
#include "core/sanitize.h"
#include "core/settings.h"
#include "knowledge/recall_notes.h"
#include "mcp/error.h"
#include "store/people/reader.h"
#include "store/projects/scope.h"
#include "store/store.h"
#include "wiki/admission.h"
#include "wiki/wiki.h"

namespace orvane::knowledge {
class Consolidator;
class Improver;
}  // namespace orvane::knowledge
namespace orvane {
class Meaning;
}
namespace orvane::llm {
class Chains;
class Reranking;
}  // namespace orvane::llm

namespace orvane::mcp {

// The same for all calls.
struct Services {
  Store& store;
  Wiki& wiki;
  const Config& config;
  AuthState& auth;
  ActiveProjects& active_projects;
  const Sanitizer& sanitizer;
  AdmissionChain& admission;
  // Which project a checkout belongs to. `place` is what an agent's bridge says of it, see
  // fallback_scope.h.
  std::function<scope::Names(std::string_view place, const Caller& caller)> project_at{};
  knowledge::Consolidator* consolidator = nullptr;  // where a language model is configured
  Meaning* meaning = nullptr;                         // of a server that finds pages by it
  knowledge::Improver* improver = nullptr;          // where a language model is configured
  llm::Chains* models = nullptr;
  llm::Reranking* reranking = nullptr;  // where one is configured
};

struct ToolContext : Services {
  Caller caller;
  CallerKey key;         // with the agent's session as far as anybody tells it
  Viewer viewer;         // whose rights count
  ActiveProject active;  // what the caller calls the current project
  std::stop_token stop;  // fires when nobody waits for the answer any more
  knowledge::RecallNotes& notes;
  // Of the project that the arguments name, if the bridge has filled them in.
  std::optional<scope::Beginning> beginning{};

  // What of other people the caller may see.
  Reader reader() const;
  // For what only who runs the server may do.
  void require_operator() const;
  // The agent's, or that of its transport if nobody tells more.
  std::optional<Uuid> own_session(db::Connection& db) const;
};

// The project that a call reads: the one that its arguments name, or the caller's current one.
template <class Args>
ResolvedScope scope_to_read(db::Connection& db, const Args& args, const ToolContext& context) {
  return scope::for_reading(db, {args.workspace, args.project, context.beginning}, context.viewer,
                            context.active);
}

// How answers name the project that they are about.
json::Object json_of(const ResolvedScope& scope);

// The project is not there, or not for this caller. `what` says what could not be done.
Error refusal_of(const ScopeError& error, std::string_view what = {});
// Whoever names a project that is not there hears which ones are.
Error refusal_of(const ScopeError& error, const ToolContext& context);

// For tools whose answer misleads when it is about some other project: tells the operator that a
// call which named none was given one by a guess.
void warn_if_guessed(const ResolvedScope& scope, const ToolContext& context);

}  // namespace orvane::mcp
