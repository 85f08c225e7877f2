/*
 * Issues, lists, looks up and revokes the tokens with which users reach the API. The table holds a
 * hash of each token and a short preview, so the token itself leaves only in the result of issue
 * or rotate. A caller hashes an incoming token with hash_of and the same pepper, then asks
 * find_holder whose it is. Whether a credential is valid is decided by one shared SQL condition,
 * which takes the current time as its second parameter.
 */
#include "store/people/api_credentials.h"

#include <array>
#include <fmt/format.h>

#include "core/account.h"

namespace orvane::api_credentials {
namespace {

// A condition: nobody has revoked the credential, and it has not expired at the time of the parameter.
constexpr std::string_view valid_at_2 =
    "credential.revoked_at IS NULL AND (credential.expires_at IS NULL OR credential.expires_at > ?2)";

// The condition becomes part of the SQL text, so it must be fixed text with its values passed as
// parameters. The table has no alias here, so valid_at_2, which refers to credential, can't be
// used. Credentials of the same time are ordered by id, which keeps the order stable.
template <class... Values>
std::vector<Credential> list(db::Connection& db, std::string_view condition, const Values&... values) {
  const std::string sql = fmt::format(
      "SELECT id, user_id, label, preview, created_at, last_used_at, expires_at, revoked_at"
      " FROM api_credentials WHERE {} ORDER BY created_at DESC, id DESC",
      condition);
  std::vector<Credential> credentials;
  for (const db::Row& row : db.query(sql, values...)) {
    credentials.push_back({.id = row.get<Uuid>(0),
                           .user = row.get<Uuid>(1),
                           .label = row.get<std::string>(2),
                           .preview = row.get<std::optional<std::string>>(3),
                           .created_at = row.get<Micros>(4),
                           .last_used_at = row.get<std::optional<Micros>>(5),
                           .expires_at = row.get<std::optional<Micros>>(6),
                           .revoked_at = row.get<std::optional<Micros>>(7)});
  }
  return credentials;
}

}  // namespace

const record::Table& Credential::table() {
  using C = Credential;
  static const auto table = record::Table::of<C>("CredentialRow", {
      record::required<&C::id>("id"),
      record::required<&C::user>("user_id"),
      record::required<&C::label>("label"),
      record::optional<&C::preview>("preview").left_out(),
      record::required<&C::created_at>("created_at"),
      record::optional<&C::last_used_at>("last_used_at").left_out(),
      record::optional<&C::expires_at>("expires_at").left_out(),
      record::optional<&C::revoked_at>("revoked_at").left_out(),
  });
  return table;
}

// Carries the token in plain text beside its credential.
const record::Table& Issued::table() {
  static const auto table = record::Table::of<Issued>("CredentialWithToken", {
      record::required<&Issued::credential>("credential"),
      record::required<&Issued::token>("token").holds_secrets(),
  });
  return table;
}

// Includes revoked and expired credentials, as do of_user and find; callers tell them apart by the
// times.
std::vector<Credential> all(db::Connection& db) { return list(db, "true"); }

std::vector<Credential> of_user(db::Connection& db, const Uuid& user) {
  return list(db, "user_id = ?1", user);
}

std::optional<Credential> find(db::Connection& db, const Uuid& credential) {
  auto found = list(db, "id = ?1", credential);
  return found.empty() ? std::nullopt : std::optional(std::move(found.front()));
}

std::optional<Issued> issue(db::Connection& db, const Uuid& user, std::string_view label,
                            std::string_view pepper, Micros now,
                            std::optional<std::int64_t> most_active) {
  // Only valid credentials count towards the limit, so revoking one makes room. With a limit of 5,
  // four valid ones allow a fifth, and five give nothing. Without a limit the count is skipped.
  if (most_active) {
    static const std::string count = fmt::format(
        "SELECT COUNT(*) FROM api_credentials AS credential WHERE user_id = ?1 AND {}", valid_at_2);
    if (db.value<std::int64_t>(count, user, now) >= *most_active) return std::nullopt;
  }
  const Uuid id = Uuid::generate();
  std::string token = new_token();
  db.run(
      "INSERT INTO api_credentials (id, user_id, label, token_hash, preview, created_at)"
      " VALUES (?1, ?2, ?3, ?4, ?5, ?6)",
      id, user, label, hash_of(token, pepper), preview_of(token), now);
  // The row was inserted just above, so find has a result to dereference.
  return Issued{*find(db, id), std::move(token)};
}

std::optional<Issued> rotate(db::Connection& db, const Uuid& credential, std::string_view pepper) {
  std::string token = new_token();
  // SQL evaluates the right-hand sides against the old row, so former_hash receives the hash being
  // replaced, although token_hash is set in the same statement. Only one former hash is kept: a
  // second rotation overwrites the first.
  const int changed = db.run(
      "UPDATE api_credentials SET former_hash = token_hash, token_hash = ?2, preview = ?3, revoked_at = NULL WHERE id = ?1",
      credential, hash_of(token, pepper), preview_of(token));
  // No row changed means that there is no credential with this id, and the new token is thrown
  // away.
  if (changed == 0) return std::nullopt;
  return Issued{*find(db, credential), std::move(token)};
}

void revoke(db::Connection& db, const Uuid& credential, Micros now) {
  // Revoking again keeps the time of the first revocation.
  db.run("UPDATE api_credentials SET revoked_at = COALESCE(revoked_at, ?2) WHERE id = ?1", credential, now);
}

std::string new_token() {
  std::array<std::uint8_t, 32> secret;
  digest::fill_random(secret);
  return fmt::format("{}{}", account::api_key_prefix, digest::base64url(secret));
}

std::string preview_of(std::string_view token) {
  // Shows the last four characters: "abcdefgh" gives "…efgh". The minimum keeps the subtraction
  // from wrapping around for shorter tokens, so "ab" gives "…ab".
  return fmt::format("…{}", token.substr(token.size() - std::min<std::size_t>(token.size(), 4)));
}

// Issuing and looking up must agree on this format and on the pepper. With another pepper, no
// stored hash matches its token any more.
digest::Sha256 hash_of(std::string_view token, std::string_view pepper) {
  return digest::sha256(fmt::format("{}:{}", token, pepper));
}

// Nothing comes back alike for an unknown token, a revoked or expired credential and a disabled
// user, so the caller can't tell these apart.
std::optional<Holder> find_holder(db::Connection& db, const digest::Sha256& token_hash,
                                  Micros now) {
  static const std::string sql = fmt::format(
      "SELECT credential.id, user.id, user.username, user.name, user.email "
      "FROM api_credentials AS credential JOIN users AS user ON user.id = credential.user_id "
      "WHERE credential.token_hash = ?1 AND {} AND user.disabled_at IS NULL",
      valid_at_2);
  db::Rows rows = db.query(sql, token_hash, now);
  if (!rows.next()) return std::nullopt;
  const db::Row& row = rows.row();
  return Holder{.credential = row.get<Uuid>(0),
                .user = row.get<Uuid>(1),
                .username = row.get<std::string>(2),
                .name = row.get<std::optional<std::string>>(3),
                .email = row.get<std::optional<std::string>>(4)};
}

void touch(db::Connection& db, const Uuid& credential, Micros now) {
  db.run("UPDATE api_credentials SET last_used_at = ?2 WHERE id = ?1", credential, now);
}

// Finds the user by the current hash or the one before the last rotation, without regard to
// revocation, expiry or a disabled account. A result says whose token it was, not that it is still
// accepted.
std::optional<Uuid> former_holder(db::Connection& db, const digest::Sha256& token_hash) {
  return db.one<Uuid>("SELECT user_id FROM api_credentials WHERE token_hash = ?1 OR former_hash = ?1", token_hash);
}

bool any_valid(db::Connection& db, Micros now) {
  static const std::string sql =
      fmt::format("SELECT EXISTS (SELECT 1 FROM api_credentials AS credential WHERE {})", valid_at_2);
  // The condition uses only ?2, but values are bound by position, so a null fills the first place.
  return db.value<bool>(sql, nullptr, now);
}

int revoke_all(db::Connection& db, Micros now) {
  static const std::string sql =
      fmt::format("UPDATE api_credentials AS credential SET revoked_at = ?1 WHERE {}", valid_at_2);
  // The time is passed twice, once as the revocation time and once for the condition. Credentials
  // already revoked or expired are left alone and aren't in the returned count.
  return db.run(sql, now, now);
}

// True for revoked and expired credentials as well, but not for a hash that was rotated away.
bool exists(db::Connection& db, const digest::Sha256& token_hash) {
  return db.value<bool>("SELECT EXISTS (SELECT 1 FROM api_credentials WHERE token_hash = ?1)",
                        token_hash);
}

// Nothing until set_pepper_verifier has stored one.
std::optional<std::string> pepper_verifier(db::Connection& db) {
  return db.one<std::string>(
      "SELECT verifier FROM api_credential_pepper_state WHERE singleton = 1");
}

void set_pepper_verifier(db::Connection& db, std::string_view verifier, Micros now) {
  // The fixed key 1 keeps this to a single row: the first call inserts it and later ones overwrite
  // the verifier and its time.
  db.run(
      "INSERT INTO api_credential_pepper_state (singleton, verifier, updated_at) VALUES (1, ?1, ?2) "
      "ON CONFLICT (singleton) DO UPDATE"
      " SET verifier = excluded.verifier, updated_at = excluded.updated_at",
      verifier, now);
}

}  // namespace orvane::api_credentials
