#include "cli/harness/crush.h"

#include <fmt/format.h>
#include <stdexcept>

#include "base/error.h"
#include "base/files.h"
#include "base/json.h"
#include "base/text.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;

json::Value& member(json::Object& object, std::string_view name, json::Value otherwise) {
  json::Value& value = object[name];
  if (value.is_null()) value = std::move(otherwise);
  return value;
}

json::Object read_configuration(const fs::path& file) {
  const std::string text = files::read_if_exists(file).value_or("");
  if (text::is_blank(text)) return {};
  json::Value value = in_context(fmt::format("parsing Crush config {}", file.native()), [&] { return json::parse(text); });
  if (value.is_null()) return {};
  if (!value.is_object()) throw std::runtime_error("Crush global config must be a JSON object");
  return std::move(value.get_object());
}

}  // namespace

fs::path crush_configuration(const fs::path& directory, const ProcessEnv& env) {
  if (const auto named = env.path("CRUSH_GLOBAL_CONFIG")) return directory / *named;
  return directory / env.path("XDG_CONFIG_HOME").value_or(env.home().value_or("") / ".config") / "crush";
}

void write_crush_configuration(const fs::path& folder, const fs::path& own, std::string_view context) {
  json::Object configuration = read_configuration(own / "crush.json");
  json::Value& options = member(configuration, "options", json::Object());
  if (!options.is_object()) throw std::runtime_error("Crush global config `options` must be a JSON object");
  json::Value& paths = member(options.get_object(), "global_context_paths", json::Array());
  if (!paths.is_array()) throw std::runtime_error("Crush `options.global_context_paths` must be an array");
  const fs::path packet = folder / "managed-workstream.md";
  // These it reads only as long as nobody names others.
  if (paths.get_array().empty())
    for (const fs::path& usual : {own / "CRUSH.md", own.parent_path() / "AGENTS.md"})
      paths.get_array().emplace_back(usual.native());
  paths.get_array().emplace_back(packet.native());
  files::append(packet, context);
  files::append(folder / "crush.json", json::write_pretty(configuration));
  if (fs::is_regular_file(own / "crushrc"))
    files::append(folder / "crushrc", fmt::format("cd {} && source {}\n", text::shell_quoted(own.native()),
                                                  text::shell_quoted((own / "crushrc").native())));
}

}  // namespace orvane::cli
