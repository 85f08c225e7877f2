#include "core/match_snippet.h"

#include <algorithm>
#include <optional>

#include "base/text.h"

namespace orvane {
namespace {

constexpr std::size_t compared_letters = 5;
constexpr std::size_t shortest_beginning = 4;

constexpr std::size_t shown_words = 24;
constexpr std::size_t words_before_match = 4;

struct TextWord {
  std::size_t begin;
  std::size_t end;
  std::optional<std::size_t> match{};  // which of the searched words it is
};

std::optional<std::size_t> match_of(std::string_view word,
                                    const std::vector<SearchWord>& searched) {
  const auto found = std::ranges::find_if(searched, [&](const SearchWord& one) {
    return one.is_beginning ? word.starts_with(one.text) : word == one.text;
  });
  if (found == searched.end()) return std::nullopt;
  return found - searched.begin();
}

std::vector<TextWord> words_of(std::string_view text, const std::vector<SearchWord>& searched) {
  std::vector<TextWord> words;
  std::string word;
  std::size_t begin = 0;
  const auto end_word = [&](std::size_t end) {
    if (!word.empty()) words.push_back({begin, end, match_of(word, searched)});
    word.clear();
  };
  for (std::string_view rest = text; !rest.empty();) {
    const std::size_t at = text.size() - rest.size();
    const char32_t c = text::next_code_point(rest);
    if (!text::is_letter_or_digit(c)) {
      end_word(at);
    } else {
      if (word.empty()) begin = at;
      text::append_code_point(word, text::plain_letter(c));
    }
  }
  end_word(text.size());
  return words;
}

// How many different searched words stand among those from `first` on.
std::size_t matches_from(const std::vector<TextWord>& words, std::size_t first) {
  std::vector<std::size_t> matches;
  for (std::size_t i = first; i < std::min(first + shown_words, words.size()); ++i)
    if (words[i].match && std::ranges::count(matches, *words[i].match) == 0)
      matches.push_back(*words[i].match);
  return matches.size();
}

void append_escaped(std::string& html, std::string_view text) {
  for (const char c : text) {
    switch (c) {
      case '&':
        html += "&amp;";
        break;
      case '<':
        html += "&lt;";
        break;
      case '>':
        html += "&gt;";
        break;
      case '"':
        html += "&quot;";
        break;
      case '\'':
        html += "&#39;";
        break;
      default:
        html += c;
    }
  }
}

}  // namespace

SearchWord::SearchWord(std::string_view word) {
  std::size_t letters = 0;
  is_beginning = true;
  std::string beginning;
  while (!word.empty()) {
    const char32_t c = text::plain_letter(text::next_code_point(word));
    if (c >= '0' && c <= '9') is_beginning = false;
    text::append_code_point(text, c);
    if (++letters == compared_letters) beginning = text;
  }
  is_beginning &= letters >= shortest_beginning;
  if (is_beginning && !beginning.empty()) text = beginning;
}

std::string match_snippet(std::string_view text, const std::vector<SearchWord>& searched) {
  const std::vector<TextWord> words = words_of(text, searched);
  std::size_t first = 0;
  std::size_t most = 0;
  for (std::size_t i = 0; i < words.size() && most < searched.size(); ++i) {
    if (!words[i].match) continue;
    const std::size_t start = i - std::min(i, words_before_match);
    const std::size_t matches = matches_from(words, start);
    if (matches > most) {
      first = start;
      most = matches;
    }
  }
  if (most == 0) return {};

  const std::size_t last = std::min(first + shown_words, words.size()) - 1;
  std::string snippet = first > 0 ? "…" : "";
  // With the signs right before the first word: "`/health`".
  const std::size_t blank = text.find_last_of(" \t\n", words[first].begin);
  std::size_t at = std::max(blank == text.npos ? 0 : blank + 1, first > 0 ? words[first - 1].end : 0);
  for (std::size_t i = first; i <= last; ++i) {
    snippet += text.substr(at, words[i].begin - at);
    if (words[i].match) snippet += match_begin;
    snippet += text.substr(words[i].begin, words[i].end - words[i].begin);
    if (words[i].match) snippet += match_end;
    at = words[i].end;
  }
  snippet += last + 1 < words.size() ? "…" : text.substr(at);
  return text::collapse_white_space(snippet);
}

std::string snippet_html(std::string_view snippet) {
  std::string html;
  for (;;) {
    const std::size_t begin = snippet.find(match_begin);
    const std::size_t end = snippet.find(match_end, std::min(begin, snippet.size()));
    if (end == snippet.npos) break;
    append_escaped(html, snippet.substr(0, begin));
    html += "<mark>";
    append_escaped(html, snippet.substr(begin + 1, end - begin - 1));
    html += "</mark>";
    snippet.remove_prefix(end + 1);
  }
  append_escaped(html, snippet);
  return html;
}

std::string snippet_text(std::string html, std::string_view before_match,
                         std::string_view after_match) {
  const std::pair<std::string_view, std::string_view> replacements[] = {
      {"<mark>", before_match}, {"</mark>", after_match}, {"&lt;", "<"}, {"&gt;", ">"},
      {"&quot;", "\""},         {"&#39;", "'"},           {"&amp;", "&"}};
  for (const auto& [from, to] : replacements) html = text::replace_all(std::move(html), from, to);
  return html;
}

}  // namespace orvane
