/*
 * Holds the path functions to tables of examples: the form of a path, its length and names, what
 * counts as a page, keys, slots and sessions. Paths are plain text here and no disk is touched.
 * Faults are compared by their wording, so rewording a message means changing its row. Where a
 * path breaks several rules, the expected text also fixes which rule speaks first.
 */
#include "core/page_path.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

namespace orvane::page_path {
namespace {

TEST(PagePathTest, IsRelativeAndClean) {
  // An empty fault stands for nullopt, which value_or turns into an empty string below. A dot at
  // the very start is a dot segment, while one further in, as in a/./b.md, is an invalid segment
  // like an empty name.
  const struct {
    std::string_view path, fault;
  } cases[] = {
      {"notes/a.md", ""},
      {"", "empty path"},
      {"/a.md", "leading slash: /a.md"},
      {"C:/a.md", "windows drive prefix in C:/a.md"},
      {"a\\b.md", "backslash separator in a\\b.md"},
      {"./a.md", "dot segment in ./a.md"},
      {"a/../b.md", "dot segment in a/../b.md"},
      {"a/./b.md", "invalid segment in a/./b.md"},
      {"a//b.md", "invalid segment in a//b.md"},
      {"a/", "invalid segment in a/"},
  };
  for (const auto& [path, fault] : cases) EXPECT_EQ(form_fault(path).value_or(""), fault);
}

TEST(PagePathTest, IsNoLongerThanAnybodyNeeds) {
  // Gives one name more than folders, and 2 * folders + 4 bytes: 31 folders make 32 names, which
  // still pass.
  const auto nested = [](int folders) {
    std::string path;
    for (int i = 0; i < folders; ++i) path += "d/";
    return path + "a.md";
  };
  EXPECT_EQ(fault(nested(31)), std::nullopt);
  EXPECT_EQ(fault(nested(32)), "a path of 33 names; one may have 32");
  // This path has 1901 names too, but its 2 * 1900 + 4 = 3804 bytes are reported first.
  EXPECT_EQ(fault(nested(1900)), "a path of 3804 bytes; one may have 1024");
}

TEST(PagePathTest, HasNamesThatEverySystemTakes) {
  // Must outlive the table, which views it: whole it has 256 bytes, and without its first one the
  // 255 that still pass.
  const std::string long_name(256, 'a');
  const struct {
    std::string_view path, fault;
  } cases[] = {
      {"notes/a .md", ""},
      {"console.md", ""},
      {"com10.md", ""},
      {"git~5", ""},
      {std::string_view(long_name).substr(1), ""},
      {long_name, "is 256 bytes long; Linux filesystems refuse a name over 255 bytes"},
      {"a\x01:b.md", "contains ':', which Windows refuses in a filename"},
      {"a\tb.md", "contains control character U+0009, which is not a legal filename byte"},
      {"a.", "ends with a dot or space, which Windows strips on create"},
      {"CON .txt",
       "uses the reserved DOS device name \"CON \"; Windows resolves it to a device, not a file"},
      {"com¹.md",
       "uses the reserved DOS device name \"com¹\"; Windows resolves it to a device, not a file"},
      {".GIT/config", "is reserved by Git for repository metadata and refused in tree entries"},
      {".g\u200Cit/x.md", "is reserved by Git for repository metadata and refused in tree entries"},
      {".trash/a.md", "is hidden, and the wiki leaves hidden files to other programs"},
      {"_pending/a.md", "holds texts that wait for a decision"},
      {".orvane-tmp.x.md",
       "carries one of the engine's staging prefixes, which the watcher and the checkpoint ignore"},
      {"notes/_Meta.md",
       "is the manifest that the server writes into each directory; choose another name"},
  };
  for (const auto& [path, fault] : cases) {
    const std::string said = name_fault(path).value_or("");
    // Messages begin with the path and the name at fault, so the table holds their endings. Every
    // string ends with an empty one, hence the separate check for rows without a fault.
    EXPECT_TRUE(fault.empty() ? said.empty() : said.ends_with(fault)) << path << ": " << said;
  }
  EXPECT_EQ(name_fault("notes/a\"b"),
            "page path \"notes/a\\\"b\": component \"a\\\"b\" contains '\"', which Windows refuses "
            "in a filename");
}

TEST(PagePathTest, TellsPagesFromOtherFiles) {
  // The record of a bootstrap is a page like others: it comes back with the wiki after a loss.
  for (const char* page : {"a.md", "bootstrap.md", "a/_pending/b.md", "log-2026-12.md", "a:b.md"})
    EXPECT_TRUE(is_page(page)) << page;
  // The ending must be in lower case, yet _meta.md is recognised in either case. Being a page is a
  // looser rule than having a good name: a:b.md above is one, although name_fault refuses a colon.
  for (const char* other : {"a.txt", "a.MD", ".md", "a/.md", "../a.md", "_meta.md", "a/_Meta.md",
                            "_pending/a.md", ".trash/a.md", "a/.b.md", "a\xFF.md", ""})
    EXPECT_FALSE(is_page(other)) << other;
}

TEST(PagePathTest, HasOneKeyForWhatSomeSystemsMixUp) {
  EXPECT_EQ(key("Decisions/CAFE\u0301.md"), "decisions/caf\u00E9.md");
  // Taking the key of a key must change nothing, also for letters such as İ whose lower case is
  // not a plain one-to-one step.
  EXPECT_EQ(key(key("İΑΣ.md")), key("İΑΣ.md"));
  EXPECT_NE(key("cafe.md"), key("café.md"));
}

TEST(PagePathTest, SlotsBelongToEverybodyOrToOne) {
  EXPECT_TRUE(is_slot("_slots/focus.md", "focus.md"));
  EXPECT_TRUE(is_slot("_slots/u-a/focus.md", "focus.md"));
  EXPECT_FALSE(is_slot("_slots/u-a/b/focus.md", "focus.md"));
  EXPECT_FALSE(is_slot("focus.md", "focus.md"));

  // The result names the original folder and not the copy: "_slots 2/u-a/" still belongs to
  // "_slots/u-a/". A different name such as my_slots yields nothing.
  const std::pair<std::string_view, std::optional<std::string>> folders[] = {
      {"_slots/focus.md", {}},
      {"notes/u-a/focus.md", {}},
      {"my_slots/u-a/focus.md", {}},
      {"_slots/u-a/focus.md", "_slots/u-a/"},
      {"recovered/_slots/u-a/b/focus.md", "_slots/u-a/"},
      {"_slots 2/u-a/focus.md", "_slots/u-a/"},
      {"Copy of _slots/u-a/focus.md", "_slots/u-a/"},
      {"_Slots.sync-conflict-1/u-a/focus.md", "_slots/u-a/"}};
  for (const auto& [path, folder] : folders) EXPECT_EQ(private_slot(path), folder) << path;

  // An empty `written` means that the write is refused. Without an owner a shared slot stays as it
  // is, and with one the path is redirected below the owner's folder.
  const struct {
    std::string_view path;
    std::optional<std::string_view> owner;
    std::optional<std::string> written;
  } writers[] = {{"notes/a.md", "u-a", "notes/a.md"},
                 {"_slots/focus.md", {}, "_slots/focus.md"},
                 {"_slots/focus.md", "u-a", "_slots/u-a/focus.md"},
                 {"_slots/u-a/focus.md", "u-a", "_slots/u-a/focus.md"},
                 {"_slots/u-b/focus.md", "u-a", {}},
                 {"_slots/u-b/focus.md", {}, {}}};
  for (const auto& [path, owner, written] : writers)
    EXPECT_EQ(for_writing(path, owner), written) << path;
}

TEST(PagePathTest, SessionsAreNamedAlsoByCopiesOfTheirPages) {
  const std::string id = "0198c0de-0000-7000-8000-000000000001";
  for (const char* name : {"sessions/{}.md", "sessions/2026/{}.md", "sessions/Copy of {}.md", "sessions/2026-12 {} 2.md",
                           "sessions/{}.sync-conflict-20270101-120000-ABCDEFG.md", "recovered/sessions/{}-from-work.md"})
    EXPECT_EQ(session_named_in(fmt::format(fmt::runtime(name), id)), Uuid::parse(id)) << name;
  EXPECT_FALSE(session_named_in("sessions/how-we-meet.md"));
  EXPECT_FALSE(session_named_in("notes/" + id + ".md"));
  // Asks about the folder alone, so a page without an id counts too.
  EXPECT_TRUE(is_among_sessions("sessions/how-we-meet.md"));
  EXPECT_FALSE(is_among_sessions("notes/sessions.md"));
}

}  // namespace
}  // namespace orvane::page_path
