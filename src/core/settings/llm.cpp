/*
 * Describes the language model sections of the configuration as data. Each settings struct gets a
 * table that ties keys to members and carries their help texts, and ReasoningEffort gets a list of
 * its spellings. Tables and lists are built on the first call and the same object is handed out
 * afterwards. The initial values stand as member initialisers in the header, not here.
 */
#include "core/settings/llm.h"

namespace orvane {

using record::defaulted;
using record::optional;

// The argument only picks the overload by its type; its value is not read. An enumerator added to
// the enum needs a row here too, as the compiler does not compare the two.
const record::Names& names_of(ReasoningEffort) {
  using enum ReasoningEffort;
  static const record::Names names("ReasoningEffort", {
      {none, "none"},
      {minimal, "minimal"},
      {low, "low"},
      {medium, "medium"},
      {high, "high"},
      {xhigh, "xhigh"},
      {max, "max"},
      {ultra, "ultra"},
      {persistent, "persistent"},
  });
  return names;
}

const record::Table& FallbackProfile::table() {
  using S = FallbackProfile;
  // Unlike the model of a task, this one is no std::optional: a fallback can't lean on the
  // provider's default.
  static const auto table = record::Table::of<S>("FallbackProfile", {
      defaulted<&S::provider>("provider").says("Provider, by the names of llm_provider."),
      defaulted<&S::model>("model").says("Model. There is no default."),
      optional<&S::base_url>("base_url").says("Endpoint; openai-compat needs one."),
      optional<&S::api_key_env>("api_key_env")
          .says("Name of the environment variable that holds the API key."),
      defaulted<&S::headers>("headers").holds_secrets()
          .says("Extra HTTP headers, over those of llm_headers: \"Name: Value\"."),
  });
  return table;
}

const record::Table& TaskLlmSettings::table() {
  using S = TaskLlmSettings;
  // Refusing unknown keys is asked for on this table, but not on that of FallbackProfile.
  static const auto table = record::Table::of<S>("TaskLlmSettings", {
      defaulted<&S::provider>("provider")
          .says("Provider of this task, by the names of llm_provider."),
      optional<&S::model>("model").says("Model. The provider's default when unset."),
      optional<&S::base_url>("base_url").says("Endpoint. The global one does not apply to a task."),
      optional<&S::api_key_env>("api_key_env")
          .says("Name of the environment variable that holds the API key."),
      defaulted<&S::headers>("headers").holds_secrets()
          .says("Extra HTTP headers, over those of llm_headers: \"Name: Value\"."),
      defaulted<&S::fallbacks>("fallbacks")
          .says("Providers that are tried in order when this one fails."),
  }).refuses_unknown();
  return table;
}

const record::Table& ConsolidationSettings::table() {
  using S = ConsolidationSettings;
  // Read together, the defaults give 100000 times 0.8, or 80000 input tokens, which is about
  // 240000 characters at three each. The limits in the texts are plain words, so the wording has
  // to follow when a limit changes.
  static const auto table = record::Table::of<S>("ConsolidationSettings", {
      defaulted<&S::verbatim_residue>("verbatim_residue")
          .says("Adds error lines, paths and the like from observations that did not fit into the "
                "prompt."),
      defaulted<&S::max_input_tokens>("max_input_tokens")
          .says("Roughly how many tokens one request may take in, at three characters each."),
      defaulted<&S::max_output_tokens>("max_output_tokens")
          .says("How many tokens an answer may have. At least 1000."),
      defaulted<&S::chunk_input_tokens>("chunk_input_tokens")
          .says("Reads a long session in pieces of this many tokens instead of clipping it. 0 is "
                "off."),
      defaulted<&S::input_token_safety_margin>("input_token_safety_margin")
          .says("Share of the input that is really used, above 0 and up to 1: lower for text that "
                "packs fewer characters into a token."),
      optional<&S::output_language>("output_language")
          .says("Language of generated pages (\"English\"). That of the session when unset."),
  });
  return table;
}

const record::Table& QueryAnswerSettings::table() {
  using S = QueryAnswerSettings;
  // Unset means no limit, so no number is set aside for that, unlike chunk_input_tokens, where 0
  // means off.
  static const auto table = record::Table::of<S>("QueryAnswerSettings", {
      optional<&S::max_context_tokens>("max_context_tokens")
          .says("How many tokens of evidence an answer may rest on. No limit when unset."),
  });
  return table;
}

}  // namespace orvane
