#include "knowledge/profile/preferences.h"

#include <algorithm>
#include <fmt/format.h>
#include <re2/re2.h>

#include "base/text.h"
#include "core/language.h"
#include "core/prompt_words.h"
#include "core/topic_words.h"

namespace orvane::knowledge {
namespace {

using language::Meaning;
using language::says;

// "Always" and "never" open an order, or stand right behind who is to follow it: "in all my projects never delete migrations".
// "CI always fails" tells what happens, and "write a page that tells users to always log in" is a task.
bool opens_order(std::string_view sentence) {
  static const re2::RE2 opening(fmt::format(
      R"((?i)(?:^\W*|[,;:.!?(–—]\s*|(?:^|[^\pL])(?:{0}|{1}|{2}|{3}|{6}),?\s+)(?:{4}|{5})(?:[^\pL]+([\pL'’]+)|\W*$))",
      language::any_of(Meaning::everywhere), language::any_of(Meaning::i), language::any_of(Meaning::must),
      language::any_of(Meaning::joins), language::any_of(Meaning::always), language::any_of(Meaning::never),
      language::any_of(Meaning::opener)));
  std::string verb;
  if (re2::RE2::PartialMatch(sentence, opening, &verb)) {
    const bool tells = verb.ends_with('s') && !verb.ends_with("ss");  // "always fails"
    return verb.empty() || (!tells && !topic_words(verb).empty()) || says(SpokenText(verb), Meaning::deed);
  }
  // "Before each commit always run the tests"
  static const re2::RE2 behind_case(fmt::format(R"((?i)^\W*{0}\s[^,;:]*\s(?:{1}|{2})\s+{3}(?:$|[^\pL]))", language::any_of(Meaning::in_case),
                                                language::any_of(Meaning::always), language::any_of(Meaning::never),
                                                language::any_of(Meaning::deed)));
  if (re2::RE2::PartialMatch(sentence, behind_case)) return true;
  // "Você nunca deve empurrar na sexta"
  static const re2::RE2 before_must(fmt::format(R"((?i)(?:^\W*|[,;:.!?(–—]\s*|(?:^|[^\pL]){0},?\s+)\pL+\s+(?:{1}|{2})\s+{3}(?:$|[^\pL]))",
                                                language::any_of(Meaning::everywhere), language::any_of(Meaning::always),
                                                language::any_of(Meaning::never), language::any_of(Meaning::must)));
  if (re2::RE2::PartialMatch(sentence, before_must)) return true;
  // "Documente sempre os componentes", "benutze immer pnpm"
  static const re2::RE2 behind_verb(fmt::format(
      R"((?i)(?:^\W*|[,;:.!?(–—]\s*|(?:^|[^\pL]){0},?\s+)(?:{1}|\pL+e)\s+{2}(?:$|[^\pL]))",
      language::any_of(Meaning::everywhere), language::any_of(Meaning::deed), language::any_of(Meaning::always)));
  return language::of(SpokenText(sentence)) != "en" && re2::RE2::PartialMatch(sentence, behind_verb);
}

bool names_deed(std::string_view sentence, const SpokenText& spoken) {
  const bool has_adverb = says(spoken, Meaning::always) || says(spoken, Meaning::never);
  if (says(spoken, Meaning::everywhere) && says(spoken, Meaning::must) && !has_adverb) return true;  // "every page needs a title"
  return says(spoken, Meaning::rather) || says(spoken, Meaning::lasting) || (has_adverb ? opens_order(sentence) : says(spoken, Meaning::deed));
}

// An agent has these itself. Switching one off is about the task at hand.
bool is_about_task(const SpokenText& spoken) {
  return says(spoken, Meaning::tool) && !says(spoken, Meaning::everywhere) &&
         (is_negative(spoken.words()) || says(spoken, Meaning::off));
}

// Copied from code, logs or the output of a tool: emphasised, or with a line of a file, "src/main.rs:42".
bool is_copied(std::string_view sentence) {
  static const re2::RE2 line_of_file(
      R"((?:^|\s)[^\s.][^\s]*\.[A-Za-z0-9]{1,6}:[0-9]+(?:-\S*)?[^\pL\pN\s]*(?:\s|$)|\S\.[A-Za-z0-9]{1,6}\W.*\b(?:line|linha|Zeile) \d)");
  return sentence.find("**") != sentence.npos || sentence.find("__") != sentence.npos ||
         re2::RE2::PartialMatch(sentence, line_of_file);
}

// A page that begins with nothing but links is a list of others.
bool begins_with_links(std::string_view text) {
  const auto sentences = sentences_of(text);
  if (sentences.empty()) return false;
  std::string_view rest = sentences.front();
  std::string words;
  bool has_link = false;
  while (true) {
    const std::size_t begin = rest.find("[[");
    const std::size_t end = begin == rest.npos ? rest.npos : rest.find("]]", begin);
    if (end == rest.npos) break;
    words += rest.substr(0, begin);
    words += ' ';
    rest.remove_prefix(end + 2);
    has_link = true;
  }
  words += rest;
  return has_link && SpokenText(words).word_count() < 3;
}

// "2024-05-17" or "17/05/2024", outside of parentheses.
bool has_date(std::string_view text) {
  static const re2::RE2 date(
      R"((?:^|[^0-9/-])(?:\d{4}[-/]\d\d?[-/]\d\d?|\d\d?[-/]\d\d?[-/]\d{4})(?:[^0-9/-]|$))");
  std::string outside;
  int depth = 0;
  for (const char c : text) {
    if (c == '(') ++depth;
    if (depth == 0) outside += c;
    if (c == ')' && depth > 0) --depth;
  }
  return re2::RE2::PartialMatch(outside, date);
}

}  // namespace

std::string cut_to_line(std::string_view text, std::size_t longest) {
  return std::string(text::trim(text::first_bytes(text::collapse_white_space(text), longest)));
}

bool names_rule(const SpokenText& spoken) {
  for (const Meaning meaning : {Meaning::always, Meaning::never, Meaning::lasting, Meaning::rather, Meaning::everywhere})
    if (says(spoken, meaning)) return true;
  return false;
}

bool may_be_preference(std::string_view sentence) {
  const SpokenText spoken(without_quotations(sentence));
  return names_rule(spoken) && !leaves_open(sentence) && !is_copied(sentence) && !is_about_task(spoken);
}

std::optional<Preference> find_preference(std::string_view sentence) {
  constexpr std::size_t fewest_words = 3;
  if (sentence.find('?') != sentence.npos || sentence.size() > longest_statement ||
      !may_be_preference(sentence))
    return std::nullopt;
  const SpokenText spoken(sentence);
  if (spoken.word_count() < fewest_words || !names_deed(sentence, spoken)) return std::nullopt;
  return Preference{.statement = std::string(sentence),
                    .quote = std::string(sentence),
                    .is_general = says(spoken, Meaning::everywhere)};
}

bool is_rule_of_page(std::string_view path, std::string_view statement) {
  const SpokenText spoken(statement);
  if (begins_with_links(statement) || (has_date(statement) && !names_rule(spoken))) return false;
  if (path.starts_with("_rules/") || path.starts_with("procedures/")) return true;
  return names_rule(spoken) && names_deed(statement, spoken);
}

bool is_about_all_projects(std::string_view text) {
  return says(SpokenText(text), Meaning::everywhere);
}

bool is_about_one_project(std::string_view text) {
  const SpokenText spoken(text);
  return says(spoken, Meaning::here) && !says(spoken, Meaning::everywhere);
}

bool is_prompt_of_program(std::string_view text) {
  return says(SpokenText(text), Meaning::exactly);
}

}  // namespace orvane::knowledge
