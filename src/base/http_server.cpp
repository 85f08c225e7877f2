#include "base/http_server.h"

#include <fmt/format.h>
#include <netinet/tcp.h>
#include <pthread.h>

#include <boost/asio.hpp>
#include <boost/beast/core.hpp>
#include <boost/beast/http.hpp>
#include <optional>
#include <unordered_set>

#include "base/error.h"
#include "base/descriptors.h"
#include "base/event_stream.h"
#include "base/log.h"
#include "base/text.h"
#include "base/url.h"
#include "base/workers.h"

namespace orvane::http {
namespace {

namespace asio = boost::asio;
namespace beast = boost::beast;
using asio::ip::tcp;
using boost::system::error_code;
using namespace std::chrono_literals;

constexpr log::Target log_server{"orvane_http::server"};

// A caller that sends or takes nothing for so long in the middle of a message has gone.
constexpr auto longest_silence = 60s;
// Or for so long, when there is no room for others.
constexpr auto longest_silence_in_a_crowd = 1s;
// Files that requests read and write while the connections have taken all they may.
constexpr std::size_t descriptors_for_work = 256;
// So long may a caller go on to send what is refused already.
constexpr auto longest_farewell = 5s;
constexpr std::uint32_t largest_head = 64 * 1024;
constexpr std::size_t read_at_once = 64 * 1024;
constexpr std::size_t written_at_once = 1024 * 1024;
constexpr std::string_view too_long = "length limit exceeded";
// Whoever sends more has to be let in first. Most events of agents are shorter, and nobody is asked twice for them.
constexpr std::size_t read_unasked = 16 * 1024;
// What the bodies of all others may hold together until they are answered.
constexpr std::size_t most_held = 256 * 1024 * 1024;
// So often does an event stream say that it is still there: proxies cut what is silent for a minute.
constexpr auto heartbeat = 15s;

// Errors are returned, not thrown: that a caller hangs up is no exception.
constexpr auto awaited = asio::as_tuple(asio::use_awaitable);

using Parser = beast::http::request_parser<beast::http::string_body>;

// Used on its strand only.
struct Connection : std::enable_shared_from_this<Connection> {
  explicit Connection(tcp::socket socket) : stream(std::move(socket)) {}

  // For the request at hand: fires when its caller hangs up, until the socket's waits are cancelled.
  std::stop_token watch_caller() {
    std::stop_source gone;
    await_hang_up(gone);
    return gone.get_token();
  }
  void await_hang_up(std::stop_source gone) {
    auto look = [self = shared_from_this(), gone](error_code failure) mutable {
      if (failure) return;
      char next;
      const ssize_t size =
          ::recv(self->stream.socket().native_handle(), &next, 1, MSG_PEEK | MSG_DONTWAIT);
      // On a busy machine, word of the request's own bytes may come after they were read.
      if (size < 0 && errno == EAGAIN) return self->await_hang_up(std::move(gone));
      if (size > 0) return;  // the next request
      gone.request_stop();
      if (self->wake) self->wake->cancel();
    };
    stream.socket().async_wait(tcp::socket::wait_read, std::move(look));
  }

