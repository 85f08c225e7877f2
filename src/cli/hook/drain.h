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
  // Whether to give up when another process is waiting for its turn: that one will see to all events that
  // are there now. Else agents at work would gather processes behind a slow server.
  bool leaves_queue = false;
};

struct DrainReport {
  std::size_t delivered = 0;
  std::size_t waiting = 0;  // in the end
  std::size_t dropped = 0;  // that no server will ever take
};

// Only one process does this at a time. Nothing when its turn did not come.
std::optional<DrainReport> drain(const Invocation& invocation, const DrainLimits& limits);

// Starts `orvane hook-drain` for it and returns at once. `token` is the one that hooks have now for the
// configured server, which may refuse those of older events. Throws when it can't be started. Returns false
// where each one that ends would stay as a dead entry: the caller had better drain by itself.
bool start_drain(const std::filesystem::path& data_dir, const std::string& token = {});

}  // namespace orvane::cli
