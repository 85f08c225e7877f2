/*
 * Runs configurations through check_config and looks at the message or at what is left in the
 * Config. The first two tests start from TOML text and use the helper `check`, which parses it,
 * fills a Config and returns the error as a string, empty when there is none. The third builds its
 * Config in code, because it needs the object after the tidying. Messages are compared in full, so
 * a changed sentence in the checks has to be changed here too.
 */
#include "cli/settings/config_checks.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/error.h"
#include "base/text.h"
#include "base/toml.h"
#include "cli/settings/config.h"

namespace orvane::cli {
namespace {

// The last text of the error chain is the innermost one, the sentence of the check itself, without
// context such as "validating LLM fallback profile". The handler also covers parsing and
// conversion, so a mistake in the TOML of a case shows up as a message that doesn't match, and not
// as an exception that ends the test.
std::string check(const std::string& toml) {
  try {
    Config config = record::from_json<Config>(toml::parse(toml));
    check_config(config);
    return "";
  } catch (const std::exception& error) {
    return error_chain(error).back();
  }
}

// A case gives just the settings it needs and leaves the others at their defaults, and several
// results rest on those: a cold threshold of 5 fails against a default salience of 1, a band
// maximum of 0.1 against a default minimum of 0.4, and 8349 tokens against a default margin of
// 0.8. A change of these defaults changes the messages expected here.
TEST(ConfigChecksTest, RefuseWithTheSentenceThatHelps) {
  // Some cases fix more than a sentence. The short recovery token beside a placeholder shows that
  // the length is checked first. The password ' a ' shows that blanks don't make it differ from
  // the token 'a'. The empty list of direct tools shows that a key counts as given even without
  // entries. The entry ' stop' shows that event names aren't trimmed, which is why its message has
  // two spaces in a row.
  const struct {
    std::string toml, message;
  } cases[] = {
      {"run.profiles.'a b' = {}",
       R"(invalid run profile name "a b"; use 1-64 ASCII letters, digits, '.', '_' or '-')"},
      {"run.profiles.a.env = {'A=' = ''}", R"(run profile "a" has invalid environment key "A=")"},
      {"run.profiles.a.env = {PATH = '', Path = ''}",
       R"(run profile "a" repeats environment key "Path" with different ASCII case)"},
      {"run.profiles.a.env = {K = '" + std::string(65'537, 'x') + "'}",
       R"(run profile "a" environment value for "K" is invalid or exceeds 65536 bytes)"},
      {"profile.max_output_tokens = 0", "profile.max_output_tokens must be at least 1"},
      {"sessions.idle_end_after_hours = 8761",
       "sessions.idle_end_after_hours must be 0 (off) or at most 8760 hours (one year); got 8761"},
      {"decay.breadth_weight = nan",
       "decay.breadth_weight must be a finite number greater than or equal to zero"},
      {"decay.cold_threshold = 5",
       "decay.cold_threshold must be less than decay.salience_default (got 5 and 1): the server "
       "would forget new pages at once"},
      {"decay.half_life_days.semantic = -0.5",
       "decay.half_life_days.semantic must be a finite number greater than zero (got -0.5); omit "
       "the key to use the default decay rate"},
      {"decay.observation_retention_days = -1",
       "decay.observation_retention_days must be greater than or equal to zero (0 disables "
       "observation pruning)"},
      {"contradiction_band_max = 0.1",
       "contradiction_band_min/contradiction_band_max must satisfy 0.0 <= contradiction_band_min < "
       "contradiction_band_max <= 1.0 (got min=0.4, max=0.1)"},
      {"search.fts.stopwords = ['']",
       "search.fts.stopwords entries must not be empty or whitespace-only"},
      {"search.fts.stopwords = [\" de\\tla\"]",
       "search.fts.stopwords entry \" de\\tla\" contains internal whitespace; a bare FTS query is "
       "split on whitespace before comparison, so a multi-word entry can never match one token"},
      {"retrieval.default_result_limit = 101",
       "retrieval.default_result_limit must be between 1 and 100 (got 101); it sets how many hits "
       "memory_query returns when a call gives no explicit limit"},
      {"retrieval.min_relevance = 1.1",
       "retrieval.min_relevance must be between 0 and 1 (got 1.1); it sets the lowest calibrated "
       "reranker relevance a memory_query hit may have when a call gives no explicit "
       "min_relevance"},
      {"retrieval.tool_result_weight = 2",
       "retrieval.tool_result_weight must be between 0 and 1 (got 2); it scales RRF ranking for "
       "tool_result pages (1 disables demotion)"},
      {"ingest.drop_tool_names = [\"a\\tb\"]",
       "[ingest].drop_tool_names has an entry with a control character"},
      {"ingest.drop_events = 'stop, SessionEnd'",
       "[ingest].drop_events: SessionEnd drives session state (the router opens and closes "
       "sessions with it) and cannot be dropped. Droppable kinds: user-prompt, pre-tool-use, "
       "post-tool-use, pre-compact, post-compaction, notification, stop, subagent-start, "
       "subagent-stop"},
      {"ingest.drop_events = [' stop']",
       "[ingest].drop_events:  stop is not a known hook event kind. Droppable kinds: user-prompt, "
       "pre-tool-use, post-tool-use, pre-compact, post-compaction, notification, stop, "
       "subagent-start, subagent-stop"},
      {"auto_improve.eval = {builtin = 'structure', command = 'x'}",
       "auto_improve.eval.builtin and auto_improve.eval.command are mutually exclusive; remove one "
       "(builtin `structure` runs in-process, a command runs your own scorer)"},
      {"auto_improve.eval.builtin = ' Structure'",
       "auto_improve.eval.builtin `Structure` is not a known scorer; the only one is `structure`"},
      {"auto_improve.require_approval_prefixes = ['', '_rules']",
       "auto_improve.require_approval_prefixes entry \"_rules\" must be a path prefix that ends "
       "with `/` and does not start with `/` (blank entries are ignored)"},
      {"auto_improve.scheduler.experience_entropy_filter.max_repetition_ratio = 1.5",
       "auto_improve.scheduler.experience_entropy_filter.max_repetition_ratio must be between 0.0 "
       "and 1.0"},
      {"consolidation.output_language = \"a\\nb\"",
       "consolidation.output_language must be a single-line language name of at most 40 characters "
       "with no control characters"},
      {"consolidation.max_input_tokens = 8349",
       "consolidation.max_input_tokens must leave at least 20040 characters for the prompt (8350 "
       "tokens at the default input_token_safety_margin) (got 8349, which is 20037 at "
       "input_token_safety_margin = 0.8); below that the system prompt and page conventions leave "
       "no room for observations. Raise max_input_tokens, or raise input_token_safety_margin "
       "towards 1.0"},
      {"llm_max_background_per_project = 0",
       "llm_max_background_per_project must be at least 1 (got 0); "
       "ORVANE_LLM_MAX_BACKGROUND_PER_PROJECT caps concurrent background calls per project"},
      {"llm_quota_cooldown_secs = 29",
       "llm_quota_cooldown_secs must be between 30 and 86400 seconds (got 29); "
       "ORVANE_LLM_QUOTA_COOLDOWN_SECS is read in seconds"},
      {"auth = {recovery_token = 'short', bearer_token = 'changeme'}",
       "[auth].recovery_token must be at least 32 characters"},
      {"auth.bearer_token = 'changeme'",
       "[auth].bearer_token still holds the placeholder from the shipped template; run `orvane "
       "generate-auth-token` and set the real value, or remove the line"},
      {"auth = {bearer_token = 'a', initial_root_password = ' a '}",
       "[auth].bearer_token must differ from [auth].initial_root_password; reuse would collapse "
       "credential classes"},
      {"pi_direct_tools = []\npi_tool_exposure = 'codemode'",
       "pi_direct_tools and pi_tool_exposure = \"codemode\" are mutually exclusive; remove "
       "pi_direct_tools or set pi_tool_exposure = \"direct\""},
      {"pi_tool_overrides = ' ../x.json '",
       "pi_tool_overrides `../x.json` escapes the config directory"},
      {"llm_fallbacks = [{provider = 'codex', model = 'm'}, {provider = 'gemini'}]",
       "llm_fallbacks[1].model must not be empty"},
      {"llm.Rerank.provider = 'openai'", "unknown LLM task llm.Rerank"},
      {"llm.lint.provider = 'OpenAI'", "llm.lint.provider=OpenAI is not a supported provider"},
  };
  // The TOML is cut to 100 characters in the output of a failure, because the case with the
  // overlong environment value has more than 65,000.
  for (const auto& [toml, message] : cases) EXPECT_EQ(check(toml), message) << toml.substr(0, 100);
}

// The counterpart of the refusals: values that lie right on a limit, where a `<` in place of a
// `<=` would show. The empty text comes first and proves that the defaults pass their own checks.
TEST(ConfigChecksTest, TakeWhatIsJustAllowed) {
  // The letter takes two bytes in UTF-8, so this word has 64 characters but 128 bytes. It passes
  // only as long as the limit counts code points.
  const std::string longest_word = "'" + text::replace_all(std::string(64, 'x'), "x", "é") + "'";
  // The elements must all be std::string for the list to have one type, hence the wrapped
  // literals. 8350 tokens leave exactly 20040 characters, and the chunk may be as large as the
  // whole input. The recovery token reaches 32 characters without its blanks. A background limit
  // of 0 is valid here because llm_max_concurrent is 0 too, and "./a.json" passes since a single
  // dot doesn't lead upwards.
  for (const std::string& toml : {
           std::string(),
           std::string("sessions.idle_end_after_hours = 8760\ncontradiction_band_min = "
                       "0\ncontradiction_band_max = 1"),
           std::string("decay.breadth_weight = -0.0\nretrieval = {default_result_limit = 100, "
                       "min_relevance = 1}"),
           std::string("consolidation = {max_input_tokens = 8350, chunk_input_tokens = 8350, "
                       "max_output_tokens = 1000}"),
           std::string("llm_max_concurrent = 0\nllm_max_background_per_project = "
                       "0\nllm_quota_cooldown_secs = 30"),
           "search.fts.stopwords = [" + longest_word + "]",
           "auth.recovery_token = ' " + std::string(32, 'r') + " '",
           std::string("pi_direct_tools = []\npi_tool_overrides = './a.json'"),
       })
    EXPECT_EQ(check(toml), "") << toml;
}

// One call has to tidy every section, so the values are chosen to break no rule; an exception from
// check_config would fail the test before the first expectation.
TEST(ConfigChecksTest, TakeOutBlanks) {
  Config config;
  // Each of these two lists has one entry to lose and one to keep. The kept "a " has a blank at
  // its end, to show that this list is filtered but not trimmed.
  config.profile.do_not_record = {" ", "a "};
  config.sanitize.allowlist = {"", "b"};
  config.search.fts.stopwords = {" de "};
  // The blank entry has to go before the prefixes are checked, and the other is valid only once
  // its blanks are off, as it must end with "/".
  config.auto_improve.require_approval_prefixes = {" ", " _rules/ "};
  config.consolidation.output_language = "  ";
  // The three settings stand for three treatments: a token is trimmed, a pepper with content stays
  // as it is, and an issuer of blanks becomes unset.
  config.auth.actor_proxy_bearer_token = " token ";
  config.auth.token_pepper = " pepper ";
  config.auth.root_issuer = " ";
  check_config(config);
  EXPECT_THAT(config.profile.do_not_record, testing::ElementsAre("a "));
  EXPECT_THAT(config.sanitize.allowlist, testing::ElementsAre("b"));
  EXPECT_THAT(*config.search.fts.stopwords, testing::ElementsAre("de"));
  EXPECT_THAT(config.auto_improve.require_approval_prefixes, testing::ElementsAre("_rules/"));
  EXPECT_EQ(config.consolidation.output_language, std::nullopt);
  EXPECT_EQ(config.auth.actor_proxy_bearer_token, "token");
  EXPECT_EQ(config.auth.token_pepper, " pepper ") << "it is hashed as it was written";
  EXPECT_EQ(config.auth.root_issuer, std::nullopt);
}

}  // namespace
}  // namespace orvane::cli
