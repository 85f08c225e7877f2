#include "wiki/own_words.h"

#include <gtest/gtest.h>

#include <functional>
#include <random>

#include "base/text.h"

namespace orvane::wiki {
namespace {

const Sanitizer sanitizer;

// What stands in a person's file after an agent has read it and written `edit` of that.
ParsedPage after(const ParsedPage& source, const std::function<void(ParsedPage&)>& edit) {
  const auto clean = [](ParsedPage& page) {
    sanitizer.clean_texts(page.frontmatter);
    page.body = sanitizer.clean(page.body);
  };
  ParsedPage sent = source;
  clean(sent);
  edit(sent);
  ParsedPage page = sent;
  clean(page);
  restore_own_words(page, sent, source, sanitizer);
  return page;
}

TEST(OwnWordsTest, WhatAWriterNeverSawStays) {
  const std::string token = "ghp_0123456789abcdefghijklmnopqrstuvwxyz";
  const std::string key =
      "-----BEGIN PRIVATE KEY-----\nMIIEvQIBADANBgkqhkiG9w0BAQEFAASCBK\n"
      "-----END PRIVATE KEY-----";
  const ParsedPage source{
      {{"token", token}, {"old", token}, {"a", 1}},
      "# A\nuse " + token + " and " + token + "\n\n" + key + "\n## B\nold " + token};
  const ParsedPage page = after(source, [&](ParsedPage& sent) {
    ASSERT_EQ(sent.body.find(token), sent.body.npos);
    sent.body.replace(sent.body.find("old"), 3, "new");
    sent.frontmatter.get_object()["a"] = 2;
    sent.frontmatter.get_object()["old"] = "ghp_zyxwvutsrqponmlkjihgfedcba9876543210";
  });
  EXPECT_EQ(page.frontmatter, json::Value({{"token", token}, {"old", "[REDACTED:github_token]"}, {"a", 2}}));
  EXPECT_EQ(page.body, "# A\nuse " + token + " and " + token + "\n\n" + key +
                           "\n## B\nnew [REDACTED:github_token]");
}

// Without their secrets many lines look alike: none may become another one.
TEST(OwnWordsTest, EachLineStaysInItsPlace) {
  const std::string staging = "## Staging\nDB_PASSWORD=staging-Aa11\n";
  const std::string production = "## Production\nDB_PASSWORD=production-Zz99\n";
  const std::string hidden = "DB_PASSWORD=...";  // stands for its placeholder below
  const std::string placeholder = sanitizer.clean("DB_PASSWORD=staging-Aa11");
  ASSERT_NE(placeholder, "DB_PASSWORD=staging-Aa11");
  const std::string invisible = "serial: \xE2\x80\xAA" "00:1B:44:11\xE2\x80\xAC\n";
  const struct {
    std::string source, sent, expected;
  } cases[] = {
      {staging + production, "## Staging\n" + hidden + "\n## Production\n" + hidden + "\nChecked today.",
       staging + production + "Checked today."},
      {production, "## Production\n" + hidden + "\n## Tests\nDB_PASSWORD=test-Ab1234",
       production + "## Tests\n" + hidden},
      {production, "## Production\n" + hidden + "\n## Tests\n" + hidden, production + "## Tests\n" + hidden},
      {staging + production, "## Production\n" + hidden + "\n## Staging\n" + hidden + "\n", production + staging},
      {"DB_PASSWORD=first-Aa11\nDB_PASSWORD=second-Bb22", hidden, hidden},  // which one is left?
      {invisible + production, "serial: 00:1B:44:11\n## Production\n" + hidden + "\nz", invisible + production + "z"},
  };
  for (const auto& [source, sent, expected] : cases) {
    const auto with_placeholders = [&](const std::string& text) {
      return text::replace_all(text, hidden, placeholder);
    };
    const ParsedPage page =
        after({{}, source}, [&](ParsedPage& edited) { edited.body = with_placeholders(sent); });
    EXPECT_EQ(page.body, with_placeholders(expected)) << source;
  }
}

// Pages of lines that look alike, and an agent that adds, changes or removes one somewhere.
TEST(OwnWordsTest, NobodyLosesALineThatNobodyTouched) {
  std::mt19937 random(7);
  const auto pick = [&](std::size_t below) { return random() % below; };
  const auto joined = [](const std::vector<std::string>& lines) {
    std::string text;
    for (const std::string& line : lines) text += line + "\n";
    return text;
  };
  for (int round = 0; round < 300; ++round) {
    std::vector<std::string> lines;
    for (std::size_t i = 1 + pick(12); i > 0; --i) {
      const std::string number = std::to_string(lines.size());
      const std::string choices[] = {"## Part " + number, "", "- item", "DB_PASSWORD=Xy7pq-" + number, "text\r",
                                     "  password: Ab3kz-" + number, "mark \xE2\x80\xAA" + number + "\xE2\x80\xAC"};
      lines.push_back(choices[pick(std::size(choices))]);
    }
    const std::string source = joined(lines);
    const std::string seen = sanitizer.clean(source);
    EXPECT_EQ(after({{}, source}, [](ParsedPage&) {}).body, source);

    const std::size_t place = pick(lines.size() + 1);
    std::vector<std::string> longer = lines;
    longer.insert(longer.begin() + static_cast<std::ptrdiff_t>(place), "a new line");
    const ParsedPage page = after({{}, source}, [&](ParsedPage& sent) {
      std::size_t at = 0;
      for (std::size_t i = 0; i < place; ++i) at = sent.body.find('\n', at) + 1;
      sent.body.insert(at, "a new line\n");
    });
    EXPECT_EQ(page.body, joined(longer)) << seen << place;

    // Whatever else somebody does to it, no line becomes another one of the person's.
    const std::size_t gone = pick(lines.size());
    const ParsedPage shorter = after({{}, source}, [&](ParsedPage& sent) {
      std::size_t at = 0;
      for (std::size_t i = 0; i < gone; ++i) at = sent.body.find('\n', at) + 1;
      sent.body.erase(at, sent.body.find('\n', at) + 1 - at);
    });
    std::vector<std::string> left = lines;
    left.erase(left.begin() + static_cast<std::ptrdiff_t>(gone));
    const auto found = text::split(shorter.body, '\n');
    ASSERT_EQ(found.size(), left.size() + 1);
    for (std::size_t i = 0; i < left.size(); ++i)
      EXPECT_TRUE(found[i] == left[i] || found[i] == sanitizer.clean(left[i])) << seen << gone;
  }
}

}  // namespace
}  // namespace orvane::wiki
