#include "cli/agents/hook_command.h"

#include <fmt/format.h>

#include "base/child_process.h"
#include "base/files.h"
#include "base/text.h"

namespace orvane::cli::agents {
namespace {

namespace fs = std::filesystem;

// Homebrew keeps each version in a folder of its own, and a link to the present one.
std::optional<fs::path> homebrew_link(const fs::path& program) {
  fs::path prefix;
  for (auto part = program.begin(); part != program.end(); prefix /= *part++) {
    if (*part != "Cellar" || std::distance(part, program.end()) < 4) continue;
    fs::path link = prefix / "opt" / *++part;
    for (std::advance(part, 2); part != program.end(); ++part) link /= *part;
    std::error_code unknown;
    return fs::equivalent(link, program, unknown) ? std::optional(link) : std::nullopt;
  }
  return std::nullopt;
}

// Settings are shared between machines whose homes differ.
std::string path_word(const std::string& path, const std::optional<fs::path>& home) {
  if (!home || !files::is_within(path, *home)) return text::shell_quoted(path);
  const std::string rest = fs::path(path).lexically_relative(*home);
  const bool is_plain = rest.find_first_of("\"$\\`") == rest.npos && text::is_valid_utf8(rest);
  return is_plain ? "\"$HOME/" + rest + "\"" : text::shell_quoted(path);
}

}  // namespace

const record::Names& names_of(ProjectStrategy) {
  using enum ProjectStrategy;
  static const record::Names names("ProjectStrategy",
                                   {{basename, "basename"}, {repo_root, "repo-root"}});
  return names;
}

std::string lasting_program_path() {
  const fs::path program = program_path();
  if (files::is_within(program, "/nix/store")) return "orvane";
  return homebrew_link(program).value_or(program);
}

// The names stand in people's settings, and stay.
std::string_view event_word(std::string_view event) {
  if (event == "PreInvocation") return "pre-invocation";
  if (event == "statusline") return event;
  const HookEvent kind = record::find<HookEvent>(event).value_or(HookEvent::other);
  return kind == HookEvent::user_prompt ? "user-prompt-submit" : record::name(kind);
}

fs::path hook_script_path(const Agent& agent, std::string_view event) {
  return fmt::format("{}/{}.sh", record::name(agent.kind), event_word(event));
}

std::vector<std::string> hook_words(const Agent& agent, std::string_view event,
                                    const HookWiring& wiring) {
  std::vector<std::string> words = {lasting_program_path(),
                                    "--data-dir",
                                    wiring.data_dir,
                                    "hook",
                                    "--event",
                                    std::string(event_word(event)),
                                    "--agent",
                                    std::string(record::name(agent.kind)),
                                    "--server-url",
                                    wiring.server_url};
  if (wiring.token) words.insert(words.end(), {"--auth-token", *wiring.token});
  if (wiring.project_strategy == ProjectStrategy::repo_root)
    words.insert(words.end(), {"--project-strategy", "repo-root"});
  if (wiring.keeps_answers && event_word(event) == "stop") words.push_back("--capture-assistant");
  return words;
}

std::string hook_command(const Agent& agent, std::string_view event, const HookWiring& wiring,
                         const ProcessEnv& env) {
  if (!wiring.scripts.empty())
    return fmt::format(
        "ORVANE_HOOK_URL={} /bin/sh {} || true", text::shell_quoted(wiring.server_url),
        text::shell_quoted((wiring.scripts / hook_script_path(agent, event)).native()));
  // Without a home in its environment a shell would make "/" of "$HOME/".
  const bool may_name_home = !wiring.has_absolute_paths && !agent.hooks->needs_absolute_paths &&
                             !env.flag("ORVANE_HOOK_ABSOLUTE_PATHS");
  const auto home = may_name_home ? env.path("HOME") : std::nullopt;
  std::string command;
  for (const std::string& word : hook_words(agent, event, wiring)) {
    if (!command.empty()) command += ' ';
    command += word.starts_with('/') ? path_word(word, home) : text::shell_quoted(word);
  }
  return command + " || true";
}

}  // namespace orvane::cli::agents
