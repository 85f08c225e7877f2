// Texts in what agents report, whose form differs from agent to agent.
#pragma once

#include <initializer_list>
#include <string>
#include <string_view>

#include "base/json.h"

namespace orvane::hooks {

// What a person would read of a value: a message may be a text, a list of pieces, or an object
// around either. Pictures and sound say nothing.
std::string readable(const json::Value& value);

// The first text that stands under one of the names, in the payload or in the event that it wraps.
std::string first_text(const json::Value& payload, std::initializer_list<std::string_view> names);

std::string first_line(std::string_view text);  // that is not blank

}  // namespace orvane::hooks
