/*
 * Takes entries from mcp_entry through with_entry and without_entries and checks the resulting
 * text, without touching a settings file. The first test covers the clients in the table that take
 * an entry, in each way they can connect; the other two cover the special rules for OpenCode and
 * Codex.
 */
#include "cli/agents/mcp_document.h"

#include <gtest/gtest.h>

#include "cli/agents/mcp_entry.h"
#include "cli/agents/own_entry.h"

namespace orvane::cli::agents {
namespace {

constexpr std::string_view url = "http://127.0.0.1:49374/mcp";

const Agent& client(std::string_view name) {
  return agent_of(record::parse<McpClient>(name));
}

// The entry's address has a query that `url` in is_ours lacks, so removal has to recognise the
// server in spite of it.
json::Object entry_of(const Agent& client, bool by_bridge) {
  return mcp_entry(client, {.url = std::string(url) + "?profile=core", .by_bridge = by_bridge});
}

bool is_ours(std::string_view, const json::Value& entry) {
  return is_own_server(entry, url);
}

TEST(McpDocumentTest, EveryClientsEntryIsFoundAgainAndLeavesNoTrace) {
  for (const Agent& client : all()) {
    // This check comes first because takes_bridge and takes_http dereference client.mcp.
    if (!client.mcp || client.mcp->format == McpServers::Format::printed) continue;
    for (const bool by_bridge : {false, true}) {
      if (!(by_bridge ? takes_bridge(client) : takes_http(client))) continue;
      SCOPED_TRACE(std::string(client.name) + (by_bridge ? " by a bridge" : " by HTTP"));
      const json::Object entry = entry_of(client, by_bridge);
      const std::string installed = with_entry("", client, "orvane", entry);
      EXPECT_EQ(with_entry(installed, client, "orvane", entry), installed);
      const WithoutEntries rest = without_entries(installed, client, is_ours);
      EXPECT_EQ(rest.removed, std::vector<std::string>{"orvane"});
      // Searching for the bare word also catches a table heading or an empty map left under that
      // name.
      EXPECT_EQ(rest.text.find("orvane"), rest.text.npos) << rest.text;
    }
  }
}

TEST(McpDocumentTest, OpenCodeKeepsOneEntryForBothOfItsVersions) {
  const Agent& old = client("opencode");
  const Agent& present = client("opencode2");
  const std::string text = with_entry("", old, "orvane", entry_of(old, false));
  const std::string moved = with_entry(text, present, "orvane", entry_of(present, false));
  // Equal first and last positions mean that the name does not stand there twice.
  EXPECT_EQ(moved.find("orvane"), moved.rfind("orvane"));
  // `type` and `command` are both among the members has_opencode_form accepts, so the refusal here
  // depends on server_of_entry not recognising the command.
  EXPECT_THROW(with_entry(R"({"mcp": {"orvane": {"type": "local", "command": ["mine"]}}})", old,
                          "orvane", entry_of(old, false)),
               std::runtime_error);
}

TEST(McpDocumentTest, CodexKeepsWhatItsUserAllows) {
  const Agent& codex = client("codex");
  const std::string text =
      with_entry("[mcp_servers.orvane.tools.memory_delete_page]\napproval_mode = \"approve\"\n",
                 codex, "orvane", entry_of(codex, true));
  const auto tool = text.find("tools.memory_delete_page]");
  ASSERT_NE(tool, text.npos) << text;
  // Both searches start at the tool's heading and must meet at the same place, so the first mode
  // after it is the user's "approve".
  EXPECT_EQ(text.find("approval_mode = \"approve\"", tool), text.find("approval_mode", tool))
      << text;
  EXPECT_NE(text.find("approval_mode = \"prompt\""), text.npos);
}

}  // namespace
}  // namespace orvane::cli::agents
