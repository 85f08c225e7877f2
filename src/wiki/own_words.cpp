#include "wiki/own_words.h"

#include <map>
#include <vector>

#include "base/text.h"

namespace orvane::wiki {
namespace {

constexpr std::string_view placeholder = "[REDACTED:";

// The lines of a cleaned text that lost something, each with the lines that it was.
using OwnLines = std::map<std::string, std::string, std::less<>>;

OwnLines own_lines(std::string_view source, std::string_view cleaned) {
  OwnLines lines;
  std::string before;
  std::string after;
  bool lost_something = false;
  const auto copy = [&](std::string_view same) {
    for (const char c : same) {
      if (c == '\n') {
        if (lost_something) lines[after] = before;
        before.clear();
        after.clear();
        lost_something = false;
      } else {
        before += c;
        after += c;
      }
    }
  };
  while (!cleaned.empty()) {
    const std::size_t start = cleaned.find(placeholder);
    const std::string_view same = cleaned.substr(0, start);
    if (!source.starts_with(same)) return lines;  // something else was taken out here
    copy(same);
    source.remove_prefix(same.size());
    cleaned.remove_prefix(same.size());
    if (cleaned.empty()) break;

    const std::size_t length = cleaned.find(']') + 1;  // npos + 1 is 0
    if (length == 0) return lines;
    after += cleaned.substr(0, length);
    cleaned.remove_prefix(length);
    // The secret ends where the text goes on as it does behind the placeholder.
    const std::string_view next = cleaned.substr(0, cleaned.find(placeholder));
    const std::size_t end =
        next.size() == cleaned.size() ? source.size() - next.size() : source.find(next);
    if (end > source.size()) return lines;
    before += source.substr(0, end);
    source.remove_prefix(end);
    lost_something = true;
  }
  copy("\n");
  return lines;
}

}  // namespace

void restore_own_words(ParsedPage& page, const ParsedPage& source, const Sanitizer& sanitizer) {
  if (const json::Object* own = source.frontmatter.if_object();
      own && page.frontmatter.is_object()) {
    for (auto& member : page.frontmatter.get_object()) {
      const json::Value* value = own->if_contains(member.key());
      if (!value || *value == member.value()) continue;
      json::Value cleaned = *value;
      sanitizer.clean_texts(cleaned);
      if (cleaned == member.value()) member.value() = *value;
    }
  }
  if (page.body.find(placeholder) == page.body.npos) return;
  const OwnLines own = own_lines(source.body, sanitizer.clean(source.body));
  if (own.empty()) return;
  std::string body;
  for (const std::string_view line : text::split(page.body, '\n')) {
    const auto found = own.find(line);
    body.append(found == own.end() ? line : std::string_view(found->second)) += '\n';
  }
  body.pop_back();
  page.body = std::move(body);
}

}  // namespace orvane::wiki
