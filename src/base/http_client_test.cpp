#include "base/http_client.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <openssl/pem.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>

#include <csignal>
#include <cstdlib>
#include <thread>

#include "base/test_directory.h"
#include "base/test_http_server.h"

namespace orvane::http {
namespace {

using namespace std::chrono_literals;
using Kind = ClientError::Kind;
using testing::ElementsAre;
using testing::HasSubstr;

Url url_of(const std::string& text) {
  return Url::parse(text).value();
}

// An environment variable for the length of a test.
class Variable {
 public:
  Variable(const char* name, const std::string& value) : name_(name) {
    ::setenv(name, value.c_str(), 1);
  }
  ~Variable() { ::unsetenv(name_); }

 private:
  const char* name_;
};

// What `send` failed with: "kind: text", with a "-" before it where no connection came about.
std::string failure_of(const Client::Request& request, const Client::Receive& receive = {}) {
  Client client;
  try {
    client.send(request, receive);
    return "no failure";
  } catch (const ClientError& error) {
    constexpr const char* names[] = {"could_not_connect", "timed_out", "connection_lost",
                                     "stopped",           "too_long",  "other"};
    return (error.never_connected() ? "-" : "") +
           std::string(names[static_cast<int>(error.kind())]) + ": " + error.what();
  }
}

TEST(HttpClientTest, SendsWhatItIsToldAndKeepsTheConnection) {
  TestHttpServer server({
      http_answer("200 OK", "{}"),
      "HTTP/1.1 100 Continue\r\n\r\nHTTP/1.1 302 Found\r\nLocation: /x\r\n"
      "Transfer-Encoding: chunked\r\n\r\n3\r\nabc\r\n2\r\nde\r\n0\r\n\r\n",
  });
  Client client;
  const auto first =
      client.send({.url = url_of("http://ana:p%40ss@" + server.address() + "/a?q=1#x")});
  EXPECT_EQ(first.status, 200);
  EXPECT_EQ(first.headers.find("content-type"), "application/json");
  EXPECT_EQ(first.body, "{}");

  Client::Request post{.url = url_of(server.url()), .method = "POST", .body = "hello"};
  post.headers.add("Authorization", "Bearer t");
  const auto second = client.send(post);
  EXPECT_EQ(second.status, 302) << "redirects are not followed";
  EXPECT_EQ(second.body, "abcde");

  const std::string host = "Host: " + server.address() + "\r\n";
  EXPECT_THAT(
      server.requests(),
      ElementsAre("GET /a?q=1 HTTP/1.1\r\n" + host + "Authorization: Basic YW5hOnBAc3M=\r\n\r\n",
                  "POST / HTTP/1.1\r\n" + host +
                      "Authorization: Bearer t\r\nContent-Length: 5\r\n\r\nhello"));
  EXPECT_EQ(server.closed_connections(), 0);
}

TEST(HttpClientTest, ConnectsAnewWhereTheServerHasClosed) {
  TestHttpServer server({http_answer("200 OK", "1"), "", "HTTP/1.1 200 OK\r\n\r\nuntil the end", "",
                         http_answer("200 OK", "3")});
  Client client;
  const Client::Request request{.url = url_of(server.url())};
  EXPECT_EQ(client.send(request).body, "1");
  while (server.closed_connections() == 0) std::this_thread::yield();
  EXPECT_EQ(client.send(request).body, "until the end");
  EXPECT_EQ(client.send(request).body, "3");
}

TEST(HttpClientTest, AnAnswerBeforeTheEndOfTheRequestCounts) {
  TestHttpServer server({http_answer("413 Payload Too Large", "too long"), ""});
  const std::string shorthand = "http://127.1" + server.address().substr(sizeof "127.0.0.1" - 1);
  const auto answer = Client().send(
      {.url = url_of(shorthand), .method = "POST", .body = std::string(8'000'000, 'x')});
  EXPECT_EQ(answer.body, "too long");
}

TEST(HttpClientTest, FailuresTellWhatHappened) {
  const std::string partial = "HTTP/1.1 200 OK\r\nContent-Length: 9\r\n\r\nabc";
  struct Case {
    std::vector<std::string> answers;
    std::string failure;
  };
  const Case cases[] = {
      {{}, "timed_out: reading the answer: timed out"},
      {{partial}, "timed_out: reading the answer: timed out"},
      {{partial, ""}, "connection_lost: reading the answer: connection lost"},
      {{"SSH-2.0-OpenSSH\r\n"}, "other: reading the answer: bad version"},
      {{http_answer("500 Internal Server Error", "123456")},
       "too_long: the answer is longer than 5 bytes"},
  };
  for (const auto& [answers, failure] : cases) {
    TestHttpServer server(answers);
    const auto timeout = failure.starts_with("timed_out") ? 50ms : 10'000ms;
    EXPECT_EQ(failure_of({.url = url_of(server.url()), .timeout = timeout, .body_limit = 5}),
              failure);
  }

  const TestListener silent;
  EXPECT_EQ(failure_of({.url = url_of("https://" + silent.address()), .connect_timeout = 50ms}),
            "-could_not_connect: securing the connection to 127.0.0.1: timed out");

  std::string address;
  { address = TestListener().address(); }
  EXPECT_EQ(failure_of({.url = url_of("http://" + address)}),
            "-could_not_connect: connecting to " + address + ": Connection refused");
  EXPECT_THAT(failure_of({.url = url_of("http://nowhere.invalid"), .is_direct = true}),
              testing::StartsWith("-other: looking up nowhere.invalid: "));
  Client::Request request{.url = url_of("http://" + address)};
  request.headers.add("Authorization", "Bearer a\nb");
  EXPECT_EQ(failure_of(request),
            "other: the value of the header Authorization has a control character");
}

TEST(HttpClientTest, PiecesArriveAtOnceAndAStopEndsTheWaitForMore) {
  TestHttpServer server({"HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n5\r\ndata:\r\n"});
  std::stop_source source;
  std::string received;
  std::jthread stopper;
  const std::string failure = failure_of({.url = url_of(server.url()), .stop = source.get_token()},
                                         [&](const Client::Response& head, std::string_view piece) {
                                           EXPECT_EQ(head.status, 200);
                                           received += piece;
                                           stopper = std::jthread([&] { source.request_stop(); });
                                         });
  EXPECT_EQ(failure, "stopped: reading the answer: stopped");
  EXPECT_EQ(received, "data:");
}

// --- Proxies -------------------------------------------------------------------------------------

TEST(HttpClientTest, ProxiesFollowTheUsualVariables) {
  const Variable http("http_proxy", "lower:3128");
  const Variable upper("HTTP_PROXY", "http://upper");
  const Variable all("ALL_PROXY", "socks5h://ana:secret@all");
  const Variable none("no_proxy", "Example.org, .internal,10.0.0.0/8, fd00::1");
  const std::pair<const char*, const char*> cases[] = {
      {"http://example.com", "http://lower:3128/"},
      {"https://example.com", "socks5h://ana:secret@all/"},
      {"https://api.example.org", ""},
      {"https://badexample.org", "socks5h://ana:secret@all/"},
      {"https://a.internal", ""},
      {"http://10.1.2.3", ""},
      {"http://11.1.2.3", "http://lower:3128/"},
      {"http://[fd00::1]", ""},
      {"http://localhost:49374", ""},
      {"http://127.1", ""},
      {"http://[::1]", ""},
      {"http://0.0.0.0:49374", ""},
  };
  for (const auto& [url, proxy] : cases) {
    const auto found = proxy_for(url_of(url));
    EXPECT_EQ(found ? found->text() : "", proxy) << url;
  }
  const Variable unusable("https_proxy", "ftp://proxy");
  EXPECT_FALSE(proxy_for(url_of("https://example.com")));
}

TEST(HttpClientTest, SpeaksToProxiesInTheirWay) {
  TestHttpServer http_proxy({http_answer("200 OK", "through http")});
  TestHttpServer socks_proxy({"\5\2", std::string("\1\0", 2),
                              std::string("\5\0\0\1\0\0\0\0\0\0", 10),
                              http_answer("200 OK", "through socks")});
  const Client::Request request{.url = url_of("http://orvane.test/x")};
  {
    const Variable proxy("http_proxy", "http://ana:secret@" + http_proxy.address());
    EXPECT_EQ(Client().send(request).body, "through http");
  }
  {
    const Variable proxy("http_proxy", "socks5://ana:secret@" + socks_proxy.address());
    EXPECT_EQ(Client().send(request).body, "through socks");
  }
  EXPECT_THAT(http_proxy.requests(),
              ElementsAre("GET http://orvane.test/x HTTP/1.1\r\nHost: orvane.test\r\n"
                          "Proxy-Authorization: Basic YW5hOnNlY3JldA==\r\n\r\n"));
  EXPECT_THAT(socks_proxy.requests(), ElementsAre("\5\1\2", "\1\3ana\6secret",
                                                  std::string("\5\1\0\3\13orvane.test\0\x50", 18),
                                                  "GET /x HTTP/1.1\r\nHost: orvane.test\r\n\r\n"));
}

// --- https ---------------------------------------------------------------------------------------

// A server and a proxy in one: it answers "200 OK" to everything, speaks TLS to whoever begins with
// it, and is itself what stands behind a CONNECT.
class TlsServer {
 public:
  explicit TlsServer(const std::filesystem::path& certificate_file) {
    std::signal(SIGPIPE, SIG_IGN);  // a client that refuses the certificate hangs up
    EVP_PKEY* const key = EVP_EC_gen("P-256");
    X509* const certificate = X509_new();
    X509_EXTENSION* const names = X509V3_EXT_conf_nid(nullptr, nullptr, NID_subject_alt_name,
                                                      "DNS:localhost,DNS:orvane.test");
    X509_set_version(certificate, X509_VERSION_3);
    X509_gmtime_adj(X509_getm_notBefore(certificate), -60);
    X509_gmtime_adj(X509_getm_notAfter(certificate), 3600);
    X509_set_pubkey(certificate, key);
    X509_add_ext(certificate, names, -1);
    X509_sign(certificate, key, EVP_sha256());
    SSL_CTX_use_certificate(context_, certificate);
    SSL_CTX_use_PrivateKey(context_, key);
    std::FILE* const file = std::fopen(certificate_file.c_str(), "w");
    PEM_write_X509(file, certificate);
    std::fclose(file);
    X509_EXTENSION_free(names);
    X509_free(certificate);
    EVP_PKEY_free(key);
  }
  ~TlsServer() {
    listener_.stop();
    thread_.join();
    SSL_CTX_free(context_);
  }

