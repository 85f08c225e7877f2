/*
 * Derives from a model's name what a request to it may contain. For OpenAI the first fitting
 * beginning in a table decides; for Claude the name is parsed into family and version, which are
 * then compared with thresholds; Gemini and OpenCode names are matched against fixed parts or
 * whole names. All of them work on a lower-case copy and share no changing state. A name that fits
 * nowhere is no error: it gets the default rules, and a wish for some effort is dropped.
 */
#include "llm/model_rules.h"

#include <algorithm>
#include <charconv>
#include <vector>

#include "base/text.h"

namespace orvane::llm {

using enum ReasoningEffort;

// --- OpenAI --------------------------------------------------------------------------------------

namespace {

// The efforts must stand in the order of the enum, since nearest() searches them by halves. An
// empty list means that no effort is ever sent.
struct OpenAiFamily {
  std::string_view beginning;  // of the name; the first that fits counts
  std::vector<ReasoningEffort> efforts;
  bool reasons = true;
};

// By the maker's own lists of models and rules for jobs. What every reasoning model takes is low,
// medium and high.
const std::vector<OpenAiFamily>& openai_families() {
  // The order matters because the first fit wins: a longer beginning has to stand before a shorter
  // one that it starts with. "gpt-5.1-codex" stops at "gpt-5.1", "gpt-5.3" without "-codex" falls
  // through to "gpt-5.", and "gpt-5-mini" reaches "gpt-5". Were "gpt-5" first, it would catch them
  // all.
  static const std::vector<OpenAiFamily> families = {
      {"gpt-3", {}, false},
      {"gpt-4", {}, false},
      {"chatgpt", {}, false},
      {"gpt-5-chat", {}, false},
      {"gpt-5.1", {none, low, medium, high}},
      {"gpt-5.2", {none, low, medium, high, xhigh}},
      {"gpt-5.3-codex", {low, medium, high, xhigh}},
      {"gpt-5.4", {none, low, medium, high, xhigh}},
      {"gpt-5.", {low, medium, high}},
      {"gpt-5", {minimal, low, medium, high}},
      {"gpt-6.3-astra", {low, medium, high, xhigh, max}},
      {"gpt-6", {low, medium, high}},
      {"o1", {low, medium, high}},
      {"o3", {low, medium, high}},
      {"o4", {low, medium, high}},
  };
  return families;
}

// The least that is no less than the wish, or else the most there is.
std::optional<ReasoningEffort> nearest(const std::vector<ReasoningEffort>& allowed,
                                       ReasoningEffort wish) {
  if (allowed.empty()) return std::nullopt;
  // With low, medium and high allowed, a wish for none gives low, and one for xhigh finds nothing
  // above it and gives high.
  const auto found = std::ranges::lower_bound(allowed, wish);
  return found == allowed.end() ? allowed.back() : *found;
}

}  // namespace

OpenAiRules openai_rules(std::string_view model, std::optional<ReasoningEffort> wish) {
  // Drops whatever stands before the last slash. Without a slash rfind gives npos, which plus 1
  // wraps to 0, so the whole name is kept.
  const std::string name = text::ascii_lower(model.substr(model.rfind('/') + 1));
  for (const OpenAiFamily& family : openai_families()) {
    if (!name.starts_with(family.beginning)) continue;
    if (!family.reasons)
      return {.uses_completion_tokens = false, .takes_temperature = true, .most_tokens = 16'384};
    return {.effort = wish ? nearest(family.efforts, *wish) : std::nullopt};
  }
  // An unknown model is treated as one that reasons: completion tokens, no temperature, and no
  // effort even when one was wished for.
  return {};
}

// --- Claude --------------------------------------------------------------------------------------

namespace {

// Compared member by member in the order declared, so 4.7 comes before 5.0.
struct Version {
  int major = 0, minor = 0;
  auto operator<=>(const Version&) const = default;
};

struct Claude {
  // The order is shared with the list of names in parse_claude and the array in Since, which both
  // go by position. A new family has to be put in the same place in all three.
  enum class Family { opus, sonnet, haiku, fable, mythos } family;
  Version version;
  bool is_preview = false;  // of mythos, which has no number
};

// Takes the letters and digits at the front and the one separator behind them: "opus-4-5" gives
// "opus" and leaves "4-5". Any other character separates, so "4.5" reads like "4-5". At the end of
// the text there is no separator to remove, hence the min; after that every call gives an empty
// word.
std::string_view take_word(std::string_view& text) {
  const auto is_part = [](unsigned char c) { return std::isalnum(c) != 0; };
  const auto end = std::ranges::find_if_not(text, is_part);
  const std::string_view word = text.substr(0, static_cast<std::size_t>(end - text.begin()));
  text.remove_prefix(std::min(word.size() + 1, text.size()));
  return word;
}

// A date is no version.
std::optional<int> version_number(std::string_view word) {
  int number = 0;
  const auto [end, failure] = std::from_chars(word.data(), word.data() + word.size(), number);
  // At most two characters, and all of them digits: "20251101" is too long, and in "5x" the number
  // ends before the word does.
  const bool is_one = !word.empty() && word.size() <= 2 && failure == std::errc() &&
                      end == word.data() + word.size();
  return is_one ? std::optional(number) : std::nullopt;
}

// "claude-opus-4-5-20251101", with or without a vendor before it. Older names had the version
// first; what goes for them goes for models that nobody knows.
std::optional<Claude> parse_claude(std::string_view model) {
  constexpr std::string_view prefix = "claude-";
  const std::string name = text::ascii_lower(model);
  const std::size_t at = name.find(prefix);
  if (at == name.npos) return std::nullopt;
  std::string_view rest = std::string_view(name).substr(at + prefix.size());

  constexpr std::string_view families[] = {"opus", "sonnet", "haiku", "fable", "mythos"};
  // In "claude-3-5-sonnet" the first word is "3", which is no family, so the model counts as
  // unknown.
  const auto family = std::ranges::find(families, take_word(rest));
  if (family == std::end(families)) return std::nullopt;
  Claude claude{.family = static_cast<Claude::Family>(family - std::begin(families)),
                .version = {}};
  const std::string_view major = take_word(rest);
  // The version stays 0.0 for a preview. Code that compares versions has to look at is_preview
  // first, as Since and claude_effort do.
  claude.is_preview = claude.family == Claude::Family::mythos && major == "preview";
  if (claude.is_preview) return claude;
  const auto number = version_number(major);
  if (!number) return std::nullopt;
  // The minor number may be absent or a date: "claude-sonnet-4" and "claude-sonnet-4-20250101" are
  // both 4.0. The major one may not.
  claude.version = {*number, version_number(take_word(rest)).value_or(0)};
  return claude;
}

// From which version on, for each family.
struct Since {
  // Fable and mythos have defaults, so the constants below name three versions, in the order opus,
  // sonnet, haiku, and hold for the other two families from 5.0 on.
  Version opus, sonnet, haiku, fable{5, 0}, mythos{5, 0};

  bool operator()(const Claude& claude) const {
    const Version versions[] = {opus, sonnet, haiku, fable, mythos};
    // A preview passes every threshold, as if it were the newest version.
    return claude.is_preview || claude.version >= versions[static_cast<int>(claude.family)];
  }
};

// Numbers have at most two digits, so nothing lower than 99.99 itself reaches it.
constexpr Version never{99, 99};
constexpr Since takes_effort{{4, 5}, {4, 6}, {5, 5}};
constexpr Since thinks_when_asked{{4, 6}, {4, 6}, {5, 5}};
// These models cannot be forced to use a tool even when no effort is wished for: opus 4.8 still
// can, opus 5.0 cannot.
constexpr Since thinks_unasked{{5, 0}, {5, 0}, {5, 5}};
constexpr Since must_think{{5, 5}, never, never};  // and refuses to be told not to
constexpr Since takes_no_temperature{{4, 7}, {4, 7}, {4, 7}};

ReasoningEffort claude_effort(const Claude& claude, ReasoningEffort wish) {
  // Raises anything below low to low. A wish for none does not get this far, as claude_rules deals
  // with it before.
  const ReasoningEffort effort = std::clamp(wish, low, max);
  const bool is_opus_4_5 = claude.family == Claude::Family::opus && claude.version == Version{4, 5};
  if (is_opus_4_5) return std::min(effort, high);
  // Where xhigh is not known, the next one up takes its place: opus 4.6 gets max, opus 4.7 keeps
  // xhigh.
  const bool has_xhigh = !claude.is_preview && claude.version >= Version{4, 7};
  return effort == xhigh && !has_xhigh ? max : effort;
}

}  // namespace

ClaudeRules claude_rules(std::string_view model, std::optional<ReasoningEffort> wish) {
  const auto claude = parse_claude(model);
  if (!claude) return {};
  // What holds without any wish is settled first, and the returns further down hand it out as it
  // stands or adjusted.
  ClaudeRules rules{.takes_temperature = !takes_no_temperature(*claude),
                    .can_be_forced = !thinks_unasked(*claude)};
  if (!wish || !takes_effort(*claude)) return rules;
  if (*wish == none) {
    // Such a model would refuse the request, so the wish is passed over and thinking is not
    // mentioned. Besides opus from 5.5 on, this goes for fable and mythos.
    if (must_think(*claude)) return rules;
    const bool is_sonnet = claude->family == Claude::Family::sonnet;
    // Sonnet 5.5 gets "between_tools" and still cannot be forced. Sonnet 5.0 gets "disabled", and
    // with its thinking gone it can be forced, although it thinks unasked.
    rules.thinking = is_sonnet && claude->version >= Version{5, 5} ? "between_tools" : "disabled";
    rules.can_be_forced = rules.thinking == "disabled";
    return rules;
  }
  rules.effort = claude_effort(*claude, *wish);
  // Opus 4.5 leaves here: it takes an effort, but thinking is not mentioned, so its temperature
  // and forced tools remain.
  if (!thinks_when_asked(*claude)) return rules;
  rules.thinking = "adaptive";
  rules.can_be_forced = false;
  rules.takes_temperature = false;  // only 1 goes with thinking
  return rules;
}

// --- Gemini --------------------------------------------------------------------------------------

bool gemini_can_skip_thoughts(std::string_view model) {
  const std::string name = text::ascii_lower(model);
  const auto has = [&](std::string_view part) { return name.find(part) != name.npos; };
  // The lite variant is ruled out for the two later versions alone; "gemini-2.5-flash-lite" passes
  // by the first test.
  return has("gemini-2.5-flash") ||
         ((has("gemini-3.5-flash") || has("gemini-3.8-flash")) && !has("-lite"));
}

// --- OpenCode ------------------------------------------------------------------------------------

OpenCodeProtocol opencode_protocol(std::string_view model, bool is_go_plan) {
  // Whole names are compared, not beginnings, so each variant needs its own entry. A name that is
  // in no list, or has a vendor before it, is asked by the chat protocol.
  constexpr std::string_view responses[] = {"gpt-6-astra",
                                            "gpt-6-sol",
                                            "gpt-6.1-sol",
                                            "gpt-6-luna",
                                            "gpt-5.6-sol",
                                            "gpt-5.6-terra",
                                            "gpt-5.6-luna",
                                            "gpt-5.5",
                                            "gpt-5.5-pro",
                                            "gpt-5.4",
                                            "gpt-5.4-pro",
                                            "gpt-5.4-mini",
                                            "gpt-5.4-nano",
                                            "gpt-5.3-codex",
                                            "gpt-5.3-codex-spark",
                                            "gpt-5.2",
                                            "gpt-5.2-codex",
                                            "gpt-5.1",
                                            "gpt-5.1-codex",
                                            "gpt-5.1-codex-max",
                                            "gpt-5.1-codex-mini",
                                            "gpt-5",
                                            "gpt-5-codex",
                                            "gpt-5-nano",
                                            "grok-4.7",
                                            "grok-4.6",
                                            "grok-4.5",
                                            "grok-build-0.1",
                                            "muse-spark-1.3",
                                            "muse-spark-1.2",
                                            "muse-spark-1.3-contributor-free"};
  constexpr std::string_view messages[] = {
      "claude-fable-5-1", "claude-fable-5",    "claude-opus-5-5",   "claude-opus-5",
      "claude-opus-4-8",  "claude-opus-4-7",   "claude-opus-4-6",   "claude-opus-4-5",
      "claude-sonnet-5",  "claude-sonnet-5-5", "claude-sonnet-4-6", "claude-sonnet-4-5",
      "claude-sonnet-4",  "claude-haiku-5-5",  "claude-haiku-4-5",  "qwen3.8-flash",
      "qwen3.7-max",      "qwen3.7-plus",      "qwen3.6-plus",      "qwen3.5-plus"};
  constexpr std::string_view go_responses[] = {"muse-spark-1.3-contributor",
                                               "muse-spark-1.2-contributor"};
  constexpr std::string_view go_messages[] = {"minimax-m2.7", "qwen3.8-max", "minimax-m3"};

  const std::string name = text::ascii_lower(model);
  const auto is_in = [&](const auto& names) { return std::ranges::count(names, name) > 0; };
  // The lists of the Go plan count under that plan alone: "minimax-m3" is asked by messages there
  // and by chat otherwise.
  if (is_in(responses) || (is_go_plan && is_in(go_responses))) return OpenCodeProtocol::responses;
  if (is_in(messages) || (is_go_plan && is_in(go_messages))) return OpenCodeProtocol::messages;
  return OpenCodeProtocol::chat;
}

}  // namespace orvane::llm
