/*
 * Keeps browser sessions from sign-in to revocation. Tokens are generated here, but only their
 * SHA-256 hashes are written, so each lookup hashes the token it gets and compares that. Revoking
 * marks a row instead of deleting it, which lets user_of still recognise the browser until create
 * clears out old rows.
 */
#include "store/people/web_sessions.h"

#include <algorithm>
#include <array>
#include <fmt/format.h>
#include <stdexcept>

#include "core/account.h"

namespace orvane::web_sessions {
namespace {

constexpr Micros lifetime = 7 * micros_per_day;

template <std::size_t bytes>
std::string random_text() {
  std::array<std::uint8_t, bytes> secret;
  digest::fill_random(secret);
  return digest::base64url(secret);
}

}  // namespace

Tokens Tokens::generate() {
  return {fmt::format("{}{}", account::web_session_prefix, random_text<32>()), random_text<24>()};
}

// The token is hashed first, as the session holds only the hash, and the comparison takes the same
// time wherever the two differ.
bool Session::has_csrf_token(std::string_view token) const {
  return digest::equal_in_constant_time(digest::hex(digest::sha256(token)), digest::hex(csrf_hash));
}

std::optional<Session> find(db::Connection& db, std::string_view session_token, Micros now) {
  // The session's own columns are 0 to 3, so the user's start at 4; a column added before them
  // shifts that number. A session is over at the very microsecond of expires_at.
  static const std::string sql = fmt::format(
      "SELECT s.id, s.csrf_hash, s.expires_at, s.last_used_at, {} FROM web_sessions s"
      " JOIN users u ON u.id = s.user_id"
      " WHERE s.session_hash = ?1 AND s.revoked_at IS NULL AND s.expires_at > ?2",
      users::columns);
  db::Rows rows = db.query(sql, digest::sha256(session_token), now);
  if (!rows.next()) return std::nullopt;
  const db::Row& row = rows.row();
  Session session{.id = row.get<Uuid>(0),
                  .csrf_hash = {},
                  .expires_at = row.get<Micros>(2),
                  .last_used_at = row.get<Micros>(3),
                  .user = users::read(row, 4)};
  const auto csrf_hash = row.get<db::Blob>(1);
  // The copy below goes into an array of fixed size, so a blob of another length must not reach
  // it.
  if (csrf_hash.size() != session.csrf_hash.size())
    throw std::runtime_error("csrf_hash must be 32 bytes");
  std::ranges::copy(csrf_hash, session.csrf_hash.begin());
  return session;
}

std::optional<Uuid> user_of(db::Connection& db, std::string_view session_token) {
  // Takes revoked and expired rows too, so a result doesn't show that anybody is signed in.
  return db.one<Uuid>("SELECT user_id FROM web_sessions WHERE session_hash = ?1",
                      digest::sha256(session_token));
}

Micros create(db::Connection& db, const Uuid& user, const Tokens& tokens, Micros now) {
  // With seven days of life and 90 of memory, a row may go once 97 days have passed since the
  // sign-in, at the next sign-in of anybody.
  db.run("DELETE FROM web_sessions WHERE expires_at < ?1", now - remembered_for);
  const Micros end = now + lifetime;
  db.run(
      "INSERT INTO web_sessions (id, session_hash, user_id, csrf_hash, created_at, last_used_at,"
      " expires_at) VALUES (?1, ?2, ?3, ?4, ?5, ?5, ?6)",
      Uuid::generate(), digest::sha256(tokens.session), user, digest::sha256(tokens.csrf), now,
      end);
  return end;
}

void touch(db::Connection& db, const Uuid& session, Micros now) {
  // The time only moves forward: a late request with an older time changes nothing.
  db.run("UPDATE web_sessions SET last_used_at = ?2 WHERE id = ?1 AND last_used_at < ?2", session,
         now);
}

// The old tokens stop working at once, as their hashes are overwritten. expires_at stays, so
// renewing doesn't prolong the session.
bool renew(db::Connection& db, const Uuid& session, const Uuid& user, const Tokens& tokens,
           Micros now) {
  return db.run(
             "UPDATE web_sessions SET session_hash = ?3, csrf_hash = ?4"
             " WHERE id = ?1 AND user_id = ?2 AND revoked_at IS NULL AND expires_at > ?5",
             session, user, digest::sha256(tokens.session), digest::sha256(tokens.csrf), now) > 0;
}

void revoke(db::Connection& db, std::string_view session_token, Micros now) {
  // A second call keeps the time of the first.
  db.run("UPDATE web_sessions SET revoked_at = ?2 WHERE session_hash = ?1 AND revoked_at IS NULL",
         digest::sha256(session_token), now);
}

void revoke_all(db::Connection& db, const Uuid& user, Micros now, const std::optional<Uuid>& but) {
  // Without an exception `but` is null, and "id IS NOT NULL" takes in every session of the user.
  db.run(
      "UPDATE web_sessions SET revoked_at = ?2 WHERE user_id = ?1 AND revoked_at IS NULL"
      " AND id IS NOT ?3",
      user, now, but);
}

}  // namespace orvane::web_sessions
