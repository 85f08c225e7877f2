// Searches what agents reported, word by word.
#pragma once

#include <string>
#include <vector>

#include "store/page_search.h"
#include "store/stopwords.h"

namespace orvane::observation_search {

struct Hit {
  Uuid id;
  std::string kind;
  std::string title;
  std::string snippet;  // with the words marked
  double rank;          // lower is better
  Micros created_at;
};

// Of sessions that the reader may see.
std::vector<Hit> in_project(db::Connection& db, const Scope& project, const PageQuery& query,
                            const Reader& reader, const Config& config);

// For statements that look for observations themselves: the rows among which those of the project
// are, and the tables of their words with what to look for in each.
struct Index {
  std::string_view table;
  std::string expression;
};
struct Plan {
  std::int64_t first_row = 0;
  std::int64_t last_row = 0;
  std::vector<Index> indexes{};  // none when there is nothing to find
};
Plan plan(db::Connection& db, const Scope& project, std::string_view text,
          const Stopwords& stopwords);

}  // namespace orvane::observation_search
