// JSON as people write it into the settings of editors and agents: with comments and with commas
// behind the last member. Plain JSON is edited here too, since whatever is not changed keeps its
// text: comments, order, indentation, line breaks, and the digits of its numbers.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"

namespace orvane::jsonc {

// The same text in plain JSON, every character in its old place: blanks stand where comments,
// superfluous commas and a byte order mark were.
std::string to_json(std::string_view text);

// Throws a json::ParseError with the place in this text.
json::Value parse(std::string_view text);

// The names that lead to a value: {"mcpServers", "orvane", "url"}. In a list a name is an index:
// "0".
using Path = std::vector<std::string>;

class Document {
 public:
  // A text without any value stands for {}. Throws a json::ParseError.
  explicit Document(std::string text);

  const std::string& text() const { return text_; }
  const json::Value& value() const { return value_; }
  // Null when nothing is there.
  const json::Value* find(const Path& path) const;

  // Puts a value in its place, or behind the last of its neighbours. Only what differs from the old
  // value is written, down to single members and items: a caller may take a whole list, change one
  // item and set it again, and the comments within the others stay. Throws "`mcpServers` is present
  // but not an object" when something else stands on the way.
  void set(const Path& path, const json::Value& value);

  // Takes out a member or item, with its line and the comment on it. Returns whether it was there.
  bool remove(const Path& path);

 private:
  struct Child;
  struct Container;

  std::size_t value_place(const Path& path) const;
  Container container(const Path& path) const;
  std::size_t rest_of_line(std::size_t from) const;
  std::string indentation(std::size_t place) const;
  std::string written(const json::Value& value, const std::string& indent, bool on_one_line) const;
  void set_items(const Path& path, const json::Array& old, const json::Array& items);
  void insert(const Path& parent, std::size_t index, const std::optional<std::string>& key,
              const json::Value& value);
  void change(std::string text);

  std::string text_;
  std::string bare_;  // the text with blanks in the place of comments
  json::Value value_;
};

}  // namespace orvane::jsonc
