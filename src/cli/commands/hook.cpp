#include "cli/commands/hook.h"

#include <algorithm>
#include <cstdio>
#include <fmt/format.h>

#include "base/child_process.h"
#include "base/digest.h"
#include "base/end_signals.h"
#include "base/error.h"
#include "base/files.h"
#include "base/terminal.h"
#include "base/text.h"
#include "base/time.h"
#include "base/url.h"
#include "base/uuid.h"
#include "cli/agents/hook_command.h"
#include "cli/agents/hook_reply.h"
#include "cli/checkout/checkout.h"
#include "cli/hook/agent_event.h"
#include "cli/hook/antigravity.h"
#include "cli/hook/capture_report.h"
#include "cli/hook/cline.h"
#include "cli/hook/config.h"
#include "cli/hook/cut_off_session.h"
#include "cli/hook/delivery.h"
#include "cli/hook/dispatch.h"
#include "cli/hook/drain.h"
#include "cli/hook/droid.h"
#include "cli/hook/history_import.h"
#include "cli/hook/judged_event.h"
#include "cli/hook/managed_run.h"
#include "cli/hook/outbox.h"
#include "cli/hook/patience.h"
#include "cli/hook/project_change.h"
#include "cli/hook/session_context.h"
#include "cli/hook/status_line.h"
#include "cli/hook/token_usage.h"
#include "cli/hook/unheard.h"
#include "cli/line/invocation.h"
#include "cli/settings/capture_mode.h"
#include "cli/settings/server_profiles.h"
#include "cli/transcripts/reading.h"
#include "core/agents/agent.h"
#include "core/agents/payload.h"
#include "hooks/query.h"
#include "hooks/session_name.h"
#include "hooks/turn_end.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using capture::Disposition;

struct HookArgs {
  std::string event;
  std::string agent;
  std::string server_url;
  std::optional<std::string> auth_token;
  std::optional<agents::ProjectStrategy> project_strategy;
  bool check_capture = false;
  std::optional<CaptureMode> capture_mode;
  bool capture_assistant = false;
  std::optional<std::string> expected_profile;
  std::string chain_command_b64;
};

// Antigravity calls a hook before each call of its model. Only before the first has it anything to learn.
bool is_first_call(const json::Value& payload, bool unless_told) {
  const json::Value* number = json::find(payload, "invocationNum");
  return number ? *number == json::Value(0) : unless_told;
}

// --- One run -------------------------------------------------------------------------------------

class Hook {
 public:
  Hook(const HookArgs& args, const Invocation& invocation)
      : args_(args), invocation_(invocation), env_(invocation.env),
        config_(invocation.config), agent_(parse_agent_kind(args.agent)),
        is_before_call_(agent_ == AgentKind::antigravity_cli && args.event == "pre-invocation"),
        kind_(is_before_call_ ? HookEvent::session_start
                              : record::find<HookEvent>(args.event).value_or(HookEvent::other)) {}

  // What the agent gets to read; empty when there is nothing to say.
  std::string answer(std::string_view input);
  // To be called when the agent has it: it may end the hook at any moment, and what it was told is told once.
  void finish();
  // The agent never gets to read that. What was in it for one session alone is for the next one.
  void take_back_answer();

 private:
  // Another program captures the session. It leaves to us what the agent is told.
  bool has_other_owner() const { return env_.text("ORVANE_CAPTURE_OWNER").has_value(); }
  bool leaves_handoff() const {
    return text::read_switch(env_.text("ORVANE_AUTO_HANDOFF").value_or("")).value_or(true);
  }
  bool needs_marker() const;
  bool may_be_sent() const;
  std::vector<std::string> history_import() const;
  bool capture();
  PendingCursors capture_prompts();
  std::string query(std::string_view event, std::string_view key, bool has_answer = false) const;
  std::string_view agent_name() const {
    return event_.is_borrowed ? record::name(agent_) : std::string_view(args_.agent);
  }
  std::string context();
  void save_workstream() const;
  void end(const CutOffSession& session);

  const HookArgs& args_;
  const Invocation& invocation_;
  const ProcessEnv& env_;
  const Config& config_;
  AgentKind agent_;
  const bool is_before_call_;
  HookEvent kind_;

