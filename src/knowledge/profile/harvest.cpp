/*
 * Turns new prompts, pages and stack tags of a project into evidence of what its people prefer.
 * `harvest` reads the news in batches; for each batch a fresh `Harvest` collects the evidence,
 * which is then stored together with how far the reading has come. Typed sentences go to the model
 * in groups, with the rules of `find_preference` for those left unjudged; doubtful or pasted text
 * meets the rules alone and is stored with a doubt. All evidence passes `add`, which drops what
 * the settings exclude.
 */
#include "knowledge/profile/harvest.h"

#include <algorithm>
#include <fmt/format.h>
#include <re2/re2.h>

#include "base/text.h"
#include "core/language.h"
#include "core/profile_digest.h"
#include "core/profile_exclusions.h"
#include "core/prompt_parts.h"
#include "core/prompt_words.h"
#include "core/prompts.h"

namespace orvane::knowledge {
namespace {

using profile_evidence::Evidence;
using profile_evidence::Source;

// At most this many go into one call of `judge`: 45 sentences make groups of 20, 20 and 5.
constexpr std::size_t most_in_question = 20;  // sentences

// How sure we are of what rules, a model or a page say, unless they say it.
constexpr double by_rules = 0.5;
// Slightly above `by_rules` and `by_page`, so at equal terms the model's finding weighs more. A
// confidence that comes with the preference itself replaces any of the three.
constexpr double by_model = 0.6;
constexpr double by_page = 0.55;

// Category, languages and confidence are taken from the preference where it has them. Otherwise
// the first two are derived from the statement, and the confidence is the one passed in. The topic
// comes from the statement in either case.
Evidence evidence_of(Source source, std::string reference, const Preference& preference, Micros at,
                     std::optional<std::string> contributor, double confidence) {
  const std::string& statement = preference.statement;
  return {.source = source,
          .reference = std::move(reference),
          .topic = topic_of(statement),
          .category = preference.category.value_or(std::string(category_of(statement))),
          .statement = statement,
          .quote = preference.quote,
          .applies_to = preference.applies_to.value_or(languages_of(statement)),
          .observed_at = at,
          .contributor = std::move(contributor),
          .is_general = preference.is_general,
          .confidence = preference.confidence.value_or(confidence)};
}

// "Is it red again? In all my projects always test first" asks, and then says what holds.
std::vector<std::string> without_questions(std::vector<std::string> sentences) {
  // Cuts up to the last "? ", so the example above leaves "In all my projects always test first".
  // A sentence that merely ends in "?" has no space after it and stays whole.
  for (std::string& sentence : sentences)
    if (const std::size_t at = sentence.rfind("? "); at != sentence.npos) sentence.erase(0, at + 2);
  return sentences;
}

// "What does that mean?", "Is it right?": what stands beside it may be anybody's.
bool asks_about_a_text(std::string_view words) {
  // The word has to stand alone, not inside a longer one, and the question mark has to follow
  // before any full stop, exclamation mark or line break. It is static so that the expression is
  // built once.
  static const RE2 question(fmt::format(R"((?i)(?:^|[^\pL]){}(?:[^\pL.!?\n][^.!?\n]*)?\?)", language::any_of(language::Meaning::weighs)));
  return RE2::PartialMatch(words, question);
}

// Serves one search: the project and the model are held by reference and have to outlive it, and
// the result is moved out at the end.
class Harvest {
 public:
  Harvest(const profile_evidence::Project& project, const ProfileSettings& settings,
          ProfileModel& model)
      : project_(project), exclusions_(settings.do_not_record), model_(model) {}

  // `latest` only dates the stack tags, which have no time of their own. With 0 nothing has been
  // read from the project yet, and the tags are left out.
  std::vector<Evidence> search(const profile_evidence::News& news, Micros latest) {
    std::vector<Sentence> sentences;
    for (const auto& prompt : news.prompts) add_sentences(sentences, prompt);
    for (std::size_t i = 0; i < sentences.size(); i += most_in_question) {
      const auto begin = sentences.begin() + static_cast<std::ptrdiff_t>(i);
      judge({begin, begin + static_cast<std::ptrdiff_t>(
                                std::min(most_in_question, sentences.size() - i))});
    }
    for (const auto& page : news.pages) read(page);
    if (latest > 0)
      for (const std::string_view tag : news.stack) add_stack(tag, latest);
    // A member is not moved by a plain return, so this saves a copy. It also leaves the object
    // without its findings.
    return std::move(found_);
  }

 private:
  // The one way into `found_`. Statement, quote and topic are all checked, so an excluded word in
  // the quote is enough to drop evidence whose statement looks harmless.
  void add(Evidence evidence) {
    if (!exclusions_.cover(evidence.statement, evidence.quote, evidence.topic))
      found_.push_back(std::move(evidence));
  }

  // People are told of these, and settle it by typing them.
  void add_doubts(std::string_view text, std::string_view doubt, const profile_evidence::Prompt& prompt) {
    // No model is asked here, and sentences without a preference leave nothing behind.
    for (const std::string& sentence : sentences_of(text))
      if (const auto found = find_preference(sentence)) {
        Evidence evidence = evidence_of(Source::prompt, "session:" + prompt.session.text(), *found, prompt.at, prompt.owner, by_rules);
        evidence.doubt = doubt;
        add(std::move(evidence));
      }
  }

