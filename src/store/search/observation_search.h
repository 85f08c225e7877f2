// Searches what agents reported, word by word.
#pragma once

#include <string>
#include <vector>

#include "store/search/page_search.h"
#include "store/search/text_search.h"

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

// The same as rows of the table.
std::vector<TextMatch> find_rows(db::Connection& db, const Scope& project, std::string_view text,
                                 const Stopwords& stopwords, const Reader& reader,
                                 std::int64_t wanted, std::int64_t enough);

}  // namespace orvane::observation_search
