// For tests: servers on 127.0.0.1.
#pragma once

#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <cstdint>
#include <mutex>
#include <string>
#include <string_view>
#include <thread>
#include <utility>
#include <vector>

namespace orvane {

// A port on which connections wait until they are accepted.
class TestListener {
 public:
  TestListener() : socket_(::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    ::bind(socket_, reinterpret_cast<sockaddr*>(&address), size);
    ::listen(socket_, 16);
    ::getsockname(socket_, reinterpret_cast<sockaddr*>(&address), &size);
    port_ = ntohs(address.sin_port);
  }
  ~TestListener() { ::close(socket_); }
  TestListener(const TestListener&) = delete;
  TestListener& operator=(const TestListener&) = delete;

  std::string address() const { return "127.0.0.1:" + std::to_string(port_); }
  // The next connection, or -1 after `stop`.
  int accept() { return ::accept4(socket_, nullptr, nullptr, SOCK_CLOEXEC); }
  void stop() { ::shutdown(socket_, SHUT_RDWR); }

 private:
  int socket_;
  std::uint16_t port_ = 0;
};

inline std::string http_answer(std::string_view status, std::string_view body,
                               std::string_view content_type = "application/json") {
  return "HTTP/1.1 " + std::string(status) + "\r\nContent-Type: " + std::string(content_type) +
         "\r\nContent-Length: " + std::to_string(body.size()) + "\r\n\r\n" + std::string(body);
}

// Answers each message with the next text, as it stands. An empty text closes the connection; when
// none is left, the server listens in silence. It serves one connection after the other, and its
// clients have to be gone before it.
class TestHttpServer {
 public:
  explicit TestHttpServer(std::vector<std::string> answers) : answers_(std::move(answers)) {}
  ~TestHttpServer() { listener_.stop(); }

  std::string address() const { return listener_.address(); }
  std::string url() const { return "http://" + address(); }
  std::vector<std::string> requests() const {
    const std::lock_guard guard(lock_);
    return requests_;
  }
  int closed_connections() const { return closed_connections_; }

 private:
  void serve() {
    for (int connection; (connection = listener_.accept()) >= 0; ++closed_connections_) {
      talk(connection);
      ::close(connection);
    }
  }

  void talk(int connection) {
    for (;;) {
      if (next_ < answers_.size() && answers_[next_].empty()) {
        ++next_;
        return;
      }
      char message[16 * 1024];  // what tests send comes in one piece
      const ssize_t size = ::recv(connection, message, sizeof message, 0);
      if (size <= 0) return;
      {
        const std::lock_guard guard(lock_);
        requests_.emplace_back(message, static_cast<std::size_t>(size));
      }
      if (next_ == answers_.size()) continue;
      const std::string& answer = answers_[next_++];
      ::send(connection, answer.data(), answer.size(), MSG_NOSIGNAL);
    }
  }

  const std::vector<std::string> answers_;
  std::size_t next_ = 0;
  TestListener listener_;
  mutable std::mutex lock_;
  std::vector<std::string> requests_;
  std::atomic<int> closed_connections_ = 0;
  std::jthread thread_{[this] { serve(); }};
};

}  // namespace orvane
