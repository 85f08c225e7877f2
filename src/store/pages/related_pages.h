// The pages around a page: those that it links to or that link to it, and what lies behind them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/sqlite.h"
#include "core/scope.h"
#include "store/people/reader.h"

namespace orvane {

struct RelatedPage {
  Uuid id;
  std::string path;
  std::string title;
  std::string kind;
  std::string workspace;
  std::string project;
  int depth;                   // how many links away
  std::string_view direction;  // "link" or "backlink", of the last of them
};

// The nearest first, at most 50. Goes on through other projects, but not through pages that the
// reader may not see or that have expired.
std::vector<RelatedPage> related_pages(db::Connection& db, const Scope& scope,
                                       std::string_view path, const Reader& reader, int depth);

}  // namespace orvane
