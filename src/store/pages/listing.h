// Pages without their text. Lists leave out what has expired, except where they say otherwise.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "base/sqlite.h"
#include "base/time.h"
#include "core/page.h"
#include "core/scope.h"
#include "store/access.h"
#include "store/pages/conditions.h"
#include "store/people/reader.h"

namespace orvane::pages {

struct Heading {
  Uuid id;
  std::string path;
  std::string title;
  std::string kind;
  Tier tier;
  Micros updated_at;
};

struct Author {
  std::string username;
  std::optional<std::string> name;
  std::optional<std::string> email;
};
// For statements that join users `u`: their columns, and what these give from `first` on.
constexpr std::string_view author_columns = "u.username, u.name, u.email";
std::optional<Author> author_from(const db::Row& row, int first);

// All that is known of a page, also of an expired one.
struct Detail : Heading {
  Scope scope;
  std::string workspace;
  std::string project;
  bool pinned;
  Micros created_at;  // of the first version
  std::optional<std::string> supersedes_path;
  std::optional<Author> author;
  std::optional<Micros> expires_at;
};
std::optional<Detail> detail(db::Connection& db, const Scope& scope, std::string_view path);
std::optional<Detail> detail(db::Connection& db, const Uuid& page, const Viewer& viewer);
// Nothing where the reader may not see it.
std::optional<Detail> detail(db::Connection& db, const Scope& scope, std::string_view path, const Reader& reader);

// --- Lists ---------------------------------------------------------------------------------------

enum class Expired { shown, hidden };

// Every page of a project, by path.
std::vector<Heading> headings(db::Connection& db, const Scope& scope,
                              Expired expired = Expired::hidden);
// Those that the reader may see, with this beginning of their path.
std::vector<Heading> headings(db::Connection& db, const Scope& scope, const Reader& reader,
                              std::string_view path_prefix = {});

// The same where only their paths count, the last changed first: an index holds all of it, and a project may have very
// many pages.
std::vector<std::string> paths(db::Connection& db, const Scope& scope, const Reader& reader);
// Of these, in their order.
std::vector<Heading> headings(db::Connection& db, const Scope& scope, std::span<const std::string> paths);

// Pages that changed after `since`, in the order of their changes. To go on, give the time and path
// of the last one.
std::vector<Heading> changed_since(db::Connection& db, const Scope& scope, const Reader& reader, Micros since,
                                   std::optional<std::string_view> after_path, std::int64_t limit);

struct Preview : Heading {
  std::string snippet;
  TrustClass trust;
  std::string workspace;
  std::string project;
};

// The pages that changed last come first, and after them those that were only shortened. Those that
// went into others are left out.
std::vector<Preview> recent(db::Connection& db, const Scope& scope, const Reader& reader,
                            const Filter& filter, std::int64_t limit);
std::vector<Preview> recent_pinned(db::Connection& db, const Scope& scope, const Reader& reader,
                                   const Filter& filter, std::int64_t limit);
// In all projects that the reader may see.
std::vector<Preview> recent_anywhere(db::Connection& db, const Reader& reader, const Filter& filter,
                                     std::int64_t limit);

// What to call the page that sums up a session. Where another page that changed lately has the
// title, whatever the letter case and the blanks, the session's id tells them apart.
std::string session_title(db::Connection& db, const Scope& scope, const Uuid& session,
                          std::string_view title);

// --- For upkeep ----------------------------------------------------------------------------------

// What decides how long a page is kept.
struct Signals {
  Uuid id;
  std::string path;
  std::string title;
  Tier tier;
  bool pinned;
  Micros updated_at;
  std::int64_t access_count;
  std::optional<Micros> last_accessed_at;
  std::optional<Micros> expires_at;
  std::optional<double> salience;
  std::optional<Micros> compacted_at;
  json::Value frontmatter;
  std::optional<std::string> owner;  // see store/people/page_owner.h

  bool is_expired(Micros now) const { return expires_at && *expires_at <= now; }
};
// Of every page of a project, expired ones too.
std::vector<Signals> signals(db::Connection& db, const Scope& scope);

// The pages of a project that not everybody sees who may read it: slots and sessions of one person.
std::unordered_set<std::string> personal_paths(db::Connection& db, const Scope& scope);

// How many people have read each page of a project; pages that nobody read are missing.
std::unordered_map<Uuid, std::int64_t> readers(db::Connection& db, const Scope& scope);

// The latest version at every path of a project, or of a directory that ends in "/", expired ones too.
std::unordered_map<std::string, Uuid> latest_ids(db::Connection& db, const Scope& scope,
                                                 std::string_view directory = {});

}  // namespace orvane::pages
