// Brings the events that wait on the disk (cli/hook/spool.h) to their servers. Each server is served by
// itself, at the same time as all others: none has to wait for one that is slow, silent or gone.
#pragma once

#include <chrono>
#include <cstddef>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "cli/line/invocation.h"

namespace orvane::cli {

struct DrainLimits {
  std::chrono::milliseconds all;        // for each server
  std::chrono::milliseconds one_event;  // how long a server may take; a batch has as much for each event
  // How long to wait for another process that serves the same server. Who doesn't wait can rely on it: it
  // takes along what is there now.
  std::chrono::milliseconds turn{0};
};

// Why events still wait.
struct DeliveryTrouble {
  enum class Kind {
    away,  // nobody answers: the server may just not have been started yet
    unauthorized,
    other_program,  // what answers there is no orvane
    refuses,
    unreadable,  // the events, or the folder in which they wait
  };
  Kind kind;
  std::string server;  // its URL, for people; the folder where that can't be read
  std::string detail;
};
// For its user, in one line.
void tell_of(const DeliveryTrouble& trouble, const Invocation& invocation);

struct DrainReport {
  std::size_t delivered = 0;
  std::size_t waiting = 0;  // in the end
  std::size_t dropped = 0;  // that no server will ever take
  std::size_t busy = 0;     // servers that another process serves
  std::vector<DeliveryTrouble> troubles{};
};

// For all servers, or for the one with this queue.
DrainReport drain(const Invocation& invocation, const DrainLimits& limits,
                  const std::filesystem::path& queue = {});

// Where a process that nobody waits for writes its errors: a file of that name, or nowhere.
std::filesystem::path detached_log(const std::filesystem::path& data_dir, std::string_view name);

// Starts `orvane hook-drain` for all of it and returns at once. Throws when it can't be started. Returns false
// where each one that ends would stay as a dead entry: the caller had better drain by itself.
bool start_drain(const std::filesystem::path& data_dir);

}  // namespace orvane::cli
