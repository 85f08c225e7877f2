// What agents and the programs around them put into a prompt, by the marks that they give it.
#pragma once

#include <string_view>
#include <vector>

#include "core/prompt_parts.h"

namespace orvane {

// For each byte: `typed` stands for whatever bears no such mark.
std::vector<Voice> mark_program_texts(std::string_view prompt);

}  // namespace orvane
