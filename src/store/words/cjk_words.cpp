/*
 * Turns a question in Chinese, Japanese or Korean into search words without a dictionary.
 * cjk_words blanks out the function words while the text is still whole, pieces_of cuts the rest
 * into runs of one script, and the runs that are kept become pairs of neighbours, whole katakana
 * words or lone characters.
 */
#include "store/words/cjk_words.h"

#include <fmt/format.h>
#include <fmt/ranges.h>
#include <vector>

#include "base/text.h"
#include "core/scripts.h"
#include "store/words/fts_query.h"

namespace orvane::fts {
namespace {

// Longer ones before those that they begin with.
constexpr std::string_view function_words[] = {
    "什么时候", "什麼時候", "为什么", "為什麼", "什么",   "什麼",   "怎么样", "怎麼樣", "怎么",
    "怎麼",     "怎样",     "怎樣",   "如何",   "哪里",   "哪裡",   "哪儿",   "哪个",   "哪個",
    "哪些",     "多少",     "多久",   "是否",   "有没有", "有沒有", "我们",   "我們",   "你们",
    "你們",     "他们",     "他們",   "这个",   "這個",   "那个",   "那個",   "可以",   "应该",
    "應該",     "需要",     "请问",   "請問",   "谁",     "誰",     "是",     "的",     "了",
    "吗",       "嗎",       "呢",     "吧",     "何",     "입니다", "합니다", "하나요", "인가요",
    "있나요",   "언제",     "어디",   "누가",   "누구",   "무엇",   "어떻게", "우리",   "에서"};

enum class Script { other, han, hiragana, katakana, hangul };

// is_cjk decides first, so the wide Hangul range up to 0xD7FF counts only for characters that it
// accepts. What it accepts and no range here names is Han.
Script script_of(char32_t c) {
  if (!is_cjk(c)) return Script::other;
  if (c >= 0x3040 && c <= 0x309F) return Script::hiragana;
  if ((c >= 0x30A0 && c <= 0x30FF) || (c >= 0x31F0 && c <= 0x31FF) || (c >= 0xFF66 && c <= 0xFF9F))
    return Script::katakana;
  const bool is_letter = (c >= 0x1100 && c <= 0x11FF) || (c >= 0x3130 && c <= 0x318F);
  return is_letter || (c >= 0xA960 && c <= 0xD7FF) ? Script::hangul : Script::han;
}

struct Piece {
  Script script;
  std::vector<std::string> characters;
};

// Starts with an empty piece of Script::other so that back() is valid from the first character;
// cjk_words skips it.
std::vector<Piece> pieces_of(std::string_view text) {
  std::vector<Piece> pieces = {{Script::other, {}}};
  while (!text.empty()) {
    const char32_t c = text::next_code_point(text);
    const Script script = script_of(c);
    if (script != pieces.back().script) pieces.push_back({script, {}});
    text::append_code_point(pieces.back().characters.emplace_back(), c);
  }
  return pieces;
}

}  // namespace

std::string cjk_words(std::string_view text) {
  std::string sentence(text::first_bytes(text, most_bytes));
  // A blank takes the place of each word, so that its neighbours do not meet: "请求的数据" becomes "请求
  // 数据", without a false pair 求数.
  for (const std::string_view word : function_words)
    sentence = text::replace_all(std::move(sentence), word, " ");
  std::vector<std::string> words;
  std::vector<std::string> characters;
  for (const auto& [script, piece] : pieces_of(sentence)) {
    // Japanese writes endings and particles in hiragana, and foreign words in katakana.
    if (script == Script::other || script == Script::hiragana) continue;
    // Lone characters count only if no longer word turns up: 送 is dropped beside サーバー but is the
    // whole result for "どこに送る".
    if (piece.size() == 1)
      characters.push_back(piece.front());
    else if (script == Script::katakana)
      words.push_back(fmt::to_string(fmt::join(piece, "")));
    else
      for (std::size_t i = 1; i < piece.size(); ++i) words.push_back(piece[i - 1] + piece[i]);
  }
  return fmt::to_string(fmt::join(words.empty() ? characters : words, " "));
}

}  // namespace orvane::fts
