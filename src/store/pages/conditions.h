// What statements about pages have in common. `page` is the name that a statement gives the table,
// and numbers stand for its parameters: live("pg", 3) compares with ?3.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace orvane::pages {

// The present version, unless the page has expired at the time of the parameter.
std::string live(std::string_view page, int now);
// This version has not expired.
std::string unexpired(std::string_view page, int now);
// The same, and neither has the page: its history expires with it.
std::string unexpired_page(std::string_view page, int now);

// The page went into another one, and only says where.
std::string merged_away(std::string_view page);

// A decision that no longer holds. It says so on its status line: "**Status:** superseded by [[...]]".
std::string replaced(std::string_view page);

// The text that a page's snippet is made from.
std::string snippet_source(std::string_view page);

// In a project that the reader may read there are pages of single people: their slots, and what sums up their
// sessions. Whatever is listed or counted for a reader needs this condition. It takes three parameters in a
// row: Reader::own_slots, Reader::sessions.sees_all and .owner.
std::string visible(std::string_view page, int first_parameter);

// What a list or a search may be narrowed to. Absent means all.
struct Filter {
  std::optional<std::string> kind{};  // in any letter case, like the tag
  std::optional<std::string> tier{};
  std::optional<std::string> path_prefix{};
  std::optional<std::string> tag{};
};

// Takes the filter's four members as parameters, in their order.
std::string matches(std::string_view page, int first_parameter);
// For pages_fts: what all matching pages have, and few others.
std::vector<std::string> filter_expressions(const Filter& filter);

}  // namespace orvane::pages
