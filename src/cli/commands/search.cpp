/*
 * Builds two commands that ask a server for a list of pages and print it as text or JSON. Both go
 * through fetch, which adds the limit and, unless all projects are wanted, the workspace and
 * project to the request. Both also take their options from PageListArgs. In the text output, what
 * the server sent goes through the terminal_safe functions first; the JSON output skips that step.
 */
#include "cli/commands/search.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include "admin/search.h"
#include "base/terminal.h"
#include "base/text.h"
#include "base/time.h"
#include "cli/server/client.h"
#include "cli/server/command_scope.h"
#include "core/match_snippet.h"

namespace orvane::cli {
namespace {

struct PageListArgs {
  std::string query;  // of a search
  std::optional<std::string> workspace;
  std::optional<std::string> project;
  std::uint64_t limit = 10;
  bool global = false;
  bool json = false;
};

// Few people put their question into quotes.
struct SearchArgs : PageListArgs {
  std::vector<std::string> words;
};

struct FoundPage {
  std::optional<std::string> workspace;
  std::optional<std::string> project;
  std::string path;
  std::string title;
  std::string snippet;  // HTML
  double rank;

  static const record::Table& table() {
    using P = FoundPage;
    static const auto table = record::Table::of<P>("FoundPage", {
        record::optional<&P::workspace>("workspace").left_out(),
        record::optional<&P::project>("project").left_out(),
        record::required<&P::path>("path"),
        record::required<&P::title>("title"),
        record::required<&P::snippet>("snippet"),
        record::required<&P::rank>("rank"),
    });
    return table;
  }
};

// `pairs` is taken by value, as the limit and the scope are appended to it here.
template <class Page>
std::vector<Page> fetch(std::string_view route, QueryPairs pairs, const PageListArgs& args,
                        Invocation& invocation) {
  ServerClient server = client_for_checkout(invocation);
  pairs.emplace_back("limit", fmt::to_string(args.limit));
  // Holds `pairs` by reference: the workspace and project that are added further down still go out
  // with the request. A copy made here would lack them.
  const auto ask = [&] { return server.get_json<std::vector<Page>>(route, pairs); };
  // Without a scope the request carries only the limit and the caller's own pairs.
  if (args.global) return ask();
  const CommandScope scope = command_scope(invocation, server, args.workspace, args.project);
  pairs.emplace_back("workspace", scope.workspace);
  pairs.emplace_back("project", scope.key);
  return about_project(scope, invocation, ask);
}

// Only the title is filtered here. The caller has to pass a snippet that has been through
// terminal_safe_text already.
std::string details(const std::string& title, std::string_view snippet) {
  return fmt::format("    {}\n    {}\n", terminal_safe_line(title), snippet);
}

int search(const SearchArgs& typed, Invocation& invocation) {
  // Copies just the PageListArgs part, since `typed` is const and fetch needs no words. The query
  // is then joined from them: `how`, `to`, `deploy` becomes "how to deploy".
  PageListArgs args = typed;
  args.query = fmt::to_string(fmt::join(typed.words, " "));
  const auto pages = fetch<FoundPage>("/admin/search", {{"q", args.query}}, args, invocation);
  if (args.json) {
    invocation.print_json(record::to_json(pages));
    return 0;
  }
  const Localizer& localizer = invocation.localizer;
  const std::string query = text::quoted(args.query);
  if (pages.empty()) {
    write_stdout(localizer.text("cli-search-no-results-for-query", {{"value0", query}}) + "\n");
    return 0;
  }
  // The two escape codes switch bold on and all styles off. Without colour both are empty, so the
  // same code below leaves matches unmarked.
  const bool is_coloured = use_colour(is_terminal(stdout), invocation.env);
  const std::string_view match_style = is_coloured ? "\x1b[1m" : "";
  const std::string_view plain_style = is_coloured ? "\x1b[0m" : "";
  std::string report = localizer.text("cli-search-result-s-for-query",
                                      {{"value0", fmt::to_string(pages.size())}, {"value1", query}}) +
                       "\n";
  for (const FoundPage& page : pages) {
    const std::string path = terminal_safe_line(page.path);
    const std::string rank = fmt::format("{:.4f}", page.rank);
    // A hit is shown with its scope only if both halves of it came along; one alone counts as
    // none.
    report += page.workspace && page.project
                  ? localizer.text("cli-search-scoped-hit",
                                   {{"value0", terminal_safe_line(*page.workspace)},
                                    {"value1", terminal_safe_line(*page.project)},
                                    {"value2", path},
                                    {"value3", rank}})
                  : localizer.text("cli-search-hit", {{"value0", path}, {"value1", rank}});
    // The filter has to run before snippet_text puts in the style codes. The other way round it
    // would get to see these escape codes as well.
    report += "\n" + details(page.title, snippet_text(terminal_safe_text(page.snippet), match_style,
                                                      plain_style));
  }
  write_stdout(report);
  return 0;
}

int recent(const PageListArgs& args, Invocation& invocation) {
  const auto pages = fetch<admin::RecentPage>("/admin/recent", {}, args, invocation);
  if (args.json) {
    invocation.print_json(record::to_json(pages));
    return 0;
  }
  const Localizer& localizer = invocation.localizer;
  if (pages.empty()) {
    write_stdout(localizer.text("cli-recent-no-recent-pages") + "\n");
    return 0;
  }
  // Taken once, so that the ages of all rows are measured up to the same moment.
  const Micros now = now_micros();
  std::string report =
      localizer.text("cli-recent-page-s", {{"value0", fmt::to_string(pages.size())}}) + "\n";
  for (const admin::RecentPage& page : pages) {
    report += "  ";
    if (page.workspace && page.project) {
      report += fmt::format("{}/{}  ", terminal_safe_line(*page.workspace),
                            terminal_safe_line(*page.project));
    }
    report += fmt::format("{}  {}", terminal_safe_line(page.path),
                          terminal_safe_line(page.updated_at));
    // A time that can't be parsed is still printed as it came, just without an age. The difference
    // is in microseconds: 90,000,000 of them become 90 seconds.
    if (const auto updated = parse_rfc3339(page.updated_at))
      report += fmt::format("  ({})", localizer.elapsed((now - *updated) / micros_per_second));
    report += "\n" + details(page.title, terminal_safe_text(page.snippet));
  }
  write_stdout(report);
  return 0;
}

// The options are members of PageListArgs but are bound to Args, so that a derived type such as
// SearchArgs can use them too. `global` excludes the other two because fetch would ignore them
// beside it.
template <class Args>
std::vector<Argument> list_arguments() {
  return {
      option<&PageListArgs::workspace, Args>("workspace"),
      option<&PageListArgs::project, Args>("project"),
      flag<&PageListArgs::global, Args>("global").excludes({"workspace", "project"}),
      option<&PageListArgs::limit, Args>("limit").shortly('n'),
      flag<&PageListArgs::json, Args>("json"),
  };
}

}  // namespace

Command search_command() {
  std::vector<Argument> arguments = list_arguments<SearchArgs>();
  // The words go in front of the shared options. At least one is required, so search doesn't have
  // to deal with an empty list.
  arguments.insert(arguments.begin(), positional<&SearchArgs::words>("query").required());
  return Command::of<SearchArgs>("search", search, std::move(arguments));
}

Command recent_command() {
  return Command::of<PageListArgs>("recent", recent, list_arguments<PageListArgs>());
}

}  // namespace orvane::cli
