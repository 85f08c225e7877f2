// The search over pages: every source (search_sources.h) names the pages that it finds and how well
// they fit, and what adds up to most comes first. What speaks for a page in any case (its kind, its
// tags, what people said of it) is weighed in at the end.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/sqlite.h"
#include "base/time.h"
#include "core/page.h"
#include "core/scope.h"
#include "core/settings.h"
#include "store/pages/conditions.h"
#include "store/people/reader.h"
#include "store/search/page_vectors.h"
#include "store/search/score_details.h"

namespace orvane {

struct PageQuery {
  std::string text;
  std::int64_t limit = 10;
  pages::Filter filter{};
  bool includes_expired = false;
  bool includes_superseded = false;
  std::optional<Micros> as_of{};  // among the pages as they were then
  bool explains = false;          // tells also what did not count
  // What the text means, and what the pages do. Without them words alone decide.
  std::vector<float> meaning{};
  std::shared_ptr<const PageVectors> vectors{};
  // To a model that has hardly learned the language all pages lie about equally far: it is asked only where the words find
  // nothing.
  bool is_foreign = false;
};

struct PageHit {
  Uuid id;
  Scope scope;
  std::string path;
  std::string title;
  std::string snippet;  // with the words marked, see core/match_snippet.h
  double rank;          // lower is better
  TrustClass trust;
  bool is_latest;
  bool is_replaced;  // a decision that says so, see pages::replaced
  ScoreDetails details;
};

// How long each source took.
struct SearchTimes {
  std::optional<double> fts_ms;
  std::optional<double> entity_ms;
  std::optional<double> vector_ms;
  std::optional<double> graph_ms;
  std::optional<double> observation_ms;
  std::optional<double> rerank_ms;  // by whoever asks a model for a better order

  static const record::Table& table();
};

struct PageResults {
  std::vector<PageHit> hits;
  bool has_match = false;                 // a page that has much of what was asked, not one word by accident
  std::vector<std::string_view> sources;  // that were asked
  SearchTimes times;
};

namespace page_search {

// The caller has checked that the reader may see these projects.
PageResults in_projects(db::Connection& db, const std::vector<Scope>& projects,
                        const PageQuery& query, const Reader& reader, const Config& config);

// In all projects that the reader may see, by words alone.
PageResults everywhere(db::Connection& db, const PageQuery& query, const Reader& reader,
                       const Config& config);

}  // namespace page_search
}  // namespace orvane
