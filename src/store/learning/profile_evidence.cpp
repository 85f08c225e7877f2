/*
 * Reads the prompts and pages that came since a project's last search, and keeps the preferences
 * found in them as rows of profile_candidates. contributing_projects gives the projects with their
 * marks, news reads what lies after these, and add stores the findings and then the marks that its
 * Project holds by then. For a search from the beginning forget_marks runs first and sets prompt
 * rows to 'unread', add lifts that from words found again, and end_search settles the rest. all
 * and is_taken_back ask sessions, projects and settings anew each time, so withdrawn evidence
 * stops counting while its row may still exist.
 */
#include "store/learning/profile_evidence.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/text.h"
#include "base/uuid_time.h"
#include "core/profile_digest.h"
#include "core/project_names.h"
#include "core/topic_words.h"
#include "store/learning/profile.h"
#include "store/learning/proposals.h"
#include "store/pages/conditions.h"
#include "store/pages/pages.h"
#include "store/projects/settings.h"
#include "store/sessions/sources.h"

namespace orvane::profile_evidence {
namespace {

// The mark is compared with ids, not with created_at: an event that waited long before it arrived
// has an old created_at but a new id, and would be missed by its date. Ordering by id for the same
// reason lets the limit cut off the latest arrivals, which the next search then finds. IS NOT
// 'automation' also keeps prompts whose origin is null, which <> would drop.
std::vector<Prompt> prompts(db::Connection& db, const Project& project, bool is_interactive_only) {
  // The plus makes SQLite take the index of prompts.
  static const std::string statement =
      "SELECT o.session_id, o.body, s.actor_user, o.created_at, o.id,"
      " o.trust_class <> 'operator_authored'"
      " FROM observations o JOIN projects p ON p.id = o.project_id LEFT JOIN sessions s ON s.id = o.session_id"
      " WHERE +o.workspace_id = ?1 AND o.project_id = ?2 AND o.kind = 'user-prompt' AND o.id >= ?3"
      " AND (NOT ?4 OR s.origin IS NOT 'automation') AND " +
      project_settings::contributes("s.actor_user") + " ORDER BY o.id LIMIT ?5";
  // The columns are read by position: created_at is when it was said, the time within the id is
  // when it arrived, and the last column becomes is_doubtful.
  std::vector<Prompt> result;
  for (const db::Row& row :
       db.query(statement, project.scope.workspace, project.scope.project,
                first_after(project.prompts_until), is_interactive_only, News::most))
    result.push_back({row.get<Uuid>(0), row.get<std::string>(1),
                      row.get<std::optional<std::string>>(2), row.get<Micros>(3),
                      made_at(row.get<Uuid>(4)), row.get<bool>(5)});
  return result;
}

// Pages are dated by updated_at, which many can share, so a plain LIMIT might cut through a group
// with one date, and the next search, which asks for later dates only, would miss the rest. The
// subquery therefore takes the date of page number ?5 and lets in all up to that date: if pages
// 1999 to 2002 share it, 2002 come back. With fewer than 2000 pages it yields null, and COALESCE
// makes the condition true for each.
std::vector<Page> pages(db::Connection& db, const Project& project) {
  // The author is named only if no version at that path has another one; IS NOT makes a version
  // without an author count as different too. The three gaps are filled by the condition for live
  // pages, which is given parameter 4, the present time, and by the two approvers whose decisions
  // don't count.
  static const std::string statement = fmt::format(
      "WITH news AS (SELECT pg.* FROM pages pg"
      " WHERE pg.workspace_id = ?1 AND pg.project_id = ?2 AND {} AND pg.updated_at > ?3"
      " AND (pg.path GLOB '_rules/*' OR pg.path GLOB 'decisions/*' OR pg.path GLOB 'gotchas/*'"
      " OR pg.path GLOB 'procedures/*') AND pg.trust_class <> 'tool_result'"
      // What a model wrote and only a policy has seen is nobody's word, nor is what came without
      // its proposal: by a clone, or into a new database.
      " AND NOT (pg.trust_class = 'model_generated' AND"
      " COALESCE(json_extract(pg.frontmatter_json, '$.consolidated'), 0))"
      " AND (json_extract(pg.frontmatter_json, '$.auto_improve_proposal_id') IS NULL"
      " OR json_extract(pg.frontmatter_json, '$.generated.accepted') OR EXISTS ("
      " SELECT 1 FROM auto_improve_proposals a"
      " WHERE a.id = uuid(json_extract(pg.frontmatter_json, '$.auto_improve_proposal_id'))"
      " AND a.project_id = pg.project_id"
      " AND COALESCE(json_extract(a.decided_by_actor_json, '$.agent'), '') NOT IN ('{}', '{}'))))"
      " SELECT pg.path, pg.title, pg.body, pg.frontmatter_json,"
      " (SELECT 'user:' || u.username FROM users u WHERE u.id = pg.author_id AND NOT EXISTS"
      " (SELECT 1 FROM pages o WHERE o.workspace_id = ?1 AND o.project_id = ?2 AND o.path = pg.path"
      " AND o.author_id IS NOT pg.author_id)),"
      " pg.trust_class = 'operator_authored', pg.updated_at FROM news pg"
      " WHERE pg.updated_at <= COALESCE((SELECT updated_at FROM news ORDER BY updated_at LIMIT 1"
      " OFFSET ?5 - 1), pg.updated_at) ORDER BY pg.updated_at, pg.path",
      pages::live("pg", 4), proposals::approvers::on_schedule, proposals::approvers::on_request);
  // The order of the arguments must match the numbers in the statement: ?4 is the time for the
  // live condition, ?5 the number of pages.
  std::vector<Page> result;
  for (const db::Row& row : db.query(statement, project.scope.workspace, project.scope.project,
                                     project.pages_until, now_micros(), News::most))
    result.push_back({row.get<std::string>(0), row.get<std::string>(1), row.get<std::string>(2),
                      json::parse_or_null(row.get<std::string_view>(3)),
                      row.get<std::optional<std::string>>(4), row.get<bool>(5),
                      row.get<Micros>(6)});
  return result;
}

// Reads applies_to back from the JSON that add wrote. Anything but an array gives an empty list,
// and elements that are no strings are passed over: ["rust", 3] becomes just "rust".
std::vector<std::string> texts_in(std::string_view list) {
  std::vector<std::string> texts;
  const json::Value value = json::parse_or_null(list);
  if (!value.is_array()) return texts;
  for (const json::Value& text : value.get_array())
    if (text.is_string()) texts.emplace_back(text.get_string());
  return texts;
}

}  // namespace

// The parameter has no name since it only selects the overload. These words are stored in
// source_kind, and the statements here compare with 'prompt' and 'page' literally, so a changed
// name would need changed statements and rows.
const record::Names& names_of(Source) {
  using enum Source;
  static const record::Names names("ProfileSource",
                                   {{prompt, "prompt"}, {page, "page"}, {stack, "stack"}});
  return names;
}

// One checkout that contributes is enough to list the project; whose prompts in it count is
// decided in prompts by project_settings::contributes. A project without a row of marks gets 0 for
// both, so its search starts with the oldest.
std::vector<Project> contributing_projects(db::Connection& db) {
  std::vector<Project> projects;
  for (const db::Row& row : db.query(
           "SELECT p.workspace_id, p.id, w.name, p.name, COALESCE(m.observations_until, 0),"
           " COALESCE(m.pages_until, 0) FROM projects p JOIN workspaces w ON w.id = p.workspace_id"
           " LEFT JOIN profile_harvest_marks m ON m.workspace_id = p.workspace_id"
           " AND m.project_id = p.id"
           " WHERE p.profile_contribute = 1 OR EXISTS (SELECT 1 FROM checkout_settings"
           "   WHERE project_id = p.id AND profile_contribute = 1) ORDER BY w.name, p.name")) {
    Project project{{row.get<Uuid>(0), row.get<Uuid>(1)},
                    row.get<std::string>(2),
                    row.get<std::string>(3),
                    row.get<Micros>(4),
                    row.get<Micros>(5)};
    if (!project_names::is_reserved(project.name) && project.name != project_names::scratch)
      projects.push_back(std::move(project));
  }
  return projects;
}

// Only prompts and pages have a mark. The stack is read as it is now at each search, and add keeps
// it from counting as new while its statement stays the same.
News news(db::Connection& db, const Project& project, bool is_interactive_only) {
  return {prompts(db, project, is_interactive_only), pages(db, project),
          stack_of(db, project.scope)};
}

// The marks are written last, so an error before that leaves them where they were and the same
// news is read again. The project must already carry the new marks, as nothing here derives them
// from the evidence.
int add(db::Connection& db, const Project& project, const std::vector<Evidence>& found,
        const std::vector<Page>& read) {
  // Runs over the pages that were read, not over those with findings, so that a page which no
  // longer states anything loses its rows too.
  for (const Page& page : read) {
    const std::string reference = "page:" + page.path;
    const auto now = std::ranges::find(found, reference, &Evidence::reference);
    // Without a finding the quote is bound as null, and IS NOT NULL then matches each row that has
    // a quote. With one, a row with the same quote survives, which lets the insert below find its
    // old topic: a page that said "use tabs" and now says "use spaces" loses the first row before
    // it gets the second.
    db.run("DELETE FROM profile_candidates WHERE workspace_id = ?1 AND project_id = ?2"
           " AND source_kind = 'page' AND source_ref = ?3 AND quote IS NOT ?4",
           project.scope.workspace, project.scope.project, reference,
           now == found.end() ? std::nullopt : std::optional(now->quote));
  }
  // Counts rows that the insert below adds or changes. The update after it, which only settles
  // doubt and wording, is left out.
  int count = 0;
  // A source has one row for each topic, and a later observed_at is needed to replace it. Doubtful
  // words never replace a row without doubt: if one from time 100 has none, "pasted" words from
  // time 200 leave it alone. The insert doesn't touch the doubt of a row that exists; for prompts
  // the second statement does, if the quote is the same and either the row was 'unread' or the new
  // finding has no doubt.
  for (const Evidence& each : found) {
    // A model may have thought about it for minutes.
    constexpr std::string_view of_session = "session:";
    const auto session = each.reference.starts_with(of_session)
                             ? Uuid::parse(std::string_view(each.reference).substr(of_session.size()))
                             : std::nullopt;
    // Evidence of a session that has gone in the meantime is neither stored nor counted. Pages and
    // stacks have no session and pass.
    if (session && !sources::has(db, project.scope, *session)) continue;
    // Whoever says the same again says so now. A page that is saved again, or a stack, says nothing
    // new. Words that are read again stay with the topic that they had: another model words them in
    // another way, and what became of their entry, edited or forgotten, hangs on the topic.
    count += db.run(
        "INSERT INTO profile_candidates (workspace_id, project_id, source_kind, source_ref,"
        " topic_key, category, statement, quote, applies_to, observed_at, contributor, generality,"
        " confidence, doubt) VALUES (?1, ?2, ?3, ?4, COALESCE((SELECT topic_key FROM profile_candidates"
        "  WHERE workspace_id = ?1 AND project_id = ?2 AND source_kind = ?3 AND source_ref = ?4"
        "  AND quote = ?8 ORDER BY id LIMIT 1), ?5), ?6, ?7, ?8, ?9, ?10, ?11, ?12, ?13, NULLIF(?14, ''))"
        " ON CONFLICT (workspace_id, project_id, source_kind, source_ref, topic_key) DO UPDATE SET"
        " category = excluded.category, statement = excluded.statement, quote = excluded.quote,"
        " applies_to = excluded.applies_to, observed_at = excluded.observed_at,"
        " contributor = excluded.contributor, generality = excluded.generality,"
        " confidence = excluded.confidence WHERE excluded.observed_at > observed_at"
        " AND (source_kind = 'prompt' OR excluded.statement <> statement) AND (excluded.doubt IS NULL OR doubt IS NOT NULL)",
        project.scope.workspace, project.scope.project, record::name(each.source), each.reference,
        each.topic, each.category, each.statement, each.quote,
        json::write(record::to_json(each.applies_to)), each.observed_at, each.contributor,
        each.is_general ? "general" : "project", each.confidence, each.doubt);
    // Found once more, or now surely somebody's own. Models used to word them.
    if (each.source == Source::prompt)
      db.run("UPDATE profile_candidates SET doubt = NULLIF(?5, ''), statement = ?6 WHERE workspace_id = ?1 AND project_id = ?2"
             " AND source_kind = 'prompt' AND source_ref = ?3 AND quote = ?4 AND (doubt = 'unread' OR ?5 = '')",
             project.scope.workspace, project.scope.project, each.reference, each.quote, each.doubt, each.statement);
  }
  // What a clock that was ahead has dated is read again, and hides nothing that is said later.
  const Micros newest = made_at(Uuid::generate());
  // MAX keeps a mark from moving back when another search has already gone further: with 450
  // stored, a project that comes with 400 changes nothing. Prompts are held to the time within a
  // fresh id, as their arrival is read from ids too, and pages to the clock.
  db.run(
      "INSERT INTO profile_harvest_marks (workspace_id, project_id, observations_until,"
      " pages_until) VALUES (?1, ?2, ?3, ?4) ON CONFLICT (workspace_id, project_id) DO UPDATE SET"
      " observations_until = MAX(observations_until, excluded.observations_until),"
      " pages_until = MAX(pages_until, excluded.pages_until)",
      project.scope.workspace, project.scope.project, std::min(project.prompts_until, newest),
      std::min(project.pages_until, now_micros()));
  return count;
}

// Affects all projects at once, whereas end_search settles one at a time. Without their rows the
// marks read as 0 in contributing_projects.
void forget_marks(db::Connection& db) {
  db.run("DELETE FROM profile_harvest_marks");
  // Rows with a doubt of their own keep it, and so are not touched by end_search. all shows
  // 'unread' as no doubt, so profiles keep their evidence while the search runs. Pages need no
  // such sign, because add removes what they no longer state.
  db.run("UPDATE profile_candidates SET doubt = 'unread' WHERE source_kind = 'prompt' AND doubt IS NULL");
}

// Of sessions whose events have been cleared away nobody can say more than before.
void end_search(db::Connection& db, const Project& project) {
  // Call it only when the whole project has been searched, as prompts not yet reached would lose
  // their rows here. A reference begins with "session:", eight characters, so the id starts at the
  // ninth.
  db.run("DELETE FROM profile_candidates WHERE workspace_id = ?1 AND project_id = ?2 AND doubt = 'unread' AND EXISTS ("
         " SELECT 1 FROM observations WHERE session_id = uuid(substr(source_ref, 9)) AND kind = 'user-prompt')",
         project.scope.workspace, project.scope.project);
  // Must follow the deletion: what is still 'unread' now belongs to sessions without prompts, and
  // it goes back to having no doubt. The other way round nothing would be left to delete.
  db.run("UPDATE profile_candidates SET doubt = NULL WHERE workspace_id = ?1 AND project_id = ?2 AND doubt = 'unread'",
         project.scope.workspace, project.scope.project);
}

// A prompt belongs to whoever owns its session now, other evidence to the stored contributor, and
// that same person is asked about in contributes. The join with sessions is a left one so that
// pages and stacks stay; prompts without a session are then dropped by the WHERE.
std::vector<Known> all(db::Connection& db) {
  // With the newest first, the limit drops the oldest.
  constexpr int most = 20000;
  std::vector<Known> evidence;
  // Sessions may change their owner: the first account gets what there was before it.
  static const std::string statement =
      "SELECT c.source_kind, c.source_ref, c.topic_key, c.category, c.statement, c.quote,"
      " c.applies_to, c.observed_at, CASE c.source_kind WHEN 'prompt' THEN s.actor_user"
      " ELSE c.contributor END, c.generality = 'general', c.confidence, p.id,"
      " w.name, w.name || '/' || p.name, p.access_mode = 'restricted', COALESCE(NULLIF(c.doubt, 'unread'), '')"
      " FROM profile_candidates c"
      " JOIN projects p ON p.id = c.project_id JOIN workspaces w ON w.id = c.workspace_id"
      " LEFT JOIN sessions s ON c.source_kind = 'prompt'"
      " AND s.id = uuid(substr(c.source_ref, 9))"
      " WHERE (c.source_kind <> 'prompt' OR s.id IS NOT NULL)"
      " AND (c.source_kind <> 'page' OR EXISTS (SELECT 1 FROM pages pg WHERE pg.is_latest = 1"
      "  AND pg.workspace_id = c.workspace_id AND pg.project_id = c.project_id"
      "  AND pg.path = substr(c.source_ref, 6))) AND " +
      project_settings::contributes("CASE c.source_kind WHEN 'prompt' THEN s.actor_user ELSE c.contributor END") +
      " ORDER BY c.observed_at DESC, c.id DESC LIMIT ?1";
  for (const db::Row& row : db.query(statement, most)) {
    // The inner braces fill the Evidence part, the values after them the fields that Known adds.
    // Doubt comes from the last column, 15, which is why the numbers are not in order.
    evidence.push_back({{.source = record::parse<Source>(row.get<std::string_view>(0)),
                         .reference = row.get<std::string>(1),
                         .topic = row.get<std::string>(2),
                         .category = row.get<std::string>(3),
                         .statement = row.get<std::string>(4),
                         .quote = row.get<std::string>(5),
                         .applies_to = texts_in(row.get<std::string_view>(6)),
                         .observed_at = row.get<Micros>(7),
                         .contributor = row.get<std::optional<std::string>>(8),
                         .is_general = row.get<bool>(9),
                         .confidence = row.get<double>(10),
                         .doubt = row.get<std::string>(15)},
                        row.get<Uuid>(11),
                        row.get<std::string>(12),
                        row.get<std::string>(13),
                        row.get<bool>(14)});
  }
  return evidence;
}

// The label has the form that all gives as project_label, such as "home/site". A project that has
// been renamed is therefore not found under its old label, and what came from it counts as taken
// back.
bool is_taken_back(db::Connection& db, std::string_view project_label, std::string_view reference,
                   bool is_for_everybody) {
  // The first half asks for a project that still vouches for the evidence, so a missing one, one
  // that no longer contributes, and a restricted one where the entry is for everybody all give
  // true. The second half concerns sessions only.
  static const std::string statement =
      "SELECT NOT EXISTS (SELECT 1 FROM projects p JOIN workspaces w ON w.id = p.workspace_id"
      "  WHERE w.name || '/' || p.name = ?1 AND " +
      project_settings::contributes("(SELECT actor_user FROM sessions WHERE id = uuid(substr(?2, 9)))") +
      "  AND (NOT ?3 OR p.access_mode <> 'restricted'))"
      " OR (?2 GLOB 'session:*' AND NOT EXISTS (SELECT 1 FROM sessions"
      " WHERE id = uuid(substr(?2, 9))))";
  return db.value<bool>(statement, project_label, reference, is_for_everybody);
}

}  // namespace orvane::profile_evidence
