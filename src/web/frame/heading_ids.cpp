/*
 * Makes a heading's text into an id that is unique within one HeadingIds object, so a page needs a
 * single object for all its headings.
 */
#include "web/frame/heading_ids.h"

#include <fmt/format.h>

#include "base/text.h"

namespace orvane::web {
namespace {

std::string slug(std::string_view text) {
  std::string slug;
  const std::string lower = text::lower(text);
  for (std::string_view rest = lower; !rest.empty();) {
    const char32_t letter = text::next_code_point(rest);
    if (text::is_letter_or_digit(letter) || letter == '_')
      text::append_code_point(slug, letter);
    else if ((text::is_white_space(letter) || letter == '-' || letter == U'–' || letter == U'—') &&
             !slug.empty() && slug.back() != '-')
      slug += '-';
  }
  if (slug.ends_with('-')) slug.pop_back();
  return slug.empty() ? "section" : slug;
}

}  // namespace

std::string HeadingIds::make(std::string_view heading) {
  const std::string base = slug(heading);
  std::string id = base;
  // Three times "Notes" gives notes, notes-1, notes-2. Numbers already taken by another heading,
  // such as "Notes 1", are passed over.
  if (!used_.insert(id).second)
    for (int& number = last_[base]; !used_.insert(id).second;) id = fmt::format("{}-{}", base, ++number);
  return id;
}

}  // namespace orvane::web
