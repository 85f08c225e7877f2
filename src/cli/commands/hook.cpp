#include "cli/commands/hook.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <fmt/format.h>

#include "base/digest.h"
#include "base/error.h"
#include "base/files.h"
#include "base/terminal.h"
#include "base/text.h"
#include "base/url.h"
#include "base/uuid.h"
#include "cli/checkout.h"
#include "cli/hook/agent_event.h"
#include "cli/hook/capture_report.h"
#include "cli/hook/checkout_rules.h"
#include "cli/hook/config.h"
#include "cli/hook/delivery.h"
#include "cli/hook/drain.h"
#include "cli/hook/event_project.h"
#include "cli/hook/reply.h"
#include "cli/hook/session_context.h"
#include "cli/hook/spool.h"
#include "cli/hook/token_usage.h"
#include "cli/hook_credentials.h"
#include "cli/invocation.h"
#include "cli/server_client.h"
#include "cli/server_profiles.h"
#include "cli/stored_login.h"
#include "core/agents/payload.h"
#include "core/capture/file_record.h"
#include "hooks/session_name.h"
#include "hooks/turn_end.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using capture::Disposition;

enum class ProjectStrategy { basename, repo_root };
const record::Names& names_of(ProjectStrategy) {
  using enum ProjectStrategy;
  static const record::Names names("ProjectStrategy",
                                   {{basename, "basename"}, {repo_root, "repo-root"}});
  return names;
}

enum class CaptureMode { denylist, allowlist };
const record::Names& names_of(CaptureMode) {
  using enum CaptureMode;
  static const record::Names names("CaptureMode",
                                   {{denylist, "denylist"}, {allowlist, "allowlist"}});
  return names;
}

struct HookArgs {
  std::string event;
  std::string agent;
  std::string server_url;
  std::optional<std::string> auth_token;
  std::optional<ProjectStrategy> project_strategy;
  bool check_capture = false;
  std::optional<CaptureMode> capture_mode;
  bool capture_assistant = false;
  std::optional<std::string> expected_profile;
};

