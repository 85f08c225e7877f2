// What agents searched for and what they got, for people who judge the search by it. Kept only
// where the configuration says so.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/sqlite.h"
#include "base/time.h"
#include "core/scope.h"

namespace orvane::retrieval_history {

struct Hit {
  std::string page_path;
  std::optional<std::string> page_version{};
  std::optional<float> relevance{};          // as a reranker judged it, from 0 to 1
  std::optional<std::string> explanation{};  // ScoreDetails as JSON
};

struct Entry {
  std::string query;
  std::string scope_kind = "project";
  std::string source;  // what took part: "entity,fts,graph"
  std::optional<std::uint32_t> result_limit{};
  std::optional<float> min_relevance{};
  std::optional<std::string> filters{};  // JSON
  std::int64_t duration_us = 0;
  std::optional<std::string> notice{};
  std::vector<Hit> hits{};  // the best first
  Micros created_at = now_micros();
};

// Of each session the latest entries are kept, `most` of them, but at least this one.
void record(db::Connection& db, const Scope& scope, const Uuid& session, const Entry& entry,
            std::int64_t most);

struct History {
  std::vector<Entry> entries;  // newest first
  std::int64_t total = 0;
};
History of_session(db::Connection& db, const Scope& scope, const Uuid& session, std::int64_t limit,
                   std::int64_t offset = 0);

}  // namespace orvane::retrieval_history
