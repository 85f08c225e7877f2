/*
 * Chooses the words that carry little meaning in a search. stopwords gives the English list or the
 * configured one in lower case; function_words compares a text with lists for several languages
 * and returns the text's own function words if another language than English fits best. The
 * English list comes first among those compared, which decides ties.
 */
#include "store/words/stopwords.h"

#include <algorithm>

#include "base/text.h"
#include "core/match_snippet.h"

namespace orvane {
namespace {

// Without accents, which many leave out. "Wie mache ich" is "how do I".
constexpr std::string_view function_words_by_language[] = {
    "a o os as um uma uns umas de do da dos das em no na nos nas num numa e ou que qual quais como onde quando quem porque"
    " por pelo pela pelos pelas para com sem se ser sao esta estao foi tem tenho ter ao aos nao mais ja eu tu ele ela eles"
    " elas voce voces me te lhe meu minha meus minhas seu sua seus suas nosso nossa nossos nossas isso isto este esse essa"
    " aquele ha sobre quanto quanta quantos quantas muito ate entre faco faz fazer fazemos",
    "der die das den dem des ein eine einen einem einer eines und oder aber ist sind war waren wird werden wurde wie was"
    " wer wen wem wo wohin woher wann warum wieso weshalb wofur welche welcher welches welchen welchem in im ins an am auf"
    " aus bei beim mit nach von vom vor zu zum zur fur uber um ich du er sie es wir ihr mich dich mir dir ihn ihm ihnen uns"
    " euch sich man mein meine meinen meinem meiner dein deine sein seine unser unsere unseren unserem unserer nicht kein"
    " keine keinen hat haben habe hatte kann konnen muss soll darf noch nur schon auch so dass wenn als mache machst macht machen tue tun",
    "el la los las un una unos unas de del al en y o que cual cuales como donde cuando quien por para con sin se es son"
    " esta estan fue no mas mi mis tu tus su sus nuestro nuestra nuestros nuestras hay sobre lo le les me te yo nosotros"
    " este esto ese esa muy ya cuanto cuantos cuantas tengo tiene hago hace hacer hacemos",
    "le la les l un une des du de d au aux en dans et ou que qui quoi quel quelle quels quelles comment quand pourquoi"
    " combien par pour avec sans sur se s est sont etait ne n pas plus je j tu il elle on nous vous ils elles me m te notre"
    " nos votre vos mon ma mes ton son sa ses ce c cet cette ces a y ai avez avons faut fais fait faire"};

}  // namespace

Stopwords stopwords(const std::optional<std::vector<std::string>>& configured) {
  // A configured list replaces the English one, even if it is empty; nothing is merged.
  if (!configured) {
    return {"a",    "an",    "and",  "are",  "as",     "at",   "be",   "been", "but",   "by",
            "can",  "could", "did",  "do",   "does",   "for",  "from", "had",  "has",   "have",
            "how",  "i",     "if",   "in",   "is",     "it",   "its",  "me",   "my",    "of",
            "on",   "or",    "our",  "she",  "should", "so",   "that", "the",  "their", "them",
            "they", "this",  "to",   "was",  "we",     "were", "what", "when", "where", "which",
            "who",  "why",   "will", "with", "would",  "you",  "your"};
  }
  Stopwords words;
  for (const std::string& word : *configured) words.insert(text::lower(word));
  return words;
}

// Finds for each language the words of the text that are in its list, and returns the largest set.
// "wie mache ich" has three German words and no English one, so these three come back. The result
// is empty if no other language has more than English.
Stopwords function_words(const std::vector<std::string>& text) {
  static const auto languages = [] {
    std::vector<Stopwords> languages = {stopwords(std::nullopt)};  // where two have as many, it is the first
    // The continued lines of a list begin with a blank, without which their first word would be
    // joined to the last of the line before.
    for (const std::string_view words : function_words_by_language) {
      languages.emplace_back();
      for (const std::string_view word : text::split(words, ' ')) languages.back().emplace(word);
    }
    return languages;
  }();
  std::vector<Stopwords> found(languages.size());
  for (const std::string& word : text) {
    // Looked up in a form without accents, as the lists are written, but kept as the text has it.
    const std::string plain = SearchWord(word).whole;
    for (std::size_t i = 0; i < languages.size(); ++i)
      if (languages[i].contains(plain)) found[i].insert(word);
  }
  // max_element returns the first of equal sizes, so begin() stands for English and also for a
  // text in which nothing was found.
  const auto most = std::ranges::max_element(found, {}, &Stopwords::size);
  return most == found.begin() ? Stopwords() : std::move(*most);
}

}  // namespace orvane