  // The order matters: injected prompts and those of programs leave nothing at all, and a doubtful
  // prompt or one that asks about a text ends in doubts. Only what remains is collected for
  // `judge`.
  void add_sentences(std::vector<Sentence>& sentences, const profile_evidence::Prompt& prompt) {
    if (is_injected_prompt(prompt.text)) return;
    const std::string words = said_in(prompt.text, Voice::typed);
    if (is_prompt_of_program(words)) return;
    if (prompt.is_doubtful) return add_doubts(words, "filled-in", prompt);
    if (asks_about_a_text(words)) return add_doubts(words, "pasted", prompt);
    // Here the typed words are still good, so just the doubtful parts become doubts and the rest
    // goes on below.
    for (const PromptPart& part : parts_of(prompt.text))
      if (part.voice == Voice::doubtful) add_doubts(part.text, "pasted", prompt);
    // Session, owner and time travel with each sentence, because `judge` gets groups that mix
    // sentences of several prompts.
    for (std::string& sentence : without_questions(sentences_of(words)))
      // What must not be recorded is shown to no model either.
      if (may_be_preference(sentence) && !exclusions_.cover(sentence, sentence, topic_of(sentence)))
        sentences.push_back(
            {std::move(sentence), "session:" + prompt.session.text(), prompt.owner, prompt.at});
  }

  void judge(const std::vector<Sentence>& sentences) {
    // Verdicts and sentences belong together by index, so `classify` has to return one for each,
    // in the same order.
    std::vector<Verdict> verdicts(sentences.size());
    if (model_.model)
      verdicts =
          classify(sentences, {.workspace = project_.workspace, .project = project_.name}, model_);
    for (std::size_t i = 0; i < sentences.size(); ++i) {
      const Sentence& sentence = sentences[i];
      const auto add_it = [&](const Preference& preference, double confidence) {
        add(evidence_of(Source::prompt, sentence.session, preference, sentence.at, sentence.speaker,
                        confidence));
      };
      // A preference is taken as the model gives it, and the rules step in for a sentence left
      // unjudged. Any other verdict adds nothing: the rules do not overrule a model that found no
      // preference.
      if (const auto* preference = std::get_if<Preference>(&verdicts[i]))
        add_it(*preference, by_model);
      else if (std::holds_alternative<Unjudged>(verdicts[i]))
        if (const auto found = find_preference(sentence.text)) add_it(*found, by_rules);
    }
  }

  void read(const profile_evidence::Page& page) {
    const auto rule = ProfileEntry::of(page.path, page.title, page.body, page.frontmatter);
    if (!rule) return;
    const std::string told = rule->told();
    // The statement is cut to its byte limit first and trimmed after, so a cut behind a space
    // leaves none at the end. The quote keeps the full text.
    const std::string statement(text::trim(text::first_bytes(told, longest_statement)));
    if (!is_rule_of_page(page.path, statement)) return;
    // A model that writes "everywhere" speaks for nobody.
    const Preference preference{.statement = statement,
                                .quote = told,
                                .is_general = page.is_by_person && is_about_all_projects(told)};
    add(evidence_of(Source::page, "page:" + page.path, preference, page.at, page.author, by_page));
  }

  void add_stack(std::string_view tag, Micros latest) {
    if (!is_profile_language(tag)) return;
    const std::string name(tag);
    // There is no contributor, since a tag is nobody's words, and the confidence stays at its
    // default. Topic, statement and quote are all the tag itself.
    add({.source = Source::stack,
         .reference = "stack:" + name,
         .topic = name,
         .category = "stack",
         .statement = name,
         .quote = name,
         .applies_to = {name},
         .observed_at = latest});
  }

  const profile_evidence::Project& project_;
  const ProfileExclusions exclusions_;
  ProfileModel& model_;
  std::vector<Evidence> found_;
};

}  // namespace

// `project` is taken by value because its two marks move forward with each batch, while the
// caller's copy stays as it was.
int harvest(Store& store, profile_evidence::Project project, const ProfileSettings& settings,
            ProfileModel& model) {
  const bool is_interactive_only = settings.harvest_prompts == HarvestPrompts::interactive;
  for (int count = 0;;) {
    const profile_evidence::News news = store.read([&](db::Connection& db) {
      return profile_evidence::news(db, project, is_interactive_only);
    });
    // The last prompt and the last page set the marks, which relies on `news` giving them in
    // order. A batch without prompts or pages leaves that mark alone.
    if (!news.prompts.empty()) project.prompts_until = news.prompts.back().arrived;
    if (!news.pages.empty()) project.pages_until = news.pages.back().at;
    const auto found = Harvest(project, settings, model)
                           .search(news, std::max(project.prompts_until, project.pages_until));
    // Checks the news as well as the findings: a batch in which nothing was found still has to be
    // written, or its marks would be lost and it would be read again.
    if (found.empty() && news.prompts.empty() && news.pages.empty()) return count;
    count += store.write("record_profile_harvest", [&](db::Connection& db) {
      const int added = profile_evidence::add(db, project, found, news.pages);
      // Ends the search only with the last batch, in the same write as its evidence.
      if (!news.has_more()) profile_evidence::end_search(db, project);
      return added;
    });
    if (!news.has_more()) return count;
  }
}

}  // namespace orvane::knowledge
