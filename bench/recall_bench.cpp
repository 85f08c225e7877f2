// The whole of memory_query, from the message to the answer, over wikis of several sizes: alone,
// and while other agents write.
#include <algorithm>
#include <benchmark/benchmark.h>
#include <chrono>
#include <limits>
#include <map>
#include <random>
#include <thread>

#include "generated_wiki.h"
#include "knowledge/meaning.h"
#include "mcp/test_server.h"
#include "store/words/fts_query.h"

namespace orvane::mcp {
namespace {

// Any vector will do: finding the nearest takes as long. What a model takes is measured by itself.
struct MadeUpEmbedder : llm::Embedder {
  // 384 is the number of dimensions, and embed takes its length from there.
  MadeUpEmbedder() : Embedder({"bench", "made-up", 384}) {}
  std::vector<float> embed(std::string_view text, Side, const llm::EmbeddingCall&) override {
    // The text is the seed, so equal texts get equal vectors within a run and a question can be
    // asked again with the same result.
    std::minstd_rand random(std::hash<std::string_view>{}(text));
    std::vector<float> vector(space().dimension);
    // With a deviation of 0.05 in 384 dimensions, the length of a vector is about 0.05 * 19.6 =
    // 0.98, close to the unit length that embeddings often have.
    std::normal_distribution<float> number(0, 0.05f);
    for (float& value : vector) value = number(random);
    return vector;
  }
};

// A test server with a generated wiki in its project and two servers over one store: the inherited
// one, and one that can also search by meaning. A run can thus compare both on the same pages.
struct Recall : TestServer {
  GeneratedWiki wiki{project};
  Meaning meaning{store, std::make_shared<MadeUpEmbedder>()};
  // Changes a copy of the services, so the inherited server stays without meaning. The copy points
  // to the member above, which has to live as long as this server.
  Server server_with_meaning{[this] {
                               Services all = services;
                               all.meaning = &meaning;
                               return all;
                             }(),
                             ToolProfile::full};

  // All pages have vectors then.
  Server& by_meaning() {
    // Done at each request for the server, since pages may have been written after the last time.
    meaning.work({});
    return server_with_meaning;
  }

  explicit Recall(int size) {
    // For 1,200 pages this writes 500, 500 and 200.
    for (int written = 0; written < size; written += 500) write(std::min(500, size - written));
  }
  // query and narrowed_query share these, so what a run with a writer adds stays for the runs
  // after it.
  static Recall& of_size(int size) {
    static std::map<int, Recall> recalls;
    return recalls.try_emplace(size, size).first->second;
  }

