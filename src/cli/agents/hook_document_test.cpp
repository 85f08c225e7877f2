#include "cli/agents/hook_document.h"

#include <gtest/gtest.h>

#include "base/jsonc.h"
#include "cli/agents/own_entry.h"

namespace orvane::cli::agents {
namespace {

const Agent& agent(std::string_view name) {
  return agent_of(record::parse<HookAgent>(name));
}

json::Object entries_of(const Agent& agent, std::string url = "http://127.0.0.1:49374") {
  return hook_entries(agent, {.server_url = std::move(url), .data_dir = "/home/ana/data"},
                      {{"HOME", "/home/ana"}});
}

TEST(HookDocumentTest, EveryAgentsEntriesAreTakenForOursAndLeaveNoTrace) {
  for (const Agent& agent : all()) {
    if (!has_hook_document(agent)) continue;
    SCOPED_TRACE(agent.name);
    const bool is_toml = agent.hooks->file.file.ends_with(".toml");
    const std::string users =
        is_toml                ? "# mine\ntheme = \"dark\"\n"
        : agent.takes_comments ? "{\n  // mine\n  \"theme\": \"dark\"\n}\n"
                               : "{\n  \"theme\": \" mine\"\n}\n";
    const std::string installed = with_hooks(users, agent, "settings", entries_of(agent));
    EXPECT_NE(installed.find(" mine"), installed.npos);
    EXPECT_EQ(with_hooks(installed, agent, "settings", entries_of(agent)), installed);

    const std::string rest = without_hooks(installed, agent, "settings").text;
    EXPECT_NE(rest.find(" mine"), rest.npos);
    EXPECT_EQ(rest.find("--event"), rest.npos) << rest;
    if (agent.hooks->beside.empty()) {
      EXPECT_EQ(rest, users);
    }
  }
}

TEST(HookDocumentTest, LeavesNoEventThatWouldSwitchOffAllOthers) {
  const Agent& zcode = agent("zcode");
  const std::string old = R"({"hooks": {"events": {"PreCompact": [{"hooks": [
    {"command": "orvane hook --event pre-compact"}]}], "Mine": []}}})";
  const json::Value events = jsonc::parse(with_hooks(old, zcode, "config.json", entries_of(zcode)))
                                 .at("hooks")
                                 .at("events");
  EXPECT_FALSE(json::find(events, "PreCompact"));
  EXPECT_TRUE(json::find(events, "Mine"));
}

TEST(HookDocumentTest, ListsKeepTheUsersHooksAndRefuseTheirNames) {
  const Agent& kimi = agent("kimi-code");
  const std::string users =
      "[[hooks]]\nevent = \"Stop\"  # mine\ncommand = \"ring\"\n\n[models.fast]\nsize = 1\n";
  const std::string installed = with_hooks(users, kimi, "config.toml", entries_of(kimi));
  EXPECT_TRUE(installed.starts_with("[[hooks]]\nevent = \"Stop\"  # mine\ncommand = \"ring\"\n"));
  EXPECT_TRUE(installed.ends_with("\n\n[models.fast]\nsize = 1\n")) << installed;
  EXPECT_EQ(without_hooks(installed, kimi, "config.toml").text, users);

  const Agent& kiro = agent("kiro-v3");
  EXPECT_THROW(with_hooks(R"({"hooks": [{"name": "orvane-stop", "action": {"command": "ring"}}]})",
                          kiro, "orvane.json", entries_of(kiro)),
               std::runtime_error);
}

TEST(HookDocumentTest, ReplacesWhatWasInstalledOrWrittenByHandBesideTheUsersHooks) {
  const std::string users = R"({
  "hooks": {
    "PreToolUse": [
      {"matcher": "Bash", "hooks": [{"type": "command", "command": "lint"},
                                    {"type": "command", "command": "orvane hook --agent codex --event pre-tool-use"}]}
    ],
    "Notification": [{"hooks": [{"type": "command", "command": "ring"}]}]
  }
})";
  const Agent& codex = agent("codex");
  const std::string installed = with_hooks(users, codex, "hooks.json", entries_of(codex));
  const json::Value document = jsonc::parse(installed);
  const json::Array& calls = document.at("hooks").at("PreToolUse").as_array();
  ASSERT_EQ(calls.size(), 2);
  EXPECT_EQ(json::write(calls[0]),
            R"({"matcher":"Bash","hooks":[{"type":"command","command":"lint"}]})");
  EXPECT_TRUE(is_own_hook(calls[1].at("hooks").at(0)));

  const std::string moved =
      with_hooks(installed, codex, "hooks.json", entries_of(codex, "https://example.org"));
  EXPECT_EQ(moved.find("127.0.0.1"), moved.npos);
  EXPECT_NE(moved.find("\"ring\""), moved.npos);
}

TEST(HookDocumentTest, CommandsEndWellAndFitOtherHomes) {
  const HookWiring wiring{.server_url = "http://127.0.0.1:1", .data_dir = "/home/ana/my data"};
  const std::string command =
      hook_command(agent("codex"), "UserPromptSubmit", wiring, {{"HOME", "/home/ana"}});
  EXPECT_TRUE(command.ends_with(
      " --data-dir \"$HOME/my data\" hook --event user-prompt-submit --agent codex --server-url "
      "http://127.0.0.1:1 || true"))
      << command;
  // It empties the environment of its hooks.
  EXPECT_NE(hook_command(agent("muse"), "Stop", wiring, {{"HOME", "/home/ana"}})
                .find("'/home/ana/my data'"),
            std::string::npos);
}

}  // namespace
}  // namespace orvane::cli::agents
