/*
 * Checks that cutting keeps both ends of a text, that secrets are replaced before anything is cut,
 * and that paths, event metadata and session ids outside the rules are turned away. The tests
 * share one made-up token, and those that clean something build their own Sanitizer. Several
 * expected texts spell out notes and placeholders, so a change of wording fails here.
 */
#include "core/clean_text.h"

#include <gtest/gtest.h>

namespace orvane {
namespace {

// Secrets are made here, so that nobody takes a text in this file for a real one.
const std::string token = "ghp_" + std::string(20, 'x');

TEST(CleanTextTest, OfALongTextBothEndsStay) {
  const std::string text = std::string(50, 'a') + std::string(50, 'b');
  EXPECT_EQ(without_middle(text, 100), text);
  // Eight bytes stay at each end, and 100 - 16 = 84 are told as missing.
  EXPECT_EQ(without_middle(text, 64), "aaaaaaaa\n...[truncated 84 bytes]...\nbbbbbbbb");
  // Below 64 bytes there is no line in the middle: 60 bytes and the three of "…" make 63.
  EXPECT_EQ(without_middle(text, 63), text.substr(0, 60) + "…");
  // An "é" takes two bytes and is not split, so the beginning stays shorter than the nine bytes of
  // the end.
  EXPECT_EQ(without_middle("ééééééééééé" + text, 66),
            "éééé\n...[truncated 105 bytes]...\nbbbbbbbbb");

  EXPECT_EQ(without_middle("ab", 0, "cd", 64), "abcd");
  // What was missing before counts too: 92 bytes cut here and 7 from earlier are 99.
  EXPECT_EQ(without_middle(text, 7, "cd", 64), "aaaaaaaa\n...[truncated 99 bytes]...\ncd");
}

TEST(CleanTextTest, SecretsAreGoneBeforeATextIsCut) {
  const Sanitizer sanitizer;
  const std::string words(69, 'a');
  // 69 + 2 characters, 8 of the placeholder and the "…" make 80. The placeholder may be cut, since
  // the token is already gone.
  EXPECT_EQ(clean_title(sanitizer, words + "é " + token), words + "é [REDACTE…");
  // The token begins at byte 8161, close to half of the limit. Cut first, the text could keep a
  // piece of it too short to be recognised.
  const std::string body =
      clean_body(sanitizer, std::string(8160, 'a') + " " + token + " " + std::string(9000, 'b'));
  EXPECT_EQ(body.find("xxx"), body.npos);
  EXPECT_LE(body.size(), 16384U);
}

TEST(CleanTextTest, FilesAreNamedFromTheCheckoutsRoot) {
  const Sanitizer sanitizer;
  for (const char* path : {"src/main.cpp", "a/./..b", "1:x"})
    EXPECT_TRUE(is_clean_file_path(sanitizer, path)) << path;
  for (const char* path : {"", "/etc/x", "\\x", "C:x", "a\\..\\b", "../a", ".ssh/id_rsa"})
    EXPECT_FALSE(is_clean_file_path(sanitizer, path)) << path;
  EXPECT_FALSE(is_path_in_checkout(std::string(513, 'a')));
}

TEST(CleanTextTest, OfAnEventOnlyWhatIsKnownIsKept) {
  const Sanitizer sanitizer;
  const auto cleaned = [&](const char* metadata) {
    const auto result = clean_event_metadata(sanitizer, json::parse(metadata).get_object());
    return result ? json::write(*result) : "nothing";
  };
  // The order of the result is fixed, whatever the order of the input. An empty status and a
  // negative exit code are kept.
  EXPECT_EQ(
      cleaned(
          R"({"extra":1,"exit_code":-1,"status":"","tool":"Bash","is_error":true,"loss_count":3})"),
      R"({"tool":"Bash","status":"","is_error":true,"exit_code":-1,"loss_count":3})");
  // Each value fails on its own: too large for 32 bits, a text for a boolean, a number for a text,
  // a negative count.
  EXPECT_EQ(cleaned(R"({"exit_code":3000000000,"is_error":"true","tool":1,"loss_count":-1})"),
            "nothing");
  EXPECT_EQ(clean_event_text(sanitizer, "a " + token), "a [REDACTED:github_token]");
  EXPECT_EQ(clean_event_text(sanitizer, " \n"), std::nullopt);
}

TEST(CleanTextTest, AnIdentityIsTakenAsItIsOrNotAtAll) {
  const Sanitizer sanitizer;
  for (const char* id : {" abc ", "session_c6050572-52e6-4abf-9c9a-22b31b1ce318", "ses_0a1b2c3d4effVJ8wz5KjN1xTqR"})
    EXPECT_NO_THROW(check_native_session_id(sanitizer, id)) << id;
  // Blank, too long, with an invisible character, a secret, and one that was already redacted,
  // which many ids could have become.
  for (const std::string& id : {std::string(" "), std::string(513, 'a'), std::string("a\u200Bb"),
                                token, std::string("a[REDACTED:jwt]")})
    EXPECT_THROW(check_native_session_id(sanitizer, id), UnknownSessionIdentity) << id;
}

}  // namespace
}  // namespace orvane