  void write(int count) {
    std::vector<pages::GuardedPage> batch;
    while (count-- > 0) batch.push_back({wiki.next_page()});
    store.write("bench", [&](db::Connection& db) {
      // The sessions go in before the pages that are named after them, within the same write.
      for (const pages::GuardedPage& page : batch) add_session(db, page.page.path);
      pages::write_all(db, batch);
    });
  }
  // What was reported in a session is many times as much as its page.
  void add_session(db::Connection& db, std::string_view path) {
    if (!path.starts_with("sessions/")) return;
    // The prefix sessions/ has 9 characters and the id in its text form 36, which is how
    // GeneratedWiki builds these paths.
    const auto session = Uuid::parse(path.substr(9, 36));
    db.run(
        "INSERT INTO sessions (id, workspace_id, project_id, agent_kind, started_at)"
        " VALUES (?1, ?2, ?3, 'other', 0)",
        session, project.workspace, project.project);
    // Each observation has the body of a whole generated page. Those calls of next_page also add
    // to what the wiki remembers, so a later question may come from text that is in an observation
    // and in no page.
    for (int i = 0; i < 5; ++i) {
      db.run(
          "INSERT INTO observations (id, session_id, workspace_id, project_id, kind, title, body,"
          " created_at) VALUES (?1, ?2, ?3, ?4, 'user-prompt', 'Prompt', ?5, 0)",
          Uuid::generate(), session, project.workspace, project.project, wiki.next_page().body);
    }
  }
};

// Where the time goes.
void show_sources(benchmark::State& state, Recall& recall, Server& server) {
  constexpr int questions = 200;
  for (int i = 0; i < questions; ++i) {
    const json::Value answer =
        recall.call(server, "memory_query", {{"query", recall.wiki.question()}, {"explain", true}});
    for (const auto& [source, time] : answer.at("timings").as_object())
      state.counters[source] += time.to_number<double>() / questions;
  }
}

// What SQLite itself takes to find the ten best pages for the words of a question.
double bare_query_ms(Recall& recall, const std::string& question) {
  std::string words;
  // Gives "token" OR "cache" for two words. The quotes make FTS5 read each as plain text, so that
  // a word such as NOT is no operator.
  for (const std::string& word : fts::words(question, stopwords({})))
    words += fmt::format("{}\"{}\"", words.empty() ? "" : " OR ", word);
  return recall.store.read([&](db::Connection& db) {
    // Read inside the callback, so that waiting for a connection does not count.
    const auto begin = std::chrono::steady_clock::now();
    db.all<std::int64_t>("SELECT rowid FROM pages_fts WHERE pages_fts MATCH ?1 ORDER BY rank LIMIT 10", words);
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - begin).count();
  });
}

void query(benchmark::State& state) {
  Recall& recall = Recall::of_size(static_cast<int>(state.range(0)));
  Server& server = state.range(2) != 0 ? recall.by_meaning() : recall.server;
  std::vector<std::string> questions;
  // Drawn ahead, so that making a question is not part of the time of its answer.
  for (int i = 0; i < 200; ++i) questions.push_back(recall.wiki.question());

  // Without writes the loop ends at once. Otherwise it adds a page, then rests for 10 ms, until
  // the destructor of the jthread asks it to stop and waits for it.
  const std::jthread writer([&](const std::stop_token& stop) {
    while (state.range(1) != 0 && !stop.stop_requested()) {
      recall.write(1);
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
  });
  std::vector<double> millis;
  // Of each question the fastest answer: how long it takes when no other program wants the machine.
  std::vector<double> fastest(questions.size(), std::numeric_limits<double>::max());
  for (auto _ : state) {
    // The number of times so far is the number of the iteration. With 2,000 iterations each of the
    // 200 questions comes ten times. At least 200 are needed, or some entries of fastest would
    // keep their starting value.
    const std::size_t question = millis.size() % questions.size();
    const auto begin = std::chrono::steady_clock::now();
    const json::Value answer = recall.call(server, "memory_query", {{"query", questions[question]}});
    const std::chrono::duration<double, std::milli> taken =
        std::chrono::steady_clock::now() - begin;
    millis.push_back(taken.count());
    fastest[question] = std::min(fastest[question], taken.count());
    if (!answer.is_object()) state.SkipWithError("the call failed");
  }
  std::vector<double> bare;
  for (const std::string& question : questions) {
    // The first result is thrown away: it lets SQLite read what it needs, and the second run is
    // measured with that in memory.
    bare_query_ms(recall, question);
    bare.push_back(bare_query_ms(recall, question));
  }
  // Sorting in place breaks the link between a time and its question, so this has to come after
  // the loop that fills fastest by index. The 2,000 times are read at 1,000 and 1,980, the two
  // sets of 200 at 100 and 198.
  for (const auto& [name, times] : {std::pair("", &millis), std::pair("quiet_", &fastest), std::pair("bare_", &bare)}) {
    std::ranges::sort(*times);
    state.counters[std::string(name) + "median_ms"] = (*times)[times->size() / 2];
    state.counters[std::string(name) + "p99_ms"] = (*times)[times->size() * 99 / 100];
  }
  show_sources(state, recall, server);
}
// Twelve combinations of size, writer and meaning; the function reads them by position as
// range(0), range(1) and range(2).
BENCHMARK(query)
    ->Name("memory_query")
    ->ArgNames({"pages", "writes", "meaning"})
    ->ArgsProduct({{100, 10'000, 100'000}, {0, 1}, {0, 1}})
    ->Iterations(2000)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

// A hundred pages that agents keep up to date.
void query_among_versions(benchmark::State& state) {
  // A store of its own and not one from of_size, as the many versions would change what the other
  // benchmarks measure.
  Recall recall(100);
  const auto pages = recall.store.read([&](db::Connection& db) {
    return db.all<std::string>("SELECT path FROM pages");
  });
  // Counts from 1 because the pages that exist are the first version: 1 adds nothing, 150 adds 149
  // rounds of 100 writes.
  for (int version = 1; version < state.range(0); ++version) {
    recall.store.write("bench", [&](db::Connection& db) {
      for (const std::string& path : pages) {
        pages::NewPage page = recall.wiki.next_page();
        // The new text takes the path of an existing page, which makes it another version and not
        // another page.
        page.path = path;
        pages::write(db, std::move(page));
      }
    });
  }
  for (auto _ : state) recall.call("memory_query", {{"query", recall.wiki.question()}});
  show_sources(state, recall, recall.server);
}
BENCHMARK(query_among_versions)
    ->Name("memory_query_among_versions")
    ->ArgName("versions")
    ->Arg(1)
    ->Arg(150)
    ->Iterations(1000)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

// Most pages have the words, and hardly any the tag.
void narrowed_query(benchmark::State& state) {
  // The tags of generated pages are rare words made of letters alone, so none of them equals the
  // one asked for here.
  Recall& recall = Recall::of_size(static_cast<int>(state.range(0)));
  for (auto _ : state)
    recall.call("memory_query", {{"query", recall.wiki.question()}, {"tag", "nobody-has-it"}});
}
BENCHMARK(narrowed_query)
    ->Name("memory_query_by_tag")
    ->ArgName("pages")
    ->Arg(100'000)
    ->Iterations(500)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

}  // namespace
}  // namespace orvane::mcp
