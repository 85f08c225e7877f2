/*
 * Passes the right to serve a queue from process to process, by a lock on one file in it. The lock
 * says who has the turn, the file's modification time by when the holder will be heard of again.
 * take reads that time to find a stopped holder, extend moves it, and was_delivered_lately takes
 * it for the time of the last turn.
 */
#include "cli/hook/delivery_turn.h"

#include <algorithm>
#include <system_error>
#include <thread>

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;
using FileClock = fs::file_time_type::clock;

constexpr auto between_tries = 25ms;
// A busy machine may keep a process from its work for so long.
constexpr auto grace = 3s;
// Nobody plans further ahead, unless the clock has gone back since.
constexpr auto furthest = 2h;

fs::path file_in(const fs::path& queue) { return queue / ".drain.lock"; }

bool is_overdue(const fs::path& file) {
  std::error_code gone;
  const auto end = fs::last_write_time(file, gone);
  if (gone) return false;
  const auto now = FileClock::now();
  // After extend(10s), a silent holder is overdue once 13 seconds have passed.
  return end + grace < now || end > now + furthest;
}

}  // namespace

std::optional<DeliveryTurn> DeliveryTurn::take(const fs::path& queue, std::chrono::milliseconds patience) {
  const fs::path file = file_in(queue);
  const auto end = Clock::now() + patience;
  bool was_overdue = false;
  for (bool is_replaced = false;;) {
    try {
      if (auto lock = FileLock::try_lock(file)) {
        DeliveryTurn turn(file, *std::move(lock));
        // The file may still carry the time of an earlier holder; without a fresh one, others
        // would take this turn for overdue.
        turn.extend(0s);
        return turn;
      }
    } catch (const std::system_error& error) {
      if (error.code() != std::errc::permission_denied || is_replaced) throw;
      // A file is replaced only once: if access is denied again after that, the error goes to the
      // caller.
      is_replaced = fs::remove(file);
      continue;
    }
    // Looked at twice: somebody may just have taken it, and not said so yet.
    const bool seems_stopped = is_overdue(file);
    if (seems_stopped && was_overdue) {
      std::error_code gone;
      // A stopped holder keeps its lock on the removed file; the next try is for a new file of the
      // same name.
      fs::remove(file, gone);
      was_overdue = false;
      continue;
    }
    was_overdue = seems_stopped;
    // A file that seems overdue gets its second look even when the patience is used up.
    if (!seems_stopped && Clock::now() >= end) return std::nullopt;
    std::this_thread::sleep_for(between_tries);
  }
}

void DeliveryTurn::extend(std::chrono::milliseconds time) const {
  std::error_code ignored;
  fs::last_write_time(file_, FileClock::now() + std::chrono::duration_cast<FileClock::duration>(time), ignored);
}

bool was_delivered_lately(const fs::path& queue, std::chrono::seconds time) {
  std::error_code never;
  const auto last = fs::last_write_time(file_in(queue), never);
  return !never && FileClock::now() < last + time;
}

}  // namespace orvane::cli
