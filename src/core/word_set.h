#pragma once

#include <functional>
#include <set>
#include <string>

namespace orvane {

using WordSet = std::set<std::string, std::less<>>;

}  // namespace orvane
