/*
 * Recognises orvane's own hooks, files and MCP entries among the settings of many agents. The
 * different shapes of an entry are first flattened into words by words_of, which the hook checks
 * join to one line and the server checks read by position. For hooks, visit_commands walks the
 * whole settings tree, and is_own_hook_command splits what it finds into own and foreign commands.
 * For MCP entries, server_of_entry finds the address, on which is_own_server then decides.
 */
#include "cli/agents/own_entry.h"

#include <algorithm>
#include <filesystem>
#include <functional>
#include <vector>

#include "base/text.h"
#include "cli/agents/hook_command.h"

namespace orvane::cli::agents {
namespace {

// A command and its arguments, in each of the forms that agents take: a list, or a text with
// "args".
std::vector<std::string_view> words_of(const json::Value& entry) {
  // The views point into `entry`, which has to outlive them. Values that are no strings are
  // skipped.
  std::vector<std::string_view> words;
  const auto add = [&](const json::Value* value) {
    if (value && value->is_string()) words.push_back(value->get_string());
    if (value && value->is_array())
      for (const json::Value& word : value->get_array())
        if (word.is_string()) words.push_back(word.get_string());
  };
  add(json::find(entry, "command"));
  add(json::find(entry, "args"));
  return words;
}

// Each word is followed by a space: "orvane" with the args "hook", "--event", "Stop" gives "orvane
// hook --event Stop ". No words give an empty text, which visit_commands takes as "no command
// here".
std::string command_line_of(const json::Value& handler) {
  std::string command;
  for (const std::string_view word : words_of(handler)) command.append(word).append(" ");
  return command;
}

// Calls `visit` for each command line anywhere in the settings.
void visit_commands(const json::Value& settings, const std::function<void(std::string)>& visit) {
  if (const json::Array* items = settings.if_array()) {
    for (const json::Value& item : *items) visit_commands(item, visit);
  } else if (const json::Object* members = settings.if_object()) {
    if (std::string command = command_line_of(settings); !command.empty())
      visit(std::move(command));
    // Members are visited even when the object is a command itself, as handlers can be nested at
    // any depth.
    for (const auto& member : *members) visit_commands(member.value(), visit);
  }
}

// Empty both when the option is missing and when it is the last word.
std::string_view after(const std::vector<std::string_view>& words, std::string_view option) {
  const auto found = std::ranges::find(words, option);
  return found == words.end() || found + 1 == words.end() ? "" : *(found + 1);
}

// Some clients keep what leads to the server in an object of its own.
const json::Value& inner_of(const json::Value& entry) {
  const json::Value* transport = json::find(entry, "transport");
  return transport && transport->is_object() ? *transport : entry;
}

std::string_view without_query(std::string_view url) {
  return url.substr(0, url.find('?'));
}

}  // namespace

// The variable alone is enough. Otherwise " hook ", "--event" and a sign of this program must all
// be there. A renamed program, say `/opt/mem hook --event Stop`, counts if `/opt/mem` is its
// lasting path, which is compared without lowering the case.
bool is_own_hook_command(std::string_view command) {
  const auto holds = [](std::string_view text, std::string_view part) {
    return text.find(part) != text.npos;
  };
  if (holds(command, "ORVANE_HOOK_URL=")) return true;
  const std::string text = text::ascii_lower(command);
  return holds(text, " hook ") && holds(text, "--event") &&
         (holds(text, "orvane") || holds(command, lasting_program_path()));
}

bool is_own_hook(const json::Value& handler) {
  if (const json::Value* action = json::find(handler, "action")) return is_own_hook(*action);
  return is_own_hook_command(command_line_of(handler));
}

std::vector<std::string> own_hook_commands(const json::Value& settings) {
  std::vector<std::string> found;
  visit_commands(settings, [&](std::string command) {
    if (is_own_hook_command(command)) found.push_back(std::move(command));
  });
  return found;
}

std::vector<std::string> foreign_commands(const json::Value& settings) {
  std::vector<std::string> found;
  visit_commands(settings, [&](std::string command) {
    if (!is_own_hook_command(command) && text::ascii_lower(command).find("orvane") != command.npos)
      found.push_back(std::move(command));
  });
  return found;
}

bool is_own_file(std::string_view text) {
  // Skips a script's interpreter line, as the mark stands below it. Without a line break, find
  // gives npos, the minimum is size - 1, and the whole text is removed.
  if (text.starts_with("#!")) text.remove_prefix(std::min(text.find('\n'), text.size() - 1) + 1);
  const std::string_view line = text.substr(0, text.find('\n'));
  // Without its first letter, the mark matches "Generated" as well as "generated".
  return line.find("enerated by orvane install-hooks") != line.npos ||
         line.find("enerated by `orvane install-hooks") != line.npos;
}

// The words must be separate: a single text "orvane mcp-bridge" is one word and doesn't match. The
// stem lets `/usr/bin/orvane` and `orvane.exe` count.
bool is_own_bridge(const json::Value& entry) {
  const std::vector<std::string_view> words = words_of(inner_of(entry));
  return words.size() > 1 && words[1] == "mcp-bridge" &&
         (std::filesystem::path(words[0]).stem() == "orvane" || words[0] == lasting_program_path());
}

std::optional<std::string> server_of_entry(const json::Value& entry) {
  const json::Value& inner = inner_of(entry);
  for (const std::string_view name : {"url", "httpUrl", "serverUrl"})
    if (const std::string_view url = json::text_of(inner, name); !url.empty())
      return std::string(url);

  const std::vector<std::string_view> words = words_of(inner);
  // An empty text here means "a bridge without a URL", unlike nullopt, which means "not known to
  // lead to a server". is_own_server relies on the difference.
  if (is_own_bridge(entry)) return std::string(after(words, "--server-url"));
  if (const std::string_view url = after(words, "mcp-remote"); !url.empty())
    return std::string(url);
  return std::nullopt;
}

std::optional<std::string> token_of_entry(const json::Value& entry) {
  constexpr std::string_view scheme = "Bearer ";
  for (const std::string_view place : {"headers", "http_headers", "env"}) {
    const json::Value* values = json::find(entry, place);
    if (!values || !values->is_object()) continue;
    for (const std::string_view name :
         {"Authorization", "ORVANE_AUTH_HEADER", "ORVANE_AUTH_TOKEN"}) {
      // Trimmed before the scheme is looked for, so a bare "Bearer " loses its space, fails the
      // test and is passed over. "Bearer abc" gives "abc"; ORVANE_AUTH_TOKEN is taken without a
      // scheme.
      std::string_view token = text::trim(json::text_of(*values, name));
      if (name != "ORVANE_AUTH_TOKEN") {
        if (!token.starts_with(scheme)) continue;
        token = text::trim(token.substr(scheme.size()));
      }
      // "${ORVANE_AUTH_TOKEN}" only names a variable.
      if (!token.empty() && token.find("${") == token.npos) return std::string(token);
    }
  }
  return std::nullopt;
}

bool is_own_server(const json::Value& entry, std::string_view mcp_url) {
  const auto server = server_of_entry(entry);
  return server && (server->empty() || without_query(*server) == without_query(mcp_url));
}

}  // namespace orvane::cli::agents
