// GET /admin/search and GET /admin/recent: in one project, or in all when none is named.
#pragma once

#include <vector>

#include "admin/operation.h"
#include "store/search/hit.h"

namespace orvane::admin {

struct SearchRequest {
  std::string q;
  std::optional<std::string> workspace;
  std::optional<std::string> project;
  std::uint64_t limit = 10;

  static const record::Table& table();
};

// The best first.
std::vector<SearchHit> search(const SearchRequest& request, const Context& context);

struct RecentRequest {
  std::optional<std::string> workspace;
  std::optional<std::string> project;
  std::uint64_t limit = 10;

  static const record::Table& table();
};

struct RecentPage {
  std::optional<std::string> workspace;  // of a list of all projects
  std::optional<std::string> project;
  std::string path;
  std::string title;
  std::string snippet;
  std::string updated_at;

  static const record::Table& table();
};

// The page that changed last comes first.
std::vector<RecentPage> recent(const RecentRequest& request, const Context& context);

}  // namespace orvane::admin
