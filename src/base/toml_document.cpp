/*
 * Edits TOML by replacing ranges of its text, so what lies outside them stays as it was written.
 * An edit scans the text into statements with their positions, picks those its path concerns, and
 * hands a range with its new text to change(), which parses the result and then takes over text
 * and values together. Positions fit the text that was scanned, so after a change the code scans
 * anew or uses positions that lie before it. set() goes from the smallest edit to the largest:
 * none, a value rewritten in place, then the old one removed and the new one inserted.
 */
#include "base/toml_document.h"

#include <algorithm>
#include <cctype>
#include <ranges>
#include <span>

#include "base/text.h"
#include "base/toml.h"

namespace orvane::toml {
namespace {

// --- Writing -------------------------------------------------------------------------------------

std::string quoted(std::string_view value) {
  // A raw DEL character may stand in a JSON string but not in a TOML one.
  return text::replace_all(json::write(json::Value(value)), "\x7f", "\\u007F");
}

std::string key_text(std::string_view name) {
  // isalnum() must not get a negative number, so the bytes are taken as unsigned.
  const bool is_bare = !name.empty() && std::ranges::all_of(name, [](unsigned char c) {
    return std::isalnum(c) || c == '_' || c == '-';
  });
  return is_bare ? std::string(name) : quoted(name);
}

std::string dotted(std::span<const std::string> names) {
  std::string text;
  // An empty name comes back as two quotes, so text is empty only before the first name.
  for (const std::string& name : names) text += (text.empty() ? "" : ".") + key_text(name);
  return text;
}

// Puts everything on one line: an object with a = 1 becomes { a = 1 }, an empty one {}. Objects in
// a list are written inline as well.
std::string value_text(const json::Value& value) {
  std::string text;
  if (value.is_string()) return quoted(value.get_string());
  if (const json::Array* items = value.if_array()) {
    for (const json::Value& item : *items) text += (text.empty() ? "" : ", ") + value_text(item);
    return "[" + text + "]";
  }
  if (const json::Object* members = value.if_object()) {
    for (const auto& member : *members)
      text +=
          (text.empty() ? " " : ", ") + key_text(member.key()) + " = " + value_text(member.value());
    return "{" + text + (text.empty() ? "}" : " }");
  }
  return json::write(value);
}

// A table with its header, and tables within it below. One that only holds tables needs no header.
std::string table_text(const Path& path, const json::Object& members) {
  // Gathered apart, because a key written below an inner header would belong to that inner table.
  // With x = 1 and b.c.y = 2 in it, table a becomes [a] with x, then [a.b.c] with y.
  std::string keys, tables;
  for (const auto& member : members) {
    if (const json::Object* inner = member.value().if_object()) {
      Path inner_path = path;
      inner_path.emplace_back(member.key());
      tables += (tables.empty() ? "" : "\n") + table_text(inner_path, *inner);
    } else {
      keys += key_text(member.key()) + " = " + value_text(member.value()) + "\n";
    }
  }
  // An empty table keeps its header, as nothing else would show that it exists.
  if (keys.empty() && !tables.empty()) return tables;
  return "[" + dotted(path) + "]\n" + keys + (tables.empty() ? "" : "\n") + tables;
}

// --- Finding one's way ---------------------------------------------------------------------------

// A header, or a key with its value.
struct Statement {
  Path path{};            // from the root
  // Under [a], the key b.c has the path a, b, c and a table of 1. For a header it is the length of
  // the path.
  std::size_t table = 0;  // how many of these names the header gives
  bool is_header = false;
  std::size_t begin = 0, end = 0;  // whole lines
  std::size_t value_begin = 0, value_end = 0;
};

// A path starts with itself, and also with the empty path, which stands for the root.
bool starts_with(const Path& path, const Path& beginning) {
  return path.size() >= beginning.size() &&
         std::equal(beginning.begin(), beginning.end(), path.begin());
}

// Finds the statements of a text that is known to be valid.
class Scanner {
 public:
  explicit Scanner(std::string_view text) : text_(text) {}

