#include "cli/agents/redact_settings.h"

#include <gtest/gtest.h>

namespace orvane::cli::agents {
namespace {

TEST(RedactSettingsTest, OnlySecretsChange) {
  struct Case {
    std::string_view file, settings, redacted;
  };
  const Case cases[] = {
      {"a.json",
       R"({ // password: hunter2hunter2
  "model":"opus",  "env": {"API_TOKEN": "plain", "FROM": "${API_TOKEN}"},
  "args": ["--api-key", "plain", "--name", "plain"], "token": "$TOKEN", "maxTokens": 7,
})",
       R"({ // [REDACTED:auth_header]
  "model":"opus",  "env": {"API_TOKEN": "[REDACTED:secret]", "FROM": "${API_TOKEN}"},
  "args": ["--api-key", "[REDACTED:secret]", "--name", "plain"], "token": "$TOKEN", "maxTokens": 7,
})"},
      {"a.toml",
       "x = 'a # b' # password=hunter2hunter2\ntoken_env_var = \"TOKEN\"\n"
       "h = { \"X-Token\" = 'plain', n = 1 }\nsecret = \"\"\"\na\"\"\"\n",
       "x = 'a # b' # [REDACTED:auth_header]\ntoken_env_var = \"TOKEN\"\n"
       "h = { \"X-Token\" = \"[REDACTED:secret]\", n = 1 }\nsecret = \"[REDACTED:secret]\"\n"},
      // Neither valid nor UTF-8: still no secret leaves.
      {"a.json", "{\"a\": \xE9 password=hunter2hunter2", "{\"a\": \uFFFD [REDACTED:auth_header]"},
      {"a.yaml", "password: hunter2hunter2\n", "[REDACTED:auth_header]\n"},
  };
  for (const Case& each : cases)
    EXPECT_EQ(redacted_settings(each.file, each.settings, Sanitizer()), each.redacted);
}

}  // namespace
}  // namespace orvane::cli::agents
