/*
 * Checks token forms without a database, and credentials against a migrated SQLite database in
 * memory that each of the other tests opens for itself, so no rows pass between them. One test
 * writes rows by hand to set expiry and revocation exactly. Another goes through issue, revoke and
 * rotate and asks find_holder along the way which token still works.
 */
#include "store/people/api_credentials.h"

#include <gmock/gmock.h>

#include "store/migrations.h"

namespace orvane {
namespace {

TEST(ApiCredentialsTest, TokensHaveTheirLastingForms) {
  const std::string token = api_credentials::new_token();
  // 32 bytes are 256 bits, and at 6 bits a character they take 43 characters without padding.
  EXPECT_THAT(token, testing::MatchesRegex("orv_[A-Za-z0-9_-]{43}"));
  EXPECT_NE(token, api_credentials::new_token());
  EXPECT_EQ(api_credentials::preview_of("orv_abcdE-_9"), "…E-_9");
  // Token and pepper are joined by a colon. With any other joining, hashes already stored would
  // find no match.
  EXPECT_EQ(digest::hex(api_credentials::hash_of("abc", "def")), digest::sha256_hex("abc:def"));
  // The first three bytes split into the 6-bit values 62, 62, 63 and 63, which base64url writes as
  // "-" and "_". The last byte gives "AQ", with no padding after it.
  const std::uint8_t bytes[] = {0xFB, 0xEF, 0xFF, 0x01};
  EXPECT_EQ(digest::base64url(bytes), "--__AQ");
}

TEST(ApiCredentialsTest, OnlyAValidCredentialHasAHolder) {
  db::Connection db(":memory:", db::Connection::Mode::create);
  migrations::run(db);
  constexpr Micros now = 1000;
  const Uuid user = Uuid::generate();
  db.run("INSERT INTO users (id, username, email, created_at) VALUES (?1, 'ann', 'a@b.c', 1)",
         user);
  const auto add = [&](std::string_view token, std::optional<Micros> expires,
                       std::optional<Micros> revoked) {
    db.run(
        "INSERT INTO api_credentials "
        "(id, user_id, label, token_hash, created_at, expires_at, revoked_at) "
        "VALUES (?1, ?2, 'test', ?3, 1, ?4, ?5)",
        Uuid::generate(), user, api_credentials::hash_of(token, "pepper"), expires, revoked);
  };
  add("lasting", std::nullopt, std::nullopt);
  add("valid", now + 1, std::nullopt);
  // The moment of expiry itself is too late: with now at 1000, expires_at 1000 is over and 1001
  // still holds.
  add("expired", now, std::nullopt);
  add("revoked", std::nullopt, 1);
  const auto holder_of = [&](std::string_view token, std::string_view pepper = "pepper") {
    const auto holder =
        api_credentials::find_holder(db, api_credentials::hash_of(token, pepper), now);
    return holder ? holder->username : "nobody";
  };
  EXPECT_EQ(holder_of("lasting"), "ann");
  EXPECT_EQ(holder_of("valid"), "ann");
  for (const char* token : {"expired", "revoked", "unknown"})
    EXPECT_EQ(holder_of(token), "nobody") << token;
  EXPECT_EQ(holder_of("valid", "other pepper"), "nobody");

  db.run("UPDATE users SET disabled_at = 1");
  EXPECT_EQ(holder_of("valid"), "nobody");
}

TEST(ApiCredentialsTest, ACredentialChangesItsTokenAndEnds) {
  db::Connection db(":memory:", db::Connection::Mode::create);
  migrations::run(db);
  const Uuid user = Uuid::generate();
  db.run("INSERT INTO users (id, username, created_at) VALUES (?1, 'ann', 1)", user);
  const auto is_valid = [&](const api_credentials::Issued& issued) {
    return api_credentials::find_holder(db, api_credentials::hash_of(issued.token, "pepper"), 10).has_value();
  };
  const auto first = *api_credentials::issue(db, user, "laptop", "pepper", 1, 1);
  EXPECT_TRUE(is_valid(first));
  EXPECT_FALSE(api_credentials::issue(db, user, "desk", "pepper", 2, 1)) << "one is the most";
  const Uuid id = first.credential.id;
  api_credentials::revoke(db, id, 3);
  api_credentials::revoke(db, id, 4);
  EXPECT_EQ(api_credentials::find(db, id)->revoked_at, 3);
  EXPECT_FALSE(is_valid(first));
  // The revoked credential does not count towards the limit of one, so there is room again.
  const auto second = *api_credentials::issue(db, user, "desk", "pepper", 5, 1);

  // Rotation brings the revoked credential back under its old id, while its first token stays
  // dead.
  const auto rotated = *api_credentials::rotate(db, id, "pepper");
  EXPECT_TRUE(is_valid(rotated) && !is_valid(first));
  EXPECT_EQ(rotated.credential.preview, api_credentials::preview_of(rotated.token));
  EXPECT_FALSE(api_credentials::rotate(db, Uuid::generate(), "pepper"));
  const auto all = api_credentials::of_user(db, user);
  EXPECT_EQ(all.size(), 2u);
  // Made at 5, the second comes before the one made at 1, which rotation has not moved up.
  EXPECT_EQ(all.front().id, second.credential.id);
}

}  // namespace
}  // namespace orvane
