// Counts the tool calls of each client, so that people see who uses their memory. Calls don't wait
// for the database: the counts go there once a minute, by a thread that the first call starts.
#pragma once

#include <condition_variable>
#include <mutex>
#include <string_view>
#include <thread>

#include "core/tool_counts.h"
#include "store/people/client_activity.h"
#include "store/store.h"

namespace orvane::mcp {

// What a client is counted as: what it calls itself on one line of at most 64 characters, or
// nothing.
std::string client_label(std::string_view name);

class CallCounter {
 public:
  explicit CallCounter(Store& store) : store_(store) {}

  void count(const std::string& client, bool is_read);
  void count_query(std::chrono::microseconds time) { totals_.add_query(time); }
  const ToolCounts& totals() const { return totals_; }

  // Before the store closes.
  void save();

 private:
  void save_each_minute(std::stop_token stop);

  Store& store_;
  ToolCounts totals_;
  std::mutex saving_;  // locked first: whoever saves last returns last
  std::mutex lock_;
  client_activity::Counts counts_;
  std::condition_variable_any ending_;
  std::jthread saver_;
};

}  // namespace orvane::mcp
