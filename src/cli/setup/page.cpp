#include "cli/setup/page.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <chrono>
#include <csignal>
#include <fmt/format.h>
#include <openssl/crypto.h>
#include <poll.h>
#include <re2/re2.h>
#include <unistd.h>

#include "base/child_process.h"
#include "base/digest.h"
#include "base/embedded.h"
#include "base/files.h"
#include "base/http_input.h"
#include "base/http_server.h"
#include "base/text.h"
#include "cli/agents/own_command.h"
#include "cli/server/client.h"
#include "cli/settings/config.h"
#include "cli/setup/job.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using std::chrono::steady_clock;

constexpr auto longest_idleness = 15min;

std::string random_hex() {
  std::array<std::uint8_t, 32> bytes;
  digest::fill_random(bytes);
  return digest::hex(bytes);
}

bool is_secret(std::string_view given, std::string_view secret) {
  return given.size() == secret.size() &&
         CRYPTO_memcmp(given.data(), secret.data(), secret.size()) == 0;
}

struct Choice {
  std::vector<std::string> agents;
  static const record::Table& table() {
    static const auto table =
        record::Table::of<Choice>("SetupChoice", {record::required<&Choice::agents>("agents")});
    return table;
  }
};

struct From {
  std::uint64_t from = 0;
  static const record::Table& table() {
    static const auto table =
        record::Table::of<From>("SetupProgress", {record::required<&From::from>("from")});
    return table;
  }
};

class Page {
 public:
  Page(const SetupPlan& plan, const SetupPageOptions& options, const Invocation& invocation)
      : plan_(to_json(plan)), options_(options), invocation_(invocation) {}

  int run() {
    // Fetched below, between two looks at everything else. Threads that start now leave them alone.
    sigset_t signals;
    sigemptyset(&signals);
    for (const int signal : {SIGINT, SIGTERM, SIGHUP}) sigaddset(&signals, signal);
    pthread_sigmask(SIG_BLOCK, &signals, nullptr);

    http::Server server({.bind = "127.0.0.1:0", .network_threads = 1, .most_workers = 4});
    const std::string address = server.address();
    port_ = address.substr(address.rfind(':') + 1);
    server.start(routes());
    const std::string url = fmt::format("http://127.0.0.1:{}/s/{}/", port_, secret_);
    invocation_.say("cli-setup-page");
    write_stdout(fmt::format("\n  {}\n\n", url));
    invocation_.say("cli-setup-page-over-ssh", {{"port", port_}});
    invocation_.say("cli-setup-page-end");
    const fs::path way_there = options_.opens_browser ? open_browser(url) : fs::path();

    for (constexpr timespec half_a_second{0, 500'000'000}; !is_over();)
      if (sigtimedwait(&signals, nullptr, &half_a_second) > 0) break;
    server.drain(2s);
    std::error_code unimportant;
    if (!way_there.empty()) fs::remove_all(way_there.parent_path(), unimportant);
    return report();
  }

 private:
  bool is_over() {
    if (is_finished_) return true;
    if (options_.ends_with_stdin && has_stdin_ended()) return true;
    if (job_.state() == SetupJob::State::running ||
        steady_clock::now() - last_use_.load() < longest_idleness)
      return false;
    invocation_.say("cli-setup-page-idle");
    return true;
  }

  static bool has_stdin_ended() {
    pollfd input{.fd = STDIN_FILENO, .events = POLLIN, .revents = 0};
    std::array<char, 256> ignored;
    return ::poll(&input, 1, 0) > 0 && ::read(STDIN_FILENO, ignored.data(), ignored.size()) <= 0;
  }

  int report() {
    if (job_.state() == SetupJob::State::running) invocation_.say("cli-setup-page-finishing");
    switch (job_.wait()) {
      case SetupJob::State::none:
        invocation_.say("cli-setup-page-unused");
        return 0;
      case SetupJob::State::done:
        invocation_.say("cli-setup-done");
        if (command_left())
          invocation_.say("cli-setup-start-server",
                          {{"orvane", own_command(invocation_.globals, invocation_.env)}});
        return 0;
      default:
        invocation_.note("cli-setup-page-problems",
                         {{"orvane", own_command(invocation_.globals, invocation_.env)}});
        return 1;
    }
  }

  // Every account can read the arguments of a running browser. They name a file that is for its
  // owner alone, and leads on to the page.
  static fs::path open_browser(const std::string& url) {
    try {
      const fs::path file =
          fs::temp_directory_path() / ("orvane-setup-" + random_hex().substr(0, 16)) / "setup.html";
      files::replace(
          file, fmt::format("<!doctype html><meta charset=utf-8><meta name=referrer "
                            "content=no-referrer><meta http-equiv=refresh content=\"0; url={}\">",
                            url));
      start_detached({"xdg-open", file}, "/dev/null");
      return file;
    } catch (const std::exception&) {  // the address is on the screen
      return {};
    }
  }

  // --- Requests ---

