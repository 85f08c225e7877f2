#include "wiki/own_words.h"

#include <limits>
#include <unordered_map>
#include <vector>

#include "base/text.h"

namespace orvane::wiki {
namespace {

using Lines = std::vector<std::string_view>;

constexpr std::size_t none = std::numeric_limits<std::size_t>::max();

// Where the lines stand that are there once in each of two texts: in the first, by their number in the second.
std::vector<std::size_t> landmarks(const Lines& before, const Lines& after) {
  struct Places {
    std::size_t before = 0, after = 0;  // how often
    std::size_t number = 0;
  };
  std::unordered_map<std::string_view, Places> lines;
  for (std::size_t i = 0; i < before.size(); ++i) {
    Places& places = lines[before[i]];
    ++places.before;
    places.number = i;
  }
  for (const std::string_view line : after) ++lines[line].after;
  std::vector<std::size_t> marks;
  for (const std::string_view line : after) {
    const Places& places = lines[line];
    marks.push_back(places.before == 1 && places.after == 1 ? places.number : none);
  }
  return marks;
}

// For each line of `after`, the line of `before` that it is: whoever goes from a landmark, the beginning or the
// end to it, line by line, finds nothing changed. Without secrets many lines look alike, so `none` also stands
// where two of them could be meant.
std::vector<std::size_t> same_lines(const Lines& before, const Lines& after) {
  const std::vector<std::size_t> marks = landmarks(before, after);
  std::vector<std::size_t> from_above(after.size(), none), from_below(after.size(), none);
  std::size_t next = 0;
  for (std::size_t i = 0; i < after.size(); ++i) {
    if (marks[i] != none) next = marks[i];
    const bool is_same = next < before.size() && before[next] == after[i];
    if (is_same) from_above[i] = next;
    next = is_same ? next + 1 : none;
  }
  std::size_t end = before.size();
  for (std::size_t i = after.size(); i-- > 0;) {
    if (marks[i] != none) end = marks[i] + 1;
    const bool is_same = end > 0 && before[end - 1] == after[i];
    if (is_same) from_below[i] = end - 1;
    end = is_same ? end - 1 : 0;
  }

  std::vector<std::size_t> same(after.size(), none);
  std::vector<bool> is_taken(before.size());
  const auto is_free = [&](std::size_t line) { return line != none && !is_taken[line]; };
  const auto decide = [&](std::size_t i) {
    const bool above = is_free(from_above[i]), below = is_free(from_below[i]);
    if (same[i] != none || (!above && !below) || (above && below && from_above[i] != from_below[i])) return;
    same[i] = above ? from_above[i] : from_below[i];
    is_taken[same[i]] = true;
  };
  // One that is found leaves less to choose from for its neighbours, on both sides.
  for (std::size_t i = 0; i < after.size(); ++i) decide(i);
  for (std::size_t i = after.size(); i-- > 0;) decide(i);
  return same;
}

void restore_body(std::string& body, std::string_view sent, std::string_view source, const Sanitizer& sanitizer) {
  std::vector<std::size_t> counts;
  const std::string cleaned = sanitizer.clean(source, counts);
  if (cleaned == source) return;
  const Lines seen = text::split(cleaned, '\n'), given = text::split(sent, '\n');
  const Lines lines = text::split(body, '\n');
  if (seen.size() != counts.size()) return;

  std::vector<std::string_view> own;  // what each line was that a writer could see
  for (const std::size_t count : counts) {
    std::size_t end = none;
    for (std::size_t i = 0; i < count; ++i) end = source.find('\n', end + 1);  // none + 1 is 0
    own.push_back(source.substr(0, end));
    source.remove_prefix(end == source.npos ? source.size() : end + 1);
  }

  const std::vector<std::size_t> as_given = same_lines(given, lines), as_seen = same_lines(seen, given);
  std::string restored;
  for (std::size_t i = 0; i < lines.size(); ++i) {
    const std::size_t place = as_given[i] == none ? none : as_seen[as_given[i]];
    restored.append(place == none ? lines[i] : own[place]) += '\n';
  }
  restored.pop_back();
  body = std::move(restored);
}

}  // namespace

void restore_own_words(ParsedPage& page, const ParsedPage& sent, const ParsedPage& source,
                       const Sanitizer& sanitizer) {
  if (const json::Object* own = source.frontmatter.if_object();
      own && page.frontmatter.is_object()) {
    for (auto& member : page.frontmatter.get_object()) {
      const json::Value* value = own->if_contains(member.key());
      if (!value || *value == member.value()) continue;
      const json::Value* given = json::find(sent.frontmatter, member.key());
      if (given && *given != member.value()) continue;  // it had a secret of its own
      json::Value cleaned = json::Object{{member.key(), *value}};
      sanitizer.clean_texts(cleaned);
      if (*cleaned.get_object().if_contains(member.key()) == member.value()) member.value() = *value;
    }
  }
  restore_body(page.body, sent.body, source.body, sanitizer);
}

}  // namespace orvane::wiki