  AgentEvent event_;
  std::string key_;  // by which the server knows the event if it comes again
  JudgedEvent judged_;
  std::optional<Outbox> outbox_;
  std::optional<Patience> patience_;  // with its server
  std::optional<Dispatch> dispatch_;
  std::optional<std::string> run_;           // of `orvane run`, to which the session belongs
  std::optional<EventProject::Workstream> workstream_;  // without `orvane run`, where the checkout wants it
  std::vector<std::string> history_import_;  // the command for it
  bool is_captured_ = false;  // there was an event to keep, ...
  bool is_kept_ = false;      // ... and that worked
  std::string request_;   // by which the server knows what it has told the agent now
  // From then on. Ctrl-C ends an agent with its hooks, and what the server has handed over must still be
  // given back: the hook goes on until it knows whether the agent has read it.
  std::optional<Uninterrupted> uninterrupted_;
};

std::string Hook::answer(std::string_view input) {
  if (has_other_owner() && !args_.check_capture && !takes_context(agent_, kind_)) {
    if (kind_ == HookEvent::session_end) forget_own_session_id(agent_, config_.data_dir);
    return "";
  }

  try {
    event_ = read_agent_event(agent_, kind_, input, config_.data_dir, env_);
  } catch (const json::ParseError&) {
    invocation_.note("cli-hook-unreadable-payload");
    return "";
  }
  agent_ = event_.agent;
  if (is_reported_twice(event_, env_) || tells_nothing(agent_, kind_, event_.payload)) return "";
  if (agent_ == AgentKind::antigravity_cli && kind_ == HookEvent::session_start &&
      !is_first_call(event_.payload, !is_before_call_))
    event_.kind = kind_ = HookEvent::other;
  key_ = tool_callback_key(agent_, kind_, event_.payload)
             .value_or(digest::hex(Uuid::generate().bytes));
  const bool is_named_by_root = args_.project_strategy == agents::ProjectStrategy::repo_root;
  judged_ = judge_event(event_, {.data_dir = config_.data_dir,
                                 .env = env_,
                                 .project_strategy =
                                     is_named_by_root ? std::optional("repo-root") : std::nullopt,
                                 .leaves_notes = !args_.check_capture});
  if (args_.check_capture)
    return capture_report({.event = judged_,
                           .needs_marker = needs_marker(),
                           .home = env_.home().value_or("/"),
                           .has_directory = !event_.directory.empty(),
                           .has_other_owner = has_other_owner()});
  if (!may_be_sent()) return "";
  outbox_.emplace(judged_.server ? &std::get<ChosenServer>(*judged_.server) : nullptr,
                  args_.server_url, args_.auth_token, config_, env_);
  patience_.emplace(config_.data_dir, outbox_->server());
  dispatch_.emplace(invocation_, *outbox_, *patience_);
  run_ = join_managed_run(event_, outbox_->server(), env_);
  if (!is_managed(env_) && !has_other_owner() && !event_.session.empty() && !is_subagent_payload(agent_, event_.payload))
    workstream_ = judged_.project.workstream();
  // Before the server hears of this session: only a project without any gets what was before them.
  if (kind_ == HookEvent::session_start && !has_other_owner()) history_import_ = history_import();
  is_captured_ = !has_other_owner() && capture();
  if (!is_captured_) return context();
  if (kind_ == HookEvent::session_start)
    dispatch_->send_now(minutes_or(env_, "ORVANE_HOOK_START_BUDGET_MINUTES", 3s));
  if (is_kept_ && changes_project(event_, judged_.project, config_.data_dir) && kind_ != HookEvent::session_start)
    dispatch_->send_now(1s);
  return context();
}

void Hook::finish() {
  start_history_import(history_import_, event_.directory, config_.data_dir);
  if (is_captured_) dispatch_->send_later(agent_, kind_);
  if (is_captured_ && workstream_ && (kind_ == HookEvent::stop || kind_ == HookEvent::session_end)) save_workstream();
}

void Hook::save_workstream() const {
  std::vector<std::string> command = {program_path(), "--data-dir", config_.data_dir, "workstream-save", "--agent",
                                      std::string(record::name(agent_)), "--session", event_.session,
                                      "--silence", workstream_->silence};
  if (kind_ == HookEvent::session_end) command.emplace_back("--ended");
  try {
    start_detached(command, detached_log(config_.data_dir, "workstream-save.log"),
                   {"ORVANE_HOST_CWD=" + event_.directory.native()});
  } catch (const std::exception&) {  // the next turn brings it
  }
}

bool Hook::needs_marker() const {
  return args_.capture_mode == CaptureMode::allowlist ||
         stored_capture_mode(config_.data_dir) == CaptureMode::allowlist;
}

