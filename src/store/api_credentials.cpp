#include "store/api_credentials.h"

#include <array>
#include <fmt/format.h>

#include "core/account.h"

namespace orvane::api_credentials {

std::string new_token() {
  std::array<std::uint8_t, 32> secret;
  digest::fill_random(secret);
  return fmt::format("{}{}", account::api_key_prefix, digest::base64url(secret));
}

std::string preview_of(std::string_view token) {
  return fmt::format("…{}", token.substr(token.size() - std::min<std::size_t>(token.size(), 4)));
}

digest::Sha256 hash_of(std::string_view token, std::string_view pepper) {
  return digest::sha256(fmt::format("{}:{}", token, pepper));
}

std::optional<Holder> find_holder(db::Connection& db, const digest::Sha256& token_hash,
                                  Micros now) {
  db::Rows rows = db.query(
      "SELECT credential.id, user.id, user.username, user.name, user.email "
      "FROM api_credentials AS credential JOIN users AS user ON user.id = credential.user_id "
      "WHERE credential.token_hash = ?1 AND credential.revoked_at IS NULL "
      "AND (credential.expires_at IS NULL OR credential.expires_at > ?2) "
      "AND user.disabled_at IS NULL",
      token_hash, now);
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

bool any_exist(db::Connection& db) {
  return db.value<bool>("SELECT EXISTS (SELECT 1 FROM api_credentials)");
}

bool exists(db::Connection& db, const digest::Sha256& token_hash) {
  return db.value<bool>("SELECT EXISTS (SELECT 1 FROM api_credentials WHERE token_hash = ?1)",
                        token_hash);
}

std::optional<std::string> pepper_verifier(db::Connection& db) {
  return db.one<std::string>(
      "SELECT verifier FROM api_credential_pepper_state WHERE singleton = 1");
}

void set_pepper_verifier(db::Connection& db, std::string_view verifier, Micros now) {
  db.run(
      "INSERT INTO api_credential_pepper_state (singleton, verifier, updated_at) VALUES (1, ?1, ?2) "
      "ON CONFLICT (singleton) "
      "DO UPDATE SET verifier = excluded.verifier, updated_at = excluded.updated_at",
      verifier, now);
}

}  // namespace orvane::api_credentials
