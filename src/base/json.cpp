/*
 * Reads and writes JSON texts around Boost's value types. For reading, read_value runs Boost's
 * parser over the text, and the parser reports to a Builder, which keeps the open containers on a
 * stack and leaves the finished value in `result`; parse then insists that nothing follows, while
 * parse_first accepts it. Errors leave through fail, which turns an offset into a line and a
 * column. For writing, write_value walks the value recursively and appends to one string. The
 * remaining functions work on numbers, on escapes in raw text and on members of objects.
 */
#include "base/json.h"

#include <fmt/format.h>

#include <boost/json/basic_parser_impl.hpp>
#include <charconv>
#include <cmath>
#include <optional>
#include <vector>

#include "base/text.h"

namespace orvane::json {
namespace {

using boost::json::error_code;
using boost::json::string_view;

// Nested deeper than any honest document; the writer and the readers of records recurse.
constexpr std::size_t max_depth = 128;

// Receives the parser's events and builds the value. Boost's own handler rounds one in ten doubles
// wrongly in the last digit and cannot refuse repeated keys.
struct Builder {
  // The parser asks its handler for these four limits; the largest size_t means that there is
  // none.
  static constexpr std::size_t max_object_size = static_cast<std::size_t>(-1);
  static constexpr std::size_t max_array_size = static_cast<std::size_t>(-1);
  static constexpr std::size_t max_key_size = static_cast<std::size_t>(-1);
  static constexpr std::size_t max_string_size = static_cast<std::size_t>(-1);

  // A container that has been opened and not yet closed. The innermost is at the back of `levels`.
  struct Level {
    Value container;
    std::string key;  // of the member that is being read
  };

  RepeatedKeys repeated = RepeatedKeys::last_wins;
  std::optional<std::string> repeated_key;
  std::vector<Level> levels;
  std::string partial;  // of a string, key or number
  Value result;

  // Puts a finished value where it belongs: into the innermost open container, or into `result`
  // when none is open. A repeated key that is allowed replaces the value but keeps the first
  // place, so {"a":1,"b":2,"a":3} becomes {"a":3,"b":2}. When it is refused, both the error code
  // and the false return are needed to stop the parser.
  bool add(Value value, error_code& ec) {
    if (levels.empty()) {
      result = std::move(value);
      return true;
    }
    Level& level = levels.back();
    if (Array* array = level.container.if_array()) {
      array->push_back(std::move(value));
      return true;
    }
    Object& object = level.container.get_object();
    if (const auto found = object.find(level.key); found == object.end()) {
      object.emplace(level.key, std::move(value));
    } else if (repeated == RepeatedKeys::last_wins) {
      found->value() = std::move(value);
    } else {
      repeated_key = level.key;
      ec = boost::json::error::extra_data;
      return false;
    }
    return true;
  }

  bool open(Value container) {
    levels.push_back({std::move(container), {}});
    return true;
  }
  // A container reaches its parent when it ends, so a repeated key whose value is an object or a
  // list is noticed at the closing bracket.
  bool close(error_code& ec) {
    Value container = std::move(levels.back().container);
    levels.pop_back();
    return add(std::move(container), ec);
  }
  bool keep(string_view piece) {
    partial.append(piece.data(), piece.size());
    return true;
  }
  // Leaves `partial` empty, or the next string, key or number would begin with the characters of
  // this one.
  std::string whole(string_view last) {
    keep(last);
    return std::exchange(partial, {});
  }

