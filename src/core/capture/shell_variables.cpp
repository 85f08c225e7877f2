#include "core/capture/shell_variables.h"

#include <algorithm>

#include "core/capture/place.h"

namespace orvane::capture {
namespace {

// Looking for a name takes time in proportion to the script, and it may have a loop in each line.
constexpr std::size_t longest_script = 8192;
// Each mention of the variable is as long as all of its values.
constexpr std::size_t longest_values = 2048;

// In doubt something else does: only mentions in which the variable is read, or which are no variable,
// are harmless.
bool only_loops_set(std::string_view name, std::string_view script) {
  constexpr std::string_view harmless[] = {"for ", "$", "${", " -", "%", "/", "."};
  for (std::size_t at = script.find(name); at != script.npos; at = script.find(name, at + 1)) {
    const std::string_view before = script.substr(0, at);
    const std::string_view behind = script.substr(at + name.size());
    const bool is_part = (!before.empty() && is_name_character(before.back())) ||
                         (!behind.empty() && is_name_character(behind.front()));
    const bool is_assigned = behind.starts_with('=') || behind.starts_with(":=");  // "${f:=a}"
    const bool is_harmless =
        behind.starts_with(':') || behind.starts_with('.') ||
        std::ranges::any_of(harmless, [&](std::string_view text) { return before.ends_with(text); });
    if (!is_part && (is_assigned || !is_harmless)) return false;
  }
  return true;
}

}  // namespace

bool is_name_character(char c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_';
}

void LoopVariables::learn_from(std::span<const std::string> command) {
  if (command.size() < 4 || command[0] != "for" || command[2] != "in" ||
      script_.size() > longest_script || !only_loops_set(command[1], script_))
    return;
  std::string& values = values_[command[1]];
  for (const std::string& word : command.subspan(3)) {
    if (values.size() > longest_values) return;
    // Shells and braces would take other words apart.
    const bool is_whole = word.find_first_of(" \t\r\n;&|()<>{,}") == word.npos;
    values.append(",").append(is_whole ? word : std::string(1, unknown_text));
  }
}

std::string LoopVariables::value_of(std::string_view name) const {
  const auto found = values_.find(name);
  if (found == values_.end() || found->second.size() > longest_values) return {unknown_text};
  const std::string values = found->second.substr(1);
  return values.find(',') == values.npos ? values : "{" + values + "}";
}

}  // namespace orvane::capture
