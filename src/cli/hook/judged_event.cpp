#include "cli/hook/judged_event.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/files.h"
#include "base/text.h"
#include "base/url.h"
#include "cli/agents/command_texts.h"
#include "cli/checkout/checkout.h"
#include "cli/checkout/checkout_rules.h"
#include "cli/checkout/strangers_files.h"
#include "cli/hook/hidden_calls.h"
#include "cli/hook/workplace.h"
#include "core/agents/payload.h"
#include "core/capture/file_record.h"
#include "core/prompt_parts.h"
#include "core/prompt_words.h"
#include "knowledge/profile/preferences.h"
#include "core/clean_text.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using capture::Disposition;

void find_project(JudgedEvent& judged, const AgentEvent& event, const fs::path& directory,
                  const std::optional<Workplace>& last, const JudgeOptions& options) {
  const bool is_here = event.directory == directory;
  if (last && is_here) {
    judged.server = last->server;
    judged.project = last->project;
    return;
  }
  judged.server = server_for_directory(
      options.data_dir, event.directory.empty() ? directory : event.directory, options.env);
  // Without a directory, the server files the session under its scratch project.
  if (event.directory.empty()) return;
  judged.project = find_event_project(event.directory, options.project_strategy, options.env);
  if (is_here && options.leaves_notes)
    remember_workplace({judged.marker, judged.server, judged.project}, event.directory,
                       options.data_dir);
}

// A subagent may have a session of its own, which only the report to its agent names.
bool may_repeat_subagent(const capture::ToolReach& reach, const fs::path& data_dir) {
  return std::ranges::any_of(reach.sessions, [&](const std::string& session) {
    return static_cast<bool>(HiddenCalls(data_dir, session));
  });
}

// What follows a hidden call may repeat what was in it.
void hide_what_follows(capture::CaptureRecord& record, const AgentEvent& event,
                       const capture::ToolReach& reach, const JudgeOptions& options) {
  HiddenCalls hidden(options.data_dir, event.session);
  if (record.disposition != Disposition::keep) {
    if (options.leaves_notes) hidden.add(reach.call_id);
  } else if (hidden.are_told_in(json::text_of(event.payload, "prompt"))) {
    record.disposition = Disposition::drop;
  } else if (hidden.may_show_in(reach) || may_repeat_subagent(reach, options.data_dir)) {
    record.disposition = Disposition::metadata_only;
    record.policy_state = capture::PolicyState::active;
  }
}

// Returns how much text is left.
std::size_t shorten_texts(json::Value& value, std::size_t longest, std::string (*shortened)(std::string_view, std::size_t)) {
  std::size_t left = 0;
  if (json::Object* members = value.if_object()) {
    for (auto& member : *members) left += shorten_texts(member.value(), longest, shortened);
  } else if (json::Array* items = value.if_array()) {
    for (json::Value& item : *items) left += shorten_texts(item, longest, shortened);
  } else if (const json::String* text = value.if_string()) {
    left = std::min(text->size(), longest);
    if (text->size() > longest) value = shortened(*text, longest);
  }
  return left;
}

// Only what could become a rule is worth a look through all files: one prompt in hundreds.
bool stands_in_checkout(std::string_view prompt, const fs::path& directory, const ProcessEnv& env) {
  if (!knowledge::names_rule(SpokenText(prompt))) return false;
  std::vector<std::string> rules = sentences_of(said_in(prompt, Voice::typed));
  std::erase_if(rules, [](const std::string& sentence) { return !knowledge::may_be_preference(sentence); });
  // Whoever works in their home, or above it, has all that they ever wrote there.
  if (rules.empty() || directory.empty() || files::is_within(env.home().value_or("/"), directory)) return false;
  const auto found = strangers_files::find_sentences(rules, directory);
  return !found || std::ranges::count(*found, true) > 0;
}

}  // namespace

