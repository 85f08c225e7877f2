/*
 * Adds members to the smallest report that can be read, and checks whether reading still works or
 * how the error begins.
 */
#include "llm/provider_health.h"

#include <gtest/gtest.h>

namespace orvane::llm {
namespace {

// The command line reads reports of servers that are older or newer than itself.
TEST(HealthReportTest, ReadsWhatOtherVersionsWrite) {
  const std::string least = R"("llm":{"status":"ok"},"embedding":{"status":"disabled"})";
  // An empty reason means that reading must succeed. Unknown members and a null scheduler pass; a
  // wrong type or a gap in a nested record doesn't.
  const std::pair<std::string, const char*> cases[] = {
      {R"("llm_scheduler":null,"new":1)", ""},
      {R"("llm_scheduler":{})", "missing field `max_concurrent`"},
      {R"("llm_candidates":[{"provider":"a","model":"b"}])", "missing field `last_selected`"},
      {R"("recent_runs":[{"workload":"x","priority":"y","started_at_ms":-1,"duration_ms":2,"outcome":"failed"}])",
       ""},
      {R"("llm_workloads":{})", "invalid type: map"},
      {R"("llm_task_chains":[{"task":"lint","provider":"a","model":"b","status":"OK","candidates":[]}])",
       "unknown variant `OK`, expected one of `disabled`, `unknown`, `ok`, `error`"},
  };
  for (const auto& [members, reason] : cases) {
    std::string found;
    try {
      record::from_json<HealthReport>(json::parse("{" + least + "," + members + "}"));
    } catch (const record::Error& error) {
      found = error.what();
    }
    // Any text starts with an empty one, so the second condition is needed to catch an error where
    // none is expected.
    EXPECT_TRUE(found.starts_with(reason) && found.empty() == (*reason == '\0')) << found;
  }
}

}  // namespace
}  // namespace orvane::llm
