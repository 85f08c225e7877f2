/*
 * Collects phrases and decides whether a statement touches one of them. Phrases come from the
 * constructor and from a Markdown list, and both go through add(), which keeps the words for a
 * literal match and a topic for a looser one. Each call of add_list() adds to what is there, and
 * cover() only reads, so the lists must be in before it is asked.
 */
#include "core/profile_exclusions.h"

#include <algorithm>

#include "base/text.h"
#include "core/code_fence.h"
#include "core/excerpt.h"

namespace orvane {
namespace {

constexpr std::size_t most_items = 256;
constexpr std::size_t longest_item = 200;  // bytes

// The line without what stands in comments. `is_open` says whether one goes on in the next line.
std::string without_comments(std::string_view line, bool& is_open) {
  std::string rest;
  while (!line.empty()) {
    const std::string_view mark = is_open ? "-->" : "<!--";
    const std::size_t at = line.find(mark);
    if (!is_open) rest += line.substr(0, at);
    if (at == line.npos) break;
    line.remove_prefix(at + mark.size());
    // "a <!-- b" gives "a " and leaves `is_open` set, so the next line is dropped up to its "-->".
    is_open = !is_open;
  }
  return rest;
}

std::string_view without_quotes(std::string_view item) {
  const bool is_quoted = item.size() > 1 && item.front() == item.back() &&
                         std::string_view("\"'`").find(item.front()) != std::string_view::npos;
  return is_quoted ? text::trim(item.substr(1, item.size() - 2)) : item;
}

}  // namespace

ProfileExclusions::ProfileExclusions(const std::vector<std::string>& phrases) {
  for (const std::string& phrase : phrases) add(phrase);
}

bool ProfileExclusions::is_list(std::string_view path) {
  constexpr std::string_view folder = "profile/";
  path = text::trim(path);
  // A path of slashes alone yields npos here; the min() keeps remove_prefix() within the view.
  path.remove_prefix(std::min(path.find_first_not_of('/'), path.size()));
  if (text::equal_ignoring_ascii_case(path.substr(0, folder.size()), folder))
    path.remove_prefix(folder.size());
  return text::equal_ignoring_ascii_case(path, "_do_not_record.md");
}

void ProfileExclusions::add_list(std::string_view markdown) {
  CodeFence fence;
  bool is_comment = false;
  std::size_t count = 0;
  for (const std::string_view line : text::split(markdown, '\n')) {
    // A fence mark inside a comment must not open a block, so the fence is only asked outside
    // comments.
    if (!is_comment && fence.is_code(line)) continue;
    const std::string said = without_comments(line, is_comment);
    const std::string_view words = text::trim(said);
    if (words.empty() || words.starts_with('#') || words == "---") continue;
    if (++count > most_items) return;
    // The list marker goes first, as quotes stand behind it, and the cut comes last.
    add(text::first_bytes(without_quotes(without_list_marker(words)), longest_item));
  }
}

void ProfileExclusions::add(std::string_view phrase) {
  const SpokenText spoken(phrase);
  if (spoken.word_count() > 0)
    phrases_.push_back({std::string(spoken.words()), topic_words(phrase)});
}

bool ProfileExclusions::cover(std::string_view statement, std::string_view quote,
                              std::string_view topic_key) const {
  if (phrases_.empty()) return false;
  const SpokenText said(statement), heard(quote);
  WordSet topic = words_of_key(topic_key);
  // A key without words would match no topic, so the statement's own words take its place.
  if (topic.empty()) topic = topic_words(statement);
  return std::ranges::any_of(phrases_, [&](const Phrase& phrase) {
    return said.has(phrase.words) || heard.has(phrase.words) ||
           similarity(phrase.topic, topic) >= same_topic;
  });
}

}  // namespace orvane
