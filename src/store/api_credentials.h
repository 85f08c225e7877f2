// API credentials: tokens by which programs act for a user. A token is shown once, when it is made;
// the database keeps only its hash.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/digest.h"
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

bool any_exist(db::Connection& db);
// Counts those that are no longer valid too.
bool exists(db::Connection& db, const digest::Sha256& token_hash);

// A slow hash of the pepper that the stored hashes were made with.
std::optional<std::string> pepper_verifier(db::Connection& db);
void set_pepper_verifier(db::Connection& db, std::string_view verifier, Micros now);

}  // namespace orvane::api_credentials
