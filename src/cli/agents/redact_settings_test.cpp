/*
 * Feeds whole texts to `redacted_settings` and compares the results byte for byte, so kept spacing
 * and quotes are checked along with the redactions. The cases follow its branches: valid JSON and
 * TOML are rewritten value by value, YAML and .env texts go line by line, and JSON that doesn't
 * parse is cleaned as plain text. One loop runs them with a default `Sanitizer`.
 */
#include "cli/agents/redact_settings.h"

#include <gtest/gtest.h>

namespace orvane::cli::agents {
namespace {

TEST(RedactSettingsTest, OnlySecretsChange) {
  // `file` is just a name: its extension, or the ".env" in it, chooses the branch, and nothing is
  // read from disk.
  struct Case {
    std::string_view file, settings, redacted;
  };
  // A changed value is written as a JSON string, an unchanged one is copied as it stood. So in
  // TOML the 'plain' of X-Token comes back in double quotes, while 'a # b' keeps its single ones,
  // and its # begins no comment.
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
      // Nearly all that a tool's server gets is a secret, whatever it is called.
      {"a.json",
       R"({"jira": {"env": {"PAT": "plain", "PORT": "8080", "FROM": "${PAT}", "LOG": "/var/log/a"}, "url": "https://h/mcp?key=Ab1&mode=core"},
  "b": {"headers": {"Cookie": "a=b", "Accept": "text/plain"}, "args": ["-e", "JWT=plain", "-e", "JWT"]}, "name": "plain"})",
       R"({"jira": {"env": {"PAT": "[REDACTED:secret]", "PORT": "8080", "FROM": "${PAT}", "LOG": "/var/log/a"}, "url": "https://h/mcp?key=[REDACTED:secret]&mode=core"},
  "b": {"headers": {"Cookie": "[REDACTED:secret]", "Accept": "text/plain"}, "args": ["-e", "JWT=[REDACTED:secret]", "-e", "JWT"]}, "name": "plain"})"},
      {"a.toml",
       "a = { http_headers = { X = 'plain' }, b = 'plain' }\n[mcp.\"x\".env]\nPASS = 'plain'\n[mcp.y]\nb = 'plain'\n",
       "a = { http_headers = { X = \"[REDACTED:secret]\" }, b = 'plain' }\n[mcp.\"x\".env]\n"
       "PASS = \"[REDACTED:secret]\"\n[mcp.y]\nb = 'plain'\n"},
      {"a.yaml", "x:\n  env:\n    JWT: plain\n    LOG: debug\n  name: plain\n",
       "x:\n  env:\n    JWT: \"[REDACTED:secret]\"\n    LOG: debug\n  name: plain\n"},
      {".env.local", "# mine\nexport PAT='plain'\nDEBUG=1\n", "# mine\nexport PAT=\"[REDACTED:secret]\"\nDEBUG=1\n"},
      // Neither valid nor UTF-8: still no secret leaves.
      {"a.json", "{\"a\": \xE9 password=hunter2hunter2", "{\"a\": \uFFFD [REDACTED:auth_header]"},
      {"a.yaml", "password: hunter2hunter2\n", "[REDACTED:auth_header]\n"},
  };
  // `EXPECT_EQ` goes on after a mismatch, so one run shows each case that fails.
  for (const Case& each : cases)
    EXPECT_EQ(redacted_settings(each.file, each.settings, Sanitizer()), each.redacted);
}

}  // namespace
}  // namespace orvane::cli::agents
