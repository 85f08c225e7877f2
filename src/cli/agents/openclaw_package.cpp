/*
 * Writes the package for OpenClaw into a folder and has the `openclaw` program link, enable and
 * configure it. install_openclaw_package builds the files in memory first, so that a preview can
 * print them without touching the disk. When applied, it writes the files, then links the folder,
 * and then runs the two commands that rely on the linked plug-in. A missing `openclaw` or a
 * failing later command still ends with status 0, while a failed link throws.
 */
#include "cli/agents/openclaw_package.h"

#include <fmt/format.h>
#include <system_error>
#include <vector>

#include "base/child_process.h"
#include "base/embedded.h"
#include "base/error.h"
#include "base/settings_file.h"
#include "base/terminal.h"
#include "base/text.h"

namespace orvane::cli::agents {
namespace {

namespace fs = std::filesystem;
using Words = std::vector<std::string>;

constexpr std::string_view code_file = "index.ts";

struct File {
  std::string_view name;
  std::string text;
};

// The script comes last, after both manifests, and goes in as it was passed: `{{version}}` is
// replaced just in the two embedded templates.
std::vector<File> package_files(const std::string& code) {
  const auto part = [](std::string_view name) {
    const std::string_view text =
        embedded::text(fmt::format("cli/agents/plugins/openclaw_package/{}", name));
    return File{name, text::replace_all(std::string(text), "{{version}}", ORVANE_VERSION)};
  };
  return {part("package.json"), part("openclaw.plugin.json"), {code_file, code}};
}

Finished openclaw(Words words) {
  words.insert(words.begin(), "openclaw");
  return run_program(words);
}

// `before` goes in front of the two headings, not in front of each line of output: "# " gives "#
// stdout:" and "# stderr:".
std::string outputs_of(const Finished& run, std::string_view before) {
  return fmt::format("{0}stdout:\n{1}\n{0}stderr:\n{2}", before, terminal_safe_text(run.output),
                     terminal_safe_text(run.errors));
}

// Returns whether there is an OpenClaw.
bool link(const fs::path& directory) {
  const Words words = {"plugins", "install", "--link", directory};
  // Puts the fixed words in front of the options, giving `plugins install --link <directory>
  // --force --accept-capabilities`.
  const auto with = [&](Words options) {
    options.insert(options.begin(), words.begin(), words.end());
    return options;
  };
  try {
    // Nobody is asked, so the package has to be accepted beforehand. Versions before that refuse
    // both options.
    Finished run = openclaw(with({"--force", "--accept-capabilities"}));
    // A failure that mentions the option is taken as a refusal of it, and the plain command is
    // tried once. Other failures are reported from the first run.
    if (run.status != 0 &&
        (run.output + run.errors).find("--accept-capabilities") != std::string::npos)
      run = openclaw(words);
    if (run.status == 0) return true;
    throw std::runtime_error(fmt::format("openclaw plugins install failed with status {}\n{}",
                                         run.status, outputs_of(run, "")));
  } catch (const std::system_error& error) {
    // Only a program that can't be found means "no OpenClaw". The runtime_error above is no
    // system_error, so it passes this handler by.
    if (error.code() == std::errc::no_such_file_or_directory) return false;
    std::throw_with_nested(Context("running openclaw plugins install"));
  }
}

}  // namespace

int install_openclaw_package(const fs::path& place, const std::string& code, bool is_applied,
                             const Invocation& invocation) {
  // Both `x/orvane` and `x/orvane/index.ts` lead to the folder `x/orvane`.
  const fs::path directory = place.filename() == code_file ? place.parent_path() : place;
  const std::vector<File> files = package_files(code);
  const auto say = [&](std::string_view id) {
    const std::string text =
        invocation.localizer.text(id, {{"directory", display_path(directory)}});
    write_stdout(terminal_safe_text(text) + "\n");
  };
  if (!is_applied) {
    say("cli-openclaw-preview");
    for (const File& file : files) write_stdout(fmt::format("\n## {}\n{}", file.name, file.text));
    return 0;
  }

  std::string report;
  for (const File& file : files) {
    const fs::path path = directory / file.name;
    // The code holds a token where no other file can.
    const SettingsFileOptions options = {.holds_secrets = file.name == code_file};
    const SettingsChange change = change_settings_file(
        path, [&](const std::string&) { return file.text; }, options);
    report += change.line(path) + "\n";
  }
  // Printed before linking, so that the user learns which files have changed even if link()
  // throws.
  write_stdout(report);
  if (!link(directory)) {
    say("cli-openclaw-missing");
    return 0;
  }
  // Prompts and answers are kept from plug-ins unless the user allows it: asking for this plug-in
  // is just that.
  for (const Words& words :
       {Words{"plugins", "enable", "orvane"},
        Words{"config", "set", "plugins.entries.orvane.hooks.allowConversationAccess", "true",
              "--strict-json"}}) {
    const Finished run = in_context("running openclaw " + words[0] + " " + words[1],
                                    [&] { return openclaw(words); });
    // The files are in place and linked by now, so a bad status is just a warning, and the second
    // command runs even if the first has failed.
    if (run.status != 0)
      std::fputs(fmt::format("# warning: `openclaw {}` exited with {}\n{}\n", fmt::join(words, " "),
                             run.status, outputs_of(run, "# "))
                     .c_str(),
                 stderr);
  }
  say("cli-openclaw-installed");
  return 0;
}

}  // namespace orvane::cli::agents
