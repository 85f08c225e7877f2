/*
 * Finds every place that repeats the words of purged sessions or of a purged project, and then
 * removes them. Collection gathers the list from rows that still exist, so collect has to run
 * before the purge deletes them; forget works from the list alone and comes after. Database rows
 * are changed at once, whereas files are only noted as moves to be done later. purge_session shows
 * the whole order for one session.
 */
#include "store/care/gone.h"

#include <algorithm>
#include <set>
#include <string>

#include "base/json.h"
#include "core/page_path.h"
#include "core/project_names.h"
#include "store/learning/proposals.h"
#include "store/pages/pages.h"
#include "store/pages/profile_ledger.h"
#include "store/projects/successor.h"
#include "store/projects/tombstones.h"
#include "store/sessions/consolidation_queue.h"
#include "store/sessions/sessions.h"

namespace orvane::gone {
namespace {

using file_moves::Manner;

// Stands where folder_of puts the ids of workspace and project, for files that may lie under any
// of them.
constexpr std::string_view anywhere = "*/*/";

// Built from ids and not from names, so a renamed project keeps its folder.
std::string folder_of(const Scope& place) { return place.workspace.text() + "/" + place.project.text(); }

// Collects for one purge. Folders are added first, then take is called once, which empties the
// object.
class Collection {
 public:
  Collection(db::Connection& db, std::span<const Uuid> sessions)
      : db_(db), sessions_(sessions.begin(), sessions.end()) {
    // Taken from the set and not from the argument, so a session that was passed twice gets one
    // entry.
    gone_.sessions.assign(sessions_.begin(), sessions_.end());
  }

  // Has to precede take: the search for events leaves out these places, and the search for quotes
  // derives its labels from them.
  void add_folder(const Scope& place) {
    gone_.places.push_back(place);
    gone_.files.push_back({Manner::forget, folder_of(place)});
  }

  // What is below them goes with its folder.
  Gone take() {
    if (!sessions_.empty()) {
      // Must be the first search, because its second half takes all pages found so far for pages
      // of the sessions themselves.
      find_pages_of_sessions();
      find_comparisons();
      for (const Uuid& session : sessions_) {
        find_proposals(session);
        find_pages_made_of(session);
        find_events(session);
        gone_.files.push_back({Manner::forget, std::string(anywhere) + page_path::of_session(session)});
      }
    }
    // Also without sessions, since a profile can name a project by its label alone.
    find_quotes();
    return std::move(gone_);
  }

 private:
  // The same page can turn up as a session's own, as one that was merged and as one made from
  // evidence; the set lets it in once.
  void add(const WikiFile& page) {
    if (!seen_.insert(page).second) return;
    gone_.pages.push_back(page);
    add_file(page.scope, page.path);
  }
  void add_file(const Scope& scope, const std::string& path) {
    gone_.files.push_back({Manner::forget, folder_of(scope) + "/" + path});
  }

  // Also copies, which synchronisers and people make, and folders into which they put them.
  std::optional<Uuid> session_in(std::string_view path) const {
    // A UUID has 36 characters and its first dash at index 8, so each dash is tried as that one.
    // In "sessions/copy-<id>.md" the dash at 13 gives a text from index 5 that is no UUID; the
    // next, at 22, gives the id from index 14. A dash before index 8 can't belong to one and would
    // make the subtraction wrap.
    constexpr std::size_t length = 36, first_dash = 8;
    // Without "sessions/" this is npos, and the search then starts at the end of the path and
    // finds nothing.
    const std::size_t folder = path.find("sessions/");
    for (std::size_t dash = path.find('-', std::min(folder, path.size())); dash != path.npos;
         dash = path.find('-', dash + 1)) {
      const auto id = dash < first_dash ? std::nullopt : Uuid::parse(path.substr(dash - first_dash, length));
      if (id && sessions_.contains(*id)) return id;
    }
    return std::nullopt;
  }

