#pragma once

#include <chrono>
#include <stop_token>

namespace orvane {

// Waits so long, unless it is stopped. Returns whether the time has passed without that.
bool pause_for(std::chrono::milliseconds time, const std::stop_token& stop);

}  // namespace orvane
