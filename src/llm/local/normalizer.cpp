/*
 * Builds, from the description in a tokenizer's JSON, a function that brings text into the form
 * the tokenizer's vocabulary expects. `normalizer` picks the builder by `type`, and a sequence
 * calls it again for each of its steps. Options are read and patterns compiled at building time,
 * so a bad description fails on loading, not on the first text. The functions capture what they
 * need and don't refer to the JSON afterwards.
 */
#include <fmt/format.h>
#include <memory>
#include <re2/re2.h>
#include <stdexcept>
#include <unicode/bytestream.h>
#include <unicode/normalizer2.h>
#include <unicode/uchar.h>

#include "base/digest.h"
#include "base/text.h"
#include "llm/local/character_map.h"
#include "llm/local/text_forms.h"

namespace orvane::local {
namespace {

bool is_on(const json::Value& description, std::string_view name) {
  const json::Value* value = json::find(description, name);
  // Missing, null or of another type all count as off.
  return value && value->is_bool() && value->as_bool();
}

// Splits a letter from its accents, so that é becomes e and U+0301 and the caller can drop the
// mark by itself. If ICU reports an error, the text comes back unchanged.
std::string with_accents_apart(std::string_view text) {
  UErrorCode status = U_ZERO_ERROR;
  std::string result;
  icu::StringByteSink<std::string> sink(&result);
  icu::Normalizer2::getNFDInstance(status)->normalizeUTF8(
      0, {text.data(), static_cast<std::int32_t>(text.size())}, sink, nullptr, status);
  return U_SUCCESS(status) ? result : std::string(text);
}

bool is_invisible(char32_t c) {
  // These are control characters by category, but have to survive so that they can become spaces.
  if (c == '\t' || c == '\n' || c == '\r') return false;
  return c == 0xfffd ||
         (U_GET_GC_MASK(static_cast<UChar32>(c)) & (U_GC_CC_MASK | U_GC_CF_MASK | U_GC_CO_MASK));
}

// Characters that stand for a word each.
bool is_ideograph(char32_t c) {
  return (c >= 0x4e00 && c <= 0x9fff) || (c >= 0x3400 && c <= 0x4dbf) ||
         (c >= 0x20000 && c <= 0x2a6df) || (c >= 0x2a700 && c <= 0x2b81f) ||
         (c >= 0x2b920 && c <= 0x2ceaf) || (c >= 0xf900 && c <= 0xfaff) ||
         (c >= 0x2f800 && c <= 0x2fa1f);
}

Normalizer bert(const json::Value& description) {
  const bool cleans = is_on(description, "clean_text");
  const bool parts_ideographs = is_on(description, "handle_chinese_chars");
  const bool lowers = is_on(description, "lowercase");
  const json::Value* accents = json::find(description, "strip_accents");
  // Without a yes or no of its own, stripping follows `lowercase`; an explicit false keeps accents
  // even in lowered text.
  const bool strips = accents && accents->is_bool() ? accents->as_bool() : lowers;
  return [=](std::string_view text) {
    std::string clean;
    while (!text.empty()) {
      const char32_t c = text::next_code_point(text);
      // Comes before the test for white space: a control character that is also white space, such
      // as the vertical tab, vanishes and does not become a space.
      if (cleans && is_invisible(c)) continue;
      if (cleans && text::is_white_space(c)) {
        clean += ' ';
      } else if (parts_ideographs && is_ideograph(c)) {
        // Spaces on both sides make each ideograph a word of its own, even between Latin letters.
        clean += ' ';
        text::append_code_point(clean, c);
        clean += ' ';
      } else {
        text::append_code_point(clean, c);
      }
    }
    // Has to happen before the loop below, which finds only marks that stand apart. With stripping
    // and lowering, É ends up as e.
    if (strips) clean = with_accents_apart(clean);
    std::string result;
    for (std::string_view rest = clean; !rest.empty();) {
      const char32_t c = text::next_code_point(rest);
      if (strips && u_charType(static_cast<UChar32>(c)) == U_NON_SPACING_MARK) continue;
      // Lowers one character to exactly one, without looking at its neighbours.
      text::append_code_point(
          result, lowers ? static_cast<char32_t>(u_tolower(static_cast<UChar32>(c))) : c);
    }
    return result;
  };
}

Normalizer replace(const json::Value& description) {
  const std::string content(description.at("content").as_string());
  const json::Value& pattern = description.at("pattern");
  if (const json::Value* plain = json::find(pattern, "String"))
    return [from = std::string(plain->as_string()), content](std::string_view text) {
      return text::replace_all(std::string(text), from, content);
    };
  // RE2 objects can't be copied, so copies of the function share one.
  const auto expression = std::make_shared<re2::RE2>(std::string(pattern.at("Regex").as_string()));
  if (!expression->ok()) throw std::runtime_error(expression->error());
  // RE2 reads a backslash and digit in the replacement as a group of the match. Doubling the
  // backslashes keeps `content` literal: \1 is passed as \\1 and written as \1.
  return [expression, rewrite = text::replace_all(content, "\\", "\\\\")](std::string_view text) {
    std::string result(text);
    re2::RE2::GlobalReplace(&result, *expression, rewrite);
    return result;
  };
}

Normalizer sequence(const json::Value& description) {
  std::vector<Normalizer> steps;
  for (const json::Value& step : description.at("normalizers").as_array())
    steps.push_back(normalizer(step));
  return [steps = std::move(steps)](std::string_view text) {
    std::string result(text);
    // Each step sees the result of the one before, so their order counts. An empty list gives the
    // text back as it was.
    for (const Normalizer& step : steps) result = step(result);
    return result;
  };
}

}  // namespace

Normalizer normalizer(const json::Value& description) {
  // A tokenizer without a normalizer has null here and leaves texts alone.
  if (description.is_null()) return [](std::string_view text) { return std::string(text); };
  const std::string_view type = json::text_of(description, "type");
  if (type == "BertNormalizer") return bert(description);
  if (type == "Replace") return replace(description);
  if (type == "Sequence") return sequence(description);
  if (type == "NFC") return text::composed;
  if (type == "Precompiled") {
    const auto packed = digest::from_base64(json::text_of(description, "precompiled_charsmap"));
    // Shared, so that copies of the function use one table.
    const auto map = std::make_shared<CharacterMap>(packed.value_or(""));
    return [map](std::string_view text) { return (*map)(text); };
  }
  throw std::runtime_error(fmt::format("unknown normalizer {}", text::quoted(type)));
}

}  // namespace orvane::local
