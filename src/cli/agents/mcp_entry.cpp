/*
 * Turns the JSON form in a client's table row into a finished settings entry. mcp_entry walks the
 * top-level members of the form, and value_of replaces each placeholder with what the wiring says.
 * bridge_command draws on the same bridge_arguments, so the command it returns has the arguments
 * that the entry has.
 */
#include "cli/agents/mcp_entry.h"

#include <stdexcept>

#include "cli/agents/hook_command.h"

namespace orvane::cli::agents {
namespace {

constexpr std::string_view token_variable = "ORVANE_AUTH_TOKEN";

std::string program_of(const McpWiring& wiring) {
  return wiring.has_plain_name ? "orvane" : lasting_program_path();
}

// Without a session, a profile or a data folder, the result is `mcp-bridge --no-session-id
// --server-url <url>`. A token in the wiring is not passed here; it reaches an entry only through
// the placeholders for headers and variables.
json::Array bridge_arguments(const Agent& client, const McpWiring& wiring, bool has_session) {
  json::Array arguments = {"mcp-bridge"};
  const auto add = [&](std::initializer_list<std::string_view> words) {
    for (const std::string_view word : words) arguments.emplace_back(word);
  };
  if (!has_session) add({"--no-session-id"});
  if (has_session && client.kind != AgentKind::claude_code) add({"--agent", client.name});
  add({"--server-url", wiring.url});
  if (!wiring.tool_profile.empty()) add({"--profile", std::string(wiring.tool_profile)});
  if (!wiring.data_dir.empty()) add({"--data-dir", wiring.data_dir.native()});
  return arguments;
}

// Null tells mcp_entry to leave the member out, which is how an entry without a token loses its
// headers. `{needed_env}` is the exception and gives an empty object.
json::Value value_of(std::string_view name, const Agent& client, const McpWiring& wiring) {
  const std::string program = program_of(wiring);
  const auto authorization = [](const std::string& token) -> json::Value {
    return {{"Authorization", "Bearer " + token}};
  };
  if (name == "{url}") return json::Value(wiring.url);
  if (name == "{headers}") return wiring.token ? authorization(*wiring.token) : nullptr;
  // The text `${ORVANE_AUTH_TOKEN}` is written literally for the client to resolve, so the token
  // itself does not enter the file.
  if (name == "{header_reference}")
    return wiring.token ? authorization("${" + std::string(token_variable) + "}") : nullptr;
  if (name == "{token_variable}") return wiring.token ? json::Value(token_variable) : json::Value();
  if (name == "{program}") return json::Value(program);
  if (name == "{bridge}") return bridge_arguments(client, wiring, false);
  if (name == "{session_bridge}") return bridge_arguments(client, wiring, true);
  if (name == "{command}") {
    json::Array command = bridge_arguments(client, wiring, false);
    command.insert(command.begin(), json::Value(program));
    return command;
  }
  if (name == "{token_env}" || name == "{needed_env}") {
    if (wiring.token) return {{token_variable, *wiring.token}};
    return name == "{token_env}" ? json::Value() : json::Value(json::Object());
  }
  if (name == "{header_env}")
    return wiring.token ? json::Value{{"ORVANE_AUTH_HEADER", "Bearer " + *wiring.token}} : nullptr;
  // The argument only refers to ORVANE_AUTH_HEADER. A form that uses this placeholder also needs
  // `{header_env}`, which sets that variable.
  if (name == "{mcp_remote}") {
    json::Array arguments = {"-y", "mcp-remote", json::Value(wiring.url)};
    if (wiring.token)
      for (const char* word : {"--header", "Authorization:${ORVANE_AUTH_HEADER}"})
        arguments.emplace_back(word);
    return arguments;
  }
  // A misspelt placeholder in the table fails here instead of ending up in someone's settings.
  throw std::logic_error("unknown name in an MCP entry: " + std::string(name));
}

}  // namespace

std::vector<std::string> bridge_command(const Agent& client, const McpWiring& wiring) {
  // Whether there is a session is read from the form itself, so the command can't differ from the
  // entry on this point.
  const bool has_session = client.mcp->bridge.find("{session_bridge}") != std::string_view::npos;
  std::vector<std::string> command = {program_of(wiring)};
  for (const json::Value& argument : bridge_arguments(client, wiring, has_session))
    command.emplace_back(argument.get_string());
  return command;
}

json::Object mcp_entry(const Agent& client, const McpWiring& wiring) {
  const json::Value form = json::parse(wiring.by_bridge ? client.mcp->bridge : client.mcp->http);
  json::Object entry;
  for (const auto& [name, value] : form.as_object()) {
    // Only a top-level text that begins with a brace is replaced. Placeholders inside nested
    // objects or in the middle of a text are copied as they stand.
    const bool is_name = value.is_string() && value.get_string().starts_with('{');
    json::Value filled = is_name ? value_of(value.get_string(), client, wiring) : value;
    if (!filled.is_null()) entry[name] = std::move(filled);
  }
  return entry;
}

}  // namespace orvane::cli::agents
