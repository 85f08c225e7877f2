#include "hooks/observation.h"

#include <fmt/format.h>

#include "base/text.h"
#include "core/agents/payload.h"
#include "core/capture/file_record.h"
#include "core/capture/tool_reach.h"
#include "core/clean_text.h"
#include "core/prompts.h"
#include "core/token.h"
#include "hooks/payload_text.h"
#include "hooks/tool_output.h"
#include "hooks/turn_end.h"

namespace orvane::hooks {
namespace {

constexpr std::size_t longest_text = 16 * 1024;
// There are many of these, and each says little.
constexpr std::size_t longest_side_note = 2000;

constexpr std::string_view tool_title = "tool ";
constexpr std::string_view before_tool_text = "\n---\n";
constexpr std::string_view end_reason = "reason: ";

struct Texts {
  std::string title;
  std::string body{};
};

std::string kept_body(HookEvent kind, std::string_view text, const Sanitizer& sanitizer) {
  const auto beginning = [&](std::size_t bytes) {
    return text::shortened(sanitizer.clean_beginning(text, bytes), bytes);
  };
  switch (kind) {
    // People say at the end what they want.
    case HookEvent::user_prompt: return without_middle(sanitizer.clean(text), longest_text);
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
  std::string title = first_line(prompt);
  return {std::move(title), std::move(prompt)};
}

// By which readers tell the calls of one tool from those of another.
bool is_tool_name(std::string_view name) { return is_token(name, 64, "-_"); }

// As agents name our tools: "mcp__orvane__memory_query". What they take and give is a part of the memory
// already, and whoever searched for the same again would find the earlier search.
bool is_of_memory(std::string_view tool) {
  return tool.find("orvane") != tool.npos && tool.find("memory_") != tool.npos;
}

std::string tool_text(const Event& event) {
  if (is_of_memory(event.tool.name)) return "";
  if (event.kind == HookEvent::post_tool_use) return tool_output(event.agent, event.payload);
  const auto call = read_tool_call(event.payload);
  return call && call->input ? json::write(*call->input) : "";
}

Texts tool_texts(const Event& event, const Config& config) {
  const ToolNote& tool = event.tool;
  Texts texts{.title = fmt::format("{}{}", tool_title, record::name(tool.family)),
              .body = fmt::format("tool_family: {}", record::name(tool.family))};
  if (config.ingest.record_tool_names && is_tool_name(tool.name)) texts.title += ": " + tool.name;
  if (!tool.call_id.empty()) texts.body += "\ntool_call_id: " + tool.call_id;
  if (event.kind == HookEvent::post_tool_use)
    texts.body += fmt::format("\noutcome: {}", record::name(tool.outcome));
  if (const std::string text = tool_text(event); !text.empty())
    texts.body.append(before_tool_text).append(text);
  return texts;
}

Texts stop_texts(const Event& event, const Config& config) {
  const TurnEnd end = turn_end(event.agent, event.payload);
  Texts texts{.title = end.reason.empty() ? "stop" : first_line(end.reason)};
  if (config.capture_assistant)
    texts.body = without_middle(event.answer, config.assistant_excerpt_max_bytes);
  return texts;
}

Texts session_end_texts(const Event& event) {
  const std::string reason = first_text(event.payload, {"reason"});
  return {"session-end", reason.empty() ? "" : fmt::format("{}{}", end_reason, reason)};
}

Texts other_texts(const Event& event) {
  const std::string title = first_line(first_text(event.payload, {"title", "message"}));
  return {title.empty() ? std::string(record::name(event.kind)) : title,
          first_text(event.payload, {"message", "summary", "trigger"})};
}

// Only the hook beside the agent knows where the checkout begins.
std::optional<std::string> file_in_checkout(const Event& event, const Sanitizer& sanitizer) {
  const json::Value* file = json::find(event.payload, capture::file_record_member);
  if (!file || event.kind != HookEvent::post_tool_use) return std::nullopt;
  const auto reach =
      capture::reach_of_tool_call(event.agent, event.payload, event.place.directory, "");
  const std::string_view path = json::text_of(*file, "path");
  if (!reach.single_file() || !is_clean_file_path(sanitizer, path)) return std::nullopt;
  return std::string(path);
}

// Where the kind of event says too much, or too little.
std::optional<TrustClass> trust_in(const Event& event, const Texts& texts) {
  if (event.kind == HookEvent::user_prompt &&
      (is_subagent_payload(event.agent, event.payload) || is_injected_prompt(texts.body)))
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
    default: return other_texts(event);
  }
}

}  // namespace

observations::NewObservation observation_of(const Event& event, const Config& config,
                                            const Sanitizer& sanitizer) {
  const Texts texts = texts_of(event, config);
  return {.kind = event.kind,
          .title = clean_title(sanitizer, texts.title),
          .body = kept_body(event.kind, texts.body, sanitizer),
          .provenance = event.provenance,
          .file_path =
              config.ingest.index_file_paths ? file_in_checkout(event, sanitizer) : std::nullopt,
          .trust = trust_in(event, texts)};
}

// --- Reading it back -----------------------------------------------------------------------------

std::optional<ToolTitle> read_tool_title(std::string_view title) {
  if (!title.starts_with(tool_title)) return std::nullopt;
  title.remove_prefix(tool_title.size());
  const std::size_t colon = title.find(": ");
  const auto family = record::find<capture::ToolFamily>(title.substr(0, colon));
  const std::string_view name = colon == title.npos ? "" : title.substr(colon + 2);
  if (!family || (colon != title.npos && !is_tool_name(name))) return std::nullopt;
  return ToolTitle{*family, std::string(name)};
}

bool is_failed_call(std::string_view body) {
  return body.substr(0, body.find(before_tool_text)).ends_with("\noutcome: error");
}

std::string_view tool_text_in(std::string_view body) {
  const std::size_t line = body.find(before_tool_text);
  return line == body.npos ? "" : body.substr(line + before_tool_text.size());
}

bool is_normal_stop(std::string_view title) { return title == record::name(HookEvent::stop); }

std::string_view end_reason_in(std::string_view body) {
  return body.starts_with(end_reason) ? text::trim(body.substr(end_reason.size())) : "";
}

}  // namespace orvane::hooks
