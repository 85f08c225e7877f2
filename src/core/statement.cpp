/*
 * Reads a sentence as a list of claims and compares two such lists. Sentence cleans the text,
 * notes how far it reaches and cuts it into clauses; claim_of turns a clause into stems, a
 * negation and, where it can, a choice or purpose. Statement::of joins these, and relate and
 * may_exclude compare the stems, not the text. The steps in Sentence depend on their order, since
 * each works on what the last one left.
 */
#include "core/statement.h"

#include <algorithm>
#include <fmt/ranges.h>
#include <re2/re2.h>

#include "base/text.h"
#include "core/alternatives.h"
#include "core/language.h"
#include "core/stem.h"

namespace orvane {
namespace {

using language::Meaning;

// The clauses of a sentence, each as words without accents.
struct Clause {
  std::vector<std::string> words;
  bool is_aside = false;
};

class Sentence {
 public:
  // The answer is found by its punctuation, so it goes before the marks are replaced. The language
  // is taken from the whole sentence, as a single clause may be too short to show it.
  explicit Sentence(std::string_view text) {
    static const re2::RE2 answer(fmt::format(R"((?i)^\W*(?:{}|{})\s*[,;:!.–—]\s*)", language::any_of(Meaning::agreed),
                                             language::any_of(Meaning::refused)));
    static const re2::RE2 rather(R"((?i)\b(prefer\s+\S+(?:\s+\S+)?\s+)over\b)");
    // A mark cuts only before white space or the end, so "node.js" stays in one clause.
    static const re2::RE2 mark(R"([,;:()–—.!?]+(?:\s|$))");
    std::string told(text);
    re2::RE2::Replace(&told, answer, "");  // "No, use pnpm": for whoever did otherwise
    re2::RE2::Replace(&told, rather, R"(\1instead of)");
    language_ = language::of(SpokenText(told));
    re2::RE2::GlobalReplace(&told, mark, "\n");
    for (const std::string_view part : text::split(told, '\n')) add(std::string(SpokenText(part).words()));
  }

  std::string_view language() const { return language_; }
  const std::vector<Clause>& clauses() const { return clauses_; }
  bool says(Meaning meaning) const { return found_[static_cast<std::size_t>(meaning)]; }

 private:
  // The blanks at both ends let phrases be found as whole words at the edges too. Phrases of reach
  // go first, lest their words end up in a claim.
  void add(std::string part) {
    part = " " + part + " ";
    for (const Meaning meaning : {Meaning::everywhere, Meaning::here, Meaning::once, Meaning::anew}) take_out(part, meaning);
    // A reason is cut off, but the blank before it stays: with "because" as the phrase, " use pnpm
    // because npm is slow " shrinks to the 10 characters " use pnpm ". Where find gives npos, the
    // size stays as it is.
    for (const std::string& phrase : language::phrases(Meaning::reason))
      part.resize(std::min(part.find(" " + phrase + " "), part.size() - 1) + 1);
    // The bar starts a new clause and the tilde makes it an aside. SpokenText lets neither
    // through, so they can't come from the text itself.
    for (const std::string& phrase : language::phrases(Meaning::instead))
      part = text::replace_all(part, " " + phrase + " ", " | ~ ");
    clauses_.emplace_back();
    for (const std::string_view word : text::split(part, ' ')) {
      if (word == "|" || language::words(Meaning::joins, language_).contains(word))
        clauses_.emplace_back();
      else if (word == "~")
        clauses_.back().is_aside = true;
      else if (!word.empty())
        clauses_.back().words.emplace_back(word);
    }
  }
  void take_out(std::string& part, Meaning meaning) {
    for (const std::string& phrase : language::phrases(meaning)) {
      std::string rest = text::replace_all(part, " " + phrase + " ", " ");
      found_[static_cast<std::size_t>(meaning)] |= rest.size() < part.size();
      part = std::move(rest);
    }
  }

