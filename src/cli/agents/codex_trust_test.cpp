#include "cli/agents/codex_trust.h"

#include <gtest/gtest.h>

#include "base/files.h"
#include "base/test_directory.h"

namespace orvane::cli::agents {
namespace {

constexpr std::string_view answer = R"({"data": [{"hooks": [
  {"eventName": "stop", "trustStatus": "trusted", "sourcePath": "/h//hooks.json", "command": "orvane hook --event stop"},
  {"eventName": "stop", "trustStatus": "trusted", "sourcePath": "/h/hooks.json", "command": "mine"},
  {"eventName": "sessionStart", "trustStatus": "Trusted", "sourcePath": "/p", "pluginId": "orvane@orvane"}]}, {"hooks": [
  {"eventName": "sessionEnd", "trustStatus": "modified", "sourcePath": "/h/hooks.json", "command": "orvane hook --event x"},
  {"eventName": "stop", "trustStatus": "managed", "sourcePath": "/p", "pluginId": "orvane@orvane"}]}]})";

TEST(CodexTrustTest, TellsOurHooksFromAllOthers) {
  const json::Value listed = json::parse(answer);
  EXPECT_EQ(trust_in(listed, "/h/hooks.json"),
            (CodexHookTrust{{"stop"}, {{"sessionEnd", "modified"}}}));
  const auto of_plugin = trust_in(listed, CodexPlugin("orvane@orvane"));
  ASSERT_TRUE(of_plugin);
  EXPECT_EQ(json::write(to_json(*of_plugin)),
            R"({"trusted":["stop"],"skipped":[["sessionStart","Trusted"]]})");
  EXPECT_FALSE(trust_in(listed, "/elsewhere"));
  EXPECT_FALSE(trust_in(json::parse(R"({"data": [{}]})"), "/h/hooks.json"));
}

TEST(CodexTrustTest, AsksTheProgram) {
  const TestDirectory directory;
  std::string one_line(answer);
  std::erase(one_line, '\n');
  const std::filesystem::path program = directory.path() / "codex";
  files::replace(program,
                 "#!/bin/sh\nread a; read b; read c\n"
                 "case $c in *'\"hooks/list\"'*) ;; *) exit 1;; esac\n"
                 "echo starting; echo '{\"id\": 1, \"result\": {}}'\n"
                 "echo '{\"id\": 2, \"result\": " +
                     one_line + "}'; exec sleep 60\n",
                 std::filesystem::perms(0755));
  const std::chrono::seconds patience(15);
  EXPECT_TRUE(trust_in(codex_hooks(directory.path(), program, patience), "/h/hooks.json"));
  EXPECT_EQ(codex_hooks(directory.path(), directory.path() / "none", patience), nullptr);
}

}  // namespace
}  // namespace orvane::cli::agents
