/*
 * Makes the record that is stored of an event. texts_of() picks a raw title and body by the kind
 * of event, trust_in() judges the raw texts, and only then are they cleaned of secrets and cut.
 * Until that last step the texts may hold secrets, so nothing in between should store or log them.
 */
#include "hooks/observation.h"

#include <fmt/format.h>

#include "base/text.h"
#include "core/agents/own_tools.h"
#include "core/clean_text.h"
#include "core/observation_text.h"
#include "core/prompt_parts.h"
#include "core/prompts.h"
#include "hooks/payload_text.h"
#include "hooks/tool_output.h"
#include "hooks/turn_end.h"

namespace orvane::hooks {
namespace {

constexpr std::size_t longest_text = 16 * 1024;
// There are many of these, and each says little.
constexpr std::size_t longest_side_note = 2000;

// Raw texts as the agent reported them, neither cleaned nor cut to their stored length.
struct Texts {
  std::string title;
  std::string body{};
};

// Cleans before it cuts: a secret that lies across the limit would otherwise lose its end and
// might not be recognized. The cut comes after, so the limit holds for the cleaned text.
std::string kept_body(HookEvent kind, std::string_view text, const Sanitizer& sanitizer) {
  const auto beginning = [&](std::size_t bytes) {
    return text::shortened(sanitizer.clean_beginning(text, bytes), bytes);
  };
  switch (kind) {
    // A prompt is cleaned as a whole, so what lies beyond the 16 KiB passes through the sanitizer
    // too, although it is not kept.
    case HookEvent::user_prompt: return shortened(sanitizer.clean(text), longest_text);
    case HookEvent::pre_tool_use:
    case HookEvent::post_tool_use:
    case HookEvent::notification:
    case HookEvent::other: return beginning(longest_side_note);
    default: return beginning(longest_text);
  }
}

Texts prompt_texts(const Event& event) {
  std::string prompt =
      first_text(event.payload, {"prompt", "message", "text", "submitted_prompt", "user_message"});
  // Taken before the prompt is moved into the result.
  std::string title = headline_of(prompt);
  return {std::move(title), std::move(prompt)};
}

// Gives the output after a call and the input as JSON before it. Where own_call() answers anything
// but `no`, the text stays empty and only title and notes are kept.
std::string tool_text(const Event& event) {
  const auto call = read_tool_call(event.payload);
  if (call && own_call(*call) != OwnCall::no) return "";
  if (event.kind == HookEvent::post_tool_use) return tool_output(event.agent, event.payload);
  return call && call->input ? json::write(*call->input) : "";
}

// The notes stand one to a line ahead of the text. An outcome is noted only after the call, as
// there is none before it, and the tool's name reaches the title only if the settings allow it.
Texts tool_texts(const Event& event, const Config& config) {
  const ToolNote& tool = event.tool;
  std::string notes = fmt::format("tool_family: {}", record::name(tool.family));
  if (!tool.call_id.empty()) notes += "\ntool_call_id: " + tool.call_id;
  if (event.kind == HookEvent::post_tool_use)
    notes += fmt::format("\noutcome: {}", record::name(tool.outcome));
  return {observation_text::tool_title(
              {tool.family, config.ingest.record_tool_names ? tool.name : ""}),
          observation_text::tool_body(notes, tool_text(event))};
}

Texts stop_texts(const Event& event, const Config& config) {
  const TurnEnd end = turn_end(event.agent, event.payload);
  // By its title the next agent learns whether the work was finished.
  const bool has_reason = !end.reason.empty() && !observation_text::is_normal_stop(end.reason);
  // A normal end is called "stop". Otherwise the first line of the reason is the title, and
  // "interrupted" stands in when there is no reason or it reads like a normal stop.
  Texts texts{.title = end.is_normal ? "stop" : has_reason ? first_line(end.reason) : "interrupted"};
  // The answer is cut in its middle, so that both its beginning and its end survive.
  if (config.capture_assistant)
    texts.body = without_middle(event.answer, config.assistant_excerpt_max_bytes);
  return texts;
}

Texts session_end_texts(const Event& event) {
  return {"session-end", observation_text::end_body(first_text(event.payload, {"reason"}))};
}

// A subagent is told by the agent that sends it out what the user tells the agent itself.
Texts subagent_texts(const Event& event) {
  // Without a prompt the title falls back to the name of the event's kind, so it is not empty.
  Texts texts = prompt_texts(event);
  if (texts.title.empty()) texts.title = record::name(event.kind);
  return texts;
}

// Title and body are looked up apart from each other. With a title "A" and a message "B" these are
// the two; a message alone serves as both.
Texts other_texts(const Event& event) {
  const std::string title = first_line(first_text(event.payload, {"title", "message"}));
  return {title.empty() ? std::string(record::name(event.kind)) : title,
          first_text(event.payload, {"message", "summary", "trigger"})};
}

// Where the kind of event says too much, or too little.
std::optional<TrustClass> trust_in(const Event& event, const Texts& texts) {
  if (event.kind == HookEvent::user_prompt && (event.is_doubtful || is_injected_prompt(texts.body)))
    return TrustClass::model_generated;
  if (event.provenance && event.provenance->event == "tool_result") return TrustClass::tool_result;
  return std::nullopt;
}

Texts texts_of(const Event& event, const Config& config) {
  switch (event.kind) {
    case HookEvent::user_prompt: return prompt_texts(event);
    case HookEvent::pre_tool_use:
    case HookEvent::post_tool_use: return tool_texts(event, config);
    case HookEvent::stop: return stop_texts(event, config);
    case HookEvent::session_end: return session_end_texts(event);
    case HookEvent::subagent_start: return subagent_texts(event);
    default: return other_texts(event);
  }
}

}  // namespace

observations::NewObservation observation_of(const Event& event, const Config& config,
                                            const Sanitizer& sanitizer) {
  const Texts texts = texts_of(event, config);
  if (event.kind == HookEvent::post_tool_use) {
    // Programs print the password that they were given: from now on it is known.
    constexpr std::size_t longest_command = 4096;
    // Called for what the sanitizer learns from it, and the result is dropped. It has to run
    // before kept_body() below, which cleans the output in which the same password may stand.
    if (const auto call = read_tool_call(event.payload); call && call->input)
      sanitizer.clean(text::first_bytes(json::write(*call->input), longest_command));
  }
  return {.kind = event.kind,
          .title = clean_title(sanitizer, texts.title),
          .body = kept_body(event.kind, texts.body, sanitizer),
          .provenance = event.provenance,
          .file_path = event.file.empty() ? std::nullopt : std::optional(event.file),
          .trust = trust_in(event, texts)};
}

}  // namespace orvane::hooks