  http::Router routes() {
    http::Router router;
    router.get("/s/{secret}/", [this](const http::Request&) { return document(); });
    router.get("/s/{secret}/plan", [this](const http::Request&) {
      return http::Response::json({{"plan", plan_}, {"csrf", token_}});
    });
    router.get("/s/{secret}/progress", [this](const http::Request& request) {
      From from;
      try {
        From::table().read(record::members_of_query(From::table(), request.query), &from,
                           record::Source::texts);
      } catch (const record::Error& error) {
        return http::refuse_query(error);
      }
      json::Value progress = job_.progress(from.from);
      if (const auto command = command_left())
        progress.get_object()["start"] = *command;
      return http::Response::json(progress);
    });
    router.post("/s/{secret}/apply",
                [this](const http::Request& request) { return apply(request); });
    router.post("/s/{secret}/finish", [this](const http::Request&) {
      if (job_.state() == SetupJob::State::running)
        return http::Response::text("setup is still running", 409);
      is_finished_ = true;
      return http::Response{.status = 204};
    });
    router.wrap(
        [this](http::Request& request, const http::Handler& next) { return guard(request, next); });
    return router;
  }

  // What starts the server, where nothing has done so.
  std::optional<std::string> command_left() const {
    if (job_.state() != SetupJob::State::done || !is_this_machine(invocation_.config.server_url))
      return std::nullopt;
    try {
      ServerClient(configured_server(invocation_), invocation_.localizer, 2s).check_health_document();
      return std::nullopt;
    } catch (const std::exception&) {
      return own_command(invocation_.globals, invocation_.env) + " serve --transport http";
    }
  }

  bool is_here(std::string_view text, std::string_view before) const {
    return text == fmt::format("{}127.0.0.1:{}", before, port_) ||
           text == fmt::format("{}localhost:{}", before, port_);
  }

  http::Response guard(http::Request& request, const http::Handler& next) {
    // Another name may lead here from a page of anybody's.
    if (!is_here(request.headers.find("Host").value_or(""), ""))
      return http::Response::text("unexpected Host header", 403);
    const std::string_view path = request.path;
    const std::string_view given =
        path.starts_with("/s/") ? path.substr(3, path.find('/', 3) - 3) : "";
    if (!is_secret(given, secret_)) return {.status = 404};
    if (request.method == "POST" &&
        (!is_here(request.headers.find("Origin").value_or(""), "http://") ||
         !is_secret(request.headers.find("x-orvane-setup").value_or(""), token_)))
      return http::Response::text("refused: not sent by the setup page", 403);
    last_use_ = steady_clock::now();
    http::Response response = next(request);
    response.headers.set("Cache-Control", "no-store");
    response.headers.set("Referrer-Policy", "no-referrer");
    response.headers.set("X-Frame-Options", "DENY");
    response.headers.set("X-Content-Type-Options", "nosniff");
    return response;
  }

  http::Response document() const {
    static const RE2 placeholder(R"(\{\{(js )?([\w-]+)\}\})");
    const Localizer& localizer = invocation_.localizer;
    std::string page;
    re2::StringPiece rest = embedded::text("cli/setup/page.html");
    re2::StringPiece before = rest;
    for (std::string is_script, name; RE2::FindAndConsume(&rest, placeholder, &is_script, &name);) {
      const std::size_t end = before.find("{{");
      page.append(before.data(), end);
      before = rest;
      const std::string id = "setup-web-" + name;
      if (name == "nonce")
        page += nonce_;
      else if (name == "language")
        page += record::name(localizer.language());
      else if (is_script.empty())
        page += localizer.html(id);
      else  // the script puts these in
        page += localizer.js_string(id, {{"path", "{path}"}, {"agents", "{agents}"}});
    }
    page.append(before.data(), before.size());
    http::Response response{.body = std::move(page)};
    response.headers.add("Content-Type", "text/html; charset=utf-8");
    response.headers.add(
        "Content-Security-Policy",
        fmt::format("default-src 'none'; script-src 'nonce-{0}'; style-src 'nonce-{0}'; "
                    "connect-src 'self'; base-uri 'none'; form-action 'none'; "
                    "frame-ancestors 'none'",
                    nonce_));
    return response;
  }

  http::Response apply(const http::Request& request) {
    Choice choice;
    if (auto refusal = http::read_body(request, Choice::table(), &choice)) return *std::move(refusal);
    std::vector<std::string> chosen;
    for (const std::string& agent : choice.agents) {
      if (!record::find<agents::HookAgent>(agent))
        return http::Response::text("unknown agent " + agent, 400);
      if (std::ranges::count(chosen, agent) == 0) chosen.push_back(agent);
    }
    if (chosen.empty()) return http::Response::text("pick at least one agent", 400);
    std::vector<std::string> command = own_words(invocation_.globals);
    command.insert(command.end(), {"--language", std::string(record::name(invocation_.localizer.language())),
                                   "setup", "--yes"});
    for (const std::string& agent : chosen) command.insert(command.end(), {"--agent", agent});
    command.insert(command.end(), options_.setup_options.begin(), options_.setup_options.end());
    return job_.start(std::move(command), std::move(chosen))
               ? http::Response{.status = 202}
               : http::Response::text("setup is already running", 409);
  }

  const json::Value plan_;
  const SetupPageOptions& options_;
  const Invocation& invocation_;
  const std::string secret_ = random_hex();  // in the address
  const std::string token_ = random_hex();   // in the page: other pages can't send it
  const std::string nonce_ = random_hex();
  std::string port_;
  std::atomic<steady_clock::time_point> last_use_{steady_clock::now()};
  std::atomic<bool> is_finished_{false};
  SetupJob job_;
};

}  // namespace

int serve_setup_page(const SetupPlan& plan, const SetupPageOptions& options,
                     const Invocation& invocation) {
  return Page(plan, options, invocation).run();
}

}  // namespace orvane::cli
