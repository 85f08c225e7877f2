// What the config.json of a model says of its size.
#pragma once

#include <string_view>

#include "base/json.h"

namespace orvane::local {

// Throws std::runtime_error when there is no such member, or none above 0.
std::size_t size_in(const json::Value& config, std::string_view name);
float number_in(const json::Value& config, std::string_view name);
// Throws when the heads cannot share the hidden columns evenly.
void check_heads(const json::Value& config);

}  // namespace orvane::local
