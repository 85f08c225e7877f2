#include "cli/agents/opencode_version.h"

#include <chrono>
#include <re2/re2.h>
#include <system_error>

#include "base/child_process.h"
#include "base/error.h"
#include "base/text.h"
#include "cli/settings/config.h"

namespace orvane::cli::agents {
namespace {

using namespace std::chrono_literals;

constexpr const char* program = "opencode";

Finished ask_for_version() {
  constexpr std::size_t most = 65'536;
  try {
    return run_program({program, "--version"},
                       {.time = 10s, .most_output = most, .most_errors = most});
  } catch (const std::system_error& error) {
    if (error.code() != std::errc::no_such_file_or_directory) throw;
    throw ConfigError(
        "OpenCode executable `{}` was not found; install it or select an explicit opencode2 "
        "compatibility alias",
        program);
  } catch (const ProgramEnded& ended) {
    if (ended.reason() != ProgramEnded::Reason::out_of_time)
      throw ConfigError("OpenCode version probe returned more than {} bytes", most);
    throw ConfigError(
        "OpenCode version probe timed out after 10 seconds for {0}; run `{0} --version` and verify "
        "it exits promptly",
        program);
  }
}

// That of the one version in the text.
int major_version_in(const std::string& text) {
  static const RE2 version(
      R"((?:^|[^0-9A-Za-z.])v?(0|[1-9][0-9]{0,5})\.(?:0|[1-9][0-9]*)\.(?:0|[1-9][0-9]*)(?:[-+][0-9A-Za-z.+-]+)?)");
  re2::StringPiece rest(text);
  int major = 0, next = 0;
  if (!RE2::FindAndConsume(&rest, version, &major))
    throw ConfigError("OpenCode returned no strict semantic version");
  if (RE2::FindAndConsume(&rest, version, &next))
    throw ConfigError("OpenCode returned multiple semantic versions");
  if (major != 1 && major != 2)
    throw ConfigError(
        "OpenCode major {} is not supported; upgrade orvane before using this OpenCode version",
        major);
  return major;
}

}  // namespace

const Agent& for_installed_version(const Agent& agent) {
  if (agent.name != "open-code") return agent;
  const Finished finished = ask_for_version();
  if (finished.status != 0)
    throw ConfigError("OpenCode version probe `{}` --version failed with exit status {}: {}",
                      program, finished.status, text::to_valid_utf8(text::trim(finished.errors)));
  const std::string text(text::trim(finished.output + "\n" + finished.errors));
  if (text.empty()) throw ConfigError("OpenCode version probe returned no output");
  const int major = in_context(
      [&] {
        return fmt::format(
            "could not determine the OpenCode major from `{}` --version output {}; expected a "
            "semantic version with major 1 or 2",
            program, text::quoted(text::to_valid_utf8(text)));
      },
      [&] { return major_version_in(text); });
  return major == 1 ? agent : agent_of(record::parse<McpClient>("opencode2"));
}

}  // namespace orvane::cli::agents
