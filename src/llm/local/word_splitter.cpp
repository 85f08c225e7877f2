/*
 * Builds the function that cuts a text into words, by the type in the description. One way drops
 * white space and isolates marks, one keeps all bytes and leaves a space with the word behind it,
 * and one replaces spaces with a visible mark. Options are read when the function is built and
 * captured by value, so it doesn't depend on the description afterwards.
 */
#include <fmt/format.h>
#include <stdexcept>
#include <unicode/uchar.h>

#include "base/text.h"
#include "llm/local/text_forms.h"

namespace orvane::local {
namespace {

enum class Kind { space, letter, digit, other };
Kind kind_of(char32_t c) {
  if (text::is_white_space(c)) return Kind::space;
  const auto mask = U_GET_GC_MASK(static_cast<UChar32>(c));
  // Whatever is neither white space, letter nor number is other: punctuation, symbols, combining
  // marks, control characters.
  return mask & U_GC_L_MASK ? Kind::letter : mask & U_GC_N_MASK ? Kind::digit : Kind::other;
}

// The length of the first characters of one kind.
std::size_t run(std::string_view text, Kind kind) {
  std::string_view rest = text;
  while (!rest.empty()) {
    // next_code_point moves its view on, so a copy is tried first and kept when the kind fits.
    std::string_view next = rest;
    if (kind_of(text::next_code_point(next)) != kind) break;
    rest = next;
  }
  return text.size() - rest.size();
}

// Words, and each punctuation mark by itself.
void split_bert(std::string_view text, bool, std::vector<std::string>& words) {
  bool in_word = false;
  while (!text.empty()) {
    const char32_t c = text::next_code_point(text);
    const bool is_space = text::is_white_space(c);
    const auto mask = U_GET_GC_MASK(static_cast<UChar32>(c));
    // Symbols count as marks within ASCII, such as $ or +; beyond it, just punctuation does.
    const bool is_mark = (mask & U_GC_P_MASK) || (c < 0x80 && (mask & U_GC_S_MASK));
    if (!is_space) {
      // A mark opens a word and leaves in_word false, so the next letter opens another: "don't"
      // gives "don", "'" and "t".
      if (!in_word || is_mark) words.emplace_back();
      text::append_code_point(words.back(), c);
    }
    in_word = !is_space && !is_mark;
  }
}

// The first word of a text that is not empty: an English ending ('ll), or letters, digits or other
// marks with a space before them, or white space. The last space before a word goes to the word.
std::size_t first_word(std::string_view text) {
  // Endings are tried before the kinds, or the apostrophe would be taken as an other mark and the
  // letters cut off from it.
  for (const std::string_view ending : {"'s", "'t", "'re", "'ve", "'m", "'ll", "'d"})
    if (text.starts_with(ending)) return ending.size();
  const std::size_t space = text.starts_with(' ') ? 1 : 0;
  for (const Kind kind : {Kind::letter, Kind::digit, Kind::other})
    if (const std::size_t length = run(text.substr(space), kind)) return space + length;
  const std::size_t length = run(text, Kind::space);
  if (length == text.size()) return length;
  // White space before a word gives up its last character: of three spaces and "b", the first two
  // are one word and " b" is the next. The loop finds where that character begins, as it may have
  // several bytes. If the run is one character long, it is returned whole; a length of 0 would
  // keep the caller's loop from ending.
  std::size_t last = length - 1;
  while ((text[last] & 0xc0) == 0x80) --last;
  return last == 0 ? length : last;
}

WordSplitter split_bytes(const json::Value& description) {
  const bool adds_space = description.at("add_prefix_space").as_bool();
  const json::Value* pattern = json::find(description, "use_regex");
  if (pattern && *pattern == json::Value(false))
    throw std::runtime_error("a ByteLevel splitter without words is not supported");
  return [=](std::string_view text, bool, std::vector<std::string>& words) {
    const std::string with_space =
        adds_space && !text.starts_with(' ') ? " " + std::string(text) : "";
    // text now points into with_space, which therefore has to live until the loop ends.
    if (!with_space.empty()) text = with_space;
    while (!text.empty()) {
      const std::size_t length = first_word(text);
      words.emplace_back(text.substr(0, length));
      text.remove_prefix(length);
    }
  };
}

// Spaces become a mark that can be seen, and each word begins with its own.
WordSplitter split_marked(const json::Value& description) {
  const std::string mark(description.at("replacement").as_string());
  const json::Value* scheme = json::find(description, "prepend_scheme");
  const json::Value* adds = json::find(description, "add_prefix_space");
  // prepend_scheme wins where both settings are given. With neither, the mark is always put in
  // front.
  const std::string_view when = scheme ? std::string_view(scheme->as_string())
                                : adds && *adds == json::Value(false) ? "never"
                                                                      : "always";
  const bool always = when == "always", at_start = always || when == "first";
  const json::Value* split = json::find(description, "split");
  const bool splits = !split || split->as_bool();
  return [=](std::string_view text, bool is_start, std::vector<std::string>& words) {
    std::string marked = text::replace_all(std::string(text), " ", mark);
    if ((is_start ? at_start : always) && !marked.starts_with(mark)) marked.insert(0, mark);
    for (std::string_view rest = marked; !rest.empty();) {
      // The search begins at 1, or the mark at the front would end the word at once. "Hello world"
      // becomes two words, each with its mark; where nothing more is found, npos takes the whole
      // rest.
      const std::size_t end = splits ? rest.find(mark, 1) : rest.npos;
      words.emplace_back(rest.substr(0, end));
      rest.remove_prefix(words.back().size());
    }
  };
}

}  // namespace

WordSplitter word_splitter(const json::Value& description) {
  const std::string_view type = json::text_of(description, "type");
  if (type == "BertPreTokenizer") return split_bert;
  if (type == "ByteLevel") return split_bytes(description);
  if (type == "Metaspace") return split_marked(description);
  throw std::runtime_error(fmt::format("unknown pre_tokenizer {}", text::quoted(type)));
}

}  // namespace orvane::local
