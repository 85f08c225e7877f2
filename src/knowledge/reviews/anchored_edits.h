// Small changes of a page that a model proposes, each at the end of a section or in its place.
//
// They are made one after the other, and each is about the text as the one before it left it. A
// section is named by its heading to the letter. People and agents who patch a page have edits that
// forgive more: core/page_patch.h.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/record.h"

namespace orvane::knowledge {

struct AnchoredEdit {
  std::string op;      // "append", "add_section" or "replace_section"
  std::string anchor;  // "## Release process"
  std::string content;
  std::optional<std::string> section_sha256;  // what a replaced section is like
  std::optional<std::string> context;         // for readers

  static const record::Table& table();
};

// A heading and all below it, up to the next one that is as high.
struct PageSection {
  std::string_view heading;  // its whole line
  std::size_t level;
  std::size_t begin, end;  // in the body

  std::string sha256(std::string_view body) const;
};
std::vector<PageSection> sections_of(std::string_view body);

// Whether a heading names two sections, but for letter case and white space.
bool has_ambiguous_heading(const std::vector<PageSection>& sections);
// Those of the level 1.
std::size_t count_titles(const std::vector<PageSection>& sections);

// Makes all of them, or none. Returns why one can't be made: "patch_anchor_not_found".
std::optional<std::string_view> make_edits(std::string& body,
                                           const std::vector<AnchoredEdit>& edits);

}  // namespace orvane::knowledge
