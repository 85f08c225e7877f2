/*
 * Applies a list of edits to a Markdown text in one go and lists the text's sections with their
 * digests. `apply_edits` checks the sizes, has a `Patch` cut the body into sections, turns the
 * edits into `Change` records through `plan`, and lets `result` sort and splice them. The offsets
 * in a `Change` refer to the untouched body, so a refusal, thrown as `Error`, leaves nothing half
 * done. Titles are views into the body, which must outlive the `Patch`. `outline` cuts and digests
 * in the same way, so the digests it gives match those that a replacement is checked against.
 */
#include "core/page_patch.h"

#include <algorithm>
#include <fmt/format.h>
#include <set>

#include "base/digest.h"
#include "base/text.h"
#include "core/code_fence.h"

namespace orvane::page_patch {
namespace {

constexpr std::size_t most_edits = 32;
constexpr std::size_t longest_content = 65'536;  // in characters, as all limits here
constexpr std::size_t longest_contents = 4 * longest_content;
constexpr std::size_t most_listed_sections = 100;

[[noreturn]] void refuse_as_invalid(const std::string& text) {
  throw Error("invalid_patch", text);
}

// --- Headings ------------------------------------------------------------------------------------

struct Heading {
  std::uint32_t level;
  std::string_view title;
};

// "## Rollout", also "##   Rollout ##"; "#tag" is none.
std::optional<Heading> parse_heading(std::string_view line) {
  // The `min` turns npos, for a line of blanks alone, into a length that `remove_prefix` accepts.
  const std::size_t indent = std::min(line.find_first_not_of(' '), line.size());
  line.remove_prefix(indent);
  const std::size_t level = std::min(line.find_first_not_of('#'), line.size());
  line.remove_prefix(level);
  if (indent > 3 || level < 1 || level > 6) return std::nullopt;
  // "\r" is among the blanks because lines are split at "\n" alone, and a heading in a page with
  // Windows breaks still carries it.
  if (!line.empty() && std::string_view(" \t\f\r\n").find(line[0]) == line.npos)
    return std::nullopt;

  std::string_view title = text::trim(line);
  // A closing row of "#" counts only behind a blank. In "Rollout ##" `last` is 7, the blank, and
  // the title is cut to "Rollout"; in "C#" it is 0, the letter, and the "#" stays.
  const std::size_t last = title.find_last_not_of('#');
  if (last == title.npos) return std::nullopt;  // nothing, or only "#"
  if (last + 1 < title.size() && (title[last] == ' ' || title[last] == '\t'))
    title = text::trim(title.substr(0, last));
  return Heading{static_cast<std::uint32_t>(level), title};
}

// Equal for the ways in which people write one heading.
std::string key_of(std::string_view anchor) {
  // An anchor without "#" is taken as the title itself, so "## A", "#   a" and "a" all give "a".
  const auto heading = parse_heading(anchor);
  return text::lower(text::collapse_white_space(heading ? heading->title : anchor));
}

// Takes the lines one after the other, and finds no headings in code and comments.
class HeadingScan {
 public:
  // Has state, so it must get each line of a text once and in order. The comment is looked at
  // before the fence: a fence within a comment never reaches `fence_`, and "<!--" within a fence
  // opens no comment.
  std::optional<Heading> next(std::string_view line) {
    if (in_comment_) {
      in_comment_ = line.find("-->") == line.npos;
      return std::nullopt;
    }
    if (fence_.is_code(line)) return std::nullopt;
    const std::size_t start = line.find_first_not_of(' ');
    if (start <= 3 && line.substr(start).starts_with("<!--")) {
      in_comment_ = line.find("-->", start) == line.npos;
      return std::nullopt;
    }
    return parse_heading(line);
  }

