/*
 * Tests the sign-ins on real files in a directory of their own. The helpers store and renew one
 * entry, "a", and the tests look at both what a call returns and what the file then holds. Other
 * tests cover changes made during a renewal, files of the wrong shape, a link, and a disk that
 * takes no more.
 */
#include "llm/sign_ins.h"

#include <csignal>
#include <gtest/gtest.h>
#include <sys/resource.h>

#include "base/files.h"
#include "base/test_directory.h"
#include "llm/error.h"

namespace orvane::llm {
namespace {

struct Entry {
  // The sign-ins take an entry for one of theirs only if its type is "oauth".
  std::string type = "oauth";
  std::string access;

  static const record::Table& table() {
    static const auto table =
        record::Table::of<Entry>("Entry", {
                                              record::required<&Entry::type>("type"),
                                              record::required<&Entry::access>("access"),
                                          });
    return table;
  }
};

struct SignInsTest : testing::Test {
  const TestDirectory directory;
  const SignIns sign_ins{directory.path() / "data"};

  void store(std::string_view access) const {
    sign_ins.store("a", record::to_json(Entry{.access = std::string(access)}));
  }
  std::string renewed(const std::string& access) const {
    // Appends instead of replacing, so the result shows which token the renewal began with: "2"
    // after "1" gives "12".
    const auto entry =
        sign_ins.renew<Entry>("a", {}, [&](Entry& latest) { latest.access += access; });
    return entry ? entry->access : "none";
  }
};

TEST_F(SignInsTest, OthersKeepTheirEntriesAndPlaces) {
  for (const std::string_view name : {"x", "a", "b"}) sign_ins.store(name, {{"type", "oauth"}});
  // Storing "a" again keeps its place before "b".
  store("1");
  sign_ins.remove("x");
  EXPECT_EQ(files::read(sign_ins.file()),
            json::write_pretty(
                {{"a", {{"type", "oauth"}, {"access", "1"}}}, {"b", {{"type", "oauth"}}}}));
  for (const std::string_view name : {"a", "b"}) sign_ins.remove(name);
  EXPECT_FALSE(std::filesystem::exists(sign_ins.file()));
}

TEST_F(SignInsTest, WhoeverHasSignedOutStaysSignedOut) {
  // The change is not called for an entry that isn't there, and no file is made for it.
  EXPECT_EQ(renewed("1"), "none");
  EXPECT_FALSE(std::filesystem::exists(sign_ins.file()));
}

TEST_F(SignInsTest, PeopleSignInAndOutWhileAServiceIsAsked) {
  store("1");
  const auto during = [&](const std::function<void()>& act) {
    const auto entry = sign_ins.renew<Entry>("a", {}, [&](Entry& latest) {
      act();
      latest.access = "late";
    });
    return entry ? entry->access : "none";
  };
  // `act` runs in the middle of the renewal and needs the file's lock, so it would wait in vain if
  // the renewal held that lock. Both times "late" is thrown away in favour of what the user did.
  EXPECT_EQ(during([&] { store("new"); }), "new");
  EXPECT_EQ(during([&] { sign_ins.remove("a"); }), "none");
  EXPECT_FALSE(std::filesystem::exists(sign_ins.file()));
}

TEST_F(SignInsTest, WhatOtherVersionsKeepInAnEntryStays) {
  sign_ins.store("a", {{"type", "oauth"}, {"new", 1}, {"access", "1"}});
  renewed("2");
  EXPECT_EQ(files::read(sign_ins.file()),
            json::write_pretty({{"a", {{"type", "oauth"}, {"new", 1}, {"access", "12"}}}}));
}

TEST_F(SignInsTest, AFileThatIsNoneIsLeftAlone) {
  files::replace(sign_ins.file(), "[]");
  // Reading finds no entry in a list, but storing refuses to replace it.
  EXPECT_FALSE(sign_ins.find<Entry>("a"));
  EXPECT_THROW(store("1"), LlmError);
  files::replace(sign_ins.file(), R"({"a":{"type":"api_key"},"b":{"type":"oauth"}})");
  EXPECT_FALSE(sign_ins.find<Entry>("a"));
  // An "oauth" entry without its required token is an error, whereas another type counts as not
  // signed in.
  EXPECT_THROW(sign_ins.find<Entry>("b"), LlmError);
}

TEST_F(SignInsTest, BehindALinkNothingIsLeft) {
  const std::filesystem::path real = sign_ins.file().string() + ".real";
  files::replace(real, R"({"a":{"access":"1"},"b":1})");
  std::filesystem::create_symlink(real, sign_ins.file());
  sign_ins.remove("a");
  // Had the link been replaced instead of its target, the token of "a" would still be in here.
  EXPECT_EQ(files::read(real), json::write_pretty({{"b", 1}}));
}

TEST_F(SignInsTest, ADiskThatIsFullCostsNobodyTheirSignIn) {
  store("1");
  ::signal(SIGXFSZ, SIG_IGN);  // as our program does
  rlimit limit{};
  ::getrlimit(RLIMIT_FSIZE, &limit);
  // Lowers the soft limit to one byte, so that writing the file fails. The hard limit stays, which
  // lets the old one be restored.
  const rlimit full{1, limit.rlim_max};
  ::setrlimit(RLIMIT_FSIZE, &full);
  const std::string renewed_once = renewed("2");
  // Tries to save again while the limit still holds, fails, and answers from memory.
  const auto found = sign_ins.find<Entry>("a");
  ::setrlimit(RLIMIT_FSIZE, &limit);
  EXPECT_EQ(renewed_once, "12");
  EXPECT_EQ(found->access, "12");
  EXPECT_EQ(files::read(sign_ins.file()).find("12"), std::string::npos);

  // This read is what writes the kept token to the file.
  EXPECT_EQ(sign_ins.find<Entry>("a")->access, "12");
  EXPECT_NE(files::read(sign_ins.file()).find("12"), std::string::npos) << "stored when it can be";
  store("3");
  // "34" and not "124": the renewal begins with the sign-in just stored.
  EXPECT_EQ(renewed("4"), "34") << "a newer sign-in counts";
}

}  // namespace
}  // namespace orvane::llm
