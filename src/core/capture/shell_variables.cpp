#include "core/capture/shell_variables.h"

#include <algorithm>

#include "core/capture/place.h"

namespace orvane::capture {
namespace {

// Looking for a name takes time in proportion to the script, and it may have a loop in each line.
constexpr std::size_t longest_script = 8192;

// In doubt something else does: only mentions in which the variable is read, or which are no variable,
// are harmless.
bool only_loops_set(std::string_view name, std::string_view script) {
  constexpr std::string_view harmless[] = {"for ", "$", "${", " -", "%", "/", "."};
  for (std::size_t at = script.find(name); at != script.npos; at = script.find(name, at + 1)) {
    const std::string_view before = script.substr(0, at);
    const std::string_view behind = script.substr(at + name.size(), 1);
    const bool is_part = (!before.empty() && is_name_character(before.back())) ||
                         (!behind.empty() && is_name_character(behind.front()));
    const auto stands_behind = [&](std::string_view text) { return before.ends_with(text); };
    if (!is_part && behind != ":" && behind != "." && std::ranges::none_of(harmless, stands_behind))
      return false;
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
  std::string values;
  for (const std::string& word : command.subspan(3)) {
    if (!values.empty()) values += ',';
    // Shells and braces would take other words apart.
    if (word.find_first_of(" \t\r\n;&|()<>{,}") == word.npos)
      values += word;
    else
      values += unknown_text;
  }
  values_[command[1]] = command.size() == 4 ? values : "{" + values + "}";
}

std::string LoopVariables::value_of(std::string_view name) const {
  const auto found = values_.find(name);
  return found == values_.end() ? std::string(1, unknown_text) : found->second;
}

}  // namespace orvane::capture
