// Message catalogs, in the small part of Fluent that orvane's own texts need:
//
//   # A comment.
//   cli-error-report = Error: { $message }
//   common-time-days =
//       { $count ->
//           [one] { $count } day ago
//          *[other] { $count } days ago
//       }
//   cli-hint =
//       A text of several lines keeps its line breaks and loses its indentation.{ "\u000A" }
//
// There are no terms, attributes, functions or references to other messages. A catalog has up to a
// thousand messages and a command shows a few of them, so `messages` only finds where each stands.
#pragma once

#include <fmt/format.h>

#include <concepts>
#include <cstdint>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace orvane::fluent {

class Error : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

struct Message {
  std::string_view id;
  std::string_view value;  // as written; `parse` reads it
};

// All messages in their order. Fails on a line that belongs to none.
std::vector<Message> messages(std::string_view catalog);

// --- Values --------------------------------------------------------------------------------------

struct Variant;

// One stretch of a value: a text, the place of an argument, or a choice by an argument.
struct Element {
  std::string text;
  std::string_view argument{};
  std::vector<Variant> variants{};
};
using Pattern = std::vector<Element>;

struct Variant {
  std::string_view key;
  bool is_default;
  Pattern pattern;
};

Pattern parse(std::string_view value);

struct Argument {
  std::string_view name;
  std::string text;
  std::optional<std::int64_t> number{};  // chooses between singular and plural

  template <class T>
  Argument(std::string_view argument, const T& value)
      : name(argument), text(fmt::to_string(value)) {
    if constexpr (std::integral<T>) number = static_cast<std::int64_t>(value);
  }
};
using Arguments = std::vector<Argument>;

// Whether a language uses the singular (Fluent's `one`) with a number.
using Singular = bool (*)(std::int64_t number);

// Fails when an argument is missing.
std::string format(const Pattern& pattern, const Arguments& arguments, Singular singular);

}  // namespace orvane::fluent
