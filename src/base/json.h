// JSON values and texts. Members keep their order; numbers are read exactly.
#pragma once

#include <boost/json/array.hpp>
#include <boost/json/object.hpp>
#include <boost/json/value.hpp>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>

namespace orvane::json {

using Value = boost::json::value;
using Object = boost::json::object;
using Array = boost::json::array;
using String = boost::json::string;

// The text is no JSON. The message ends with " at line {} column {}" and never quotes the text: it may
// hold secrets.
class ParseError : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

enum class RepeatedKeys { last_wins, refused };

Value parse(std::string_view text, RepeatedKeys repeated = RepeatedKeys::last_wins);
// For texts of others that may be anything: null when it is no JSON.
Value parse_or_null(std::string_view text);

// One value at the start of a text that goes on behind it, as models write them into their sentences.
struct FirstValue {
  Value value;
  std::size_t length;  // of its text, with white space before it and none behind
};
// Nothing when the text starts with none.
std::optional<FirstValue> parse_first(std::string_view text);

// Programs that cut a text between the two escapes of one character write half of it, and `parse`
// refuses that. The text with U+FFFD in place of such halves; nothing if there are none.
std::optional<std::string> without_lone_surrogates(std::string_view text);

// On one line, without blanks.
std::string write(const Value& value);
// One member a line, indented by two blanks.
std::string write_pretty(const Value& value);
// As `write`, with nothing in it that could end the script element of a page around it.
std::string write_for_script(const Value& value);

// The shortest text that reads back as the same number: 0.1, 1.0, 1e-7.
std::string number_text(double number);

// The member `name` of an object, or null when `value` is no object or has no such member.
const Value* find(const Value& value, std::string_view name);
// The member as a text, or an empty one. It lives as long as the value.
std::string_view text_of(const Value& value, std::string_view name);
// An object would become a value by a copy, which ends before anybody has looked at what is found in it.
const Value* find(const Object& object, std::string_view name);
std::string_view text_of(const Object& object, std::string_view name);

}  // namespace orvane::json
