#include "core/repository_identity.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

namespace orvane {
namespace {

TEST(RepositoryIdentityTest, EveryAddressOfARemoteGivesTheSameName) {
  const struct {
    const char* url;
    const char* identity;
  } cases[] = {
      {"https://host/Acme/API.git", "host/acme/api"},
      {"git@host:acme/api.git", "host/acme/api"},
      {" ssh://git@host:2222/owner/repo.git/ ", "host/owner/repo"},
      {"HTTPS://Host/A/B.GIT", "host/a/b"},
      {"https://host/a//b///", "host/a/b"},
      {"git@host:/srv/repos/x.git", "host/srv/repos/x"},
      {"https://host:abc/a", "host:abc/a"},
      {"https://name:pass@word@host/a/b", "host/a/b"},
      {"https://host", nullptr},
      {"https://host/", nullptr},
      {"https://:80/a", nullptr},
      {"file:///srv/repo", nullptr},
      {"/srv/repo", nullptr},
      {"/srv/a:b", nullptr},
      {"C:\\work\\repo", nullptr},
      {"C:/work/repo", nullptr},
      {"host:work\\repo", nullptr},
      {"", nullptr},
  };
  for (const auto& [url, identity] : cases) {
    EXPECT_EQ(identity_of_remote(url),
              identity ? std::optional<std::string>(identity) : std::nullopt)
        << url;
  }
}

TEST(RepositoryIdentityTest, TheMostTrustworthyClueDecides) {
  IdentityClues clues{.declared = " ",
                      .manifest = " Acme ",
                      .upstream_url = "/srv/repo",
                      .origin_url = "https://host/me/api",
                      .folder_name = "API"};
  EXPECT_EQ(choose_identity(clues), (RepositoryIdentity{"acme", IdentitySource::manifest}));
  clues.manifest.reset();
  EXPECT_EQ(choose_identity(clues),
            (RepositoryIdentity{"host/me/api", IdentitySource::git_remote}));
  clues.upstream_url = "https://host/acme/api";
  EXPECT_EQ(choose_identity(clues)->text, "host/acme/api");
  EXPECT_EQ(choose_identity({.folder_name = "API"}),
            (RepositoryIdentity{"api", IdentitySource::folder_name}));
  EXPECT_EQ(choose_identity({}), std::nullopt);
}

TEST(RepositoryIdentityTest, ARequestCannotBringAnIdentityThatIsNeverStored) {
  EXPECT_TRUE(accept_identity(" host/acme/api ", " git_remote "));
  EXPECT_TRUE(accept_identity("my project", "explicit"));
  EXPECT_TRUE(accept_identity(std::string(512, 'a'), "explicit"));
  for (const char* text :
       {"host", "host//api", "host/api/", "/host/api", "Host/api", "host/a b", ""})
    EXPECT_FALSE(accept_identity(text, "git_remote")) << text;
  EXPECT_FALSE(accept_identity(std::string(513, 'a'), "explicit"));
  EXPECT_FALSE(accept_identity("a\x01", "explicit"));
  EXPECT_FALSE(accept_identity("api", "folder_name"));
}

TEST(RepositoryIdentityTest, NamesFollowFromTheIdentityOfARemote) {
  const RepositoryIdentity remote{"host/acme/team/api", IdentitySource::git_remote};
  EXPECT_EQ(remote.canonical_name(), "acme-team-api");
  EXPECT_EQ(remote.legacy_name(), "api");
  EXPECT_EQ(remote.short_name(), "team-api");
  EXPECT_EQ(remote.shown(IdentityStyle::path), "acme/team/api");
  EXPECT_EQ(remote.shown(IdentityStyle::host_path), remote.text);

  const RepositoryIdentity declared{"host/acme/api", IdentitySource::declared};
  EXPECT_EQ(declared.canonical_name() + declared.legacy_name(), "");
  EXPECT_EQ(declared.short_name(), "acme-api");
  EXPECT_EQ(declared.shown(IdentityStyle::path), declared.text);
}

std::string list_of(int count) {
  std::string json = "[";
  for (int i = 0; i < count; ++i) json += fmt::format("{}\"a{}\"", i ? "," : "", i);
  return json + "]";
}

TEST(AliasesTest, EveryAliasIsAPlainName) {
  EXPECT_EQ(parse_aliases(R"([" api ", "Old_1.x", "api"])"), (Aliases{"api", "Old_1.x"}));
  EXPECT_EQ(parse_aliases("[]"), Aliases());
  EXPECT_EQ(parse_aliases(list_of(16)).size(), 16);
  EXPECT_EQ(parse_aliases("[\"" + std::string(128, 'a') + "\"]").size(), 1);
  for (const std::string& json :
       {list_of(17), std::string(R"(["-a"])"), std::string(R"(["a b"])"), std::string(R"(["é"])"),
        std::string(R"(["a\u0062"])"), std::string("['a']"), std::string("[1]"),
        std::string("\"a\""), std::string(), "[\"" + std::string(129, 'a') + "\"]"})
    EXPECT_THROW(parse_aliases(json), AliasError) << json;
}

TEST(AliasesTest, TheMarkerDeclaresThemOnceAndOutsideOfTables) {
  EXPECT_EQ(
      aliases_in_marker("\xEF\xBB\xBFproject = \"api\"\n aliases = [\"old\"]\r\n[routes]\nx = 1"),
      Aliases{"old"});
  EXPECT_EQ(aliases_in_marker("aliases_of = 1\n"), std::nullopt);
  for (const char* marker :
       {"[routes]\naliases = []", "aliases = []\naliases = []", "aliases = [] # none"})
    EXPECT_THROW(aliases_in_marker(marker), AliasError) << marker;
}

}  // namespace
}  // namespace orvane
