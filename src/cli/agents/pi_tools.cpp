/*
 * Assembles what Pi needs to know about showing the memory's tools, and checks the user's own
 * texts for them. pi_tools calls overrides(), which reads a JSON file next to the configuration,
 * parses it and compares each entry with the input schema of the tool it names. The first mismatch
 * throws, so a result holds checked texts only. Without the setting, no file is read and the
 * overrides are empty.
 */
#include "cli/agents/pi_tools.h"

#include <map>

#include "base/error.h"
#include "base/files.h"
#include "base/text.h"
#include "cli/settings/config.h"
#include "cli/settings/config_checks.h"
#include "mcp/tools.h"

namespace orvane::cli::agents {
namespace {

namespace fs = std::filesystem;

// Absent `params` keep the tool's own parameters, whereas an empty object replaces them by none.
// Unknown keys are refused, so that a misspelt one doesn't go unnoticed.
struct ToolTexts {
  std::optional<std::string> description;
  // Where there are some, the model sees no other parameters.
  std::optional<std::map<std::string, std::string>> params;

  static const record::Table& table() {
    using T = ToolTexts;
    static const auto table =
        record::Table::of<T>("PiToolOverride",
                             {
                                 record::optional<&T::description>("description").left_out(),
                                 record::optional<&T::params>("params").left_out(),
                             })
            .refuses_unknown();
    return table;
  }
};
using Overrides = std::map<std::string, ToolTexts>;

// The limit counts code points, not bytes: 4096 letters of two bytes each still pass.
bool is_usable(const std::string& text) {
  return !text::is_blank(text) && text::count_code_points(text) <= 4096;
}

void check(const std::string& name, const ToolTexts& texts, const json::Value& schema) {
  if (texts.description && !is_usable(*texts.description))
    throw ConfigError(
        "pi_tool_overrides description for `{}` must be non-empty and at most 4096 characters",
        name);
  if (!texts.params) return;
  const json::Value* properties = json::find(schema, "properties");
  for (const auto& [parameter, text] : *texts.params) {
    if (!properties || !json::find(*properties, parameter))
      throw ConfigError("pi_tool_overrides for `{}` names unknown parameter `{}`", name, parameter);
    if (!is_usable(text))
      throw ConfigError(
          "pi_tool_overrides description for `{}.{}` must be non-empty and at most 4096 characters",
          name, parameter);
  }
  // As the model sees just the listed parameters, leaving out a required one would make it call
  // the tool wrongly. For `memory_query`, empty `params` fail over `query`.
  const json::Value* required = json::find(schema, "required");
  if (required && required->is_array())
    for (const json::Value& parameter : required->get_array())
      if (parameter.is_string() && !texts.params->contains(std::string(parameter.get_string())))
        throw ConfigError("pi_tool_overrides for `{}` omits required parameter `{}`", name,
                          std::string_view(parameter.get_string()));
}

std::string read_overrides(const Config& config, const std::string& name) {
  constexpr std::size_t most = 65536;
  // A configuration path without a folder, such as a bare file name or an empty path, makes the
  // data directory the base.
  const fs::path directory =
      config.file.has_parent_path() ? config.file.parent_path() : config.data_dir;
  const fs::path root =
      in_context("resolving pi_tool_overrides config directory `" + directory.native() + "`",
                 [&] { return fs::canonical(directory); });
  // Both paths are canonical before they are compared. This resolves ".." and symbolic links, so a
  // link inside the folder that leads out of it is refused as well.
  const fs::path file = in_context("resolving pi_tool_overrides file `" + name + "`",
                                   [&] { return fs::canonical(root / name); });
  if (!files::is_within(file, root))
    throw ConfigError("pi_tool_overrides `{}` escapes the config directory", name);
  if (!fs::is_regular_file(file))
    throw ConfigError("pi_tool_overrides `{}` must point to a regular file", name);
  const auto text = in_context("reading pi_tool_overrides file `" + name + "`", [&] {
    // One byte above the limit is asked for, which tells a file of exactly 65536 bytes, still
    // allowed, from a larger one.
    return files::Directory(file.parent_path()).read(file.filename(), most + 1);
  });
  if (!text || text->size() > most)
    throw ConfigError("pi_tool_overrides file `{}` exceeds the {} byte limit", name, most);
  return *text;
}

Overrides overrides(const Config& config) {
  if (!config.pi_tool_overrides) return {};
  const std::string name = checked_pi_tool_overrides(*config.pi_tool_overrides);
  const std::string text = read_overrides(config, name);
  const auto overrides = in_context("parsing pi_tool_overrides file `" + name + "`", [&] {
    // A repeated key is an error, so that no text silently replaces another for the same tool.
    return record::from_json<Overrides>(json::parse(text, json::RepeatedKeys::refused));
  });
  std::map<std::string, json::Value, std::less<>> schemas;
  // The schemas come from the tools themselves, so the checks follow any change to a tool's
  // parameters.
  for (const mcp::Tool& tool : mcp::all_tools())
    schemas.emplace(tool.name(), tool.definition().at("inputSchema"));
  for (const auto& [tool, texts] : overrides) {
    const auto schema = schemas.find(tool);
    if (schema == schemas.end())
      throw ConfigError("pi_tool_overrides names unknown tool `{}`", tool);
    // A known tool with an empty object passes: there is nothing to check in it.
    check(tool, texts, schema->second);
  }
  return overrides;
}

}  // namespace

json::Object pi_tools(const Config& config) {
  return {{"exposure", record::name(config.pi_tool_exposure)},
          {"direct", record::to_json(config.pi_direct_tools)},
          {"overrides", record::to_json(overrides(config))}};
}

}  // namespace orvane::cli::agents
