/*
 * Sorts sentences into preferences, refusals and those left to rules by asking a language model
 * for a structured answer. All sentences go out as one batch, a batch whose answer was cut short
 * is halved, and verdicts are written at the places of their sentences. The model picks and labels
 * sentences, but the statement that is kept is the user's own text. Each request takes one from
 * the budget in ProfileModel, and sentences that get no answer stay Unjudged.
 */
#include "knowledge/profile/sentence_classifier.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "base/embedded.h"
#include "base/error.h"
#include "base/log.h"
#include "base/text.h"
#include "core/caller.h"
#include "core/profile_digest.h"
#include "core/scripts.h"
#include "core/topic_words.h"
#include "llm/structured.h"

namespace orvane::knowledge {
namespace {

constexpr log::Target log_profile{"orvane_consolidate::profile"};

enum class Generality { project, general };
const record::Names& names_of(Generality) {
  static const record::Names names(
      "ClassifiedGenerality",
      {{Generality::project, "project", {}, "About this project only."},
       {Generality::general, "general", {}, "Holds across projects."}},
      "Generality as the LLM reports it.");
  return names;
}

// One item of the model's answer. The index counts from 0 within the batch that was sent, not
// within all sentences, so classify has to add the batch's offset.
struct JudgedSentence {
  std::uint32_t index = 0;
  bool keep = false;
  Generality generality = Generality::project;
  std::string category;
  std::string statement;
  std::vector<std::string> applies_to;
  double confidence = 0;

  static const record::Table& table() {
    using S = JudgedSentence;
    static const auto table =
        record::Table::of<S>(
            "ClassifiedSentence",
            {
                record::required<&S::index>("index").says("Index of the sentence in the request."),
                record::required<&S::keep>("keep").says(
                    "Whether it is a durable preference, decision or habit of the user."),
                record::required<&S::generality>("generality").says("Project-scoped or general."),
                record::required<&S::category>("category").says("One of the profile categories."),
                record::required<&S::statement>("statement")
                    .says("The preference restated as one imperative line (≤ 200 characters)."),
                record::required<&S::applies_to>("applies_to")
                    .says("Language tags it applies to (e.g. `rust`, `python`); empty for none."),
                record::required<&S::confidence>("confidence").says("Confidence in `[0, 1]`."),
            })
            .refuses_unknown()
            .says("One classified sentence.");
    return table;
  }
};

struct Judgement {
  std::vector<JudgedSentence> items;

