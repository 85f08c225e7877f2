#include "base/process_env.h"

#include <algorithm>

#include "base/text.h"
#include "base/user_directories.h"

namespace orvane {

std::optional<std::string> ProcessEnv::var(std::string_view name) const {
  auto found = std::ranges::find(variables_, name, &Variable::first);
  if (found == variables_.end()) {
    found = std::ranges::find_if(variables_, [&](const Variable& variable) {
      return text::equal_ignoring_ascii_case(variable.first, name);
    });
  }
  if (found == variables_.end()) return std::nullopt;
  return found->second;
}

std::optional<std::string> ProcessEnv::text(std::string_view name) const {
  const std::optional<std::string> value = var(name);
  if (!value || !text::is_valid_utf8(*value) || text::is_blank(*value)) return std::nullopt;
  return std::string(text::trim(*value));
}

std::optional<std::string> ProcessEnv::first_text(
    std::initializer_list<std::string_view> names) const {
  for (const std::string_view name : names)
    if (auto value = text(name)) return value;
  return std::nullopt;
}

bool ProcessEnv::flag(std::string_view name) const {
  return text::is_truthy(text(name).value_or(""));
}

std::optional<std::filesystem::path> ProcessEnv::home() const {
  for (const char* name : {"ORVANE_HOME", "HOME"})
    if (auto home = path(name); home && home->is_absolute()) return home;
  return account_home();
}

}  // namespace orvane
