/*
 * Records what a page version rests on and answers questions about it. Each entry goes to
 * page_evidence, and an entry for a session can also bring observations, which go to page_sources.
 * of_version reads both tables back in the form that add takes, so the evidence can be given to
 * another version. The other readers serve people and checks: of_page lists the origins that a
 * reader may see, support counts them, and unfounded finds pages whose observations are all gone.
 */
#include "store/pages/evidence.h"

#include <fmt/format.h>

#include "store/pages/conditions.h"

namespace orvane {

const record::Names& names_of(PageEvidenceKind) {
  using enum PageEvidenceKind;
  // These words are stored in source_kind, and the statements below compare with them literally,
  // so a changed word would no longer fit the rows or the queries.
  static const record::Names names("PageEvidenceKind", {
      {session, "session"},
      {observation, "observation"},
      {feedback, "feedback"},
      {reconsolidation, "reconsolidation"},
  });
  return names;
}

namespace page_evidence {
namespace {

// Only observations of this session and project count, whatever the writer says.
constexpr std::string_view insert_sources =
    "INSERT OR IGNORE INTO page_sources (page_id, created_at, workspace_id, project_id,"
    " observation_id) SELECT ?1, ?2, workspace_id, project_id, id FROM observations"
    " WHERE session_id = ?3 AND +workspace_id = ?4 AND +project_id = ?5";  // see observations.cpp

// Without all_observations and with an empty list, nothing is written.
void add_sources(db::Connection& db, const Scope& scope, const Uuid& page, const Uuid& session,
                 const PageEvidence& evidence, Micros now) {
  // The extra condition narrows the same statement to a single observation, so one that belongs to
  // another session or project inserts no row.
  static const std::string insert_source = fmt::format("{} AND id = ?6", insert_sources);
  if (evidence.all_observations)
    db.run(insert_sources, page, now, session, scope.workspace, scope.project);
  for (const Uuid& observation : evidence.observations)
    db.run(insert_source, page, now, session, scope.workspace, scope.project, observation);
}

}  // namespace

void add(db::Connection& db, const Scope& scope, const Uuid& page,
         const std::vector<PageEvidence>& evidence, Micros now) {
  for (const PageEvidence& entry : evidence) {
    db.run(
        "INSERT OR IGNORE INTO page_evidence (page_id, source_kind, source_id, created_at)"
        " VALUES (?1, ?2, ?3, ?4)",
        page, record::name(entry.kind), entry.source_id, now);
    // The sources are added even if the entry itself was there already, so a later call can bring
    // further observations of the same session.
    if (entry.kind != PageEvidenceKind::session) continue;
    // A source_id that is no id still stays as evidence, but has no observations to look up.
    if (const auto session = Uuid::parse(entry.source_id))
      add_sources(db, scope, page, *session, entry, now);
  }
}

// The observations come back as an explicit list, and all_observations stays false. Observations
// that the session gained since are therefore not drawn in when the result is passed to add.
std::vector<PageEvidence> of_version(db::Connection& db, const Uuid& page) {
  std::vector<PageEvidence> evidence;
  for (const db::Row& row : db.query(
           "SELECT source_kind, source_id FROM page_evidence WHERE page_id = ?1", page))
    evidence.push_back({record::parse<PageEvidenceKind>(row.get<std::string_view>(0)),
                        row.get<std::string>(1)});
  for (PageEvidence& entry : evidence)
    if (const auto session = Uuid::parse(entry.source_id);
        session && entry.kind == PageEvidenceKind::session)
      entry.observations = db.all<Uuid>(
          "SELECT s.observation_id FROM page_sources s JOIN observations o ON o.id = s.observation_id"
          " WHERE s.page_id = ?1 AND o.session_id = ?2",
          page, *session);
  return evidence;
}

std::vector<Origin> of_page(db::Connection& db, const Scope& scope, std::string_view path,
                            const OwnerVisibility& visibility) {
  // Evidence of a session leads to it directly, that of an observation through the observation's
  // own session. Feedback and reconsolidation have no session and pass without one. AND binds
  // before OR, so the visibility is asked only of rows with a session.
  static const std::string statement = fmt::format(
      "SELECT e.source_kind, e.created_at, s.id, o.id"
      " FROM pages pg JOIN page_evidence e ON e.page_id = pg.id"
      " LEFT JOIN observations o ON e.source_kind = 'observation' AND o.id = uuid(e.source_id)"
      "   AND o.workspace_id = ?1 AND o.project_id = ?2"
      " LEFT JOIN sessions s ON s.id = CASE e.source_kind WHEN 'session' THEN uuid(e.source_id)"
      "   ELSE o.session_id END AND s.workspace_id = ?1 AND s.project_id = ?2"
      " WHERE pg.workspace_id = ?1 AND pg.project_id = ?2 AND pg.path = ?3 AND pg.is_latest = 1"
      " AND (e.source_kind IN ('feedback', 'reconsolidation') OR s.id IS NOT NULL AND {})"
      " ORDER BY e.created_at DESC, e.source_kind, e.source_id",
      visible_to_owner("s.actor_user", 4));
  std::vector<Origin> origins;
  for (const db::Row& row : db.query(statement, scope.workspace, scope.project, path,
                                     visibility.sees_all, visibility.owner)) {
    origins.push_back({record::parse<PageEvidenceKind>(row.get<std::string_view>(0)),
                       row.get<Micros>(1), row.get<std::optional<Uuid>>(2),
                       row.get<std::optional<Uuid>>(3)});
  }
  return origins;
}

// Two sessions and one feedback give evidence 3 and sessions 2: for feedback the CASE yields NULL,
// which COUNT passes over. Contradictions count only while the page at the other end is live.
Support support(db::Connection& db, const Uuid& page, Micros now) {
  static const std::string contradictions = fmt::format(
      "SELECT COUNT(*) FROM links l JOIN pages pg ON pg.id = l.to_page_id"
      " WHERE l.from_page_id = ?1 AND l.link_type = 'contradicts' AND {}",
      pages::live("pg", 2));
  db::Rows rows = db.query(
      "SELECT COUNT(*), COUNT(DISTINCT CASE WHEN source_kind IN ('session', 'reconsolidation')"
      " THEN source_id END), MAX(created_at) FROM page_evidence WHERE page_id = ?1",
      page);
  // An aggregate without GROUP BY gives exactly one row, even for a version without evidence; the
  // counts are then 0 and the newest time is NULL.
  rows.next();
  const db::Row& row = rows.row();
  return {row.get<std::uint32_t>(0), row.get<std::uint32_t>(1), row.get<std::optional<Micros>>(2),
          db.value<std::uint32_t>(contradictions, page, now)};
}

std::vector<Unfounded> unfounded(db::Connection& db, const Scope& scope) {
  // COUNT(*) counts the sources that were recorded and COUNT(o.id) those still there. With three
  // sources of which one remains, the counts are 3 and 1, and the page is not listed. The inner
  // join with page_sources leaves out pages that never had a source.
  static const std::string statement = fmt::format(
      "SELECT pg.path, pg.title, COUNT(*) FROM pages pg JOIN page_sources s ON s.page_id = pg.id"
      " LEFT JOIN observations o ON o.id = s.observation_id"
      " AND o.workspace_id = s.workspace_id AND o.project_id = s.project_id"
      " WHERE pg.workspace_id = ?1 AND pg.project_id = ?2 AND {}"
      " AND pg.path NOT GLOB 'sessions/*' AND pg.path NOT GLOB '_lint/*'"
      " GROUP BY pg.id HAVING COUNT(o.id) = 0 ORDER BY pg.path",
      pages::live("pg", 3));
  std::vector<Unfounded> pages;
  for (const db::Row& row : db.query(statement, scope.workspace, scope.project, now_micros()))
    pages.push_back({row.get<std::string>(0), row.get<std::string>(1), row.get<std::int64_t>(2)});
  return pages;
}

}  // namespace page_evidence
}  // namespace orvane
