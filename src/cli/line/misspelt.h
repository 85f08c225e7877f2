// What people have meant who typed a word that is none of ours.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace orvane::cli {

// The name that looks most like the word; empty when none looks like it.
std::string misspelt(std::string_view word, const std::vector<std::string>& names);

}  // namespace orvane::cli
