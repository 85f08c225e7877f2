#include "cli/hook/session_context.h"

#include <fmt/format.h>

#include "base/child_process.h"
#include "base/text.h"
#include "base/time.h"
#include "base/url.h"
#include "cli/hook/cursor_file.h"
#include "cli/hook/delivery.h"
#include "core/agents/payload.h"
#include "core/agents/traits.h"
#include "core/prompts.h"
#include "hooks/agent_text.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;

// The agent goes on with a summary of its conversation. What it sent out others for is theirs.
bool follows_compaction(const AgentEvent& event) {
  return traits_of(event.agent).tells_compaction && event.kind == HookEvent::session_start &&
         json::text_of(event.payload, "source") == "compact" &&
         text::is_blank(json::text_of(event.payload, "agent_id"));
}

// The agent starts, or goes on with a session, and hears nothing yet.
bool listens_later(const AgentEvent& event) {
  const auto from = traits_of(event.agent).listens_from;
  return event.kind == HookEvent::session_start && from && from != HookEvent::session_start;
}

class Conversation {
 public:
  Conversation(const AgentEvent& event, const EventProject& project, const ContextSource& source)
      : event_(event), project_(project), source_(source) {}

  std::string context() {
    if (event_.kind == HookEvent::pre_compact) note("recap-pending", now_seconds());
    if (event_.kind == HookEvent::subagent_start) return briefing_for_subagent();
    if (follows_compaction(event_)) return anchor();
    // Told where it was, a session that moves hears nothing: it asks anew where it goes on.
    if (const json::Value* has_moved = json::find(event_.payload, "session_moved"); has_moved && *has_moved == true)
      return "";
    // What others have left is for the agent itself, and so are recaps.
    if (is_subagent_payload(event_.agent, event_.payload)) return "";
    const AgentTraits& traits = traits_of(event_.agent);
    if (listens_later(event_)) {
      note("news-due", true);
      return "";
    }
    if (traits.prints_answers && !writes_to_terminal(program_in_terminal())) return "";
    // Where an agent begins with a later event, only the first of them asks: if the server is slow,
    // it should hold up one. Antigravity begins twice.
    const bool begins_once =
        event_.kind == HookEvent::session_start && event_.agent != AgentKind::antigravity_cli;
    if (event_.kind == traits.listens_from && (begins_once || noted("briefed").is_null() || is_news_due()))
      return left_by_others();
    return event_.kind == HookEvent::user_prompt ? at_prompt() : "";
  }

 private:
  // --- What hooks of a session leave for the next ones ---

  fs::path note_path(std::string_view name) const {
    return cursor_path(source_.data_dir / name,
                       event_.session.empty() ? fmt::format("{}\n{}", record::name(event_.agent),
                                                            event_.directory.native())
                                              : event_.session);
  }
  json::Value noted(std::string_view name) const { return read_cursor_file(note_path(name)); }
  void note(std::string_view name, const json::Value& value) const {
    write_cursor_file(note_path(name), value);
  }

  // --- Questions to the server ---

  std::string ask(std::string_view route, std::string_view query) {
    if (source_.peer == Peer::stranger) return "";
    const auto begin = std::chrono::steady_clock::now();
    const auto answer = HookClient().get(source_.server + std::string(route) + "?" + source_.query +
                                             std::string(query),
                                         source_.token, source_.patience.of(source_.timeout));
    source_.patience.learn(begin, answer.status != 0);
    if (answer.is_success() && hooks::is_for_agents(answer.headers, answer.text, source_.peer == Peer::orvane)) return answer.text;
    if (route != "/handoff") return "";  // all else can be asked for again
    if (answer.is_silence() || answer.is_success()) source_.lose();
    if (answer.is_success())
      source_.warn("cli-hook-foreign-answer", {{"server", redact_url(source_.server)}});
    else if (answer.status == 0)
      source_.warn("cli-hook-no-context", {{"error", answer.text}});
    else if (answer.status == 403)
      source_.warn("cli-hook-no-access", {{"detail", std::string(text::trim(answer.text))}});
    return "";
  }

  // `briefing_key` is the marker's switch for a briefing; without one there is none.
  std::string ask_for_project(std::string_view route, std::string_view briefing_key,
                              std::string_view more = {}) {
    return ask(route, project_query(event_.directory, project_) +
                          context_settings_query(project_, briefing_key).append(more));
  }

  std::string left_by_others() {
    // A session that its user resumes still has what it was told of the project.
    const bool goes_on = !event_.session.empty() && noted("briefed") == json::Value(true) &&
                         !traits_of(event_.agent).forgets_answers;
    note("briefed", goes_on);
    note("project-brief", json::Value(project_name()));
    const bool from_conversation = follows_another() || follows_conversation(event_.payload);
    std::string text = ask_for_project("/handoff", goes_on ? "" : "inject_on_session_start",
                                       fmt::format("{}{}", goes_on ? "&profile_digest=0" : "",
                                                   from_conversation ? "&from_conversation=1" : "") +
                                           (source_.workstream ? workstream_query(event_.directory, *source_.workstream) : ""));
    if (const auto session = take_cut_off_session(text)) source_.end(*session);
    if (!text.empty()) note("briefed", true);
    return text;
  }