 private:
  CodeFence fence_;
  bool in_comment_ = false;
};

// A range of the body in bytes, from `start` to just before `end`. `start` also serves as the
// section's identity, as no two headings begin at one offset.
struct Section {
  std::string_view title;
  std::string key;
  std::uint32_t level;
  std::size_t start;       // of the heading's line
  std::size_t body_start;  // of the line after it
  std::size_t end;         // with all sections below it
};

// A heading ends the open sections of its own or a deeper level. In "## A\n### A.1\nx\n## B\n"
// they start at 0, 5 and 15; "## B" sets the `end` of both A.1 and A to 15, while B keeps the 20
// given at its creation.
std::vector<Section> split_sections(std::string_view body) {
  std::vector<Section> sections;
  std::vector<std::size_t> open;  // those around the current line, the innermost last
  HeadingScan scan;
  std::size_t start = 0;
  for (const std::string_view line : text::split(body, '\n')) {
    const std::size_t next = std::min(start + line.size() + 1, body.size());
    if (const auto heading = scan.next(line)) {
      for (; !open.empty() && sections[open.back()].level >= heading->level; open.pop_back())
        sections[open.back()].end = start;
      open.push_back(sections.size());
      sections.push_back(
          {heading->title, key_of(heading->title), heading->level, start, next, body.size()});
    }
    start = next;
  }
  return sections;
}

std::string digest_of(std::string_view body, const Section& section) {
  return digest::sha256_hex(body.substr(section.start, section.end - section.start));
}

// --- Line breaks ---------------------------------------------------------------------------------

constexpr std::string_view breaks = "\r\n";

std::string_view leading_breaks(std::string_view text) {
  return text.substr(0, text.find_first_not_of(breaks));
}
std::string_view trailing_breaks(std::string_view text) {
  return text.substr(text.find_last_not_of(breaks) + 1);  // npos + 1 is 0
}

// The one that most lines end with.
std::string_view usual_break(std::string_view text) {
  // Windows breaks win a tie, and a text without any break gets "\n".
  std::size_t windows = 0;
  std::size_t others = 0;
  for (std::size_t at = text.find('\n'); at != text.npos; at = text.find('\n', at + 1))
    ++(at > 0 && text[at - 1] == '\r' ? windows : others);
  return windows > 0 && windows >= others ? "\r\n" : "\n";
}

// --- Patching ------------------------------------------------------------------------------------

// Changes at one place of the page follow each other in this order.
enum class Kind { section_text, end_of_section, end_of_page, new_section };

struct Change {
  Kind kind;
  std::size_t begin;  // of what it takes the place of
  std::size_t end;
  std::string text;
  // It stays npos for edits that name no existing section; npos lies below no `end`, so `result`
  // finds no overlap for them.
  std::size_t section = std::string::npos;  // where the one begins that the edit names
};

class Patch {
 public:
  explicit Patch(std::string_view body)
      : body_(body), line_break_(usual_break(body)), sections_(split_sections(body)) {}

  void plan(const Append& edit);
  void plan(const AddSection& edit);
  void plan(const ReplaceSection& edit);

  std::string result();

 private:
  const Section& find(const std::string& anchor) const;
  void refuse_second_edit(const Section& section) const;
  std::string whole_lines(std::string_view text) const {
    return fmt::format("{}{}", text, text.ends_with('\n') ? "" : line_break_);
  }

