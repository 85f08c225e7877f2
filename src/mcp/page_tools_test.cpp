/*
 * Drives the page tools through `call`, with a tool name and JSON arguments, and checks both the
 * answer and what is left of the page. A refusal comes back as a plain JSON string where a success
 * gives an object, so many checks rest on is_string() or on comparing the answer with a text.
 * Versions tie the calls together: a write or a read yields a page_id, and a later change passes
 * it as expected_page_id. Helpers such as write, edit and store.write prepare states without going
 * through the tool under test.
 */
#include <gmock/gmock.h>

#include "base/text.h"
#include "core/page_path.h"
#include "mcp/test_server.h"
#include "store/projects/tombstones.h"
#include "store/sessions/sessions.h"

namespace orvane::mcp {
namespace {

using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

struct PageToolsTest : testing::Test, TestServer {
  json::Value read(std::string_view path) { return call("memory_read_page", {{"path", path}}); }
  // A refused read gives an empty text, so callers can compare without a check of their own. An
  // empty result therefore cannot tell a page that is not there from one with an empty body.
  std::string body(std::string_view path) {
    const json::Value page = read(path);
    return page.is_string() ? "" : std::string(page.at("body").as_string());
  }
};

TEST_F(PageToolsTest, APageIsWrittenPatchedDeletedAndBroughtBack) {
  const json::Value written = call("memory_write_page", {{"path", "notes/plan.md"},
                                                         {"body", "# The plan\n\n## Now\nbuild\n"},
                                                         {"tags", json::Array{"plan"}},
                                                         {"kind", "decision"},
                                                         {"create_only", true}});
  EXPECT_EQ(written.at("checkpoint").as_string().size(), 40u);
  // No title was passed to the write, so the one expected below comes from the body's first
  // heading.
  const json::Value page = read("notes/plan.md");
  EXPECT_EQ(page.at("page_id"), written.at("page_id"));
  EXPECT_EQ(page.at("title"), "The plan");
  EXPECT_EQ(page.at("frontmatter").at("kind"), "decision");
  // Index 0 is the part under `# The plan`; `## Now` comes second.
  const json::Value& section = page.at("sections").at(1);
  EXPECT_EQ(section.at("anchor"), "Now");

  // The edit is guarded twice: by the id of the page and by the hash of the section it replaces.
  // The new content has no line break at its end and leaves out the heading, yet the body expected
  // below has both.
  const json::Value patched =
      call("memory_patch_page", {{"path", "notes/plan.md"},
                                 {"expected_page_id", page.at("page_id")},
                                 {"edits", json::Array{{{"op", "replace_section"},
                                                        {"anchor", "Now"},
                                                        {"section_sha256", section.at("sha256")},
                                                        {"content", "test"}}}}});
  // A patch makes a new version with an id of its own, which is why the deletion below has to name
  // the patched one.
  EXPECT_NE(patched.at("page_id"), page.at("page_id"));
  EXPECT_EQ(body("notes/plan.md"), "# The plan\n\n## Now\ntest\n");
  // The patch said nothing of tags, so those from the first write must have survived it.
  EXPECT_EQ(read("notes/plan.md").at("frontmatter").at("tags"), json::Value(json::Array{"plan"}));

  const json::Value deleted =
      call("memory_delete_page",
           {{"path", "notes/plan.md"}, {"expected_page_id", patched.at("page_id")}});
  EXPECT_EQ(deleted.at("deleted"), true);
  EXPECT_THAT(std::string(read("notes/plan.md").as_string()),
              StartsWith("page notes/plan.md not found in resolved scope default/scratch"));
  // Without a `rev` the tool restores nothing and lists the checkpoints, the latest first: 0 is
  // the deletion, 1 the patch, 2 the first write.
  const json::Value history = call("memory_restore_page", {{"path", "notes/plan.md"}});
  EXPECT_EQ(history.at("checkpoints").as_array().size(), 3u);
  const auto restore = [&](std::size_t checkpoint) {
    return call(
        "memory_restore_page",
        {{"path", "notes/plan.md"}, {"rev", history.at("checkpoints").at(checkpoint).at("rev")}});
  };
  // The checkpoint of the deletion holds no page to bring back, so it is refused.
  EXPECT_THAT(std::string(restore(0).as_string()),
              EndsWith("choose one from before it was deleted"));
  // Brings back the patched text, `test`, and not the `build` of the first write.
  restore(1);
  EXPECT_EQ(body("notes/plan.md"), "# The plan\n\n## Now\ntest\n");
}

TEST_F(PageToolsTest, AnswersTellWhatWasDone) {
  // Passes no expected_page_id, so nothing but the path decides whether a page is deleted.
  const auto remove = [&](const char* path) { return call("memory_delete_page", {{"path", path}}); };
  call("memory_write_page", {{"path", "decisions/payments.md"}, {"body", "# Payments\nBy card."}});
  // Three ways to miss the page: two letters swapped, the directory left out, and another case.
  // Each attempt deletes nothing, so it can be repeated in the two checks below.
  for (const char* path : {"decisions/paymnets.md", "payments.md", "decisions/Payments.md"}) {
    EXPECT_EQ(remove(path).at("deleted"), false);
    EXPECT_THAT(std::string(json::text_of(remove(path), "hint")), EndsWith("; `decisions/payments.md` is there"));
  }

  // Whoever adds to a page, or has read it, needs no word.
  const json::Value longer = call("memory_write_page", {{"path", "decisions/payments.md"}, {"body", "# Payments\nBy card.\nOr cash."}});
  // The new body starts with the whole of the old one, so no text was lost. if_contains gives a
  // null pointer for a key that is not there.
  EXPECT_EQ(longer.as_object().if_contains("replaced"), nullptr);
  const json::Value other = call("memory_write_page", {{"path", "decisions/payments.md"}, {"body", "Ana decides."}});
  // This body drops the earlier text, so the answer names the version that it took the place of.
  EXPECT_EQ(other.at("replaced").at("page_id"), longer.at("page_id"));

  // Naming both a workspace and a project that do not exist yet founds them. A project named alone
  // is refused further down, even though `scratch` exists, and the refusal spells out the pair to
  // pass.
  const json::Value founded = call("memory_write_page", {{"workspace", "acme"}, {"project", "till"}, {"path", "a.md"}, {"body", "A"}});
  EXPECT_EQ(json::text_of(founded, "created_project"), "acme/till");
  EXPECT_THAT(std::string(call("memory_write_page", {{"project", "scratch"}, {"path", "a.md"}, {"body", "A"}}).as_string()),
              EndsWith(R"(there is workspace "default", project "scratch")"));
  // The expected text stops after `20` because the rest is today's date, which differs from run to
  // run.
  EXPECT_THAT(std::string(call("memory_write_page", {{"path", "a.md"}, {"body", "A"}, {"expires_at", "2020-03-15"}}).as_string()),
              StartsWith("expires_at 2020-03-15 has passed: it is 20"));
}

TEST_F(PageToolsTest, ThePageOfAPurgedSessionDoesNotComeBack) {
  const Uuid session = Uuid::generate();
  const std::string path = fmt::format("sessions/{}.md", session.text());
  write(path, "What was done.");
  call("memory_delete_page", {{"path", path}});
  // Marks the session as purged directly in the store, after its page was written and deleted, so
  // that the history still has a version to ask for.
  store.write("purge", [&](db::Connection& db) { tombstones::add_session(db, session, 0); });
  const json::Value history = call("memory_restore_page", {{"path", path}});
  // Checkpoint 1 is the version from before the deletion and could otherwise be restored.
  // Checkpoint 0 would be refused for being the deletion, and the test would not reach the purge.
  EXPECT_EQ(
      call("memory_restore_page",
           {{"path", path}, {"rev", history.at("checkpoints").at(1).at("rev")}}),
      json::Value(fmt::format("cannot restore {}: session {} was purged and cannot be recreated",
                              path, session.text())));
}

TEST_F(PageToolsTest, ANewPageNamesThoseThatLookLikeIt) {
  // One page that should be named, one with the same title that is left out because it lies under
  // `sessions/`, and one on another subject.
  write("decisions/rollback.md", "# Database rollback\nWe restore a snapshot.");
  write("sessions/rollback.md", "# Database rollback\nTalk about it.");
  write("notes/coffee.md", "# Coffee\nBeans.");
  // The capital NOT is an operator in an FTS5 query. Here it is ordinary prose and must not keep
  // the similar page from being found.
  const auto write_again = [&] {
    return call("memory_write_page",
                {{"path", "notes/db_rollback.md"}, {"body", "Rollbacks, NOT releases."}});
  };
  const json::Value made = write_again();
  // ASSERT leaves the test at once, so a missing key is reported with the answer printed instead
  // of failing in `at` below. The size check guards similar[0] in the same way.
  ASSERT_TRUE(made.as_object().contains("similar_existing_pages")) << json::write(made);
  const json::Array& similar = made.at("similar_existing_pages").as_array();
  ASSERT_EQ(similar.size(), 1u);
  EXPECT_EQ(similar[0].at("path"), "decisions/rollback.md");
  // By now the page exists, and the second write is no longer one of a new page.
  EXPECT_FALSE(write_again().as_object().contains("similar_existing_pages"));
}

TEST_F(PageToolsTest, NobodyLosesAnUpdate) {
  // `first` is out of date as soon as the second write is done; the three calls below all pass it.
  const std::string first = write("a.md", "one").text();
  const std::string second = write("a.md", "two").text();
  const json::Array edits = {{{"op", "append"}, {"target", "end_of_page"}, {"content", "x"}}};
  const struct {
    const char* tool;
    json::Object arguments;
  } calls[] = {
      {"memory_write_page", {{"path", "a.md"}, {"body", "x"}, {"expected_page_id", first}}},
      {"memory_patch_page", {{"path", "a.md"}, {"edits", edits}, {"expected_page_id", first}}},
      {"memory_delete_page", {{"path", "a.md"}, {"expected_page_id", first}}},
  };
  // Each tool must give the same refusal, naming the expected and the latest version. As none of
  // them changes the page, `second` stays the latest throughout the loop.
  for (const auto& [tool, arguments] : calls) {
    EXPECT_EQ(call(tool, arguments),
              json::Value(fmt::format("precondition failed for a.md: expected {}, latest is {}; "
                                      "nothing was changed",
                                      first, second)));
  }
  EXPECT_EQ(body("a.md"), "two");
}

TEST_F(PageToolsTest, APatchFollowsWhatPeopleDoToTheFile) {
  const json::Value more = {{"op", "append"}, {"target", "end_of_page"}, {"content", "more"}};
  // The page is written once, when the lambda is made, and its id is kept in `version`. Both calls
  // pass that id, so what differs between them is the state of the file on disk.
  const auto patch = [&, version = write("a.md", "text").text()] {
    return call("memory_patch_page",
                {{"path", "a.md"}, {"expected_page_id", version}, {"edits", json::Array{more}}});
  };
  // Changes the file behind the server's back. The answer speaks of `hot`, which shows that a
  // patch reads the file as it is now and not just the stored version.
  edit("a.md", "---\ntier: hot\n---\ntext");
  EXPECT_EQ(patch(), "existing page has unknown tier 'hot'");
  // With the file gone the patch is refused; it does not bring the page back from the store.
  std::filesystem::remove(file("a.md"));
  EXPECT_EQ(patch(), "page a.md does not exist on disk");
}

TEST_F(PageToolsTest, PeoplesFilesAreTakenAsTheyAre) {
  // As macOS writes the name.
  edit("cafe\u0301.md", "---\ntier: hot\n---\ntext");
  wiki.take_in({project, "cafe\u0301.md"});
  // Both spellings lead to the same page, and the unknown tier in its frontmatter does not keep
  // the text from being read.
  EXPECT_EQ(call("memory_read_page", {{"path", "café.md"}}).at("body"), "text");
  // The fault is reported here instead, under the name as it is spelled on disk, so that the file
  // can be found.
  const json::Value mend = call("memory_status", {}).at("files_to_mend").at(0);
  EXPECT_EQ(mend.at("path"), "cafe\u0301.md");
  EXPECT_THAT(std::string(mend.at("fault").as_string()), testing::HasSubstr("unknown tier: hot"));

  // A file that is not a page may lie among the pages; the tool for deleting pages must leave it
  // alone.
  edit("photo.png", "...");
  EXPECT_EQ(call("memory_delete_page", {{"path", "photo.png"}}),
            "photo.png is no page; nothing was deleted");
}

TEST_F(PageToolsTest, TheStatusTellsWhyThereAreNoCheckpoints) {
  // Git keeps a MERGE_HEAD file while a merge is under way. Its presence is enough here, though it
  // is empty.
  files::replace(directory.path() / "wiki/.git/MERGE_HEAD", "");
  call("memory_write_page", {{"path", "a.md"}, {"body", "text"}});
  EXPECT_THAT(std::string(call("memory_status", {}).at("history_problem").as_string()),
              testing::HasSubstr("a merge or rebase is under way"));
}

TEST_F(PageToolsTest, ABatchIsWrittenAsAWhole) {
  // `old.md` must exist beforehand, because create_only makes the batch fail on it.
  write("old.md", "old");
  // Writes `new.md` first and `second` after it, so a failure at pages[1] comes when the first
  // page has nothing wrong with it.
  const auto batch = [&](const char* second) {
    const auto page = [](const char* path) {
      return json::Value{{"path", path}, {"body", "new"}, {"create_only", true}};
    };
    return call("memory_write_pages_batch", {{"workspace", "default"},
                                             {"project", "scratch"},
                                             {"pages", json::Array{page("new.md"), page(second)}}});
  };
  EXPECT_EQ(batch("old.md"), "batch precondition failed at pages[1] (old.md); nothing was changed");
  EXPECT_EQ(batch("new.md"), "duplicate batch path: new.md");
  // Two batches that began with `new.md` were refused. The read finds no page, so neither left its
  // first half behind.
  EXPECT_EQ(body("new.md"), "");
  EXPECT_EQ(batch("other.md").at("pages").at(1).at("path"), "other.md");
  EXPECT_EQ(body("new.md"), "new");
}

TEST_F(PageToolsTest, RefusalsSayWhatToDo) {
  // The tools differ in the scopes they take: reading and patching know `global`, while deleting
  // knows only `profile`. The patches with no edits are refused for the missing page or project,
  // so the empty list never comes up.
  const struct {
    const char* tool;
    json::Object arguments;
    std::string_view answer;
  } cases[] = {
      {"memory_read_page", {{"path", "../a.md"}}, "invalid path: dot segment in ../a.md"},
      {"memory_read_page",
       {{"path", "a.md"}, {"scope", "Global"}},
       "unknown scope 'Global': the supported values are \"global\" and \"profile\""},
      {"memory_read_page",
       {{"path", "a.md"}, {"scope", "global"}, {"project", "x"}},
       "scope: \"global\" cannot be combined with workspace/project/project_id"},
      {"memory_delete_page",
       {{"path", "a.md"}, {"scope", "global"}},
       "unknown scope 'global': the only supported value is \"profile\""},
      {"memory_delete_page",
       {{"path", "a.md"}, {"workspace", "default"}, {"project", "typo"}},
       "project 'typo' not found in workspace 'default'. There are (workspace/project, the latest first): default/scratch"},
      {"memory_patch_page",
       {{"path", "a.md"}, {"expected_page_id", Uuid().text()}, {"edits", json::Array()}},
       "precondition failed for a.md: expected 00000000-0000-0000-0000-000000000000, latest is no "
       "page; nothing was changed. a.md has no page in the resolved project; if you read it with "
       "scope: \"global\", pass scope: \"global\" here too"},
      {"memory_patch_page",
       {{"path", "a.md"},
        {"expected_page_id", Uuid().text()},
        {"edits", json::Array()},
        {"scope", "global"}},
       "scope \"global\" could not be resolved: project '_global' not found in workspace 'default'"},
      {"memory_write_page",
       {{"path", "notes/a"}, {"body", ""}},
       "invalid path: notes/a does not end in .md, as all pages do"},
      {"memory_write_page", {{"path", "a.md"}, {"body", ""}, {"tier", "hot"}},
       "unknown tier: hot; pass working, episodic, semantic or procedural"},
      {"memory_write_page",
       {{"path", "a.md"}, {"body", ""}, {"expires_at", "soon"}},
       "invalid expires_at (want RFC3339 or YYYY-MM-DD): soon"},
      {"memory_write_page",
       {{"path", "a.md"}, {"body", ""}, {"expected_page_id", " "}, {"create_only", true}},
       "expected_page_id is blank; pass the page_id you read, or omit it to change the page "
       "unconditionally"},
      {"memory_write_page",
       {{"path", "a.md"}, {"body", ""}, {"enforced_by", "a hook"}},
       "enforced_by applies only to profile entries: write with scope \"profile\", or under a "
       "`profile/` path in `_global` or a profile project"},
  };
  // Compares the whole answer and not a part of it, so a change to the wording of a refusal has to
  // be made here too.
  for (const auto& [tool, arguments, answer] : cases)
    EXPECT_EQ(call(tool, arguments), json::Value(answer));
}

TEST_F(PageToolsTest, TheProfileHasADirectoryOfItsOwn) {
  // The path is given without a directory; `profile/` is put before it, and the page is then read
  // under that path in the global scope.
  const json::Value written = call("memory_write_page", {{"path", "style.md"},
                                                         {"body", "Two spaces."},
                                                         {"scope", "profile"},
                                                         {"applies_to", json::Array{"rust"}}});
  EXPECT_EQ(written.at("path"), "profile/style.md");
  const json::Value page =
      call("memory_read_page", {{"path", "profile/style.md"}, {"scope", "global"}});
  EXPECT_EQ(page.at("body"), "Two spaces.");
  EXPECT_FALSE(written.as_object().contains("digest_warning"));
  // 241 one-byte characters are one more than the 240 that the warning says are used.
  const json::Value long_one =
      call("memory_write_page",
           {{"path", "a.md"}, {"body", std::string(241, 'x')}, {"scope", "profile"}});
  EXPECT_THAT(json::text_of(long_one, "digest_warning"),
              testing::HasSubstr("the first 240 bytes of this entry's 241-byte statement"));
}

TEST_F(PageToolsTest, NobodyReadsOrChangesTheSessionsOfOthers) {
  // The empty owner stands for a session that belongs to nobody. It shows that the same calls
  // succeed there, so that the refusals for `user:anna` come from the owner and not from the
  // arguments.
  for (const char* owner : {"", "user:anna"}) {
    const Uuid id = Uuid::generate();
    store.write("begin", [&](db::Connection& db) {
      sessions::begin(db, {.id = id,
                           .scope = project,
                           .agent = AgentKind::codex,
                           .owner = *owner ? std::optional<std::string>(owner) : std::nullopt});
    });
    const std::string path = page_path::of_session(id);
    const std::string version = write(path, "secret").text();
    EXPECT_EQ(body(path), *owner ? "" : "secret");

    const json::Array edits = {{{"op", "append"}, {"target", "end_of_page"}, {"content", "x"}}};
    // The order matters for the session without an owner: the patch needs `version` to be the
    // latest, so it goes before the write, and the deletion goes last because the others need the
    // page.
    const std::pair<const char*, json::Object> changes[] = {
        {"memory_feedback", {{"signal", "wrong"}}},
        {"memory_patch_page", {{"expected_page_id", version}, {"edits", edits}}},
        {"memory_write_page", {{"body", "x"}, {"session_id", id.text()}}},
        {"memory_delete_page", {}},
    };
    // Takes each pair by value, since the path is added to the arguments and the table is const.
    for (auto [tool, arguments] : changes) {
      arguments["path"] = path;
      EXPECT_EQ(call(tool, arguments).is_string(), *owner != 0) << tool;
    }
    // The page with an owner is still there after four refusals; the other is gone, as its
    // deletion went through.
    EXPECT_EQ(stored(path).has_value(), *owner != 0);
    // Citing the session from an ordinary page is refused as well, though `a.md` itself belongs to
    // nobody.
    const json::Value cited =
        call("memory_write_page", {{"path", "a.md"}, {"body", "x"}, {"session_id", id.text()}});
    EXPECT_EQ(cited.is_string(), *owner != 0);
  }
}

TEST_F(PageToolsTest, AnswersSayWhatWasNotDone) {
  const Uuid id = Uuid::generate();
  store.write("begin", [&](db::Connection& db) { sessions::begin(db, {.id = id, .scope = project}); });
  write(page_path::of_session(id), "secret");
  // Deleting the page of a session does not delete the session, so the hint names the command that
  // does.
  EXPECT_THAT(std::string(call("memory_delete_page", {{"path", page_path::of_session(id)}}).at("hint").as_string()),
              EndsWith("purge-session --session-id " + id.text() + "` deletes all of it"));
  write("notes/plan.md", "x");
  EXPECT_THAT(std::string(call("memory_restore_page", {{"path", "plan.md"}}).at("hint").as_string()),
              HasSubstr("`notes/plan.md` is there"));
}

TEST_F(PageToolsTest, WhereSlotsArePersonalNobodyReadsOrRatesThoseOfOthers) {
  const std::string path = "_slots/u-anna/focus.md";
  write(path, "secret");
  // The call carries no user. With shared slots it may read and rate the page, and with personal
  // ones it may not; `per_user` stays true for the rest of the test.
  for (const bool per_user : {false, true}) {
    config.slots.per_user = per_user;
    EXPECT_EQ(call("memory_read_page", {{"path", path}}).is_string(), per_user);
    EXPECT_EQ(call("memory_feedback", {{"path", path}, {"signal", "helpful"}}).is_string(),
              per_user);
  }
  // Anna wrote it as the shared one.
  http::Request request;
  request.attach(Caller{.actor = {.user = "anna"}});
  // Anna asks for the shared path and is given the page in her own directory, as the path in the
  // answer shows.
  const json::Value found =
      call(server, "memory_read_page", {{"path", "_slots/focus.md"}}, &request);
  EXPECT_EQ(json::text_of(found, "path"), path);
}

TEST_F(PageToolsTest, LongPagesAreCutBetweenCharacters) {
  // Makes 501 characters of two bytes each, so a cut or a count by bytes would show.
  write("long.md", text::replace_all(std::string(501, 'x'), "x", "é"));
  const json::Value page = call("memory_read_page", {{"path", "long.md"}, {"max_chars", 10}});
  // Ten characters were asked for, yet one of 501 is omitted: 500 are shown all the same. The text
  // before the note ends in a whole `é`.
  EXPECT_THAT(std::string(page.at("body").as_string()),
              EndsWith("é\n[body truncated; 1 chars omitted]"));
  // Counts characters; the body has 1002 bytes.
  EXPECT_EQ(page.at("total_chars"), 501);
}

}  // namespace
}  // namespace orvane::mcp
