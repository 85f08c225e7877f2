/*
 * Checks the reading of a listed answer, the moving of trust entries in the settings, and the
 * dialogue itself, for which a shell script plays Codex.
 */
#include "cli/agents/codex_trust.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

#include "base/files.h"
#include "base/test_directory.h"
#include "base/toml.h"

namespace orvane::cli::agents {
namespace {

// Holds the cases that are easily confused: a doubled slash in a path, a hook of the user in the
// same file as ours, a status with a capital letter, and "managed" instead of "trusted".
constexpr std::string_view answer = R"({"data": [{"hooks": [
  {"eventName": "stop", "trustStatus": "trusted", "sourcePath": "/h//hooks.json", "command": "orvane hook --event stop"},
  {"eventName": "stop", "trustStatus": "trusted", "sourcePath": "/h/hooks.json", "command": "mine"},
  {"eventName": "sessionStart", "trustStatus": "Trusted", "sourcePath": "/p", "pluginId": "orvane@orvane"}]}, {"hooks": [
  {"eventName": "sessionEnd", "trustStatus": "modified", "sourcePath": "/h/hooks.json", "command": "orvane hook --event x"},
  {"eventName": "stop", "trustStatus": "managed", "sourcePath": "/p", "pluginId": "orvane@orvane"}]}]})";

TEST(CodexTrustTest, TellsOurHooksFromAllOthers) {
  const json::Value listed = json::parse(answer);
  // One "stop" only: the hook "mine" stands in the same file, but its command isn't ours.
  EXPECT_EQ(trust_in(listed, "/h/hooks.json"),
            (CodexHookTrust{{"stop"}, {{"sessionEnd", "modified"}}}));
  const auto of_plugin = trust_in(listed, CodexPlugin("orvane@orvane"));
  ASSERT_TRUE(of_plugin);
  EXPECT_EQ(json::write(to_json(*of_plugin)),
            R"({"trusted":["stop"],"skipped":[["sessionStart","Trusted"]]})");
  EXPECT_FALSE(trust_in(listed, "/elsewhere"));
  // A group without "hooks" makes the answer unreadable, which must give nothing and not throw.
  EXPECT_FALSE(trust_in(json::parse(R"({"data": [{}]})"), "/h/hooks.json"));
}

TEST(CodexTrustTest, FollowsTheUsersHooksToTheirNewPlaces) {
  // Group 0 goes, as it holds only our hook. Group 1 loses its first hook and becomes group 0, so
  // "first" moves from 1:1 to 0:0, and "second" from 2:0 to 1:0. Place 0:0 had the trust of our
  // own hook, which must not be left to "first".
  const std::string hooks = R"({"hooks": {"Stop": [
    {"hooks": [{"type": "command", "command": "orvane hook --agent codex --event stop"}]},
    {"hooks": [{"type": "command", "command": "orvane hook --agent codex --event stop"},
               {"type": "command", "command": "first"}]},
    {"hooks": [{"type": "command", "command": "second"}]}]}})";
  const auto state = [](std::string_view place, std::string_view hash) {
    return fmt::format("[hooks.state.\"/h/hooks.json:stop:{}\"]\ntrusted_hash = \"{}\"\n", place, hash);
  };
  const std::string settings = state("0:0", "ours") + "\n" + state("1:1", "a") + "\n" + state("2:0", "b");
  const std::string left = without_codex_trust(settings, codex_trust_keys("/h/hooks.json", hooks)).text;
  // Compared as parsed values, since blank lines and layout may differ.
  EXPECT_EQ(toml::parse(left), toml::parse(state("0:0", "a") + state("1:0", "b"))) << left;
}

TEST(CodexTrustTest, AsksTheProgram) {
  const TestDirectory directory;
  std::string one_line(answer);
  // The dialogue goes by lines, so a reply must not be broken.
  std::erase(one_line, '\n');
  const std::filesystem::path program = directory.path() / "codex";
  // The script answers only if the third line asks for the hooks. Before that it prints a line
  // that isn't JSON and the reply to id 1, which must both be skipped. It then sleeps for longer
  // than the patience of 15 seconds, so the answer has to be taken while the program still runs.
  files::replace(program,
                 "#!/bin/sh\nread a; read b; read c\n"
                 "case $c in *'\"hooks/list\"'*) ;; *) exit 1;; esac\n"
                 "echo starting; echo '{\"id\": 1, \"result\": {}}'\n"
                 "echo '{\"id\": 2, \"result\": " +
                     one_line + "}'; exec sleep 60\n",
                 std::filesystem::perms(0755));
  const std::chrono::seconds patience(15);
  EXPECT_TRUE(trust_in(codex_hooks(directory.path(), program, patience), "/h/hooks.json"));
  // A program that can't be started gives null, not an exception.
  EXPECT_EQ(codex_hooks(directory.path(), directory.path() / "none", patience), nullptr);
}

}  // namespace
}  // namespace orvane::cli::agents
