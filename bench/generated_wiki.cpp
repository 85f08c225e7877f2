/*
 * Makes up pages from the sentences of the wiki under tests, which the constructor reads once and
 * sorts into two languages. next_page puts sentences together, swaps some of their words for rare
 * ones, and links to paths it gave out before. On the way it keeps a few finished sentences, and
 * question later cuts its words from one of them. The random choices share one generator with a
 * fixed seed, so the order of calls decides what comes out.
 */
#include "generated_wiki.h"

#include <cmath>
#include <filesystem>
#include <fmt/format.h>

#include "base/files.h"
#include "base/text.h"

namespace orvane {
namespace {

// A folder is drawn evenly from this list, so repeating a name is its weight: three pages in eight
// are sessions and two are notes.
constexpr std::string_view folders[] = {"sessions", "sessions", "sessions", "notes",
                                        "notes",    "gotchas",  "concepts", "decisions"};

// Pieces of 20 bytes or fewer are left out, which drops most headings and the scraps that a split
// at each full stop leaves of file names and numbers.
void add_sentences(std::vector<std::string>& sentences, std::string_view text) {
  for (std::string_view line : text::split(text, '\n')) {
    for (std::string_view sentence : text::split(line, '.')) {
      sentence = text::trim(sentence);
      if (sentence.size() > 20) sentences.push_back(std::string(sentence) + ".");
    }
  }
}

}  // namespace

GeneratedWiki::GeneratedWiki(const Scope& scope) : scope_(scope) {
  // Found from the path of this source file as the compiler saw it, so the sources have to be
  // there when the benchmark runs.
  const auto wiki = std::filesystem::path(__FILE__).parent_path().parent_path() / "tests" / "wiki";
  for (const auto& entry : std::filesystem::recursive_directory_iterator(wiki)) {
    if (!entry.is_regular_file()) continue;
    const std::string text = files::read(entry.path());
    // Two common Portuguese words with spaces around them decide for the whole file; a file
    // without either counts as English.
    const bool is_portuguese = text.find(" não ") != text.npos || text.find(" é ") != text.npos;
    add_sentences(is_portuguese ? portuguese_ : english_, text);
  }
}

// The n-th most frequent of 200,000 is about n times as rare as the first.
std::string GeneratedWiki::rare_word() {
  constexpr std::string_view onsets[] = {"b", "c", "d", "f", "g", "l",  "m",  "n",
                                         "p", "r", "s", "t", "v", "br", "st", "tr"};
  constexpr std::string_view vowels = "aeiou";
  // An even draw of the logarithm makes 20 to 200 as likely as 2,000 to 20,000, which is what
  // gives low numbers their high frequency.
  const double exponent = std::uniform_real_distribution(3.0, std::log(200'000.0))(random_);
  std::string word;
  // Spells the number in syllables, 16 onsets times 5 vowels at a time. For 100, the remainder 4
  // gives g and leaves 6, which gives e and leaves 1; that gives c and a, so the word is gecana.
  // Equal numbers give equal words.
  for (auto rest = static_cast<unsigned>(std::exp(exponent)); rest > 0; rest /= 5) {
    word += onsets[rest % std::size(onsets)];
    rest /= std::size(onsets);
    word += vowels[rest % vowels.size()];
  }
  return word + "na";
}

std::string GeneratedWiki::sentence(const std::vector<std::string>& sentences) {
  std::string result;
  for (const std::string_view word :
       text::split(sentences[pick(static_cast<int>(sentences.size()))], ' ')) {
    if (!result.empty()) result += ' ';
    // Names and terms of the trade, which other pages do not have.
    if (word.size() > 4 && pick(3) == 0)
      result += rare_word();
    else
      result += word;
  }
  return result;
}

pages::NewPage GeneratedWiki::next_page() {
  const auto& sentences = pick(5) == 0 ? portuguese_ : english_;
  const std::string title = fmt::format("{} {} {}", rare_word(), rare_word(), rare_word());
  std::string body = fmt::format("# {}\n\n", title);
  // The median of the distribution is e to the power 2.5, about 12, so half of the pages have some
  // 14 sentences or more, and a few have very many. None has fewer than 2.
  const int length = static_cast<int>(std::lognormal_distribution(2.5, 0.8)(random_)) + 2;
  for (int i = 0; i < length; ++i) {
    std::string next = sentence(sentences);
    if (pick(100) == 0) remembered_.push_back(next);
    body += next + (i % 4 == 3 ? "\n\n" : " ");
  }

  const std::string_view folder = folders[pick(std::size(folders))];
  const std::string path =
      folder == "sessions" ? fmt::format("sessions/{}.md", Uuid::generate().text())
                           : fmt::format("{}/{}.md", folder, text::replace_all(title, " ", "-"));
  pages::NewPage page{.scope = scope_,
                      .path = path,
                      .title = title,
                      .body = std::move(body),
                      .frontmatter = {{"tags", {rare_word(), rare_word()}},
                                      {"entities", {rare_word() + " " + rare_word()}}}};
  // The page's own path is added after this, so it is not among the targets, and the first page
  // has no links.
  for (int i = 0; i < 3 && !paths_.empty(); ++i)
    page.links.push_back({paths_[pick(static_cast<int>(paths_.size()))]});
  paths_.push_back(path);
  return page;
}

// Some sentence must have been remembered before, which happens to about one in a hundred, so
// pages have to be made first.
std::string GeneratedWiki::question() {
  const auto words = text::split(remembered_[pick(static_cast<int>(remembered_.size()))], ' ');
  const int count = std::min(static_cast<int>(words.size()), 5 + pick(5));
  // The run of words must fit: with 12 words and a count of 7, it starts at one of 0 to 5.
  const int first = pick(static_cast<int>(words.size()) - count + 1);
  std::string question;
  for (int i = 0; i < count; ++i) question += std::string(words[first + i]) + ' ';
  return text::replace_all(question, "\"", "");
}

}  // namespace orvane
