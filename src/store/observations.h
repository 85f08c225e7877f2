// What agents reported, a row for each event. Texts are cleaned and cut before they come here.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/sqlite.h"
#include "base/time.h"
#include "core/hook_event.h"
#include "core/page.h"
#include "core/scope.h"

namespace orvane::observations {

// The agent's own name for an event, and whose vocabulary it is from.
struct Provenance {
  std::string extension;
  std::string event;
};

struct NewObservation {
  Uuid session;
  Scope scope;
  HookEvent kind;
  std::string title{};
  std::string body{};
  std::optional<Provenance> provenance{};
  std::optional<std::string> file_path{};  // the one file of a tool call, from the checkout's root
  std::optional<TrustClass> trust{};       // by the kind, if nothing is said
  std::optional<Micros> created_at{};      // now, if nothing is said
};

Uuid insert(db::Connection& db, const NewObservation& observation, Micros now);

// How rows name the kind. Events of subagents have no kind of their own.
std::string_view stored_kind(HookEvent kind);

}  // namespace orvane::observations