  void find_pages_of_sessions() {
    // The pattern merely narrows the rows, and session_in decides. Versions that are no longer the
    // latest count too, so paths that a page has left are also found.
    for (const db::Row& row :
         db_.query("SELECT DISTINCT workspace_id, project_id, path FROM pages WHERE path LIKE '%sessions/%-%'")) {
      const auto path = row.get<std::string>(2);
      if (session_in(path)) add({{row.get<Uuid>(0), row.get<Uuid>(1)}, path});
    }
    // Pages that were merged tell of each other.
    const std::vector<WikiFile> own = gone_.pages;
    for (const WikiFile& page : own) {
      const auto latest = pages::latest(db_, page.scope, page.path);
      const std::string into = latest ? std::string(json::text_of(latest->frontmatter, "merged_into")) : "";
      // Works from either side of a merge. If a.md was merged into b.md, purging a.md finds b.md
      // and all others merged into it. If b.md is purged, `into` is empty, NULLIF makes it null,
      // and COALESCE falls back to the page's own path, which finds a.md.
      for (const db::Row& row : db_.query(
               "SELECT path FROM pages WHERE workspace_id = ?1 AND project_id = ?2 AND is_latest = 1"
               " AND path GLOB 'sessions/*' AND path <> ?3 AND (path = ?4"
               "  OR json_extract(frontmatter_json, '$.merged_into') = COALESCE(NULLIF(?4, ''), ?3))",
               page.scope.workspace, page.scope.project, page.path, into)) {
        const auto path = row.get<std::string>(0);
        // The page of another session goes because it holds or shares the merged text. Its session
        // is noted so that forget can queue it for a new page; sessions that are purged themselves
        // are not.
        if (const auto other = page_path::session_of(path); other && !sessions_.contains(*other))
          gone_.merged.push_back(*other);
        add({page.scope, path});
      }
    }
  }

  // Takes the id of a session or of a comparing run. Each file is noted twice, in its own project
  // and under any other.
  void find_proposals(const Uuid& session_or_run) {
    for (const auto& [scope, path] : proposals::files_of(db_, session_or_run)) {
      add_file(scope, path);
      gone_.files.push_back({Manner::forget, std::string(anywhere) + path});
    }
  }

  void find_comparisons() {
    // Such runs have no session of their own but list several in their configuration. Entries that
    // give no UUID are passed over.
    for (const db::Row& row :
         db_.query("SELECT DISTINCT r.id, uuid(s.value) FROM auto_improve_runs r, json_each(r.config_json, '$.sessions') s"
                   " WHERE r.session_id IS NULL"))
      if (const auto session = row.get<std::optional<Uuid>>(1); session && sessions_.contains(*session))
        gone_.comparisons.push_back(row.get<Uuid>(0));
    for (const Uuid& run : gone_.comparisons) find_proposals(run);
  }

  // What a model alone has made of it and of no other session. What a person has approved or changed stays.
  void find_pages_made_of(const Uuid& session) {
    // A page counts as a model's if its frontmatter has `consolidated` or a run id. A missing
    // `accepted` needs the COALESCE to 0, as NOT of null would drop the row. A page with evidence
    // from sessions A and B stays when A is purged.
    for (const db::Row& row : db_.query(
             "SELECT pg.workspace_id, pg.project_id, pg.path FROM page_evidence e JOIN pages pg ON pg.id = e.page_id"
             " WHERE e.source_id = uuid_text(?1) AND e.source_kind = 'session' AND pg.is_latest = 1"
             " AND pg.trust_class <> 'operator_authored'"
             " AND COALESCE(json_extract(pg.frontmatter_json, '$.consolidated'),"
             "  json_extract(pg.frontmatter_json, '$.auto_improve_run_id')) IS NOT NULL"
             " AND NOT COALESCE(json_extract(pg.frontmatter_json, '$.generated.accepted'), 0)"
             " AND NOT EXISTS (SELECT 1 FROM page_evidence other WHERE other.page_id = pg.id"
             "  AND other.source_kind = 'session' AND other.source_id <> e.source_id)",
             session))
      add({{row.get<Uuid>(0), row.get<Uuid>(1)}, row.get<std::string>(2)});
  }

  // Places whose whole folder goes need no entry of their own. For the others the event ids are
  // written into the mark now, while the rows can still be read.
  void find_events(const Uuid& session) {
    std::vector<Scope> places = sessions::places_of(db_, session);
    std::erase_if(places, [&](const Scope& place) { return std::ranges::count(gone_.places, place) > 0; });
    if (places.empty()) return;
    const std::string events = sessions::to_text(sessions::events_of(db_, session));
    for (const Scope& place : places)
      gone_.files.push_back({.manner = Manner::events, .source = folder_of(place), .mark = events});
  }

