/*
 * Puts together the texts that explain a client's MCP setup to a person. mcp_preview fills the
 * client's section of the notes and, unless the format is `printed`, appends the entry as
 * with_entry would write it into empty settings. The other two functions fetch further sections of
 * the same notes, found by the client's name and a suffix.
 */
#include "cli/agents/mcp_preview.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include "base/terminal.h"
#include "base/text.h"
#include "cli/agents/hook_command.h"
#include "cli/agents/mcp_document.h"
#include "cli/agents/notes.h"

namespace orvane::cli::agents {
namespace {

constexpr std::string_view notes = "mcp_notes";

// A token of 12 characters or more keeps its first four, so "abcdefghijkl" becomes
// "abcd...[REDACTED]". One of 11 shows nothing of itself.
std::string shown_token(const std::string& token) {
  constexpr std::size_t shortest = 12;
  return (token.size() < shortest ? "" : token.substr(0, 4) + "...") + "[REDACTED]";
}

// The leading space belongs to the option, so a note can put it right behind a command and no gap
// remains without a token.
std::string token_option(const McpWiring& wiring) {
  return wiring.token ? " --auth-token <token>" : "";
}

// The command of Claude Code that writes the same entry.
std::string claude_command(std::string_view name, const McpWiring& wiring,
                           const std::vector<std::string>& bridge) {
  if (!wiring.by_bridge) {
    return fmt::format(
        "claude mcp add --scope user --transport http {} {}{}",
        text::shell_quoted(std::string(name)), text::shell_quoted(wiring.url),
        wiring.token ? fmt::format(" \\\n    --header \"Authorization: Bearer {}\"", *wiring.token)
                     : "");
  }
  // What follows `--` belongs to the started program and is not read as options of `claude`. The
  // text ends in three spaces and each word brings one more, which gives the same indent of four
  // as the header line above.
  std::string command =
      fmt::format("claude mcp add --scope user --transport stdio{} {} -- \\\n   ",
                  wiring.token ? fmt::format(" --env \"ORVANE_AUTH_TOKEN={}\"", *wiring.token) : "",
                  text::shell_quoted(std::string(name)));
  for (const std::string& word : bridge) command += " " + text::shell_quoted(word);
  return command;
}

}  // namespace

std::string mcp_preview(const Agent& client, const std::filesystem::path& file,
                        std::string_view name, McpWiring wiring, std::string_view server_url) {
  // Masking has to come first, since both the command and the entry below print the token.
  // `wiring` is a copy, so the caller keeps the real one.
  if (wiring.token) wiring.token = shown_token(*wiring.token);
  const std::vector<std::string> bridge = bridge_command(client, wiring);
  std::vector<std::string> quoted;
  // The bridge has at least the program and `mcp-bridge`, so front() and begin() + 1 below are
  // valid.
  for (const std::string& word : bridge) quoted.push_back(yaml_quoted(word));
  const std::string text =
      note(notes, client.name,
           {{"command", claude_command(name, wiring, bridge)},
            {"path", display_path(file)},
            {"base_url", std::string(server_url)},
            {"url", fmt::format("{}/mcp", server_url)},
            {"token_option", token_option(wiring)},
            {"yaml_name", yaml_quoted(name)},
            {"yaml_program", quoted.front()},
            {"yaml_bridge", fmt::format("[{}]", fmt::join(quoted.begin() + 1, quoted.end(), ", "))},
            {"name", std::string(name)}});
  if (client.mcp->format == McpServers::Format::printed) return text;
  // The replacement ends with the key it searched for, so the setting stays and only gains the
  // comment lines. An entry without that key passes unchanged.
  return text + text::replace_all(with_entry("", client, name, mcp_entry(client, wiring)),
                                  "default_tools_approval_mode",
                                  "# Skip per-call approval prompts on orvane's read tools;\n"
                                  "# the destructive ones below still ask first.\n"
                                  "default_tools_approval_mode");
}

std::string refusal_to_write(const Agent& client, const McpWiring& wiring,
                             std::string_view server_url) {
  return std::string(text::trim(
      note(notes, fmt::format("{} refusal", client.name),
           {{"base_url", std::string(server_url)}, {"token_option", token_option(wiring)}})));
}

std::string token_note(const Agent& client) {
  return note(notes, fmt::format("{} token", client.name));
}

}  // namespace orvane::cli::agents
