#include "base/http_client.h"

#include <algorithm>
#include <array>
#include <boost/asio/io_context.hpp>
#include <boost/asio/ip/tcp.hpp>
#include <boost/asio/read.hpp>
#include <boost/asio/ssl/context.hpp>
#include <boost/asio/ssl/stream.hpp>
#include <boost/asio/write.hpp>
#include <boost/beast/core/flat_buffer.hpp>
#include <boost/beast/http/basic_parser.hpp>
#include <condition_variable>
#include <fmt/format.h>
#include <mutex>
#include <thread>
#include <vector>

#include "base/digest.h"

namespace orvane::http {
namespace {

namespace asio = boost::asio;
namespace beast = boost::beast;
using asio::ip::tcp;
using boost::system::error_code;
using Clock = std::chrono::steady_clock;
using Kind = ClientError::Kind;

Clock::time_point end_of(const std::optional<std::chrono::milliseconds>& limit) {
  // A day is for ever, and safe to add.
  return limit && *limit < std::chrono::days(1) ? Clock::now() + *limit : Clock::time_point::max();
}

bool is_socks(const Url& proxy) {
  return proxy.scheme.starts_with("socks");
}

std::string basic_credentials(const Url& url) {
  return "Basic " + digest::base64(percent_decode(url.user) + ":" + percent_decode(url.password));
}

// --- What is sent and what comes back ------------------------------------------------------------

void add_field(std::string& head, std::string_view name, std::string_view value) {
  if (!is_header_value(value))  // it may be a secret: the message leaves it out
    throw ClientError(Kind::other,
                      fmt::format("the value of the header {} has a control character", name));
  fmt::format_to(std::back_inserter(head), "{}: {}\r\n", name, value);
}

std::string head_of(const Client::Request& request, const std::optional<Url>& proxy) {
  const Url& url = request.url;
  const bool to_proxy = proxy && !is_socks(*proxy) && url.scheme == "http";
  std::string head = fmt::format("{} {}{} HTTP/1.1\r\n", request.method,
                                 to_proxy ? "http://" + url.authority() : "", url.target());
  add_field(head, "Host", url.authority());
  if (to_proxy && !proxy->user.empty())
    add_field(head, "Proxy-Authorization", basic_credentials(*proxy));
  if (!url.user.empty() && !request.headers.contains("Authorization"))
    add_field(head, "Authorization", basic_credentials(url));
  for (const auto& [name, value] : request.headers) add_field(head, name, value);
  if (!request.body.empty() || (request.method != "GET" && request.method != "HEAD"))
    add_field(head, "Content-Length", std::to_string(request.body.size()));
  return head + "\r\n";
}

class Parser final : public beast::http::basic_parser<false> {
 public:
  Parser(const Client::Request& request, const Client::Receive& receive)
      : request_(request), receive_(receive) {
    eager(true);
    header_limit(64 * 1024);
    body_limit(boost::none);  // ours counts only what is kept
    skip(request.method == "HEAD" || request.method == "CONNECT");
  }

  Client::Response response;

 private:
  void on_request_impl(beast::http::verb, beast::string_view, beast::string_view, int,
                       error_code&) override {}
  void on_response_impl(int status, beast::string_view, int, error_code&) override {
    response.status = status;
  }
  void on_field_impl(beast::http::field, beast::string_view name, beast::string_view value,
                     error_code&) override {
    response.headers.add(name, value);
  }
  void on_header_impl(error_code&) override {}
  void on_body_init_impl(const boost::optional<std::uint64_t>&, error_code&) override {}
  std::size_t on_body_impl(beast::string_view piece, error_code&) override {
    if (receive_ && response.is_success()) {
      receive_(response, piece);
    } else {
      if (response.body.size() + piece.size() > request_.body_limit)
        throw ClientError(Kind::too_long,
                          fmt::format("the answer is longer than {} bytes", request_.body_limit));
      response.body.append(piece);
    }
    return piece.size();
  }
  void on_chunk_header_impl(std::uint64_t, beast::string_view, error_code&) override {}
  std::size_t on_chunk_body_impl(std::uint64_t, beast::string_view piece,
                                 error_code& error) override {
    return on_body_impl(piece, error);
  }
  void on_finish_impl(error_code&) override {}

  const Client::Request& request_;
  const Client::Receive& receive_;
};

// The connection stood and is gone.
bool is_loss(error_code error) {
  using namespace asio::error;
  return error == eof || error == asio::ssl::error::stream_truncated || error == connection_reset ||
         error == connection_aborted || error == broken_pipe || error == asio::error::timed_out ||
         error == beast::http::error::partial_message;
}

// --- Names ---------------------------------------------------------------------------------------

// The system's look-up cannot be interrupted. It runs on a thread of its own, which is left behind
// with this when the caller gives up.
struct LookUp {
  std::mutex lock;
  std::condition_variable_any ended;
  bool has_ended = false;
  error_code failure;
  std::vector<tcp::endpoint> endpoints;

