// Brings the events that wait on the disk (cli/hook/spool.h) to their servers.
#pragma once

#include <filesystem>
#include <string>

namespace orvane::cli {

// Starts `orvane hook-drain` for it and returns at once. `token` is the one that hooks have now: events
// that the server refuses for their own are sent with it. Throws when it can't be started.
void start_drain(const std::filesystem::path& data_dir, const std::string& token = {});

}  // namespace orvane::cli
