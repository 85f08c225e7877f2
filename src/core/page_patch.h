// Changes parts of a Markdown page that are named by their headings, so that nobody has to send the
// whole text again.
//
// All edits of a patch are about the text as it was before. Either all of them are made or none.
#pragma once

#include <cstdint>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "base/record.h"

namespace orvane::page_patch {

// --- Edits ---------------------------------------------------------------------------------------
// `anchor` is a heading of the page. Letter case, blanks and the number of "#" do not matter.

enum class AppendTarget { section, end_of_page };
const record::Names& names_of(AppendTarget);

struct Append {
  AppendTarget target{};
  std::optional<std::string> anchor{};  // of the section
  std::string content;

  static const record::Table& table();
};

// At the end of the page. Here the anchor is the line of the new heading: "## Rollout".
struct AddSection {
  std::string anchor;
  std::string content;

  static const record::Table& table();
};

// Everything below the heading, other sections included.
struct ReplaceSection {
  std::string anchor;
  std::string section_sha256;  // as `outline` gave it: what the writer saw is still there
  std::string content;

  static const record::Table& table();
};

using Edit = std::variant<Append, AddSection, ReplaceSection>;
const record::Variants& variants_of(const Edit&);

// --- Patching ------------------------------------------------------------------------------------

// The patch does not fit the page. The text tells its writer why.
class Error : public std::runtime_error {
 public:
  // The heading that the text is about, if it is about one, stands at its end.
  Error(std::string_view reason, const std::string& text,
        std::optional<std::string_view> heading = {})
      : std::runtime_error(text + std::string(heading.value_or(""))),
        reason_(reason),
        heading_(heading) {}

  // For programs: "anchor_not_found".
  std::string_view reason() const { return reason_; }
  const std::optional<std::string>& heading() const { return heading_; }

 private:
  std::string_view reason_;
  std::optional<std::string> heading_;
};

// `body` is the page without its frontmatter.
std::string apply_edits(std::string_view body, const std::vector<Edit>& edits);

// --- Sections ------------------------------------------------------------------------------------

struct SectionEntry {
  std::string anchor;
  std::uint32_t level = 0;
  std::string sha256;  // of the heading and all below it

  static const record::Table& table();
};

struct Outline {
  std::vector<SectionEntry> sections;  // the first 100
  bool is_truncated = false;
};
Outline outline(std::string_view body);

}  // namespace orvane::page_patch
