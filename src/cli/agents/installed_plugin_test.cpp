/*
 * Builds up a home folder in a temporary directory, from empty to both agents set up, and compares
 * the whole list at each stage. Later writes replace earlier files, so the order of the steps
 * matters.
 */
#include "cli/agents/installed_plugin.h"

#include <gtest/gtest.h>

#include "base/files.h"
#include "base/test_directory.h"

namespace orvane::cli::agents {
namespace {

TEST(InstalledPluginTest, IsFoundInTheAgentsOwnFiles) {
  const TestDirectory home;
  const ProcessEnv env = {{"HOME", home.path().native()}};
  const auto write = [&](const std::string& path, std::string_view text) {
    std::filesystem::create_directories((home.path() / path).parent_path());
    files::replace(home.path() / path, text);
  };
  EXPECT_TRUE(installed_plugins(env).empty());

  // The project's entry stands first, so 3.7.3 shows that the user's entry was chosen and not just
  // the front one.
  write(".claude/plugins/installed_plugins.json",
        R"({"version": 2, "plugins": {"orvane@orvane": [{"scope": "project", "version": "1"},
                                                        {"scope": "user", "version": "3.7.3"}]}})");
  write(".codex/config.toml", "[plugins.\"orvane@orvane\"]\n");
  InstalledPlugin claude{AgentKind::claude_code, "3.7.3", false}, codex{AgentKind::codex, {}, true};
  EXPECT_EQ(installed_plugins(env), (std::vector{claude, codex}));

  write(".claude/settings.json", R"({"enabledPlugins": {"orvane@orvane": true}})");
  write(".codex/config.toml", "[plugins.\"orvane@orvane\"]\nenabled = false\n");
  const std::string cache = ".codex/plugins/cache/orvane/orvane/";
  write(cache + "a/.codex-plugin/plugin.json", R"({"version": "3.7.2"})");
  // The number 4 is no version text, so this folder is passed over although it was written last.
  write(cache + "b/.codex-plugin/plugin.json", R"({"version": 4})");
  claude.is_enabled = true;
  codex = {AgentKind::codex, "3.7.2", false};
  EXPECT_EQ(installed_plugins(env), (std::vector{claude, codex}));
}

}  // namespace
}  // namespace orvane::cli::agents
