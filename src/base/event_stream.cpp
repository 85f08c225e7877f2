/*
 * Takes event streams apart as they arrive, and gathers events for a caller who fetches them. In
 * EventReader, `add` cuts pieces into lines, `take_line` builds up `event_` from them, and a blank
 * line moves it to `whole_`, where `next` finds it. In EventStream, `send` appends to `sent_` and
 * `take` empties it, both under `lock_`, as they may run in different threads.
 */
#include "base/event_stream.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/http_client.h"
#include "base/text.h"

namespace orvane::http {
namespace {

// A caller so far behind reads no more, or will never catch up.
constexpr std::size_t most_unread = 4 * 1024 * 1024;

constexpr std::size_t longest_event = 64 * 1024 * 1024;

}  // namespace

// --- Reading -------------------------------------------------------------------------------------

void EventReader::add(std::string_view piece) {
  for (std::size_t end; (end = piece.find('\n')) != piece.npos; piece.remove_prefix(end + 1)) {
    line_ += piece.substr(0, end);
    // A "\r\n" may be split between two pieces, so the "\r" is only cut off once the line is
    // whole.
    take_line(line_.ends_with('\r') ? std::string_view(line_).substr(0, line_.size() - 1) : line_);
    line_.clear();
  }
  line_ += piece;
  // Counts the unfinished line too, or a line without an end could grow forever.
  if (line_.size() + (event_ ? event_->data.size() : 0) > longest_event) {
    throw ClientError(ClientError::Kind::too_long,
                      fmt::format("an event is longer than {} bytes", longest_event));
  }
}

void EventReader::take_line(std::string_view line) {
  if (line.empty()) {
    // `event_` exists only after a data line. A name without data is dropped here, and must not
    // pass to the next event.
    if (event_) {
      event_->name = std::move(name_);
      whole_.push_back(*std::exchange(event_, std::nullopt));
    }
    name_.clear();
    return;
  }
  // Without a colon the whole line is the field: "data" means empty data. A line such as ": hello"
  // has an empty field and is ignored.
  const std::size_t colon = std::min(line.find(':'), line.size());
  const std::string_view field = line.substr(0, colon);
  std::string_view value = line.substr(std::min(colon + 1, line.size()));
  if (value.starts_with(' ')) value.remove_prefix(1);
  if (field == "event") name_ = value;
  if (field != "data") return;
  if (event_)
    event_->data += '\n';
  else
    event_.emplace();
  event_->data += value;
}

std::optional<Event> EventReader::next() {
  if (whole_.empty()) return std::nullopt;
  Event event = std::move(whole_.front());
  whole_.pop_front();
  return event;
}

// --- Writing -------------------------------------------------------------------------------------

std::string EventStream::event(std::string_view data) {
  std::string event;
  // "a\nb" becomes "data: a\ndata: b\n\n", which `take_line` joins to "a\nb" again.
  for (const std::string_view line : text::split(data, '\n'))
    event.append("data: ").append(line).append("\n");
  return event + "\n";
}

std::vector<std::string> EventStream::data_in(std::string_view events) {
  EventReader reader;
  reader.add(events);
  reader.end();
  std::vector<std::string> result;
  while (auto event = reader.next()) result.push_back(std::move(event->data));
  return result;
}

void EventStream::send(std::string_view data) {
  std::unique_lock guard(lock_);
  if (ended_ || closed_.stop_requested()) return;
  // One wake is enough until `take` has emptied `sent_`. It is called with `lock_` held, so it
  // must not call back into this stream.
  const bool wakes = sent_.empty();
  sent_ += event(data);
  // What was gathered can still be taken; later sends are dropped.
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
  // Detached first, under the lock, so that no wake is running or can follow when `closed_` fires.
  attach(nullptr);
  closed_.request_stop();
}

}  // namespace orvane::http
