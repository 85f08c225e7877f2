// The tools that find pages and learn from what becomes of them.
#include <gmock/gmock.h>

#include "core/agent_kind.h"
#include "mcp/test_server.h"
#include "store/pages/pages.h"
#include "store/search/retrieval_history.h"

namespace orvane::mcp {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

struct RecallToolsTest : testing::Test, TestServer {
  // All pages get the same title, so what sets them apart in a search is the path, the body and
  // the frontmatter.
  Uuid write(const Scope& scope, std::string path, std::string body,
             json::Value frontmatter = json::Object()) {
    return store.write("fill", [&](db::Connection& db) {
      return pages::write(db, {scope, path, "Title", body, frontmatter});
    });
  }
  // Keeps the order of the hits, so comparisons with ElementsAre check the ranking as well as
  // which pages came.
  static std::vector<std::string> paths(const json::Value& hits) {
    std::vector<std::string> paths;
    for (const json::Value& hit : hits.as_array()) paths.emplace_back(json::text_of(hit, "path"));
    return paths;
  }
};

TEST_F(RecallToolsTest, QueriesAnswerWithPages) {
  const Uuid id = write(project, "notes/cache.md", "The <cache> holds tokens");
  // "q" is taken for "query" here, and neither the plural nor the question mark keeps the page
  // from being found.
  const json::Value answer = call("memory_query", {{"q", "caches?"}});
  const json::Value& hit = answer.at("hits").at(0);
  // Comparing the whole text also fixes the order of the members and that there are no others. The
  // page's own angle brackets come out escaped, while the mark around the match does not. The rank
  // is taken from the answer itself, so its value is not tested.
  EXPECT_EQ(json::write(answer),
            fmt::format(R"({{"hits":[{{"id":"{}","path":"notes/cache.md","title":"Title",)"
                        R"("snippet":"The &lt;<mark>cache</mark>&gt; holds tokens","rank":{},)"
                        R"("trust_class":"model_generated"}}]}})",
                        id.text(), json::number_text(hit.at("rank").as_double())));

  // Asking for a written answer without a model is no error: the hits still come, and
  // answer_unavailable says why there is no prose.
  const json::Value explained =
      call("memory_query", {{"query", "cache"}, {"explain", true}, {"answer", true}});
  EXPECT_EQ(json::write(explained.at("streams_active")),
            R"(["entity","fts","graph","observation"])");
  EXPECT_TRUE(explained.at("timings").at("fts_ms").is_double());
  EXPECT_EQ(explained.at("hits").at(0).at("score_details").at("fts_rank"), 1);
  EXPECT_THAT(std::string(json::text_of(explained, "answer_unavailable")),
              HasSubstr("no LLM provider"));
}

TEST_F(RecallToolsTest, QueriesReachFurtherThanOneProject) {
  const Scope api = add_project("api");
  const Scope global = add_project("_global");
  write(project, "notes/here.md", "cache");
  // The word "cache" is not in this page, so it takes pin_first to bring it up, ahead of the page
  // that matches.
  write(project, "notes/pinned.md", "standing context", {{"pinned", true}});
  write(api, "notes/there.md", "cache");
  write(global, "notes/always.md", "cache");

  const json::Value one = call("memory_query", {{"query", "cache"}, {"pin_first", true}});
  // A query in one project gives the pages of _global in a list of their own, each marked with its
  // scope, and not among the project's hits.
  EXPECT_THAT(paths(one.at("hits")), ElementsAre("notes/pinned.md", "notes/here.md"));
  EXPECT_THAT(paths(one.at("global_scope_hits")), ElementsAre("notes/always.md"));
  EXPECT_EQ(one.at("global_scope_hits").at(0).at("scope"), "global");

  // Named twice below, yet its page is expected once. The page from scratch comes first although
  // api is the first scope in the list, so the order of the scopes does not decide that of the
  // hits.
  const json::Value scope = {{"workspace", "default"}, {"project", "api"}};
  const json::Value two =
      call("memory_query",
           {{"query", "cache"},
            {"scopes", {scope, {{"workspace", "default"}, {"project", "scratch"}}, scope}}});
  EXPECT_THAT(paths(two.at("hits")), ElementsAre("notes/here.md", "notes/there.md"));
  EXPECT_EQ(two.at("hits").at(1).at("project"), "api");

  // Here all three projects share one list, _global included, and a hit tells its project as
  // project_name. The query over scopes above calls it project.
  const json::Value all = call("memory_query", {{"query", "cache"}, {"global", true}});
  EXPECT_THAT(paths(all.at("global_hits")),
              ElementsAre("notes/always.md", "notes/here.md", "notes/there.md"));
  EXPECT_EQ(all.at("global_hits").at(1).at("project_name"), "scratch");
}

TEST_F(RecallToolsTest, RawObservationsAnswerWhenNoPageDoes) {
  // No page is written in this test, so the word can be found in the observation alone.
  store.write("fill", [&](db::Connection& db) {
    const Uuid session = Uuid::generate();
    db.run(
        "INSERT INTO sessions (id, workspace_id, project_id, agent_kind, started_at) VALUES (?1, "
        "?2, ?3, 'other', 0)",
        session, project.workspace, project.project);
    db.run(
        "INSERT INTO observations (id, session_id, workspace_id, project_id, kind, title, body, "
        "created_at) VALUES (?1, ?2, ?3, ?4, 'user-prompt', 'Prompt', 'rotate the certificate', 0)",
        Uuid::generate(), session, project.workspace, project.project);
  });
  const json::Value answer = call("memory_query", {{"query", "certificate"}});
  EXPECT_EQ(answer.at("raw_hits").at(0).at("snippet"), "rotate the <mark>certificate</mark>");
  // The observation was stored with a time of 0, which is the start of 1970 when written out.
  EXPECT_EQ(answer.at("raw_hits").at(0).at("created_at"), "1970-01-01T00:00:00Z");
  // With a filter by kind, a hint follows the empty hits, where the query without the filter was
  // answered from the observations.
  EXPECT_THAT(json::write(call("memory_query", {{"query", "certificate"}, {"kind", "notes"}})),
              StartsWith(R"({"hits":[],"hint":"no page here has what kind)"));
  // The observation shares only "the" and "certificate" with this long question. That is too
  // little: the answer has neither raw hits nor a hint.
  EXPECT_EQ(json::write(call("memory_query", {{"query", "which florist near the station gives a certificate to newly married couples"}})),
            R"({"hits":[]})");
}

TEST_F(RecallToolsTest, QueriesThatMakeNoSenseAreRefused) {
  // Each case holds the arguments and a part of the message they must give. Several sit just past
  // a rule: 65 characters where 64 are allowed, or a relevance of 1.5. The relevance of 0.5 is
  // within its range and so gets as far as the missing reranker. The tag is short enough and is
  // refused for its tab, by the message that also names the length. "HIGH" shows that the names of
  // tiers are matched by case.
  const std::pair<json::Object, std::string_view> cases[] = {
      {{}, "missing field `query`"},
      {{{"query", "x"}, {"min_relevance", 1.5}}, "min_relevance must be between 0.0 and 1.0"},
      {{{"query", "x"}, {"min_relevance", 0.5}}, "min_relevance needs a configured reranker"},
      {{{"query", "x"}, {"kind", std::string(65, 'a')}},
       "kind must be at most 64 characters and contain no control characters"},
      {{{"query", "x"}, {"tag", "a\tb"}}, "tag must be at most 128 characters"},
      {{{"query", "x"}, {"tier", "core"}},
       "tier must be working, episodic, semantic or procedural"},
      {{{"query", "x"}, {"global", true}, {"project", "a"}},
       "global cannot be combined with workspace/project/scopes"},
      {{{"query", "x"}, {"global", true}, {"as_of", "2026-06-01T00:00:00Z"}},
       "as_of cannot be combined with global or scopes"},
      {{{"query", "x"}, {"as_of", "yesterday"}}, "as_of must be an ISO-8601 instant: "},
      {{{"query", "x"}, {"reasoning", "HIGH"}}, "unknown variant `HIGH`"},
      {{{"query", "x"},
        {"workspace", "default"},
        {"scopes", {{{"workspace", "a"}, {"project", "b"}}}}},
       "scopes cannot be combined with workspace/project"},
  };
  // A refusal comes back as plain text in place of the JSON object, hence as_string.
  for (const auto& [arguments, message] : cases)
    EXPECT_THAT(std::string(call("memory_query", arguments).as_string()), HasSubstr(message));
}

TEST_F(RecallToolsTest, RecentPagesComeNewestFirst) {
  write(project, "notes/a.md", "one");
  write(project, "decisions/b.md", "two");
  EXPECT_THAT(paths(call("memory_recent").at("hits")), ElementsAre("decisions/b.md", "notes/a.md"));
  // Asking for no pages still gives one, the newest: 0 is raised to 1.
  EXPECT_THAT(paths(call("memory_recent", {{"n", 0}}).at("hits")), ElementsAre("decisions/b.md"));
  EXPECT_THAT(paths(call("memory_recent", {{"path_prefix", "notes/"}}).at("hits")),
              ElementsAre("notes/a.md"));
}

TEST_F(RecallToolsTest, FeedbackMovesHowLongAPageIsKept) {
  const Uuid page = write(project, "notes/a.md", "text");
  // The salience is the one the page has after the rating. Of the three signals tried below, only
  // "stale" is also routed to lint.
  const auto answer = [&](std::string_view signal, double salience, bool routed) {
    return json::write({{"recorded", true},
                        {"path", "notes/a.md"},
                        {"page_id", page.text()},
                        {"signal", signal},
                        {"salience", salience},
                        {"routed_to_lint", routed}});
  };
  // The reason has blanks around it and a line break inside, to see below that it is stored as the
  // single line "a b".
  const auto rate = [&](std::string_view signal) {
    return json::write(call("memory_feedback",
                            {{"path", "notes/a.md"}, {"signal", signal}, {"reason", " a\nb "}}));
  };
  // All three ratings go to the same page, which ends at 0.25 after 1.25 and 1.0. Keep their order
  // when adding others.
  EXPECT_EQ(rate("helpful"), answer("helpful", 1.25, false));
  EXPECT_EQ(rate("not_helpful"), answer("not_helpful", 1.0, false));
  EXPECT_EQ(rate("stale"), answer("stale", 0.25, true));
  // DISTINCT folds the three rows into one, which shows that the reason was tidied in the same way
  // each time.
  EXPECT_EQ(store.read([](db::Connection& db) {
    return db.all<std::string>("SELECT DISTINCT reason FROM page_feedback");
  }),
            std::vector<std::string>{"a b"});
  // Two different failures: a proper path that has no page, and a path that is refused for its
  // leading slash before any page matters.
  EXPECT_EQ(call("memory_feedback", {{"path", "notes/b.md"}, {"signal", "wrong"}}),
            "no current page at path notes/b.md in the resolved project");
  EXPECT_EQ(call("memory_feedback", {{"path", "/a.md"}, {"signal", "wrong"}}),
            "invalid path: invalid page path: leading slash: /a.md");
}

TEST_F(RecallToolsTest, ExploringWithoutAModelGivesTheSnapshot) {
  write(project, "_rules/a.md", "text");
  // The number among the warning pages is there on purpose: the briefing must leave it out and
  // keep the path.
  write(project, "_lint/report.md", "text",
        {{"warnings", 2}, {"findings", 3}, {"warning_pages", {"a.md", 5}}});
  const json::Value answer = call("memory_explore");
  // Without a model there is no prose, but the briefing that it would be written from is complete.
  EXPECT_TRUE(answer.at("prose").is_null());
  const json::Value& briefing = answer.at("briefing");
  // The lint report counts as a page like any other, and below it comes first among the recent
  // ones because it was written last.
  EXPECT_EQ(briefing.at("counts").at("pages_latest"), 2);
  EXPECT_THAT(paths(briefing.at("rules")), ElementsAre("_rules/a.md"));
  EXPECT_THAT(paths(briefing.at("recent_pages")), ElementsAre("_lint/report.md", "_rules/a.md"));
  EXPECT_EQ(json::write(briefing.at("lint").at("warning_pages")), R"(["a.md"])");
}

TEST_F(RecallToolsTest, WhatAgentsDoWithResultsIsNoted) {
  const Uuid page = write(project, "notes/a.md", "token cache");
  // Both settings must be in place before the server below is made and asked.
  config.retrieval.query_signal_weight = 0.3;
  config.retrieval.record_history = true;
  http::Request request;
  // The user shows up below as the actor "user:anna", and the session is what the history is
  // looked up by.
  request.attach(Caller{.actor = {.user = "anna", .session_id = "s1"}});
  {
    // Its end waits for the notes.
    Server asked(services, ToolProfile::full);
    // No page has this tag, so the query finds nothing. It still counts in the history, whose
    // total is 2 below.
    call(asked, "memory_query", {{"query", "Token cache"}, {"tag", "none"}}, &request);
    // What looks like a password must reach neither the signals nor the history. Both are checked
    // for it below, while the words before it are kept, in lower case for the signals.
    call(asked, "memory_query",
         {{"query", "Token cache password=hunter2hunter2"}, {"explain", true}}, &request);
    call(asked, "memory_feedback", {{"path", "notes/a.md"}, {"signal", "helpful"}}, &request);
  }
  store.read([&](db::Connection& db) {
    EXPECT_THAT(db.all<std::string>("SELECT query_text FROM query_page_signals"),
                ElementsAre(AllOf(StartsWith("token cache"), Not(HasSubstr("hunter")))));
    // The page was given out once, by the second query; the first had no hits.
    EXPECT_EQ(db.value<int>("SELECT access_count FROM pages WHERE id = ?1", page), 1);
    EXPECT_EQ(db.all<std::string>("SELECT actor FROM page_access"),
              std::vector<std::string>{"user:anna"});
    // Looks up the session by the id that is derived from its native name "s1". The total counts
    // both queries, and the first entry is the later one, which had asked for an explanation.
    const auto history =
        retrieval_history::of_session(db, project, session_uuid_from_native("s1"), 1, 0);
    EXPECT_EQ(history.total, 2);
    const retrieval_history::Entry& latest = history.entries.at(0);
    EXPECT_THAT(latest.query, Not(HasSubstr("hunter")));
    EXPECT_EQ(latest.source, "entity,fts,graph,observation");
    EXPECT_EQ(latest.hits.at(0).page_version, page.text());
    EXPECT_THAT(*latest.hits.at(0).explanation, HasSubstr("fts_rank"));
  });
}

}  // namespace
}  // namespace orvane::mcp
