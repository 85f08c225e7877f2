// Browsers in which somebody has signed in. They send the session's token as a cookie with every
// request, also with those that a page of somebody else makes. So whoever wants to change something
// must send a second token along, which only pages of this server can read.
#pragma once

#include <optional>
#include <string_view>
#include <variant>

#include "auth/auth_state.h"
#include "store/people/web_sessions.h"

namespace orvane::browser {

// The same answer for its receiver alone: nothing between here and there may keep it.
http::Response not_kept(http::Response response);
// {"error": text}
http::Response refuse(int status, std::string_view text);
// Logs what went wrong and tells nobody.
http::Response unavailable(const std::exception& error);

// Of the request's first Cookie header.
std::optional<std::string_view> cookie(const http::Headers& headers, std::string_view name);

// To which requests browsers add our cookies.
struct CookieScope {
  std::string path = "/";  // of this server alone, where it shares its host with others
  bool only_over_https = false;
};
// Cookies for a new session, and for none.
void give_session(http::Response& response, const web_sessions::Tokens& tokens, Micros expires_at,
                  const CookieScope& scope);
void take_session(http::Response& response, const CookieScope& scope);
// Takes away the only cookie of earlier versions, which held the server's own token.
void take_old_cookie(http::Response& response, bool only_over_https);

inline constexpr std::string_view session_cookie = "orvane_session";
// The same token again, for longer: by it a browser is known to its user when the session is over.
inline constexpr std::string_view known_cookie = "orvane_known";

// What browsers send after they have asked for a password without a page of ours, or what that old
// cookie holds.
std::optional<std::string> old_credential(const http::Headers& headers);

// The session that a request belongs to, or the answer in its place.
std::variant<web_sessions::Session, http::Response> find_session(const http::Request& request,
                                                                 AuthState& auth);
Caller caller_of(const web_sessions::Session& session);
// Who sent a request without a token for programs, or the answer in its place: who signed in, and
// until anybody does whoever gives the browser the server's own token. Nobody at all may call a
// server that asks for nothing.
std::variant<std::optional<Caller>, http::Response> find_caller(const http::Request& request,
                                                                AuthState& auth);

// For routes that only signed-in people use: the session is attached to the request. Tokens don't
// count there.
http::Layer for_signed_in(AuthState& auth);
// Behind it: who still has a password that somebody else gave them can only change it.
http::Response with_own_password(http::Request& request, const http::Handler& next);

}  // namespace orvane::browser
