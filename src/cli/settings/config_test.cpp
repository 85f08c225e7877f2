#include "cli/settings/config.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/error.h"
#include "base/files.h"
#include "base/test_directory.h"

namespace orvane::cli {
namespace {

using testing::ElementsAre;

struct ConfigTest : testing::Test {
  TestDirectory directory;
  const std::filesystem::path data_dir = std::filesystem::canonical(directory.path());

  void write(std::string_view name, std::string_view text) {
    files::replace(data_dir / name, text);
  }
  Config load(const ProcessEnv& env = {}) { return load_config(std::nullopt, data_dir, env); }
  // The last of the error's causes.
  std::string failure(const ProcessEnv& env = {}) {
    try {
      load(env);
      return "loaded";
    } catch (const std::exception& error) {
      return error_chain(error).back();
    }
  }
};

TEST_F(ConfigTest, EveryLayerLiesOverTheOneBelow) {
  write("config.toml",
        "bind = \"127.0.0.1:1\"\nlog_level = \"debug\"\ndata_dir = \"/elsewhere\"\n"
        "[auth]\nroot_name = \"Ana\"\nsecure_cookie = false\n[run.profiles.work.env]\nA = \"1\"\n");
  const Config config = load({{"orvane_bind", "127.0.0.1:2"},
                              {"ORVANE_AUTH__SECURE_COOKIE", " true "},
                              {"ORVANE_LLM__RERANK__PROVIDER", "openai"},
                              {"ORVANE_ALLOWED_HOSTS", "a, b"},
                              {"ORVANE_LLM_FALLBACKS", "[{provider = codex, model = \"m\"}]"},
                              {"ORVANE_A____B", "x"},
                              {"ORVANE_NO_SUCH_SETTING", "x"},
                              {"ORVANE_DATA_DIR", "/elsewhere/too"}});
  EXPECT_EQ(config.bind, "127.0.0.1:2");
  EXPECT_EQ(config.log_level, "debug");
  EXPECT_EQ(config.data_dir, data_dir);
  EXPECT_TRUE(config.data_dir_explicit);
  EXPECT_TRUE(config.auth.secure_cookie);
  EXPECT_EQ(config.auth.root_name, "Ana");
  EXPECT_EQ(config.run.profiles.at("work").env.at("A"), "1");
  EXPECT_EQ(config.llm.at("rerank").provider, "openai");
  EXPECT_THAT(config.allowed_hosts, ElementsAre("a", "b"));
  EXPECT_EQ(config.llm_fallbacks.at(0).model, "m");
}

TEST_F(ConfigTest, ACommentChangesNothing) {
  write("config.toml", "log_level = \"debug\"\n");
  const Config config = load();
  write("config.toml", "# loud, for a while\nlog_level = \"debug\"\n");
  EXPECT_FALSE(config.has_changed());
  write("config.toml", "log_level = \"info\"\n");
  EXPECT_TRUE(config.has_changed());
}

TEST_F(ConfigTest, ATextMayLookLikeSomethingElse) {
  const Config config = load({{"ORVANE_AUTH__INITIAL_ROOT_PASSWORD", "20260131"},
                              {"ORVANE_AUTH__TOKEN_PEPPER", "[a]"},
                              {"ORVANE_LLM_MODEL", "\"true\""}});
  EXPECT_EQ(config.auth.initial_root_password, "20260131");
  EXPECT_EQ(config.auth.token_pepper, "[a]");
  EXPECT_EQ(config.llm_model, "true");
}

TEST_F(ConfigTest, SomeVariablesHaveRulesOfTheirOwn) {
  write("config.toml",
        "admission_webhooks = [{name = 'a', url = 'http://a', events = []}]\n"
        "hook_spool.max_attempts = 3\ncapture.antigravity_transcript_roots = ['/a']\n"
        "run.require_server = true\nsearch.fts.stopwords = ['x']\n");
  Config config = load({{"ORVANE_LANGUAGE", "pt_BR.UTF-8"},
                        {"ORVANE_EMBEDDING_QUERY_PREFIX", "query: "},
                        {"ORVANE_AUTH_TOKEN", " token "},
                        {"ORVANE_ADMISSION_WEBHOOKS_JSON", " "},
                        {"ORVANE_SEARCH_FTS_STOPWORDS", " , "},
                        {"ORVANE_HOOK_SPOOL_MAX_ATTEMPTS", "+12 "},
                        {"ORVANE_ANTIGRAVITY_TRANSCRIPT_ROOTS", "/a/::/b"},
                        {"ORVANE_RUN_REQUIRE_SERVER", "no"},
                        {"ORVANE_RUN_EXIT_PROMPT", " false "}});
  EXPECT_EQ(config.language, Language::portuguese);
  EXPECT_EQ(config.embedding_query_prefix, "query: ");
  EXPECT_EQ(config.auth.bearer_token, "token");
  EXPECT_EQ(config.admission_webhooks.size(), 1u);
  EXPECT_THAT(config.search.fts.stopwords, testing::Optional(ElementsAre()));
  EXPECT_EQ(config.hook_spool.max_attempts, 12u);
  EXPECT_THAT(config.capture.antigravity_transcript_roots, ElementsAre("/a", "/b"));
  EXPECT_TRUE(config.run.require_server);
  EXPECT_FALSE(config.run.exit_prompt);

  config = load({{"ORVANE_LANGUAGE", "fr"},
                 {"ORVANE_DATA_DIR", ""},
                 {"ORVANE_SERVER_URL", " "},
                 {"ORVANE_ADMISSION_WEBHOOKS_JSON", "[]"},
                 {"ORVANE_HOOK_SPOOL_MAX_ATTEMPTS", "-1"}});
  EXPECT_EQ(config.language, Language::english);
  EXPECT_EQ(config.server_url, "http://127.0.0.1:49374");
  EXPECT_TRUE(config.admission_webhooks.empty());
  EXPECT_EQ(config.hook_spool.max_attempts, 8u);
}

TEST_F(ConfigTest, SaysWhereAWrongValueStandsAndKeepsSecrets) {
  const struct {
    std::string toml;
    ProcessEnv env;
    std::string message;
  } cases[] = {
      {"llm_timeout_secs = '300'",
       {},
       "invalid type: string \"300\", expected u64 (key `llm_timeout_secs`)"},
      {"run.exit_prompts = true",
       {},
       "unknown field `exit_prompts`, expected one of `exit_prompt`, `profiles`, `require_server` "
       "(key `run`)"},
      {"auth.recovery_token = 123",
       {},
       "invalid value, expected a string (key `auth.recovery_token`)"},
      {"auth = 'hunter2'", {}, "invalid value, expected struct AuthSettings (key `auth`)"},
      {"run.profiles.work.env = {KEY = 123}",
       {},
       "invalid value, expected a string (key `run.profiles.work.env.KEY`)"},
      {"a = hunter2", {}, "Error while parsing value at line 1 column 5"},
      {"",
       {{"ORVANE_MAINTENANCE__ENABLED", "1"}},
       "provided string was not `true` or `false` (variable ORVANE_MAINTENANCE__ENABLED)"},
      {"",
       {{"ORVANE_LLM__LINT__HEADERS", "hunter2"}},
       "invalid value, expected a sequence (variable ORVANE_LLM__LINT__HEADERS)"},
      {"",
       {{"ORVANE_ADMISSION_WEBHOOKS_JSON", R"([{"url": "http://hunter2"}])"}},
       "missing field `name` (key `admission_webhooks[0]`)"},
      {"", {{"ORVANE_RUN_EXIT_PROMPT", "1"}}, "ORVANE_RUN_EXIT_PROMPT must be true or false"},
  };
  for (const auto& [toml, env, message] : cases) {
    write("config.toml", toml);
    EXPECT_EQ(failure(env), message) << toml;
  }
}

TEST_F(ConfigTest, AFileThatCannotBeReadIsNotNoFile) {
  EXPECT_EQ(failure(), "loaded");
  std::filesystem::create_directory(data_dir / "config.toml");
  EXPECT_THAT(failure(), testing::EndsWith("Is a directory"));
}

TEST_F(ConfigTest, NamesSettingsThatNobodyReads) {
  write("config.toml", "bnd = \"a\"\nlog_level = \"info\"\n[run.profiles.x.env]\nA = \"1\"\n[auth]\nbind = \"a:1\"\n");
  EXPECT_THAT(load().unknown, ElementsAre("bnd", "auth.bind"));
}

TEST_F(ConfigTest, TheServerUrlFollowsTheAddress) {
  const struct {
    std::string toml;
    const char* url;
    bool is_explicit, is_derived;
  } cases[] = {
      {"", "http://127.0.0.1:49374", false, false},
      {"bind = '0.0.0.0:8080'", "http://127.0.0.1:8080", false, true},
      {"bind = 'localhost:0'", "http://127.0.0.1:49374", false, false},
      {"bind = '0.0.0.0:8080'\nserver_url = 'http://127.0.0.1:49374'", "http://127.0.0.1:49374",
       true, false},
  };
  for (const auto& [toml, url, is_explicit, is_derived] : cases) {
    write("config.toml", toml);
    const Config config = load();
    EXPECT_EQ(config.server_url, url) << toml;
    EXPECT_EQ(config.server_url_explicit, is_explicit) << toml;
    EXPECT_EQ(config.server_url_derived, is_derived) << toml;
  }
  EXPECT_EQ(local_url_for_bind(" [::]:+08080 "), "http://[::1]:8080");
  for (const char* bind : {"", "a", ":1", "a:", "a:-1", "a:65536", "::1:80", "[::1:80"})
    EXPECT_EQ(local_url_for_bind(bind), std::nullopt) << bind;
}

TEST_F(ConfigTest, TheRootTokenMayStandInAFile) {
  write("auth-tokens/default", "from-default\n");
  Config config = load();
  EXPECT_EQ(config.auth.bearer_token, "from-default");
  EXPECT_EQ(config.auth.bearer_token_file, data_dir / "auth-tokens/default");
  EXPECT_TRUE(config.auth.token_file_is_default);
  EXPECT_EQ(load({{"ORVANE_SERVER_URL", "https://example.com"}}).auth.bearer_token, std::nullopt);

  write("servers.toml", "[servers.default]\nurl = 'https://example.com'\n");
  EXPECT_EQ(load().auth.bearer_token, std::nullopt) << "that token is for another server";

  write("config.toml", "[auth]\nbearer_token = ' '\nbearer_token_file = 'token'\n");
  config = load();
  EXPECT_EQ(config.auth.bearer_token, std::nullopt);
  EXPECT_FALSE(config.auth.token_from_file);
  write("token", "from-file\n");
  config = load();
  EXPECT_EQ(config.auth.bearer_token, "from-file");
  EXPECT_TRUE(config.auth.token_from_file);
  EXPECT_FALSE(config.auth.token_file_is_default);

  write("config.toml", "[auth]\nbearer_token = 'a'\nbearer_token_file = 'token'\n");
  EXPECT_EQ(failure(),
            "[auth].bearer_token and [auth].bearer_token_file are both set; keep only one");
  EXPECT_EQ(load({{"ORVANE_AUTH_TOKEN", "b"}}).auth.bearer_token, "b");

  write("config.toml", "[auth]\nbearer_token_file = 'token'\n");
  config = load({{"ORVANE_AUTH_TOKEN", "b"}});
  EXPECT_EQ(config.auth.bearer_token, "b");
  EXPECT_EQ(config.auth.stored_token, "from-file");
}

}  // namespace
}  // namespace orvane::cli
