#include "cli/hook/hidden_calls.h"

#include <algorithm>

#include "base/text.h"
#include "cli/hook/cursor_file.h"
#include "core/capture/agent_output.h"

namespace orvane::cli {

HiddenCalls::HiddenCalls(const std::filesystem::path& data_dir, std::string_view session)
    : note_(cursor_path(data_dir / "hook-state" / "hidden-calls", session)) {
  const json::Value note = read_cursor_file(note_);
  if (const json::Array* calls = note.if_array())
    for (const json::Value& call : *calls)
      if (call.is_string()) calls_.emplace_back(call.get_string());
}

void HiddenCalls::add(const std::string& call) {
  constexpr std::size_t most = 500;
  if (std::ranges::count(calls_, call) > 0) return;
  if (calls_.size() == most) calls_.erase(calls_.begin());
  calls_.push_back(call);
  write_cursor_file(note_, json::Array(calls_.begin(), calls_.end()));
}

bool HiddenCalls::may_show_in(const capture::ToolReach& reach) const {
  return !calls_.empty() &&
         (reach.hides_work || std::ranges::any_of(reach.places, capture::may_hold_tool_output));
}

bool HiddenCalls::are_told_in(std::string_view prompt) const {
  return text::trim(prompt).starts_with("<task-notification") &&
         std::ranges::any_of(calls_, [&](const std::string& call) {
           return !call.empty() && prompt.find(">" + call + "<") != prompt.npos;
         });
}

}  // namespace orvane::cli
