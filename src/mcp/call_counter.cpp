/*
 * Counts calls by client and day in memory, and a thread of its own writes them to the store each
 * minute. count and save share counts_ under lock_, but save takes the whole map out and writes
 * without that lock, so calls are not held up by the store. Where both locks are needed, saving_
 * is taken before lock_.
 */
#include "mcp/call_counter.h"

#include <chrono>
#include <pthread.h>

#include "base/error.h"
#include "base/log.h"
#include "base/text.h"
#include "base/time.h"
#include "core/reading.h"

namespace orvane::mcp {
namespace {

using namespace std::chrono_literals;

constexpr log::Target log_server{"orvane_mcp::server"};
constexpr int longest_label = 64;

}  // namespace

std::string client_label(std::string_view name) {
  const std::string visible = without_controls(std::string(name));
  std::string label;
  int length = 0;
  bool is_blank = false;
  for (std::string_view rest = text::trim(visible); !rest.empty() && length < longest_label;) {
    const char32_t next = text::next_code_point(rest);
    // A run of white space becomes one blank, so "a   b" gives "a b" and counts as 3 of the 64
    // characters.
    const bool was_blank = std::exchange(is_blank, text::is_white_space(next));
    if (is_blank && was_blank) continue;
    text::append_code_point(label, is_blank ? U' ' : next);
    ++length;
  }
  // The cut may fall right after a blank.
  return std::string(text::trim(label));
}

void CallCounter::count(const std::string& client, bool is_read) {
  totals_.add_call(is_read);
  const std::lock_guard guard(lock_);
  std::pair key{client, now_micros() / micros_per_day};
  // Once the map is full, new pairs of client and day are counted together, while those already in
  // it go on under their own name.
  if (counts_.size() >= client_activity::most_clients && !counts_.contains(key))
    key.first = client_activity::other_clients;
  client_activity::Calls& calls = counts_[key];
  ++(is_read ? calls.reads : calls.writes);
  // Checked under the lock, so that two first calls can't both start a thread.
  if (!saver_.joinable())
    saver_ = std::jthread([this](std::stop_token stop) { save_each_minute(stop); });
}

void CallCounter::save() {
  const std::lock_guard one_at_a_time(saving_);
  std::unique_lock guard(lock_);
  const client_activity::Counts counts = std::exchange(counts_, {});
  guard.unlock();
  if (counts.empty()) return;
  try {
    store_.write("add_client_activity",
                 [&](db::Connection& db) { client_activity::add(db, counts); });
  } catch (const std::exception& error) {
    log_server.warn("client activity flush failed; retrying", {{"error", describe(error)}});
    guard.lock();
    for (const auto& [key, calls] : counts) {
      // Added rather than assigned, since new calls may have been counted during the failed write.
      counts_[key].reads += calls.reads;
      counts_[key].writes += calls.writes;
    }
  }
}

void CallCounter::save_each_minute(std::stop_token stop) {
  // Linux allows 15 characters for the name of a thread, and this one has exactly 15.
  pthread_setname_np(pthread_self(), "orvane-activity");
  while (!stop.stop_requested()) {
    save();
    std::unique_lock guard(lock_);
    // The condition is never true, so only a stop ends the wait before the minute is over.
    ending_.wait_for(guard, stop, 1min, [] { return false; });
  }
}

}  // namespace orvane::mcp