  void run(const std::string& host, std::uint16_t port) {
    asio::io_context unused;
    error_code result;
    const auto found = tcp::resolver(unused).resolve(host, std::to_string(port), result);
    const std::lock_guard guard(lock);
    failure = result;
    endpoints.assign(found.begin(), found.end());
    has_ended = true;
    ended.notify_all();
  }
};

// One byte for the length, then the text: how SOCKS writes names.
std::string counted(std::string_view text) {
  return static_cast<char>(text.size()) + std::string(text);
}

}  // namespace

// --- One connection ------------------------------------------------------------------------------

// Each operation is started on the connection's own event loop, which the calling thread runs until
// the operation ends, the time is over or a stop is asked for. Plain blocking sockets cannot be
// interrupted, and a loop for all connections would need a thread.
class Client::Connection {
 public:
  explicit Connection(std::string route) : route_(std::move(route)) {}

  // Whether an earlier request went to `route` too and left the connection open.
  bool is_free_for(std::string_view route) {
    if (!stays_open_ || route != route_) return false;
    // An idle server says nothing: any byte, or the end, means that it is closing.
    char byte;
    error_code state;
    socket_.non_blocking(true, state);
    socket_.receive(asio::buffer(&byte, 1), tcp::socket::message_peek, state);
    return state == asio::error::would_block;
  }

  void begin(const Request& request) {
    stop_ = request.stop;
    end_ = limit_ = end_of(request.timeout);
  }

  // From any thread.
  void interrupt() { loop_.stop(); }

  void open(const Request& request, const std::optional<Url>& proxy) {
    try {
      reach(request, proxy);
    } catch (const ClientError& error) {
      if (error.kind() == Kind::stopped) throw;
      throw ClientError(error.kind(), error.what(), 0, true);
    }
  }

  Response exchange(const Request& request, std::string_view head, const Receive& receive) {
    // A server may refuse a long body before it has read it all, and hang up: the answer counts.
    if (const error_code failure = write("sending the request", head, request.body);
        failure && !is_loss(failure)) {
      fail("sending the request", failure);
    }
    for (int interim = 0;; ++interim) {
      Parser parser(request, receive);
      try {
        read(parser);
      } catch (const ClientError& error) {
        if (!parser.is_header_done()) throw;
        throw ClientError(error.kind(), error.what(), parser.response.status);
      }
      // "100 Continue": the answer is still to come, unless somebody wants us to wait for ever.
      if (parser.response.status < 200 && interim < 100) continue;
      stays_open_ = parser.keep_alive() && received_.size() == 0;
      return std::move(parser.response);
    }
  }

 private:
  using Tls = asio::ssl::stream<tcp::socket&>;
  using TlsInTls = asio::ssl::stream<Tls&>;

  // --- Operations ---

  struct Outcome {
    error_code error;
    std::size_t bytes = 0;
  };

  // What every operation calls at its end. One type for all: each new one costs seconds to compile.
  struct Done {
    std::optional<Outcome>& outcome;
    void operator()(error_code error, std::size_t bytes = 0) const { outcome = {error, bytes}; }
  };

  // Runs what `start` starts to its end. `doing` is how a failure is told.
  Outcome run(std::string_view doing, const std::function<void(Done)>& start) {
    std::optional<Outcome> outcome;
    loop_.restart();  // before the question: a stop from here on ends the loop below
    if (stop_.stop_requested()) give_up(doing);
    start(Done{outcome});
    loop_.run_until(limit_);
    if (outcome) return *outcome;

    // The operation still uses this frame and the caller's.
    error_code ignored;
    socket_.close(ignored);
    while (!outcome) {
      loop_.restart();
      loop_.run();
    }
    give_up(doing);
  }

  [[noreturn]] void give_up(std::string_view doing) const {
    if (stop_.stop_requested()) throw ClientError(Kind::stopped, fmt::format("{}: stopped", doing));
    throw ClientError(Clock::now() < end_ ? Kind::could_not_connect : Kind::timed_out,
                      fmt::format("{}: timed out", doing));
  }

  [[noreturn]] static void fail(std::string_view doing, error_code error) {
    if (is_loss(error))
      throw ClientError(Kind::connection_lost, fmt::format("{}: connection lost", doing));
    throw ClientError(Kind::other, fmt::format("{}: {}", doing, error.message()));
  }

