/*
 * Finds out which server a command should talk to, sends it requests and turns failures into
 * errors with advice. An address and its credential become a ServerTarget, taken from the settings
 * or from what the checkout chooses, and a ServerClient sends to it. Its request method turns away
 * a directory that nobody serves, sends, tries once more after renewing a refused credential, and
 * wraps what went wrong; exchange reads a JSON answer on top of that. The predicates at the end
 * search the chain of nested errors, so any wrapping has to keep the ServerResponseError or
 * http::ClientError inside it.
 */
#include "cli/server/client.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/error.h"
#include "base/terminal.h"
#include "base/text.h"
#include "cli/checkout/checkout.h"
#include "cli/line/error_report.h"
#include "cli/server/serve_lock.h"
#include "cli/settings/server_profiles.h"
#include "core/own_server.h"

namespace orvane::cli {
namespace {

using namespace std::chrono_literals;

constexpr std::string_view local_server = "http://127.0.0.1:49374";

// The result is a view into the caller's text and lives no longer than that.
std::string_view without_last_slashes(std::string_view text) {
  while (text.ends_with('/')) text.remove_suffix(1);
  return text;
}

// What the server says of it: its routes answer {"error": text}.
std::string reason_in(const http::Client::Response& response) {
  const json::Value answer = json::parse_or_null(response.body);
  const std::string_view error = json::text_of(answer, "error");
  // A body that is no JSON, or has no such text, is shown whole. Either way it comes from outside
  // and goes to a terminal, hence the conversion.
  return terminal_safe_text(error.empty() ? std::string_view(response.body) : error);
}

std::string refusal_text(const Localizer& localizer, std::string_view method, std::string_view path,
                         const http::Client::Response& response) {
  const std::string reason = reason_in(response);
  const std::string detail(text::trim(reason));  // plain answers end with a line feed
  return localizer.text(
      detail.empty() ? "cli-http-server-response-empty" : "cli-http-server-response",
      {{"method", method},
       {"path", path},
       {"status", http::status_text(response.status)},
       {"detail", detail}});
}

// A server that takes longer has been stopped, and whoever waits should learn of it.
std::chrono::seconds longest_answer(std::string_view method) {
  return method == "GET" ? 30s : 300s;
}

// The kinds where the server can't be reached or the line to it broke. They get the hint about the
// address in request, and server_unreachable goes by them too.
bool is_connection_failure(const http::ClientError& error) {
  using enum http::ClientError::Kind;
  return error.kind() == could_not_connect || error.kind() == timed_out ||
         error.kind() == connection_lost;
}

// The result points into the chain of `error`, so it must not be kept longer than that exception.
const ServerResponseError* refusal_in(const std::exception& error, int status) {
  const auto* refusal = find_in_chain<ServerResponseError>(error);
  return refusal && refusal->status == status ? refusal : nullptr;
}

// A route's own errors are objects that name them. A missing route answers with a page or with
// nothing.
bool comes_from_route(const ServerResponseError& refusal) {
  return json::find(json::parse_or_null(refusal.body), "error");
}

// The text that says what to do about it, if we know.
std::string_view advice_on(const ServerResponseError& refusal, const ServerTarget& target) {
  // This case has to stand before the general 401, which would otherwise send the user to look at
  // the credential.
  if (refusal.status == 401 && refusal.body.find("user management requires") != refusal.body.npos)
    return "cli-http-open-server";  // it lets everybody in, but not to this
  if (refusal.status == 401) return advice_on_refused(target.credential);
  // Others are about a project, and say what to do.
  if (refusal.status == 403 && refusal.body.find("admin operation") != refusal.body.npos)
    return "cli-http-operators-only";
  // From here on a 404 without an "error" is dealt with, and what follows can go by the route's
  // own words.
  if (refusal.status == 404 && !comes_from_route(refusal)) return "cli-http-other-version";
  const json::Value answer = json::parse_or_null(refusal.body);
  const std::string_view reason = json::text_of(answer, "error");
  // These texts are compared whole with what the server sends, so a change of wording there
  // silently loses the advice.
  if (reason == "LLM provider not configured on server") return "cli-http-no-model";
  if (reason == "embedder not configured on server") return "cli-http-no-embedder";
  if (refusal.status == 409 && reason.find("with force=true") != reason.npos) return "cli-http-agent-at-work";
  return {};
}

std::optional<ServerChoice> choice_of_checkout(const Invocation& invocation,
                                               std::optional<std::filesystem::path> directory = {}) {
  const ProcessEnv& env = invocation.env;
  if (!directory) directory = working_directory(env);
  // ORVANE_SERVER_URL overrules the choice of a checkout. Nothing returned here means that the
  // configured server is to be asked.
  if (!directory || env.text("ORVANE_SERVER_URL")) return std::nullopt;
  return server_for_directory(invocation.config.data_dir, *directory, env);
}

// `message` says which of the two is asked.
void tell_servers_apart(const Invocation& invocation, std::string_view message,
                        const std::optional<std::filesystem::path>& directory = {}) {
  const auto choice = choice_of_checkout(invocation, directory);
  // A refused profile gives no note here; server_for_checkout throws for it.
  const auto* chosen = choice ? std::get_if<ChosenServer>(&*choice) : nullptr;
  if (!chosen) return;
  // Both sides are compared in the form in which they are shown, so a different password or token
  // alone makes no note.
  const std::string theirs = display_server_url(build_server_target(chosen->url, "", true));
  const std::string configured = display_server_url(configured_address(invocation.config));
  if (theirs != configured) invocation.note(message, {{"chosen", theirs}, {"configured", configured}});
}

}  // namespace

// --- The server ----------------------------------------------------------------------------------

ServerTarget build_server_target(std::string_view url, std::string_view token, bool configured,
                                 std::string_view base_path) {
  url = without_last_slashes(url.empty() ? local_server : url);
  const std::size_t scheme_end = url.find("://");
  const std::size_t path = scheme_end == url.npos ? url.npos : url.find('/', scheme_end + 3);
  // A path in the address wins over the `base_path` that was passed in.
  if (path != url.npos) base_path = url.substr(path);
  // Agents' settings hold the address of the tools, and people copy it.
  constexpr std::string_view tools = "/mcp";
  // "/team/mcp" becomes "/team". A `base_path` from the settings is left alone, even if it ends
  // the same way.
  if (path != url.npos && base_path.ends_with(tools)) base_path.remove_suffix(tools.size());
  // `path` may be npos here, and substr then takes the whole address. The origin never ends in a
  // slash, which url_of relies on when it joins the parts.
  return {.origin = std::string(without_last_slashes(url.substr(0, path))),
          .base_path = normalise_base_path(base_path),
          .credential = token.empty() ? Credential{}
                                      : Credential{Credential::Kind::named, std::string(token)},
          .configured = configured};
}

ServerTarget configured_address(const Config& config) {
  // An address that was set explicitly comes first, then the server that is running on this data
  // directory, and last the address in the settings with its base path.
  const auto here = config.server_url_explicit ? std::nullopt : serving_url(config.data_dir);
  return here ? build_server_target(*here, "", false)
              : build_server_target(config.server_url, "", config.server_url_explicit, config.base_path);
}

ServerTarget configured_server(const Invocation& invocation, std::chrono::milliseconds patience) {
  const Config& config = invocation.config;
  ServerTarget target = configured_address(config);
  const bool is_named = invocation.globals.data_dir || invocation.env.path("ORVANE_DATA_DIR");
  // Only a directory that the user named, by option or environment, is marked as unserved. The
  // mark throws nothing yet; request and check_health_document turn it into an error before they
  // send.
  if (is_named && !target.configured && !is_served(config.data_dir)) target.unserved = config.data_dir;
  // The credential is looked up for the final address, so this has to follow configured_address.
  target.credential = credential_for(target.url(), Sender::person, config, invocation.env, patience);
  return target;
}

ServerTarget server_for_checkout(const Invocation& invocation,
                                 std::optional<std::filesystem::path> directory,
                                 std::chrono::milliseconds patience) {
  const std::optional<ServerChoice> choice = choice_of_checkout(invocation, std::move(directory));
  if (!choice) return configured_server(invocation, patience);
  if (const auto* server = std::get_if<ChosenServer>(&*choice)) {
    ServerTarget target = build_server_target(server->url, server->token, true);
    // An empty token has left no credential, and then there is no kind to set.
    if (target.credential) target.credential.kind = Credential::Kind::profile;
    return target;
  }
  const auto& refused = std::get<RefusedServer>(*choice);
  // Falling back to the configured server would send this checkout's data to a server that it
  // didn't choose, so a refused profile ends the command.
  throw std::runtime_error(fmt::format(
      "this checkout's .orvane.toml selects server profile {}, which was refused ({}); nothing was "
      "sent. Run `orvane hook --check-capture` here or `orvane server list` to see why, or set "
      "ORVANE_SERVER_URL to choose a server for this command",
      refused.shown_name(), record::name(refused.reason)));
}

void refuse_unserved(const ServerTarget& target, const Localizer& localizer) {
  if (target.unserved.empty()) return;
  try {
    constexpr bool never_connected = true;
    // Thrown only to be caught at once: this nests a connection error in the report, so that
    // server_unreachable answers the same as for a server that didn't pick up.
    throw http::ClientError(http::ClientError::Kind::could_not_connect,
                            "no server runs on " + target.unserved.string(), 0, never_connected);
  } catch (const http::ClientError&) {
    std::throw_with_nested(FinishedReport(
        localizer.text("cli-http-unserved", {{"directory", display_path(target.unserved)}})));
  }
}

std::string display_server_url(const ServerTarget& target) {
  std::optional<Url> url = Url::parse(target.origin + target.base_path);
  if (!url) return "<invalid-server-url>";
  // A user, password, query or fragment in the address may hold secrets, and this text is printed.
  url->user = url->password = url->query = url->fragment = "";
  return std::string(without_last_slashes(url->text()));
}

// --- Requests ------------------------------------------------------------------------------------

Url ServerClient::url_of(std::string_view route, const QueryPairs& pairs) const {
  std::optional<Url> url = Url::parse(target_.origin + target_.base_path + std::string(route));
  // Not quoted: it may hold a password.
  if (!url) throw std::runtime_error("the server URL must look like " + std::string(local_server));
  // Pairs replace a query that `route` already carries; they are not added to it.
  if (!pairs.empty()) url->query = form_encode(pairs);
  return *std::move(url);
}

http::Client::Response ServerClient::send(std::string_view method, const Url& url,
                                          const std::optional<json::Value>& body,
                                          const http::Client::Receive& receive) {
  http::Client::Request request{.url = url,
                                .method = std::string(method),
                                .timeout = timeout_.value_or(longest_answer(method))};
  if (end_) {
    const auto left =
        std::chrono::ceil<std::chrono::milliseconds>(*end_ - std::chrono::steady_clock::now());
    // The time left until `end_` can shorten the timeout but not lengthen it: with a limit of 30
    // s, 200 ms left give 200 ms and 400 s left give 30 s. A moment already past gives 1 ms, so
    // the timeout is never zero or negative.
    request.timeout = std::clamp(left, 1ms, *request.timeout);
  }
  request.headers.add("x-orvane-client", "cli");
  if (target_.credential)
    request.headers.add("Authorization", "Bearer " + target_.credential.token);
  if (body) {
    request.headers.add("Content-Type", "application/json");
    // Paths and arguments may be in any old encoding.
    request.body = text::to_valid_utf8(json::write(*body));
  }
  return send_to_own_server(http_, std::move(request), receive);
}

http::Client::Response ServerClient::send_as_known(std::string_view method, const Url& url,
                                                   const std::optional<json::Value>& body,
                                                   const http::Client::Receive& receive) {
  http::Client::Response response = send(method, url, body, receive);
  // Only a 401 whose credential could be renewed is tried again, and only once: the second answer
  // is returned whatever it says. send reads the credential from `target_` each time, so the
  // second request carries the renewed one.
  if (response.status != 401 || !renew_refused(target_.credential)) return response;
  return send(method, url, body, receive);
}

http::Client::Response ServerClient::request(std::string_view method, std::string_view route,
                                             const QueryPairs& pairs,
                                             const std::optional<json::Value>& body,
                                             const http::Client::Receive& receive) {
  // This comes before anything is sent, so that a named directory without a server doesn't lead to
  // a request to some other address.
  refuse_unserved(target_, localizer_);
  const Url url = url_of(route, pairs);
  try {
    http::Client::Response response = send_as_known(method, url, body, receive);
    if (response.is_success()) return response;
    const ServerResponseError refusal(refusal_text(localizer_, method, url.path, response),
                                      response);
    const std::string_view advice = advice_on(refusal, target_);
    if (advice.empty()) throw refusal;
    // The advice becomes the context and the refusal stays its cause, so is_unauthorized and the
    // others still find the status. The inner function only throws; its return type is there to
    // fit in_context.
    return in_context([&] { return localizer_.text(advice, {{"server", display_server_url(target_)}}); },
                      [&]() -> http::Client::Response { throw refusal; });
  } catch (const http::ClientError& error) {
    // The address is built again without the pairs, which keeps the values of the query out of the
    // message.
    const std::string shown_url = redact_url(url_of(route).text());
    if (!is_connection_failure(error)) {
      std::throw_with_nested(
          Context(localizer_.text("cli-http-request-failed", {{"value0", shown_url}})));
    }
    // The hint depends on whether somebody set the address or it was found or assumed.
    const std::string hint = localizer_.text(
        target_.configured ? "cli-http-configured-server-hint" : "cli-http-default-server-hint",
        {{"value0", redact_url(target_.origin)}});
    std::throw_with_nested(FinishedReport(
        localizer_.text("cli-http-unreachable", {{"value0", shown_url}, {"value1", hint}})));
  }
}

// `answer` must point to an object of the very type that `type` describes, since read fills it
// through an untyped pointer.
void ServerClient::exchange(std::string_view method, std::string_view route,
                            const QueryPairs& pairs, const std::optional<json::Value>& body,
                            const record::Type& type, void* answer) {
  const http::Client::Response response = request(method, route, pairs, body);
  const auto parsing = [&] {
    return fmt::format("parsing JSON body from {} {}", method, redact_url(url_of(route).text()));
  };
  // The request stands outside this block, so a refusal or a lost connection isn't reported as
  // unexpected JSON.
  try {
    in_context(parsing,
               [&] { type.read(json::parse(response.body), answer, record::Source::json); });
  } catch (const std::exception&) {
    std::throw_with_nested(Context(localizer_.text("cli-http-unexpected-json")));
  }
}

ServerClient client_for_checkout(const Invocation& invocation, std::optional<std::chrono::milliseconds> timeout,
                                 const std::optional<std::filesystem::path>& directory) {
  // The note goes out before the server is looked up, because that may throw.
  tell_servers_apart(invocation, "cli-http-asking-chosen", directory);
  return ServerClient(server_for_checkout(invocation, directory), invocation.localizer, timeout);
}

ServerClient client_for_installation(const Invocation& invocation, std::optional<std::chrono::milliseconds> timeout) {
  tell_servers_apart(invocation, "cli-http-asking-configured");
  return ServerClient(configured_server(invocation), invocation.localizer, timeout);
}

// --- Health --------------------------------------------------------------------------------------

void ServerClient::check_answers() {
  try {
    check_health();
  } catch (const std::exception& error) {
    // A refusal is an answer too: a 401 or 503 ends this check quietly, while a failed connection
    // is thrown on.
    if (!server_rejected(error)) throw;
  }
}

void ServerClient::check_health() {
  request("GET", "/healthz");
}

void ServerClient::check_health_document() {
  refuse_unserved(target_, localizer_);
  // Sent directly and not through request: a 401 renews nothing, and the status reaches the checks
  // below instead of becoming a ServerResponseError.
  const http::Client::Response response = send("GET", url_of("/healthz"));
  const auto expect = [](bool met, const std::string& failure) {
    if (!met) throw std::runtime_error(failure);
  };
  // Redirects are told apart before the general check, which would report a 302 merely as "HTTP
  // 302".
  expect(response.status < 300 || response.status > 399,
         fmt::format("HTTP {} redirect, which orvane does not follow", response.status));
  expect(response.is_success(), fmt::format("HTTP {}", response.status));
  const std::string_view type = response.headers.find("Content-Type").value_or("");
  // Parameters are cut off first, so "application/json; charset=utf-8" passes, and so does a type
  // without a semicolon. A missing header counts as empty and fails.
  expect(text::equal_ignoring_ascii_case(text::trim(type.substr(0, type.find(';'))),
                                         "application/json"),
         "expected Content-Type application/json");
  // The size is checked before the body is parsed: 1024 bytes pass, 1025 don't.
  expect(response.body.size() <= 1024, "health response exceeds 1024 bytes");
  expect(json::text_of(json::parse_or_null(response.body), "status") == "ok",
         "expected JSON with status \"ok\"");
}

// --- What went wrong? ----------------------------------------------------------------------------

bool server_rejected(const std::exception& error) {
  return find_in_chain<ServerResponseError>(error) != nullptr;
}

bool server_unreachable(const std::exception& error) {
  const auto* failure = find_in_chain<http::ClientError>(error);
  // An error that also carries a server's refusal doesn't count, since that server was reached.
  return failure && is_connection_failure(*failure) && !server_rejected(error);
}

bool server_transport_failed(const std::exception& error) {
  // Wider than server_unreachable: client errors of any kind count here, not only those of the
  // connection.
  return find_in_chain<http::ClientError>(error) && !server_rejected(error);
}

bool is_unknown_route(const std::exception& error) {
  const ServerResponseError* refusal = refusal_in(error, 404);
  // Together with is_json_not_found this splits the 404s in two: here the route is missing, there
  // the route answered that something else is. is_not_found takes both.
  return refusal && !comes_from_route(*refusal);
}

bool is_json_not_found(const std::exception& error) {
  const ServerResponseError* refusal = refusal_in(error, 404);
  return refusal && comes_from_route(*refusal);
}

bool is_not_found(const std::exception& error) { return refusal_in(error, 404) != nullptr; }
bool is_unauthorized(const std::exception& error) { return refusal_in(error, 401) != nullptr; }
bool is_forbidden(const std::exception& error) { return refusal_in(error, 403) != nullptr; }

bool is_unknown_project(const std::exception& error) {
  const ServerResponseError* refusal = refusal_in(error, 404);
  // `text` below is a view into this value, so the value has to stay a named variable. Any error
  // but a 404 gives null, hence an empty text and false.
  const json::Value body = refusal ? json::parse_or_null(refusal->body) : json::Value();
  const std::string_view text = json::text_of(body, "error");
  return text.starts_with("project '") || text.starts_with("workspace '");
}

bool is_ambiguous_scope(const std::exception& error) {
  const ServerResponseError* refusal = refusal_in(error, 400);
  // The whole body is searched, not just its "error", so a plain text answer counts as well.
  return refusal && refusal->body.find("ambiguous") != std::string::npos;
}

}  // namespace orvane::cli
