/*
 * Ties the fields of the main settings record to their keys and descriptions, and tells whether
 * the file behind a loaded record has changed since. Sections such as `auth` are single fields
 * here, whose types bring tables of their own. What the loader finds out is kept out of the table,
 * so it can't be set as a key. Two of those fields, `file` and `file_digest`, must be filled in
 * before the check for changes means anything: it reads the file again and compares digests, which
 * agree only if both were made by `digest_of`.
 */
#include "core/settings.h"

#include "base/digest.h"
#include "base/files.h"
#include "base/toml.h"

namespace orvane {

// The argument is there only to choose the overload by its type; its value is ignored. Any value
// of the enum therefore leads to the same list of names.
const record::Names& names_of(PiToolExposure) {
  using enum PiToolExposure;
  // Pairs each enumerator with its text in the settings. A further enumerator needs its pair here,
  // as nothing derives the text from the C++ name.
  static const record::Names names("PiToolExposure", {{direct, "direct"}, {codemode, "codemode"}});
  return names;
}

// Lists the fields that can be set. `optional` goes with the std::optional members, where unset
// differs from every value: `llm_compat_stream` can be true, false or left out. `defaulted` goes
// with the others, whose default is the initializer in the struct. Entries without a description
// are sections. Limits such as "from 30 to 86400" are only words here; no entry takes a bound, so
// whoever changes a check must change the text too.
const record::Table& Config::table() {
  using record::defaulted, record::optional;
  using S = Config;
  // Built on the first call and kept until the program ends, so the returned reference stays
  // valid. C++ runs this initialization once even when several threads arrive together. A new
  // member of the struct needs an entry here, or its key stays unknown to the table. `llm_headers`
  // and the whole `auth` section are marked as holding secrets, because both can carry
  // credentials.
  static const auto table = record::Table::of<S>("Config", {
      defaulted<&S::language>("language")
          .says("Language of what people read in the terminal: en or pt-BR."),
      defaulted<&S::data_dir>("data_dir").says("Directory of the database and the wiki."),
      defaulted<&S::bind>("bind").says("Address on which the server listens."),
      defaulted<&S::tcp_keepalive_secs>("tcp_keepalive_secs")
          .says("Seconds after which an idle connection is probed. 0 is off."),
      defaulted<&S::server_url>("server_url")
          .says("Where commands and hooks reach the server. Follows from bind when unset."),
      optional<&S::server_account>("server_account")
          .says("Account of this machine under which your own server runs, where it is another than yours."),
      optional<&S::release_base_url>("release_base_url")
          .says("Where `upgrade` looks for releases, in place of the usual address."),
      defaulted<&S::base_path>("base_path")
          .says("Path below which a reverse proxy serves everything, such as /memory."),
      defaulted<&S::log_level>("log_level")
          .says("What is logged: error, warn, info, debug or trace."),
      optional<&S::llm_provider>("llm_provider")
          .says("Provider of the language model: anthropic, openai, gemini, vertex, openai-compat, "
                "openai-oauth, codex, copilot, anthropic-oauth, opencode or cursor. None when "
                "unset."),
      optional<&S::llm_model>("llm_model").says("Model. The provider's default when unset."),
      optional<&S::llm_base_url>("llm_base_url").says("Endpoint; openai-compat needs one."),
      defaulted<&S::llm_compat_strict>("llm_compat_strict")
          .says("openai-compat: asks for answers that follow a JSON schema strictly."),
      defaulted<&S::llm_compat_disable_thinking>("llm_compat_disable_thinking")
          .says("openai-compat: asks the model not to think before it answers."),
      optional<&S::llm_compat_stream>("llm_compat_stream")
          .says("openai-compat: value of the request's `stream`, which is left out when unset."),
      defaulted<&S::llm_timeout_secs>("llm_timeout_secs")
          .says("Seconds that a request to the language model may take. At least 1."),
      defaulted<&S::llm_request_metadata_headers>("llm_request_metadata_headers")
          .says("openai-compat: headers tell the endpoint which job and project a request is for."),
      defaulted<&S::bootstrap_max_concurrent>("bootstrap_max_concurrent")
          .says("How many projects are bootstrapped at once. At least 1."),
      defaulted<&S::llm_max_concurrent>("llm_max_concurrent")
          .says("How many requests to language models run at once. 0 sets no limit."),
      defaulted<&S::llm_max_background_per_project>("llm_max_background_per_project")
          .says("How many of these may be background jobs of one project. At least 1."),
      optional<&S::llm_reasoning_effort>("llm_reasoning_effort")
          .says("How hard the model thinks: none, minimal, low, medium, high, xhigh, max, ultra or "
                "persistent. The model decides when unset."),
      optional<&S::llm_api_key_file>("llm_api_key_file")
          .says("openai-compat: file that holds the API key, relative to the data directory."),
      defaulted<&S::llm_headers>("llm_headers").holds_secrets()
          .says("Extra HTTP headers of every request: \"Name: Value\"."),
      defaulted<&S::llm_fallbacks>("llm_fallbacks")
          .says("Providers that are tried in order when the first one fails."),
      defaulted<&S::llm>("llm")
          .says("Providers of single tasks: consolidation, bootstrap, auto_improve, experience, "
                "dream, lint, profile, rerank, query_answer."),
      defaulted<&S::llm_quota_cooldown_secs>("llm_quota_cooldown_secs")
          .says("Seconds for which a provider without credit is passed over, from 30 to 86400."),
      defaulted<&S::consolidate_on_session_end>("consolidate_on_session_end")
          .says("Turns each session into wiki pages when it ends."),
      defaulted<&S::capture_assistant>("capture_assistant")
          .says("Keeps the last answer of the agent in each turn."),
      defaulted<&S::assistant_excerpt_max_bytes>("assistant_excerpt_max_bytes")
          .says("How many bytes of that answer, at most 16384."),
      defaulted<&S::backfill_on_start>("backfill_on_start")
          .says("Imports what agents remember of a project when it is new here."),
      defaulted<&S::run_autowire>("run_autowire")
          .says("`run` installs missing hooks and MCP entries when an agent is first started."),
      defaulted<&S::run>("run"),
      defaulted<&S::claude_true_yolo>("claude_true_yolo").says("Has no effect any more."),
      defaulted<&S::pi_tool_exposure>("pi_tool_exposure")
          .says("How Pi sees the tools: direct, or codemode to save room in its prompts."),
      optional<&S::pi_direct_tools>("pi_direct_tools")
          .says("Tools that Pi always sees; it has to search for the others. Not with codemode."),
      optional<&S::pi_tool_overrides>("pi_tool_overrides")
          .says("JSON file beside this one with other descriptions of the tools for Pi."),
      defaulted<&S::strip_root_combinators>("strip_root_combinators")
          .says("Describes tools without anyOf, oneOf and allOf at the top, which some clients "
                "refuse."),
      defaulted<&S::gemini_safe_schemas>("gemini_safe_schemas")
          .says("Describes tools in the subset of JSON Schema that Gemini takes."),
      optional<&S::reranker>("reranker")
          .says("Puts the best hits first: local, llm or decisions-choice. Off when unset."),
      defaulted<&S::rerank_timeout_secs>("rerank_timeout_secs")
          .says("Seconds that reranking may take. At least 1."),
      optional<&S::embedding_provider>("embedding_provider")
          .says("Provider of embeddings. The built-in model when unset, none at all with "
                "\"none\"."),
      optional<&S::embedding_model>("embedding_model").says("Model for embeddings."),
      optional<&S::embedding_dim>("embedding_dim")
          .says("Number of dimensions that the model gives."),
      optional<&S::embedding_base_url>("embedding_base_url")
          .says("Endpoint for embeddings; openai-compat needs one."),
      optional<&S::embedding_query_prefix>("embedding_query_prefix")
          .says("Text before every query that is embedded, blanks included."),
      optional<&S::embedding_document_prefix>("embedding_document_prefix")
          .says("Text before every page that is embedded, blanks included."),
      defaulted<&S::decay>("decay"),
      defaulted<&S::maintenance>("maintenance"),
      defaulted<&S::sessions>("sessions"),
      defaulted<&S::contradiction_band_min>("contradiction_band_min")
          .says("Pages at least this similar may contradict each other, from 0 to 1."),
      defaulted<&S::contradiction_band_max>("contradiction_band_max")
          .says("Pages at least this similar say the same."),
      defaulted<&S::dream>("dream"),
      defaulted<&S::retrieval>("retrieval"),
      defaulted<&S::search>("search"),
      defaulted<&S::slots>("slots"),
      defaulted<&S::consolidation>("consolidation"),
      defaulted<&S::query_answer>("query_answer"),
      defaulted<&S::auto_improve>("auto_improve"),
      defaulted<&S::handoff>("handoff"),
      defaulted<&S::recovery>("recovery"),
      defaulted<&S::profile>("profile"),
      defaulted<&S::sanitize>("sanitize"),
      defaulted<&S::auth>("auth").holds_secrets(),
      defaulted<&S::auto_scope>("auto_scope"),
      defaulted<&S::routing>("routing"),
      defaulted<&S::hook_spool>("hook_spool"),
      defaulted<&S::capture>("capture"),
      defaulted<&S::ingest>("ingest"),
      defaulted<&S::hook_rate_per_sec>("hook_rate_per_sec")
          .says("How many hook events a second the server takes from one caller. 0 sets no limit."),
      defaulted<&S::hook_rate_burst>("hook_rate_burst")
          .says("How many hook events may come at once. 0 means as many as in a second."),
      defaulted<&S::allowed_hosts>("allowed_hosts").also_as(record::comma_text)
          .says("Host names by which the server may be called."),
      defaulted<&S::cors_allow_origins>("cors_allow_origins").also_as(record::comma_text)
          .says("Web sites whose pages may call /api/v1 from a browser."),
      defaulted<&S::admission_webhooks>("admission_webhooks")
          .says("Outside services that are asked or told before memory changes."),
  });
  return table;
}

// Hashes the parsed settings instead of the text, so that a new comment or other spacing leaves
// the digest as it was. `log_level = "info"` and `log_level = "info"  # quiet` give the same
// digest, while `log_level = "debug"` gives another. Changing how the values are written as JSON
// changes the digests as well, so one that was made before would no longer match.
std::string Config::digest_of(std::string_view text) {
  try {
    // The JSON is only a uniform way to write down the parsed values for hashing; it is not kept.
    return digest::sha256_hex(json::write(toml::parse(text)));
  } catch (const toml::ParseError&) {
    // Text that isn't valid TOML still gets a digest, of its bytes as they stand. Here even a
    // changed comment or blank counts. A file that breaks after loading is thus told as changed
    // and not thrown as an error.
    return digest::sha256_hex(text);
  }
}

// Reads and parses the file anew on each call and keeps nothing, so the answer holds for that
// moment only and each call costs a read. The record itself is not updated: it goes on answering
// true until the file says the same again or the settings are loaded anew.
bool Config::has_changed() const {
  if (file_digest.empty()) return false;  // these come from no file
  try {
    // A missing file is no error: the text that stands in for it goes through the same digest, and
    // the comparison decides. Both sides have to come from `digest_of`; a plain hash of the file
    // would differ even where nothing was edited.
    return digest_of(files::read_if_exists(file).value_or("")) != file_digest;
  } catch (const std::exception&) {
    // Any standard exception from reading or hashing ends here, beyond the parse errors that
    // `digest_of` handles itself. A caller can't tell "unchanged" from "unreadable" by the result.
    return false;  // whoever may not read it can't tell
  }
}

}  // namespace orvane
