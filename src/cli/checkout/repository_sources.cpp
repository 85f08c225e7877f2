/*
 * Gathers texts from a checkout and returns them with counts of what was found and what had to
 * stay. Collector runs its steps in a fixed order, and they append to one result. File contents
 * pass through read(), which judges place and rules before it takes the text, while commits are
 * judged once, by the root. Commits, documents and module headers share the size limit of the
 * choice, but each kind has its own sum; beyond it they are counted and not held.
 */
#include "cli/checkout/repository_sources.h"

#include <algorithm>
#include <charconv>
#include <fmt/format.h>
#include <iterator>
#include <span>
#include <system_error>

#include "base/files.h"
#include "base/marked_block.h"
#include "base/terminal.h"
#include "base/text.h"
#include "base/time.h"
#include "cli/checkout/checkout_rules.h"
#include "cli/checkout/commit_history.h"
#include "cli/checkout/ignored_files.h"
#include "core/routing.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using knowledge::BootstrapSource;
using knowledge::SourceKind;

std::string shown_time(std::int64_t seconds) {
  constexpr std::int64_t year_1 = -62'135'596'800, year_9999 = 253'402'207'200;
  // The range is tested before the multiplication, so a wild commit time can't overflow it and is
  // shown as plain seconds.
  return seconds < year_1 || seconds > year_9999 ? std::to_string(seconds)
                                                 : rfc3339(seconds * micros_per_second);
}

bool is_conventional(std::string_view subject) {
  return std::ranges::any_of(text::split("feat fix refactor perf design", ' '),
                             [&](std::string_view word) {
                               if (!subject.starts_with(word)) return false;
                               // `fix: typo` and `feat(api): paging` pass, but `fixed the build`
                               // does not, since an `e` follows the word.
                               const std::string_view rest = subject.substr(word.size());
                               return rest.starts_with(':') || rest.starts_with('(');
                             });
}

// Nothing for a commit that says too little to learn from.
std::optional<BootstrapSource> source_of(const Commit& commit) {
  constexpr std::size_t least = 120;
  const std::string_view message = text::trim(commit.message);
  // Without an empty line find() gives npos, and min() makes the whole message the subject and
  // leaves the body empty.
  const std::size_t end = std::min(message.find("\n\n"), message.size());
  std::string subject = text::collapse_white_space(message.substr(0, end));
  const std::string_view body = text::trim(message.substr(end));
  // A subject of 20 bytes with a body of 90 makes 110, so it is dropped unless the subject is
  // conventional.
  if (subject.size() + body.size() < least && !is_conventional(subject)) return std::nullopt;
  std::string said = fmt::format(
      "Commit {}\nAuthor: {}\nDate: {}\n\n{}\n\n{}", commit.id.substr(0, 8),
      commit.author.empty() ? "unknown" : commit.author, shown_time(commit.time), subject, body);
  return BootstrapSource{SourceKind::git_commit, "git: " + std::move(subject), std::move(said)};
}

// The comment that a Rust file begins with, for people who use the module.
std::string module_header(std::string_view code) {
  constexpr std::string_view mark = "//!";
  std::string header;
  for (std::string_view line : text::split(code, '\n')) {
    line = text::trim(line);
    // Empty lines are skipped only ahead of the header. Later one ends it, while a bare `//!`
    // stays as an empty line within it.
    if (line.empty() && header.empty()) continue;
    if (!line.starts_with(mark)) break;
    while (line.starts_with(mark)) line.remove_prefix(mark.size());
    header.append(text::trim(line)).push_back('\n');
  }
  if (!header.empty()) header.pop_back();
  return header;
}

// Notes that people keep to themselves are among them: where nobody can tell which these are, all stay.
IgnoredFiles ignored_in(const fs::path& root) {
  try {
    return IgnoredFiles(root);
  } catch (const std::exception& error) {
    // Nothing in collect() catches this, so a failure of git ends the whole gathering.
    throw std::runtime_error(
        fmt::format("git can't tell which files of {} are ignored: {}. With --exclude-docs --exclude-code all of them are left out",
                    display_path(root), error.what()));
  }
}

class Collector {
 public:
  // `choice` is kept by reference and has to outlive the collector.
  Collector(const fs::path& root, const SourceChoice& choice, const ProcessEnv& env)
      : root_(files::normalize(root)),
        inside_(files::absolutize(root)),
        choice_(choice),
        rules_(root_, env) {}

  // To be called once, as the result is moved out. The order of the steps is the order of the
  // kinds in the result.
  RepositorySources collect() {
    if (choice_.git && may_leave(root_)) add_commits();
    if (choice_.readme) add_readme();
    if (choice_.docs) add_documents();
    if (choice_.code) add_module_headers();
    add_rules();
    return std::move(result_);
  }

