/*
 * Runs `repair` on sessions with known stored times and compares either the name of the reason to
 * skip or the times then found in the database.
 */
#include "store/sessions/times.h"

#include "store/test_database.h"

namespace orvane::session_times {
namespace {

using SessionTimesTest = DatabaseTest;

TEST_F(SessionTimesTest, OnlyTimesOfTheImportAreCorrected) {
  const Scope project = add_project("default", {.name = "api"});
  // 1000 seconds, so the case "to come" ends at 1301, one second past the 300 that are allowed for
  // differing clocks.
  constexpr Micros now = 1'000 * micros_per_second;
  const struct {
    std::string_view what;
    Times times;
    std::optional<Micros> stored_end = 900;
    std::string outcome;
  } cases[] = {
      {"imported", {{}, 100, 200}, 900, "100-200"},
      {"still open", {{}, 100, 200}, {}, "100-"},
      {"known already", {{}, 800, 900}, 900, "unchanged"},
      {"seen by hooks", {{}, 700, 850}, 900, "not_flattened"},
      {"no time", {{}, 0, 200}, 900, "invalid_time"},
      {"ends first", {{}, 200, 100}, 900, "inverted_times"},
      {"to come", {{}, 100, now + 301 * micros_per_second}, 900, "future_time"},
  };
  // Each case is copied, so its session can be filled in although the table is const.
  for (auto [what, times, stored_end, outcome] : cases) {
    times.session = add_session(project);
    // Every case starts from a stored start of 800, and most from an end of 900.
    db.run("UPDATE sessions SET started_at = 800, ended_at = ?2 WHERE id = ?1", times.session,
           stored_end);
    const Report report = repair(db, project, {times}, {}, now);
    // Reads the row back instead of trusting the report; an open session gives "100-".
    const std::string found =
        report.repaired.empty()
            ? std::string(record::name(report.skipped.at(0).second))
            : db.value<std::string>(
                  "SELECT started_at || '-' || COALESCE(ended_at, '') FROM sessions WHERE id = ?1",
                  times.session);
    EXPECT_EQ(found, outcome) << what;
  }
  const Scope other = add_project("default", {.name = "web"});
  // The times 1 to 2 would pass, so only the wrong project can be the reason.
  EXPECT_EQ(repair(db, other, {{add_session(project), 1, 2}}, {}, now).skipped.at(0).second,
            Skipped::not_found);
}

}  // namespace
}  // namespace orvane::session_times
