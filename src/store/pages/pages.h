// The pages of the wiki as rows. A page is a path in a project; each change adds a version, and the
// earlier ones stay.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "base/json.h"
#include "base/sqlite.h"
#include "base/time.h"
#include "core/page.h"
#include "core/scope.h"
#include "store/access.h"
#include "store/pages/evidence.h"
#include "store/people/reader.h"

namespace orvane::pages {

// Tier, pin, expiry and entities are what the frontmatter says of them: a page is stored as it
// would be read from its file.
struct NewPage {
  Scope scope{};
  std::string path{};
  std::string title{};
  std::string body{};
  json::Value frontmatter{};
  std::vector<PageLink> links{};
  std::vector<PageEvidence> evidence{};
  std::optional<Uuid> author{};
  std::optional<Uuid> moved_from{};  // the last version at another path, whose owner it keeps

  // How far the writer asks for the text to be trusted. Without it the page keeps its class. What
  // it was made from sets a limit in any case.
  std::optional<TrustClass> trust{};
  // Where people wrote it into a file, values of the frontmatter that make no sense count for nothing.
  bool is_by_hand = false;
  // For writers that may have taken the text from the page as it was, or was before it was deleted.
  bool is_trusted_no_more_than_before = false;
};

// How far the text would be trusted as the latest version of its path. Nothing where neither its writer nor its
// sources nor an earlier version say so.
std::optional<TrustClass> trust_to_be(db::Connection& db, const NewPage& page);

// Whose the page would be as the latest version of its path: see store/people/page_owner.h.
std::optional<std::string> owner_to_be(db::Connection& db, const NewPage& page);

// Makes this the latest version of its path and returns the version's id. When only the time of
// `generated.at` differs, the latest version stays; it gains the evidence, and may lose trust.
// Fails with page_path_collides where a file system that ignores letter case would mix up two
// pages.
Uuid write(db::Connection& db, NewPage page, Micros now = now_micros());

// Whether the latest version says the same, so that writing the page would add none.
bool is_stored(db::Connection& db, NewPage page);

// For files that somebody put into the wiki: the summary of a purged session does not come back.
Uuid write_from_disk(db::Connection& db, NewPage page);
// The same question alone, for whoever is about to write such a file. Fails with session_purged.
void refuse_purged_session(db::Connection& db, const Scope& scope, std::string_view path,
                           const json::Value& frontmatter);

// What its writer last saw at the path: that version, or no page.
struct Seen {
  std::optional<Uuid> latest;
};
struct GuardedPage {
  NewPage page;
  std::optional<Seen> only_if{};
};
struct Conflict {
  std::size_t index;  // of the first page whose path holds something else
  std::optional<Uuid> latest;
};
std::optional<Conflict> find_conflict(db::Connection& db, const std::vector<GuardedPage>& pages);
// All pages or, after a conflict or a failure, none.
std::variant<std::vector<Uuid>, Conflict> write_all(db::Connection& db,
                                                    std::vector<GuardedPage> pages);

// Removes the page with all its versions. Returns false when there was none, or another latest
// version than `only_if`.
bool remove(db::Connection& db, const Scope& scope, std::string_view path,
            const std::optional<Uuid>& author, const std::optional<Uuid>& only_if = {});

// Gives the page another path or project, with all its versions, and leads links to where they mean now. Fails with
// page_path_taken where the other place has a latest page too. Returns how many versions moved.
struct Place {
  Scope scope;
  std::string path;
};
int move(db::Connection& db, const Place& from, const Place& to);

// Ends the page without a successor: what is written to its path later continues its history. `op` is
// what the audit log shows. Returns false when `version` is not the latest.
bool retire(db::Connection& db, const Scope& scope, std::string_view path, const Uuid& version,
            std::string_view op);

// --- Reading -------------------------------------------------------------------------------------

struct Page {
  Uuid id;
  std::string title;
  std::string body;
  json::Value frontmatter;
  Tier tier;
  bool pinned;
  TrustClass trust;
  std::optional<Micros> expires_at;

  bool is_expired(Micros now = now_micros()) const { return expires_at && *expires_at <= now; }
};
// For statements that select pages `pg`: the columns, and what they give.
constexpr std::string_view page_columns =
    "pg.id, pg.title, pg.body, pg.frontmatter_json, pg.tier, pg.pinned, pg.trust_class,"
    " pg.expires_at";
Page page_from(const db::Row& row);

// The latest version, also of an expired page.
std::optional<Page> latest(db::Connection& db, const Scope& scope, std::string_view path);
std::optional<Uuid> latest_id(db::Connection& db, const Scope& scope, std::string_view path);

// Another page that would be the same file where letter case, or the way accents are written, does not
// count.
std::optional<std::string> twin(db::Connection& db, const Scope& scope, std::string_view path);
// The page that somebody means by this path, who may write its accents in another way. Else the path
// itself.
std::string known_path(db::Connection& db, const Scope& scope, std::string_view path);

// Whether this is a former version of a page.
bool is_superseded(db::Connection& db, const Scope& scope, const Uuid& version);

// Whether a link may lead there: the page exists, has not expired, and the viewer may read it.
bool is_visible(db::Connection& db, const Scope& scope, std::string_view path,
                const Viewer& viewer);

// Whether the page is somebody else's, or would be if there were one. The frontmatter is asked where only the file is
// there yet.
bool belongs_to_others(db::Connection& db, const Scope& scope, std::string_view path, const Reader& reader,
                       const json::Value& frontmatter = {});

// All projects with a page at this path. A session's summary may lie in more than one.
std::vector<Scope> scopes_with_page(db::Connection& db, std::string_view path);

}  // namespace orvane::pages
