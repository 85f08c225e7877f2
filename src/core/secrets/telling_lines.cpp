#include "core/secrets/telling_lines.h"

#include <algorithm>

#include "core/secrets/characters.h"
#include "core/secrets/names.h"

namespace orvane::secrets {
namespace {

// Collects whole lines, each once.
class Lines {
 public:
  explicit Lines(std::string_view text) : text_(text) {}

  // Returns where the next line begins.
  std::size_t take(std::size_t place) {
    const std::size_t line_break = text_.substr(taken_, place - taken_).rfind('\n');
    const std::size_t begin = line_break == text_.npos ? taken_ : taken_ + line_break + 1;
    const std::size_t end = std::min(text_.find('\n', place), text_.size());
    lines_.append(text_.substr(begin, end - begin)).append("\n");
    return taken_ = end;
  }
  // Before this place nothing can be taken any more.
  std::size_t taken() const { return taken_; }
  std::string lines() && { return std::move(lines_); }

 private:
  const std::string_view text_;
  std::string lines_;
  std::size_t taken_ = 0;
};

}  // namespace

std::string lines_with_settings(std::string_view text) {
  Lines lines(text);
  NextOf<'=', ':', '.'> signs(text);
  for (std::size_t place = signs.find(0); place != text.npos; place = signs.find(place + 1)) {
    if (text[place] == '.') {
      if (place == 0 || (text[place - 1] != '/' && text[place - 1] != '\\')) continue;
    } else {
      if (!may_tell(word_before(text, place, lines.taken()))) continue;
    }
    place = lines.take(place);
  }
  return std::move(lines).lines();
}

}  // namespace orvane::secrets
