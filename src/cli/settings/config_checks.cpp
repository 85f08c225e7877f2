/*
 * Checks a filled Config section by section and throws a ConfigError for the first setting that
 * breaks a rule. check_config runs the section checks in a fixed order on one shared object. Those
 * that take a plain reference tidy it as well: they trim texts, drop blank entries or unset blank
 * values, so a caller must go on with the same object it passed in. Lists and texts that are
 * refused, not tidied, stay as they were written. The path check at the end can also be called on
 * its own, and the check of the Pi settings uses it just for its exception.
 */
#include "cli/settings/config_checks.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <filesystem>
#include <fmt/format.h>
#include <set>

#include "base/error.h"
#include "base/log.h"
#include "base/text.h"
#include "cli/settings/config.h"
#include "core/account.h"
#include "core/hook_event.h"
#include "core/sanitize.h"
#include "knowledge/sessions/long_session.h"
#include "llm/provider_config.h"

namespace orvane::cli {
namespace {

// The catalog of diagnostics repeats every text here to the letter: so its translation is found.

constexpr log::Target log_config{"orvane_cli::config"};

// 0.1 and 1, never 1e-07 or 1.0.
template <class Number>
std::string digits(Number number) {
  // std::to_chars would write NaN in lower case, and may put a sign before it; this gives the
  // messages one spelling.
  if (std::isnan(number)) return "NaN";
  // Fixed notation can be long: the largest double has 309 digits before the point, and 5e-324 has
  // its one digit at the 324th place after it. 400 characters hold both, so the error code of
  // to_chars needs no look. Number stays a float where the setting is one: 0.1f gives "0.1", but
  // widened to double first it would give "0.10000000149011612".
  char buffer[400];
  return {buffer, std::to_chars(buffer, std::end(buffer), number, std::chars_format::fixed).ptr};
}

// The view is a copy, and the loop ends only because next_code_point takes what it has read off
// the front of it. Going by code points also finds white space outside ASCII.
bool has_white_space(std::string_view text) {
  while (!text.empty())
    if (text::is_white_space(text::next_code_point(text))) return true;
  return false;
}

// True for an empty text, so callers check the length first. The parameter is an unsigned char
// because std::isalnum is undefined for negative values, and the test against 0x80 comes first so
// that no locale can let in a byte of a longer UTF-8 sequence.
bool is_word(std::string_view text, std::string_view marks) {
  return std::ranges::all_of(text, [&](unsigned char c) {
    return (c < 0x80 && std::isalnum(c)) || marks.find(static_cast<char>(c)) != marks.npos;
  });
}

// text::trim gives a view into the same string, so a new string is built from it before the old
// one is replaced.
void trim(std::string& text) {
  text = std::string(text::trim(text));
}

// Gives the number of entries taken out, which check_sanitize reports. The entries that stay keep
// the blanks at their ends: "a " remains "a ".
std::size_t drop_blank(std::vector<std::string>& entries) {
  return std::erase_if(entries, [](const std::string& entry) { return text::is_blank(entry); });
}

// Both ends belong to the range. The three arguments must agree on one type, so calls that mix a
// size or an optional's value with plain literals name the type themselves.
template <class Number>
bool is_between(Number number, Number low, Number high) {
  return number >= low && number <= high;  // false for NaN
}
// NaN and the infinities fail, while -0.0 passes, since it compares equal to zero.
template <class Number>
bool is_positive_or_zero(Number number) {
  return std::isfinite(number) && number >= 0;
}

// --- Sections, in the order in which they are checked --------------------------------------------

void check_run_profile(const std::string& name, const RunProfile& profile) {
  // These lengths are in bytes, unlike the limits for stopwords and dropped tools, which count
  // code points.
  constexpr std::size_t longest_name = 64, most_variables = 128, longest_key = 256,
                        longest_value = 65'536;
  const std::string shown = text::quoted(name);
  if (!is_between<std::size_t>(name.size(), 1, longest_name) || !is_word(name, "._-"))
    throw ConfigError(
        "invalid run profile name {}; use 1-{} ASCII letters, digits, '.', '_' or '-'", shown,
        longest_name);
  if (profile.env.size() > most_variables)
    throw ConfigError("run profile {} may contain at most {} environment entries", shown,
                      most_variables);
  // Holds the keys in upper case. With PATH and Path in one profile, both become "PATH", the
  // second insert fails, and the message names the key that came second in the map. On a system
  // that ignores the case of variable names the two would be one variable.
  std::set<std::string> seen;
  for (const auto& [key, value] : profile.env) {
    const std::string shown_key = text::quoted(key);
    // An environment entry is passed on as "KEY=value" and ends at a NUL, so neither character can
    // be part of a key. The view is given its length of 2, because without it the literal would
    // end at the NUL and '=' would not be looked for.
    if (!is_between<std::size_t>(key.size(), 1, longest_key) ||
        key.find_first_of(std::string_view("\0=", 2)) != key.npos)
      throw ConfigError("run profile {} has invalid environment key {}", shown, shown_key);
    // An empty value is fine. The message names the key but leaves out the value, which may be a
    // secret.
    if (value.size() > longest_value || value.find('\0') != value.npos)
      throw ConfigError("run profile {} environment value for {} is invalid or exceeds {} bytes",
                        shown, shown_key, longest_value);
    if (!seen.insert(text::ascii_upper(key)).second)
      throw ConfigError("run profile {} repeats environment key {} with different ASCII case",
                        shown, shown_key);
  }
}

void check_run(const RunSettings& run) {
  constexpr std::size_t most_profiles = 128;
  if (run.profiles.size() > most_profiles)
    throw ConfigError("run.profiles may contain at most {} profiles", most_profiles);
  for (const auto& [name, profile] : run.profiles) check_run_profile(name, profile);
}

// Takes a plain reference because blank entries of do_not_record are removed without a word; the
// other two settings are merely read.
void check_profile(ProfileSettings& profile) {
  if (profile.max_output_tokens == 0)
    throw ConfigError("profile.max_output_tokens must be at least 1");
  if (profile.min_sessions == 0) throw ConfigError("profile.min_sessions must be at least 1");
  drop_blank(profile.do_not_record);
}

// A blank entry here is no reason to refuse the configuration. It is taken out and the count goes
// to the log; with nothing dropped the count is 0 and there is no warning.
void check_sanitize(SanitizeConfig& sanitize) {
  if (const std::size_t dropped = drop_blank(sanitize.allowlist))
    log_config.warn(
        "ignoring blank [sanitize] allowlist entries: an empty entry would exempt every match from "
        "redaction",
        {{"dropped", dropped}});
}

// 8760 is 365 days of 24 hours, and is itself still allowed.
void check_sessions(const SessionsSettings& sessions) {
  if (sessions.idle_end_after_hours > 8760)
    throw ConfigError(
        "sessions.idle_end_after_hours must be 0 (off) or at most 8760 hours (one year); got {}",
        sessions.idle_end_after_hours);
}

void check_decay(const DecaySettings& decay) {
  if (!is_positive_or_zero(decay.breadth_weight))
    throw ConfigError("decay.breadth_weight must be a finite number greater than or equal to zero");
  // Equal values are refused too: the default salience has to lie above the threshold, not on it.
  if (decay.salience_default <= decay.cold_threshold)
    throw ConfigError(
        "decay.cold_threshold must be less than decay.salience_default (got {} and {}): the server "
        "would forget new pages at once",
        digits(decay.cold_threshold), digits(decay.salience_default));
  const DecayHalfLifeDays& half_life = decay.half_life_days;
  // Only the first element names the pair type, and the others are converted to it. The text in
  // each pair is the last part of the key in the message, so it must match the name in the file.
  for (const auto& [tier, days] : {std::pair("working", half_life.working),
                                   {"episodic", half_life.episodic},
                                   {"semantic", half_life.semantic},
                                   {"procedural", half_life.procedural}}) {
    // A tier without a value is skipped and keeps the default rate. Zero is refused here, unlike
    // in the retention settings below, and isfinite is needed because infinity is greater than
    // zero.
    if (days && !(std::isfinite(*days) && *days > 0))
      throw ConfigError(
          "decay.half_life_days.{} must be a finite number greater than zero (got {}); omit the "
          "key to use the default decay rate",
          tier, digits(*days));
  }
  if (decay.observation_retention_days < 0)
    throw ConfigError(
        "decay.observation_retention_days must be greater than or equal to zero (0 disables "
        "observation pruning)");
  if (decay.token_call_tool_retention_days < 0)
    throw ConfigError(
        "decay.token_call_tool_retention_days must be greater than or equal to zero (0 disables "
        "token call tool pruning)");
  // Zero turns the retention settings off, but it is no such switch for the batch size.
  if (decay.observation_prune_batch == 0)
    throw ConfigError("decay.observation_prune_batch must be greater than zero");
  if (decay.ledger_retention_months < 0)
    throw ConfigError(
        "decay.ledger_retention_months must be greater than or equal to zero (0 disables ledger "
        "deletion)");
}

// The condition states what must hold and is then negated, so a NaN at either end is refused:
// every comparison with it is false. The band may reach 0 and 1 but can't be empty, as min has to
// be less than max.
void check_contradiction_band(float min, float max) {
  if (!(0 <= min && min < max && max <= 1))
    throw ConfigError(
        "contradiction_band_min/contradiction_band_max must satisfy 0.0 <= contradiction_band_min "
        "< contradiction_band_max <= 1.0 (got min={}, max={})",
        digits(min), digits(max));
}

// The rules judge each entry without its outer blanks, while the messages quote it as it was
// written, so that it can be found in the file.
void check_stopwords(std::vector<std::string>& stopwords) {
  constexpr std::size_t most_entries = 2000, longest_entry = 64;
  if (stopwords.size() > most_entries)
    throw ConfigError(
        "search.fts.stopwords must have at most {} entries (got {}); this filters function words "
        "out of bare FTS queries, not a document blocklist",
        most_entries, stopwords.size());
  for (std::string& entry : stopwords) {
    // This view points into the entry. The entry may be trimmed only after the last use of the
    // view, which is why that step closes the loop.
    const std::string_view word = text::trim(entry);
    if (word.empty())
      throw ConfigError("search.fts.stopwords entries must not be empty or whitespace-only");
    // Counts code points, so 64 letters "é", which are 128 bytes, are still allowed.
    if (text::count_code_points(word) > longest_entry)
      throw ConfigError(
          "search.fts.stopwords entry {} exceeds the {}-character limit (stopwords are short "
          "function words, not phrases or sentences)",
          text::quoted(entry), longest_entry);
    // The outer blanks are already off, so whatever is found here lies between two parts of the
    // entry.
    if (has_white_space(word))
      throw ConfigError(
          "search.fts.stopwords entry {} contains internal whitespace; a bare FTS query is split "
          "on whitespace before comparison, so a multi-word entry can never match one token",
          text::quoted(entry));
    trim(entry);
  }
}

// The two optional settings are checked only when they are set; unset ones are left to whoever
// reads them.
void check_retrieval(const RetrievalSettings& retrieval) {
  if (const auto limit = retrieval.default_result_limit;
      limit && !is_between<std::uint64_t>(*limit, 1, 100))
    throw ConfigError(
        "retrieval.default_result_limit must be between 1 and 100 (got {}); it sets how many hits "
        "memory_query returns when a call gives no explicit limit",
        *limit);
  // The bounds are floats like the setting, so that is_between sees one type, and the refused
  // value is printed in its short form: 1.1 and not 1.10000002.
  if (const auto relevance = retrieval.min_relevance;
      relevance && !is_between(*relevance, 0.0f, 1.0f))
    throw ConfigError(
        "retrieval.min_relevance must be between 0 and 1 (got {}); it sets the lowest calibrated "
        "reranker relevance a memory_query hit may have when a call gives no explicit "
        "min_relevance",
        digits(*relevance));
  // Zero is refused whether or not record_history is on, as the switch isn't consulted here.
  if (retrieval.history_retention_per_session == 0)
    throw ConfigError(
        "retrieval.history_retention_per_session must be at least 1 (got 0); it caps how many "
        "retrieval records are kept per session when retrieval.record_history is on");
  if (!is_between(retrieval.tool_result_weight, 0.0, 1.0))
    throw ConfigError(
        "retrieval.tool_result_weight must be between 0 and 1 (got {}); it scales RRF ranking for "
        "tool_result pages (1 disables demotion)",
        digits(retrieval.tool_result_weight));
}

// Blank entries are refused, where other lists just drop them: an empty text is a prefix of every
// ID. Apart from that the entries are left as they are, so blanks at their ends count when they
// are compared. The key is passed in because two lists share these rules.
void check_dropped_tools(std::string_view key, const std::vector<std::string>& entries) {
  if (entries.size() > 64)
    throw ConfigError("[ingest].{} holds {} entries; the limit is 64", key, entries.size());
  for (const std::string& entry : entries) {
    if (text::is_blank(entry)) throw ConfigError("[ingest].{} has a blank entry", key);
    if (text::count_code_points(entry) > 128)
      throw ConfigError("[ingest].{} has an entry longer than 128 characters", key);
    if (text::has_control(entry))
      throw ConfigError("[ingest].{} has an entry with a control character", key);
  }
}

void check_ingest(const IngestSettings& ingest) {
  check_dropped_tools("drop_tool_use_id_prefixes", ingest.drop_tool_use_id_prefixes);
  check_dropped_tools("drop_tool_names", ingest.drop_tool_names);
  for (const std::string& entry : ingest.drop_events) {
    if (text::is_blank(entry)) throw ConfigError("[ingest].drop_events has a blank entry");
    // A name that find doesn't know becomes `other`, which is refused below, so a misspelt event
    // can't pass unnoticed. The entry isn't trimmed first: " stop" is unknown, although "stop" can
    // be dropped.
    const HookEvent event = record::find<HookEvent>(entry).value_or(HookEvent::other);
    // Stays null for an event that may be dropped. The two reasons exclude each other, since an
    // event has one kind.
    const char* why = nullptr;
    if (event == HookEvent::session_start || event == HookEvent::session_end)
      why =
          "drives session state (the router opens and closes sessions with it) and cannot be "
          "dropped";
    if (event == HookEvent::other) why = "is not a known hook event kind";
    if (why)
      throw ConfigError(
          "[ingest].drop_events: {} {}. Droppable kinds: user-prompt, pre-tool-use, post-tool-use, "
          "pre-compact, post-compaction, notification, stop, subagent-start, subagent-stop",
          entry, why);
  }
}

// The builtin scorer is trimmed before it is looked at, so one of blanks counts as unset and can
// stand beside a command. The command is tested for blankness but kept as it was written.
void check_auto_improve(AutoImproveSettings& auto_improve) {
  AutoImproveEvalSettings& eval = auto_improve.eval;
  trim(eval.builtin);
  if (!eval.builtin.empty() && !text::is_blank(eval.command))
    throw ConfigError(
        "auto_improve.eval.builtin and auto_improve.eval.command are mutually exclusive; remove "
        "one (builtin `structure` runs in-process, a command runs your own scorer)");
  if (!eval.builtin.empty() && eval.builtin != "structure")
    throw ConfigError(
        "auto_improve.eval.builtin `{}` is not a known scorer; the only one is `structure`",
        eval.builtin);

  // With its blanks kept, an entry would match no page, and its proposals would skip the approval.
  drop_blank(auto_improve.require_approval_prefixes);
  // Blank entries are gone by now, so a trimmed prefix has at least one character; front() and
  // back() would be undefined on an empty string. " _rules/ " becomes "_rules/" and passes, while
  // "/" alone fails at its first character.
  for (std::string& prefix : auto_improve.require_approval_prefixes) {
    trim(prefix);
    if (prefix.front() == '/' || prefix.back() != '/')
      throw ConfigError(
          "auto_improve.require_approval_prefixes entry {} must be a path prefix that ends with "
          "`/` and does not start with `/` (blank entries are ignored)",
          text::quoted(prefix));
  }

  const EntropyFilterConfig& filter = auto_improve.scheduler.experience_entropy_filter;
  if (!is_positive_or_zero(filter.min_entropy_bits_per_char))
    throw ConfigError(
        "auto_improve.scheduler.experience_entropy_filter.min_entropy_bits_per_char must be a "
        "finite number greater than or equal to zero");
  if (!is_between(filter.max_repetition_ratio, 0.0, 1.0))
    throw ConfigError(
        "auto_improve.scheduler.experience_entropy_filter.max_repetition_ratio must be between 0.0 "
        "and 1.0");
}

void check_consolidation(ConsolidationSettings& consolidation) {
  // The two minimums belong together: 8350 tokens * 3 characters * the default margin of 0.8 =
  // 20040 characters. The count of tokens appears in the message alone, so it has to follow when
  // the characters or the default margin change.
  constexpr int least_characters = 20'040, least_tokens = 8350, least_output = 1000;
  auto& language = consolidation.output_language;
  if (language) trim(*language);
  // A language of blanks is the same as none. An unset optional doesn't compare equal to "", so it
  // passes through untouched.
  if (language == "") language.reset();
  if (language && (text::count_code_points(*language) > 40 || text::has_control(*language)))
    throw ConfigError(
        "consolidation.output_language must be a single-line language name of at most 40 "
        "characters with no control characters");

  const double margin = consolidation.input_token_safety_margin;
  // Written as a negated condition so that NaN is refused. This has to come before the budgets
  // below, which are multiplied by the margin.
  if (!(margin > 0 && margin <= 1))
    throw ConfigError(
        "consolidation.input_token_safety_margin must be in (0.0, 1.0] (got {}); it scales the "
        "approximate input-token budget",
        digits(margin));
  const std::uint64_t tokens = consolidation.max_input_tokens;
  // Worked out in double, because three times a large 64-bit count could overflow. 8349 tokens at
  // 0.8 give 20037.6, which is too little and is shown as 20037; 8350 give 20040 and pass.
  const double room = 3.0 * static_cast<double>(tokens) * margin;  // three characters a token
  if (room < least_characters)
    throw ConfigError(
        "consolidation.max_input_tokens must leave at least {} characters for the prompt ({} "
        "tokens at the default input_token_safety_margin) (got {}, which is {} at "
        "input_token_safety_margin = {}); below that the system prompt and page conventions leave "
        "no room for observations. Raise max_input_tokens, or raise input_token_safety_margin "
        "towards 1.0",
        least_characters, least_tokens, tokens, static_cast<std::uint64_t>(room), digits(margin));
  if (consolidation.chunk_input_tokens > tokens)
    throw ConfigError(
        "consolidation.chunk_input_tokens ({}) cannot exceed consolidation.max_input_tokens ({})",
        consolidation.chunk_input_tokens, tokens);
  const double chunk = 3.0 * static_cast<double>(consolidation.chunk_input_tokens) * margin;
  // With chunk_input_tokens at 0 the minimum is 0 as well, so the check below lets it through. Any
  // other value must leave room for the shortest request that a long session can make.
  const std::size_t least_chunk =
      consolidation.chunk_input_tokens > 0 ? knowledge::LongSession::shortest_request() : 0;
  if (chunk < static_cast<double>(least_chunk))
    throw ConfigError(
        "consolidation.chunk_input_tokens must leave at least {} characters for a map stage ({} "
        "tokens at input_token_safety_margin = {} gives {}); raise chunk_input_tokens or "
        "input_token_safety_margin",
        least_chunk, consolidation.chunk_input_tokens, digits(margin),
        static_cast<std::uint64_t>(chunk));
  if (consolidation.max_output_tokens < least_output)
    throw ConfigError(
        "consolidation.max_output_tokens must be at least {} (got {}); below that a structured "
        "consolidation response is unlikely to fit",
        least_output, consolidation.max_output_tokens);
}

void check_limits(const Config& config) {
  if (config.llm_timeout_secs == 0)
    throw ConfigError(
        "llm_timeout_secs must be at least 1 second (got 0); ORVANE_LLM_TIMEOUT_SECS is read in "
        "seconds");
  if (config.bootstrap_max_concurrent == 0)
    throw ConfigError(
        "bootstrap_max_concurrent must be at least 1 (got 0); ORVANE_BOOTSTRAP_MAX_CONCURRENT "
        "counts concurrent runs");
  // Zero background calls are accepted only together with llm_max_concurrent = 0.
  if (config.llm_max_background_per_project == 0 && config.llm_max_concurrent != 0)
    throw ConfigError(
        "llm_max_background_per_project must be at least 1 (got 0); "
        "ORVANE_LLM_MAX_BACKGROUND_PER_PROJECT caps concurrent background calls per project");
  // Both ends are allowed: half a minute and one day of 24 * 3600 seconds.
  if (!is_between<std::uint64_t>(config.llm_quota_cooldown_secs, 30, 86'400))
    throw ConfigError(
        "llm_quota_cooldown_secs must be between {} and {} seconds (got {}); "
        "ORVANE_LLM_QUOTA_COOLDOWN_SECS is read in seconds",
        30, 86'400, config.llm_quota_cooldown_secs);
  if (config.rerank_timeout_secs == 0)
    throw ConfigError(
        "rerank_timeout_secs must be at least 1 second (got 0); ORVANE_RERANK_TIMEOUT_SECS is read "
        "in seconds");
}

// A value that serves two purposes would give the lesser one the rights of the other.
void check_auth(AuthSettings& auth) {
  // Files and shells leave blanks at the ends of tokens. Pepper and password count as they were
  // written.
  for (auto* token : {&auth.bearer_token, &auth.actor_proxy_bearer_token, &auth.recovery_token})
    if (*token) trim(**token);
  // What holds nothing but blanks becomes unset, pepper and password included. The checks below
  // then see either no value or one with some content.
  for (auto* text :
       {&auth.bearer_token, &auth.actor_proxy_bearer_token, &auth.recovery_token,
        &auth.token_pepper, &auth.initial_root_password, &auth.root_issuer, &auth.root_subject})
    if (*text && text::is_blank(**text)) text->reset();

  if (const auto& token = auth.recovery_token) {
    // Measured after the trimming above, so blanks around a token don't help it to reach the 32.
    if (token->size() < 32)
      throw ConfigError("[auth].recovery_token must be at least 32 characters");
    if (account::has_reserved_prefix(*token))
      throw ConfigError("[auth].recovery_token must not use a reserved credential prefix");
  }

  // The values are views into the strings of `auth`, which must not change while the list is in
  // use. The messages give the names and never the values.
  struct Secret {
    std::string_view name, value;
  };
  std::vector<Secret> secrets;
  // The order here decides which name a message puts first. The password is trimmed for the
  // comparison alone: " a " counts as equal to the token "a", yet the setting keeps its blanks.
  for (const auto& [name, value] :
       {std::pair("[auth].bearer_token", &auth.bearer_token),
        {"[auth].actor_proxy_bearer_token", &auth.actor_proxy_bearer_token},
        {"[auth].recovery_token", &auth.recovery_token},
        {"[auth].initial_root_password", &auth.initial_root_password}})
    if (*value) secrets.push_back({name, text::trim(**value)});
  // Comes before the comparison, so two settings that both hold the placeholder get the advice to
  // set a real value, not the one about reuse.
  for (const auto& [name, value] : secrets)
    if (is_placeholder_secret(value))
      throw ConfigError(
          "{} still holds the placeholder from the shipped template; run `orvane "
          "generate-auth-token` and set the real value, or remove the line",
          name);
  // Starting j after i compares each pair once and no value with itself; four secrets make six
  // comparisons.
  for (std::size_t i = 0; i < secrets.size(); ++i)
    for (std::size_t j = i + 1; j < secrets.size(); ++j)
      if (secrets[i].value == secrets[j].value)
        throw ConfigError("{} must differ from {}; reuse would collapse credential classes",
                          secrets[i].name, secrets[j].name);
}

void check_pi(const Config& config) {
  constexpr std::size_t most_tools = 64, longest_name = 128;
  // A list that is set but empty still conflicts with codemode, because what counts is whether the
  // key was given.
  if (const auto& tools = config.pi_direct_tools) {
    if (config.pi_tool_exposure == PiToolExposure::codemode)
      throw ConfigError(
          "pi_direct_tools and pi_tool_exposure = \"codemode\" are mutually exclusive; remove "
          "pi_direct_tools or set pi_tool_exposure = \"direct\"");
    if (tools->size() > most_tools)
      throw ConfigError("pi_direct_tools may list at most {} tools (got {})", most_tools,
                        tools->size());
    for (const std::string& tool : *tools)
      if (!is_between<std::size_t>(tool.size(), 1, longest_name) || !is_word(tool, "_-"))
        throw ConfigError(
            "pi_direct_tools entry `{}` is invalid; tool names must be non-empty, at most {} "
            "characters, and use only ASCII letters, digits, `_`, or `-`",
            tool, longest_name);
  }
  // Called for its exception; the result is dropped and the setting keeps its blanks. Code that
  // needs the path has to take it from checked_pi_tool_overrides.
  if (config.pi_tool_overrides) checked_pi_tool_overrides(*config.pi_tool_overrides);
}

// --- Language models -----------------------------------------------------------------------------

bool is_llm_provider(std::string_view name) {
  return record::find<llm::ProviderKind>(name).has_value();
}

// The label counts from 0, so the second entry of the main list is "llm_fallbacks[1]". in_context
// adds which profile was being checked to an error from the lambda. Provider names are trimmed for
// the check alone, and the list stays as it is.
void check_llm_fallbacks(std::string_view list, const std::vector<FallbackProfile>& fallbacks) {
  for (std::size_t i = 0; i < fallbacks.size(); ++i) {
    const std::string label = fmt::format("{}[{}]", list, i);
    in_context("validating LLM fallback profile " + label, [&] {
      const std::string_view provider = text::trim(fallbacks[i].provider);
      if (provider.empty()) throw ConfigError("{}.provider must not be empty", label);
      if (!is_llm_provider(provider))
        throw ConfigError("{}.provider={} is not one of {}", label, provider, llm::provider_names);
      if (text::is_blank(fallbacks[i].model))
        throw ConfigError("{}.model must not be empty", label);
    });
  }
}

void check_llm_tasks(const std::map<std::string, TaskLlmSettings>& tasks) {
  // Names must match exactly, so llm.Rerank is refused. A new task has to be added here before its
  // section can be used.
  static const std::set<std::string_view> known = {"auto_improve", "bootstrap",    "consolidation",
                                                   "dream",        "experience",   "lint",
                                                   "profile",      "query_answer", "rerank"};
  for (const auto& [name, task] : tasks) {
    if (!known.contains(name)) throw ConfigError("unknown LLM task llm.{}", name);
    const std::string_view provider = text::trim(task.provider);
    if (provider.empty()) throw ConfigError("llm.{}.provider must not be empty", name);
    if (!is_llm_provider(provider))
      throw ConfigError("llm.{}.provider={} is not a supported provider", name, provider);
    check_llm_fallbacks(fmt::format("llm.{}.fallbacks", name), task.fallbacks);
  }
}

}  // namespace

// Judges the text alone and doesn't look at the disk. The NUL is searched for in the whole
// argument, the other rules apply to the trimmed path.
std::string checked_pi_tool_overrides(std::string_view path) {
  const std::filesystem::path trimmed = text::trim(path);
  if (trimmed.empty() || path.find('\0') != path.npos)
    throw ConfigError(
        "pi_tool_overrides must be a non-empty relative path inside the config directory");
  // Going through a path yields its components, so a file named "a..b" is fine, while "../x.json"
  // and even "a/../b" are refused.
  if (trimmed.is_absolute() || std::ranges::count(trimmed, ".."))
    throw ConfigError("pi_tool_overrides `{}` escapes the config directory", trimmed.string());
  return trimmed;
}

// The order decides which of several mistakes is reported. When a check throws, the sections
// before it may already be tidied and the later ones not yet looked at, so the object should not
// be used after that.
void check_config(Config& config) {
  check_run(config.run);
  check_profile(config.profile);
  check_sanitize(config.sanitize);
  check_sessions(config.sessions);
  check_decay(config.decay);
  check_contradiction_band(config.contradiction_band_min, config.contradiction_band_max);
  if (config.search.fts.stopwords) check_stopwords(*config.search.fts.stopwords);
  check_retrieval(config.retrieval);
  check_ingest(config.ingest);
  check_auto_improve(config.auto_improve);
  check_consolidation(config.consolidation);
  check_limits(config);
  check_auth(config.auth);
  check_pi(config);
  check_llm_fallbacks("llm_fallbacks", config.llm_fallbacks);
  check_llm_tasks(config.llm);
}

}  // namespace orvane::cli
