/*
 * Stores an observation as two rows: the observation itself, with defaults for what the caller
 * left out, and its entry in the CJK index. Both share a rowid, which is what links a match in
 * that index to its observation.
 */
#include "store/observations.h"

#include "store/fts_query.h"

namespace orvane::observations {
namespace {

// Applies only where the caller names no trust. Anything that is neither a prompt nor a tool's
// result counts as the model's own words, a session's start included.
TrustClass usual_trust(HookEvent kind) {
  switch (kind) {
    case HookEvent::user_prompt: return TrustClass::operator_authored;
    case HookEvent::post_tool_use: return TrustClass::tool_result;
    default: return TrustClass::model_generated;
  }
}

}  // namespace

// Code that selects rows by kind has to compare with this name, not with the event's own: a
// subagent's start and stop are both stored as `other`.
std::string_view stored_kind(HookEvent kind) {
  const bool is_of_subagent = kind == HookEvent::subagent_start || kind == HookEvent::subagent_stop;
  return record::name(is_of_subagent ? HookEvent::other : kind);
}

Uuid insert(db::Connection& db, const NewObservation& observation, Micros now) {
  const Uuid id = Uuid::generate();
  const auto& provenance = observation.provenance;
  db.run(
      "INSERT INTO observations (id, session_id, workspace_id, project_id, kind, extension,"
      " source_event, title, body, created_at, file_path, trust_class)"
      " VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12)",
      id, observation.session, observation.scope.workspace, observation.scope.project,
      stored_kind(observation.kind),
      provenance ? std::optional(provenance->extension) : std::nullopt,
      provenance ? std::optional(provenance->event) : std::nullopt, observation.title,
      observation.body, observation.created_at.value_or(now), observation.file_path,
      record::name(observation.trust.value_or(usual_trust(observation.kind))));
  // A row for every observation: one without would be looked at again at each start.
  db.run("INSERT INTO observations_cjk_fts (rowid, title, body) VALUES (?1, ?2, ?3)",
         db.last_row_id(), fts::cjk_index_text(observation.title),
         fts::cjk_index_text(observation.body));
  return id;
}

}  // namespace orvane::observations
