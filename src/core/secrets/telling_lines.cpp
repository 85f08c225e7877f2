#include "core/secrets/telling_lines.h"

#include <algorithm>

#include "core/secrets/names.h"

namespace orvane::secrets {

namespace {

bool is_in_name(char c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_' || c == '-' ||
         (c & 0x80) != 0;
}

}  // namespace

std::string telling_lines(std::string_view text) {
  constexpr std::size_t longest_name = 80;
  std::string lines;
  std::size_t from = 0;  // behind the last line that was taken
  for (std::size_t i = 0; i < text.size(); ++i) {
    const char c = text[i];
    if (c != '=' && c != ':' && c != '.') continue;
    if (c == '.') {
      if (i == 0 || (text[i - 1] != '/' && text[i - 1] != '\\')) continue;
    } else {
      std::size_t end = i;
      while (end > from && std::string_view(" \t\"'`*\\]").find(text[end - 1]) != std::string_view::npos) --end;
      std::size_t begin = end;
      while (begin > from && end - begin < longest_name && is_in_name(text[begin - 1])) --begin;
      if (!may_tell(text.substr(begin, end - begin))) continue;
    }
    const std::size_t begin = std::max(from, text.substr(from, i - from).rfind('\n') + 1 + from);
    const std::size_t end = std::min(text.find('\n', i), text.size());
    lines.append(text.substr(begin, end - begin)).append("\n");
    from = i = end;
  }
  return lines;
}

}  // namespace orvane::secrets
