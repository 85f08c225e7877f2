// Long fixed texts that are built into the program: SQL, message catalogs, prompts, pages.
#pragma once

#include <string_view>
#include <vector>

namespace orvane::embedded {

// The text of the file at `path`, written from src/ ("store/schema/V001__init.sql"). A path that
// does not exist is a programming error and throws std::logic_error.
std::string_view text(std::string_view path);

// The paths of all that begin so, in their order.
std::vector<std::string_view> paths(std::string_view beginning);

}  // namespace orvane::embedded
