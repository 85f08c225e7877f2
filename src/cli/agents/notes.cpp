/*
 * Cuts a section out of an embedded text and fills in its placeholders, and quotes texts for YAML.
 */
#include "cli/agents/notes.h"

#include <fmt/format.h>

#include "base/embedded.h"
#include "base/text.h"

namespace orvane::cli::agents {

std::string note(std::string_view file, std::string_view section, const NoteValues& values) {
  const std::string_view all = embedded::text(fmt::format("cli/agents/{}.txt", file));
  const std::string heading = fmt::format("[{}]\n", section);
  std::size_t begin = all.starts_with(heading) ? 0 : all.find("\n" + heading);
  if (begin == all.npos) return "";
  begin = all.find('\n', begin + 1) + 1;
  // The + 1 keeps the section's last line feed. In the last section find returns npos, the sum
  // wraps to 0 and the count becomes huge, so substr runs to the end.
  std::string text(all.substr(begin, all.find("\n[", begin) + 1 - begin));
  for (const auto& [name, value] : values)
    text = text::replace_all(std::move(text), fmt::format("{{{}}}", name), value);
  return text;
}

std::string yaml_quoted(std::string_view text) {
  return "'" + text::replace_all(std::string(text), "'", "''") + "'";
}

}  // namespace orvane::cli::agents