  const std::string_view body_;
  const std::string_view line_break_;
  const std::vector<Section> sections_;
  std::vector<Change> changes_;
  std::set<std::string> new_headings_;
};

const Section& Patch::find(const std::string& anchor) const {
  const std::string key = key_of(anchor);
  const auto found = std::ranges::find(sections_, key, &Section::key);
  if (found == sections_.end()) throw Error("anchor_not_found", "anchor not found: ", anchor);
  if (std::ranges::count(sections_, key, &Section::key) > 1)
    throw Error("ambiguous_anchor", "anchor is ambiguous: ", anchor);
  return *found;
}

// Appending to a section and replacing it count as two edits of it as well, since both leave its
// `start` in `changes_`.
void Patch::refuse_second_edit(const Section& section) const {
  if (std::ranges::count(changes_, section.start, &Change::section) > 0)
    throw Error("duplicate_target", "more than one edit targets anchor: ", section.title);
}

void Patch::plan(const Append& edit) {
  if (edit.target == AppendTarget::section) {
    if (!edit.anchor) refuse_as_invalid("append target section requires an anchor");
    const Section& section = find(*edit.anchor);
    refuse_second_edit(section);
    changes_.push_back(
        {Kind::end_of_section, section.end, section.end, whole_lines(edit.content), section.start});
    return;
  }
  if (edit.anchor && !text::is_blank(*edit.anchor))
    refuse_as_invalid("append target end_of_page cannot have an anchor");
  if (std::ranges::count(changes_, Kind::end_of_page, &Change::kind) > 0)
    throw Error("duplicate_target", "more than one edit targets anchor: ", "end_of_page");
  changes_.push_back({Kind::end_of_page, body_.size(), body_.size(), whole_lines(edit.content)});
}

void Patch::plan(const AddSection& edit) {
  const auto heading = parse_heading(edit.anchor);
  // `parse_heading` expects a single line and would take "Two\n## Lines" as one title, so a break
  // is refused here.
  if (!heading || heading->level < 2 || edit.anchor.find('\n') != std::string::npos)
    refuse_as_invalid("add_section anchor must be one ATX level 2-6 heading");
  const std::string key = key_of(heading->title);
  // The key is inserted just when the page lacks it; `second` is false where an earlier edit of
  // this patch added the same heading.
  if (std::ranges::count(sections_, key, &Section::key) > 0 || !new_headings_.insert(key).second)
    throw Error("heading_exists", "heading already exists: ", heading->title);

  std::string text =
      fmt::format("{} {}{}", std::string(heading->level, '#'), heading->title, line_break_);
  std::string_view content = edit.content;
  content.remove_prefix(leading_breaks(content).size());
  if (!content.empty()) text += fmt::format("{}{}", line_break_, whole_lines(content));
  changes_.push_back({Kind::new_section, body_.size(), body_.size(), std::move(text)});
}

void Patch::plan(const ReplaceSection& edit) {
  const Section& section = find(edit.anchor);
  if (section.level == 1) {
    throw Error(
        "title_section",
        "replace_section cannot target the level 1 title, whose section is the whole page: ",
        section.title);
  }
  refuse_second_edit(section);
  if (text::trim(edit.section_sha256) != digest_of(body_, section))
    throw Error("section_precondition_failed", "section precondition failed: ", section.title);
  // The heading's line stays in place, so repeating it in the content would double it. One shown
  // in a code fence is let through by the scan.
  HeadingScan scan;
  for (const std::string_view line : text::split(edit.content, '\n'))
    if (const auto heading = scan.next(line); heading && key_of(heading->title) == section.key) {
      throw Error("section_content_repeats_heading",
                  "replace_section content must not repeat the section heading: ", section.title);
    }

  // The blank lines around the text stay as they were.
  const std::string_view old = body_.substr(section.body_start, section.end - section.body_start);
  const std::string_view after = trailing_breaks(old);
  // The first break of `after` ends the last line of text, the rest are blank lines. With
  // "\ntext\n\n" and the content "new", the parts are "\n", "new", "\n" and "\n"; with no content,
  // that first break goes too.
  const std::size_t end_of_line = after.find('\n') + 1;  // npos + 1 is 0
  std::string_view content = edit.content;
  content.remove_prefix(leading_breaks(content).size());
  content.remove_suffix(trailing_breaks(content).size());
  std::string text(leading_breaks(old));
  if (!content.empty())
    text += fmt::format("{}{}", content, end_of_line ? after.substr(0, end_of_line) : line_break_);
  text += after.substr(end_of_line);
  changes_.push_back(
      {Kind::section_text, section.body_start, section.end, std::move(text), section.start});
}

std::string Patch::result() {
  // A section that an edit names must not begin inside a range that another replaces. In "##
  // A\n### A.1\nx\n" replacing A covers 5 to 15, and A.1 begins at 5, so both together are
  // refused. Appending to A while replacing A.1 passes, as A begins at 0.
  for (const Change& change : changes_)
    for (const Change& other : changes_)
      if (other.begin <= change.section && change.section < other.end)
        throw Error("overlapping_edits", "edits overlap");
  // Where several changes meet at the end of the page, `kind` puts them in order, and the stable
  // sort keeps added sections as the edits list them.
  std::ranges::stable_sort(changes_, {}, [](const Change& change) {
    return std::tuple(change.begin, change.end, change.kind);
  });

  std::string result;
  std::size_t copied = 0;
  for (const Change& change : changes_) {
    // Sorted and free of overlaps, `begin` is never below `copied`; otherwise the subtraction
    // would wrap.
    result += body_.substr(copied, change.begin - copied);
    copied = change.end;
    // Leaves early so that emptying a section whose heading ends the page adds no break.
    if (change.text.empty()) continue;
    // The page may end in the middle of a line, even in that of a heading.
    if (!result.empty() && !result.ends_with('\n')) result += line_break_;
    const bool follows_blank_line = result.ends_with("\n\n") || result.ends_with("\r\n\r\n");
    if (change.kind == Kind::new_section && !result.empty() && !follows_blank_line)
      result += line_break_;
    result += change.text;
  }
  result += body_.substr(copied);
  return result;
}

// Runs before the page is split. `all` cannot overflow, as no more than 32 sizes of at most 65,536
// are added.
void check_size(const std::vector<Edit>& edits) {
  if (edits.empty()) refuse_as_invalid("at least one edit is required");
  if (edits.size() > most_edits) refuse_as_invalid("too many edits (maximum 32)");
  std::size_t all = 0;
  for (const Edit& edit : edits) {
    const std::size_t size =
        std::visit([](const auto& known) { return text::count_code_points(known.content); }, edit);
    if (size > longest_content) refuse_as_invalid("edit content is too large");
    all += size;
  }
  if (all > longest_contents) refuse_as_invalid("combined edit content is too large");
}

}  // namespace

// --- Records -------------------------------------------------------------------------------------

const record::Names& names_of(AppendTarget) {
  static const record::Names names("AppendTarget", {
      {AppendTarget::section, "section"},
      {AppendTarget::end_of_page, "end_of_page"},
  });
  return names;
}

const record::Table& Append::table() {
  static const auto table = record::Table::of<Append>("append", {
      record::required<&Append::target>("target"),
      record::optional<&Append::anchor>("anchor"),
      record::required<&Append::content>("content"),
  });
  return table;
}

const record::Table& AddSection::table() {
  static const auto table = record::Table::of<AddSection>("add_section", {
      record::required<&AddSection::anchor>("anchor"),
      record::required<&AddSection::content>("content"),
  });
  return table;
}

const record::Table& ReplaceSection::table() {
  static const auto table = record::Table::of<ReplaceSection>("replace_section", {
      record::required<&ReplaceSection::anchor>("anchor"),
      record::required<&ReplaceSection::section_sha256>("section_sha256"),
      record::required<&ReplaceSection::content>("content"),
  });
  return table;
}

const record::Variants& variants_of(const Edit&) {
  // The `op` in the JSON chooses the alternative. The parameter has no name, as its type alone
  // selects the overload.
  static const auto variants =
      record::Variants::of<Append, AddSection, ReplaceSection>("PagePatchEdit", "op");
  return variants;
}

const record::Table& SectionEntry::table() {
  static const auto table = record::Table::of<SectionEntry>("SectionEntry", {
      record::required<&SectionEntry::anchor>("anchor"),
      record::required<&SectionEntry::level>("level"),
      record::required<&SectionEntry::sha256>("sha256"),
  });
  return table;
}

// -------------------------------------------------------------------------------------------------

std::string apply_edits(std::string_view body, const std::vector<Edit>& edits) {
  check_size(edits);
  Patch patch(body);
  // Planned in the given order, so the first edit that does not fit is the one reported; overlaps
  // come up later, in `result`.
  for (const Edit& edit : edits) std::visit([&](const auto& known) { patch.plan(known); }, edit);
  return patch.result();
}

Outline outline(std::string_view body) {
  const std::vector<Section> sections = split_sections(body);
  Outline outline;
  for (const Section& section : sections) {
    // Tested before adding, so exactly 100 sections are not marked as truncated, while a 101st is
    // what sets the flag.
    if (outline.sections.size() == most_listed_sections) {
      outline.is_truncated = true;
      break;
    }
    outline.sections.push_back(
        {std::string(section.title), section.level, digest_of(body, section)});
  }
  return outline;
}

}  // namespace orvane::page_patch
