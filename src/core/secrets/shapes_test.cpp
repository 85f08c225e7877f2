// How people and tools really show secrets, and how ordinary texts speak of them.
#include <gtest/gtest.h>

#include <ctime>
#include <fmt/format.h>

#include "base/digest.h"
#include "base/files.h"
#include "base/test_data.h"
#include "base/text.h"
#include "core/sanitize.h"
#include "core/secrets/asked_for.h"
#include "core/secrets/patterns.h"

namespace orvane {
namespace {

// Made here, so that nobody takes a text in this file for a real one.
const std::string password = std::string("kD7qfX2m") + "Wz9bT4", token = std::string("q8Zr3LmV0tYc") + "5KxJ2nHb7PdWs9Ga4EfU6";

struct Labelled {
  std::string text;
  std::vector<std::string> secrets;
};

// All of one label in tests/secrets.txt. What stands between ⟦ and ⟧ is secret; the marks are no part of the text.
std::vector<Labelled> labelled(std::string_view label) {
  const std::string file = files::read(test_data("secrets.txt"));
  const std::string head = fmt::format("== {}\n", label);
  std::vector<Labelled> all;
  for (std::size_t at = 0; (at = file.find(head, at)) != file.npos;) {
    at += head.size();
    std::string_view rest = text::trim(std::string_view(file).substr(at, file.find("\n== ", at) - at));
    Labelled& next = all.emplace_back();
    for (std::size_t open = rest.find("⟦"); open != rest.npos; open = rest.find("⟦")) {
      const std::size_t secret = open + std::string_view("⟦").size(), close = rest.find("⟧");
      next.secrets.emplace_back(rest.substr(secret, close - secret));
      next.text.append(rest.substr(0, open)).append(next.secrets.back());
      rest.remove_prefix(close + std::string_view("⟧").size());
    }
    next.text += rest;
  }
  return all;
}

// Behind "$ " stands a command, and what it printed. Hooks report the two by themselves.
std::string cleaned(const std::string& text) {
  const std::size_t end = text.find('\n');
  if (!text.starts_with("$ ") || end == text.npos) return Sanitizer().clean(text);
  const std::string command = text.substr(2, end - 2);
  return "$ " + Sanitizer().clean(command) + "\n" + Sanitizer().clean(secrets::without_answer(command, text.substr(end + 1)));
}

TEST(SecretShapesTest, WhatMustNotBeRememberedIsTakenOut) {
  for (const auto& [text, secrets] : labelled("secret"))
    for (const std::string& secret : secrets) EXPECT_EQ(cleaned(text).find(secret), text.npos) << text << "\n" << cleaned(text);
}

TEST(SecretShapesTest, EachPatternCompiles) {
  for (const auto patterns : {secrets::token_patterns(), secrets::setting_patterns(), secrets::value_patterns()})
    for (const secrets::SecretPattern& pattern : patterns)
      EXPECT_TRUE(pattern.compiled().ok()) << pattern.expression() << "\n" << pattern.compiled().error();
}

TEST(SecretShapesTest, OrdinaryTextsStayWhole) {
  for (const auto& [text, none] : labelled("harmless")) EXPECT_EQ(cleaned(text), text);
}

// What was stored clean comes back to be stored again: from files, from agents, from other servers.
TEST(SecretShapesTest, CleanedTwiceIsAsOnce) {
  std::string all;
  for (const auto& [text, secrets] : labelled("secret")) {
    const std::string once = Sanitizer().clean(text);
    EXPECT_EQ(Sanitizer().clean(once), once) << text;
    all += text + "\n";
  }
  for (const auto& [text, none] : labelled("harmless")) all += text + "\n";
  const std::string once = Sanitizer().clean(all);
  EXPECT_EQ(Sanitizer().clean(once), once);
}

// Whoever sends an event chooses its text.
TEST(SecretShapesTest, TimeGrowsWithLength) {
  const auto seconds_for = [](std::string_view piece, std::size_t bytes) {
    std::string text;
    while (text.size() < bytes) text += piece;
    timespec begin{}, end{};
    ::clock_gettime(CLOCK_THREAD_CPUTIME_ID, &begin);
    Sanitizer().clean(text);
    ::clock_gettime(CLOCK_THREAD_CPUTIME_ID, &end);
    return static_cast<double>(end.tv_sec - begin.tv_sec) + static_cast<double>(end.tv_nsec - begin.tv_nsec) / 1e9;
  };
  constexpr std::size_t length = 16'000, times = 16;
  std::vector<std::string> pieces = {"az auth(\"a\",\"b\") ", "zip a requirepass xy12 ", "PASSWORD_HASHER=argon2", "token: ",
                                     "\\\"", "{\"a\":\"", "-----BEGIN PRIVATE KEY-----", "/.ssh", "eyJ", "a:b@", "://", "password: ab cd ", "token%3Da%253D",
                                     "backup codes: a1b2 ", "login('a@b', ", "cat secret ", ""};
  for (const auto& [text, secrets] : labelled("secret")) pieces.back() += text + " ";
  for (const std::string& piece : pieces) {
    const double once = seconds_for(piece, length);
    EXPECT_LT(seconds_for(piece, length * times), once * times * 4 + 0.05) << piece;
  }
}

TEST(SecretShapesTest, NothingHidesInBase64) {
  const std::string key = "-----BEGIN RSA " + std::string("PRIVATE KEY-----\n") + token + token + "\n";
  for (const std::string& text :
       {"tls.key: " + digest::base64(key), "echo " + digest::base64("DB_PASSWORD=" + password + "\nA=1\n") + " | base64 -d > .env",
        "DATABASE_URL: " + digest::base64("postgres://ana:" + password + "@db/shop"),
        "apiVersion: v1\ndata:\n  user: " + digest::base64("ana") + "\n  password: " + digest::base64(password) + "\n  pin: " + digest::base64("hunter2") +
            "\nkind: Secret\n"}) {
    const std::string cleaned = Sanitizer().clean(text);
    for (const std::string& hidden : {digest::base64("hunter2"), digest::base64(key).substr(0, 40), std::string("RBX1BBU1NXT1JE"), digest::base64("postgres://ana")})
      EXPECT_EQ(cleaned.find(hidden), cleaned.npos) << text << "\n" << cleaned;
  }
}

TEST(SecretShapesTest, AsManyLinesComeOutAsWentIn) {
  std::string all;
  for (const auto& [text, secrets] : labelled("secret")) all += text + "\n";
  for (const char* end : {"", "</details>", "\"", "'", "`"}) {
    const std::string text = all + end + "\n" + all;
    EXPECT_EQ(std::ranges::count(Sanitizer().clean(text), '\n'), std::ranges::count(text, '\n')) << end;
  }
}

TEST(SecretShapesTest, PiecesOfPrivateKeysAreFound) {
  std::string line;
  while (line.size() < 64) line += token;
  line.resize(64);
  const std::string last = line.substr(0, 30) + "==";
  for (const std::string mark : {"", "12-", "k.pem-", "> ", "# ", "+", "  \""}) {
    const std::string end = mark == "  \"" ? "\\n\" +\n" : "\n";
    const std::string cleaned = Sanitizer().clean("x\n" + mark + line + end + mark + line + end + mark + last + end);
    EXPECT_EQ(cleaned.find(line.substr(0, 20)), cleaned.npos) << cleaned;
  }
  EXPECT_EQ(Sanitizer().clean("Private-Lines: 1\n" + line.substr(0, 44) + "\nPrivate-MAC: ab\n"),
            "Private-Lines: 1[REDACTED:private_key]\nPrivate-MAC: ab\n");
  const std::string certificate = "-----BEGIN CERTIFICATE-----\n" + line + "\n" + line + "\n" + last + "\n-----END CERTIFICATE-----\n";
  EXPECT_EQ(Sanitizer().clean(certificate), certificate);
}

}  // namespace
}  // namespace orvane
