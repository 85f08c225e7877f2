#include "cli/settings/server_profiles.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/error.h"
#include "base/files.h"
#include "base/test_directory.h"

namespace orvane::cli {
namespace {

using testing::ElementsAre;
namespace fs = std::filesystem;

struct ServerProfilesTest : testing::Test {
  TestDirectory directory;
  const fs::path home = fs::canonical(directory.path());
  const fs::path data_dir = home / "data";

  void write(const fs::path& path, std::string_view text) { files::replace(home / path, text); }
  std::string failure(std::string_view servers) {
    write("data/servers.toml", servers);
    try {
      load_server_profiles(data_dir);
      return "loaded";
    } catch (const std::exception& error) {
      return describe(error);
    }
  }
  // "name url token", "rejected-... name" or "nobody".
  std::string choice(const fs::path& place) {
    const auto choice =
        server_for_directory(data_dir, home / place, {{"ORVANE_HOME", home.string()}});
    if (!choice) return "nobody";
    if (const auto* refused = std::get_if<RefusedServer>(&*choice))
      return std::string(record::name(refused->reason)) + " " + refused->name;
    const auto& chosen = std::get<ChosenServer>(*choice);
    return chosen.name + " " + chosen.url + " " + chosen.token;
  }
};

TEST_F(ServerProfilesTest, ReadsServers) {
  EXPECT_TRUE(load_server_profiles(data_dir).empty());
  EXPECT_EQ(failure("servers = {}"), "loaded");
  EXPECT_EQ(
      failure("[servers.work]\nurl = ' https://a.example:1// '\nroots = ['~', '~/src', '/work']"),
      "loaded");
  const ServerProfile profile = load_server_profiles(data_dir).at("work");
  EXPECT_EQ(profile.url, "https://a.example:1");
  EXPECT_THAT(profile.roots, ElementsAre("~", "~/src", "/work"));
}

TEST_F(ServerProfilesTest, SaysWhatIsWrongWithoutSecrets) {
  const struct {
    std::string servers, message;
  } cases[] = {
      {"other = 1", "unknown top-level key `other` in servers.toml"},
      {"servers = 3", "`servers` in servers.toml must be a table"},
      {"[servers.Work]", "invalid profile name `Work`"},
      {"servers.a = 1", "profile `a` must be a table"},
      {"[servers.a]", "profile `a`: no `url`"},
      {"[servers.a]\ntoken = 'x'", "profile `a`: unknown key `token`"},
      {"[servers.a]\nurl = 'ftp://ana:secret@host'",
       "profile `a`: `ftp://[REDACTED]@host` is not an http:// or https:// URL with a host"},
      {"[servers.a]\nroots = ['src']",
       "profile `a`: root `src` must be absolute or start with `~/`"},
      {"a = secret",
       "servers.toml is not valid TOML: Error while parsing value at line 1 column 5"},
      {std::string(65'537, '#'), "servers.toml exceeds 65536 bytes"},
  };
  for (const auto& [servers, message] : cases)
    EXPECT_EQ(failure(servers), message) << servers.substr(0, 100);
}

TEST_F(ServerProfilesTest, NamesAreSafeFileNames) {
  for (const std::string& name : {std::string("a"), std::string("0-x_y"), std::string(64, 'a')})
    EXPECT_TRUE(is_server_profile_name(name)) << name;
  for (const std::string& name :
       {std::string(), std::string(65, 'a'), std::string("-x"), std::string("a.b"),
        std::string("A"), std::string("con"), std::string("lpt9")})
    EXPECT_FALSE(is_server_profile_name(name)) << name;
}

TEST_F(ServerProfilesTest, ACheckoutChoosesAmongTheServersOfItsPlace) {
  fs::create_directories(home / "work/app/src");
  EXPECT_EQ(choice("work/app/src"), "nobody");
  write("work/.orvane.toml", "workspace = \"w\"\n server= \"work\" # ours\n");
  write("work/app/.orvane.toml", "server_name = \"other\"\n");
  EXPECT_EQ(choice("work/app/src"), "rejected-unknown-profile work");

  write("data/servers.toml", "[servers.work]\nurl = 'http://w'\n");
  EXPECT_EQ(choice("work/app/src"), "rejected-no-token work");
  write("data/auth-tokens/work", "t\n");
  EXPECT_EQ(choice("work/app/src"), "work http://w t");

  write("data/servers.toml", "[servers.work]\nurl = 'http://w'\n[servers.b]\nurl = 'http://b'\n");
  EXPECT_EQ(choice("work/app/src"), "rejected-roots-required work");
  write("data/servers.toml", "[servers.work]\nurl = 'http://w'\nroots = ['/x', '~/wor']\n");
  EXPECT_EQ(choice("work/app/src"), "rejected-outside-roots work");
  EXPECT_TRUE(std::holds_alternative<ChosenServer>(named_server(data_dir, "work")));
  write("data/servers.toml", "[servers.work]\nurl = 'http://w'\nroots = ['~/./work/']\n");
  EXPECT_EQ(choice("work/app/src"), "work http://w t");

  write("work/.orvane.toml", "server = Work\n");
  EXPECT_EQ(choice("work/app/src"), "rejected-invalid-profile-name ");
}

TEST_F(ServerProfilesTest, RemovesEveryTokenButTheServersOwn) {
  write("data/auth-tokens/default", "root");
  write("data/auth-tokens/work", "t");
  write("data/auth-tokens/old/x", "t");
  const fs::path own = data_dir / "auth-tokens/../auth-tokens/default";
  EXPECT_TRUE(is_own_root_token(data_dir, "default", own));
  EXPECT_FALSE(is_own_root_token(data_dir, "work", own));
  remove_server_tokens(data_dir, own);
  EXPECT_THAT(std::vector<fs::path>(fs::directory_iterator(data_dir / "auth-tokens"), {}),
              ElementsAre(data_dir / "auth-tokens/default"));
  remove_server_tokens(data_dir, std::nullopt);
  remove_server_tokens(data_dir, std::nullopt);
  EXPECT_FALSE(fs::exists(data_dir / "auth-tokens"));
}

}  // namespace
}  // namespace orvane::cli
