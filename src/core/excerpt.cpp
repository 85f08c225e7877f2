/*
 * Makes titles, abstracts and summaries out of a page's frontmatter, and out of its Markdown where
 * that says nothing. `page_excerpt` falls back on `compact_extractively`, which gathers prose line
 * by line and uses `split_label` to leave out metadata. Both walks through a body, for the title
 * and for the prose, hand their lines to a CodeFence of their own, so that code is not taken for
 * text.
 */
#include "core/excerpt.h"

#include <algorithm>
#include <re2/re2.h>
#include <utility>

#include "base/text.h"
#include "core/code_fence.h"

namespace orvane {
namespace {

constexpr std::size_t longest_abstract = 256;
constexpr std::size_t longest_summary = 500;
constexpr std::size_t longest_input = 16384;
constexpr std::size_t longest_label = 256;

std::string cut(std::string_view text, std::size_t bytes) {
  return text::shortened(text::collapse_white_space(text), bytes);
}

// Lists and search results show titles whole, and agents pay for them.
std::string title_line(std::string_view text) {
  constexpr std::size_t longest_title = 160;  // characters
  return text::shortened_to_characters(text::trim(text), longest_title);
}

// A README often begins with a logo and badges beside the name: "# [![build](https://…)](https://…) Kestrel".
std::string without_pictures(std::string_view heading) {
  static const RE2 picture(R"(!\[[^\]]*\]\([^)]*\))");
  static const RE2 link(R"(\[([^\]]*)\]\([^)]*\))");
  std::string text(heading);
  if (heading.find("](") == heading.npos) return text;
  // Pictures go first: "[![build](a)](b) Kestrel" becomes "[](b) Kestrel", then " Kestrel". With
  // links first, "![build](b)" would be left.
  RE2::GlobalReplace(&text, picture, "");
  RE2::GlobalReplace(&text, link, R"(\1)");
  return text;
}

}  // namespace

// Digits need "." or ")" behind them, and a line without digits needs a bullet.
std::string_view without_list_marker(std::string_view line) {
  std::size_t end = std::min(line.find_first_not_of("0123456789"), line.size());
  const std::string_view marks = end > 0 ? ".)" : "-*+";
  if (end == line.size() || marks.find(line[end]) == marks.npos) return line;
  const std::string_view behind = line.substr(end + 1);
  const std::string_view item = text::trim(behind);
  // "3.5 GB" is no item: trimming takes nothing from "5 GB", so the line is returned whole. A
  // marker alone gives an empty item.
  return behind.empty() || item.size() < behind.size() ? item : line;
}

// The label must be set off by bold marks: "**Status:** accepted" gives "Status" and " accepted",
// with its space, while "Status: accepted" gives nothing. The parts point into the caller's line
// and must not outlive it.
std::optional<LabelledLine> split_label(std::string_view line) {
  constexpr std::string_view separators[] = {":**", "**:", ":__", "__:"};
  line.remove_prefix(std::min(line.find_first_not_of(" *-_"), line.size()));
  // The first such mark decides. If no separator begins there, later ones in the line are not
  // tried.
  const std::size_t end = std::min(line.find_first_of("*.!:?_`"), line.size());
  for (const std::string_view separator : separators)
    if (line.substr(end).starts_with(separator))
      return LabelledLine{line.substr(0, end), line.substr(end + separator.size())};
  return std::nullopt;
}

bool LabelledLine::is_metadata() const {
  constexpr std::string_view labels[] = {
      "date",      "tags",       "owner",        "owners",        "status",
      "author",    "authors",    "deciders",     "informed",      "consulted",
      "reviewers", "supersedes", "last updated", "superseded by", "decision-makers"};
  return std::ranges::count(labels, text::lower(text::collapse_white_space(label))) > 0;
}

std::string page_title(const json::Value& frontmatter, std::string_view body,
                       std::string_view path) {
  if (const auto title = text::trim(json::text_of(frontmatter, "title")); !title.empty())
    return title_line(title);
  CodeFence fence;
  // `is_code` is asked first because it must see each line to know which fences are open. A
  // heading that held nothing but badges is empty by now, and the search goes on.
  for (const std::string_view line : text::split(body, '\n'))
    if (!fence.is_code(line) && line.starts_with("# "))
      if (std::string title = title_line(without_pictures(line.substr(2))); !title.empty()) return title;
  path = path.substr(path.rfind('/') + 1);  // npos + 1 is 0
  if (path.ends_with(".md")) path.remove_suffix(3);
  return std::string(path);
}

Excerpt page_excerpt(const json::Value& frontmatter, std::string_view body) {
  std::string_view abstract = text::trim(json::text_of(frontmatter, "abstract"));
  std::string_view summary = text::trim(json::text_of(frontmatter, "summary"));
  std::string beginning;
  // `beginning` owns the text that the views point to until `cut` has copied it.
  if (abstract.empty() && summary.empty()) summary = beginning = compact_extractively(body);
  // One that is missing takes the other's text, and only then are both cut to their own lengths.
  if (abstract.empty()) abstract = summary;
  if (summary.empty()) summary = abstract;
  return {cut(abstract, longest_abstract), cut(summary, longest_summary)};
}

std::string compact_extractively(std::string_view markdown) {
  std::string prose;
  CodeFence fence;
  bool begins_paragraph = true;
  bool is_marked = false;
  // Bounds the work on long pages. Nothing behind this point is looked at, so a page that begins
  // with this much code gives an empty text.
  markdown = text::first_bytes(markdown, longest_input);
  for (const std::string_view line : text::split(markdown, '\n')) {
    if (fence.is_code(line)) continue;
    const std::string_view words = text::trim(line);
    if (words.empty()) {
      begins_paragraph = true;
      continue;
    }
    // The first line of a paragraph decides for all of it: behind the marker, lines are skipped
    // until a blank one. That keeps the note of an earlier compaction out of the next.
    if (std::exchange(begins_paragraph, false)) is_marked = words.starts_with(compacted_marker);
    const auto labelled = split_label(text::first_bytes(words, longest_label));
    if (is_marked || words.starts_with('#') || words == "---" ||
        (labelled && labelled->is_metadata()))
      continue;

    if (!prose.empty()) prose += ' ';
    prose += text::collapse_white_space(words);
    if (prose.size() > longest_summary) {
      // One character too many, so that whoever cuts the text shows that there was more.
      std::string_view rest = prose;
      rest.remove_prefix(text::first_bytes(prose, longest_summary).size());
      text::next_code_point(rest);
      // With 620 bytes of ASCII, 120 lie behind the limit and 119 after one character is taken, so
      // 501 remain.
      prose.resize(prose.size() - rest.size());
      break;
    }
  }
  return prose;
}

}  // namespace orvane
