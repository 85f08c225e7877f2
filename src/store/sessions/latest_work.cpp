/*
 * Finds out from stored observations which sessions worked last in a project and how that work was
 * left. `recently_active` lists them, newest first, and `unfinished_work` and `has_successor` walk
 * that list until one session decides the answer. `request_before` looks for the words that
 * explain a session which was only asked to go on. The handoff part decides when a turn counts as
 * over, and a change there reaches both the list and the sequels.
 */
#include "store/sessions/latest_work.h"

#include <algorithm>
#include <fmt/format.h>
#include <unordered_set>

#include "core/directory_path.h"
#include "core/observation_text.h"
#include "core/prompts.h"
#include "store/clock.h"
#include "store/sessions/observations.h"

namespace orvane::sessions {
namespace {

// Of those that are at work in a project at once; an agent that starts waits for this.
constexpr std::int64_t most_sessions = 50;

// When the turn was over in which the agent began a handoff.
std::string end_of_its_turn(std::string_view handoff) {
  // With a handoff at 11 and stops at 13 and 16 this is 13; without a later stop it is 11.
  // `handoff` goes into the SQL as text, so it must be a table name or alias.
  return fmt::format(
      "COALESCE((SELECT MIN(created_at) FROM observations WHERE session_id = {0}.from_session_id"
      " AND kind = 'stop' AND created_at > {0}.created_at), {0}.created_at)",
      handoff);
}

// An unknown directory on either side does not rule a session out. Otherwise the viewer must be in
// the session's directory or below it: from /opt/src one finds work in /opt.
bool is_here(const Activity& activity, const std::optional<std::string>& directory) {
  return !directory || !activity.directory || is_within(*directory, *activity.directory);
}

}  // namespace

std::vector<Activity> recently_active(db::Connection& db, const Scope& project,
                                      const OwnerVisibility& viewer, Micros since, std::int64_t limit) {
  // Walks back from now and stops with the last session that is wanted. To group all observations
  // since then by their session takes a hundred times as long in a busy project.
  static const std::string newest_first = fmt::format(
      "SELECT session_id, created_at FROM observations INDEXED BY idx_observations_project_created"
      " WHERE workspace_id = ?1 AND project_id = ?2 AND created_at BETWEEN ?3 AND ?4 AND {}"
      " ORDER BY created_at DESC",
      observations::is_activity);
  // An end counts if no work followed it, in whichever project. For the answer, the first subquery
  // takes what came next after the last prompt in this project: a prompt here at 1 and a stop
  // elsewhere at 2 give true. If nothing came next, or there is no prompt here, the session's
  // latest prompt or stop decides, and 0 stands for neither.
  static const std::string details = fmt::format(
      "SELECT s.agent_kind, s.cwd, s.ended_at IS NOT NULL AND NOT EXISTS (SELECT 1 FROM observations"
      "   WHERE session_id = s.id AND created_at > s.ended_at AND {}),"
      " EXISTS (SELECT 1 FROM handoffs h WHERE h.from_session_id = s.id AND h.workspace_id = ?1"
      "   AND h.project_id = ?2 AND {}), s.origin IS NOT NULL,"
      " COALESCE((SELECT kind = 'stop' FROM observations WHERE session_id = s.id"
      "   AND kind IN ('user-prompt', 'stop') AND (created_at, rowid) > (SELECT created_at, rowid"
      "     FROM observations WHERE session_id = s.id AND +project_id = ?2 AND kind = 'user-prompt'"
      "     ORDER BY created_at DESC, rowid DESC LIMIT 1) ORDER BY created_at, rowid LIMIT 1),"
      "   (SELECT kind = 'stop' FROM observations WHERE session_id = s.id"
      "   AND kind IN ('user-prompt', 'stop') ORDER BY created_at DESC, rowid DESC LIMIT 1), 0)"
      " FROM sessions s WHERE s.id = ?3 AND {}",
      observations::is_work, tells_latest_work("h"), visible_to_owner("s.actor_user", 4));
  std::vector<Activity> active;
  std::unordered_set<Uuid> seen;
  // Times slightly ahead of this clock are let in; one far ahead would otherwise head the list
  // until its time came.
  db::Rows observations = db.query(newest_first, project.workspace, project.project, since,
                                   now_micros() + clock::longest_skew);
  while (std::ssize(active) < limit && observations.next()) {
    const auto session = observations.row().get<Uuid>(0);
    // Rows come newest first, so the first one of a session holds its `last_at`, and older ones
    // need no second look at the details.
    if (!seen.insert(session).second) continue;
    db::Rows found = db.query(details, project.workspace, project.project, session, viewer.sees_all,
                              viewer.owner);
    // A session hidden from the viewer takes no place in `limit`, but stays in `seen`, so it is
    // looked up once.
    if (!found.next()) continue;
    const db::Row& row = found.row();
    active.push_back({.session = session,
                      .agent = record::parse<AgentKind>(row.get<std::string_view>(0)),
                      .directory = row.get<std::optional<std::string>>(1),
                      .last_at = observations.row().get<Micros>(1),
                      .has_ended = row.get<bool>(2),
                      .is_handed_off = row.get<bool>(3),
                      .is_automated = row.get<bool>(4),
                      .is_answered = row.get<bool>(5)});
  }
  return active;
}

ActivityEntry ActivityEntry::of(const Activity& activity) {
  return {.session_id = activity.session.text(),
          .agent_kind = activity.agent,
          .cwd = activity.directory,
          .last_activity_at = rfc3339(activity.last_at),
          .ended = activity.has_ended,
          .handed_off = activity.is_handed_off};
}

const record::Table& ActivityEntry::table() {
  using A = ActivityEntry;
  static const auto table = record::Table::of<A>("SessionActivity", {
      record::required<&A::session_id>("session_id"),
      record::required<&A::agent_kind>("agent_kind"),
      record::optional<&A::cwd>("cwd"),
      record::required<&A::last_activity_at>("last_activity_at"),
      record::required<&A::ended>("ended"),
      record::required<&A::handed_off>("handed_off"),
      record::optional<&A::current>("current").left_out(),
  });
  return table;
}

std::optional<Activity> unfinished_work(db::Connection& db, const Outlook& outlook, Micros now) {
  // The limit counts sessions before the checks below: if the newest 50 are all elsewhere, the
  // answer is nothing.
  for (Activity& latest : recently_active(db, outlook.project, outlook.viewer, now - recent_activity,
                                          most_sessions)) {
    if (latest.session == outlook.session || latest.is_automated || !is_here(latest, outlook.directory) ||
        !has_work(db, latest.session))
      continue;
    // The first session that passes decides, finished or not. Going on from here would offer work
    // that newer work has overtaken.
    return latest.has_ended || latest.is_handed_off ? std::nullopt : std::optional(std::move(latest));
  }
  return std::nullopt;
}

bool has_successor(db::Connection& db, const Session& session, Micros now) {
  const auto key = [](const std::optional<std::string>& path) { return directory_key(path.value_or("")); };
  for (const Activity& latest : recently_active(db, session.scope, {.owner = session.owner},
                                                now - recent_activity, most_sessions)) {
    // Sessions listed before this one were active later; those after it cannot be successors.
    if (latest.session == session.id) return false;
    // Unlike `is_here` this wants the same directory, not one above it. A session that is still
    // open is passed over, and the search goes on.
    if (latest.has_ended && !latest.is_automated &&
        (!session.directory || key(latest.directory) == key(session.directory)))
      return true;
  }
  return false;
}

std::optional<std::string> request_before(db::Connection& db, const Session& session) {
  constexpr std::size_t most_few_words = 3;  // requests
  db::Rows given = db.query(
      "SELECT id, COALESCE(NULLIF((SELECT group_concat(value, '; ') FROM json_each(next_steps)), ''), summary)"
      " FROM handoffs WHERE accepted_by_session = ?1 AND manual AND state = 'accepted'"
      " ORDER BY accepted_at DESC LIMIT 1",
      session.id);
  if (given.next()) {
    // What was asked after the handoff wins over its text. Either way earlier prompts are not
    // searched.
    auto sequel = sequel_of(db, given.row().get<Uuid>(0), {.owner = session.owner});
    return sequel ? std::move(sequel->last_request) : given.row().get<std::string>(1);
  }
  std::vector<std::string> few_words;  // the newest first
  const auto told = [&](std::string requests) {
    // The oldest is at the back, so the short requests are added in the order in which they were
    // made.
    for (; !few_words.empty(); few_words.pop_back()) requests = with_next_request(requests, few_words.back());
    return requests;
  };
  // `IS` lets a missing directory or owner match another missing one, where `=` would drop such
  // rows.
  for (const db::Row& row : db.query(
           "SELECT o.title, o.body FROM observations o INDEXED BY idx_observations_prompts"
           " JOIN sessions s ON s.id = o.session_id WHERE o.project_id = ?1 AND o.kind = 'user-prompt'"
           " AND o.created_at BETWEEN ?2 AND ?3 AND s.id <> ?4 AND s.cwd IS ?5 AND s.actor_user IS ?6"
           " AND s.origin IS NULL ORDER BY o.id DESC",
           session.scope.project, session.started_at - recent_activity, session.started_at, session.id,
           session.directory, session.owner)) {
    auto request = row.get<std::string>(1);
    if (request.empty()) request = row.get<std::string>(0);
    if (is_noise_prompt(request) || refers_to_earlier_prompt(request)) continue;
    if (!is_few_words(request)) return told(std::move(request));
    // Once three are kept, older short ones are passed over, but the search for a fuller request
    // goes on. Reading back c, b and then the full a gives a, followed by b and c.
    if (few_words.size() < most_few_words) few_words.push_back(std::move(request));
  }
  if (few_words.empty()) return std::nullopt;
  std::string first = std::move(few_words.back());
  // It must leave the list before `told` runs, which would append the moved-from string.
  few_words.pop_back();
  return told(std::move(first));
}

// --- Handoffs and what came after them -------------------------------------------------------------

std::string tells_latest_work(std::string_view handoff) {
  // For a manual handoff at 11 whose turn stops at 13, a prompt at 12 is still covered, and one at
  // 14 makes this false, in whichever project. For another handoff, work in its project is enough
  // if it is strictly later than the handoff.
  return fmt::format(
      "NOT EXISTS (SELECT 1 FROM observations WHERE session_id = {0}.from_session_id"
      " AND created_at > {0}.created_at"
      " AND CASE WHEN {0}.manual THEN kind = 'user-prompt' AND created_at > {1}"
      "   ELSE {2} AND project_id = {0}.project_id END)",
      handoff, end_of_its_turn(handoff), observations::is_work);
}

const record::Table& Sequel::table() {
  static const auto table = record::Table::of<Sequel>("HandoffSequel", {
      record::required<&Sequel::requests>("requests"),
      record::required<&Sequel::last_request>("last_request"),
      record::required<&Sequel::is_answered>("answered"),
  });
  return table;
}

std::optional<Sequel> sequel_of(db::Connection& db, const Uuid& handoff, const OwnerVisibility& viewer) {
  // A handoff that is unknown, not manual or hidden from the viewer gives no rows, and so no
  // sequel.
  static const std::string sql = fmt::format(
      "SELECT o.kind, o.title, o.body FROM handoffs h JOIN sessions s ON s.id = h.from_session_id"
      " JOIN observations o ON o.session_id = s.id AND o.kind IN ('user-prompt', 'stop')"
      " WHERE h.id = ?1 AND h.manual AND o.created_at > {} AND {} ORDER BY o.created_at, o.rowid",
      end_of_its_turn("h"), visible_to_owner("s.actor_user", 2));
  Sequel sequel{};
  for (const db::Row& row : db.query(sql, handoff, viewer.sees_all, viewer.owner)) {
    const auto title = row.get<std::string>(1);
    if (row.get<std::string_view>(0) == "stop") {
      // The last stop or counted request decides: requests at 14 and 15 and a normal stop at 16
      // give two requests, the one at 15 as the last, answered.
      sequel.is_answered = observation_text::is_normal_stop(title);
      continue;
    }
    auto request = row.get<std::string>(2);
    if (request.empty()) request = title;
    if (is_noise_prompt(request)) continue;
    ++sequel.requests;
    sequel.last_request = std::move(request);
    sequel.is_answered = false;
  }
  return sequel.requests > 0 ? std::optional(std::move(sequel)) : std::nullopt;
}

}  // namespace orvane::sessions
