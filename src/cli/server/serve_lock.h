// Two servers on one data directory would corrupt it. Each takes this lock first and keeps it to its end.
#pragma once

#include <filesystem>
#include <optional>
#include <string>

#include "base/file_lock.h"

namespace orvane::cli {

// Creates the data directory if need be. Throws when another server holds the lock, naming it, unless
// `force`; then, and where the file system knows no locks, the server runs without the guard.
std::optional<FileLock> acquire_serve_lock(const std::filesystem::path& data_dir, bool force);

// Tells commands on this machine where the holder of the lock listens: "http://127.0.0.1:49374/memory".
void announce_server(const std::filesystem::path& data_dir, const std::string& url);

// For whoever changes the data beneath a server: none runs, and none starts as long as this is held. Nothing when
// one runs.
std::optional<FileLock> lock_out_servers(const std::filesystem::path& data_dir);

// Whether a server runs on the data directory. Changes nothing there; yes where there is no telling.
bool is_served(const std::filesystem::path& data_dir);
// The id of the process that does; nothing where none runs, or none is known.
std::optional<std::string> serving_process(const std::filesystem::path& data_dir);
// Whether one began a few minutes ago at most, and has no address yet: after an upgrade or a restore it has much to do.
bool is_starting(const std::filesystem::path& data_dir);
// Where that server listens; nothing where none runs, or it has not said so.
std::optional<std::string> serving_url(const std::filesystem::path& data_dir);

}  // namespace orvane::cli