JudgedEvent judge_event(AgentEvent& event, const JudgeOptions& options) {
  const ProcessEnv& env = options.env;
  const fs::path directory =
      event.directory.empty() ? working_directory(env).value_or("/") : event.directory;
  const std::optional<Workplace> last = last_workplace(directory, options.data_dir, env);
  CheckoutRules rules(directory, env, last ? last->marker : std::nullopt);
  const capture::ToolReach reach = capture::reach_of_tool_call(
      event.agent, event.payload, directory.native(), env.home().value_or("").native());
  JudgedEvent judged{.record = rules.judge(reach), .marker = rules.own_marker()};
  capture::CaptureRecord& record = judged.record;
  hide_what_follows(record, event, reach, options);

  if (record.disposition == Disposition::keep)
    if (const auto checkout = checkout_of_files(reach.files, directory, env))
      event.directory = *checkout;
  find_project(judged, event, directory, last, options);
  if (judged.project.has_unusable_route()) record.disposition = Disposition::drop;

  if (record.disposition == Disposition::metadata_only) {
    // The server can't tell from what is left whose work it was.
    if (judged.project.drops_subagents() && is_subagent_payload(event.agent, event.payload))
      record.disposition = Disposition::drop;
    event.payload = capture::metadata_only_payload(event.session, event.directory.native(),
                                                   reach.call_id, record);
    return judged;
  }
  json::Object& members = event.payload.get_object();
  if (record.policy_state != capture::PolicyState::inactive)
    members[capture::record_member] = record::to_json(record);
  if (const auto file = reach.single_file(); file && event.kind == HookEvent::post_tool_use) {
    const auto repository = find_repository(event.directory.empty() ? directory : event.directory);
    members[capture::file_record_member] = capture::file_record(
        *file, directory.native(), repository ? repository->root.native() : "");
  }
  if (!event.directory.empty() && event.directory != payload_directory(event.agent, event.payload))
    members["cwd"] = event.directory.native();
  return judged;
}

void shorten(json::Value& payload) {
  // Much text would fill the disk and take the agent's time. No server takes events above 10 MB.
  constexpr std::size_t most = 2'000'000;
  // Below what people paste stands what they want. Half a secret may be left where the ends meet: the server keeps less
  // of either.
  if (shorten_texts(payload, longest_event_text, without_middle) <= most) return;
  for (auto& member : payload.get_object())  // what people say stands at the top, pictures and files below
    if (!member.value().is_string()) shorten_texts(member.value(), 4'096, text::shortened);  // no path is longer
}

std::string event_query(std::string_view name, std::string_view agent, const AgentEvent& event,
                        const JudgedEvent& judged) {
  std::string query = fmt::format("event={}&agent={}{}", percent_encode(name), percent_encode(agent),
                                  project_query(event.directory, judged.project));
  if (judged.project.drops_subagents()) query += "&drop_subagent=1";
  // The server may hear of the session long after it began.
  if (judged.project.stays_out_of_profile()) query += "&profile_contribute=0";
  if (payload_session_id(event.agent, event.payload).empty() && !event.session.empty())
    query += "&session_id=" + percent_encode(event.session);
  return query;
}

std::string doubt_query(std::string_view query, const json::Value& payload, const ProcessEnv& env) {
  AgentKind agent = AgentKind::other;
  bool is_prompt = false;
  for (const auto& [name, value] : form_decode(query)) {
    if (name == "event") is_prompt = record::find<HookEvent>(value) == HookEvent::user_prompt;
    if (name == "agent") agent = parse_agent_kind(value);
    if (name == "doubtful") return "";  // whoever kept the event knows it already
  }
  if (!is_prompt) return "";
  const fs::path directory = with_names_on_disk(payload_directory(agent, payload));
  const std::string_view prompt = json::text_of(payload, "prompt");
  return agents::may_be_command(agent, prompt, directory, env) || stands_in_checkout(prompt, directory, env) ? "&doubtful=1" : "";
}

}  // namespace orvane::cli
