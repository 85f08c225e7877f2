/*
 * Runs whole searches against a small database and checks which pages come out and in what order.
 * Tests write pages or sessions, ask through found or search, and compare paths; some also look
 * into a hit for its snippet, score or flags. The fixture's config and reader go into each search
 * anew, so a test changes either between two questions to see its effect. Access, filters, time
 * and the configured weights are each covered this way.
 */
#include "store/search/page_search.h"

#include <gmock/gmock.h>

#include "store/pages/feedback.h"
#include "store/pages/listing.h"
#include "store/pages/test_pages.h"
#include "store/search/observation_search.h"
#include "store/search/query_signals.h"

namespace orvane {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct PageSearchTest : PagesTest {
  Config config;
  Reader reader{.viewer = {.is_unrestricted = true}, .own_slots = "_slots/"};

  PageResults search(const PageQuery& query) {
    return page_search::in_projects(db, {scope}, query, reader, config);
  }
  static std::vector<std::string> paths(const PageResults& results) {
    std::vector<std::string> paths;
    for (const PageHit& hit : results.hits) paths.push_back(hit.path);
    return paths;
  }
  std::vector<std::string> found_for(const PageQuery& query) { return paths(search(query)); }
  std::vector<std::string> found(std::string text) { return found_for({.text = std::move(text)}); }

