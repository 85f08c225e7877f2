#include "cli/harness/environment.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <fmt/format.h>

#include "base/error.h"
#include "base/files.h"
#include "base/text.h"

namespace orvane::cli {
namespace {

// A blank one would lead an agent to some folder that nobody meant.
constexpr const char* places[] = {
    "CLAUDE_CONFIG_DIR", "CODEX_HOME",          "XDG_DATA_HOME",  "XDG_CONFIG_HOME", "PI_CODING_AGENT_SESSION_DIR",
    "PI_CODING_AGENT_DIR", "PI_CONFIG_DIR",     "KIMI_CODE_HOME", "KIRO_HOME",       "GROK_HOME",
    "COPILOT_HOME",      "CRUSH_GLOBAL_CONFIG", "GEMINI_CLI_HOME"};

// Returns its name.
std::string set_variable(const std::string& entry, const Localizer& localizer) {
  const auto refuse = [&](std::string_view id) { throw std::runtime_error(localizer.text(id, {{"entry", entry}})); };
  const std::size_t end = entry.find('=');
  if (end == entry.npos) refuse("cli-run-env-no-value");
  if (end == 0) refuse("cli-run-env-no-name");
  const std::string name = entry.substr(0, end);
  if (text::collapse_white_space(name) != name || name.find(' ') != name.npos) refuse("cli-run-env-blank-in-name");
  ::setenv(name.c_str(), entry.c_str() + end + 1, 1);
  return name;
}

void read_file(const std::filesystem::path& path, std::vector<std::string>& names, const Localizer& localizer) {
  const std::string text =
      in_context([&] { return "reading --env-file " + display_path(path); }, [&] { return files::read(path); });
  std::string_view rest = text;
  if (rest.starts_with("\xEF\xBB\xBF")) rest.remove_prefix(3);
  int number = 0;
  for (const std::string_view line : text::split(rest, '\n')) {
    ++number;
    const std::string_view entry = text::trim(line);
    if (entry.empty() || entry.starts_with('#')) continue;
    try {
      names.push_back(set_variable(std::string(entry), localizer));
    } catch (const std::exception& error) {
      throw std::runtime_error(fmt::format("{}:{}: {}", display_path(path), number, error.what()));
    }
  }
}

std::runtime_error unknown_profile(const std::string& name, const Invocation& invocation) {
  std::string names;
  for (const auto& [other, profile] : invocation.config.run.profiles)
    names.append(names.empty() ? "" : ", ").append(other);
  const bool is_plain = std::ranges::all_of(name, [](unsigned char c) { return std::isalnum(c) || c == '-' || c == '_'; });
  return std::runtime_error(invocation.localizer.text(
      names.empty() ? "cli-run-no-profiles" : "cli-run-unknown-profile",
      {{"name", text::quoted(name)}, {"names", names}, {"key", is_plain ? name : text::quoted(name)}}));
}

}  // namespace

std::vector<std::string> prepare_environment(const EnvironmentChoice& choice, const Invocation& invocation) {
  std::vector<std::string> names;
  if (choice.profile) {
    const auto& profiles = invocation.config.run.profiles;
    const auto profile = profiles.find(*choice.profile);
    if (profile == profiles.end()) throw unknown_profile(*choice.profile, invocation);
    for (const auto& [name, value] : profile->second.env) {
      ::setenv(name.c_str(), value.c_str(), 1);
      names.push_back(name);
    }
  }
  if (choice.file) read_file(*choice.file, names, invocation.localizer);
  for (const std::string& entry : choice.entries) names.push_back(set_variable(entry, invocation.localizer));
  for (const char* place : places) {
    const std::string value = std::getenv(place) ? std::getenv(place) : "";
    if (text::is_blank(value)) ::unsetenv(place);
    // No shell does it for the configuration. The agent would make a folder of this name.
    else if (value.starts_with("~/") && std::ranges::count(names, place) > 0)
      if (const auto home = invocation.env.home()) ::setenv(place, (*home / value.substr(2)).c_str(), 1);
  }
  return names;
}

}  // namespace orvane::cli
