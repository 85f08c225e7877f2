#include "base/marked_block.h"

#include <fmt/format.h>

#include "base/text.h"

namespace orvane {
namespace {

constexpr std::size_t none = std::string_view::npos;

// Where the marker stands alone on its line, at `from` or later.
std::size_t find_marker(std::string_view text, std::string_view marker, std::size_t from) {
  for (std::size_t at = text.find(marker, from); at != none;
       at = text.find(marker, at + marker.size())) {
    const std::size_t behind = at + marker.size();
    const std::size_t line = text.rfind('\n', at) + 1;  // none + 1 is 0
    const std::size_t line_end = std::min(text.find('\n', behind), text.size());
    if (text::is_blank(text.substr(line, at - line)) &&
        text::is_blank(text.substr(behind, line_end - behind)))
      return at;
  }
  return none;
}

}  // namespace

std::optional<std::string_view> find_marked_block(std::string_view text,
                                                  const BlockMarkers& markers) {
  std::size_t begin = find_marker(text, markers.begin, 0);
  if (begin == none) return std::nullopt;
  std::size_t end = find_marker(text, markers.end, begin);
  if (end == none) return std::nullopt;
  for (std::size_t next = begin; next < end; next = find_marker(text, markers.begin, begin + 1))
    begin = next;
  end += markers.end.size();
  if (text.substr(end).starts_with("\r\n"))
    end += 2;
  else if (text.substr(end).starts_with('\n'))
    end += 1;
  return text.substr(begin, end - begin);
}

std::string marked_block(std::string_view content, const BlockMarkers& markers) {
  return fmt::format("{}\n{}\n{}\n", markers.begin, text::trim(content), markers.end);
}

std::string with_marked_block(std::string_view text, std::string_view content,
                              const BlockMarkers& markers) {
  const std::string block = marked_block(content, markers);
  if (const auto old = find_marked_block(text, markers)) {
    const auto place = static_cast<std::size_t>(old->data() - text.data());
    return std::string(text).replace(place, old->size(), block);
  }
  if (text.empty()) return block;
  return fmt::format("{}{}\n{}", text, text.ends_with('\n') ? "" : "\n", block);
}

std::string without_marked_block(std::string_view text, const BlockMarkers& markers) {
  const auto block = find_marked_block(text, markers);
  if (!block) return std::string(text);
  std::string_view before = text.substr(0, static_cast<std::size_t>(block->data() - text.data()));
  const std::string_view behind = text.substr(before.size() + block->size());
  if (behind.empty() && before.ends_with("\n\n")) before.remove_suffix(1);
  return fmt::format("{}{}", before, behind);
}

}  // namespace orvane
