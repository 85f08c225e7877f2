#include "cli/agents/own_entry.h"

#include <algorithm>
#include <filesystem>
#include <vector>

#include "base/text.h"
#include "cli/agents/hook_command.h"

namespace orvane::cli::agents {
namespace {

// A command and its arguments, in each of the forms that agents take: a list, or a text with
// "args".
std::vector<std::string_view> words_of(const json::Value& entry) {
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

std::string_view after(const std::vector<std::string_view>& words, std::string_view option) {
  const auto found = std::ranges::find(words, option);
  return found == words.end() || found + 1 == words.end() ? "" : *(found + 1);
}

std::string_view without_query(std::string_view url) {
  return url.substr(0, url.find('?'));
}

}  // namespace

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
  std::string command;
  for (const std::string_view word : words_of(handler)) command.append(word).append(" ");
  return is_own_hook_command(command);
}

std::optional<std::string> server_of_entry(const json::Value& entry) {
  const json::Value* transport = json::find(entry, "transport");
  const json::Value& inner = transport && transport->is_object() ? *transport : entry;
  for (const std::string_view name : {"url", "httpUrl", "serverUrl"})
    if (const std::string_view url = json::text_of(inner, name); !url.empty())
      return std::string(url);

  const std::vector<std::string_view> words = words_of(inner);
  const bool is_bridge = words.size() > 1 && words[1] == "mcp-bridge";
  if (is_bridge && (std::filesystem::path(words[0]).stem() == "orvane" ||
                    words[0] == lasting_program_path()))
    return std::string(after(words, "--server-url"));
  if (const std::string_view url = after(words, "mcp-remote"); !url.empty())
    return std::string(url);
  return std::nullopt;
}

bool is_own_server(const json::Value& entry, std::string_view mcp_url) {
  const auto server = server_of_entry(entry);
  return server && (server->empty() || without_query(*server) == without_query(mcp_url));
}

}  // namespace orvane::cli::agents
