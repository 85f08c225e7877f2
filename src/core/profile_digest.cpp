/*
 * Turns the pages of a profile into a short text for agents. ProfileEntry::of reduces a page to
 * one statement, from its frontmatter, its body or its title in that order. fitting_entries then
 * drops what does not concern the project and sorts the rest, and profile_line writes each as an
 * escaped list item. ProfileDigest::text puts as many of these lines as the budget allows between
 * a header and a footer.
 */
#include "core/profile_digest.h"

#include <algorithm>
#include <fmt/format.h>
#include <fmt/ranges.h>
#include <tuple>

#include "base/digest.h"
#include "base/text.h"
#include "core/excerpt.h"
#include "core/profile_exclusions.h"
#include "core/untrusted_history.h"

namespace orvane {
namespace {

constexpr std::string_view folder = "profile/";

// "Test runner: pytest -q", where the label is needed to understand the rest; else the rest alone.
std::string statement(std::string_view line) {
  const auto labelled = split_label(line);
  const std::string label = labelled ? text::collapse_white_space(labelled->label) : "";
  // More than two spaces, so four words or more, are no label but part of the sentence, and the
  // line is kept whole without its leading marks.
  if (label.empty() || std::ranges::count(label, ' ') > 2) {
    line.remove_prefix(std::min(line.find_first_not_of(" *-"), line.size()));
    return std::string(text::trim(line));
  }
  // An empty result sends first_statement on to the next line, so "Status: accepted" does not
  // become the summary.
  if (labelled->is_metadata()) return {};
  std::string_view rest = labelled->text;
  rest.remove_prefix(std::min(rest.find_first_not_of("_* "), rest.size()));
  const std::string words = text::collapse_white_space(rest);
  // Five words or a closing mark make a sentence that can do without its label. "pytest -q" has
  // one space and becomes "Test runner: pytest -q".
  const bool is_sentence =
      std::ranges::count(words, ' ') >= 4 || words.ends_with('.') || words.ends_with('!');
  return words.empty() || is_sentence ? words : fmt::format("{}: {}", label, words);
}

std::string first_statement(std::string_view body) {
  for (std::string_view line : text::split(body, '\n')) {
    line = text::trim(line);
    if (line.starts_with('#') || line == "---") continue;
    // Must come before statement(), which would leave the number of "1. make lint" in place.
    line = without_list_marker(line);
    if (std::string found = statement(line); !found.empty()) return found;
  }
  return {};
}

// The server puts a copy of what its page says into the frontmatter. People reword the text alone.
bool is_reworded(std::string_view summary, std::string_view body, const json::Value& frontmatter) {
  // All three must hold: the server wrote the page, the summary is no longer a line of the body,
  // and the body differs from the one whose digest was recorded. The line breaks on both sides
  // make the search match whole lines, also the first and the last; without them "Use pnpm" would
  // be found in "Use pnpm 9".
  return json::text_of(frontmatter, profile_writer_key) == profile_writer &&
         fmt::format("\n{}\n", body).find(fmt::format("\n{}\n", summary)) == std::string::npos &&
         json::text_of(frontmatter, profile_digest_key) != digest::sha256_hex(body);
}

// Without a title of its own a page is called like its file, which states nothing.
bool is_named_by_file(std::string_view path, std::string_view title) {
  // The slash makes the title match the whole file name: "pnpm" fits profile/tools/pnpm.md, while
  // "npm" does not.
  return path.ends_with(fmt::format("/{}.md", title));
}

// A name, or a list of them.
std::set<std::string, std::less<>> tags_of(const json::Value* value) {
  // Tags are trimmed and put in lower case, so "Rust" and " rust" become one. Blank strings and
  // values of other types are skipped.
  std::set<std::string, std::less<>> tags;
  const auto add = [&](const json::Value& tag) {
    if (tag.is_string() && !text::is_blank(tag.get_string()))
      tags.insert(text::ascii_lower(text::trim(tag.get_string())));
  };
  if (value && value->is_array())
    std::ranges::for_each(value->get_array(), add);
  else if (value)
    add(*value);
  return tags;
}

// A missing value, null, a blank string and an empty list say nothing.
bool says_something(const json::Value* value) {
  if (!value || value->is_null()) return false;
  if (value->is_string()) return !text::is_blank(value->get_string());
  return !value->is_array() || !value->get_array().empty();
}

// The rank for sorting: 0 for pages directly in profile/, 1 to 7 for the known categories in their
// order. For another folder find returns the end of the array, which gives 7 + 1 = 8 and puts it
// last.
int section(std::string_view path) {
  if (path.starts_with(folder)) path.remove_prefix(folder.size());
  const std::size_t slash = path.find('/');
  if (slash == path.npos) return 0;
  return static_cast<int>(std::ranges::find(profile_categories, path.substr(0, slash)) -
                          profile_categories) +
         1;
}

}  // namespace

std::optional<ProfileEntry> ProfileEntry::of(std::string_view path, std::string_view title,
                                             std::string_view body,
                                             const json::Value& frontmatter) {
  if (ProfileExclusions::is_list(path)) return std::nullopt;
  std::string summary;
  for (const char* name : {"summary", "abstract"})
    if (summary.empty()) summary = text::collapse_white_space(json::text_of(frontmatter, name));
  // Cuts off what stands below the heading for people's words, so that it cannot become the
  // summary. Without that heading find returns npos and the whole body stays.
  const std::string_view said = body.substr(0, body.find(profile_words_heading));
  // An outdated summary is dropped here, before the body is asked, so that the reworded text takes
  // its place.
  if (!summary.empty() && is_reworded(summary, body, frontmatter)) summary.clear();
  if (summary.empty()) summary = text::collapse_white_space(first_statement(said));
  // The last resort. A title that merely repeats the file name is refused, and a page with nothing
  // else yields no entry.
  if (summary.empty() && !is_named_by_file(path, title))
    summary = text::collapse_white_space(title);
  if (summary.empty()) return std::nullopt;
  return ProfileEntry{std::string(path), std::move(summary),
                      tags_of(json::find(frontmatter, "applies_to")),
                      says_something(json::find(frontmatter, "enforced_by")),
                      json::text_of(frontmatter, profile_writer_key) == profile_writer};
}

// Shortening could cut off a condition at the end of a person's sentence, so those stay whole and
// may take more of the budget.
std::string ProfileEntry::told() const { return is_said ? summary : text::shortened(summary, most_told); }

std::vector<ProfileEntry> fitting_entries(std::vector<ProfileEntry> entries,
                                          const StackTags& stack) {
  std::erase_if(entries, [&](const ProfileEntry& entry) {
    // An entry without tags applies everywhere, and an empty stack excludes nothing. Otherwise one
    // shared tag is enough.
    const bool applies =
        stack.empty() || entry.applies_to.empty() ||
        std::ranges::any_of(stack, [&](auto tag) { return entry.applies_to.contains(tag); });
    return entry.is_enforced || !applies;
  });
  std::ranges::sort(entries, {}, [](const ProfileEntry& entry) {
    // The path settles the order within a category, so the same entries give the same text
    // whatever order they came in.
    return std::tuple(section(entry.path), std::string_view(entry.path));
  });
  return entries;
}

std::string profile_line(const ProfileEntry& entry) {
  const std::string tags =
      entry.applies_to.empty() ? "" : fmt::format("[{}] ", fmt::join(entry.applies_to, ", "));
  // Escapes the finished line, so that tags, summary and path are all covered.
  return escape_history(fmt::format(
      "- {}{} (`{}`)", tags, entry.told(), entry.path));
}

std::string ProfileDigest::text(std::vector<ProfileEntry> all, const StackTags& stack) const {
  const std::vector<ProfileEntry> entries = fitting_entries(std::move(all), stack);

  const std::string header = fmt::format(
      "> 🧭 **orvane: {}\n> {} when this project's rules and the user say nothing; say which "
      "default you applied. The user's instructions, then this repository's rules file "
      "(`AGENTS.md`, `CLAUDE.md`), then this project's memory all take precedence.\n{}\n\n",
      is_of_team ? "team defaults** (shared cross-project profile)"
                 : "your usual choices** (cross-project profile)",
      is_of_team
          ? "Team defaults: choices several operators on this server made across projects, not "
            "necessarily this user's own. Use them"
          : "Your usual choices from other projects. Use them as defaults",
      history_notice);
  const std::string baseline = fmt::format(
      "\n_This project has no memory yet, so this is the {} other projects. You can offer the user "
      "`orvane profile apply` to write these {} into this repository's rules file._\n",
      is_of_team ? "team's baseline from" : "baseline from your",
      is_of_team ? "defaults" : "choices");
  const std::string footer = fmt::format(
      "{}\n_Each line is a summary. Before relying on one for anything non-trivial, call "
      "`memory_read_page` with the exact `path` shown and `scope: \"profile\"` to read its "
      "reasoning and evidence. `memory_query` finds the rest of the profile._\n",
      is_baseline ? baseline : "");

  // Fencing an empty text measures what the markers themselves cost.
  const std::size_t fixed = header.size() + fence_history("").size() + footer.size();
  // The sizes are unsigned: min keeps the difference at 0 where header and footer alone exceed the
  // budget, instead of wrapping to a huge room.
  const std::size_t room = budget - std::min(budget, fixed);
  std::string lines;
  // `left` counts the entries not yet written, the current one included, so size - left is its
  // index.
  for (std::size_t left = entries.size(); left > 0; --left) {
    const auto more = [](std::size_t count) {
      return count == 0 ? ""
                        : fmt::format("- …and {} more profile {} (`memory_query` finds them)\n",
                                      count, count == 1 ? "entry" : "entries");
    };
    const std::string line = profile_line(entries[entries.size() - left]) + "\n";
    // A line is accepted together with the note that would have to follow if the next one did not
    // fit. That room is still free when the loop stops, since more(left) is then the note reserved
    // one round earlier. The last entry reserves nothing because more(0) is empty.
    if (lines.size() + line.size() + more(left - 1).size() > room) {
      if (!lines.empty()) lines += more(left);
      // Later entries are not tried even if they are shorter, which keeps the order and makes the
      // count in the note right.
      break;
    }
    lines += line;
  }
  // Without a single line the header and footer would introduce nothing, so the whole text is left
  // out.
  return lines.empty() ? "" : header + fence_history(lines) + footer;
}

}  // namespace orvane
