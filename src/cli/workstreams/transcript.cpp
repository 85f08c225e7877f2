#include "cli/workstreams/transcript.h"

#include <fmt/format.h>

#include "base/text.h"
#include "cli/checkout/checkout.h"
#include "cli/hook/session_import.h"
#include "cli/settings/capture_mode.h"
#include "cli/transcripts/forms.h"
#include "cli/transcripts/reading.h"
#include "core/agents/own_tools.h"
#include "core/agents/tool_call.h"
#include "core/clean_text.h"
#include "core/untrusted_history.h"
#include "hooks/tool_output.h"

namespace orvane::cli {
namespace {

using workstreams::EventKind;
using workstreams::NewEvent;

// Whoever goes on with a session of a year wants to hear of the end, and of what it was all for.
constexpr std::size_t most_events = 2000;

std::string input_text(const json::Value& payload) {
  const auto call = read_tool_call(payload);
  return call && call->input ? json::write(*call->input) : "";
}

class Reading {
 public:
  Reading(const transcripts::LocalSession& session, const std::filesystem::path& directory, const Invocation& invocation)
      : session_(session), directory_(directory), invocation_(invocation),
        choice_(server_for_directory(invocation.config.data_dir, directory, invocation.env)),
        needs_marker_(stored_capture_mode(invocation.config.data_dir) == CaptureMode::allowlist),
        transcript_{.session = session.id} {}

  Conversation transcript(const std::optional<std::string>& after) {
    skipped_until_ = after;
    const auto read = [&] {
      return transcripts::read_session(session_, [&](transcripts::Event&& event) { add(std::move(event)); }, true);
    };
    std::size_t skipped = read();
    if (std::exchange(skipped_until_, std::nullopt)) skipped = read();  // that is gone by now: all of it
    leave_out_oldest();
    if (!transcript_.cursor) transcript_.cursor = after;
    if (skipped > 0) transcript_.losses.push_back(fmt::format("{} records could not be read", skipped));
    if (left_out_ > 0) transcript_.losses.push_back(fmt::format("{} older events were left out", left_out_));
    return std::move(transcript_);
  }

 private:
  void add(transcripts::Event&& event) {
    if (skipped_until_) {
      if (event.id == *skipped_until_) skipped_until_.reset();
      return;
    }
    const std::string id = event.id, time = event.time, call_id = event.call;
    const HookEvent kind = event.kind;
    const bool is_cut_off = event.is_cut_off;
    event.said_before.clear();  // it is an event of its own
    AgentEvent told{.agent = session_.agent, .kind = kind, .session = session_.id,
                    .directory = event.directory.empty() ? directory_ : std::filesystem::path(event.directory)};
    told.payload = payload_of(session_.agent, std::move(event));
    json::Object& members = told.payload.get_object();
    members["session_id"] = session_.id;
    members["cwd"] = told.directory.native();
    const JudgedEvent judged =
        judge_event(told, {.data_dir = invocation_.config.data_dir, .env = invocation_.env, .leaves_notes = false});
    if (judged.record.disposition != capture::Disposition::keep || !is_for_server(judged, server_name(), needs_marker_))
      return;
    transcript_.cursor = id;
    NewEvent entry{.event_id = session_.form->copies_records ? id : session_.id + "/" + id,
                   .agent = session_.agent,
                   .native_session_id = session_.id,
                   .kind = EventKind::message};
    if (!time.empty()) entry.occurred_at = time;
    fill(entry, kind, told.payload);
    if (is_cut_off) {
      entry.kind = EventKind::annotation;
      entry.role.reset();
      entry.content = "The user stopped the agent here: what was asked for last is not finished.";
    }
    if (!call_id.empty()) entry.metadata.get_object()["tool_call_id"] = call_id;
    entry.content = without_middle(entry.content, longest_event_text);
    if (text::is_blank(entry.content) && entry.kind == EventKind::message) return;
    transcript_.events.push_back(std::move(entry));
    if (transcript_.events.size() > 2 * most_events) leave_out_oldest();
  }

  // Calls first: a thousand of them say less than the request that they were for.
  void leave_out_oldest() {
    std::deque<NewEvent>& events = transcript_.events;
    std::size_t surplus = events.size() - std::min(events.size(), most_events);
    left_out_ += surplus;
    const auto is_surplus = [&](const NewEvent& event) {
      const bool is_of_tool = event.kind == EventKind::tool_call || event.kind == EventKind::tool_result;
      return surplus > 0 && is_of_tool && surplus-- > 0;
    };
    std::erase_if(events, is_surplus);
    events.erase(events.begin(), events.begin() + static_cast<std::ptrdiff_t>(surplus));
  }

  void fill(NewEvent& entry, HookEvent kind, const json::Value& payload) const {
    entry.metadata = json::Object();
    const auto call = read_tool_call(payload);
    if (call) entry.metadata.get_object()["tool"] = call->name;
    switch (kind) {
      case HookEvent::pre_tool_use:
        entry.kind = EventKind::tool_call;
        entry.content = input_text(payload);
        break;
      case HookEvent::post_tool_use:
        entry.kind = EventKind::tool_result;
        // What the agent has looked up of earlier work is there already.
        if (!call || own_call(*call) == OwnCall::no)
          entry.content = without_history(hooks::tool_output(session_.agent, payload));
        break;
      case HookEvent::stop:
        entry.role = "assistant";
        entry.content = json::text_of(payload, "last_assistant_message");
        break;
      default:
        entry.role = "user";
        entry.content = json::text_of(payload, "prompt");
    }
  }

  std::string_view server_name() const {
    const auto* chosen = choice_ ? std::get_if<ChosenServer>(&*choice_) : nullptr;
    return chosen ? std::string_view(chosen->name) : "";
  }

  const transcripts::LocalSession& session_;
  const std::filesystem::path directory_;
  const Invocation& invocation_;
  const std::optional<ServerChoice> choice_;
  const bool needs_marker_;
  Conversation transcript_;
  std::optional<std::string> skipped_until_;
  std::size_t left_out_ = 0;
};

}  // namespace

Conversation read_transcript(const transcripts::LocalSession& session, const std::filesystem::path& directory,
                           const std::optional<std::string>& after, const Invocation& invocation) {
  return Reading(session, directory, invocation).transcript(after);
}

}  // namespace orvane::cli
