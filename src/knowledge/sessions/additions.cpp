/*
 * Merges two Markdown pages without taking anything from the first. `sections_of` cuts each into
 * blocks by section, `key_of` decides which blocks count as the same, and `end_of` finds the place
 * for what is new. Both readers of headings pass each line through a `CodeFence`, so a `#` in code
 * starts no section.
 */
#include "knowledge/sessions/additions.h"

#include <algorithm>
#include <re2/re2.h>
#include <set>
#include <vector>

#include "base/text.h"
#include "core/code_fence.h"

namespace orvane::knowledge {
namespace {

bool is_item(std::string_view line) {
  static const re2::RE2 item(R"(\s*([-*+]|\d+[.)])\s.*)");
  return re2::RE2::FullMatch(line, item);
}

// Paragraphs, single items and whole pieces of code, each without its last line break.
struct Section {
  std::string heading;  // empty for what stands before the first
  std::vector<std::string> blocks{};
};

std::vector<Section> sections_of(std::string_view text) {
  std::vector<Section> sections(1);
  CodeFence fence;
  bool goes_on = false;  // with the next line
  for (const std::string_view line : text::split(text, '\n')) {
    // The fence keeps its state from line to line, so each line goes through it once and in order.
    // It comes before the test for blank lines, which keeps code with gaps in one block.
    const bool is_code = fence.is_code(line);
    if (!is_code && line.starts_with('#')) {
      // The title is the page's own.
      if (!line.starts_with("# ")) sections.push_back({std::string(text::trim(line))});
      goes_on = false;
    } else if (!is_code && text::is_blank(line)) {
      goes_on = false;
    } else {
      std::vector<std::string>& blocks = sections.back().blocks;
      // An item starts a new block even without a blank line before it, while any other line
      // continues the last one.
      if (goes_on && (is_code || !is_item(line)))
        blocks.back().append("\n").append(line);
      else
        blocks.emplace_back(line);
      goes_on = true;
    }
  }
  return sections;
}

// Makes "cookies  need SameSite." and "Cookies need SameSite." equal.
std::string key_of(std::string_view block) {
  return text::lower(text::collapse_white_space(block));
}

// Where the section ends: behind its last line that says something.
std::size_t end_of(std::string_view text, std::string_view heading) {
  std::size_t begin = 0;
  if (!heading.empty()) {
    // The line breaks on both sides keep "## Step" from matching "## Steps". They need a text that
    // begins with a line break, which `with_additions` puts there.
    begin = text.find(std::string("\n").append(heading).append("\n"));
    if (begin == text.npos) return text.npos;
    begin += heading.size() + 2;
  }
  std::size_t end = text.size(), at = begin;
  CodeFence fence;
  for (const std::string_view line : text::split(text.substr(begin), '\n')) {
    if (!fence.is_code(line) && line.starts_with('#') && !line.starts_with("# ")) {
      end = at;
      break;
    }
    at += line.size() + 1;
  }
  while (end > begin && text::is_white_space(static_cast<unsigned char>(text[end - 1]))) --end;
  return end;
}

}  // namespace

std::string with_additions(std::string_view text, std::string_view other) {
  if (text::is_blank(text)) return std::string(other);
  std::string result = "\n" + std::string(text::trim(text)) + "\n";
  // Holds the blocks of all sections, so what the page says anywhere is not added elsewhere.
  std::set<std::string> known;
  for (const Section& section : sections_of(text))
    for (const std::string& block : section.blocks) known.insert(key_of(block));
  for (const Section& section : sections_of(other)) {
    std::string news;
    for (const std::string& block : section.blocks) {
      // The insertion also remembers the block, so one that `other` repeats is added once.
      if (!known.insert(key_of(block)).second) continue;
      news.append(is_item(block) && !news.empty() ? "\n" : "\n\n").append(block);
    }
    if (news.empty()) continue;
    const std::size_t end = end_of(result, section.heading);
    if (end == result.npos) {
      result.append("\n").append(section.heading).append(news).append("\n");
      continue;
    }
    // An item goes on with the list that ends there.
    const std::size_t last_line = result.rfind('\n', end - 1) + 1;
    // The news begins with two line breaks, so its first line starts at 2. If a list meets a list,
    // one break is dropped and "3. wait" follows "2. log in" directly.
    const bool continues_list = is_item(news.substr(2, news.find('\n', 2) - 2)) &&
                                is_item(result.substr(last_line, end - last_line));
    result.insert(end, continues_list ? news.substr(1) : news);
  }
  return result.substr(1);
}

}  // namespace orvane::knowledge
