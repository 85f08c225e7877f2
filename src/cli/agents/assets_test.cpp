/*
 * Fills a temporary home and checkout with agent settings, skills and a rules file, collects them
 * with find_assets, and checks that place_of_asset leads from scope and target back to the source.
 * The environment names only folders of the TestDirectory, so that settings of the real home play
 * no part.
 */
#include "cli/agents/assets.h"

#include <fstream>
#include <gtest/gtest.h>
#include <set>

#include "base/test_directory.h"
#include "cli/agents/table.h"

namespace orvane::cli::agents {
namespace {

namespace fs = std::filesystem;

// Makes the missing folders on the way. A path that several agents share may come twice: its file
// is just written again.
void touch(const fs::path& path) {
  fs::create_directories(path.parent_path());
  std::ofstream(path) << "{}";
}

TEST(AssetsTest, WhatIsFoundSomewhereIsPutBackThere) {
  const TestDirectory directory;
  const fs::path home = directory.path() / "home", work = directory.path() / "work";
  fs::create_directories(work);
  // Three of the variables lead out of the home, so a base that is always HOME would fail the
  // check of the places below.
  const ProcessEnv env = {{"HOME", home},
                          {"ORVANE_HOST_CWD", work},
                          {"GEMINI_CLI_HOME", directory.path() / "gemini"},
                          {"CLAUDE_CONFIG_DIR", directory.path() / "claude"},
                          {"XDG_CONFIG_HOME", directory.path() / "config"}};
  std::size_t servers = 0;
  for (const Agent& agent : all()) {
    // Agents without a settings file for servers have nothing to put there and don't count.
    if (!agent.mcp || agent.mcp->file.file.empty()) continue;
    touch(path_of(agent.mcp->file, env));
    ++servers;
  }
  touch(directory.path() / "claude/skills/deploy/SKILL.md");
  touch(home / ".agents/skills/shared/SKILL.md");
  touch(home / ".agents/skills/shared/node_modules/x.js");
  touch(work / "AGENTS.md");

  const FoundAssets found = find_assets({}, env);
  EXPECT_GT(found.assets.size(), servers - 5);  // some share a file
  std::set<std::string> members;
  for (const Asset& asset : found.assets) {
    // Two assets of one name would get in each other's way in an archive.
    EXPECT_TRUE(members.insert(asset.member).second) << asset.member;
    const auto place = place_of_asset(asset.scope, asset.target, env);
    ASSERT_TRUE(place) << asset.target;
    EXPECT_EQ(place->path, asset.source);
  }
  EXPECT_TRUE(members.contains("claude/skills/deploy/SKILL.md"));
  EXPECT_TRUE(members.contains("codex/skills/agents/shared/SKILL.md"));
  // GEMINI_CLI_HOME stands for the home and not for the settings folder, so ".gemini" comes again
  // below it.
  EXPECT_EQ(place_of_asset(AssetScope::global, ".gemini/settings.json", env)->path,
            directory.path() / "gemini/.gemini/settings.json");

  // A file of several agents belongs to the first that is wanted.
  const FoundAssets of_qwen = find_assets({{{"Qwen"}}, ScopeChoice::project}, env);
  // With Qwen alone chosen, the AGENTS.md of the checkout goes under "qwen", even if other agents
  // read it too.
  std::set<std::string> rules;
  for (const Asset& asset : of_qwen.assets)
    if (asset.kind == AssetKind::instruction) rules.insert(asset.member);
  EXPECT_EQ(rules, std::set<std::string>{"project/qwen/AGENTS.md"});
}

}  // namespace
}  // namespace orvane::cli::agents
