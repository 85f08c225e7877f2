// API credentials: tokens by which programs act for a user. A token is shown once, when it is made;
// the database keeps only its hash.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include <vector>

#include "base/digest.h"
#include "base/record.h"
#include "base/sqlite.h"
#include "base/time.h"
#include "base/uuid.h"

namespace orvane::api_credentials {

// --- Tokens: these forms are stored and last -----------------------------------------------------

// "orv_" and 32 random bytes in base64url.
std::string new_token();
// What lists show of a token: "…" and its last four characters.
std::string preview_of(std::string_view token);
// The pepper is a secret of the server's configuration, so that a copy of the database alone is no
// help in trying out tokens. A fast hash is enough: tokens are too long to be guessed.
digest::Sha256 hash_of(std::string_view token, std::string_view pepper);

// --- Rows ----------------------------------------------------------------------------------------

// As lists show it.
struct Credential {
  Uuid id;
  Uuid user;
  std::string label;
  std::optional<std::string> preview;
  Micros created_at = 0;
  std::optional<Micros> last_used_at, expires_at, revoked_at;

  static const record::Table& table();
};

// The newest first, also those that are no longer valid.
std::vector<Credential> all(db::Connection& db);
std::vector<Credential> of_user(db::Connection& db, const Uuid& user);
std::optional<Credential> find(db::Connection& db, const Uuid& credential);

// With the token, which nobody can be shown again.
struct Issued {
  Credential credential;
  std::string token;

  static const record::Table& table();
};

// Nothing when the user has `most_active` valid ones already.
std::optional<Issued> issue(db::Connection& db, const Uuid& user, std::string_view label,
                            std::string_view pepper, Micros now,
                            std::optional<std::int64_t> most_active = {});
// Another token in place of the old one, also for a credential that was revoked. Nothing when there is none.
std::optional<Issued> rotate(db::Connection& db, const Uuid& credential, std::string_view pepper);
// Keeps the time of the first revocation.
void revoke(db::Connection& db, const Uuid& credential, Micros now);

struct Holder {
  Uuid credential;
  Uuid user;
  std::string username;
  std::optional<std::string> name;
  std::optional<std::string> email;
};

// Nothing for a credential that was revoked or has expired, or whose user is disabled.
std::optional<Holder> find_holder(db::Connection& db, const digest::Sha256& token_hash, Micros now);
void touch(db::Connection& db, const Uuid& credential, Micros now);
// Whose key this is, or was before it was revoked or rotated last.
std::optional<Uuid> former_holder(db::Connection& db, const digest::Sha256& token_hash);

bool any_valid(db::Connection& db, Micros now);
// For whoever has lost the pepper: returns how many were valid.
int revoke_all(db::Connection& db, Micros now);
// Counts those that are no longer valid too.
bool exists(db::Connection& db, const digest::Sha256& token_hash);

// A slow hash of the pepper that the stored hashes were made with.
std::optional<std::string> pepper_verifier(db::Connection& db);
void set_pepper_verifier(db::Connection& db, std::string_view verifier, Micros now);

}  // namespace orvane::api_credentials