  // Whether the user has just put another conversation away for this one: not every agent says so. One without a
  // terminal has many at once.
  bool follows_another() const {
    const std::string agent = program_in_terminal();
    if (agent.empty() || event_.session.empty()) return false;
    const fs::path path = cursor_path(source_.data_dir / "conversations", agent);
    const json::Value earlier = read_cursor_file(path), now(event_.session);
    if (earlier != now) write_cursor_file(path, now);
    return !earlier.is_null() && earlier != now;
  }

  std::string briefing_for_subagent() {
    constexpr std::string_view key = "inject_on_subagent_start";
    const auto wanted = project_.marker ? marker::value(*project_.marker->text, key) : std::nullopt;
    return text::is_truthy(wanted.value_or("")) ? ask_for_project("/brief", key) : "";
  }

  std::string anchor() {
    std::string text = ask("/recap", "&budget=2000&mode=anchor");
    if (!text.starts_with("> 🧭 orvane: post-compaction anchor for this session")) return "";
    note("recap-pending", nullptr);
    return text;
  }

  std::string at_prompt() {
    if (asks_for_recap(json::text_of(event_.payload, "prompt")) || is_recap_due()) {
      note("recap-pending", nullptr);
      return ask("/recap", "&budget=6000");
    }
    const std::string brief = brief_of_new_project();
    if (!brief.empty()) return brief;
    const std::string lost = source_.workstream ? loss_of_workstream() : "";
    return lost.empty() && project_.tells_of_messages() ? news_of_messages() : lost;
  }

  // Told once. Until then, asking keeps the agent's place there.
  std::string loss_of_workstream() {
    if (source_.peer == Peer::stranger || noted("attach-superseded") == json::Value(true)) return "";
    const auto answer = HookClient().post(source_.server + "/hook/attach/poll?" + source_.query + "&ws_idle=" +
                                              percent_encode(source_.workstream->silence),
                                          source_.token, "", source_.patience.of(source_.timeout));
    const json::Value attachment = answer.is_success() ? json::parse_or_null(answer.text) : json::Value();
    if (json::text_of(attachment, "state") != "superseded") return "";
    note("attach-superseded", true);
    return fmt::format("> **orvane: managed workstream `{}` moved to another session while this session was idle** — "
                       "continuing as an unattached direct session so the newer session's lease is not disturbed.",
                       json::text_of(attachment, "workstream_name"));
  }

  std::string brief_of_new_project() {
    const json::Value told = noted("project-brief");
    const json::Value now(project_name());
    if (told == now) return "";
    note("project-brief", now);
    // Only a marker file says surely enough that the work has moved to another project.
    if (told.is_null() || project_.project_src != "marker") return "";
    return ask_for_project("/brief", "inject_on_session_start", "&project_change=1");
  }

  // Each notice once: it tells how many messages wait.
  std::string news_of_messages() {
    std::string notice = ask("/handoff", project_query(event_.directory, project_) +
                                             "&inbox_only=1&handoff=0&recovery=0&profile_digest=0");
    const json::Value told = noted("inbox-notice");
    if (told == json::Value(notice)) return "";
    if (!notice.empty() || !told.is_null()) note("inbox-notice", json::Value(notice));
    return notice;
  }

  // Others may have worked here since this session heard of them last.
  bool is_news_due() const {
    if (noted("news-due").is_null()) return false;
    note("news-due", nullptr);
    return true;
  }

  bool is_recap_due() const {
    constexpr std::int64_t half_an_hour = 1800;
    const json::Value since = noted("recap-pending");
    return since.is_int64() && now_seconds() - since.get_int64() <= half_an_hour;
  }

  static std::int64_t now_seconds() { return now_micros() / micros_per_second; }
  std::string project_name() const {
    return project_.workspace.value_or("") + "/" + project_.project.value_or("");
  }

  const AgentEvent& event_;
  const EventProject& project_;
  const ContextSource& source_;
};

}  // namespace

bool takes_context(AgentKind agent, HookEvent kind) {
  const AgentTraits& traits = traits_of(agent);
  return kind == traits.listens_from ||
         (kind == HookEvent::user_prompt && traits.listens_at_prompts) ||
         (kind == HookEvent::subagent_start && agent == AgentKind::claude_code);
}

std::string session_context(const AgentEvent& event, const EventProject& project,
                            const ContextSource& source) {
  const bool shortens =
      event.kind == HookEvent::pre_compact && traits_of(event.agent).listens_at_prompts;
  return shortens || listens_later(event) || takes_context(event.agent, event.kind)
             ? Conversation(event, project, source).context()
             : "";
}

}  // namespace orvane::cli