  std::string port() const { return listener_.address().substr(sizeof "127.0.0.1"); }
  std::vector<std::string> methods() {
    const std::lock_guard guard(lock_);
    return std::exchange(methods_, {});
  }

 private:
  void serve() {
    for (int connection; (connection = listener_.accept()) >= 0;) {
      BIO_set_tcp_ndelay(connection, 1);
      BIO* link = BIO_new_socket(connection, BIO_CLOSE);
      char message[4096];
      if (::recv(connection, message, 1, MSG_PEEK) == 1 && message[0] == SSL3_RT_HANDSHAKE)
        link = BIO_push(BIO_new_ssl(context_, 0), link);
      for (int size; (size = BIO_read(link, message, sizeof message)) > 0;) {
        const std::string_view request(message, static_cast<std::size_t>(size));
        const std::string_view method = request.substr(0, request.find(' '));
        {
          const std::lock_guard guard(lock_);
          methods_.emplace_back(method);
        }
        BIO_puts(link, "HTTP/1.1 200 OK\r\nContent-Length: 0\r\n\r\n");
        if (method == "CONNECT") link = BIO_push(BIO_new_ssl(context_, 0), link);
      }
      BIO_free_all(link);
    }
  }

  SSL_CTX* const context_ = SSL_CTX_new(TLS_server_method());
  TestListener listener_;
  std::mutex lock_;
  std::vector<std::string> methods_;
  std::thread thread_{[this] { serve(); }};
};

TEST(HttpClientTest, TrustsOnlyACertificateOfTheHost) {
  const TestDirectory directory;
  TlsServer server(directory.path() / "ca.pem");
  const std::string here = "https://localhost:" + server.port();
  EXPECT_EQ(failure_of({.url = url_of(here)}),
            "-other: securing the connection to localhost: self-signed certificate");

  const Variable trusted("SSL_CERT_FILE", directory.path() / "ca.pem");
  EXPECT_EQ(Client().send({.url = url_of(here)}).status, 200);
  EXPECT_EQ(failure_of({.url = url_of("https://127.0.0.1:" + server.port())}),
            "-other: securing the connection to 127.0.0.1: IP address mismatch");
  EXPECT_THAT(server.methods(), ElementsAre("GET"));

  for (const std::string& proxy : {"http://127.0.0.1:" + server.port(), here}) {
    const Variable variable("https_proxy", proxy);
    EXPECT_EQ(Client().send({.url = url_of("https://orvane.test")}).status, 200) << proxy;
    EXPECT_THAT(server.methods(), ElementsAre("CONNECT", "GET"));
    EXPECT_THAT(failure_of({.url = url_of("https://other.test")}), HasSubstr("hostname mismatch"));
    server.methods();
  }
}

}  // namespace
}  // namespace orvane::http
