#include "cli/setup/job.h"

#include <fmt/format.h>

#include "base/child_process.h"
#include "base/error.h"
#include "base/text.h"

namespace orvane::cli {
namespace {

constexpr std::size_t most_lines = 5000;

}  // namespace

bool SetupJob::start(std::vector<std::string> command, std::vector<std::string> agents) {
  const std::lock_guard guard(lock_);
  if (state_ == State::running) return false;
  state_ = State::running;
  lines_.clear();
  agents_ = std::move(agents);
  thread_ = std::jthread([this, command = std::move(command)] { run(command); });
  return true;
}

void SetupJob::run(const std::vector<std::string>& command) {
  const auto add = [&](std::string line) {
    const std::lock_guard guard(lock_);
    if (lines_.size() < most_lines) lines_.push_back(std::move(line));
  };
  State end = State::failed;
  try {
    // In one stream, both outputs keep their order. A limit gives it a process group of its own:
    // Ctrl-C ends the page, and no installation in its middle.
    std::vector<std::string> words = {"/bin/sh", "-c", "exec \"$0\" \"$@\" 2>&1"};
    words.insert(words.end(), command.begin(), command.end());
    Dialogue setup(words, {.changes = {"NO_COLOR=1"}, .time = std::chrono::hours(1)});
    while (const auto line = setup.read_line()) add(text::to_valid_utf8(*line));
    if (setup.finish().status == 0) end = State::done;
  } catch (const std::exception& error) {
    add(fmt::format("✗ {}", describe(error)));
  }
  const std::lock_guard guard(lock_);
  state_ = end;
  ended_.notify_all();
}

json::Value SetupJob::progress(std::size_t from) const {
  const std::lock_guard guard(lock_);
  from = std::min(from, lines_.size());
  return {{"lines", json::Array(lines_.begin() + std::ptrdiff_t(from), lines_.end())},
          {"next", lines_.size()},
          {"done", state_ == State::done || state_ == State::failed},
          {"ok", state_ == State::done},
          {"agents", json::Array(agents_.begin(), agents_.end())}};
}

SetupJob::State SetupJob::state() const {
  const std::lock_guard guard(lock_);
  return state_;
}

SetupJob::State SetupJob::wait() const {
  std::unique_lock guard(lock_);
  ended_.wait(guard, [&] { return state_ != State::running; });
  return state_;
}

}  // namespace orvane::cli