  bool on_document_begin(error_code&) { return true; }
  bool on_document_end(error_code&) { return true; }
  bool on_object_begin(error_code&) { return open(Object()); }
  bool on_object_end(std::size_t, error_code& ec) { return close(ec); }
  bool on_array_begin(error_code&) { return open(Array()); }
  bool on_array_end(std::size_t, error_code& ec) { return close(ec); }
  bool on_key_part(string_view piece, std::size_t, error_code&) { return keep(piece); }
  bool on_key(string_view last, std::size_t, error_code&) {
    levels.back().key = whole(last);
    return true;
  }
  bool on_string_part(string_view piece, std::size_t, error_code&) { return keep(piece); }
  bool on_string(string_view last, std::size_t, error_code& ec) { 
    return add(Value(whole(last)), ec);
  }
  bool on_number_part(string_view piece, error_code&) { return keep(piece); }
  bool on_int64(std::int64_t number, string_view, error_code& ec) {
    // The parser has worked out the integer itself, but pieces of its digits may have been kept on
    // the way.
    partial.clear();
    return add(number, ec);
  }
  bool on_uint64(std::uint64_t number, string_view, error_code& ec) {
    partial.clear();
    return add(number, ec);
  }
  bool on_double(double rounded, string_view last, error_code& ec) {
    const std::string digits = whole(last);
    double number = 0;
    const auto [end, failed] = std::from_chars(digits.data(), digits.data() + digits.size(), number);
    if (failed == std::errc::result_out_of_range) {
      number = rounded;  // 0 below the range, infinite above
      if (!std::isfinite(number)) ec = boost::json::error::exponent_overflow;
    }
    return !ec && add(number, ec);
  }
  bool on_bool(bool value, error_code& ec) { return add(value, ec); }
  bool on_null(error_code& ec) { return add(nullptr, ec); }
  bool on_comment_part(string_view, error_code&) { return true; }
  bool on_comment(string_view, error_code&) { return true; }
};

[[noreturn]] void fail(std::string_view text, std::size_t position, std::string_view reason) {
  const std::string_view before = text.substr(0, position);
  const auto line = 1 + std::count(before.begin(), before.end(), '\n');
  const std::size_t line_start = before.rfind('\n') + 1;  // npos + 1 is 0
  throw ParseError(
      fmt::format("{} at line {} column {}", reason, line, before.size() - line_start + 1));
}

constexpr std::string_view white_space = " \t\r\n";

FirstValue read_value(std::string_view text, RepeatedKeys repeated) {
  boost::json::parse_options options;
  options.max_depth = max_depth;
  boost::json::basic_parser<Builder> parser(options);
  parser.handler().repeated = repeated;
  error_code ec;
  // The false says that no more text will come, so that a number at the very end is complete.
  // write_some stops behind the first value instead of failing on what follows, and returns how
  // far it came.
  const std::size_t used = parser.write_some(false, text.data(), text.size(), ec);
  // Looked at before `ec`, which is set as well in this case and has a message that does not name
  // the key.
  if (const auto& key = parser.handler().repeated_key)
    fail(text, used, fmt::format("duplicate field `{}`", *key));
  if (ec) fail(text, used, ec.message());
  return {std::move(parser.handler().result), used};
}

void write_text(std::string& out, std::string_view text) {
  out += '"';
  for (const char c : text) {
    switch (c) {
      case '"': out += "\\\""; break;
      case '\\': out += "\\\\"; break;
      case '\b': out += "\\b"; break;
      case '\f': out += "\\f"; break;
      case '\n': out += "\\n"; break;
      case '\r': out += "\\r"; break;
      case '\t': out += "\\t"; break;
      default:
        // Where char is signed, the bytes of UTF-8 beyond ASCII are negative and would count as
        // control characters without the cast. They are copied as they are.
        if (static_cast<unsigned char>(c) < 0x20) {
          fmt::format_to(std::back_inserter(out), "\\u{:04x}", static_cast<unsigned>(c));
        } else {
          out += c;
        }
    }
  }
  out += '"';
}

// `indent` is the present depth, or negative for the form on one line.
void write_value(std::string& out, const Value& value, int indent) {
  const auto new_line = [&](int depth) {
    if (indent >= 0) out.append(1, '\n').append(static_cast<std::size_t>(depth) * 2, ' ');
  };
  // A negative indent stays the same at every depth, so the whole value keeps to one line.
  const int inside = indent < 0 ? indent : indent + 1;
  switch (value.kind()) {
    case boost::json::kind::null: out += "null"; break;
    case boost::json::kind::bool_: out += value.get_bool() ? "true" : "false"; break;
    case boost::json::kind::int64: out += fmt::to_string(value.get_int64()); break;
    case boost::json::kind::uint64: out += fmt::to_string(value.get_uint64()); break;
    case boost::json::kind::double_: out += number_text(value.get_double()); break;
    case boost::json::kind::string: write_text(out, value.get_string()); break;
    case boost::json::kind::array: {
      out += '[';
      bool first = true;
      for (const Value& element : value.get_array()) {
        if (!std::exchange(first, false)) out += ',';
        new_line(inside);
        write_value(out, element, inside);
      }
      // An empty list has written no line break, so its brackets stay together as [] in the
      // indented form too. Objects do the same.
      if (!first) new_line(indent);
      out += ']';
      break;
    }
    case boost::json::kind::object: {
      out += '{';
      bool first = true;
      for (const auto& member : value.get_object()) {
        if (!std::exchange(first, false)) out += ',';
        new_line(inside);
        write_text(out, member.key());
        out += indent < 0 ? ":" : ": ";
        write_value(out, member.value(), inside);
      }
      if (!first) new_line(indent);
      out += '}';
      break;
    }
  }
}

}  // namespace

Value parse(std::string_view text, RepeatedKeys repeated) {
  auto [value, end] = read_value(text, repeated);
  if (const auto rest = text.find_first_not_of(white_space, end); rest != std::string_view::npos)
    fail(text, rest, "trailing characters");
  // A name from a structured binding is not moved by a plain return; without the move the whole
  // value would be copied.
  return std::move(value);
}

// A text that is just `null` gives the same result as a broken one; callers that must tell them
// apart need `parse`.
Value parse_or_null(std::string_view text) {
  try {
    return parse(text);
  } catch (const ParseError&) {
    return nullptr;
  }
}

std::optional<FirstValue> parse_first(std::string_view text) {
  try {
    FirstValue first = read_value(text, RepeatedKeys::last_wins);
    // The parser may have gone over white space behind the value; that is not counted. For "12
    // apples" the length is 2.
    first.length = text.substr(0, first.length).find_last_not_of(white_space) + 1;
    return first;
  } catch (const ParseError&) {
    return std::nullopt;
  }
}

std::string write(const Value& value) {
  std::string out;
  write_value(out, value, -1);
  return out;
}

std::string write_pretty(const Value& value) {
  std::string out;
  write_value(out, value, 0);
  return out;
}

std::string write_for_script(const Value& value) {
  constexpr std::pair<std::string_view, std::string_view> escapes[] = {
      {"<", "\\u003c"}, {">", "\\u003e"}, {"&", "\\u0026"}, {"\u2028", "\\u2028"}, {"\u2029", "\\u2029"},
  };
  std::string text = write(value);
  for (const auto& [character, escape] : escapes)
    text = text::replace_all(std::move(text), character, escape);
  return text;
}

std::string number_text(double number) {
  if (!std::isfinite(number)) return "null";
  // Enough because of the range for plain digits below: a long case such as
  // -0.000012345678901234567 takes 24 characters, whereas 1e300 in plain digits would take 301.
  char buffer[32];
  const double size = std::abs(number);
  // Plain digits where a person would write them, an exponent outside.
  const bool plain = size == 0 || (size >= 1e-5 && size < 1e16);
  const auto [end, failed] = std::to_chars(buffer, buffer + sizeof buffer, number,
                                           plain ? std::chars_format::fixed
                                                 : std::chars_format::scientific);
  std::string text(buffer, end);
  // The added ".0" keeps the number a double when it is read again; "1" would come back as an
  // integer.
  if (plain) return text.find('.') == std::string::npos ? text + ".0" : text;
  // 1e-07 is written 1e-7, 1e+20 is written 1e20.
  const std::size_t exponent = text.find('e') + 1;
  const bool negative = text[exponent] == '-';
  // The exponent is not zero here, as numbers from 1 to 10 were written plainly, so a digit other
  // than 0 is found.
  const std::size_t digits = text.find_first_not_of('0', exponent + 1);
  return text.substr(0, exponent) + (negative ? "-" : "") + text.substr(digits);
}

// Works on the raw text, before it is parsed, and looks only at backslashes. A high half directly
// followed by a low one is skipped as a pair of 12 characters; a half without its partner is
// replaced. Two high halves in a row are judged one by one, so the second may still pair with what
// follows.
std::optional<std::string> without_lone_surrogates(std::string_view text) {
  // What the escape "\\uD83D" stands for, or 0.
  const auto unit_at = [&](std::size_t at) {
    unsigned unit = 0;
    if (at + 6 > text.size() || text.substr(at, 2) != "\\u") return unit;
    const char* const end = text.data() + at + 6;
    // All four characters must be hexadecimal digits, or the number would have ended earlier.
    return std::from_chars(end - 4, end, unit, 16).ptr == end ? unit : 0;
  };
  const auto is_high = [](unsigned unit) { return unit >= 0xD800 && unit < 0xDC00; };
  const auto is_low = [](unsigned unit) { return unit >= 0xDC00 && unit < 0xE000; };

  std::string result;
  std::size_t copied = 0;
  for (std::size_t at = text.find('\\'); at != text.npos; at = text.find('\\', at)) {
    const unsigned unit = unit_at(at);
    if (is_high(unit) && is_low(unit_at(at + 6))) {
      at += 12;
    } else if (is_high(unit) || is_low(unit)) {
      result.append(text.substr(copied, at - copied)).append("\uFFFD");
      copied = at += 6;
    } else {
      at += 2;  // an escaped backslash begins no escape
    }
  }
  // `copied` is at least 6 once something has been replaced, so 0 means that the text can be used
  // as it is.
  if (copied == 0) return std::nullopt;
  return result.append(text.substr(copied));
}

const Value* find(const Value& value, std::string_view name) {
  const Object* object = value.if_object();
  return object ? find(*object, name) : nullptr;
}
const Value* find(const Object& object, std::string_view name) {
  return object.if_contains(name);
}

// A missing member, one that is no string and an empty string look the same to the caller.
static std::string_view text_in(const Value* member) {
  return member && member->is_string() ? std::string_view(member->get_string()) : std::string_view();
}
std::string_view text_of(const Value& value, std::string_view name) {
  return text_in(find(value, name));
}
std::string_view text_of(const Object& object, std::string_view name) {
  return text_in(find(object, name));
}

}  // namespace orvane::json