  // The last header's names go in front of those of each key below it. [h] and [[h]] give the same
  // path, so a list of tables shows up as several headers with equal paths.
  std::vector<Statement> statements() {
    std::vector<Statement> result;
    Path table;
    for (;;) {
      at_ = text_.find_first_not_of(" \t\r\n", at_);
      if (at_ == text_.npos) return result;
      if (text_[at_] == '#') {
        skip_line();
        continue;
      }
      // On the first line rfind() finds nothing, and npos + 1 is 0.
      Statement statement{.begin = text_.rfind('\n', at_) + 1};
      if (text_[at_] == '[') {
        at_ = text_.find_first_not_of("[ \t", at_);
        table = keys();
        statement.path = table;
        statement.is_header = true;
      } else {
        statement.path = table;
        for (std::string& key : keys()) statement.path.push_back(std::move(key));
        at_ = text_.find_first_not_of(" \t", at_ + 1);  // behind the "="
        statement.value_begin = at_;
        statement.value_end = skip_value();
      }
      statement.table = table.size();
      // Goes on from the end of the value or name, so a comment behind it counts as part of the
      // statement.
      skip_line();
      statement.end = at_;
      result.push_back(std::move(statement));
    }
  }

 private:
  // Stops behind the line break, or at the end of the text when the last line has none.
  void skip_line() { at_ = std::min(text_.find('\n', at_), text_.size() - 1) + 1; }

  // Ends before the "=" or "]".
  Path keys() {
    Path result;
    for (;; ++at_) {
      at_ = text_.find_first_not_of(" \t", at_);
      const std::size_t begin = at_;
      if (text_[at_] == '"' || text_[at_] == '\'') {
        skip_string();
        // The parser resolves quotes and escapes, so "a.b" stays one name with a dot in it.
        const std::string line = "key = " + std::string(text_.substr(begin, at_ - begin));
        result.emplace_back(parse(line).at("key").get_string());
      } else {
        at_ = text_.find_first_of(" \t.=]", at_);
        result.emplace_back(text_.substr(begin, at_ - begin));
      }
      at_ = text_.find_first_not_of(" \t", at_);
      if (text_[at_] != '.') return result;
    }
  }

  // Returns where the value ends, without the blanks and the comment behind it.
  std::size_t skip_value() {
    std::size_t end = at_;
    for (int depth = 0; at_ < text_.size();) {
      const char c = text_[at_];
      if (c == '"' || c == '\'') {
        skip_string();
      } else if (c == '#' || c == '\n') {
        // Outside brackets this ends the value. Within them the value goes on, and brackets in a
        // comment are not counted: "[1, # ]" with "2]" on the next line ends behind "2]".
        if (depth == 0) break;
        skip_line();
        continue;
      } else {
        if (c == '[' || c == '{') ++depth;
        if (c == ']' || c == '}') --depth;
        ++at_;
        // Blanks do not move the end, so those before a comment or line break, and the "\r" of a
        // Windows line, stay out of the value.
        if (c == ' ' || c == '\t' || c == '\r') continue;
      }
      end = at_;
    }
    return end;
  }

  void skip_string() {
    const char quote = text_[at_];
    const std::string three(3, quote);
    const bool is_long = text_.substr(at_).starts_with(three);
    const std::string_view closing = std::string_view(three).substr(0, is_long ? 3 : 1);
    at_ += closing.size();
    // In double quotes a backslash takes the next character with it, so an escaped quote does not
    // close the string. Single quotes know no escapes.
    while (!text_.substr(at_).starts_with(closing))
      at_ += quote == '"' && text_[at_] == '\\' ? 2 : 1;
    at_ += closing.size();
    // A long string may end in quotes of its own.
    while (is_long && at_ < text_.size() && text_[at_] == quote) ++at_;
  }

