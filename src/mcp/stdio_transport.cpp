/*
 * Reads lines from standard input on a thread of its own and has workers answer them, so a slow
 * call does not hold up the reading. read() cuts the input into lines, take() counts each one and
 * hands it to a worker, and answer() parses it, calls receive_ and sends the reply. Answers can
 * therefore leave in another order than their questions came. drain() waits on the count that
 * take() keeps.
 */
#include "mcp/stdio_transport.h"

#include <fcntl.h>
#include <poll.h>
#include <system_error>
#include <unistd.h>

#include "base/terminal.h"
#include "base/text.h"
#include "core/agents/payload.h"

namespace orvane::mcp {
namespace {

constexpr std::size_t most_calls_at_once = 64;

}  // namespace

StdioTransport::StdioTransport(Receive receive, std::function<void()> on_end)
    : receive_(std::move(receive)), workers_("orvane-stdio", most_calls_at_once) {
  if (::pipe2(wake_, O_CLOEXEC) != 0)
    throw std::system_error(errno, std::generic_category(), "making a pipe");
  reader_ = std::thread([this, on_end = std::move(on_end)] {
    read();
    on_end();
  });
}

// Closing the write end makes poll report a hang-up on wake_[0], which ends read() even while the
// input is silent. The read end must stay open until the join, as the reader still polls it.
StdioTransport::~StdioTransport() {
  ::close(wake_[1]);
  reader_.join();
  ::close(wake_[0]);
}

void StdioTransport::read() {
  std::string line;
  char piece[64 * 1024];
  for (;;) {
    pollfd sources[] = {{.fd = STDIN_FILENO, .events = POLLIN}, {.fd = wake_[0], .events = POLLIN}};
    ::poll(sources, 2, -1);
    if (sources[1].revents != 0) return;
    const ssize_t size = ::read(STDIN_FILENO, piece, sizeof piece);
    if (size <= 0) break;
    std::string_view rest(piece, static_cast<std::size_t>(size));
    // A line may span several pieces. After "ab\ncd" the call "ab" is taken and "cd" is kept; a
    // following "ef\n" completes it to "cdef".
    for (std::size_t end; (end = rest.find('\n')) != rest.npos; rest.remove_prefix(end + 1))
      take(std::exchange(line, {}).append(rest.substr(0, end)));
    line += rest;
  }
  // The last line may lack its line break. If nothing is left over, take() drops the empty text.
  take(std::move(line));
}

void StdioTransport::take(std::string line) {
  if (text::is_blank(line)) return;
  was_used_ = true;
  {
    // Counted before the worker gets it, so drain() does not see zero while a taken line still
    // waits for its turn.
    const std::lock_guard guard(lock_);
    ++running_;
  }
  workers_.run([this, line = std::move(line)] {
    answer(line);
    const std::lock_guard guard(lock_);
    if (--running_ == 0) none_runs_.notify_all();
  });
}

void StdioTransport::answer(const std::string& line) {
  Reply reply;
  try {
    reply = receive_(parse_payload(line), client_, cancelled_.get_token());
  } catch (const json::ParseError& error) {
    reply = refuse({}, Error(Error::parse_error, error.what()));
  }
  if (reply.message) send(*reply.message);
}

void StdioTransport::send(const json::Value& message) {
  const std::lock_guard guard(output_);
  write_stdout(json::write(message) + "\n");
}

bool StdioTransport::drain(std::chrono::milliseconds grace) {
  std::unique_lock guard(lock_);
  return none_runs_.wait_for(guard, grace, [&] { return running_ == 0; });
}

}  // namespace orvane::mcp
