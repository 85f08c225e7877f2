// People signed in with a browser. It holds two tokens, the database only their hashes. A session
// ends seven days after the sign-in, however much it is used.
#pragma once

#include <optional>

#include "base/digest.h"
#include "store/people/users.h"

namespace orvane::web_sessions {

struct Tokens {
  std::string session;  // proves who it is
  std::string csrf;     // a page must send it along with whatever changes something

  static Tokens generate();
};

struct Session {
  Uuid id;
  digest::Sha256 csrf_hash;
  Micros expires_at = 0;
  Micros last_used_at = 0;
  users::User user;

  bool has_csrf_token(std::string_view token) const;
};

// Nothing for a session that was revoked or has expired. Its user may be disabled by now.
std::optional<Session> find(db::Connection& db, std::string_view session_token, Micros now);
// Whose session that is or was, as long as it is remembered: such a browser is no stranger to its
// user.
std::optional<Uuid> user_of(db::Connection& db, std::string_view session_token);

// Returns when it expires. Also forgets sessions that ended long ago.
Micros create(db::Connection& db, const Uuid& user, const Tokens& tokens, Micros now);
void touch(db::Connection& db, const Uuid& session, Micros now);
// Gives the session new tokens. False when it was revoked or has expired.
bool renew(db::Connection& db, const Uuid& session, const Uuid& user, const Tokens& tokens,
           Micros now);

void revoke(db::Connection& db, std::string_view session_token, Micros now);
void revoke_all(db::Connection& db, const Uuid& user, Micros now,
                const std::optional<Uuid>& but = {});

// How long a browser is remembered after its session has expired.
inline constexpr Micros remembered_for = 90 * micros_per_day;

}  // namespace orvane::web_sessions
