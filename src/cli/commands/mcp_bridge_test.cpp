/*
 * Checks which credential bridge_token picks for a server address, and when it picks none. One
 * test runs a table of configurations against a temporary data directory; the other expects an
 * exception when the stored credential file holds nothing but a line break.
 */
#include "cli/commands/mcp_bridge.h"

#include <gmock/gmock.h>

#include "base/files.h"
#include "base/test_directory.h"

namespace orvane::cli {
namespace {

TEST(BridgeTokenTest, IsNeverTheRootTokenOfAnotherServer) {
  const TestDirectory directory;
  const std::string here = "http://127.0.0.1:49374/mcp", lan = "http://10.0.0.5:49374/mcp",
                    elsewhere = "https://example.org/mcp";
  enum Origin { setting, named_file, default_file };
  const struct {
    Origin origin;
    const char *configured, *stored;
    const std::string& server;
    std::optional<std::string> expected;
  } cases[] = {
      {setting, "key", "stored", elsewhere, "key"},
      {setting, "", " stored\n", elsewhere, "stored"},
      {setting, "", "", elsewhere, std::nullopt},
      {default_file, "root", "stored", here, "stored"},
      {default_file, "root", "", here, "root"},
      {default_file, "root", "", elsewhere, std::nullopt},
      {default_file, "root", "root", elsewhere, std::nullopt},
      {named_file, "root", "stored", lan, "root"},  // the server's own address
      {named_file, "root", "stored", elsewhere, std::nullopt},
  };
  for (const auto& [origin, configured, stored, server, expected] : cases) {
    Config config;
    config.data_dir = directory.path();
    config.server_url = "http://10.0.0.5:49374";
    if (*configured) config.auth.bearer_token = configured;
    if (origin != setting) {
      config.auth.bearer_token_file = directory.path() / "auth-tokens/default";
      config.auth.token_from_file = true;
    }
    config.auth.token_file_is_default = origin == default_file;
    // The cases share one directory, so the file of the case before has to go. Otherwise a case
    // with nothing stored would still find it.
    std::filesystem::remove(directory.path() / "auth-token");
    if (*stored) files::replace(directory.path() / "auth-token", stored);
    EXPECT_EQ(bridge_token(config, *Url::parse(server)), expected)
        << configured << " " << stored << " " << server;
  }
}

TEST(BridgeTokenTest, ABlankCredentialIsNoReasonToUseTheRootToken) {
  const TestDirectory directory;
  files::replace(directory.path() / "auth-token", "\n");
  Config config;
  config.data_dir = directory.path();
  EXPECT_THAT([&] { bridge_token(config, *Url::parse("http://127.0.0.1")); },
              testing::ThrowsMessage<std::runtime_error>(testing::HasSubstr("is blank; repair")));
}

}  // namespace
}  // namespace orvane::cli
