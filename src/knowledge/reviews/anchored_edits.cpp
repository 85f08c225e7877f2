/*
 * Applies edits to a markdown page, each tied to one of its headings. The body is cut into nested
 * spans by heading level, an edit is checked against them, and its text is then spliced in. Spans
 * are byte offsets and headings are views into the body, so they are worked out anew for each
 * edit. A list of edits runs on a copy that replaces the body only if all succeed; a refusal comes
 * back as a short code.
 */
#include "knowledge/reviews/anchored_edits.h"

#include <algorithm>
#include <fmt/format.h>
#include <re2/re2.h>
#include <set>

#include "base/digest.h"
#include "base/text.h"
#include "core/code_fence.h"
#include "core/title_key.h"

namespace orvane::knowledge {
namespace {

std::string_view without_line_end(std::string_view line) {
  return line.substr(0, line.find_last_not_of("\r\n") + 1);  // npos + 1 is 0
}

// Nothing for a line that is no heading: "#tag" is none, nor is one that is indented.
std::optional<std::size_t> level_of(std::string_view line) {
  // For a line of nothing but # the search gives npos, which min turns into the line's length. No
  // space follows there, so it isn't a heading.
  const std::size_t level = std::min(line.find_first_not_of('#'), line.size());
  const bool is_heading = level >= 1 && level <= 6 && line.substr(level).starts_with(' ');
  return is_heading ? std::optional(level) : std::nullopt;
}

std::string_view first_line(std::string_view text) {
  for (const std::string_view line : text::split(text, '\n'))
    if (!text::is_blank(line)) return without_line_end(line);
  return {};
}

// The lines that say something, without their place in a list.
std::set<std::string> statements_of(std::string_view text) {
  static const re2::RE2 item(R"(^\s*([-*+]|\d+[.)])\s+)");
  std::set<std::string> statements;
  for (const std::string_view line : text::split(text, '\n')) {
    re2::StringPiece statement = line;
    // Moves past a list marker if there is one and otherwise changes nothing, so "- Use tabs" and
    // "2. Use tabs" give the same statement.
    re2::RE2::Consume(&statement, item);
    if (!text::is_blank(line)) statements.insert(title_key({statement.data(), statement.size()}));
  }
  return statements;
}

using Fault = std::optional<std::string_view>;

// Makes one edit, or returns the code of the first check that fails. The body is touched only at
// the end, after all checks.
Fault make_edit(std::string& body, const AnchoredEdit& edit) {
  const auto sections = sections_of(body);
  const auto is_alike = [&](const PageSection& section) {
    return title_key(section.heading) == title_key(edit.anchor);
  };
  if (edit.op == "delete_section") return "unsupported_patch_op";
  // Compares by title_key, while the search below wants the exact heading. An anchor with a
  // lookalike on the page is refused even if just one heading fits exactly.
  if (std::ranges::count_if(sections, is_alike) > 1) return "duplicate_anchor";
  const auto section = std::ranges::find(sections, edit.anchor, &PageSection::heading);
  if (section == sections.end()) return "patch_anchor_not_found";
  if (section->level == 1) return "patch_h1_anchor_unsupported";  // it is the whole page

  // Behind its last line: blank lines belong to a section too.
  std::size_t begin = body.find_last_not_of(" \t\r\n", section->end - 1) + 1;
  const std::string_view opening = first_line(edit.content);
  if (edit.op == "add_section") {
    const auto level = level_of(opening);
    if (!level) return "add_section_missing_heading";
    if (*level == 1) return "add_section_h1_unsupported";
    // The new section lands behind the anchor's whole span, subsections included. Only an equal
    // level makes it a sibling; a ### behind a ## would become part of the anchor's section.
    if (*level != section->level) return "add_section_heading_level_mismatch";
  } else if (edit.op == "replace_section") {
    if (!edit.section_sha256) return "replace_section_missing_hash";
    // Refuses to overwrite a section that has changed since the hash was taken. Edits earlier in
    // the same list that alter the span count as changes too.
    if (*edit.section_sha256 != section->sha256(body)) return "replace_section_hash_mismatch";
    if (opening.empty()) return "replace_section_missing_heading";
    if (opening != edit.anchor) return "replace_section_anchor_mismatch";
    // The content brings its own heading, so the old one is replaced along with the text.
    begin = section->begin;
  } else if (edit.op != "append") {
    return "unsupported_patch_op";
  } else if (std::ranges::includes(statements_of(std::string_view(body).substr(
                                       section->begin, section->end - section->begin)),
                                   statements_of(edit.content))) {
    // Each line of the content is already in the section, whatever its list marker. Content
    // without any text ends here as well, because the empty set is included in every set.
    return "patch_without_news";
  }
  // Only a replacement begins at the section's start, where the blank line in front of it is still
  // in place. Otherwise the block brings its own, and one behind it if more of the page follows.
  const std::string block =
      fmt::format("{}{}{}", begin == section->begin ? "" : "\n\n", text::trim(edit.content),
                  section->end < body.size() ? "\n\n" : "\n");
  // For the other operations this range holds just the blank space at the section's end, so gaps
  // don't grow with each edit.
  body.replace(begin, section->end - begin, block);
  return std::nullopt;
}

}  // namespace

// The body must be the one that the section was cut from. Blank lines at the end of the span
// change the hash.
std::string PageSection::sha256(std::string_view body) const {
  return digest::sha256_hex(body.substr(begin, end - begin));
}

// A section runs to the next heading of the same or a smaller level number, or to the end of the
// page. With ## A, ### B, ## C, the span of A holds B, and both end where C begins. Text before
// the first heading belongs to no section.
std::vector<PageSection> sections_of(std::string_view body) {
  std::vector<PageSection> sections;
  std::vector<std::size_t> open;  // those around the current line, the innermost last
  CodeFence fence;
  std::size_t begin = 0;
  for (const std::string_view whole_line : text::split(body, '\n')) {
    const std::string_view line = without_line_end(whole_line);
    // A # line within a code block opens no section.
    const auto level = fence.is_code(line) ? std::nullopt : level_of(line);
    if (level) {
      for (; !open.empty() && sections[open.back()].level >= *level; open.pop_back())
        sections[open.back()].end = begin;
      open.push_back(sections.size());
      // The end is provisional and stands if no later heading closes the section.
      sections.push_back({line, *level, begin, body.size()});
    }
    // The 1 is for the newline at which the text was split. After the last line begin may lie past
    // the end, but it isn't used again.
    begin += whole_line.size() + 1;
  }
  return sections;
}

// Uses the same key as make_edit, so it is true for a page on which some anchors would be refused
// as duplicates.
bool has_ambiguous_heading(const std::vector<PageSection>& sections) {
  std::set<std::string> keys;
  return !std::ranges::all_of(sections, [&](const PageSection& section) {
    return keys.insert(title_key(section.heading)).second;
  });
}

std::size_t count_titles(const std::vector<PageSection>& sections) {
  return static_cast<std::size_t>(std::ranges::count(sections, 1u, &PageSection::level));
}

// Each edit sees the page as the earlier ones left it, so it may be anchored at a section that was
// just added. The first fault ends the run and leaves body as it was.
std::optional<std::string_view> make_edits(std::string& body,
                                           const std::vector<AnchoredEdit>& edits) {
  std::string edited = body;
  for (const AnchoredEdit& edit : edits)
    if (const Fault fault = make_edit(edited, edit)) return fault;
  body = std::move(edited);
  return std::nullopt;
}

const record::Table& AnchoredEdit::table() {
  using E = AnchoredEdit;
  static const auto table =
      record::Table::of<E>(
          "AutoImprovePatchEdit",
          {
              record::defaulted<&E::op>("op").says(
                  "`append`, `add_section`, or `replace_section`."),
              record::defaulted<&E::anchor>("anchor").says(
                  "Exact markdown heading anchor, including marker, e.g. `## Release process`."),
              record::defaulted<&E::content>("content").says(
                  "Markdown content to insert or replace."),
              record::optional<&E::section_sha256>("section_sha256")
                  .says("Required for replace_section; sha256 of the anchored section span."),
              record::optional<&E::context>("context").says(
                  "Optional surrounding context for model readability."),
          })
          .says("One anchored patch edit.");
  return table;
}

}  // namespace orvane::knowledge
