/*
 * Stores pages as chains of versions, one row each, and answers what a write would do before it is
 * done. A write completes the frontmatter and compares the page with the latest version: if both
 * say the same, that version stays and only its evidence and trust are brought up to date;
 * otherwise the old row is closed and a new one inserted that points back to it. The flag
 * is_latest marks the current row of a path, and superseded_at marks a version that was retired
 * with no successor. Removal deletes all versions of a path, while retiring keeps them, so that a
 * later write can take up the chain again.
 */
#include "store/pages/pages.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/digest.h"
#include "base/text.h"
#include "core/event_line.h"
#include "core/okf.h"
#include "core/page_metadata.h"
#include "core/page_path.h"
#include "store/errors.h"
#include "store/pages/profile_ledger.h"
#include "store/pages/conditions.h"
#include "store/pages/entities.h"
#include "store/pages/links.h"
#include "store/pages/trust.h"
#include "store/people/audit_log.h"
#include "store/people/page_owner.h"
#include "store/projects/tombstones.h"
#include "store/words/fts_query.h"

namespace orvane::pages {
namespace {

// What a new version takes the place of.
struct Predecessor {
  std::string_view op;  // of the audit log
  // Empty when no stored version precedes. Trust may be known even then, from a page that was
  // deleted at this path.
  std::optional<Uuid> id{};
  std::optional<TrustClass> trust{};
};

// A missing row and a row without an owner both come out as nothing, and so does an empty version,
// because comparing with NULL matches no row.
std::optional<std::string> owner_of(db::Connection& db, const std::optional<Uuid>& version) {
  return db.one<std::optional<std::string>>("SELECT owner FROM pages WHERE id = ?1", version).value_or(std::nullopt);
}

// A new file may be a copy of the ledger of events, under whatever name: then nobody knows whose words it holds.
std::optional<std::string> owner_of_next(db::Connection& db, const NewPage& page, const std::optional<Uuid>& before) {
  auto owner = page_owner(db, page.path, page.frontmatter, owner_of(db, before));
  const bool has_writer = json::find(page.frontmatter, "last_modified_by");
  // Looked at only for a first version written by hand that names no writer and for which
  // page_owner found nobody. Later versions start from the owner that owner_of reads from their
  // predecessor.
  if (!owner && !before && page.is_by_hand && !has_writer && event_line::is_in(page.body)) owner = "";
  return owner;
}

PageMetadata metadata_of(const NewPage& page) {
  std::string ignored;
  return PageMetadata::read(page.path, page.frontmatter, page.is_by_hand ? &ignored : nullptr);
}

// The generation data is left out on both sides, so a page that was merely generated again makes
// no new version. Links, author and evidence are not compared either: a write that differs in
// these alone keeps the latest version.
bool is_unchanged(const Page& latest, const NewPage& page, const PageMetadata& metadata) {
  return latest.body == page.body && latest.title == page.title && latest.tier == metadata.tier &&
         latest.pinned == metadata.pinned &&
         okf::without_generation(latest.frontmatter) ==
             okf::without_generation(page.frontmatter);
}

void set_trust(db::Connection& db, const Uuid& page, TrustClass trust) {
  db.run("UPDATE pages SET trust_class = ?1 WHERE id = ?2", record::name(trust), page);
}

// The latest version says the same: it stays, with what speaks for it now.
void confirm(db::Connection& db, const Page& latest, const NewPage& page, Micros now) {
  // The evidence has to be stored first, because of_sources is given only the id and must find it
  // in the database.
  page_evidence::add(db, page.scope, latest.id, page.evidence, now);
  // Trust can fall here but never rise: each step takes the lower value, and a missing one falls
  // back to the value so far, which sets no limit.
  TrustClass trust = std::min(latest.trust, page.trust.value_or(latest.trust));
  trust = std::min(trust, page_trust::of_sources(db, latest.id).value_or(trust));
  if (trust != latest.trust) set_trust(db, latest.id, trust);
}

// A twin is a latest page whose path differs but has the same key. Only a path without a latest
// version is checked, so a page that is already there can still be changed.
void refuse_collision(db::Connection& db, const NewPage& page) {
  if (const auto other = twin(db, page.scope, page.path))
    throw StoreError(StoreError::Kind::page_path_collides, page.path, *other);
}

// The version that was retired without a successor last.
std::optional<Predecessor> retired_before(db::Connection& db, const NewPage& page) {
  // Only versions closed by retire carry superseded_at; make_way leaves it NULL on those that get
  // a successor.
  db::Rows rows = db.query(
      "SELECT id, trust_class FROM pages WHERE workspace_id = ?1 AND project_id = ?2 AND path = ?3"
      " AND superseded_at IS NOT NULL ORDER BY superseded_at DESC LIMIT 1",
      page.scope.workspace, page.scope.project, page.path);
  if (!rows.next()) return std::nullopt;
  return Predecessor{"resurrect_tombstoned_page", rows.row().get<Uuid>(0),
                     record::parse<TrustClass>(rows.row().get<std::string_view>(1))};
}

// The trust of a deleted page is looked up only for writes that may not exceed what was there
// before. Without it, deleting a page and writing it again would lift that limit.
Predecessor nothing_before(db::Connection& db, const NewPage& page) {
  if (!page.is_trusted_no_more_than_before) return {"create_page"};
  return {"create_page", std::nullopt, page_trust::of_deleted(db, page.scope, page.path)};
}

Predecessor make_way(db::Connection& db, const NewPage& page, const std::optional<Page>& latest,
                     Micros now) {
  if (latest) {
    // The old row ends at the same moment at which the new one begins, since insert uses this time
    // for valid_from.
    db.run("UPDATE pages SET is_latest = 0, valid_to = ?2 WHERE id = ?1", latest->id, now);
    entities::close(db, latest->id, now);
    return {"supersede_page", latest->id, latest->trust};
  }
  refuse_collision(db, page);
  const auto retired = retired_before(db, page);
  if (!retired) return nothing_before(db, page);
  // The retired version now gets a successor, so it loses its mark and retired_before no longer
  // finds it. It stays out of is_latest, as the new row takes that place.
  db.run("UPDATE pages SET superseded_at = NULL WHERE id = ?1", *retired->id);
  return *retired;
}

TrustClass trust_of(const NewPage& page, std::optional<TrustClass> before,
                    std::optional<TrustClass> sources) {
  const bool is_limited = page.is_trusted_no_more_than_before;
  // With neither a trust of its own nor a limit, a page takes that of its sources, even where this
  // is higher than before. In all other cases the sources can only lower the result.
  if (sources && !page.trust && !is_limited) return *sources;
  // The page's own trust comes first, then that of the predecessor, then model_generated. A
  // limited page with its own trust is still cut down to that of its predecessor on the next line.
  TrustClass trust = page.trust.value_or(before.value_or(TrustClass::model_generated));
  if (is_limited) trust = std::min(trust, before.value_or(trust));
  return std::min(trust, sources.value_or(trust));
}

Uuid insert(db::Connection& db, const NewPage& page, const PageMetadata& metadata,
            const Predecessor& before, Micros now) {
  const Uuid id = Uuid::generate();
  // A first value without the sources, because evidence can only be attached once the row and its
  // id exist. It is worked out again below and updated if the sources change it.
  const TrustClass trust = trust_of(page, before.trust, {});
  const json::Value* compacted = json::find(page.frontmatter, "compacted");
  const bool is_compacted = compacted && *compacted == true;

  // The times of creation, change and validity share one parameter. The owner comes from the
  // version that the page was moved from, if there is one, and else from the predecessor. The
  // search row below takes its rowid from last_row_id, so no other insert may come between the
  // two.
  db.run(
      "INSERT INTO pages (id, workspace_id, project_id, path, path_key, title, tier,"
      " body, body_sha256, frontmatter_json, supersedes, pinned, author_id, created_at, updated_at,"
      " valid_from, expires_at, compacted_at, trust_class, owner)"
      " VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12, ?13, ?14, ?14, ?14, ?15, ?16, ?17, ?18)",
      id, page.scope.workspace, page.scope.project, page.path, page_path::key(page.path), page.title,
      record::name(metadata.tier), page.body, digest::sha256(page.body),
      json::write(page.frontmatter), before.id, metadata.pinned, page.author, now,
      metadata.expires_at, is_compacted ? std::optional(now) : std::nullopt, record::name(trust),
      owner_of_next(db, page, page.moved_from ? page.moved_from : before.id));
  // A row for every page: one without would be looked at again at each start.
  db.run("INSERT INTO pages_cjk_fts (rowid, title, body, path_search) VALUES (?1, ?2, ?3, ?4)",
         db.last_row_id(), fts::cjk_index_text(page.title), fts::cjk_index_text(page.body),
         fts::cjk_index_text(page.path));

  links::store(db, page.scope, id, page.links);
  links::repoint_incoming(db, page.scope, page.path, id);
  entities::link(db, page.scope, id, metadata.entities, now);
  page_evidence::add(db, page.scope, id, page.evidence, now);
  const TrustClass limited = trust_of(page, before.trust, page_trust::of_sources(db, id));
  if (limited != trust) set_trust(db, id, limited);

  // The operation is the one make_way chose: create_page, supersede_page or
  // resurrect_tombstoned_page.
  audit::record(db, {before.op, page.scope.workspace, page.scope.project, id, page.author}, now);
  return id;
}

}  // namespace

Uuid write(db::Connection& db, NewPage page, Micros now) {
  if (const auto fault = page_path::form_fault(page.path))
    throw StoreError(StoreError::Kind::memory, "invalid page path: " + *fault);
  // Must come before the comparison: the stored frontmatter was completed too, and an incomplete
  // one could differ from it without any real change.
  okf::complete(page.frontmatter, page.path);
  const PageMetadata metadata = metadata_of(page);
  const std::optional<Page> latest = pages::latest(db, page.scope, page.path);
  if (latest && is_unchanged(*latest, page, metadata)) {
    confirm(db, *latest, page, now);
    return latest->id;
  }
  // A time that the page brings along is kept. Otherwise the time of the write is cut to whole
  // seconds, so 5.25 seconds become 5.
  if (okf::generated_at(page.frontmatter).empty())
    okf::set_generated_at(page.frontmatter, rfc3339(now - now % micros_per_second));
  // make_way is an argument, so it has closed the old row, or thrown on a collision, before insert
  // begins.
  return insert(db, page, metadata, make_way(db, page, latest, now), now);
}

// Follows the choices of make_way without changing a row: a latest version counts before a retired
// one, and that before a deleted page. The evidence is judged directly, as it is not stored yet.
// Nothing comes back when no trust is known from any side, where an insert would fall back to
// model_generated.
std::optional<TrustClass> trust_to_be(db::Connection& db, const NewPage& page) {
  auto before = retired_before(db, page);
  if (const auto now = latest(db, page.scope, page.path))
    before = {"supersede_page", now->id, now->trust};
  const auto trust = (before ? *before : nothing_before(db, page)).trust;
  const auto sources = page_trust::of_evidence(db, page.scope, page.evidence);
  if (!page.trust && !trust && !sources) return std::nullopt;
  return trust_of(page, trust, sources);
}

// Makes the same comparison as write, on its own copy because the frontmatter is completed, but
// adds no evidence and leaves the trust alone.
bool is_stored(db::Connection& db, NewPage page) {
  okf::complete(page.frontmatter, page.path);
  const std::optional<Page> latest = pages::latest(db, page.scope, page.path);
  return latest && is_unchanged(*latest, page, metadata_of(page));
}

void refuse_purged_session(db::Connection& db, const Scope& scope, std::string_view path,
                           const json::Value& frontmatter) {
  const auto session = page_path::session_of(path);
  if (!session || !tombstones::refuses(db, scope.project, *session)) return;
  // Another page may stand there by now, and change.
  const auto is_about_it = [&](const json::Value& of_page) {
    return json::text_of(of_page, "session_id") == session->text();
  };
  const auto present = latest(db, scope, path);
  // The write passes only if neither the new page nor the one now at this path names the purged
  // session. If nothing stands there, it is refused even when its frontmatter does not mention the
  // session.
  if (!is_about_it(frontmatter) && present && !is_about_it(present->frontmatter)) return;
  throw StoreError(StoreError::Kind::session_purged, session->text());
}

Uuid write_from_disk(db::Connection& db, NewPage page) {
  refuse_purged_session(db, page.scope, page.path, page.frontmatter);
  return write(db, std::move(page));
}

// Gives the first page whose condition fails, by its index, with the version found there, which is
// empty where the path has none. Pages without a condition are passed over.
std::optional<Conflict> find_conflict(db::Connection& db, const std::vector<GuardedPage>& pages) {
  for (std::size_t i = 0; i < pages.size(); ++i) {
    if (!pages[i].only_if) continue;
    const auto latest = latest_id(db, pages[i].page.scope, pages[i].page.path);
    if (latest != pages[i].only_if->latest) return Conflict{i, latest};
  }
  return std::nullopt;
}

std::variant<std::vector<Uuid>, Conflict> write_all(db::Connection& db,
                                                    std::vector<GuardedPage> pages) {
  // All conditions are about the state before the first write.
  if (const auto conflict = find_conflict(db, pages)) return *conflict;
  const Micros now = now_micros();
  std::vector<Uuid> ids;
  // The ids keep the order of the pages, and an unchanged page gives that of its existing version.
  // If a path occurs twice, the second write builds on the first without a conflict, since the
  // conditions were checked earlier.
  for (GuardedPage& guarded : pages) ids.push_back(write(db, std::move(guarded.page), now));
  return ids;
}

bool remove(db::Connection& db, const Scope& scope, std::string_view path,
            const std::optional<Uuid>& author, const std::optional<Uuid>& only_if) {
  const auto latest = latest_id(db, scope, path);
  if (only_if && latest != only_if) return false;
  // Read before the rows are deleted, because the audit entry needs it. Nothing here means that
  // the path has no version at all; one with only retired versions can still be removed.
  const auto trust = page_trust::of_versions(db, scope, path);
  if (!trust) return false;
  // Collected while the rows still exist, so that afterwards those entities that no page uses any
  // more can be dropped.
  const std::vector<Uuid> entities = entities::of_page(db, scope, path);
  profile_ledger::note_removed(db, scope, path, now_micros());
  db.run("DELETE FROM pages WHERE workspace_id = ?1 AND project_id = ?2 AND path = ?3",
         scope.workspace, scope.project, path);
  entities::remove_unused(db, entities);
  audit::record(db,
                {"delete_page", scope.workspace, scope.project, latest, author,
                 page_trust::deletion_detail(scope, path, *trust)},
                now_micros());
  return true;
}

int move(db::Connection& db, const Place& from, const Place& to) {
  const auto latest = latest_id(db, from.scope, from.path);
  // A taken target matters only if a latest version moves, since two would then share one path. A
  // chain of retired versions alone may join a path that has a page.
  if (latest && latest_id(db, to.scope, to.path)) throw StoreError(StoreError::Kind::page_path_taken, to.path);
  const std::vector<Uuid> versions =
      db.all<Uuid>("SELECT id FROM pages WHERE workspace_id = ?1 AND project_id = ?2 AND path = ?3",
                   from.scope.workspace, from.scope.project, from.path);
  const bool changes_project = from.scope != to.scope;
  for (const Uuid& version : versions) {
    // Entities belong to one project.
    const auto names = changes_project ? entities::take(db, version) : entities::Taken{};
    // The key changes along with the path, because twin searches by it. A move into a private slot
    // gives the version that slot's owner; with any other target COALESCE keeps the old one.
    db.run("UPDATE pages SET workspace_id = ?2, project_id = ?3, path = ?4, path_key = ?5, owner = COALESCE(?6, owner)"
           " WHERE id = ?1",
           version, to.scope.workspace, to.scope.project, to.path, page_path::key(to.path),
           page_path::private_slot(to.path));
    db.run("UPDATE page_sources SET workspace_id = ?2, project_id = ?3 WHERE page_id = ?1", version,
           to.scope.workspace, to.scope.project);
    entities::give_back(db, to.scope, version, names);
  }
  if (latest) links::follow_page(db, from.scope, to.scope, *latest);
  return static_cast<int>(versions.size());
}

bool retire(db::Connection& db, const Scope& scope, std::string_view path, const Uuid& version,
            std::string_view op) {
  // The version must still be the latest, so a page that changed in the meantime is left as it is.
  // An unknown path fails the same test.
  if (latest_id(db, scope, path) != version) return false;
  const Micros now = now_micros();
  // Setting superseded_at is what sets this apart from a normal replacement, and it lets
  // retired_before find the version when the path is written again.
  db.run("UPDATE pages SET is_latest = 0, superseded_at = ?2, valid_to = ?2 WHERE id = ?1", version,
         now);
  entities::close(db, version, now);
  audit::record(db, {op, scope.workspace, scope.project, version}, now);
  return true;
}

// --- Reading -------------------------------------------------------------------------------------

Page page_from(const db::Row& row) {
  // Columns are read by position, so this order must match that of page_columns.
  return {
      .id = row.get<Uuid>(0),
      .title = row.get<std::string>(1),
      .body = row.get<std::string>(2),
      .frontmatter = json::parse(row.get<std::string_view>(3)),
      .tier = record::parse<Tier>(row.get<std::string_view>(4)),
      .pinned = row.get<bool>(5),
      .trust = record::parse<TrustClass>(row.get<std::string_view>(6)),
      .expires_at = row.get<std::optional<Micros>>(7),
  };
}

// Expired pages are found too, so a write to such a path supersedes the old version instead of
// starting anew.
std::optional<Page> latest(db::Connection& db, const Scope& scope, std::string_view path) {
  static const std::string statement = fmt::format(
      "SELECT {} FROM pages pg"
      " WHERE pg.workspace_id = ?1 AND pg.project_id = ?2 AND pg.path = ?3 AND pg.is_latest = 1",
      page_columns);
  db::Rows rows = db.query(statement, scope.workspace, scope.project, path);
  return rows.next() ? std::optional(page_from(rows.row())) : std::nullopt;
}

std::optional<Uuid> latest_id(db::Connection& db, const Scope& scope, std::string_view path) {
  return db.one<Uuid>(
      "SELECT id FROM pages"
      " WHERE workspace_id = ?1 AND project_id = ?2 AND path = ?3 AND is_latest = 1",
      scope.workspace, scope.project, path);
}

std::optional<std::string> twin(db::Connection& db, const Scope& scope, std::string_view path) {
  return db.one<std::string>(
      "SELECT path FROM pages WHERE workspace_id = ?1 AND project_id = ?2 AND path_key = ?3"
      " AND path <> ?4 AND is_latest = 1",
      scope.workspace, scope.project, page_path::key(path), path);
}

std::string known_path(db::Connection& db, const Scope& scope, std::string_view path) {
  if (!latest_id(db, scope, path)) {
    auto other = twin(db, scope, path);
    // A twin counts as the same path only if both are equal once composed, as with an accented
    // letter stored as one character or as two. For any other twin the given path is returned
    // unchanged.
    if (other && text::composed(*other) == text::composed(path)) return *std::move(other);
  }
  return std::string(path);
}

std::optional<std::string> owner_to_be(db::Connection& db, const NewPage& page) {
  // Looks for the predecessor in the order that a write uses: the version moved from, the latest,
  // then the one retired last.
  auto before = page.moved_from ? page.moved_from : latest_id(db, page.scope, page.path);
  if (!before)
    if (const auto retired = retired_before(db, page)) before = retired->id;
  return owner_of_next(db, page, before);
}

bool belongs_to_others(db::Connection& db, const Scope& scope, std::string_view path, const Reader& reader,
                       const json::Value& frontmatter) {
  const auto present = latest_id(db, scope, path);
  // For a page that exists its stored owner decides, and the given frontmatter plays no part. For
  // a new one it is the owner that a write would give it.
  const auto owner = present ? owner_of(db, present)
                             : owner_to_be(db, {.scope = scope, .path = std::string(path), .frontmatter = frontmatter});
  return !sees_pages_of(db, owner, reader);
}

// True for retired versions as well as replaced ones. An unknown id, or one from another project,
// gives false.
bool is_superseded(db::Connection& db, const Scope& scope, const Uuid& version) {
  return db.value<bool>(
      "SELECT EXISTS (SELECT 1 FROM pages"
      " WHERE id = ?1 AND workspace_id = ?2 AND project_id = ?3 AND is_latest = 0)",
      version, scope.workspace, scope.project);
}

bool is_visible(db::Connection& db, const Scope& scope, std::string_view path,
                const Viewer& viewer) {
  // The condition for live pages takes parameter 4, the time, and the one for access starts at 5
  // with the two values of the viewer. A missing page and a closed one both give false.
  static const std::string statement = fmt::format(
      "SELECT EXISTS (SELECT 1 FROM pages pg"
      " WHERE pg.workspace_id = ?1 AND pg.project_id = ?2 AND pg.path = ?3 AND {} AND {})",
      live("pg", 4), access::readable("pg.project_id", 5));
  return db.value<bool>(statement, scope.workspace, scope.project, path, now_micros(),
                        viewer.is_unrestricted, viewer.person());
}

// Asks neither whether the page has expired nor who may read it. The order by ids keeps the result
// stable.
std::vector<Scope> scopes_with_page(db::Connection& db, std::string_view path) {
  std::vector<Scope> scopes;
  for (const db::Row& row : db.query(
           "SELECT workspace_id, project_id FROM pages WHERE path = ?1 AND is_latest = 1"
           " ORDER BY workspace_id, project_id",
           path))
    scopes.push_back({row.get<Uuid>(0), row.get<Uuid>(1)});
  return scopes;
}

}  // namespace orvane::pages
