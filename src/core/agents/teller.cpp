#include "core/agents/teller.h"

#include <fmt/format.h>

#include "base/text.h"
#include "core/agents/payload.h"
#include "core/prompt_parts.h"

namespace orvane::transcripts {
namespace {

// An agent that is killed leaves calls without a result.
constexpr std::size_t most_open_calls = 256;

}  // namespace

void Teller::begin(std::string_view record, std::string_view time) {
  record_ = record;
  time_ = time;
}

void Teller::works_in(std::string_view directory) {
  if (directory.starts_with('/')) directory_ = directory;
}

// The form of the id lasts: with another one, all that servers have would come a second time.
Event Teller::event(HookEvent kind, std::string_view what, std::size_t part) const {
  return {.kind = kind,
          .id = fmt::format("{}/{}/{}", record_, part, what),
          .time = time_,
          .directory = directory_};
}

void Teller::take(Event event) {
  if (told_.insert(event.id).second) take_(std::move(event));
}

void Teller::prompt(std::string_view text, std::size_t part, bool is_unheard) {
  text = without_prompt_additions(agent_, text);
  if (text::is_blank(text)) return;
  end();  // whoever says it
  if (text::is_blank(said_in(text, Voice::pasted))) return;
  Event prompt = event(HookEvent::user_prompt, "prompt", part);
  prompt.text = text;
  prompt.is_unheard = is_unheard;
  take(std::move(prompt));
}

void Teller::answer(std::string_view text, std::size_t part) {
  if (text::is_blank(text)) return;
  Event answer = event(HookEvent::stop, "answer", part);
  answer.text = text;
  if (last_answer_ && last_answer_->id != answer.id) {
    answer.said_before = last_answer_->said_before + last_answer_->text + "\n\n";
    go_on();
  }
  last_answer_ = std::move(answer);
}

void Teller::cut_off() {
  go_on();
  Event end = event(HookEvent::stop, "cut-off", 0);
  end.is_cut_off = true;
  take(std::move(end));
}

// What was said last did not end the turn.
void Teller::go_on() {
  if (!last_answer_) return;
  last_answer_->ends_turn = false;
  take(*std::exchange(last_answer_, std::nullopt));
}

void Teller::call(std::string_view tool, json::Value input, std::string_view id, std::size_t part) {
  go_on();
  if (!id.empty()) {
    if (open_calls_.size() == most_open_calls) open_calls_.clear();
    open_calls_.insert_or_assign(std::string(id), Call{std::string(tool), input});
  }
  Event call = event(HookEvent::pre_tool_use, "call", part);
  call.tool = tool;
  call.input = std::move(input);
  call.call = id;
  take(std::move(call));
}

void Teller::result(std::string_view call, json::Object told, bool has_failed, std::size_t part) {
  const auto open = open_calls_.find(call);
  if (open == open_calls_.end()) return;  // of a tool that nobody knows, or told before
  go_on();
  Event result = event(HookEvent::post_tool_use, "result", part);
  result.tool = std::move(open->second.tool);
  result.input = std::move(open->second.input);
  result.call = call;
  result.result = std::move(told);
  result.has_failed = has_failed;
  open_calls_.erase(open);
  take(std::move(result));
}

void Teller::end() {
  if (last_answer_) take(*std::exchange(last_answer_, std::nullopt));
}

}  // namespace orvane::transcripts
