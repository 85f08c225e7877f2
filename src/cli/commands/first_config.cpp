/*
 * Builds the text of a first config.toml from an embedded template. It walks the template line by
 * line, finds the declaration of each setting in the Config table and puts that declaration's
 * description above it as a comment. The values of auth are set at the end, on the parsed
 * document, so that their quoting is left to the TOML writer.
 */
#include "cli/commands/first_config.h"

#include <algorithm>
#include <fmt/format.h>
#include <stdexcept>
#include <string_view>
#include <vector>

#include "base/embedded.h"
#include "base/text.h"
#include "base/toml_document.h"
#include "core/settings.h"

namespace orvane::cli {
namespace {

constexpr std::size_t widest_comment = 98;

using Names = std::vector<std::string_view>;

// {"auto_improve", "eval"} for the line "[auto_improve.eval]", {"auto_improve", "eval", "command"}
// for "command = ..." below it. Empty for a line that sets nothing.
Names names_in(std::string_view line, const Names& table) {
  if (line.starts_with('[')) {
    // Skips all leading brackets, so "[[a.b]]" gives the same names as "[a.b]".
    line.remove_prefix(line.find_first_not_of('['));
    return text::split(line.substr(0, line.find(']')), '.');
  }
  // Only a name followed by exactly " = " sets something. In "two words" the rest after the blank
  // is " words", so the result is empty.
  const std::size_t blank = line.find(' ');
  if (blank == line.npos || !line.substr(blank).starts_with(" = ")) return {};
  Names names = table;
  names.push_back(line.substr(0, blank));
  return names;
}

// What is within a map or a list was declared with it.
const record::Field& declaration_of(const Names& names) {
  // Descends one table per name and stops at the first field whose type is no table; names left
  // over then yield that field. The names must not be empty, or there would be nothing to return.
  const record::Table* table = &Config::table();
  const record::Field* found = nullptr;
  for (const std::string_view name : names) {
    if (!table) break;
    const auto field = std::ranges::find(table->fields(), name, &record::Field::name);
    if (field == table->fields().end())
      throw std::logic_error(fmt::format("first_config.toml has an unknown setting: {}", name));
    found = &*field;
    table = dynamic_cast<const record::Table*>(&field->type());
  }
  return *found;
}

}  // namespace

std::string first_config(const json::Object& auth) {
  std::string config;
  Names table;
  const record::Field* explained = nullptr;
  const std::string_view settings = text::trim(embedded::text("cli/commands/first_config.toml"));
  for (std::string_view line : text::split(settings, '\n')) {
    // "#name = ..." only shows a setting; "# ..." is a comment.
    const bool only_shows = line.size() > 1 && line[0] == '#' && line[1] != ' ';
    // Without its "#", a setting or table header that is only shown is read like a real one and
    // gets its explanation too.
    const std::string_view setting = line.substr(only_shows ? 1 : 0);
    const Names names = names_in(setting, table);
    if (setting.starts_with('[')) table = names;
    if (!names.empty()) {
      const record::Field& field = declaration_of(names);
      // Fields are compared by address: a map's header and the lines below it lead to the same
      // declaration, which is explained once.
      if (!field.description.empty() && &field != explained) {
        const std::string comment = text::wrapped(field.description, widest_comment);
        if (!config.ends_with("\n\n")) config += "\n";
        config += fmt::format("# {}\n", text::replace_all(comment, "\n", "\n# "));
      }
      explained = &field;
      // A setting that is only shown loses its "#" if auth has a value for it: "#root_name = ..."
      // becomes "root_name = ...", and set() below supplies the value.
      if (table == Names{"auth"} && auth.contains(names.back())) line = setting;
    }
    config.append(line).append("\n");
  }

  toml::Document document(config);
  for (const auto& member : auth) document.set({"auth", member.key()}, member.value());
  return document.text();
}

}  // namespace orvane::cli