bool Hook::may_be_sent() const {
  const auto* refused = judged_.server ? std::get_if<RefusedServer>(&*judged_.server) : nullptr;
  const auto* chosen = judged_.server ? std::get_if<ChosenServer>(&*judged_.server) : nullptr;
  if (refused)
    invocation_.note("cli-hook-refused-server", {{"name", refused->shown_name()},
                                                 {"reason", std::string(record::name(refused->reason))}});
  else if (args_.expected_profile && (!chosen || chosen->name != *args_.expected_profile))
    invocation_.note("cli-hook-unexpected-server", {{"name", *args_.expected_profile}});
  else
    return judged_.record.disposition != Disposition::drop && (judged_.marker || !needs_marker());
  return false;
}

std::vector<std::string> Hook::history_import() const {
  const auto* chosen = judged_.server ? std::get_if<ChosenServer>(&*judged_.server) : nullptr;
  return history_import_command(invocation_, *outbox_, chosen ? chosen->name : "", event_.directory, event_.session,
                                patience_->of(1s));
}

// --- The event -----------------------------------------------------------------------------------

// Returns whether there was something to keep.
bool Hook::capture() {
  json::Value& payload = event_.payload;
  payload.get_object().emplace("occurred_at", rfc3339(now_micros()));
  PendingCursors cursors;
  bool has_answer = false;
  if (judged_.record.disposition == Disposition::keep) {
    cursors = add_token_usage(payload, {.agent = agent_,
                                        .event = kind_,
                                        .session = event_.session,
                                        .server = outbox_->server(),
                                        .data_dir = config_.data_dir,
                                        .env = env_});
    cursors.add(capture_prompts());
    if (args_.capture_assistant)
      has_answer = hooks::excerpt_answer(payload, agent_, kind_, Sanitizer());
    else
      hooks::remove_answer(payload);
    shorten(payload);
    // People rename sessions between their prompts.
    if (agent_ == AgentKind::codex && (kind_ == HookEvent::user_prompt || kind_ == HookEvent::stop))
      if (const auto name = hooks::find_session_name(codex_home.path(env_), event_.session, Sanitizer()))
        payload.get_object()[hooks::session_name_member] = *name;
  }
  is_kept_ = is_before_call_ || dispatch_->keep(query(args_.event, key_, has_answer), payload);
  if (is_kept_) cursors.commit();
  return !is_before_call_;
}

PendingCursors Hook::capture_prompts() {
  FoundPrompts found;
  std::string_view doubt;
  if (agent_ == AgentKind::cline) {
    found = find_cline_prompts(event_.payload, kind_, config_.data_dir, env_, Sanitizer());
  } else if (agent_ == AgentKind::droid) {
    found = find_droid_prompts(event_.payload, kind_, config_.data_dir, Sanitizer());
  } else if (agent_ == AgentKind::antigravity_cli) {
    const AntigravityFiles files(env_.home().value_or(""), config_.capture.antigravity_transcript_roots);
    found = read_antigravity(event_.payload, kind_, files, config_.data_dir, Sanitizer());
  } else {
    found = find_unheard(event_.payload, agent_, config_.data_dir, Sanitizer());
    if (transcripts::may_be_forged(config_.data_dir)) doubt = "&doubtful=1";
  }
  for (const FoundPrompt& prompt : found.prompts) {
    const std::string query = this->query("user-prompt", prompt.ingest_key).append(doubt);
    if (!dispatch_->keep(query, prompt.payload, "cli-hook-prompt-not-kept")) return {};
  }
  return std::move(found.cursors);
}

std::string Hook::query(std::string_view event, std::string_view key, bool has_answer) const {
  std::string query = event_query(event, agent_name(), event_, judged_);
  if (env_.text("ORVANE_SESSION_ORIGIN") == "automation") query += "&session_origin=automation";
  if (!leaves_handoff()) query += "&auto_handoff=0";
  if (has_answer) query += "&capture_assistant=1";
  if (run_) query += "&managed_run=" + percent_encode(*run_);
  if (workstream_) query += "&ws_idle=" + percent_encode(workstream_->silence.empty() ? "900" : workstream_->silence);
  return query.append("&ingest_key=").append(key);
}

// --- The answer ----------------------------------------------------------------------------------