  // The path of its page.
  std::string write_session(std::string_view observation, std::optional<std::string> owner = {}) {
    // The page itself says only "A day at work", so a question about the observation can reach it
    // through the observation alone. The body is set by an update, so the index has to follow
    // changed observations too.
    const Uuid session = add_session(scope);
    db.run("UPDATE sessions SET actor_user = ?2 WHERE id = ?1", session, owner);
    db.run("UPDATE observations SET body = ?2 WHERE id = ?1", add_observation(session),
           observation);
    const std::string path = "sessions/" + session.text() + ".md";
    write(page(path, "A day at work"));
    return path;
  }
};

TEST_F(PageSearchTest, FindsPagesInManyWays) {
  write(page("notes/deploy.md", "How we are deploying it", {{"entities", {"Release train"}}}));
  // Its text has none of the words asked for below, so it comes up only through its link to
  // deploy.md.
  pages::NewPage links = page("notes/links.md", "Nothing");
  links.links = {{.path = "notes/deploy.md"}};
  write(links);
  const std::string session = write_session("the certificate had expired");
  write(page("notes/zh.md", "数据库迁移失败"));
  write(page("notes/mail.md", "E-mail needs the office's wifi"));
  write(page("notes/entrar.md", "As sessões vencem à noite"));

  // A question that is nothing but a quoted phrase needs its words in that order: "deploying are"
  // finds nothing. Amid other words the same quote does not shut the page out. The entity "Release
  // train" answers "trains", and a question without any word finds nothing.
  const std::pair<const char*, std::vector<std::string>> cases[] = {
      {"what was deployed?", {"notes/deploy.md", "notes/links.md"}},
      {"\"are deploying\"", {"notes/deploy.md", "notes/links.md"}},
      {"\"deploying are\"", {}},
      {"who says \"deploying are\"?", {"notes/deploy.md", "notes/links.md"}},
      {"trains", {"notes/deploy.md", "notes/links.md"}},
      {"expired certificate", {session}},
      {"quando vence uma sessão?", {"notes/entrar.md"}},
      {"迁移", {"notes/zh.md"}},
      {"为什么迁移会失败", {"notes/zh.md"}},
      {"does email arrive", {"notes/mail.md"}},
      {"printing over wi-fi", {"notes/mail.md"}},
      {"\"迁移\"", {"notes/zh.md"}},
      {" ?! ", {}},
  };
  for (const auto& [text, paths] : cases) EXPECT_EQ(found(text), paths) << text;

  const PageHit hit = search({.text = "deployed trains"}).hits.at(1);
  // The link goes from links.md to deploy.md, so seen from deploy.md, which the words found, it is
  // incoming.
  EXPECT_EQ(hit.details.graph_via->seed_path, "notes/deploy.md");
  EXPECT_EQ(hit.details.graph_via->direction, "incoming");
  EXPECT_DOUBLE_EQ(hit.rank, -hit.details.fused * *hit.details.authority);
}

TEST_F(PageSearchTest, TheAnswerComesFirst) {
  // Some pages are here as rivals: dates.md repeats "date" and "field", but only forms.md has
  // DateTimeField as one name.
  const std::pair<const char*, const char*> texts[] = {
      {"notes/dates.md", "Dates are fields of their own: a date field holds a date, and date fields are dated."},
      {"notes/forms.md", "A form shows each DateTimeField in the zone of its reader."},
      {"notes/operations.md", "Operations are operated by operators. An operation may fail."},
      {"notes/locks.md", "SQLite answers OperationalError while another process writes."},
      {"notes/states.md", "OrderStateMachine knows which transitions are allowed."},
      {"notes/orders.md", "An order is kept for a year, whatever its state."},
      {"notes/stock.md", "reserve_stock takes the shelf into account."},
      {"notes/reserve.md", "We reserve a table in a restaurant, and reserves are kept."},
      {"biji/打印机配置.md", "先安装驱动程序，然后在系统设置里添加打印机。"},
      {"biji/报销.md", "怎么报销差旅费用：把发票交给财务。"},
      {"biji/存储.md", "我们使用Postgres保存订单。"},
      {"memo/印刷.md", "プリンタの設定は管理者が行います。"},
      {"decisions/no-kubernetes.md", "**Status:** superseded by [[kubernetes.md]]\n\nWe do not use Kubernetes."},
      {"decisions/kubernetes.md", "**Status:** accepted\n\nAll services move to Kubernetes, one by one."},
  };
  for (const auto& [path, text] : texts) write(page(path, text));
  const std::pair<const char*, const char*> cases[] = {
      {"DateTimeField", "notes/forms.md"},
      {"what does OperationalError mean", "notes/locks.md"},
      {"order state machine", "notes/states.md"},
      {"reserveStock", "notes/stock.md"},
      {"怎么配置打印机", "biji/打印机配置.md"},
      {"postgres", "biji/存储.md"},
      {"为什么Kubernetes打印机不工作", "biji/打印机配置.md"},
      {"プリンタを設定するには", "memo/印刷.md"},
      {"do we use kubernetes", "decisions/kubernetes.md"},
  };
  for (const auto& [question, path] : cases) EXPECT_EQ(found(question).front(), path) << question;
  EXPECT_TRUE(search({.text = "kubernetes"}).hits.at(1).is_replaced);
  EXPECT_THAT(search({.text = "怎么配置打印机"}).hits.at(0).snippet, testing::HasSubstr("添加\x1E打印机\x1F"));

  EXPECT_TRUE(search({.text = "OperationalError"}).has_match);
  // Of these words reserve.md has "restaurant", which is less than the half that has_match needs.
  EXPECT_FALSE(search({.text = "which restaurant delivers gluten free pizza on Sundays"}).has_match);
}

TEST_F(PageSearchTest, ANameIsFoundAmidWordsOfOnesOwn) {
  write(page("notes/rm.md", "Removing folders: ENOTEMPTY comes when somebody writes into the folder meanwhile."
                            " Pass `maxRetries` to fs.rm, or `retry_delay`."));
  for (int i = 0; i < 12; ++i) write(page(fmt::format("notes/{}.md", i), "Jonas looks after the folder with the orders"));
  // The last two hold a whole message whose wording is not in the page; the name in it must be
  // enough, with or without quotes.
  for (const char* question :
       {"ENOTEMPTY when the shopfront checkout job deletes dist/assets", "maxRetries for the thumbnail job of customer Hansen",
        "hey, do you know whether retry_delay is in milliseconds or seconds?",
        "\"ENOTEMPTY: directory not empty, rmdir '/srv/shop/dist'\"", "ENOTEMPTY: directory not empty, rmdir '/srv/shop/dist'"})
    EXPECT_THAT(found(question), ElementsAre("notes/rm.md")) << question;
}

TEST_F(PageSearchTest, ASessionThatHasAllComesBeforePagesWithOneWord) {
  for (int i = 0; i < 12; ++i) write(page(fmt::format("notes/{}.md", i), "An error is an object with a message"));
  const std::string session = write_session("fix this error: connect ECONNREFUSED 127.0.0.1:6379");
  const PageHit hit = search({.text = "Error: connect ECONNREFUSED 127.0.0.1:6379"}).hits.at(0);
  EXPECT_EQ(hit.path, session);
  // The literal is split after \x1E, because the E of the name would otherwise be read as another
  // hex digit. The page lacks this word, so the snippet must come from the observation.
  EXPECT_THAT(hit.snippet, testing::HasSubstr("\x1E""ECONNREFUSED\x1F"));
}

TEST_F(PageSearchTest, AChoreDoesNotBuryItsProcedure) {
  write(page("procedures/releasing.md", "Set the tag, wait for the pipeline, then press the button for the new version."));
  // The titles differ only from " (session " on, so all 12 fall into one group. One stands for
  // them, and as 12 is at least 3 its rank is halved, which lets the procedure come first.
  for (int i = 0; i < 12; ++i) {
    pages::NewPage session = page(write_session("tool file"), "1. Release a new version");
    session.title = fmt::format("Release a new version (session {})", i);
    write(session);
  }
  const auto paths = found("release a new version");
  EXPECT_EQ(paths.size(), 2u);
  EXPECT_EQ(paths.front(), "procedures/releasing.md");
}

// What the index says of a page by itself, no question finds.
TEST_F(PageSearchTest, NoPageIsFoundByItsKind) {
  write(page("notes/deploy.md", "text", {{"kind", "release note"}, {"tags", {"weekly"}}}));
  write(page("deploy.md"));
  for (const char* question :
       {"what kind?", "pricing tier", "CONTRIBUTING.md", "notes", "fact semantic", "release",
        "\"kind_fact\"", "tier_semantic*", "md AND deploy"})
    EXPECT_THAT(found(question), IsEmpty()) << question;
  EXPECT_THAT(found("weekly"), ElementsAre("notes/deploy.md"));
  // Unlike a kind, a tag or a whole file name does find its page. The prefix ends in the middle of
  // the name and keeps out the deploy.md at the top.
  EXPECT_THAT(found_for({.text = "deploy.md", .filter = {.path_prefix = "notes/deploy.m"}}),
              ElementsAre("notes/deploy.md"));
}

TEST_F(PageSearchTest, OtherProjectsDoNotCrowdOutSessions) {
  const Scope other = add_project("default", {.name = "other"});
  const Uuid session_there = add_session(other);
  // 500 short texts with the word twice would fill every place if the best were picked before the
  // project is looked at. The one session of this project has the word once in a longer text.
  for (int i = 0; i < 500; ++i) {
    db.run("UPDATE observations SET body = 'zebra zebra', project_id = ?2 WHERE id = ?1",
           add_observation(session_there), other.project);
  }
  const std::string session = write_session("a long story in which a zebra crosses the road once");
  EXPECT_THAT(found("zebra"), ElementsAre(session));
}

TEST_F(PageSearchTest, ShowsNobodyWhatTheyMayNotSee) {
  write(page("_slots/u-anna/plan.md", "secret plan"));
  const std::string shared = write_session("secret handshake");
  const std::string annas = write_session("secret knock", "user:anna");
  const Scope hidden = add_project("default", {.name = "hidden"}, AccessMode::restricted);
  pages::NewPage other = page("notes/other.md", "secret");
  other.scope = hidden;
  write(other);

  // From here the reader is ben, who owns no session and has no slots, so only the session without
  // an owner is left. The second question asks for words of the session pages themselves: anna's
  // page must be hidden as well as her observation.
  reader = Reader();
  reader.viewer.user = add_user("ben");
  reader.sessions.owner = "user:ben";
  EXPECT_THAT(found("secret"), ElementsAre(shared));
  EXPECT_THAT(found("day at work"), ElementsAre(shared));
  const PageQuery query{.text = "secret"};
  EXPECT_EQ(observation_search::in_project(db, scope, query, reader, config).size(), 1u);
  // in_projects leaves it to its caller to check access to the project; everywhere checks it
  // itself, and ben was let into none.
  EXPECT_THAT(paths(page_search::everywhere(db, query, reader, config)), IsEmpty());

  reader.viewer = {.is_unrestricted = true};
  reader.sessions.owner = "user:anna";
  reader.own_slots = "_slots/u-anna/";
  EXPECT_THAT(found("secret"),
              testing::UnorderedElementsAre("_slots/u-anna/plan.md", shared, annas));
  // The restricted project is open to this reader, but the sessions are missing: their words stand
  // in observations, which this search does not bring up.
  EXPECT_THAT(paths(page_search::everywhere(db, query, reader, config)),
              testing::UnorderedElementsAre("_slots/u-anna/plan.md", "notes/other.md"));
}

// The order of their own pages, or a score, would tell readers which words stand in those of others.
TEST_F(PageSearchTest, WordsAreCountedOnlyAmongWhatIsSearched) {
  write(page("notes/undo.md", "A rollback takes two minutes"));
  for (int i = 0; i < 10; ++i) write(page(fmt::format("notes/{}.md", i), "The release was on a Friday"));
  write(page("notes/fruit.md", "kumquat durian 回滚 部署"));
  write_session("kumquat durian", "user:ben");
  for (int i = 0; i < 5; ++i) write_session("kumquat", "user:anna");
  const Scope closed = add_project("default", {.name = "closed"}, AccessMode::restricted);
  // In the searched project "rollback" is on 1 page and "release" on 10, so the rarer word has to
  // decide. Counting these 20 as well would make "rollback" the commoner one, with 21 to 10.
  for (int i = 0; i < 20; ++i) {
    pages::NewPage other = page(fmt::format("{}.md", i), "rollback kumquat 回滚");
    other.scope = closed;
    write(other);
  }
  write(page("notes/last.md"));
  EXPECT_EQ(found("how does a rollback of the release work").front(), "notes/undo.md");

  give_rest_to(db, "user:root");
  reader = Reader{.viewer = {.user = add_user("ben")}, .sessions = {.owner = "user:ben"}};
  // Among what ben may see, both words of a pair are equally frequent. The first also stands in
  // the closed project, and kumquat in anna's sessions, so any difference in score would come from
  // what is hidden from him.
  const std::pair<const char*, const char*> cases[] = {
      {"kumquat", "durian"}, {"\"kumquat\"", "\"durian\""}, {"回滚", "部署"}};
  for (const auto& [often, rarely] : cases) {
    const auto scores = [&](std::string text) {
      const PageQuery query{.text = std::move(text)};
      std::vector<std::optional<double>> found;
      for (const PageResults& results : {search(query), page_search::everywhere(db, query, reader, config)})
        found.push_back(results.hits.at(0).details.fts_score);
      for (const auto& hit : observation_search::in_project(db, scope, query, reader, config))
        found.push_back(hit.rank);
      return found;
    };
    EXPECT_EQ(scores(often), scores(rarely)) << often;
  }
}

TEST_F(PageSearchTest, PagesThatWentIntoOthersGetOutOfTheWay) {
  const json::Value merged = {{"compacted", true}, {"merged_into", "notes/whole.md"}};
  write(page("notes/whole.md", "the login fails"));
  write(page("notes/part.md", "the login went into another page", merged));
  const std::string session = write_session("a zebra on the road");
  write(page(session, "went into another page", merged));

  EXPECT_THAT(found("login"), ElementsAre("notes/whole.md"));
  EXPECT_THAT(found("zebra"), ElementsAre(session)) << "no other page tells what was said there";
  EXPECT_THAT(found_for({.text = "login", .includes_superseded = true}),
              testing::UnorderedElementsAre("notes/whole.md", "notes/part.md"));
  // Of the three pages only whole.md is listed: here the merged session is left out too, unlike in
  // the search for zebra.
  EXPECT_EQ(pages::recent(db, scope, reader, {}, 10).size(), 1u);
}

TEST_F(PageSearchTest, LooksBackWhenAsked) {
  write(page("notes/a.md", "We use Mongo"));
  const Micros then = now;
  write(page("notes/a.md", "We use Postgres"));
  write(page("notes/old.md", "Mongo was fine", {{"expires_at", "2020-01-01"}}));

  EXPECT_THAT(found("mongo"), IsEmpty());
  EXPECT_THAT(found_for({.text = "mongo", .includes_expired = true}), ElementsAre("notes/old.md"));
  EXPECT_THAT(found_for({.text = "mongo", .as_of = then}), ElementsAre("notes/a.md"));
  EXPECT_THAT(found_for({.text = "postgres", .as_of = then}), IsEmpty());
  // The old version of a.md comes back, while the expired page stays out, as that has its own
  // switch.
  const PageResults all = search({.text = "mongo", .includes_superseded = true});
  EXPECT_THAT(paths(all), ElementsAre("notes/a.md"));
  EXPECT_FALSE(all.hits[0].is_latest);
}

TEST_F(PageSearchTest, FiltersBeforeItCounts) {
  // These hold the word twice and nothing else, and the limit below is 1, so a filter applied
  // after the cut would find nothing.
  for (int i = 0; i < 50; ++i) write(page(fmt::format("notes/{}.md", i), "cache cache"));
  write(page("decisions/cache.md", "A long text that names the cache once",
             {{"tags", {"db", "++"}}}));
  // Kind and tag match whatever their case, a prefix may end within a name, and a tag may consist
  // of signs only.
  const std::vector<pages::Filter> filters = {{.kind = "Decision"},
                                              {.path_prefix = "decisions/"},
                                              {.path_prefix = "decisions/ca"},
                                              {.tag = "DB"},
                                              {.tag = "++"}};
  for (const pages::Filter& filter : filters)
    EXPECT_THAT(found_for({.text = "cache", .limit = 1, .filter = filter}),
                ElementsAre("decisions/cache.md"));
  EXPECT_EQ(found_for({.text = "cache", .limit = 20}).size(), 20u);
  // The quotes belong to the tag and are not part of a query, so this is simply a tag that no page
  // has.
  EXPECT_THAT(found_for({.text = "cache", .filter = {.tag = "say \"db\""}}), IsEmpty());
}

// Off unless configured.
TEST_F(PageSearchTest, LearnsFromWhatBecameOfPages) {
  const auto expect_first = [&](const char* path) {
    EXPECT_EQ(found("token cache").front(), path);
  };
  // Both texts are the same, so the scores tie and the path decides: a comes first unless
  // something else speaks for b.
  const Uuid a = write(page("notes/a.md", "token cache"));
  const Uuid b = write(page("notes/b.md", "token cache"));
  expect_first("notes/a.md");

  page_feedback::record(db, scope, "notes/a.md", FeedbackKind::stale, {}, {}, 1);
  expect_first("notes/a.md");
  config.retrieval.feedback_demotion = 0.3;
  expect_first("notes/b.md");

  // Assigning a new value sets the other settings back to their defaults, so the demotion is off
  // again and each signal is tested by itself.
  config.retrieval = {.query_signal_weight = 0.3};
  const Uuid session = Uuid::generate();
  // Recorded with other case and spacing than it is asked and forgotten by: all three must count
  // as the same question.
  query_signals::record(db, scope, b, "Token  cache", session);
  expect_first("notes/b.md");
  query_signals::forget(db, scope, b, "token cache");
  expect_first("notes/a.md");

  config.retrieval = {.belief_authority_weight = 0.3};
  // Counted as one fresh session, this gives a strength of 1 and a confidence of 1 - exp(-1 / 3),
  // about 0.28, so b gains about 0.3 * 0.28 = 0.085.
  page_evidence::add(db, scope, b, {{PageEvidenceKind::session, session.text()}}, now_micros());
  expect_first("notes/b.md");
  db.run("UPDATE pages SET trust_class = 'tool_result' WHERE id = ?1", b);
  config.retrieval = {.tool_result_weight = 0.5};
  expect_first("notes/a.md");
  EXPECT_EQ(a, search({.text = "token"}).hits.front().id);
}

TEST_F(PageSearchTest, SessionsComeFirstWhenTheyAreAskedFor) {
  write(page("notes/a.md", "the cache"));
  const std::string session = write_session("nothing");
  // Written again so that both pages have the same text, which leaves it to the kind of page to
  // decide.
  write(page(session, "the cache"));
  EXPECT_THAT(found("what did we do about the cache"), ElementsAre("notes/a.md", session));
  config.retrieval.query_intent = true;
  EXPECT_THAT(found("what did we do about the cache"), ElementsAre(session, "notes/a.md"));
}

}  // namespace
}  // namespace orvane
