#include "mcp/handoff_tools.h"

#include "base/text.h"
#include "mcp/page_tools.h"
#include "store/sessions/sessions.h"

namespace orvane::mcp {

OwnerVisibility handoffs_of(bool any_owner, const ToolContext& context) {
  OwnerVisibility visibility = context.reader().sessions;
  if (any_owner) {
    context.require_operator();
    visibility.sees_all = true;
  }
  return visibility;
}

CallingAgent calling_agent(db::Connection& db, const Scope& project, const ToolContext& context) {
  if (const auto own = context.own_session(db)) {
    auto session = sessions::find(db, *own);
    if (session && is_visible(session->owner, context.reader().sessions)) {
      const bool is_guest = session->scope != project;
      return {session->agent, session->id, is_guest,
              is_guest ? std::nullopt : std::move(session->directory)};
    }
  }
  const auto& agent = context.caller.actor.agent;
  return {agent ? parse_agent_kind(*agent) : AgentKind::other};
}

Uuid handoff_id(std::string_view text) {
  const std::string_view id = text::trim(text);
  if (const auto parsed = Uuid::parse(id)) return *parsed;
  throw Error(Error::invalid_params, "invalid handoff_id: invalid uuid: " + std::string(id));
}

std::optional<AgentKind> agent_named(const std::optional<std::string>& name, const char* refusal) {
  const std::string_view said = text::trim(name ? *name : std::string_view());
  if (said.empty()) return std::nullopt;
  const AgentKind kind = parse_agent_kind(std::string(said));
  if (kind == AgentKind::other && said != record::name(kind)) throw Error(Error::invalid_params, refusal);
  return kind;
}

Uuid message_id(std::string_view text) {
  if (const auto parsed = Uuid::parse(text::trim(text))) return *parsed;
  throw Error(Error::invalid_params, "message_id must be a full UUID");
}

json::Value json_of(db::Connection& db, const handoffs::Handoff& handoff, const OwnerVisibility& viewer) {
  const auto accepted_at =
      handoff.accepted_at ? std::optional(rfc3339(*handoff.accepted_at)) : std::nullopt;
  json::Object told = {{"id", handoff.id.text()},
                       {"workspace_id", handoff.scope.workspace.text()},
                       {"project_id", handoff.scope.project.text()},
                       {"from_session_id", id_or_null(handoff.from_session)},
                       {"from_agent", record::name(handoff.from_agent)},
                       {"to_agent", record::to_json(handoff.to_agent)},
                       {"cwd", record::to_json(handoff.directory)},
                       {"owner_user", handoff.owner == "" ? json::Value() : record::to_json(handoff.owner)},
                       {"summary", handoff.summary},
                       {"open_questions", record::to_json(handoff.open_questions)},
                       {"next_steps", record::to_json(handoff.next_steps)},
                       {"files_touched", record::to_json(handoff.files_touched)},
                       {"state", record::name(handoff.state)},
                       {"created_at", rfc3339(handoff.created_at)},
                       {"accepted_by", record::to_json(handoff.accepted_by)},
                       {"accepted_at", record::to_json(accepted_at)},
                       {"accepted_by_session", id_or_null(handoff.accepted_by_session)},
                       {"accepted_by_user", record::to_json(handoff.accepted_by_owner)}};
  if (const auto sequel = sessions::sequel_of(db, handoff.id, viewer))
    told["session_went_on"] = record::to_json(*sequel);
  return told;
}

void tell_unfinished_work(json::Object& answer, db::Connection& db, const sessions::Outlook& outlook,
                          const handoffs::Handoff* newest) {
  const auto latest = sessions::unfinished_work(db, outlook, now_micros());
  if (!latest || (newest && newest->created_at >= latest->last_at)) return;
  answer["newer_unended_session"] = record::to_json(sessions::ActivityEntry::of(*latest));
  answer["hint"] =
      "The newest work in this project is in a session that never ended (cut off, or still running) and is "
      "newer than every open handoff. To continue where it stopped, read it with "
      "memory_read_session_observations (that session_id, order \"desc\").";
}

AdmissionContext admit(AdmissionOp op, const ResolvedScope& scope, const ToolContext& context) {
  AdmissionContext admitted{.workspace = scope.workspace,
                            .project = scope.project,
                            .actor = context.caller.actor,
                            .op = op,
                            .skipped_webhooks = context.caller.skipped_webhooks};
  try {
    context.admission.admit(admitted);
  } catch (const AdmissionError& refusal) {
    throw Error(Error::invalid_request, refusal.what());
  }
  return admitted;
}

}  // namespace orvane::mcp