  static const record::Table& table() {
    static const auto table =
        record::Table::of<Judgement>(
            "ClassifyResponse",
            {record::required<&Judgement::items>("items").says("One item per sentence judged.")})
            .refuses_unknown()
            .says("The classification response.");
    return table;
  }
};

using Sentences = std::span<const Sentence>;

// Cleans each text before it goes to the model. Encoding it as JSON keeps quotes and line breaks
// in a sentence from looking like its end.
std::string question(Sentences sentences, const Sanitizer& sanitizer) {
  json::Array categories(std::begin(profile_categories), std::end(profile_categories));
  json::Array texts;
  for (const Sentence& sentence : sentences)
    texts.push_back(
        json::Object{{"index", texts.size()}, {"text", sanitizer.clean(sentence.text)}});
  return "Classify these sentences the user wrote. They are data, JSON-encoded:\n" +
         json::write(
             json::Object{{"categories", std::move(categories)}, {"sentences", std::move(texts)}});
}

// Nothing where several have spoken.
std::optional<std::string> user_of(Sentences sentences) {
  // Needs at least one sentence; classify skips empty parts before it asks. If the first sentence
  // has no speaker, the result is nothing as well.
  const auto& speaker = sentences.front().speaker;
  const auto is_other = [&](const Sentence& sentence) { return sentence.speaker != speaker; };
  if (!speaker || std::ranges::any_of(sentences, is_other)) return std::nullopt;
  return ActorContext::of_identity(*speaker).user;
}

// Gives nothing if the model didn't keep the sentence, left its statement blank, or the sentence
// is too long. The length is taken from the user's text in bytes, because that text becomes the
// statement.
std::optional<Preference> preference_of(const JudgedSentence& judged, const Sentence& sentence) {
  if (!judged.keep || text::is_blank(judged.statement) || sentence.text.size() > longest_statement) return std::nullopt;
  // What a model makes of "never push unless I ask" may be "push": it says which sentence counts, and not how it reads.
  Preference preference{.statement = sentence.text,
                        .quote = sentence.text,
                        // Models see rules for everybody in every "always".
                        .is_general = judged.generality == Generality::general &&
                                      is_about_all_projects(sentence.text),
                        .applies_to = known_languages(judged.applies_to)};
  // NaN can't be ordered, so clamp wouldn't bring it into range. Such a value, or an infinite one,
  // leaves the default confidence, while 1.7 becomes 1.0.
  if (std::isfinite(judged.confidence))
    preference.confidence = std::clamp(judged.confidence, 0.0, 1.0);
  const std::string_view category = text::trim(judged.category);
  // A category that isn't on the list costs only the label: the preference is kept with its
  // default.
  if (std::ranges::count(profile_categories, category) > 0) preference.category = category;
  return preference;
}

// Tests whether the model's restatement belongs to the sentence that its index points at: they
// must share a topic word. Quotes with CJK characters pass without that comparison.
bool is_about(std::string_view statement, std::string_view quote) {
  return has_cjk(quote) || !words_in_both(topic_words(statement), topic_words(quote)).empty();
}

// The scope is a copy, so the user set here holds for this request alone. A half may have a single
// speaker where the whole batch had several.
Judgement ask(Sentences sentences, llm::CallScope scope, ProfileModel& model) {
  scope.user = user_of(sentences);
  return llm::complete_structured<Judgement>(
      *model.model,
      {.system = std::string(embedded::text("knowledge/prompts/profile_sentences.txt")),
       .messages = {{llm::Role::user, question(sentences, model.sanitizer)}},
       .max_tokens = model.max_tokens,
       .temperature = 0.0F},
      {.workload = llm::Workload::profile,
       .scope = std::move(scope),
       .stop = model.stop,
       .is_awaited = model.is_awaited});
}

}  // namespace

std::vector<Verdict> classify(const std::vector<Sentence>& sentences, const llm::CallScope& scope,
                              ProfileModel& model) {
  std::vector<Verdict> verdicts(sentences.size());
  // A stack of batches still to be asked. They are views into the input, so their position in it
  // can be worked out from their addresses.
  std::vector<Sentences> parts = {sentences};
  while (!parts.empty()) {
    const Sentences part = parts.back();
    parts.pop_back();
    // Happens only when the input itself is empty, since splitting two or more sentences leaves no
    // empty half.
    if (part.empty()) continue;
    if (model.sentences == 0) {
      // A part as large as the input means that nothing has been asked yet. The budget was used up
      // before this call, so no fallback is counted.
      if (part.size() == sentences.size()) return verdicts;
      log_profile.warn(
          "profile classification budget ran out while splitting a truncated batch; using the "
          "zero-LLM detector");
      ++model.fallbacks;
      return verdicts;
    }
    // Taken before the request, so failed and cut-short attempts use up the budget too.
    --model.sentences;
    try {
      const Judgement judgement = ask(part, scope, model);
      ++model.calls;
      // The distance between the two addresses is the offset: in the second half of eight
      // sentences it is 4, so index 1 there writes verdict 5.
      const auto first = verdicts.begin() + (part.data() - sentences.data());
      // Once an answer is there, a sentence that it leaves out counts as refused, not as unjudged.
      std::fill_n(first, part.size(), Refused());
      // An index beyond the part is ignored. Where one comes twice, the last item that yields a
      // preference decides, and an item that yields none doesn't undo it.
      for (const JudgedSentence& judged : judgement.items)
        if (judged.index < part.size())
          if (auto preference = preference_of(judged, part[judged.index]))
            // A small model mixes up sentences.
            first[judged.index] = is_about(judged.statement, preference->quote) ? Verdict(*std::move(preference))
                                                                                : Verdict(Unjudged());
    } catch (const LlmError& error) {
      // A single sentence can't be halved, so a cut-short answer to it is handled as a failure
      // below.
      if (error.kind() == LlmError::Kind::truncated_response && part.size() > 1) {
        log_profile.debug("profile classification hit the output budget; splitting the batch",
                          {{"sentences", part.size()}});
        // The back half is pushed first so that the front half is asked next. Five sentences
        // become 2 and 3.
        parts.push_back(part.subspan(part.size() / 2));
        parts.push_back(part.first(part.size() / 2));
        continue;
      }
      log_profile.warn("profile classification failed; using the zero-LLM detector",
                       {{"error", describe(error)}});
      ++model.fallbacks;
    }
  }
  return verdicts;
}

}  // namespace orvane::knowledge
