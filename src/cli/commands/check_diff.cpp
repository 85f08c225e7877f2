#include "cli/commands/check_diff.h"

#include <algorithm>
#include <fmt/format.h>
#include <fmt/ranges.h>
#include <set>
#include <tuple>

#include "base/terminal.h"
#include "cli/commands/repository_choice.h"
#include "cli/server/client.h"
#include "wiki/checkout_diff.h"

namespace orvane::cli {
namespace {

struct CheckDiffArgs : RepositoryArgs {
  std::optional<std::string> base;
  bool json = false;
};

struct Match {
  std::string path;
  std::string title;
  Tier tier;
  std::optional<std::string> kind;
  std::vector<std::string> matched_source_files;

  static const record::Table& table() {
    using M = Match;
    static const auto table = record::Table::of<M>(
        "CheckDiffMatch", {
                              record::required<&M::path>("path"),
                              record::required<&M::title>("title"),
                              record::required<&M::tier>("tier"),
                              record::optional<&M::kind>("kind"),
                              record::required<&M::matched_source_files>("matched_source_files"),
                          });
    return table;
  }

  // What binds most comes first.
  int rank() const {
    constexpr std::pair<std::string_view, std::string_view> binding[] = {
        {"_rules/", "rule"}, {"decisions/", "decision"}, {"gotchas/", "gotcha"}};
    int rank = 0;
    for (const auto& [folder, name] : binding) {
      if (path.starts_with(folder) || kind == name) break;
      ++rank;
    }
    return rank;
  }
};

struct Report {
  std::vector<std::string> changed_files;
  std::vector<Match> matches;

  static const record::Table& table() {
    static const auto table = record::Table::of<Report>(
        "CheckDiffReport", {
                               record::required<&Report::changed_files>("changed_files"),
                               record::required<&Report::matches>("matches"),
                           });
    return table;
  }
};

std::vector<std::string> changed_files(const CheckDiffArgs& args, const Invocation& invocation) {
  const auto directory = chosen_repository(args, invocation);
  if (!directory)
    throw std::runtime_error(
        invocation.localizer.text("cli-check-diff-not-a-git-repository", {{"value0", "."}}));
  try {
    return checkout_diff::changed_files(*directory, args.base);
  } catch (const checkout_diff::InvalidRevision& error) {
    throw std::runtime_error(
        invocation.localizer.text("cli-check-diff-invalid-git-revision",
                                  {{"value0", error.revision}, {"value1", error.what()}}));
  }
}

std::vector<Match> match(const std::vector<DescribingPage>& pages,
                         const std::vector<std::string>& changed) {
  std::vector<Match> matches;
  for (const DescribingPage& page : pages) {
    std::set<std::string> files;
    for (const PageSource& source : page.source_files)
      if (std::ranges::binary_search(changed, source.path)) files.insert(source.path);
    if (!files.empty())
      matches.push_back(
          {page.path, page.title, page.tier, page.kind, {files.begin(), files.end()}});
  }
  std::ranges::sort(matches, {}, [](const Match& one) {
    return std::tuple(one.rank(), std::string_view(one.path));
  });
  return matches;
}

std::string text_of(const Report& report, const Localizer& localizer) {
  const std::size_t changed = report.changed_files.size();
  if (changed == 0) return localizer.text("cli-check-diff-no-changed-files") + "\n";
  if (report.matches.empty())
    return localizer.text("cli-check-diff-no-matches", {{"value0", changed}}) + "\n";
  std::string text = localizer.text("cli-check-diff-matches-header",
                                    {{"value0", report.matches.size()}, {"value1", changed}}) +
                     "\n";
  for (const Match& page : report.matches) {
    const std::string kind = page.kind ? " · " + terminal_safe_line(*page.kind) : "";
    text +=
        fmt::format("  {}  [{}{}]\n", terminal_safe_line(page.path), record::name(page.tier), kind);
    if (!page.title.empty()) text += fmt::format("    {}\n", terminal_safe_line(page.title));
    const std::string files = fmt::to_string(fmt::join(page.matched_source_files, ", "));
    text +=
        "    " +
        localizer.text("cli-check-diff-matched-files", {{"value0", terminal_safe_line(files)}}) +
        "\n";
  }
  return text;
}

int run(const CheckDiffArgs& args, Invocation& invocation) {
  refuse_blank(args.base, "--base");
  Report report{.changed_files = changed_files(args, invocation)};
  ServerClient server = client_for_checkout(invocation, {}, args.repo);
  const CommandScope scope =
      command_scope(invocation, server, args.workspace, args.project, args.repo);
  report.matches = match(fetch_describing_pages(server, scope, invocation), report.changed_files);
  if (args.json)
    invocation.print_json(record::to_json(report));
  else
    write_stdout(text_of(report, invocation.localizer));
  return 0;
}

}  // namespace

Command check_diff_command() {
  using A = CheckDiffArgs;
  return Command::of<A>("check-diff", run,
                        {
                            option<&A::base>("base"),
                            option<&A::repo>("repo"),
                            option<&A::workspace>("workspace"),
                            option<&A::project>("project"),
                            flag<&A::json>("json"),
                        });
}

}  // namespace orvane::cli