 private:
  // Puts the path to the rules as if a file tool had touched it. Only `keep` lets it leave; other
  // dispositions hold it back.
  bool may_leave(const fs::path& place) {
    const capture::ToolReach reach{.family = capture::ToolFamily::file,
                                   .extraction = capture::Extraction::extracted,
                                   .files = {place.native()},
                                   .places = {place.native()}};
    return rules_.judge(reach).disposition == capture::Disposition::keep;
  }

  // Nothing for what is no file or no text, and for what has to stay.
  std::optional<std::string> read(const fs::path& path) {
    std::error_code missing;
    // Links are resolved here, so that the test of place sees where a link really leads. What is
    // missing or no regular file is not counted at all.
    const fs::path real = fs::canonical(path, missing);
    if (missing || !fs::is_regular_file(real, missing)) return std::nullopt;
    try {
      // The place is judged by the resolved path, the rules by the path as the checkout names it.
      if (files::is_within(real, inside_) && !files::is_within(real, inside_ / ".git") &&
          may_leave(path)) {
        if (fs::file_size(real) <= choice_.most_bytes) {
          const std::string text = files::read(real);
          if (text.find('\0') != text.npos) return std::nullopt;
          return text::to_valid_utf8(text);
        }
        // Too large to be held, but counted here, because the callers go on without counting when
        // they get nothing for a file they tried to read.
        ++result_.collected;
        return std::nullopt;
      }
    } catch (const std::system_error&) {
    }
    // Reached by files outside the checkout or in its .git, by those that the rules hold back, and
    // by those where reading failed with a system error.
    ++result_.stayed;
    return std::nullopt;
  }

  void add(BootstrapSource source) {
    ++result_.collected;
    result_.sources.push_back(std::move(source));
  }

  void add_commits() {
    std::vector<BootstrapSource> newest_first;
    std::uint64_t bytes = 0;
    read_commits(root_, [&](const Commit& commit) {
      if (choice_.since && commit.time < *choice_.since) return false;
      if (auto source = source_of(commit)) {
        ++result_.collected;
        // The sum grows even for a commit that is not kept, so no later, smaller one slips in
        // behind a gap. With a limit of 100 and texts of 60, 50 and 10 bytes, only the first is
        // held, and all three are counted.
        bytes += source->text.size();
        if (bytes <= choice_.most_bytes) newest_first.push_back(*std::move(source));
      }
      return true;
    });
    // Turned round, so that the commit that came first stands last.
    std::move(newest_first.rbegin(), newest_first.rend(), std::back_inserter(result_.sources));
  }

  void add_readme() {
    // The first name that is a regular file decides, even if it then can't be read or has to stay.
    // That also keeps a disk that ignores case from giving one README twice.
    for (const char* name : {"README.md", "README", "Readme.md", "readme.md"}) {
      std::error_code missing;
      if (!fs::is_regular_file(root_ / name, missing)) continue;
      if (auto text = read(root_ / name))
        add({SourceKind::readme, fmt::format("README ({})", name), *std::move(text)});
      return;
    }
  }

  // Those with the ending, what is deep below first, but for what others have written in the
  // folders `passed_over`. In an order that does not depend on the disk.
  std::vector<fs::path> files_below(const fs::path& folder, std::string_view ending,
                                    std::span<const std::string_view> passed_over) {
    // Git is asked only when a walk needs it, and the walks for documents and for code share the
    // answer.
    if (!ignored_) ignored_ = ignored_in(root_);
    std::vector<fs::path> folders, own, found;
    std::error_code unreadable;
    // A folder that is missing or can't be opened gives an empty range, so a checkout without docs
    // simply has no documents.
    for (const fs::directory_entry& entry : fs::directory_iterator(folder, unreadable)) {
      std::error_code gone;
      // The status is that of the entry itself. Links are neither entered nor collected, which
      // keeps the walk from running in circles.
      const fs::file_status status = entry.symlink_status(gone);
      const std::string name = entry.path().filename();
      // The slash has to be added, because the set holds an ignored folder only in that form.
      if (fs::is_directory(status) && !std::ranges::count(passed_over, name) &&
          !ignored_->cover(name_of(entry.path()) + "/"))
        folders.push_back(entry.path());
      if (fs::is_regular_file(status) && entry.path().extension() == ending &&
          !ignored_->cover(name_of(entry.path())))
        own.push_back(entry.path());
    }
    // Sorted backwards, because add_files() starts from the end: a.md, b.md and sub/c.md come out
    // as sub/c.md, b.md, a.md, and a.md is read first.
    for (auto* paths : {&folders, &own}) std::ranges::sort(*paths, std::ranges::greater());
    for (const fs::path& below : folders)
      std::ranges::move(files_below(below, ending, passed_over), std::back_inserter(found));
    std::ranges::move(own, std::back_inserter(found));
    return found;
  }

  std::string name_of(const fs::path& file) const {
    // Gives the path below the root, as git lists it and cover() expects it.
    return text::to_valid_utf8(file.lexically_relative(root_).native());
  }

