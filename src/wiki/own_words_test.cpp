#include "wiki/own_words.h"

#include <gtest/gtest.h>

namespace orvane::wiki {
namespace {

TEST(OwnWordsTest, WhatAWriterNeverSawStays) {
  const std::string token = "ghp_0123456789abcdefghijklmnopqrstuvwxyz";
  const std::string key =
      "-----BEGIN PRIVATE KEY-----\nMIIEvQIBADANBgkqhkiG9w0BAQEFAASCBK\n"
      "-----END PRIVATE KEY-----";
  const ParsedPage source{
      {{"token", token}, {"a", 1}},
      "# A\nuse " + token + " and " + token + "\n\n" + key + "\n## B\nold " + token};
  const Sanitizer sanitizer;
  ParsedPage page = source;
  sanitizer.clean_texts(page.frontmatter);
  page.body = sanitizer.clean(page.body);
  ASSERT_EQ(page.body.find(token), page.body.npos);
  page.body.replace(page.body.find("old"), 3, "new");
  page.frontmatter.get_object()["a"] = 2;

  restore_own_words(page, source, sanitizer);
  EXPECT_EQ(page.frontmatter, json::Value({{"token", token}, {"a", 2}}));
  EXPECT_EQ(page.body, "# A\nuse " + token + " and " + token + "\n\n" + key +
                           "\n## B\nnew [REDACTED:github_token]");
}

}  // namespace
}  // namespace orvane::wiki
