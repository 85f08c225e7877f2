/*
 * Runs tables of texts through the account checks and compares each answer with the expected one.
 * A fault is compared by its exact words and acceptance as "fine", so that one comparison serves
 * both. The tables include both sides of the limits, such as 64 and 65 characters or 1024 and 1025
 * bytes.
 */
#include "core/account.h"

#include <gtest/gtest.h>

namespace orvane::account {
namespace {

// "é" takes two bytes in UTF-8, so 64 of them are 128 bytes and pass only where characters are
// counted.
std::string letters(int count) {
  std::string text;
  for (int i = 0; i < count; ++i) text += "é";
  return text;
}

TEST(AccountTest, NamesAndAddressesAreCheckedCharacterByCharacter) {
  const std::pair<std::string, const char*> names[] = {
      {"ann", nullptr},
      {"Ann.B-C_d@example.org", nullptr},
      {letters(64), nullptr},
      {letters(65), "65 characters, exceeds max 64"},
      {"", "empty after trim"},
      {"..", "no URL can hold it"},
      {"a/b", "separator character '/'"},
      {"a'b", "separator character '\\''"},
      {"a b", "whitespace character ' '"},
      {"a\tb", "control character U+0009"},
  };
  for (const auto& [name, fault] : names)
    EXPECT_EQ(username_fault(name).value_or("fine"), fault ? fault : "fine");

  const std::pair<const char*, const char*> addresses[] = {
      {"a@b", "fine"},
      {"a@b@c", "multiple `@` characters"},
      {"@b", "empty local part"},
      {"a@", "empty domain part"},
      {"a", "empty domain part"},
      {"a b@c", "whitespace character ' '"},
  };
  for (const auto& [address, fault] : addresses)
    EXPECT_EQ(email_fault(address).value_or("fine"), fault);
}

TEST(AccountTest, PasswordsAreLongAndNoOtherSecret) {
  const std::string secrets[] = {"the-server-token"};
  // Each refused text breaks one rule alone: "ovs_12345678" has the 12 bytes it needs and fails
  // for its prefix.
  const std::pair<std::string, bool> passwords[] = {
      {"éééééé", true},
      {"12345678901", false},
      {std::string(1024, 'x'), true},
      {std::string(1025, 'x'), false},
      {"ovs_12345678", false},
      {"the-server-token", false},
      {"ann-of-the-hill", false},
  };
  for (const auto& [password, is_accepted] : passwords)
    EXPECT_EQ(is_password(password, "ann-of-the-hill", secrets), is_accepted) << password;
}

}  // namespace
}  // namespace orvane::account
