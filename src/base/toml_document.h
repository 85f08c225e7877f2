// Changes TOML texts that people write too: whatever is not changed keeps its comments, order and
// layout.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"

namespace orvane::toml {

// The names that lead to a value: {"servers", "work", "url"}.
using Path = std::vector<std::string>;

class Document {
 public:
  explicit Document(std::string text);  // throws a ParseError (base/toml.h)

  const std::string& text() const { return text_; }
  const json::Object& values() const { return values_; }
  // Null when nothing is there.
  const json::Value* find(const Path& path) const;

  // Puts a value in the place of the old one, or at the end of its table. An object becomes a table
  // with a header of its own: [servers.work], and a list of objects one such table for each: [[hooks]].
  // Of such a list only what differs is written. Whatever leads there must be a table, or not be
  // there yet.
  void set(const Path& path, const json::Value& value);

  // Takes out a key, or a table with all that is in it. Returns whether it was there.
  bool remove(const Path& path);

 private:
  void set_tables(const Path& path, const json::Array& tables);
  void insert_key(const Path& path, const json::Value& value);
  void insert_table(const Path& path, const json::Object& members,
                    std::optional<std::size_t> old_place);
  void change(std::size_t begin, std::size_t end, std::string text);

  std::string text_;
  json::Object values_;
};

}  // namespace orvane::toml
