/*
 * Finds out which major version of OpenCode a program is, by running it with `--version`, and
 * picks the matching row of the agents' table. for_installed_version asks the `opencode` on the
 * path each time and lets errors through. for_version_of keeps the answer in a small file in the
 * data directory and falls back to the first version's row on failure. Both go through
 * major_version_of, which accepts just one version number with major 1 or 2.
 */
#include "cli/agents/opencode_version.h"

#include <chrono>
#include <re2/re2.h>
#include <system_error>

#include "base/child_process.h"
#include "base/digest.h"
#include "base/error.h"
#include "base/files.h"
#include "base/text.h"
#include "cli/settings/config.h"
#include "core/data_directory.h"

namespace orvane::cli::agents {
namespace {

using namespace std::chrono_literals;

// A missing program, a run of over 10 seconds and more than 65536 bytes on either stream become
// ConfigErrors; other system errors pass unchanged.
Finished ask_for_version(const std::string& program) {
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
  // The number must not follow a letter, digit or dot, apart from one "v": "opencode v2.2.5" gives
  // 2. At most six digits are taken for the major, so it fits an int.
  static const RE2 version(
      R"((?:^|[^0-9A-Za-z.])v?(0|[1-9][0-9]{0,5})\.(?:0|[1-9][0-9]*)\.(?:0|[1-9][0-9]*)(?:[-+][0-9A-Za-z.+-]+)?)");
  re2::StringPiece rest(text);
  int major = 0, next = 0;
  if (!RE2::FindAndConsume(&rest, version, &major))
    throw ConfigError("OpenCode returned no strict semantic version");
  // The search goes on behind the first match. A second version is refused even if it equals the
  // first, since nothing tells which one is OpenCode's.
  if (RE2::FindAndConsume(&rest, version, &next))
    throw ConfigError("OpenCode returned multiple semantic versions");
  if (major != 1 && major != 2)
    throw ConfigError(
        "OpenCode major {} is not supported; upgrade orvane before using this OpenCode version",
        major);
  return major;
}

int major_version_of(const std::string& program) {
  const Finished finished = ask_for_version(program);
  if (finished.status != 0)
    throw ConfigError("OpenCode version probe `{}` --version failed with exit status {}: {}",
                      program, finished.status, text::to_valid_utf8(text::trim(finished.errors)));
  // Both streams are searched, as one text, so a version printed to stderr counts too.
  const std::string text(text::trim(finished.output + "\n" + finished.errors));
  if (text.empty()) throw ConfigError("OpenCode version probe returned no output");
  return in_context(
      [&] {
        return fmt::format(
            "could not determine the OpenCode major from `{}` --version output {}; expected a "
            "semantic version with major 1 or 2",
            program, text::quoted(text::to_valid_utf8(text)));
      },
      [&] { return major_version_in(text); });
}

const Agent& row_of(int major) { return agent_of(record::parse<McpClient>(major == 2 ? "opencode2" : "open-code")); }

}  // namespace

const Agent& for_installed_version(const Agent& agent) {
  return agent.name == "open-code" ? row_of(major_version_of("opencode")) : agent;
}

const Agent& for_version_of(const std::filesystem::path& program, const std::filesystem::path& data_dir) {
  try {
    const auto changed = std::filesystem::last_write_time(program).time_since_epoch().count();
    // The note's name depends on path and time of change, so an updated program gets a new note
    // and is asked again.
    const std::string file = digest::sha256_hex_of({program.native(), std::to_string(changed)}).substr(0, 16);
    const auto note = data_dir / data_directory::first_launches / ("opencode-" + file);
    if (const auto known = files::read_if_exists(note)) return row_of(*known == "2" ? 2 : 1);
    const int major = major_version_of(program);
    // Reached only after a successful answer: a failure leaves no note, and the next call asks
    // again.
    files::replace(note, std::to_string(major));
    return row_of(major);
  } catch (const std::exception&) {  // its user will see what is wrong with it
    return row_of(1);
  }
}

}  // namespace orvane::cli::agents
