/*
 * Fetches one wiki page from the server, by path or by query, and writes it to standard output as
 * JSON or readable text. `run` checks the arguments before it contacts the server, settles the
 * project scope, requests the page and renders it, using `text_of` for the readable form. The
 * location of the page's file goes out separately as a note.
 */
#include "cli/commands/read_page.h"

#include <filesystem>
#include <fmt/format.h>

#include "admin/read_page.h"
#include "base/terminal.h"
#include "base/text.h"
#include "cli/server/client.h"
#include "cli/server/command_scope.h"

namespace orvane::cli {
namespace {

struct ReadPageArgs {
  std::optional<std::string> query;
  std::optional<std::string> path;
  std::optional<std::string> workspace;
  std::optional<std::string> project;
  bool json = false;
};

std::string text_of(const admin::PageAnswer& page, const Localizer& localizer) {
  std::string text;
  if (page.title) text += fmt::format("# {}\n", terminal_safe_line(*page.title));
  text += localizer.text("cli-read-page-path", {{"path", terminal_safe_line(page.path)}}) + "\n";
  if (page.expired) text += localizer.text("cli-read-page-expired") + "\n";
  text += "\n" + terminal_safe_text(page.body);
  // Makes the output end in a newline: a body `abc` gets one, while a body that already ends in
  // one stays as it is. An empty body also gets one, because the newline already there belongs to
  // the separator before the body.
  return text.ends_with('\n') && !page.body.empty() ? text : text + "\n";
}

int run(const ReadPageArgs& args, Invocation& invocation) {
  const Localizer& localizer = invocation.localizer;
  if (!args.path && !args.query)
    throw std::runtime_error(localizer.text("cli-read-page-nothing-given"));
  if (args.path && text::is_blank(*args.path))
    throw std::runtime_error(localizer.text("cli-read-page-blank-path"));
  if (args.query && text::is_blank(*args.query))
    throw std::runtime_error(localizer.text("cli-read-page-blank-query"));
  // From here on at least one of path and query is set, and neither is blank.
  ServerClient server = client_for_checkout(invocation);
  const CommandScope scope = page_scope(
      invocation, server, args.workspace, args.project, args.path.value_or(""));
  const auto page = about_project(scope, invocation, [&] {
    // The path wins when both are given. `*args.query` is read only without a path, and the first
    // check guarantees a query then.
    return server.get_json<admin::PageAnswer>(
        "/admin/read-page",
        {{"workspace", scope.workspace},
         {"project", scope.key},
         args.path ? std::pair{"path", *args.path} : std::pair{"q", *args.query}});
  });
  // Beside the page, which may go into a pipe.
  if (std::error_code unknown; page.file && std::filesystem::exists(*page.file, unknown))
    invocation.note("cli-read-page-file", {{"path", *page.file}});
  write_stdout(args.json ? json::write_pretty(record::to_json(page)) + "\n"
                         : text_of(page, localizer));
  return 0;
}

}  // namespace

Command read_page_command() {
  return Command::of<ReadPageArgs>("read-page", run,
                                   {
                                       positional<&ReadPageArgs::query>("query"),
                                       option<&ReadPageArgs::path>("path"),
                                       option<&ReadPageArgs::workspace>("workspace"),
                                       option<&ReadPageArgs::project>("project"),
                                       flag<&ReadPageArgs::json>("json"),
                                   });
}

}  // namespace orvane::cli
