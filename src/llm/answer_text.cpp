#include "llm/answer_text.h"

#include <algorithm>
#include <re2/re2.h>
#include <vector>

#include "base/text.h"
#include "llm/error.h"

namespace orvane::llm {
namespace {

// The part of `text` that the pattern matches, at or after `from`.
std::string_view find(const RE2& pattern, std::string_view text, std::size_t from) {
  re2::StringPiece found;
  const re2::StringPiece input(text.data(), text.size());
  if (!pattern.Match(input, from, text.size(), RE2::UNANCHORED, &found, 1)) return {};
  return {found.data(), found.size()};
}

// So often may a bracket turn out to begin no JSON. Each time costs some 10 microseconds, and an
// answer may be millions of brackets.
constexpr int most_failures = 1000;

const RE2& tag_or_bracket() {
  static const RE2 pattern(R"((?i)(?:</?(?:think|thinking|analysis|reasoning)>|[\{\[]))");
  return pattern;
}
const RE2& closing_tag() {
  static const RE2 pattern(R"((?i)</(?:think|thinking|analysis|reasoning)>)");
  return pattern;
}

std::string_view trim_start(std::string_view text) {
  const std::string_view trimmed = text::trim(text);
  return trimmed.empty() ? trimmed
                         : text.substr(static_cast<std::size_t>(trimmed.data() - text.data()));
}

// Behind the tag that closes "<name>", or 0.
std::size_t end_of_reasoning(std::string_view text, std::string_view name, std::size_t from) {
  for (std::string_view close; !(close = find(closing_tag(), text, from)).empty();) {
    from = static_cast<std::size_t>(close.data() - text.data()) + close.size();
    if (text::equal_ignoring_ascii_case(close.substr(2, close.size() - 3), name)) return from;
  }
  return 0;
}

std::string without_fence(std::string_view text) {
  static const RE2 fence(R"((?s)\A\s*```(?:json)?\s*\n(.*?)\n\s*```\s*\z)");
  re2::StringPiece inner;
  if (RE2::FullMatch(re2::StringPiece(text.data(), text.size()), fence, &inner))
    text = {inner.data(), inner.size()};
  return std::string(text::trim(text));
}

}  // namespace

std::string clean_answer(std::string_view text) {
  std::string out;
  std::size_t at = 0;
  std::vector<std::string_view> unclosed;
  bool had_stray_close = false;
  int failures = 0;
  for (std::string_view match; !(match = find(tag_or_bracket(), text, at)).empty();) {
    const std::size_t begin = static_cast<std::size_t>(match.data() - text.data());
    out += text.substr(at, begin - at);
    at = begin + match.size();

    if (match == "{" || match == "[") {
      // A tag within a text of the JSON is part of it.
      const auto value =
          failures < most_failures ? json::parse_first(text.substr(begin)) : std::nullopt;
      if (value)
        at = begin + value->length;
      else
        ++failures;
      out += text.substr(begin, at - begin);
    } else if (match[1] == '/') {
      // What stands before it is reasoning whose beginning the service has swallowed, unless the
      // answer has begun.
      const std::string_view before = trim_start(out);
      const bool has_begun =
          !before.empty() && std::string_view("`[{").find(before.front()) != std::string_view::npos;
      if (had_stray_close || has_begun)
        out += match;
      else
        out.clear();
      had_stray_close = true;
    } else {
      const std::string_view name = match.substr(1, match.size() - 2);
      const bool is_known = std::ranges::any_of(unclosed, [&](std::string_view open) {
        return text::equal_ignoring_ascii_case(open, name);
      });
      const std::size_t end = is_known ? 0 : end_of_reasoning(text, name, at);
      if (end) {
        at = end;
        continue;
      }
      if (!is_known) unclosed.push_back(name);
      out += match;
    }
  }
  out += text.substr(at);
  return without_fence(out);
}

namespace {

// From the brace at the start of `text` to its counterpart; empty when there is none.
std::string_view balanced(std::string_view text) {
  int depth = 0;
  bool in_string = false, is_escaped = false;
  for (std::size_t i = 0; i < text.size(); ++i) {
    const char c = text[i];
    if (in_string) {
      if (is_escaped)
        is_escaped = false;
      else if (c == '\\')
        is_escaped = true;
      else if (c == '"')
        in_string = false;
    } else if (c == '"') {
      in_string = true;
    } else if (c == '{') {
      ++depth;
    } else if (c == '}' && --depth == 0) {
      return text.substr(0, i + 1);
    }
  }
  return {};
}

}  // namespace

std::optional<json::Value> find_object(std::string_view text) {
  std::optional<std::string> failure;  // of the first that looks like one
  int failures = 0;
  for (std::size_t at = 0;
       failures < most_failures && (at = text.find_first_of("{[", at)) != text.npos;) {
    if (text[at] == '[') {
      // One of several is not the answer.
      const auto list = json::parse_first(text.substr(at));
      failures += !list;
      at += list && list->value.get_array().size() > 1 ? list->length : 1;
      continue;
    }
    const std::string_view span = balanced(text.substr(at));
    if (span.empty()) break;
    try {
      return json::parse(span);
    } catch (const json::ParseError& error) {
      if (!failure) failure = error.what();
      ++failures;
    }
    at += span.size();
  }
  if (failure) throw LlmError(LlmError::Kind::serde, *failure);
  return std::nullopt;
}

}  // namespace orvane::llm