  beast::tcp_stream stream;
  bool idle = true;  // between two requests
  // For the next bytes of its caller: since they came last.
  std::optional<std::chrono::steady_clock::time_point> waits_since = std::chrono::steady_clock::now();
  // Of an open event stream, which waits for it. Shared with whoever may send.
  std::shared_ptr<asio::steady_timer> wake;
};

tcp::acceptor bound_acceptor(asio::io_context& io, const std::string& bind) {
  const auto address = split_port(bind);
  if (!address)
    throw std::invalid_argument("the address must have the form host:port, with a port up to 65535");
  auto [host, port] = *address;
  if (host.starts_with('[') && host.ends_with(']')) host = host.substr(1, host.size() - 2);

  error_code failure;
  const auto found =
      tcp::resolver(io).resolve(host, std::to_string(port), tcp::resolver::passive, failure);
  if (found.empty())
    throw std::runtime_error(fmt::format("looking up {}: {}", host, failure.message()));
  for (const auto& entry : found) {
    try {
      return tcp::acceptor(asio::make_strand(io), entry.endpoint());
    } catch (const boost::system::system_error& error) {
      failure = error.code();
    }
  }
  throw std::system_error(failure.value(), std::generic_category());
}

std::string text_of(const tcp::endpoint& endpoint) {
  const asio::ip::address address = endpoint.address();
  const std::string host = address.to_string();
  return fmt::format("{}:{}", address.is_v6() ? "[" + host + "]" : host, endpoint.port());
}

Request request_from(Parser& parser, std::string peer) {
  auto& message = parser.get();
  Request request{.method = std::string(message.method_string()), .peer = std::move(peer)};
  std::string_view target = message.target();
  // Proxies are sent the whole URL.
  if (const std::size_t scheme = target.find("://"); !target.starts_with('/') && scheme != target.npos) {
    const std::size_t path = target.find('/', scheme + 3);
    target = path == target.npos ? "/" : target.substr(path);
  }
  target = target.substr(0, target.find('#'));
  const std::size_t mark = target.find('?');
  request.path = target.substr(0, mark);
  if (mark != target.npos) request.query = target.substr(mark + 1);
  for (const auto& field : message) request.headers.add(field.name_string(), field.value());
  return request;
}

// Room for a long body.
class Room {
 public:
  Room(std::atomic<std::size_t>& held, std::size_t bytes) : held_(held), bytes_(bytes) { held_ += bytes_; }
  ~Room() { held_ -= bytes_; }
  Room(const Room&) = delete;
  Room& operator=(const Room&) = delete;

  bool is_there() const { return held_ <= most_held; }

 private:
  std::atomic<std::size_t>& held_;
  const std::size_t bytes_;
};

Response answer(const Handler& handler, Request& request) {
  try {
    return handler(request);
  } catch (const std::exception& error) {
    log_server.error("request failed", {{"method", request.method}, {"path", request.path},
                                        {"error", describe(error)}});
    return Response::json({{"error", "internal error"}}, 500);
  }
}

std::size_t connections_for(std::size_t descriptors) {
  return std::max(descriptors - std::min(descriptors, descriptors_for_work), descriptors / 2);
}

}  // namespace

struct Server::Edge {
  explicit Edge(const ServerOptions& options)
      : keepalive(static_cast<int>(options.tcp_keepalive.count())),
        io(static_cast<int>(options.network_threads)),
        acceptor(bound_acceptor(io, options.bind)),
        address(acceptor.local_endpoint()),
        most_connections(
            std::min(options.most_connections, connections_for(raise_descriptor_limit()))),
        workers("orvane-worker", options.most_workers),
        network_threads(options.network_threads) {}

  asio::awaitable<void> accept();
  void take(tcp::socket socket);
  asio::awaitable<void> serve(std::shared_ptr<Connection> connection);
  // False when the connection is of no more use.
  asio::awaitable<bool> serve_one(Connection& connection, beast::flat_buffer& buffer);
  // Answers what can't be taken, after which the connection is of no more use.
  asio::awaitable<void> refuse(Connection& connection, int status, std::string_view text);
  asio::awaitable<void> refuse(Connection& connection, Response refusal);
  // Serves the network until it is stopped.
  void run();
  // Runs a function that blocks.
  template <class Answer>
  asio::awaitable<Answer> on_worker(std::function<Answer()> work);
  asio::awaitable<bool> send(Connection& connection, const Response& response, bool with_body,
                             bool keep_alive);
  asio::awaitable<void> send_events(Connection& connection, EventStream& events,
                                    const std::stop_token& gone);
  void keep_alive(tcp::socket& socket) const;
  // Closes connections between two requests, whose callers can connect anew, and has event streams look
  // whether they are to end.
  void end_idle();
  bool is_crowded();
  // Closes connections that say nothing, be it between two requests or in the middle of one.
  void make_room();

  const int keepalive;
  asio::io_context io;
  tcp::acceptor acceptor;
  const tcp::endpoint address;
  Router router;
  const std::size_t most_connections;
  Workers workers;
  const std::size_t network_threads;
  std::vector<std::thread> threads;

