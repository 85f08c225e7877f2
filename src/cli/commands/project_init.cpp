/*
 * Asks at the terminal for a workspace and a project and writes both to a marker file at the root
 * of the checkout. `run` first makes sure that no marker is there, then puts the text into a file
 * with a temporary name and moves it to the real one if that is still free. The marker's name
 * therefore never stands for a half-written file.
 */
#include "cli/commands/project_init.h"

#include <cstdio>
#include <iostream>
#include <unicode/uchar.h>
#include <unicode/utf8.h>

#include "base/error.h"
#include "base/files.h"
#include "base/terminal.h"
#include "base/text.h"
#include "base/toml_document.h"
#include "base/uuid.h"
#include "cli/checkout/checkout.h"
#include "cli/checkout/event_project.h"
#include "cli/checkout/marker.h"
#include "cli/line/invocation.h"
#include "core/i18n.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;

struct ProjectInitArgs {};

// Walks the text by code point, as a test of single bytes would miss Unicode spaces. `U8_NEXT`
// moves `at` on by itself and gives a negative value for malformed UTF-8. `a/b` and the empty name
// fail too.
bool may_be_name(std::string_view name) {
  const auto size = static_cast<std::int32_t>(name.size());
  for (std::int32_t at = 0; at < size;) {
    UChar32 letter = 0;
    U8_NEXT(name.data(), at, size, letter);
    if (letter < 0 || letter == '/' || letter == '\\' || u_isUWhiteSpace(letter) || u_iscntrl(letter)) return false;
  }
  return !name.empty();
}

std::string ask_name(std::string_view label, const std::string& usual, const Localizer& localizer) {
  for (;;) {
    std::printf("%s", localizer.text("cli-project-init-question", {{"what", label}, {"usual", terminal_safe_line(usual)}}).c_str());
    std::fflush(stdout);
    std::string line;
    // End of input has to leave the loop, or the question would come again without end.
    if (!std::getline(std::cin, line)) throw std::runtime_error("aborted (no input)");
    // A blank answer takes `usual`, which is then checked like a typed name: at `/` the directory
    // name is empty, so the question comes again.
    const std::string name(text::trim(line).empty() ? std::string_view(usual) : text::trim(line));
    if (may_be_name(name)) return name;
    write_stdout(localizer.text("cli-project-init-no-name") + "\n");
  }
}

int run(const ProjectInitArgs&, Invocation& invocation) {
  const Localizer& localizer = invocation.localizer;
  if (!is_terminal(stdin) || !is_terminal(stdout))
    throw std::runtime_error(localizer.text("cli-project-init-wants-terminal"));
  const fs::path directory = in_context("reading the current directory", [] { return fs::current_path(); });
  const auto repository = find_repository(directory);
  const fs::path root = repository ? repository->root : directory;
  const std::string name(marker::file_name);
  const std::string shown = display_path(root / name);
  const files::Directory folder(root);
  const auto refuse = [&] { throw std::runtime_error(localizer.text("cli-project-init-exists", {{"path", shown}})); };
  if (folder.kind(name) != files::Kind::missing) refuse();

  const ProjectNames usual =
      project_of_checkout(root, invocation.env).value_or(ProjectNames{"default", root.filename().string()});
  toml::Document document("");
  document.set({"workspace"}, json::Value(ask_name(localizer.text("cli-project-init-workspace"), usual.workspace, localizer)));
  document.set({"project"}, json::Value(ask_name(localizer.text("cli-project-init-project"), usual.project, localizer)));

  // From the 36 characters of a UUID this keeps the last 6, so that runs at the same time seldom
  // share a name.
  const std::string unfinished = fmt::format("{}.{}", name, Uuid::generate().text().substr(30));
  folder.write_new(unfinished, document.text(), fs::perms::unknown);
  // A marker that came into being while the questions were open wins: the unfinished file goes and
  // the run is refused.
  if (!folder.move_to_free_name(unfinished, name)) {
    folder.remove(unfinished);
    refuse();
  }
  folder.flush();
  invocation.say("cli-project-init-created", {{"path", shown}});
  if (repository) invocation.say("cli-project-init-commit");
  return 0;
}

}  // namespace

Command project_init_command() { return Command::of<ProjectInitArgs>("init", run, {}); }

}  // namespace orvane::cli
