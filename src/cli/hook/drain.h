// Brings the events that wait on the disk (cli/hook/spool.h) to their servers.
#pragma once

#include <chrono>
#include <cstddef>
#include <filesystem>
#include <optional>
#include <string>

#include "cli/invocation.h"

namespace orvane::cli {

struct DrainLimits {
  std::chrono::milliseconds all;        // for all of it
  std::chrono::milliseconds one_event;  // how long a server may take; a batch has as much for each event
};

struct DrainReport {
  std::size_t delivered = 0;
  std::size_t waiting = 0;  // in the end
  std::size_t dropped = 0;  // that no server will ever take
};

// Nothing when another process does the same all the time.
std::optional<DrainReport> drain(const Invocation& invocation, const DrainLimits& limits);

// Starts `orvane hook-drain` for it and returns at once. `token` is the one that hooks have now: events
// that the server refuses for their own are sent with it. Throws when it can't be started.
void start_drain(const std::filesystem::path& data_dir, const std::string& token = {});

}  // namespace orvane::cli
