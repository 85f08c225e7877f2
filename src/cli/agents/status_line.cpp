/*
 * Puts our command into the status line settings and takes it out again without losing the user's
 * own. The user's command travels inside ours as a base64 option, so the settings text is the one
 * place that keeps it. `with_status_line` packs it in, `without_status_line` unpacks it, and both
 * read it through `users_command`.
 */
#include "cli/agents/status_line.h"

#include <optional>

#include "base/digest.h"
#include "base/jsonc.h"
#include "base/text.h"
#include "cli/agents/own_entry.h"
#include "cli/settings/config.h"

namespace orvane::cli::agents {
namespace {

constexpr std::string_view chain_option = " --chain-command-b64 ";

const jsonc::Path place = {"statusLine"};
const jsonc::Path command_place = {"statusLine", "command"};

// Our hook commands for other events pass the first test, so the event has to be checked too.
bool is_own_status_line(std::string_view command) {
  return is_own_hook_command(command) && command.find("--event statusline") != command.npos;
}

// What the user had before, as our command keeps it. Empty when that was nothing.
std::string users_command(std::string_view command) {
  if (!is_own_status_line(command)) return std::string(text::trim(command));
  const std::size_t option = command.find(chain_option);
  if (option == command.npos) return "";
  command = text::trim(command.substr(option + chain_option.size()));
  if (command.starts_with('"') || command.starts_with('\'')) command.remove_prefix(1);
  // Base64 has no spaces or quotes, so the first of them ends the value: from "Zm9v || true" it
  // takes "Zm9v", which is "foo".
  const auto kept = digest::from_base64(command.substr(0, command.find_first_of(" '\"")));
  return kept && text::is_valid_utf8(*kept) ? std::string(text::trim(*kept)) : "";
}

}  // namespace

std::string with_status_line(const std::string& settings, const HookWiring& wiring,
                             const ProcessEnv& env) {
  static const Agent& antigravity = agent_of(record::parse<HookAgent>("antigravity-cli"));
  jsonc::Document document(settings);
  const json::Value* present = document.find(place);
  if (present && !present->is_object())
    throw ConfigError("`statusLine` is present in settings.json but not an object");
  // Unwraps our command if it is there already, so a second run packs the user's command again and
  // not ours within ours.
  const std::string users =
      present ? users_command(json::text_of(*present, "command")) : std::string();
  std::string command = hook_command(antigravity, "statusline", wiring, env);
  if (!users.empty())
    command.insert(command.rfind(" || "), std::string(chain_option) + digest::base64(users));
  if (!present)
    document.set(place, {{"type", "command"}, {"enabled", true}, {"stack_with_default", true}});
  else if (!json::find(*present, "type"))
    document.set({"statusLine", "type"}, "command");
  // In an object that was there, just the command changes and a missing type is added; other
  // members stay as the user set them.
  document.set(command_place, json::Value(command));
  return document.text();
}

std::string without_status_line(const std::string& settings) {
  jsonc::Document document(settings);
  const json::Value* present = document.find(place);
  const std::string_view command = present ? json::text_of(*present, "command") : "";
  if (!is_own_status_line(command)) return settings;
  // `users` is a string of its own, so changing the document can't touch it. With nothing to give
  // back, the whole `statusLine` object goes.
  if (const std::string users = users_command(command); !users.empty())
    document.set(command_place, json::Value(users));
  else
    document.remove(place);
  return document.text();
}

}  // namespace orvane::cli::agents
