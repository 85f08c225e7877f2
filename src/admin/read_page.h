// GET /admin/read-page
#pragma once

#include "admin/operation.h"

namespace orvane::admin {

struct PageRequest {
  std::string workspace;
  std::string project;
  std::optional<std::string> path;
  std::optional<std::string> q;  // without a path: the page that a search finds first

  static const record::Table& table();
};

struct PageAnswer {
  std::string path;
  std::string workspace;
  std::string project;
  std::optional<std::string> title;  // as its frontmatter says
  std::string body;
  json::Value frontmatter;
  std::optional<std::string> served_from;  // "db-fallback" when its file is missing
  bool expired = false;
  std::optional<std::string> file;  // on the server's machine: people may write there, too

  static const record::Table& table();
};

PageAnswer read_page(const PageRequest& query, const Context& context);

}  // namespace orvane::admin