std::string Hook::context() {
  if (event_.is_borrowed) return "";  // nobody reads it
  if (kind_ == HookEvent::session_start && event_.directory.empty()) {
    invocation_.note("cli-hook-no-directory");
    return "";
  }
  std::string query = "agent=" + percent_encode(agent_name());
  if (!event_.session.empty()) query += "&session_id=" + percent_encode(event_.session);
  if (has_other_owner()) query += "&claim=0";
  if (!leaves_handoff()) query += "&auto_handoff=0";
  request_ = digest::hex(Uuid::generate().bytes);
  uninterrupted_.emplace();
  query += "&request=" + request_;
  if (run_) query += "&managed_run=" + percent_encode(*run_);
  const std::string text = session_context(
      event_, judged_.project,
      {.server = outbox_->server(),
       .token = outbox_->token(),
       .query = std::move(query),
       .timeout = minutes_or(env_, "ORVANE_HOOK_HANDOFF_TIMEOUT_MINUTES", 3s),
       .peer = dispatch_->peer(),
       .workstream = workstream_,
       .patience = *patience_,
       .data_dir = config_.data_dir,
       .warn = [this](std::string_view id,
                      const fluent::Arguments& arguments) { invocation_.note(id, arguments); },
       .end = [this](const CutOffSession& session) { end(session); },
       .lose = [this] { take_back_answer(); }});
  if (!text::is_blank(text))
    return context_reply(agent_, kind_, text, json::text_of(event_.payload, "hook_event_name"));
  request_.clear();
  return "";
}

void Hook::take_back_answer() {
  if (request_.empty()) return;
  const std::string query = fmt::format("event=other&agent={}&session_id={}&unread_answer={}",
                                        percent_encode(agent_name()), percent_encode(event_.session),
                                        std::exchange(request_, ""));
  if (dispatch_->keep(query, json::Object())) dispatch_->send_later(agent_, HookEvent::stop);
}

// Without a handoff: this agent has just been told where the session stopped, and the next one would hear
// of that instead of what is done now.
void Hook::end(const CutOffSession& session) {
  std::string query = fmt::format("event=session-end&auto_handoff=0&agent={}&session_id={}",
                                  record::name(session.agent), percent_encode(session.id));
  if (!session.directory.empty()) query += "&cwd=" + percent_encode(session.directory.native());
  dispatch_->keep(query, end_of(session, config_.data_dir, env_));
}

// -------------------------------------------------------------------------------------------------

int run(const HookArgs& args, Invocation& invocation) {
  std::string answer;
  std::optional<Hook> hook;
  // Whatever goes wrong here, the agent goes on.
  try {
    invocation.config = config_for_hooks(invocation);
    if (parse_agent_kind(args.agent) == AgentKind::antigravity_cli && args.event == "statusline")
      return draw_status_line(read_stdin(), args.chain_command_b64, invocation.config.data_dir);
    // Whoever asks what would be captured may have no event at hand: any in this directory will do.
    const bool has_event = !args.check_capture || (!args.event.empty() && !is_terminal(stdin));
    const std::string here = working_directory(invocation.env).value_or("/");
    answer = hook.emplace(args, invocation)
                 .answer(has_event ? read_stdin() : json::write({{"cwd", here}}));
  } catch (const std::exception& error) {
    std::fputs(("orvane hook warning: " + terminal_safe_line(describe(error)) + "\n").c_str(), stderr);
    if (hook) hook->take_back_answer();
  }
  if (answer.empty())
    answer = neutral_reply(parse_agent_kind(args.agent),
                           record::find<HookEvent>(args.event).value_or(HookEvent::other));
  const bool is_written =
      std::fwrite(answer.data(), 1, answer.size(), stdout) == answer.size() && std::fflush(stdout) == 0;
  if (hook) is_written ? hook->finish() : hook->take_back_answer();
  return 0;
}

}  // namespace

Command hook_command() {
  return Command::of<HookArgs>("hook", run,
                               {
                                   option<&HookArgs::event>("event").required_unless("check_capture"),
                                   option<&HookArgs::agent>("agent").required_unless("check_capture"),
                                   option<&HookArgs::server_url>("server_url"),
                                   option<&HookArgs::auth_token>("auth_token").secret(),
                                   option<&HookArgs::project_strategy>("project_strategy"),
                                   flag<&HookArgs::check_capture>("check_capture"),
                                   option<&HookArgs::capture_mode>("capture_mode"),
                                   flag<&HookArgs::capture_assistant>("capture_assistant"),
                                   option<&HookArgs::expected_profile>("expected_profile"),
                                   option<&HookArgs::chain_command_b64>("chain_command_b64"),
                               })
      .needs(Preparation::none);
}

}  // namespace orvane::cli
