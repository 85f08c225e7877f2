/*
 * Keeps people signed in by cookies and finds out from them who sent a request. A new session goes
 * out as cookies; on later requests the session token is looked up in the store, and a request
 * that may change something must also show the session's second token. Routes for signed-in people
 * run this as a layer, which attaches the caller and the session for what stands behind it. Other
 * routes ask for the caller alone and may get none, or one found by an older credential.
 */
#include "auth/browser_sessions.h"

#include <algorithm>
#include <fmt/format.h>

#include "auth/request_guards.h"
#include "base/error.h"
#include "base/log.h"
#include "base/text.h"
#include "store/people/accounts.h"

namespace orvane::browser {
namespace {

constexpr log::Target log_people{"orvane_mcp::human_auth"};

constexpr std::string_view csrf_cookie = "orvane_csrf", old_cookie = "orvane_auth";

struct Cookie {
  std::string_view name;
  std::string_view value;
  std::int64_t seconds;
  // False for the CSRF cookie: a page's script has to read it to copy it into the x-csrf-token
  // header.
  bool hidden_from_scripts = true;
};

void set(http::Response& response, const Cookie& cookie, const CookieScope& scope) {
  response.headers.add("set-cookie",
                       fmt::format("{}={}{}; SameSite=Strict; Path={}; Max-Age={}{}", cookie.name,
                                   cookie.value, cookie.hidden_from_scripts ? "; HttpOnly" : "", scope.path,
                                   cookie.seconds, scope.only_over_https ? "; Secure" : ""));
}

// The header must match the cookie, and the session must know the token too, so a header and a
// cookie that merely agree with each other aren't enough.
bool has_csrf_token(const http::Request& request, const web_sessions::Session& session) {
  const auto sent = request.headers.find("x-csrf-token");
  const auto kept = cookie(request.headers, csrf_cookie);
  return sent && kept && digest::equal_in_constant_time(*sent, *kept) &&
         session.has_csrf_token(*sent);
}

}  // namespace

http::Response not_kept(http::Response response) {
  response.headers.set("cache-control", "private, no-store");
  return response;
}

http::Response refuse(int status, std::string_view text) {
  return not_kept(http::Response::json({{"error", text}}, status));
}

std::optional<std::string_view> cookie(const http::Headers& headers, std::string_view name) {
  const auto header = headers.find("cookie");
  if (!header || !http::is_plain_text(*header)) return std::nullopt;
  for (const std::string_view piece : text::split(*header, ';')) {
    const std::string_view pair = text::trim(piece);
    // The '=' must follow at once, so a search for orvane_auth passes over orvane_auth2=x. The
    // first match wins, and an empty value is found as an empty text, not as nothing.
    if (pair.starts_with(name) && pair.substr(name.size()).starts_with('='))
      return pair.substr(name.size() + 1);
  }
  return std::nullopt;
}

void give_session(http::Response& response, const web_sessions::Tokens& tokens, Micros expires_at,
                  const CookieScope& scope) {
  // Held at 0 before the division, so a session already over gives Max-Age=0, which makes the
  // browser drop the cookie. Parts of a second are cut off: 90.7 seconds left become 90.
  const std::int64_t seconds = std::max<Micros>(expires_at - now_micros(), 0) / micros_per_second;
  set(response, {session_cookie, tokens.session, seconds}, scope);
  set(response, {csrf_cookie, tokens.csrf, seconds, false}, scope);
  take_old_cookie(response, scope.only_over_https);
  set(response, {known_cookie, tokens.session, web_sessions::remembered_for / micros_per_second},
      scope);
}

// The scope must have the path that give_session was given, or the browser keeps its cookies.
// known_cookie stays.
void take_session(http::Response& response, const CookieScope& scope) {
  set(response, {session_cookie, "", 0}, scope);
  set(response, {csrf_cookie, "", 0, false}, scope);
  take_old_cookie(response, scope.only_over_https);
}

// The path stays "/" whatever the session's scope says, as browsers drop a cookie only under the
// path it was set for.
void take_old_cookie(http::Response& response, bool only_over_https) {
  set(response, {old_cookie, "", 0}, {.only_over_https = only_over_https});
}

std::optional<std::string> old_credential(const http::Headers& headers) {
  constexpr std::string_view scheme = "basic ";
  const std::string_view header = headers.find_text("authorization").value_or("");
  if (text::equal_ignoring_ascii_case(header.substr(0, scheme.size()), scheme)) {
    const auto pair = digest::from_base64(text::trim(header.substr(scheme.size())));
    // Only the first colon separates, so "ann:a:b" gives "a:b"; the user name is ignored. What
    // can't be decoded or has no colon falls through to the old cookie.
    if (const std::size_t colon = pair ? pair->find(':') : std::string::npos;
        colon != std::string::npos)
      return pair->substr(colon + 1);
  }
  const auto kept = cookie(headers, old_cookie);
  return kept ? std::optional<std::string>(*kept) : std::nullopt;
}

std::variant<web_sessions::Session, http::Response> find_session(const http::Request& request,
                                                                 AuthState& auth) {
  const auto token = cookie(request.headers, session_cookie);
  if (!token) return refuse(401, "auth required");
  const auto session = auth.store().read(
      [&](db::Connection& db) { return web_sessions::find(db, *token, now_micros()); });
  if (!session || session->user.disabled_at) return refuse(401, "auth required");
  if (!changes_nothing(request.method) && !has_csrf_token(request, *session))
    return refuse(403, "csrf required");
  // Noted last, so that refused requests don't count as use.
  auth.note_use(*session);
  return *session;
}

Caller caller_of(const web_sessions::Session& session) {
  const users::User& user = session.user;
  return {.actor = {.user = user.username, .name = user.name, .email = user.email},
          .level = user.role == users::Role::root ? AuthLevel::root : AuthLevel::user,
          .user_id = user.id};
}

std::variant<std::optional<Caller>, http::Response> find_caller(const http::Request& request,
                                                                AuthState& auth) try {
  if (auth.people_sign_in()) {
    auto found = find_session(request, auth);
    if (auto* refusal = std::get_if<http::Response>(&found)) return std::move(*refusal);
    const auto& session = std::get<web_sessions::Session>(found);
    // for_signed_in lets these people through, as they need a route on which to choose a password.
    if (session.user.must_change_password) return refuse(403, "password change required");
    return caller_of(session);
  }
  // Browsers add it by themselves, also to what somebody else's page sends. So it may only read.
  if (!auth.is_required() || request.method != "GET") return std::nullopt;
  const auto credential = old_credential(request.headers);
  if (auto caller = credential ? auth.holder_of(*credential) : std::nullopt) return caller;
  return unauthorized(true);
} catch (const std::exception& error) {
  return unavailable(error);
}

http::Response unavailable(const std::exception& error) {
  log_people.error("human authentication request failed", {{"error", describe(error)}});
  return refuse(500, "authentication unavailable");
}

http::Layer for_signed_in(AuthState& auth) {
  return [&auth](http::Request& request, const http::Handler& next) {
    if (bearer_token(request.headers)) return refuse(401, "auth required");
    try {
      auto found = find_session(request, auth);
      if (auto* refusal = std::get_if<http::Response>(&found)) return std::move(*refusal);
      // Before the next line, which moves the session out of found.
      request.attach(caller_of(std::get<web_sessions::Session>(found)));
      request.attach(std::get<web_sessions::Session>(std::move(found)));
    } catch (const std::exception& error) {
      return unavailable(error);
    }
    // Outside the try, so that an exception from the route itself isn't reported as failed
    // authentication.
    return not_kept(next(request));
  };
}

http::Response with_own_password(http::Request& request, const http::Handler& next) {
  // Finds what for_signed_in attached. Without a session the route stays shut.
  const auto* session = request.find<web_sessions::Session>();
  return session && !session->user.must_change_password ? next(request)
                                                        : refuse(403, "password change required");
}

}  // namespace orvane::browser
