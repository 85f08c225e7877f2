#include "base/event_stream.h"

#include "base/text.h"

namespace orvane::http {
namespace {

// A caller so far behind reads no more, or will never catch up.
constexpr std::size_t most_unread = 4 * 1024 * 1024;

}  // namespace

std::string EventStream::event(std::string_view data) {
  std::string event;
  for (const std::string_view line : text::split(data, '\n'))
    event.append("data: ").append(line).append("\n");
  return event + "\n";
}

std::vector<std::string> EventStream::data_in(std::string_view events) {
  constexpr std::string_view field = "data:";
  std::vector<std::string> result;
  bool begins = true;
  for (std::string_view line : text::split(events, '\n')) {
    if (line.ends_with('\r')) line.remove_suffix(1);
    if (line.starts_with(field)) {
      line.remove_prefix(field.size());
      if (line.starts_with(' ')) line.remove_prefix(1);
      if (begins)
        result.emplace_back();
      else
        result.back() += '\n';
      result.back() += line;
      begins = false;
    } else if (line.empty()) {
      begins = true;
    }
  }
  return result;
}

void EventStream::send(std::string_view data) {
  std::unique_lock guard(lock_);
  if (ended_ || closed_.stop_requested()) return;
  const bool wakes = sent_.empty();
  sent_ += event(data);
  if (sent_.size() > most_unread) ended_ = true;
  if (wakes && wake_) wake_();
}

void EventStream::end() {
  const std::lock_guard guard(lock_);
  ended_ = true;
  if (wake_) wake_();
}

void EventStream::attach(std::function<void()> wake) {
  const std::lock_guard guard(lock_);
  wake_ = std::move(wake);
}

EventStream::Sent EventStream::take() {
  const std::lock_guard guard(lock_);
  return {std::exchange(sent_, {}), ended_};
}

void EventStream::close() {
  attach(nullptr);
  closed_.request_stop();
}

}  // namespace orvane::http