  // Lines of profiles name the projects and sessions whose words they repeat. What others have said, too, is written
  // anew by the next pass.
  void find_quotes() {
    std::set<std::string> sources;
    for (const Uuid& session : sessions_) sources.insert("session:" + session.text());
    std::set<std::string> labels;
    // Needs the projects' rows for their names, one more reason to collect before deleting. A
    // former place whose project has no row any more adds no label.
    for (const Scope& place : gone_.places)
      if (const auto project = projects::get(db_, place.project))
        labels.insert(project->workspace_name + "/" + project->name);
    for (const projects::Project& profile : projects::all(db_)) {
      // Profiles lie in projects with reserved names; ordinary ones are skipped.
      if (!project_names::is_reserved(profile.name)) continue;
      for (const db::Row& row : db_.query("SELECT path, frontmatter_json FROM pages WHERE project_id = ?1"
                                          " AND is_latest = 1 AND path GLOB 'profile/*'",
                                          profile.scope.project)) {
        const json::Value frontmatter = json::parse_or_null(row.get<std::string_view>(1));
        const json::Value* const words = json::find(frontmatter, "evidence");
        if (!words || !words->is_array()) continue;
        // One matching entry is enough to take the whole page, including lines that rest on other
        // sources.
        const bool quotes = std::ranges::any_of(words->get_array(), [&](const json::Value& each) {
          return sources.contains(std::string(json::text_of(each, "source"))) ||
                 labels.contains(std::string(json::text_of(each, "project")));
        });
        if (quotes) add({profile.scope, row.get<std::string>(0)});
      }
    }
  }

  db::Connection& db_;
  const std::set<Uuid> sessions_;
  std::set<WikiFile> seen_;
  Gone gone_;
};

}  // namespace

// The former places matter because files may still lie there. A project that moved from workspace
// A to B has two, A/id and B/id, and both folders go. Its present place is added if the record of
// former ones lacks it.
Gone collect(db::Connection& db, const projects::Project& project) {
  Collection all(db, db.all<Uuid>("SELECT id FROM sessions WHERE project_id = ?1", project.scope.project));
  std::vector<Scope> places = projects::former_places(db, project.scope.project);
  if (std::ranges::count(places, project.scope) == 0) places.push_back(project.scope);
  for (const Scope& place : places) all.add_folder(place);
  return all.take();
}

Gone collect(db::Connection& db, std::span<const Uuid> sessions) { return Collection(db, sessions).take(); }

void forget(db::Connection& db, const Gone& gone, const std::optional<Uuid>& author, Micros now) {
  for (const Scope& place : gone.places) tombstones::add_project(db, place, now);
  for (const Uuid& session : gone.sessions) tombstones::add_session(db, session, now);
  for (const Uuid& run : gone.comparisons) {
    // Undecided proposals go entirely. Those already decided keep their row but lose the evidence
    // and rationale, which repeat the sessions.
    db.run("DELETE FROM auto_improve_proposals WHERE run_id = ?1 AND status = 'pending'", run);
    db.run("UPDATE auto_improve_proposals SET evidence_json = '[]', rationale = '' WHERE run_id = ?1", run);
  }
  for (const auto& [scope, path] : gone.pages) {
    pages::remove(db, scope, path, author);
    profile_ledger::forget_written(db, scope, path);  // nobody has decided against it
  }
  // After the removal above, so that the new pages aren't removed with the old ones.
  for (const Uuid& session : gone.merged) consolidation_queue::begin_again(db, session, now);
  for (const file_moves::Move& move : gone.files) file_moves::add(db, move);
}

// The list is made first, because sessions::purge deletes the rows from which it is found, and
// forget comes last.
sessions::Purge purge_session(db::Connection& db, const Uuid& session, const Scope& project,
                              const std::optional<Uuid>& author, Micros now) {
  const Gone gone = collect(db, {&session, 1});
  sessions::Purge purged = sessions::purge(db, session, project, author, now);
  forget(db, gone, author, now);
  // The result also names the pages found beyond the session's own. They are compared by path
  // alone, so one path in two projects appears once.
  for (const auto& [scope, path] : gone.pages)
    if (std::ranges::count(purged.removed_paths, path) == 0) purged.removed_paths.push_back(path);
  return purged;
}

}  // namespace orvane::gone