  // Calls `use` with the innermost stream.
  template <class Use>
  void with_stream(Use use) {
    if (tls_in_tls_)
      use(*tls_in_tls_);
    else if (tls_)
      use(*tls_);
    else
      use(socket_);
  }

  error_code write(std::string_view doing, std::string_view head, std::string_view body = {}) {
    const std::array buffers = {asio::buffer(head), asio::buffer(body)};
    const auto start = [&](Done done) {
      with_stream([&](auto& stream) { asio::async_write(stream, buffers, done); });
    };
    return run(doing, start).error;
  }

  // Waits for more bytes in `received_`.
  error_code read_some(std::string_view doing) {
    const auto space = received_.prepare(64 * 1024);
    const Outcome read = run(doing, [&](Done done) {
      with_stream([&](auto& stream) { stream.async_read_some(space, done); });
    });
    received_.commit(read.bytes);
    return read.error;
  }

  void read(Parser& parser) {
    constexpr std::string_view doing = "reading the answer";
    error_code state;
    while (!parser.is_done()) {
      if (received_.size() == 0 || state == beast::http::error::need_more) {
        const error_code failure = read_some(doing);
        if (failure == asio::error::eof && parser.got_some()) {
          parser.put_eof(state);  // the end of a body without a length
          if (state) fail(doing, state);
          return;
        }
        if (failure) fail(doing, failure);
      }
      received_.consume(parser.put(received_.data(), state));
      if (state && state != beast::http::error::need_more) fail(doing, state);
    }
  }

  // --- Connecting ---

  void reach(const Request& request, const std::optional<Url>& proxy) {
    const Url& url = request.url;
    limit_ = std::min(end_of(request.connect_timeout), end_);
    const bool is_asked = request.check_peer && !proxy;
    if (is_asked) request.check_peer(std::nullopt);
    connect(proxy ? *proxy : url);
    if (is_asked) request.check_peer(socket_.native_handle());
    if (proxy) {
      if (proxy->scheme == "https") start_tls(proxy->host);
      if (is_socks(*proxy))
        pass_socks_proxy(*proxy, url);
      else if (url.scheme == "https")
        pass_http_proxy(*proxy, url);
    }
    if (url.scheme == "https") start_tls(url.host);
    limit_ = end_;
  }

  std::vector<tcp::endpoint> look_up(const Url& peer) {
    error_code is_name;
    if (const auto address = asio::ip::make_address(peer.host, is_name); !is_name)
      return {{address, peer.port}};
    if (peer.host == "localhost") {
      return {{asio::ip::address_v4::loopback(), peer.port},
              {asio::ip::address_v6::loopback(), peer.port}};
    }
    const std::string doing = "looking up " + peer.host;
    const auto look_up = std::make_shared<LookUp>();
    std::thread([=, host = peer.host, port = peer.port] { look_up->run(host, port); }).detach();
    std::unique_lock lock(look_up->lock);
    if (!look_up->ended.wait_until(lock, stop_, limit_, [&] { return look_up->has_ended; }))
      give_up(doing);
    if (look_up->failure) fail(doing, look_up->failure);
    return look_up->endpoints;
  }

  void connect(const Url& peer) {
    const std::string doing = "connecting to " + peer.authority();
    error_code first_failure;
    for (const tcp::endpoint& endpoint : look_up(peer)) {
      socket_ = tcp::socket(loop_);
      const Outcome connected =
          run(doing, [&](Done done) { socket_.async_connect(endpoint, done); });
      if (!connected.error) {
        // Otherwise the end of a long request waits until its beginning is acknowledged.
        socket_.set_option(tcp::no_delay(true));
        return;
      }
      if (!first_failure) first_failure = connected.error;
    }
    throw ClientError(Kind::could_not_connect,
                      fmt::format("{}: {}", doing, first_failure.message()));
  }

  void start_tls(const std::string& host) {
    if (!certificates_) {
      certificates_.emplace(asio::ssl::context::tls_client);
      certificates_->set_options(asio::ssl::context::no_tlsv1 | asio::ssl::context::no_tlsv1_1);
      certificates_->set_default_verify_paths();
      certificates_->set_verify_mode(asio::ssl::verify_peer);
    }
    if (tls_)
      shake_hands(tls_in_tls_.emplace(*tls_, *certificates_), host);
    else
      shake_hands(tls_.emplace(socket_, *certificates_), host);
  }

  template <class Stream>
  void shake_hands(Stream& stream, const std::string& host) {
    SSL* const session = stream.native_handle();
    if (is_ip_address(host)) {
      X509_VERIFY_PARAM_set1_ip_asc(SSL_get0_param(session), host.c_str());
    } else {
      SSL_set1_host(session, host.c_str());
      SSL_set_tlsext_host_name(session, host.c_str());
    }
    const std::string doing = "securing the connection to " + host;
    const Outcome shaken = run(
        doing, [&](Done done) { stream.async_handshake(asio::ssl::stream_base::client, done); });
    if (const long problem = SSL_get_verify_result(session); shaken.error && problem != X509_V_OK) {
      throw ClientError(Kind::other,
                        fmt::format("{}: {}", doing, X509_verify_cert_error_string(problem)));
    }
    if (shaken.error) fail(doing, shaken.error);
  }

