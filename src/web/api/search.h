// The search for programs, asked with a query string or with JSON.
#pragma once

#include "web/api/api.h"

namespace orvane::web::api {

struct SearchPlace {
  std::string workspace;
  std::string project;
  static const record::Table& table();
};

struct SearchRequest {
  std::string q;
  std::optional<std::string> workspace;
  std::optional<std::string> project;
  std::vector<SearchPlace> scopes;  // in place of the two
  std::optional<std::uint64_t> limit;
  std::optional<std::string> kind;
  std::optional<std::string> tier;
  std::optional<std::string> tag;
  std::optional<std::string> path_prefix;
  static const record::Table& table();
};

json::Value search_with(const Visit& visit, const SearchRequest& request);

}  // namespace orvane::web::api