std::string read_input() {
  std::string input;
  char piece[65'536];
  while (const std::size_t size = std::fread(piece, 1, sizeof piece, stdin))
    input.append(piece, size);
  return input;
}

// Hooks that follow each other closely leave their events to one drain.
std::size_t most_waiting(const ProcessEnv& env) {
  constexpr std::size_t usual = 32;
  const std::string text = env.text("ORVANE_HOOK_INCREMENTAL_THRESHOLD").value_or("");
  const std::string_view digits = std::string_view(text).substr(text.starts_with('+'));
  std::size_t most = 0;
  const auto [end, failed] = std::from_chars(digits.data(), digits.data() + digits.size(), most);
  return failed == std::errc() && end == digits.data() + digits.size() && most > 0 ? most : usual;
}

// --- One run -------------------------------------------------------------------------------------

class Hook {
 public:
  Hook(const HookArgs& args, const Invocation& invocation)
      : args_(args), invocation_(invocation), env_(invocation.env),
        config_(invocation.config), agent_(parse_agent_kind(args.agent)),
        kind_(record::find<HookEvent>(args.event).value_or(HookEvent::other)) {}

  // What the agent gets to read; empty when there is nothing to say.
  std::string answer(std::string_view input);

 private:
  // Another program captures the session. It leaves to us what the agent is told.
  bool has_other_owner() const { return env_.text("ORVANE_CAPTURE_OWNER").has_value(); }
  void apply_rules_of_checkouts();
  bool needs_marker() const;
  bool may_be_sent() const;
  void choose_server();
  void capture();
  std::string url(bool has_answer) const;
  void send(std::size_t waiting);
  std::string context() const;

  void warn(std::string_view id, const fluent::Arguments& arguments = {}) const {
    std::fputs((terminal_safe_line(invocation_.localizer.text(id, arguments)) + "\n").c_str(), stderr);
  }

  const HookArgs& args_;
  const Invocation& invocation_;
  const ProcessEnv& env_;
  const Config& config_;
  const AgentKind agent_;
  const HookEvent kind_;

  AgentEvent event_;
  std::string key_;  // by which the server knows the event if it comes again
  capture::CaptureRecord record_;
  bool has_marker_ = false;
  EventProject project_;
  std::optional<ServerChoice> choice_;  // the checkout's
  std::string server_;                  // URL, with the base path
  std::string token_;                   // for it; empty: none, or that of the signed-in person
  bool is_server_silent_ = false;
};

std::string Hook::answer(std::string_view input) {
  if (has_other_owner() && !args_.check_capture && !takes_context(agent_, kind_)) return "";

  try {
    event_ = read_agent_event(agent_, kind_, input, config_.data_dir, env_);
  } catch (const json::ParseError&) {
    warn("cli-hook-unreadable-payload");
    return "";
  }
  if (is_reported_twice(event_, env_)) return "";
  apply_rules_of_checkouts();
  if (args_.check_capture)
    return capture_report({.needs_marker = needs_marker(),
                           .has_marker = has_marker_,
                           .has_directory = !event_.directory.empty(),
                           .project = project_,
                           .record = record_,
                           .server = choice_,
                           .has_other_owner = has_other_owner()});
  if (!may_be_sent()) return "";
  choose_server();
  if (!has_other_owner()) capture();
  return context();
}

void Hook::apply_rules_of_checkouts() {
  const fs::path directory =
      event_.directory.empty() ? working_directory(env_).value_or("/") : event_.directory;
  json::Value& payload = event_.payload;
  key_ = tool_callback_key(agent_, kind_, payload).value_or(digest::hex(Uuid::generate().bytes));
  CheckoutRules rules(directory, env_);
  has_marker_ = rules.has_marker();
  const capture::ToolReach reach = capture::reach_of_tool_call(
      agent_, payload, directory.native(), env_.home().value_or("").native());
  record_ = rules.judge(reach);

  if (record_.disposition == Disposition::keep)
    if (const auto checkout = checkout_of_files(reach.files, directory, env_))
      event_.directory = *checkout;
  choice_ = server_for_directory(
      config_.data_dir, event_.directory.empty() ? directory : event_.directory, env_);
  const bool is_named_by_root = args_.project_strategy == ProjectStrategy::repo_root;
  project_ = find_event_project(event_.directory,
                                is_named_by_root ? std::optional("repo-root") : std::nullopt, env_);

  json::Object& members = payload.get_object();
  if (record_.disposition == Disposition::metadata_only) {
    // The server can't tell from what is left whose work it was.
    if (project_.drops_subagents() && is_subagent_payload(agent_, payload))
      record_.disposition = Disposition::drop;
    payload = capture::metadata_only_payload(event_.session, event_.directory.native(),
                                             reach.call_id, record_);
    return;
  }
  if (record_.policy_state != capture::PolicyState::inactive)
    members[capture::record_member] = record::to_json(record_);
  if (const auto file = reach.single_file(); file && kind_ == HookEvent::post_tool_use) {
    const auto repository = find_repository(event_.directory);
    members[capture::file_record_member] = capture::file_record(
        *file, directory.native(), repository ? repository->root.native() : "");
  }
  if (!event_.directory.empty() && event_.directory != payload_directory(agent_, payload))
    members["cwd"] = event_.directory.native();
}

bool Hook::needs_marker() const {
  if (args_.capture_mode == CaptureMode::allowlist) return true;
  const auto mode = files::read_trimmed(config_.data_dir / "capture-mode");
  return mode && text::equal_ignoring_ascii_case(*mode, "allowlist");
}

bool Hook::may_be_sent() const {
  const auto* refused = choice_ ? std::get_if<RefusedServer>(&*choice_) : nullptr;
  const auto* chosen = choice_ ? std::get_if<ChosenServer>(&*choice_) : nullptr;
  if (refused)
    warn("cli-hook-refused-server",
         {{"name", refused->shown_name()}, {"reason", std::string(record::name(refused->reason))}});
  else if (args_.expected_profile && (!chosen || chosen->name != *args_.expected_profile))
    warn("cli-hook-unexpected-server", {{"name", *args_.expected_profile}});
  else
    return record_.disposition != Disposition::drop && (has_marker_ || !needs_marker());
  return false;
}

void Hook::choose_server() {
  ServerTarget target;
  if (choice_) {
    const auto& server = std::get<ChosenServer>(*choice_);
    target = build_server_target(server.url, server.token, true);
  } else {
    const std::string_view url = text::trim(args_.server_url);
    target = build_server_target(url.empty() ? config_.server_url : url,
                                 args_.auth_token.value_or(""), true, config_.base_path);
    if (target.token.empty()) target.token = env_.text("ORVANE_AUTH_TOKEN").value_or("");
    if (target.token.empty()) target.token = read_hook_token(config_.data_dir).value_or("");
  }
  server_ = target.origin + target.base_path;
  token_ = target.token;
}

// --- The event -----------------------------------------------------------------------------------

void Hook::capture() {
  json::Value& payload = event_.payload;
  PendingCursors cursors;
  bool has_answer = false;
  if (record_.disposition == Disposition::keep) {
    cursors = add_token_usage(payload, {.agent = agent_,
                                        .event = kind_,
                                        .session = event_.session,
                                        .server = server_,
                                        .data_dir = config_.data_dir,
                                        .env = env_});
    if (args_.capture_assistant)
      has_answer = hooks::excerpt_answer(payload, agent_, kind_, Sanitizer());
    else
      hooks::remove_answer(payload);
    // People rename sessions between their prompts.
    if (agent_ == AgentKind::codex && (kind_ == HookEvent::user_prompt || kind_ == HookEvent::stop))
      if (const auto name = hooks::find_session_name(codex_directory(env_), event_.session, Sanitizer()))
        payload.get_object()[hooks::session_name_member] = *name;
  }

  spool::Entry entry{.url = url(has_answer), .body = json::write(payload)};
  if (!token_.empty()) {
    entry.auth_mode = spool::AuthMode::token;
    entry.token = token_;
  } else if (fs::exists(config_.data_dir / "auth.json")) {
    entry.auth_mode = spool::AuthMode::login;
  }
  if (choice_) entry.profile = std::get<ChosenServer>(*choice_).name;
  try {
    if (const auto waiting = spool::add(config_.data_dir, std::move(entry))) {
      cursors.commit();
      return send(*waiting);
    }
  } catch (const std::system_error&) {
  }
  warn("cli-hook-not-kept");
}

std::string Hook::url(bool has_answer) const {
  std::string url = fmt::format("{}/hook?event={}&agent={}{}", server_, percent_encode(args_.event),
                                percent_encode(args_.agent),
                                project_query(event_.directory, project_));
  if (project_.drops_subagents()) url += "&drop_subagent=1";
  if (payload_session_id(event_.payload).empty() && !event_.session.empty())
    url += "&session_id=" + percent_encode(event_.session);
  if (env_.text("ORVANE_SESSION_ORIGIN") == "automation") url += "&session_origin=automation";
  if (has_answer) url += "&capture_assistant=1";
  return url + "&ingest_key=" + key_;
}

// Whoever works on the project next should find what was done: it is sent when a turn or a session
// ends, before the agent forgets a part of it, and in between when much has come together.
void Hook::send(std::size_t waiting) {
  using enum HookEvent;
  const bool is_due = kind_ == stop || kind_ == session_end || kind_ == pre_compact ||
                      (kind_ == post_tool_use && waiting >= most_waiting(env_));
  try {
    if (kind_ == session_start) {
      // What the agent is told next should follow from all that happened before.
      const auto report =
          drain(invocation_, {.all = minutes_or(env_, "ORVANE_HOOK_START_BUDGET_MINUTES", 3s),
                              .one_event = minutes_or(env_, "ORVANE_HOOK_DRAIN_TIMEOUT_MINUTES", 3s)});
      is_server_silent_ = report && report->delivered == 0 && report->waiting > 0;
    } else if (is_due) {
      start_drain(config_.data_dir, choice_ ? "" : token_);  // that of a chosen server is for no other
    }
  } catch (const std::exception& error) {
    warn("cli-hook-no-drain", {{"error", describe(error)}});
  }
}

// --- The answer ----------------------------------------------------------------------------------

std::string Hook::context() const {
  if (is_server_silent_) return "";
  if (kind_ == HookEvent::session_start && event_.directory.empty()) {
    warn("cli-hook-no-directory");
    return "";
  }
  std::string query = "agent=" + percent_encode(args_.agent);
  if (!event_.session.empty()) query += "&session_id=" + percent_encode(event_.session);
  if (has_other_owner()) query += "&claim=0";
  const std::string text = session_context(
      event_, project_,
      {.server = server_,
       .token = token_.empty() ? last_login_token(config_.data_dir).value_or("") : token_,
       .query = std::move(query),
       .timeout = minutes_or(env_, "ORVANE_HOOK_HANDOFF_TIMEOUT_MINUTES", 3s),
       .data_dir = config_.data_dir});
  return text::is_blank(text) ? "" : context_reply(agent_, kind_, text);
}

// -------------------------------------------------------------------------------------------------

int run(const HookArgs& args, Invocation& invocation) {
  std::string answer;
  // Whatever goes wrong here, the agent goes on.
  try {
    invocation.config = config_for_hooks(invocation);
    answer = Hook(args, invocation).answer(read_input());
  } catch (const std::exception& error) {
    std::fputs(("orvane hook warning: " + terminal_safe_line(describe(error)) + "\n").c_str(), stderr);
  }
  if (answer.empty())
    answer = neutral_reply(parse_agent_kind(args.agent),
                           record::find<HookEvent>(args.event).value_or(HookEvent::other));
  std::fwrite(answer.data(), 1, answer.size(), stdout);
  return 0;
}

}  // namespace

Command hook_command() {
  return Command::of<HookArgs>("hook", run,
                               {
                                   option<&HookArgs::event>("event").required(),
                                   option<&HookArgs::agent>("agent").required(),
                                   option<&HookArgs::server_url>("server_url"),
                                   option<&HookArgs::auth_token>("auth_token"),
                                   option<&HookArgs::project_strategy>("project_strategy"),
                                   flag<&HookArgs::check_capture>("check_capture"),
                                   option<&HookArgs::capture_mode>("capture_mode"),
                                   flag<&HookArgs::capture_assistant>("capture_assistant"),
                                   option<&HookArgs::expected_profile>("expected_profile"),
                               })
      .needs(Preparation::none);
}

}  // namespace orvane::cli