  // What is made of the files, by `source_of`. The last ones say most: they are read first, and no more of them than anybody
  // could use.
  template <class MakeSource>
  void add_files(const std::vector<fs::path>& files, MakeSource&& source_of) {
    std::vector<BootstrapSource> last_first;
    std::uint64_t bytes = 0;
    for (auto file = files.rbegin(); file != files.rend(); ++file) {
      std::optional<BootstrapSource> source;
      // Within the limit a file that gives no source is not counted. Beyond it `source_of` is no
      // longer called, so files are counted unread, even those that might have given nothing.
      if (bytes <= choice_.most_bytes && !(source = source_of(*file))) continue;
      ++result_.collected;
      if (!source) continue;
      // The limit is tested before reading, so the text that crosses it is still held, unlike with
      // commits: of 60, 50 and 10 bytes under a limit of 100, the first two stay.
      bytes += source->text.size();
      last_first.push_back(*std::move(source));
    }
    std::move(last_first.rbegin(), last_first.rend(), std::back_inserter(result_.sources));
  }

  void add_documents() {
    const fs::path folder = root_ / "docs";
    // The walk skips links that it meets, but would follow `docs` itself if that were one, so its
    // real place is tested first.
    if (!files::is_within(files::absolutize(folder), inside_)) return;
    constexpr std::string_view passed_over[] = {".git", "node_modules"};
    add_files(files_below(folder, ".md", passed_over), [&](const fs::path& file) -> std::optional<BootstrapSource> {
      auto text = read(file);
      if (!text) return std::nullopt;
      return BootstrapSource{SourceKind::doc_file, "doc: " + name_of(file), *std::move(text)};
    });
  }

  void add_module_headers() {
    constexpr std::string_view passed_over[] = {".git", "node_modules", "target", "vendor"};
    // The walk compares only names below its start, so the root's own name needs this test.
    if (std::ranges::count(passed_over, root_.filename().string())) return;
    add_files(files_below(root_, ".rs", passed_over), [&](const fs::path& file) -> std::optional<BootstrapSource> {
      // A file that can't be had counts as empty text here, which has no header and so gives no
      // source.
      const std::string header = module_header(read(file).value_or(""));
      if (header.empty()) return std::nullopt;
      return BootstrapSource{SourceKind::module_header, "rust: " + name_of(file), header};
    });
  }

  void add_rules() {
    std::vector<std::string> known;  // two names may lead to one text
    for (const char* name : {"CLAUDE.md", "AGENTS.md", "AGENT.md", "claude.md"}) {
      const auto text = read(root_ / name);
      if (!text) continue;
      // What we have told agents there ourselves says nothing about this project.
      const std::string rules = without_marked_block(*text, routing::block_markers);
      // Compared after the marked block is gone, so files that differ only in it count once, and a
      // file that holds nothing else is left out.
      if (text::trim(rules).empty() || std::ranges::count(known, rules) > 0) continue;
      known.push_back(rules);
      add({SourceKind::project_rules, fmt::format("rules: {}", name), rules});
    }
  }

  // `rules_` is built from `root_`, and members are initialized in the order of declaration, so
  // `root_` has to stay ahead of it.
  const fs::path root_;
  const fs::path inside_;  // the same without links
  const SourceChoice& choice_;
  CheckoutRules rules_;
  std::optional<IgnoredFiles> ignored_;
  RepositorySources result_;
};

}  // namespace

RepositorySources collect_sources(const fs::path& root, const SourceChoice& choice,
                                  const ProcessEnv& env) {
  return Collector(root, choice, env).collect();
}

std::optional<std::int64_t> parse_since(std::string_view text, std::int64_t now) {
  constexpr std::pair<std::string_view, std::int64_t> units[] = {
      {"day", 86'400}, {"week", 604'800}, {"month", 2'592'000}, {"year", 31'536'000}};
  const std::string wish = text::ascii_lower(text::trim(text));
  // A plain date is taken as midnight UTC; a text like `2 weeks ago` does not parse with this
  // ending and goes on to the count.
  if (const auto date = parse_rfc3339(wish + "T00:00:00Z")) return *date / micros_per_second;
  std::int64_t count = 0;
  // Parsing stops behind the digits, so `180 days ago` gives 180 and leaves `days ago` as the
  // unit.
  const auto [end, error] = std::from_chars(wish.data(), wish.data() + wish.size(), count);
  const std::string unit = text::collapse_white_space({end, wish.data() + wish.size()});
  // The division bounds the count before it is multiplied, so the product can't exceed `now`. With
  // `now` at 1'700'000'000, 53 years pass and 54 do not.
  for (const auto& [name, seconds] : units)
    if (error == std::errc() && count >= 0 && count <= now / seconds &&
        (unit == fmt::format("{} ago", name) || unit == fmt::format("{}s ago", name)))
      return now - count * seconds;
  return std::nullopt;
}

}  // namespace orvane::cli
