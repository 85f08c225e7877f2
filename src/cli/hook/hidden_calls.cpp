#include "cli/hook/hidden_calls.h"

#include <algorithm>
#include <system_error>

#include "base/files.h"
#include "base/json.h"
#include "base/text.h"
#include "cli/hook/cursor_file.h"
#include "core/capture/agent_output.h"

namespace orvane::cli {
namespace {

// As it stands in the file. Earlier versions wrote all of them as one list: there it looks the same.
std::string written(std::string_view call) { return json::write(json::Value(call)); }

}  // namespace

HiddenCalls::HiddenCalls(const std::filesystem::path& data_dir, std::string_view session)
    : note_(cursor_path(data_dir / "hook-state" / "hidden-calls", session)) {
  try {
    const auto text = files::read_if_exists(note_);
    hides_ = text.has_value();
    calls_ = text.value_or("");
    is_known_ = !hides_ || !calls_.empty();  // a full disk takes an empty file, and no line in it
  } catch (const std::system_error&) {
    hides_ = true;
    is_known_ = false;
  }
}

void HiddenCalls::add(std::string_view call) const {
  const std::string line = written(call) + "\n";
  if (calls_.find(line) == calls_.npos) files::append(note_, line);
}

bool HiddenCalls::may_show_in(const capture::ToolReach& reach) const {
  return hides_ &&
         (reach.hides_work || reach.runs_agent || std::ranges::any_of(reach.places, capture::may_hold_tool_output));
}

bool HiddenCalls::are_told_in(std::string_view prompt) const {
  if (!hides_ || !text::trim(prompt).starts_with("<task-notification")) return false;
  if (!is_known_) return true;
  for (std::size_t begin = prompt.find('>'); begin != prompt.npos; begin = prompt.find('>', begin + 1)) {
    const std::string_view inner = prompt.substr(begin + 1, prompt.find('<', begin) - begin - 1);
    if (!inner.empty() && inner.size() < 200 && calls_.find(written(inner)) != calls_.npos) return true;
  }
  return false;
}

}  // namespace orvane::cli
