// What agents reported in one session, page by page.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/record.h"
#include "store/sessions/observations.h"
#include "store/words/stopwords.h"

namespace orvane::observations {

// As agents and people get it, in JSON.
struct Entry {
  std::string id;
  std::string session_id;
  std::string kind;
  std::string title;
  std::string body;
  std::uint8_t importance;
  std::string created_at;
  std::optional<std::string> extension;
  std::optional<std::string> source_event;

  static const record::Table& table();
};

enum class Order { oldest_first, newest_first };

struct Query {
  std::vector<HookEvent> kinds{};     // none means all
  std::optional<std::string> text{};  // see fts::expression; without a word in it, it finds all
  Order order = Order::oldest_first;
  std::int64_t limit = 20;
  std::int64_t offset = 0;
};

struct Page {
  std::vector<Entry> entries;
  std::uint64_t total;      // that the query finds
  std::uint64_t elsewhere;  // of the same session in other projects
};
Page list(db::Connection& db, const Part& part, const Query& query, const Stopwords& stopwords);
// In which one it was observed: searches give observations.
std::optional<Uuid> session_of(db::Connection& db, const Uuid& observation);

}  // namespace orvane::observations
