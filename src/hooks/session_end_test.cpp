/*
 * Runs the end, the saving and the resting of sessions against a real store and wiki in a test
 * directory, and then reads pages, handoffs and rows back to see what is left. A test puts
 * sessions with chosen events and times straight into the store, calls one of the entry points of
 * `ends`, and compares. Times are counted back from now, since resting and silence are judged by
 * the age of the latest event. Some tests change `config` after `ends` was built; that works
 * because `ends` keeps a reference to it.
 */
#include "hooks/session_end.h"

#include <gmock/gmock.h>

#include "base/text.h"
#include "core/page_path.h"
#include "store/sessions/handoffs.h"
#include "wiki/relocation.h"
#include "wiki/test_wiki.h"

namespace orvane::hooks {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

constexpr Micros hour = micros_per_hour;

// The order of the members matters: `ends` takes references to `memory` and `config`, so both have
// to be built before it and destroyed after it.
struct SessionEndTest : testing::Test {
  TestWiki memory;
  Config config;
  SessionEnds ends{memory.wiki, memory.admission, config};

  struct Event {
    HookEvent kind;
    std::string title{};
    std::string body{};
  };
  // The events lie one microsecond apart, beginning at `at`, so their order is certain even where
  // a test gives them all the same time. The session and its events appear in one transaction.
  // Nothing ends here: the row stays open until a test calls `ends`.
  sessions::Session add(std::vector<Event> events, Micros at = now_micros()) {
    return memory.store.write("add", [&](db::Connection& db) {
      const sessions::Session session{.id = Uuid::generate(),
                                      .scope = memory.project,
                                      .agent = AgentKind::codex,
                                      .started_at = at};
      sessions::begin(db, session);
      for (Event& event : events) observe(db, session, std::move(event), at++);
      return session;
    });
  }
  // Goes around the hooks and stores the event as it is. `at` is when it happened, which lets a
  // test make a session look as if it had rested for hours.
  void observe(db::Connection& db, const sessions::Session& session, Event event, Micros at) {
    observations::insert(db,
                         {.session = session.id,
                          .scope = memory.project,
                          .kind = event.kind,
                          .title = std::move(event.title),
                          .body = std::move(event.body)},
                         at);
  }
  std::string page(const sessions::Session& session) {
    const auto page = memory.stored(page_path::of_session(session.id));
    return page ? page->body : "";
  }
  bool has_ended(const sessions::Session& session) {
    return memory.store.read(
        [&](db::Connection& db) { return sessions::find(db, session.id)->ended_at.has_value(); });
  }
  // 1 for each session that has such a page as its summary.
  std::vector<int> summaries() {
    // Ordered by rowid, so the list follows the order in which the test added its sessions.
    return memory.store.read([&](db::Connection& db) {
      return db.all<int>("SELECT summary_page_id IS NOT NULL FROM sessions ORDER BY rowid");
    });
  }
};

TEST_F(SessionEndTest, APageOfAnAgentIsKept) {
  const sessions::Session session = add({{HookEvent::user_prompt, "Where is the cache?"}});
  // The page is there before the session ends, and its frontmatter says that an agent wrote it.
  // The end has to leave that text alone and still link the page to the session as its summary.
  memory.wiki.write({.scope = memory.project,
                     .path = page_path::of_session(session.id),
                     .body = "The cache is gone.",
                     .frontmatter = {{"consolidated_by", "agent"}}},
                    {});
  ends.end(session, {.at = 1});
  EXPECT_EQ(page(session), "The cache is gone.");
  EXPECT_THAT(summaries(), ElementsAre(1));
}

TEST_F(SessionEndTest, AProjectMayMoveMeanwhile) {
  const sessions::Session session = add({{HookEvent::user_prompt, "Fix the cache"}});
  const auto project = [&](db::Connection& db) { return *projects::get(db, memory.project.project); };
  // `session` still carries the scope from before the move. The end has to find out where the
  // project is now; a handoff filed under the old workspace would be missing from the count below,
  // which asks for the workspace as it is after the move.
  wiki::move_project(memory.wiki, memory.store.read(project), "client", {}, wiki::Doing::really);
  ends.end(session, {.at = now_micros()});
  EXPECT_TRUE(has_ended(session));
  const auto handoffs_there = [&](db::Connection& db) {
    return db.value<int>("SELECT COUNT(*) FROM handoffs WHERE workspace_id = ?1", project(db).scope.workspace);
  };
  EXPECT_EQ(memory.store.read(handoffs_there), 1);
}

TEST_F(SessionEndTest, WhatPeopleWriteIntoAPageStaysWhenItsSessionGoesOn) {
  const sessions::Session session = add({{HookEvent::user_prompt, "Fix the cache"}});
  const std::string path = page_path::of_session(session.id);
  ends.end(session, {.at = now_micros()});
  // Adds one more prompt and ends the same session again, so that its page is written anew over
  // what people changed.
  const auto go_on = [&](std::string prompt) {
    memory.store.write("add", [&](db::Connection& db) {
      observe(db, session, {HookEvent::user_prompt, std::move(prompt)}, now_micros());
    });
    ends.end(session, {.at = now_micros()});
  };
  std::string file = files::read(memory.file(path));
  // Three kinds of edits: a title and a new field in the frontmatter, a changed line within a
  // generated list, and a section of its own at the end. Each has to survive two further writes,
  // while the generated count and the new prompts still come in.
  file = text::replace_all(file, "title: Fix the cache", "title: Our cache\naliases: [cache]");
  file = text::replace_all(file, "1. Fix the cache", "1. Fix the cache (done)");
  memory.edit(path, file + "\n## My notes\n\nMind the gap.\n");
  go_on("Go on");
  go_on("Once more");

  const pages::Page page = *memory.stored(path);
  // One prompt from the start and two from `go_on` make three, so the generated parts were renewed
  // although the file had been edited.
  EXPECT_THAT(page.body, HasSubstr("\n- **observations:** 3\n"));
  EXPECT_THAT(page.body, HasSubstr("\n1. Fix the cache (done)\n2. Go on\n3. Once more\n\n## Raw"));
  EXPECT_THAT(page.body, testing::EndsWith("language model._\n\n## My notes\n\nMind the gap.\n"));
  EXPECT_EQ(page.title, "Our cache");
  EXPECT_EQ(json::text_of(page.frontmatter, "summary"), "3 prompts.");
  EXPECT_EQ(json::text_of(page.frontmatter, "description"), "3 prompts.");
  EXPECT_TRUE(json::find(page.frontmatter, "aliases"));
}

TEST_F(SessionEndTest, ASessionStaysOpenUntilItsPageCanBeWritten) {
  const sessions::Session session = add({{HookEvent::user_prompt, "Where is the cache?"}});
  const std::filesystem::path file = memory.file(page_path::of_session(session.id));
  // Creating a file below the page's path turns that path into a directory, so the page cannot be
  // written there. Removing the directory later clears the way.
  files::replace(file / "in the way", "");
  EXPECT_ANY_THROW(ends.end(session, {.at = 1}));
  EXPECT_FALSE(has_ended(session));
  std::filesystem::remove_all(file);
  // The same call succeeds now, because the failed one had left the session open.
  ends.end(session, {.at = 1});
  EXPECT_TRUE(has_ended(session));
  EXPECT_THAT(summaries(), ElementsAre(1));
}

TEST_F(SessionEndTest, WhatHappensWhileThePageIsWrittenIsOnItToo) {
  const sessions::Session session = add({{HookEvent::user_prompt, "Fix it"}});
  memory.store.write("add", [](db::Connection& db) {
    // Simulates an event that arrives while the page is being written. The trigger fires when a
    // page without a predecessor is inserted, and copies each observation as a prompt one
    // microsecond later; with one there, that adds one. A second version of the page supersedes
    // the first, so it does not fire again and the writing comes to an end.
    db.run("CREATE TRIGGER late AFTER INSERT ON pages WHEN NEW.supersedes IS NULL BEGIN"
           " INSERT INTO observations (id, session_id, workspace_id, project_id, kind, title, body,"
           "   created_at)"
           " SELECT randomblob(16), session_id, workspace_id, project_id, kind, 'At once', '',"
           "   created_at + 1 FROM observations; END");
  });
  ends.end(session, {.at = now_micros()});
  EXPECT_THAT(page(session), HasSubstr("\n1. Fix it\n2. At once\n"));
  EXPECT_TRUE(has_ended(session));
}

TEST_F(SessionEndTest, TwoSessionsDoNotShareATitle) {
  const sessions::Session first = add({{HookEvent::user_prompt, "Fix it"}});
  const sessions::Session second = add({{HookEvent::user_prompt, "fix  it"}});
  // The two titles differ only in case and spacing and count as the same. Saving the first session
  // once more shows that it keeps the plain title, although another page now resembles it; the
  // later one carries the first eight characters of its id.
  for (const sessions::Session& session : {first, second, first}) ends.save(session, false);
  EXPECT_THAT(page(first), HasSubstr("# Fix it\n"));
  EXPECT_THAT(page(second), HasSubstr("# fix  it (session " + second.id.text().substr(0, 8)));
}

TEST_F(SessionEndTest, WhoeverOnlyWentOnHandsOnWhatThatWas) {
  const Micros now = now_micros();
  // The three sessions follow each other at intervals of an hour. The second and third ask for
  // nothing new, so the one handoff that stays open has to name the first one's request. The third
  // has no stop event, which is why its prompt counts as unfinished.
  ends.end(add({{HookEvent::user_prompt, "Move the cache"}}, now - 3 * hour), {.at = now});
  ends.end(add({{HookEvent::user_prompt, "continue"}, {HookEvent::stop, "stop"}}, now - 2 * hour), {.at = now});
  ends.end(add({{HookEvent::user_prompt, "Where were we?"}}, now - hour), {.at = now});
  const auto waiting = memory.store.read([&](db::Connection& db) {
    return db.all<std::string>("SELECT next_steps || summary FROM handoffs WHERE state = 'open'");
  });
  EXPECT_THAT(waiting, ElementsAre(testing::AllOf(
                           testing::StartsWith(R"(["Continue from: Move the cache"])"),
                           testing::HasSubstr(R"(The last prompt, "Where were we?", was not finished.)"))));
}

TEST_F(SessionEndTest, OnlyTheLatestWorkIsHandedOn) {
  const Micros now = now_micros();
  const auto forgotten = add({{HookEvent::user_prompt, "Long ago"}}, now - 2 * hour);
  const auto latest = add({{HookEvent::user_prompt, "Just now"}}, now - hour);
  // A tenth of an hour is six minutes, so this session has the newest work, ahead of one and two
  // hours for the others.
  const auto beside = add({{HookEvent::user_prompt, "Beside it"}}, now - hour / 10);
  const auto open = [&] {
    return memory.store.read([&](db::Connection& db) {
      return db.all<std::string>("SELECT summary FROM handoffs WHERE state = 'open'");
    });
  };
  // The session with the newest work ends first. The other two end later but worked earlier, so
  // neither may replace its handoff or leave one beside it.
  ends.end(beside, {.at = now});
  ends.end(forgotten, {.at = now});
  ends.end(latest, {.at = now});
  EXPECT_THAT(open(), ElementsAre(testing::StartsWith("Beside it")));
}

TEST_F(SessionEndTest, WhoeverRestsGetsAPageAndStaysOpen) {
  const Micros now = now_micros();
  const sessions::Session resting = add({{HookEvent::user_prompt, "Fix it"}, {HookEvent::stop, "stop"}}, now - hour);
  const sessions::Session at_work = add({{HookEvent::user_prompt, "Build it"}}, now);
  // It only started, so it has no work and gets no page, however long it rests.
  const sessions::Session idle = add({{HookEvent::session_start}}, now - hour);
  ends.write_pages({});
  EXPECT_THAT(page(resting), HasSubstr("\n1. Fix it\n"));
  EXPECT_THAT(page(resting), Not(HasSubstr("mid-task"))) << "it was answered";
  EXPECT_EQ(page(at_work) + page(idle), "");
  EXPECT_FALSE(has_ended(resting));

  // The id stands for one version of the page: if the second round wrote it again, the id would
  // differ.
  const Uuid written = memory.stored(page_path::of_session(resting.id))->id;
  ends.write_pages({});
  EXPECT_EQ(memory.stored(page_path::of_session(resting.id))->id, written) << "nothing has happened since";
  memory.store.write("add", [&](db::Connection& db) {
    // Half an hour ago is newer than the page's last event, yet long enough ago to count as rest,
    // so the next round writes the page again.
    observe(db, resting, {HookEvent::user_prompt, "Go on"}, now - hour / 2);
  });
  ends.write_pages({});
  EXPECT_THAT(page(resting), HasSubstr("\n1. Fix it\n2. Go on\n"));
}

TEST_F(SessionEndTest, NoModelIsAskedAboutYearsOfOpenSessions) {
  config.consolidate_on_session_end = true;
  const std::vector<Event> work = {{HookEvent::user_prompt, "Fix it"}};
  // Both rest and both get a page, but only the one from an hour ago is queued for a model; the
  // one from thirty days ago is not.
  const sessions::Session latest = add(work, now_micros() - hour), old = add(work, now_micros() - 30 * 24 * hour);
  ends.write_pages({});
  EXPECT_THAT(page(old), HasSubstr("Fix it"));
  EXPECT_THAT(memory.store.read([](db::Connection& db) {
    return db.all<Uuid>("SELECT session_id FROM session_consolidation_jobs");
  }), ElementsAre(latest.id));
}

TEST_F(SessionEndTest, SessionsEndThatFellSilent) {
  const Micros now = now_micros();
  const std::vector<Event> work = {{HookEvent::user_prompt, "Fix it"}};
  // An event reports the end, but the session's row was not closed, as when the server is killed
  // in between.
  const std::vector<Event> ending = {{HookEvent::user_prompt, "Fix it"},
                                     {HookEvent::session_end, "session-end"}};
  // Two hours without a word, one with work and one without. The sessions below were last heard
  // half an hour ago or just now, so with a limit of one hour they are not silent.
  const auto silent = add(work, now - 2 * hour), idle = add({{HookEvent::stop}}, now - 2 * hour);
  const auto cut_off = add(ending, now - hour / 2), at_work = add(work, now - hour / 2);
  const auto is_ending = add(ending, now);
  const auto ended = [&] {
    ends.end_silent({});
    std::vector<bool> found;
    for (const auto& session : {silent, idle, cut_off, at_work, is_ending})
      found.push_back(has_ended(session));
    return found;
  };
  // Without a limit only `cut_off` ends, since it had reported its end. `is_ending` reported it
  // too, but just now, and is left to whoever is ending it.
  EXPECT_THAT(ended(), ElementsAre(false, false, true, false, false)) << "only if it is wanted";
  config.sessions.idle_end_after_hours = 1;
  EXPECT_THAT(ended(), ElementsAre(true, true, true, false, false));
  // `idle` has ended as well, but gets no page and so no summary.
  EXPECT_THAT(summaries(), ElementsAre(1, 0, 1, 0, 0)) << "without work there is nothing to tell";
}

TEST_F(SessionEndTest, ASessionThatFellSilentHandsItsWorkOn) {
  config.sessions.idle_end_after_hours = 1;
  const Micros at = now_micros() - 72 * hour;
  add({{HookEvent::user_prompt, "Fix it"}}, at);
  ends.end_silent({});
  const auto waiting = memory.store.read([&](db::Connection& db) {
    return handoffs::open(db, memory.project, {}, handoffs::Order::oldest_first, 9);
  });
  ASSERT_EQ(waiting.size(), 1);
  // The handoff is dated by the last work, 72 hours ago, and not by the moment when the silence
  // was noticed.
  EXPECT_EQ(waiting[0].created_at, at) << "newer ones count more";
}

TEST_F(SessionEndTest, ASessionThatWentOnAfterItsEndFallsSilentToo) {
  const Micros now = now_micros();
  config.sessions.idle_end_after_hours = 1;
  // The prompt is four hours old, the end three, and the next prompt two. With a limit of one hour
  // the session is silent again, and its page has to take in what came after the first end.
  const sessions::Session session = add({{HookEvent::user_prompt, "Fix it"}}, now - 4 * hour);
  ends.end(session, {.at = now - 3 * hour});
  memory.store.write("add", [&](db::Connection& db) {
    observe(db, session, {HookEvent::user_prompt, "Go on"}, now - 2 * hour);
  });
  ends.end_silent({});
  EXPECT_THAT(page(session), HasSubstr("\n1. Fix it\n2. Go on\n"));
}

}  // namespace
}  // namespace orvane::hooks