  std::string_view text_;
  std::size_t at_ = 0;
};

bool is_list_of_tables(const json::Value& value) {
  const json::Array* items = value.if_array();
  // all_of() is true for an empty list too. That one is written as a key instead: h = [].
  return items && !items->empty() &&
         std::ranges::all_of(*items, [](const json::Value& item) { return item.is_object(); });
}

// The key whose value is what the path leads to, or an inline table around it.
const Statement* key_that_holds(const std::vector<Statement>& all, const Path& path) {
  for (const Statement& statement : all)
    if (!statement.is_header && starts_with(path, statement.path)) return &statement;
  return nullptr;
}

// What the names lead to within an inline table; made where it is missing.
json::Value& part_of(json::Value& whole, std::span<const std::string> names) {
  json::Value* part = &whole;
  for (const std::string& name : names) {
    // A missing name gets a null from operator[], which the next round turns into an object to go
    // down into.
    if (part->is_null()) part->emplace_object();
    part = &part->as_object()[name];
  }
  return *part;
}

}  // namespace

// Parses the member, since the parameter has been moved from by then. This needs text_ to be
// declared before values_.
Document::Document(std::string text) : text_(std::move(text)), values_(parse(text_)) {}

// The result points into values_, so it is good only until the next change. An empty path finds
// nothing.
const json::Value* Document::find(const Path& path) const {
  const json::Object* table = &values_;
  const json::Value* value = nullptr;
  for (const std::string& name : path) {
    value = table ? table->if_contains(name) : nullptr;
    if (!value) return nullptr;
    // Null for anything but an object, lists included, so a further name finds nothing there.
    table = value->if_object();
  }
  return value;
}

void Document::set(const Path& path, const json::Value& value) {
  if (const json::Value* present = find(path); present && *present == value) return;
  const std::vector<Statement> all = Scanner(text_).statements();
  if (const Statement* key = key_that_holds(all, path)) {
    // A copy is altered and written out in place of the whole value: servers = {} becomes servers
    // = { a = 1 }. If the path is the key's own, no names are left and the copy itself is
    // replaced.
    json::Value whole = *find(key->path);
    part_of(whole, std::span(path).subspan(key->path.size())) = value;
    return change(key->value_begin, key->value_end, value_text(whole));
  }
  // Comes after the search for a key, so a list that stands as h = [] is filled inline rather than
  // turned into [[h]].
  if (is_list_of_tables(value)) return set_tables(path, value.get_array());
  // Found before remove() runs. Nothing in front of the first match goes, except perhaps an empty
  // line, so its position can be used afterwards.
  const auto old =
      std::ranges::find_if(all, [&](const auto& each) { return starts_with(each.path, path); });
  remove(path);
  if (const json::Object* members = value.if_object()) {
    // The last table went with the empty line before it, and comes back with one.
    const bool keeps_place = old != all.end() && old->is_header && old->begin <= text_.size();
    insert_table(path, *members, keeps_place ? std::optional(old->begin) : std::nullopt);
  } else {
    insert_key(path, value);
  }
}

void Document::set_tables(const Path& path, const json::Array& tables) {
  const std::vector<Statement> all = Scanner(text_).statements();
  const json::Value* present = find(path);
  const json::Array old = present && present->is_array() ? present->get_array() : json::Array();
  // old is empty in this case, so the positions scanned above are not used for the removed table.
  if (present && !present->is_array()) remove(path);

  // Where each of the old ones stands, with all that is in it.
  struct Place {
    std::size_t begin, end;
  };
  std::vector<Place> places;
  for (const Statement& each : all) {
    if (!starts_with(each.path, path)) continue;
    if (each.is_header && each.path == path)
      places.push_back({each.begin, each.end});
    else if (!places.empty())
      places.back().end = each.end;
  }
  // Those that stay are left alone, all others go, and what is new comes last.
  std::size_t kept = 0;
  std::vector<Place> gone;
  std::size_t last = text_.size();
  for (std::size_t i = 0; i < places.size() && i < old.size(); ++i) {
    // Compares in order: old 1, 2 against new 1, 3 keeps the first, drops the second and adds 3
    // behind the first.
    if (kept < tables.size() && old[i] == tables[kept]) {
      ++kept;
      last = places[i].end;
    } else {
      gone.push_back(places[i]);
    }
  }
  std::string added;
  for (std::size_t i = kept; i < tables.size(); ++i) {
    added += "\n[[" + dotted(path) + "]]\n";
    for (const auto& member : tables[i].get_object())
      added += key_text(member.key()) + " = " + value_text(member.value()) + "\n";
  }
  // With nothing kept, the new tables take the place of the first one that goes.
  if (kept == 0 && !gone.empty()) last = gone.front().begin;
  std::string text = text_;
  for (std::size_t i = gone.size(); i-- > 0;) {
    std::size_t end = gone[i].end;
    // The empty line between two of them goes too.
    while (end < text.size() && text[end] == '\n') ++end;
    // What is erased in front of the insertion point moves it forward. If 13 characters go before
    // a kept table that ended at 29, last becomes 16.
    if (gone[i].begin < last) last -= end - gone[i].begin;
    text.erase(gone[i].begin, end - gone[i].begin);
  }
  if (last > 0 && text[last - 1] != '\n') added.insert(0, "\n");
  // Each added table brings an empty line before it. The first drops its own at the start of the
  // text or where an empty line already stands.
  if (last == 0 || text.substr(0, last).ends_with("\n\n")) added.erase(0, added.empty() ? 0 : 1);
  if (last < text.size() && text[last] != '\n' && !added.empty()) added += "\n";
  text.insert(last, added);
  change(0, text_.size(), std::move(text));
}

bool Document::remove(const Path& path) {
  if (!find(path)) return false;
  const std::vector<Statement> all = Scanner(text_).statements();
  const Statement* key = key_that_holds(all, path);
  // The path leads into an inline table, so the key stays and its value is written again without
  // that member. A key with exactly this path goes with its whole line below.
  if (key && key->path.size() < path.size()) {
    json::Value whole = *find(key->path);
    const std::span names = std::span(path).subspan(key->path.size());
    part_of(whole, names.first(names.size() - 1)).as_object().erase(path.back());
    change(key->value_begin, key->value_end, value_text(whole));
    return true;
  }
  // A table may stand in several places. The last goes first: the others stay where they were
  // found.
  for (std::size_t i = all.size(); i > 0; --i) {
    if (!starts_with(all[i - 1].path, path)) continue;
    // Neighbouring statements under the path go as one range, with the comments between them. A
    // comment above the first stays.
    std::size_t end = all[i - 1].end;
    while (i > 1 && starts_with(all[i - 2].path, path)) --i;
    const std::size_t begin = all[i - 1].begin;
    // Otherwise the empty lines before and behind the gap would meet.
    if (begin == 0 || std::string_view(text_).substr(0, begin).ends_with("\n\n"))
      while (end < text_.size() && text_[end] == '\n') ++end;
    // The empty line before the last table came with it.
    const bool is_last = begin > 1 && end == text_.size() && text_[begin - 2] == '\n';
    // In "[a]\n\n[b]\n" table b begins at 5 and the empty line at 4, so cutting from 4 leaves
    // "[a]\n".
    change(is_last ? begin - 1 : begin, end, "");
  }
  return true;
}

void Document::insert_key(const Path& path, const json::Value& value) {
  const Path parent(path.begin(), path.end() - 1);
  const std::vector<Statement> all = Scanner(text_).statements();
  const std::string assigned = " = " + value_text(value) + "\n";
  // Headers with more names than the parent are passed over, as a key behind [a.b] would land in
  // that table. For a root key the parent is empty, which leaves the keys above the first header.
  for (const Statement& each : std::views::reverse(all)) {
    // The last line of its table, or of one with dotted keys ("auth.secure_cookie = true").
    if (each.table <= parent.size() && starts_with(each.path, parent))
      return change(each.end, each.end, dotted(std::span(path).subspan(each.table)) + assigned);
  }
  if (!parent.empty()) return insert_table(parent, {{path.back(), value}}, std::nullopt);

  // Before the first header and the comment that belongs to it.
  std::size_t place = all.empty() ? text_.size() : all.front().begin;
  while (!all.empty() && place > 0) {
    // place - 1 is the break that ends the line above, so the search starts before it. An empty
    // line stops the climb, and the comment above that one stays where it is.
    const std::size_t line = place < 2 ? 0 : text_.rfind('\n', place - 2) + 1;
    if (text_[line] != '#') break;
    place = line;
  }
  change(place, place, key_text(path.back()) + assigned + (all.empty() ? "" : "\n"));
}

void Document::insert_table(const Path& path, const json::Object& members,
                            std::optional<std::size_t> old_place) {
  std::string text = table_text(path, members);
  std::size_t place = old_place.value_or(text_.size());
  if (!old_place) {
    // Behind its neighbours, if it has any.
    const Path parent(path.begin(), path.end() - 1);
    const std::vector<Statement> all = Scanner(text_).statements();
    // For servers.new this finds the last statement under servers, then passes any keys that
    // follow it, since the new header would claim them. A table at the root goes to the end.
    for (std::size_t i = all.size(); i > 0 && !parent.empty(); --i) {
      if (!starts_with(all[i - 1].path, parent)) continue;
      while (i < all.size() && !all[i].is_header) ++i;
      place = all[i - 1].end;
      break;
    }
    if (place > 0 && !std::string_view(text_).substr(0, place).ends_with("\n\n"))
      text.insert(0, "\n");
  }
  if (place < text_.size() && text_[place] != '\n') text += "\n";
  change(place, place, std::move(text));
}

void Document::change(std::size_t begin, std::size_t end, std::string text) {
  // Text added behind a last line without a break would otherwise run on in that line.
  if (begin > 0 && begin == text_.size() && text_.back() != '\n') text.insert(0, "\n");
  std::string changed = text_.substr(0, begin) + text + text_.substr(end);
  // Parsed before either member is assigned: if the new text is no TOML, the exception leaves both
  // as they were.
  values_ = parse(changed);
  text_ = std::move(changed);
}

}  // namespace orvane::toml