  std::mutex lock;  // over what follows
  std::condition_variable none_left;
  std::unordered_set<std::shared_ptr<Connection>> connections;
  std::atomic<bool> draining = false;
  std::atomic<std::size_t> held = 0;  // by long bodies
};

asio::awaitable<void> Server::Edge::accept() {
  asio::steady_timer pause(io);
  for (;;) {
    while (is_crowded() && acceptor.is_open()) {
      make_room();
      pause.expires_after(100ms);
      co_await pause.async_wait(awaited);
    }
    auto [failure, accepted] = co_await acceptor.async_accept(asio::make_strand(io), awaited);
    if (failure == asio::error::operation_aborted || !acceptor.is_open()) co_return;
    if (failure) {
      // Out of descriptors, most likely: the idle ones have some.
      log_server.warn("accepting a connection failed", {{"error", failure.message()}});
      make_room();
      pause.expires_after(100ms);
      co_await pause.async_wait(awaited);
      continue;
    }
    try {
      take(std::move(accepted));
    } catch (const std::exception& error) {
      log_server.error("a connection was refused", {{"error", describe(error)}});
    }
  }
}

void Server::Edge::take(tcp::socket socket) {
  keep_alive(socket);
  auto connection = std::make_shared<Connection>(std::move(socket));
  {
    const std::lock_guard guard(lock);
    connections.insert(connection);
  }
  // Outside the lock: this may serve right away, and end at once while draining.
  asio::co_spawn(connection->stream.get_executor(), serve(connection), asio::detached);
}

void Server::Edge::run() {
  for (;;) {
    try {
      io.run();
      return;
    } catch (const std::exception& error) {
      log_server.error("a connection was lost", {{"error", describe(error)}});
    }
  }
}

bool Server::Edge::is_crowded() {
  const std::lock_guard guard(lock);
  return connections.size() >= most_connections;
}

void Server::Edge::keep_alive(tcp::socket& socket) const {
  // Without it the socket of a laptop that went to sleep would stay open for ever.
  error_code ignored;
  socket.set_option(tcp::no_delay(true), ignored);
  if (keepalive == 0) return;
  const int on = 1, fd = socket.native_handle();
  if (::setsockopt(fd, SOL_SOCKET, SO_KEEPALIVE, &on, sizeof on) != 0 ||
      ::setsockopt(fd, IPPROTO_TCP, TCP_KEEPIDLE, &keepalive, sizeof keepalive) != 0 ||
      ::setsockopt(fd, IPPROTO_TCP, TCP_KEEPINTVL, &keepalive, sizeof keepalive) != 0) {
    log_server.warn("failed to set TCP keepalive on accepted connection",
                    {{"error", std::generic_category().message(errno)}});
  }
}

void Server::Edge::end_idle() {
  const std::lock_guard guard(lock);
  for (const std::shared_ptr<Connection>& connection : connections) {
    asio::post(connection->stream.get_executor(), [connection] {
      if (connection->idle) connection->stream.close();
      if (connection->wake) connection->wake->cancel();
    });
  }
}

void Server::Edge::make_room() {
  const auto too_long_ago = std::chrono::steady_clock::now() - longest_silence_in_a_crowd;
  const std::lock_guard guard(lock);
  for (const std::shared_ptr<Connection>& connection : connections) {
    asio::post(connection->stream.get_executor(), [connection, too_long_ago] {
      if (connection->waits_since && *connection->waits_since < too_long_ago)
        connection->stream.close();
    });
  }
}

asio::awaitable<void> Server::Edge::serve(std::shared_ptr<Connection> connection) {
  beast::flat_buffer buffer;
  try {
    while (co_await serve_one(*connection, buffer)) {
    }
  } catch (const std::exception& error) {  // no memory, most likely: everybody else is served on
    log_server.error("a connection was ended", {{"error", describe(error)}});
  }
  error_code ignored;
  connection->stream.socket().shutdown(tcp::socket::shutdown_both, ignored);
  connection->stream.close();
  const std::lock_guard guard(lock);
  connections.erase(connection);
  if (connections.empty()) none_left.notify_all();
}

asio::awaitable<bool> Server::Edge::serve_one(Connection& connection, beast::flat_buffer& buffer) {
  beast::tcp_stream& stream = connection.stream;
  if (buffer.size() == 0) {
    connection.idle = true;
    connection.waits_since = std::chrono::steady_clock::now();
    if (draining) co_return false;
    stream.expires_never();
    auto [gone] = co_await stream.socket().async_wait(tcp::socket::wait_read, awaited);
    if (gone) co_return false;
  }
  connection.idle = false;

  Parser parser;
  parser.header_limit(largest_head);
  parser.body_limit(boost::none);
  stream.expires_after(longest_silence);
  connection.waits_since = std::chrono::steady_clock::now();
  if (auto [failure, size] = co_await beast::http::async_read_header(stream, buffer, parser, awaited);
      failure) {
    const bool is_no_http =
        failure.category() == make_error_code(beast::http::error::bad_method).category() &&
        failure != beast::http::error::end_of_stream && failure != beast::http::error::partial_message;
    const int status = failure == beast::http::error::header_limit ? 431 : 400;
    if (is_no_http) co_await refuse(connection, status, "");
    co_return false;
  }

  error_code ignored;
  Request request =
      request_from(parser, stream.socket().remote_endpoint(ignored).address().to_string());
  const Router::Match match = router.match(request);
  if (const auto length = parser.content_length(); length && *length > match.body_limit) {
    co_await refuse(connection, 413, too_long);
    co_return false;
  }
  const std::size_t expected = parser.content_length().value_or(match.body_limit);
  const bool is_long = !parser.is_done() && expected > read_unasked;
  std::optional<Room> room;
  if (is_long) {
    Request head = request;
    const std::function look = [&] { return answer(*match.doorkeeper, head); };
    Response refusal = co_await on_worker(look);
    if (refusal.status == Router::go_on && !room.emplace(held, expected).is_there())
      refusal = Response::text("too many long requests at once: try again in a moment", 503);
    if (refusal.status != Router::go_on) {
      co_await refuse(connection, std::move(refusal));
      co_return false;
    }
  }
  if (beast::iequals(parser.get()[beast::http::field::expect], "100-continue")) {
    constexpr std::string_view go_on = "HTTP/1.1 100 Continue\r\n\r\n";
    co_await asio::async_write(stream, asio::buffer(go_on), awaited);
  }
  parser.body_limit(match.body_limit);
  // Reads take as much as there is room for, which is little after a short head.
  buffer.reserve(std::min<std::uint64_t>(parser.content_length().value_or(0), read_at_once));
  while (!parser.is_done()) {
    stream.expires_after(longest_silence);
    connection.waits_since = std::chrono::steady_clock::now();
    auto [failure, size] = co_await beast::http::async_read_some(stream, buffer, parser, awaited);
    if (failure == beast::http::error::body_limit) co_await refuse(connection, 413, too_long);
    if (failure) co_return false;
  }
  request.body = std::move(parser.get().body());
  connection.waits_since.reset();

  stream.expires_never();
  request.gone = connection.watch_caller();
  const std::function work = [&] { return answer(*match.handler, request); };
  const Response response = co_await on_worker(work);
  const bool with_body = request.method != "HEAD";
  if (response.events) {
    if (co_await send(connection, response, false, false) && with_body)
      co_await send_events(connection, *response.events, request.gone);
    co_return false;
  }
  stream.socket().cancel(ignored);
  const bool keep = parser.keep_alive() && !draining;
  co_return co_await send(connection, response, with_body, keep) && keep;
}

asio::awaitable<void> Server::Edge::refuse(Connection& connection, int status, std::string_view text) {
  Response refusal = Response::text(text, status);
  co_await refuse(connection, std::move(refusal));
}

asio::awaitable<void> Server::Edge::refuse(Connection& connection, Response refusal) {
  if (!co_await send(connection, refusal, true, false)) co_return;
  // The caller reads this when it has sent everything. To close before that would reset the connection,
  // and the answer would be lost.
  error_code failure;
  connection.stream.socket().shutdown(tcp::socket::shutdown_send, failure);
  connection.stream.expires_after(longest_farewell);
  std::vector<char> unread(64 * 1024);
  while (!failure) {
    std::size_t size = 0;
    std::tie(failure, size) = co_await connection.stream.async_read_some(asio::buffer(unread), awaited);
  }
}

template <class Answer>
asio::awaitable<Answer> Server::Edge::on_worker(std::function<Answer()> work) {
  const auto executor = co_await asio::this_coro::executor;
  const auto start = [&](auto resume) {
    auto shared = std::make_shared<decltype(resume)>(std::move(resume));
    workers.run([&work, executor, shared] {
      asio::post(executor, [shared, answer = work()]() mutable { (*shared)(std::move(answer)); });
    });
  };
  co_return co_await asio::async_initiate<decltype(asio::use_awaitable), void(Answer)>(
      start, asio::use_awaitable);
}

asio::awaitable<bool> Server::Edge::send(Connection& connection, const Response& response,
                                         bool with_body, bool keep_alive) {
  const std::uint64_t length = response.length();
  const std::string head = response.head(length, keep_alive);
  const std::string_view text = with_body ? std::string_view(response.body) : std::string_view();
  std::string_view piece = text.substr(0, written_at_once);
  const std::array beginning = {asio::buffer(head), asio::buffer(piece)};
  connection.stream.expires_after(longest_silence);
  auto [failure, size] = co_await asio::async_write(connection.stream, beginning, awaited);

  std::string from_file;
  for (std::uint64_t sent = piece.size(); with_body && !failure && sent < length; sent += piece.size()) {
    if (response.file) {
      const std::function read = [&] { return response.file->read(sent, written_at_once); };
      from_file = co_await on_worker(read);
      if (from_file.empty()) co_return false;  // cut off meanwhile: the caller sees that some is missing
    }
    piece = response.file ? std::string_view(from_file) : text.substr(sent, written_at_once);
    piece = piece.substr(0, length - sent);  // it may have grown
    connection.stream.expires_after(longest_silence);
    std::tie(failure, size) =
        co_await asio::async_write(connection.stream, asio::buffer(piece), awaited);
  }
  co_return !failure;
}

asio::awaitable<void> Server::Edge::send_events(Connection& connection, EventStream& events,
                                                const std::stop_token& gone) {
  const auto wake = std::make_shared<asio::steady_timer>(connection.stream.get_executor());
  connection.wake = wake;
  events.attach([wake] { asio::post(wake->get_executor(), [wake] { wake->cancel(); }); });
  // Also when the server is destroyed with the stream open.
  const std::shared_ptr<void> closing(nullptr, [&](void*) { events.close(); });

  while (!gone.stop_requested()) {
    auto [text, is_last] = events.take();
    const bool ends = is_last || draining;
    if (text.empty() && !ends) {
      wake->expires_after(heartbeat);
      if (auto [woken] = co_await wake->async_wait(awaited); woken) continue;
      text = ":\n\n";
    }
    connection.stream.expires_after(longest_silence);
    if (auto [failure, size] = co_await asio::async_write(connection.stream, asio::buffer(text), awaited);
        failure || ends)
      co_return;
  }
}

Server::Server(const ServerOptions& options) : edge_(std::make_unique<Edge>(options)) {}

Server::~Server() {
  edge_->io.stop();
  for (std::thread& thread : edge_->threads) thread.join();
}

std::string Server::address() const { return text_of(edge_->address); }

bool Server::is_loopback() const { return edge_->address.address().is_loopback(); }

void Server::start(Router router) {
  edge_->router = std::move(router);
  asio::co_spawn(edge_->acceptor.get_executor(), edge_->accept(), asio::detached);
  for (std::size_t i = 0; i < edge_->network_threads; ++i) {
    edge_->threads.emplace_back([this] {
      pthread_setname_np(pthread_self(), "orvane-network");
      edge_->run();
    });
  }
}

bool Server::drain(std::chrono::milliseconds grace) {
  edge_->draining = true;
  asio::post(edge_->acceptor.get_executor(), [this] { edge_->acceptor.close(); });
  edge_->end_idle();
  std::unique_lock guard(edge_->lock);
  return edge_->none_left.wait_for(guard, grace, [&] { return edge_->connections.empty(); });
}

}  // namespace orvane::http
