// How long a session that starts waits for its text: a handoff that it takes, the brief, and whatever
// else there is to tell, in projects of several sizes.
#include <algorithm>
#include <benchmark/benchmark.h>
#include <map>

#include "generated_wiki.h"
#include "hooks/context.h"
#include "mcp/test_server.h"
#include "store/sessions/observations.h"
#include "store/sessions/sessions.h"

namespace orvane::hooks {
namespace {

struct Busy : mcp::TestServer {
  Deliveries deliveries;
  // Built from the members above it and from those of TestServer, so deliveries has to stay
  // declared before it.
  Context context{{store, config, auth, active_projects, admission, deliveries}};
  GeneratedWiki wiki{project};

  explicit Busy(int size) {
    store.write("fill", [&](db::Connection& db) {
      const Micros day = 24 * 3600 * micros_per_second;
      for (int i = 0; i < size; ++i) {
        pages::NewPage page = wiki.next_page();
        // One page in 500 becomes a rule: a single one among 10 pages, twenty among 10,000.
        if (i % 500 == 0) page.path = fmt::format("_rules/{}.md", i);
        pages::write(db, page);
        // Sessions begin a hundredth of a day, 14.4 minutes, apart and go back in time, so 10,000
        // of them cover 100 days. One in twenty is left open, the newest among them, since i is 0
        // there.
        add_session(db, now_micros() - i * day / 100, i % 20 != 0);
      }
    });
  }
  // Filling a project is slow, so it happens once for a size and later runs get the same one. A
  // std::map does not move its elements, which keeps the references valid as other sizes are
  // added.
  static Busy& of_size(int size) {
    static std::map<int, Busy> projects;
    return projects.try_emplace(size, size).first->second;
  }

  // One prompt and nine tool results, a second apart; the end, if there is one, comes a second
  // after the last.
  void add_session(db::Connection& db, Micros began, bool has_ended) {
    const Uuid id = Uuid::generate();
    sessions::begin(db, {.id = id, .scope = project, .agent = AgentKind::codex, .started_at = began});
    for (int i = 0; i < 10; ++i)
      observations::insert(db,
                           {.session = id,
                            .scope = project,
                            .kind = i == 0 ? HookEvent::user_prompt : HookEvent::post_tool_use,
                            .title = "tool file: Read",
                            .body = "tool_family: file\n---\n" + std::string(500, 'x')},
                           began + i * micros_per_second);
    if (has_ended) sessions::end(db, id, {}, began + 10 * micros_per_second);
  }
  void hand_off() {
    store.write("hand_off", [&](db::Connection& db) {
      handoffs::begin(db, {.scope = project, .from_agent = AgentKind::codex, .summary = "Go on."},
                      now_micros());
    });
  }
};

void session_start(benchmark::State& state) {
  Busy& busy = Busy::of_size(static_cast<int>(state.range(0)));
  std::vector<double> millis;
  for (auto _ : state) {
    // A request takes the handoff, so a new one has to be there before the next. It is written
    // before the clock is read and does not count in the two percentiles.
    busy.hand_off();
    http::Request request{.query = "agent=claude-code&project=scratch&briefing=1&session_id=" +
                                   Uuid::generate().text()};
    request.attach(Caller());
    const auto begin = std::chrono::steady_clock::now();
    const http::Response response = busy.context.handoff(request);
    const std::chrono::duration<double, std::milli> taken =
        std::chrono::steady_clock::now() - begin;
    // Without this check a response that lacks the handoff would pass as a fast one.
    if (response.body.find("Go on.") == std::string::npos) state.SkipWithError("no handoff came");
    millis.push_back(taken.count());
  }
  std::ranges::sort(millis);
  // With 300 iterations these are the elements 150 and 297 of the sorted times.
  state.counters["median_ms"] = millis[millis.size() / 2];
  state.counters["p99_ms"] = millis[millis.size() * 99 / 100];
}
BENCHMARK(session_start)->ArgName("pages")->Arg(10)->Arg(10'000)->Iterations(300);

}  // namespace
}  // namespace orvane::hooks