  void pass_http_proxy(const Url& proxy, const Url& url) {
    std::string target = url.authority();
    if (url.port == 443) target += ":443";
    std::string head = fmt::format("CONNECT {} HTTP/1.1\r\n", target);
    add_field(head, "Host", target);
    if (!proxy.user.empty()) add_field(head, "Proxy-Authorization", basic_credentials(proxy));
    const Response answer = exchange({.method = "CONNECT"}, head + "\r\n", {});
    if (!answer.is_success()) {
      throw ClientError(Kind::other, fmt::format("the proxy {} answered {}", proxy.authority(),
                                                 status_text(answer.status)));
    }
  }

  void pass_socks_proxy(const Url& proxy, const Url& url) {
    const auto expect = [&](bool met, std::string_view refusal) {
      if (!met)
        throw ClientError(Kind::other, fmt::format("the proxy {} {}", proxy.authority(), refusal));
    };
    const char method = proxy.user.empty() ? 0 : 2;
    expect(ask({5, 1, method}, 2) == std::string{5, method}, "wants another kind of login");
    if (!proxy.user.empty()) {
      const std::string login =
          counted(percent_decode(proxy.user)) + counted(percent_decode(proxy.password));
      expect(ask("\1" + login, 2)[1] == 0, "refused the login");
    }
    // By name: the proxy may know names that this machine does not.
    const std::string port = {static_cast<char>(url.port >> 8), static_cast<char>(url.port)};
    const std::string answer = ask(std::string{5, 1, 0, 3} + counted(url.host) + port, 5);
    expect(answer[1] == 0, "did not connect");
    // The address it uses follows, of which one byte is here: IPv4, IPv6 or a name.
    ask("", 2 + (answer[3] == 1 ? 3 : answer[3] == 4 ? 15 : static_cast<unsigned char>(answer[4])));
  }

  std::string ask(const std::string& question, std::size_t answer_size) {
    constexpr std::string_view doing = "asking the proxy";
    if (const error_code failure = write(doing, question)) fail(doing, failure);
    while (received_.size() < answer_size)
      if (const error_code failure = read_some(doing)) fail(doing, failure);
    const std::string answer(static_cast<const char*>(received_.data().data()), answer_size);
    received_.consume(answer_size);
    return answer;
  }

  const std::string route_;
  bool stays_open_ = false;
  std::stop_token stop_;
  Clock::time_point end_;    // of the whole request
  Clock::time_point limit_;  // of what is being done

  asio::io_context loop_;
  tcp::socket socket_{loop_};
  std::optional<asio::ssl::context> certificates_;
  std::optional<Tls> tls_;
  std::optional<TlsInTls> tls_in_tls_;  // to the server, through a proxy that speaks TLS itself
  beast::flat_buffer received_;
};

// --- The client ----------------------------------------------------------------------------------

Client::Client() = default;
Client::~Client() = default;

std::unique_ptr<Client::Connection> Client::take_idle() {
  const std::lock_guard guard(lock_);
  if (idle_.empty()) return nullptr;
  std::unique_ptr<Connection> latest = std::move(idle_.back());
  idle_.pop_back();
  return latest;
}

Client::Response Client::send(const Request& request, const Receive& receive) {
  const Url& url = request.url;
  if (url.scheme != "http" && url.scheme != "https")
    throw ClientError(Kind::other, fmt::format("{} is no scheme for requests", url.scheme));
  const std::optional<Url> proxy = request.is_direct ? std::nullopt : proxy_for(url);
  const std::string head = head_of(request, proxy);
  const std::string route =
      fmt::format("{}://{} {}", url.scheme, url.authority(), proxy ? proxy->text() : "");

  // Put back only at the end: after a failure nobody may read the rest of an answer as the next
  // one.
  std::unique_ptr<Connection> connection = take_idle();
  const bool is_open = connection && connection->is_free_for(route);
  if (!is_open) connection = std::make_unique<Connection>(route);
  connection->begin(request);
  const std::stop_callback interrupt(request.stop, [&used = *connection] { used.interrupt(); });
  if (!is_open) connection->open(request, proxy);
  Response response = connection->exchange(request, head, receive);
  const std::lock_guard guard(lock_);
  idle_.push_back(std::move(connection));
  return response;
}

}  // namespace orvane::http
