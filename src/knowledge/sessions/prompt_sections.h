// The parts of the request by which a model writes a session's page. All budgets are in characters;
// a part that does not fit into its own is left out or says that it was cut.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/record.h"

namespace orvane::knowledge {

std::string_view page_prompt();
// With the language that the operator wants generated texts to have.
std::string in_language(std::string_view prompt, const std::optional<std::string>& language);

// What a project, or a caller, wants of its pages.
std::string preferences_section(const std::optional<std::string>& preferences, std::size_t budget);
std::string present_page_section(std::string_view body, std::size_t budget);
std::string titles_section(const std::vector<std::string>& titles, std::size_t budget);

// How much a schema takes of a model's input.
std::size_t schema_length(const record::Table& answer);

// The text, or its beginning and a line that says so.
std::string cut(std::string_view text, std::size_t characters);

// Left free for what providers add.
constexpr std::size_t reserve = 1024;

}  // namespace orvane::knowledge
