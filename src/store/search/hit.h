// Found and listed pages as agents and people get them, in JSON.
#pragma once

#include <optional>
#include <string>

#include "store/pages/listing.h"
#include "store/search/page_search.h"

namespace orvane {

struct SearchHit {
  std::string id;
  std::string path;
  std::string title;
  std::string snippet;  // HTML
  double rank;
  bool superseded = false;
  bool pinned = false;
  TrustClass trust_class;
  std::optional<ScoreDetails> score_details{};
  // Where it lies, if that is not the project that was asked for.
  std::optional<std::string> workspace{};
  std::optional<std::string> project{};
  std::optional<std::string> scope{};

  static SearchHit of(const PageHit& hit);
  static SearchHit of(const pages::Preview& page);
  static const record::Table& table();
};

// One of a search through all projects.
struct GlobalHit {
  std::string workspace_name;
  std::string project_name;
  std::string path;
  std::string title;
  std::string snippet;  // HTML
  double rank;
  TrustClass trust_class;

  static GlobalHit of(const pages::Preview& page);
  static const record::Table& table();
};

}  // namespace orvane
