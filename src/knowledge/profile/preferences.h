// Which sentences state how somebody likes to work. Rules find them, in each language that core/languages/ has;
// where there is a language model, it has the last word on what they let through
// (sentence_classifier.h).
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/spoken_text.h"

namespace orvane::knowledge {

struct Preference {
  std::string statement;    // one line
  std::string quote;        // the words that it is made from
  bool is_general = false;  // said of all projects
  // Judged by a model; else they follow from the statement.
  std::optional<double> confidence{};  // 0 to 1
  std::optional<std::string> category{};
  std::optional<std::vector<std::string>> applies_to{};  // languages; none for all
};
constexpr std::size_t longest_statement = 400;  // bytes: a sentence counts as a whole, or not at all
// What a model says, on one line of at most so many bytes.
std::string cut_to_line(std::string_view text, std::size_t longest);

// Whether a text has a word that rules have. Costs next to nothing.
bool names_rule(const SpokenText& spoken);
// Whether to ask a model, which costs money. Lets odd phrases pass.
bool may_be_preference(std::string_view sentence);
std::optional<Preference> find_preference(std::string_view sentence);
// Whether a page of a project tells a rule with its `statement`, rather than what happened once.
bool is_rule_of_page(std::string_view path, std::string_view statement);

// "in all my projects". "Everywhere" nearly always means all files here.
bool is_about_all_projects(std::string_view text);
// "in this repo", "here": says nothing of others.
bool is_about_one_project(std::string_view text);

// A program asks for a certain answer: nobody's words.
bool is_prompt_of_program(std::string_view text);

// --- What a statement is about -------------------------------------------------------------------

// Its topic_key, without the reason: "Use pnpm because it is fast" is about pnpm.
std::string topic_of(std::string_view statement);

// One of profile_categories.
std::string_view category_of(std::string_view statement);

// That a profile has entries for: "rust", "csharp".
bool is_profile_language(std::string_view tag);
std::vector<std::string> languages_of(std::string_view statement);
// What a model says of them: known ones, each once.
std::vector<std::string> known_languages(const std::vector<std::string>& tags);

}  // namespace orvane::knowledge