  std::string_view language_;
  std::vector<Clause> clauses_;
  // Goes up to Meaning::numbers; a Meaning with a higher value would lie outside.
  bool found_[static_cast<std::size_t>(Meaning::numbers) + 1] = {};
};

bool tells_something(std::string_view word, std::string_view language) {
  static const WordSet faint = [] {
    WordSet stems = stems_of(language::words(Meaning::faint, "en"));
    stems.merge(stems_of(language::words(Meaning::little, "en")));
    return stems;
  }();
  return text::count_code_points(word) > 1 && !language::words(Meaning::little, language).contains(word) &&
         !language::words(Meaning::faint, language).contains(word) && !(language == "en" && faint.contains(stem_of(std::string(word))));
}

Claim claim_of(const Clause& clause, std::string_view language) {
  const auto is_one_of = [&](std::string_view word, Meaning meaning) { return language::words(meaning, language).contains(word); };
  Claim claim{.is_aside = clause.is_aside};
  WordSet things;
  // An aside starts with one negation, so "instead of npm" is negated. They are counted because in
  // English two cancel: "don't forget to run the tests" asks for the run.
  std::size_t negations = clause.is_aside;
  for (const std::string& each : clause.words) {
    const std::string word = each.substr(0, each.find('\''));  // "don't", "user's"
    if (is_one_of(each, Meaning::no) || is_one_of(word, Meaning::no)) {
      ++negations;
      claim.is_order = true;
      continue;
    }
    claim.is_order |= is_one_of(word, Meaning::always) || is_one_of(word, Meaning::deed);
    const bool has_role = is_one_of(word, Meaning::as), has_purpose = is_one_of(word, Meaning::for_what);
    // Only where a single thing was named before: "postgres as database" makes the choice "as
    // databas". The outer loop still visits the words behind, so they also belong to what the
    // claim is about.
    if ((has_role || has_purpose) && things.size() == 1) {
      WordSet of;
      for (auto rest = &each + 1; rest != clause.words.data() + clause.words.size(); ++rest)
        if (tells_something(*rest, language)) of.insert(stem_of(*rest));
      if (!of.empty()) (has_role ? claim.choice.emplace() : claim.purpose) = fmt::format("as {}", fmt::join(of, " "));
    }
    if (tells_something(word, language)) things.insert(word);
  }
  if (!claim.choice) claim.choice = choice_of(things);
  for (const std::string& thing : things) claim.about.insert(stem_of(thing));
  // Where two negations say no more than one: "nunca use nenhum".
  claim.is_negated = language == "en" || language == "de" || language.empty() ? negations % 2 == 1 : negations > 0;
  return claim;
}

}  // namespace

Statement Statement::of(std::string_view text) {
  const Sentence sentence(text);
  Statement statement;
  // The first match wins: a sentence that says both once and everywhere holds only once.
  statement.reach = sentence.says(Meaning::once)         ? Reach::once
                    : sentence.says(Meaning::everywhere) ? Reach::everywhere
                    : sentence.says(Meaning::here)       ? Reach::here
                                                         : Reach::usual;
  statement.is_anew = sentence.says(Meaning::anew);
  // A clause without a telling word makes no claim, so "Always" has none.
  for (const Clause& clause : sentence.clauses())
    if (Claim claim = claim_of(clause, sentence.language()); !claim.about.empty()) statement.claims.push_back(std::move(claim));
  return statement;
}

// Looks in later for claims about exactly the same stems. All that counts in first must be turned
// round for opposite, or all kept for same; a mix of both is none.
Agreement relate(const Statement& first, const Statement& later) {
  std::vector<const Claim*> told, orders;
  for (const Claim& claim : first.claims) {
    if (claim.is_aside) continue;
    told.push_back(&claim);
    if (claim.is_order) orders.push_back(&claim);
  }
  // Orders outweigh what is only told: of "npm is slow, always use pnpm" just pnpm has to be taken
  // back.
  if (!orders.empty()) told = orders;
  // Without this, zero matches of zero claims would pass for opposite below.
  if (told.empty()) return Agreement::none;
  // What is about more words is about less: "never use pnpm in the legacy folder" is an exception.
  const auto count = [&](bool is_negated) {
    return std::ranges::count_if(told, [&](const Claim* claim) {
      return std::ranges::any_of(later.claims, [&](const Claim& other) {
        return other.about == claim->about && (other.is_negated != claim->is_negated) == is_negated;
      });
    });
  };
  const auto all = std::ssize(told);
  if (count(true) == all) return Agreement::opposite;
  if (count(false) == all) return Agreement::same;
  const Claim& choice = *told.front();
  // One thing can take the place of one other, not of several, and a refused thing needs no
  // replacement.
  const bool has_other = all == 1 && !choice.is_negated && std::ranges::any_of(later.claims, [&](const Claim& other) {
    if (other.is_negated || other.about == choice.about) return false;
    return (choice.choice && choice.choice == other.choice) ||
           (later.is_anew && !choice.purpose.empty() && choice.purpose == other.purpose);
  });
  return has_other ? Agreement::alternative : Agreement::none;
}

// Goes further than relate: it is enough that the stems of one claim lie within those of another
// with the negation turned round. So "always use pnpm" and "never use pnpm in the legacy folder"
// may exclude each other, where relate says none.
bool may_exclude(const Statement& a, const Statement& b) {
  // Needs sorted sets. An empty part would lie in every set, but Statement::of lets no empty claim
  // through.
  const auto is_part = [](const WordSet& part, const WordSet& whole) { return std::ranges::includes(whole, part); };
  for (const Claim& one : a.claims)
    for (const Claim& other : b.claims)
      if (one.is_negated != other.is_negated && (is_part(one.about, other.about) || is_part(other.about, one.about))) return true;
  const Agreement agreement = relate(a, b);
  return agreement == Agreement::opposite || agreement == Agreement::alternative;
}

}  // namespace orvane
