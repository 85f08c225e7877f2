// The links that page versions hold, and the versions to which they lead.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <unordered_set>
#include <utility>
#include <vector>

#include "base/sqlite.h"
#include "base/time.h"
#include "core/page.h"
#include "core/scope.h"
#include "store/people/reader.h"

namespace orvane::links {

// Stores the links of a new page version.
void store(db::Connection& db, const Scope& scope, const Uuid& page,
           const std::vector<PageLink>& links);

// Leads the links of other pages that name this path to its new version.
void repoint_incoming(db::Connection& db, const Scope& scope, std::string_view path,
                      const Uuid& page);

// After one page moved from the one project to the other, or to another path: leads its links, and those to it, to
// where they mean now.
void follow_page(db::Connection& db, const Scope& from, const Scope& to, const Uuid& page);

// After a project moved to another workspace, with all its pages.
void reresolve(db::Connection& db, const Uuid& project);

// --- Reading -------------------------------------------------------------------------------------

struct LinkedPage {
  std::string path;
  std::string title;
  std::string kind;
  std::string workspace;
  std::string project;
};
struct LinkedPages {
  std::vector<LinkedPage> pages;
  std::int64_t total = 0;
};
struct Neighbours {
  LinkedPages links;
  LinkedPages backlinks;
};

// What the page links to and what links to it, as far as the reader may see it. `limit` holds for
// each; `relation` leaves only the links that say so.
Neighbours neighbours(db::Connection& db, const Scope& scope, std::string_view path,
                      const Reader& reader, std::optional<std::int64_t> limit = {},
                      std::optional<Relation> relation = {});

// Which pages are linked with which, for a picture of them.
struct Graph {
  struct Node {
    std::string path;
    std::string title;
    std::uint64_t degree = 0;  // links that touch the page, to pages that are left out, too
  };
  std::vector<Node> nodes;  // those with most links first
  std::vector<std::pair<std::string, std::string>> edges;  // paths, in their order
  std::int64_t total = 0;                                  // pages, also those that were left out
};
Graph graph(db::Connection& db, const Scope& scope, const Reader& reader, std::int64_t most_nodes);

// The pages of a project that a link leads to, or that lead somewhere.
std::unordered_set<Uuid> linked(db::Connection& db, const Scope& scope);

struct CrossLink {
  LinkedPage from, to;
};
// Between projects that the reader may see, by the source's place; with a project, those that touch it.
std::vector<CrossLink> across_projects(db::Connection& db, const Reader& reader, std::optional<Uuid> project = {});

// A link to another project that leads to no page. Nothing is told of closed projects.
struct DanglingLink {
  std::string from_path;
  std::optional<std::string> to_workspace;
  std::string to_project;
  std::string to_path;
  bool project_exists;
};
std::vector<DanglingLink> dangling_across_projects(db::Connection& db, const Scope& scope);

// A page says that another one is wrong.
struct Contradiction {
  std::string from_path;
  std::string to_path;
  bool has_target;  // which may be gone
};
std::vector<Contradiction> contradictions(db::Connection& db, const Scope& scope);

}  // namespace orvane::links
