/*
 * Keeps handoffs in the SQL table handoffs and decides who gets which. A handoff is written by
 * begin(), for an agent, or by leave(), for a session, and both then expire what the new one
 * replaces. next_for() and next_elsewhere() only look; accept() changes the state to accepted,
 * after can_accept() has agreed. The conditions are pieces of SQL that expect the table under the
 * alias h and get the number of their time parameter, so the order of the bound values must fit
 * the text. Times come from callers and may be wrong, so dates too far ahead are treated apart.
 * Changes made here go to the audit log through audit::record.
 */
#include "store/sessions/handoffs.h"

#include <fmt/format.h>

#include "base/json.h"
#include "base/text.h"
#include "core/directory_path.h"
#include "core/page_path.h"
#include "store/clock.h"
#include "store/people/audit_log.h"
#include "store/sessions/observations.h"
#include "store/sessions/sessions.h"

namespace orvane {

const record::Names& names_of(HandoffState) {
  // These words are what the state column holds. The statements below spell them out as literals,
  // so a changed word must be changed there and in stored rows as well.
  static const record::Names names("HandoffState", {
      {HandoffState::open, "open"},
      {HandoffState::accepted, "accepted"},
      {HandoffState::expired, "expired"},
  });
  return names;
}

namespace handoffs {
namespace {

// leave() adds its lines about other sessions before the text is cut to this size, so they are the
// first to go when a summary is very long.
constexpr std::size_t most_bytes = 16384;  // of one text
constexpr std::size_t most_items = 256;

// Whoever did nothing for so long is taken to have stopped, though the session never ended.
constexpr Micros rest = 600 * micros_per_second;

// One server runs at a time. What was given before may have been lost with the one before it.
const Micros server_began = now_micros();

// Agents that are opened at once, in several windows, don't take it from each other.
constexpr Micros moment = 5 * micros_per_second;

// The handoff was given, until a time, to a session that was asked for nothing before or since, and nobody has
// left another one there. One that takes a handoff by itself has just been asked to.
std::string is_unused(int time) {
  // The minute before the delivery counts as use, since the request that led to it may be noted
  // first: for a delivery at 12:00:00, activity at 11:59:30 makes the handoff used, and activity
  // at 11:58:30 doesn't. Without a receiving session there is nothing to check, so such a handoff
  // stays taken. IS compares the directories so that two missing ones are equal.
  return fmt::format(
      "(h.state = 'accepted' AND h.accepted_by_session IS NOT NULL AND h.accepted_at < ?{}"
      " AND NOT EXISTS (SELECT 1 FROM observations WHERE session_id = h.accepted_by_session"
      "   AND created_at > h.accepted_at - {} AND {})"
      " AND NOT EXISTS (SELECT 1 FROM handoffs later WHERE later.workspace_id = h.workspace_id"
      "   AND later.project_id = h.project_id AND later.created_at > h.created_at"
      "   AND later.cwd IS h.cwd))",
      time, 60 * micros_per_second, observations::is_activity);
}

// The agent that left the handoff has done something a moment before the time of the parameter.
std::string at_work(int now) {
  // Ten minutes of silence end this, even if the session was never closed. Observations of any
  // kind count here, not just activity. The upper bound keeps a note dated far ahead from making
  // its session look busy until that time comes. A handoff without a session is never at work.
  return fmt::format(
      "EXISTS (SELECT 1 FROM sessions s WHERE s.id = h.from_session_id AND s.ended_at IS NULL"
      " AND EXISTS (SELECT 1 FROM observations WHERE session_id = s.id"
      "   AND created_at > ?{0} - {1} AND created_at <= ?{0} + {2}))",
      now, rest, clock::longest_skew);
}

// By a clock that was ahead. Whatever was left since is newer.
std::string is_misdated(int now) {
  return fmt::format("h.created_at > ?{} + {}", now, clock::longest_skew);
}

// from_row() reads these columns by position, so both must change together. The text ends inside
// its WHERE clause: callers go on with AND and number their own parameters from ?3.
constexpr std::string_view selection =
    "SELECT h.id, h.workspace_id, h.project_id, h.from_agent, h.from_session_id, h.cwd,"
    " h.owner_user, h.summary, h.open_questions, h.next_steps, h.files_touched, h.manual, h.state,"
    " h.created_at, h.to_agent, h.accepted_by, h.accepted_by_session, h.accepted_by_user,"
    " h.accepted_at FROM handoffs h WHERE h.workspace_id = ?1 AND h.project_id = ?2";

std::vector<std::string> items_of(std::string_view stored) {
  std::vector<std::string> items;
  record::type_of<decltype(items)>().read(json::parse(stored), &items, record::Source::json);
  return items;
}

// Items past the limit are dropped and long ones are cut, without an error: of 300 items the first
// 256 are kept. The result is the JSON text that items_of() reads back.
std::string stored(const std::vector<std::string>& items) {
  json::Array array;
  for (const std::string& item : items) {
    if (array.size() == most_items) break;
    array.emplace_back(text::shortened(item, most_bytes));
  }
  return json::write(array);
}

std::optional<AgentKind> agent_of(const std::optional<std::string>& name) {
  return name ? std::optional(parse_agent_kind(*name)) : std::nullopt;
}

// The numbers are the places of the columns in selection, from 0 to 18. Sender, directory and
// receiver may be null in the table and stay empty here.
Handoff from_row(const db::Row& row) {
  Handoff handoff;
  handoff.id = row.get<Uuid>(0);
  handoff.scope = {row.get<Uuid>(1), row.get<Uuid>(2)};
  handoff.from_agent = parse_agent_kind(row.get<std::string_view>(3));
  handoff.from_session = row.get<std::optional<Uuid>>(4);
  handoff.directory = row.get<std::optional<std::string>>(5);
  handoff.owner = row.get<std::optional<std::string>>(6);
  handoff.summary = row.get<std::string>(7);
  handoff.open_questions = items_of(row.get<std::string_view>(8));
  handoff.next_steps = items_of(row.get<std::string_view>(9));
  handoff.files_touched = items_of(row.get<std::string_view>(10));
  handoff.is_manual = row.get<bool>(11);
  handoff.state = record::parse<HandoffState>(row.get<std::string_view>(12));
  handoff.created_at = row.get<Micros>(13);
  handoff.to_agent = agent_of(row.get<std::optional<std::string>>(14));
  handoff.accepted_by = agent_of(row.get<std::optional<std::string>>(15));
  handoff.accepted_by_session = row.get<std::optional<Uuid>>(16);
  handoff.accepted_by_owner = row.get<std::optional<std::string>>(17);
  handoff.accepted_at = row.get<std::optional<Micros>>(18);
  return handoff;
}

void note(db::Connection& db, std::string_view op, const Scope& scope, Micros now) {
  audit::record(db, {.op = op, .workspace = scope.workspace, .project = scope.project}, now);
}

std::optional<std::string> stored_directory(const NewHandoff& handoff) {
  if (!handoff.directory) return std::nullopt;
  // Other statements compare cwd with this result as plain text, so a directory has to pass
  // through here before it is written or looked for. That is how "/srv/" and "/srv" meet. No
  // directory at all stays null, which is different from the root.
  return handoff.directory->empty() ? "/" : with_plain_slashes(*handoff.directory);
}

void write(db::Connection& db, const Uuid& id, const NewHandoff& handoff, bool is_manual,
           Micros now) {
  // With an id that exists, only the directory, the texts and the date are replaced; scope,
  // sender, owner, manual and state stay as they were. The state isn't among the inserted columns,
  // so a new row gets the default of the table.
  db.run(
      "INSERT INTO handoffs (id, workspace_id, project_id, from_session_id, from_agent, cwd,"
      " summary, open_questions, next_steps, files_touched, created_at, owner_user, manual)"
      " VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12, ?13)"
      " ON CONFLICT (id) DO UPDATE SET cwd = excluded.cwd, summary = excluded.summary,"
      " open_questions = excluded.open_questions, next_steps = excluded.next_steps,"
      " files_touched = excluded.files_touched, created_at = excluded.created_at",
      id, handoff.scope.workspace, handoff.scope.project, handoff.from_session,
      record::name(handoff.from_agent), stored_directory(handoff),
      text::shortened(handoff.summary, most_bytes), stored(handoff.open_questions),
      stored(handoff.next_steps), stored(handoff.files_touched), now, handoff.owner, is_manual);
}

// When the session got its last one. What had waited until then is for others.
Micros last_given(db::Connection& db, const std::optional<Uuid>& session) {
  // Deliveries dated later than the present clock are left out, or one made while the clock was
  // ahead would keep the session from getting anything until then. MAX over no rows is null, which
  // becomes 0, and so does a missing session: then a handoff of any age counts as newer.
  return db
      .value<std::optional<Micros>>(
          "SELECT MAX(accepted_at) FROM handoffs WHERE accepted_by_session = ?1"
          " AND state = 'accepted' AND accepted_at <= ?2",
          session, now_micros())
      .value_or(0);
}

bool may_be_lost(db::Connection& db, const Handoff& handoff, const Receiver& receiver) {
  // The receiver must have a session, or a missing one would equal a missing one. One prompt or
  // stop since the delivery is still the first turn; with the second, say a prompt and its stop,
  // the session has gone on without the handoff. The query comes last, as the cheap checks settle
  // most of it.
  return handoff.state == HandoffState::accepted && receiver.session &&
         handoff.accepted_by_session == receiver.session && handoff.accepted_at < server_began &&
         db.value<bool>("SELECT COUNT(*) < 2 FROM observations WHERE session_id = ?1"
                        " AND created_at > ?2 AND kind IN ('user-prompt', 'stop')",
                        receiver.session, handoff.accepted_at);
}

// Whether the handoff is for whoever works where the receiver does.
bool is_for(const Handoff& handoff, const Receiver& receiver) {
  // One that an agent began is for the whole project. For the others an unknown directory on
  // either side fits, and otherwise the receiver must be in that directory or below: what was left
  // in /srv/api reaches /srv/api/src, but not /srv/apis.
  return handoff.is_manual || !handoff.directory || !receiver.directory ||
         is_within(*receiver.directory, *handoff.directory);
}

// The query finds what waits and puts it in order: those that agents began, then the newest, with
// dates too far ahead last. In its condition AND binds before OR, so the checks for a busy sender
// and for the latest work are for those that sessions left. The loop then takes the first row that
// suits the receiver, or with for_receiver false the first that doesn't.
std::optional<Handoff> first_waiting(db::Connection& db, const Receiver& receiver, Micros now,
                                     bool for_receiver) {
  // Of those that were given only the last ones are looked at: a project has thousands.
  static const std::string sql = fmt::format(
      "{} AND h.id IN (SELECT id FROM handoffs"
      "     WHERE workspace_id = ?1 AND project_id = ?2 AND state = 'open' UNION ALL"
      "   SELECT id FROM (SELECT * FROM handoffs WHERE workspace_id = ?1 AND project_id = ?2"
      "     ORDER BY created_at DESC LIMIT 20) h WHERE {})"
      " AND {} AND (h.manual = 1 OR NOT {} AND {})"
      " AND (?6 IS NULL OR h.from_session_id IS NOT ?6) AND h.created_at > ?7"
      " ORDER BY h.manual DESC, {}, h.created_at DESC, h.id DESC",
      selection, is_unused(8), visible_to_owner("h.owner_user", 3), at_work(5),
      sessions::tells_latest_work("h"), is_misdated(5));
  const auto unfinished = sessions::unfinished_work(db, receiver.outlook(), now);
  for (const db::Row& row :
       db.query(sql, receiver.scope.workspace, receiver.scope.project,
                receiver.visibility.sees_all, receiver.visibility.owner, now, receiver.session,
                last_given(db, receiver.session), now - moment)) {
    Handoff handoff = from_row(row);
    // leave() dates a handoff by the last work of its session, so an equal time means that it
    // covers that work. If the unfinished work ended at 10:00, a handoff of 10:00 passes; after
    // another prompt at 10:05 it is too old. Handoffs that agents began skip this test.
    const bool is_latest =
        handoff.is_manual || (!receiver.from_conversation &&
                              (!unfinished || unfinished->last_at <= handoff.created_at));
    // One that an agent began passes both tests, so it never comes out when for_receiver is false.
    if ((is_latest && is_for(handoff, receiver)) == for_receiver) return handoff;
  }
  return std::nullopt;
}

// When the session last did something in the project.
Micros last_work(db::Connection& db, const NewHandoff& handoff, Micros now) {
  // The unary plus keeps SQLite from choosing an index on these two columns, which leaves it to
  // search by session. Without any activity the handoff is dated now, and work dated ahead is
  // brought back to now.
  static const std::string sql = fmt::format(
      "SELECT MAX(created_at) FROM observations WHERE session_id = ?1 AND +workspace_id = ?2"
      " AND +project_id = ?3 AND {}",
      observations::is_activity);
  const auto last = db.value<std::optional<Micros>>(sql, handoff.from_session, handoff.scope.workspace,
                                                    handoff.scope.project);
  return std::min(last.value_or(now), now);
}

// Must run after the accepted row has changed its state, or that row would expire too. It takes
// what the same owner's sessions left in the receiver's directory or above it, up to the date of
// the accepted one. Those with dates too far ahead go as well, since their age can't be told,
// while senders still at work keep theirs.
void expire_outdated(db::Connection& db, const Handoff& accepted, const Receiver& receiver,
                     Micros now) {
  static const std::string sql = fmt::format(
      "SELECT h.id, h.cwd FROM handoffs h WHERE h.workspace_id = ?1 AND h.project_id = ?2"
      " AND h.state = 'open' AND h.manual = 0 AND h.owner_user IS ?3"
      " AND (h.created_at <= ?4 OR {}) AND NOT {}",
      is_misdated(5), at_work(5));
  const auto& directory = receiver.directory ? receiver.directory : accepted.directory;
  // The ids are gathered first, so that the table doesn't change under the query that is still
  // reading it.
  std::vector<Uuid> outdated;
  for (const db::Row& row : db.query(sql, accepted.scope.workspace, accepted.scope.project,
                                     accepted.owner, accepted.created_at, now)) {
    const auto left_in = row.get<std::optional<std::string>>(1);
    // An unknown directory on either side counts as the same place, as in is_for().
    if (!directory || !left_in || is_within(*directory, *left_in))
      outdated.push_back(row.get<Uuid>(0));
  }
  for (const Uuid& id : outdated) db.run("UPDATE handoffs SET state = 'expired' WHERE id = ?1", id);
  if (!outdated.empty()) note(db, "expire_superseded_handoffs", accepted.scope, now);
}

}  // namespace

// --- Writing them --------------------------------------------------------------------------------

Uuid begin(db::Connection& db, const NewHandoff& handoff, Micros now) {
  // The new row is written before the others expire, because the statement below reads its texts
  // back and leaves it out by its id.
  const Uuid id = Uuid::generate();
  write(db, id, handoff, true, now);
  note(db, "insert_handoff", handoff.scope, now);
  // With a session, what it left by itself goes whoever owns it, and what its agent began goes if
  // the owner is the same. Without one, IS would match all handoffs that have no session, so only
  // those with the same summary and next steps go: a repeated call leaves one, and different ones
  // stay side by side.
  const int replaced = db.run(
      "UPDATE handoffs SET state = 'expired' WHERE from_session_id IS ?1 AND project_id = ?2 AND state = 'open'"
      " AND id <> ?3 AND (manual = 0 OR owner_user IS ?4)"  // its word of noon is told by that of the evening
      " AND (?1 IS NOT NULL OR (summary, next_steps) = (SELECT summary, next_steps FROM handoffs WHERE id = ?3))",
      handoff.from_session, handoff.scope.project, id, handoff.owner);
  if (replaced > 0) note(db, "expire_superseded_handoffs", handoff.scope, now);
  return id;
}

namespace {

// The sessions that worked here beside this one: nobody else tells of them, as the latest work takes the place of theirs.
std::string others_beside(db::Connection& db, const NewHandoff& handoff, Micros until) {
  constexpr int most = 3;
  std::string text;
  // Looks from the last start of this session to its last work. If no start was noted, the
  // subquery is null and no row matches. Expired ones are included, because leave() expires what
  // ended sessions left here and a later turn must still be able to tell of them.
  for (const db::Row& row : db.query(
           "SELECT summary, from_session_id FROM handoffs WHERE workspace_id = ?1 AND project_id = ?2"
           " AND created_at > (SELECT MAX(created_at) FROM observations WHERE session_id = ?3 AND kind = 'session-start')"
           " AND created_at <= ?4 AND from_session_id <> ?3 AND state <> 'accepted' AND manual = 0 AND cwd IS ?5"
           " AND owner_user IS ?6 ORDER BY created_at DESC LIMIT ?7",
           handoff.scope.workspace, handoff.scope.project, handoff.from_session, until, stored_directory(handoff),
           handoff.owner, most)) {
    const auto summary = row.get<std::string_view>(0);
    // Only the first line is taken, so "leeks", a blank line and "Done." become "leeks". It also
    // keeps out the lines that were added here to the other session's own summary. Without a line
    // break substr() takes the whole text.
    text += fmt::format("\n\nAt the same time another session was at: {} (`{}`)", summary.substr(0, summary.find('\n')),
                        page_path::of_session(row.get<Uuid>(1)));
  }
  return text;
}

}  // namespace

std::optional<Uuid> leave(db::Connection& db, const NewHandoff& handoff, Micros now) {
  // Stops when a handoff begun by the session's agent is still open, or was accepted and still
  // tells of the latest work. Otherwise the next session would get the same work twice.
  static const std::string is_told = fmt::format(
      "SELECT EXISTS (SELECT 1 FROM handoffs h WHERE h.from_session_id = ?1 AND h.project_id = ?2"
      " AND h.manual = 1 AND (h.state = 'open' OR h.state = 'accepted' AND {}))",
      sessions::tells_latest_work("h"));
  if (db.value<bool>(is_told, handoff.from_session, handoff.scope.project)) return std::nullopt;
  // The check above has ruled out an open one that an agent began, so what is found here was left
  // by the session itself. Its id is used again; once it was accepted or expired, the next turn
  // gets a new row.
  const auto earlier = db.one<Uuid>(
      "SELECT id FROM handoffs WHERE from_session_id = ?1 AND project_id = ?2 AND state = 'open'"
      " ORDER BY created_at DESC LIMIT 1",
      handoff.from_session, handoff.scope.project);
  const Uuid id = earlier ? *earlier : Uuid::generate();
  const Micros last_at = last_work(db, handoff, now);
  // The lines about others go into a copy made from the caller's summary, so they are put together
  // anew each turn and don't pile up.
  NewHandoff told = handoff;
  told.summary += others_beside(db, handoff, last_at);
  write(db, id, told, false, last_at);
  note(db, earlier ? "refresh_handoff" : "insert_handoff", handoff.scope, now);
  // What is newer than this session's last work stays, whichever session closes last. Sessions
  // that haven't ended keep theirs. A row without a session has none that is still open, so it
  // goes too.
  const int replaced = db.run(
      "UPDATE handoffs SET state = 'expired'"
      " WHERE workspace_id = ?1 AND project_id = ?2 AND state = 'open' AND manual = 0"
      " AND cwd IS ?3 AND +owner_user IS ?4 AND id <> ?5 AND created_at <= ?7"  // else SQLite looks at old ones too
      " AND (from_session_id = ?6 OR NOT EXISTS"
      "   (SELECT 1 FROM sessions WHERE id = from_session_id AND ended_at IS NULL))",
      handoff.scope.workspace, handoff.scope.project, stored_directory(handoff), handoff.owner, id,
      handoff.from_session, last_at);
  if (replaced > 0) note(db, "expire_superseded_handoffs", handoff.scope, now);
  return id;
}

// --- Delivering them -----------------------------------------------------------------------------

std::optional<Handoff> next_for(db::Connection& db, const Receiver& receiver, Micros now) {
  // The receiver's own last handoff is looked at only when nothing waits. By then it is accepted,
  // so can_accept() normally lets it through only as one that may have been lost with the server.
  if (auto waiting = first_waiting(db, receiver, now, true)) return waiting;
  const auto own = receiver.session ? accepted_by(db, receiver.scope, *receiver.session) : std::nullopt;
  auto lost = own ? find(db, receiver.scope, *own, receiver.visibility) : std::nullopt;
  return lost && can_accept(db, *lost, receiver, now) ? lost : std::nullopt;
}

std::optional<Handoff> next_elsewhere(db::Connection& db, const Receiver& receiver, Micros now) {
  return first_waiting(db, receiver, now, false);
}

bool can_accept(db::Connection& db, const Handoff& handoff, const Receiver& receiver, Micros now) {
  static const std::string sql = fmt::format(
      "SELECT EXISTS (SELECT 1 FROM handoffs h WHERE h.id = ?1 AND (h.state = 'open' OR {}))",
      is_unused(2));
  // Neither the directory nor a busy sender is checked here, so a handoff that is asked for by its
  // id can be taken from anywhere in the project. A session that got one at 12:00 is refused
  // another of 11:50 and may take one of 12:05. One given to somebody else less than five seconds
  // ago doesn't wait yet.
  const bool waits = handoff.created_at > last_given(db, receiver.session) &&
                     db.value<bool>(sql, handoff.id, now - moment);
  return waits || may_be_lost(db, handoff, receiver);
}

std::optional<Handoff> accept(db::Connection& db, const Uuid& handoff, const Receiver& receiver,
                              Micros now) {
  // Looking it up by scope and visibility comes first: a handoff of another project or of somebody
  // else ends here, just like one that doesn't exist.
  const auto accepted = find(db, receiver.scope, handoff, receiver.visibility);
  if (!accepted || !can_accept(db, *accepted, receiver, now)) return std::nullopt;
  db.run(
      "UPDATE handoffs SET state = 'accepted', accepted_by = ?2, accepted_by_session = ?3,"
      " accepted_by_user = ?4, accepted_at = ?5 WHERE id = ?1",
      handoff, record::name(receiver.agent), receiver.session, receiver.visibility.owner, now);
  note(db, "accept_handoff", receiver.scope, now);
  // Needs the state written above, and the date from the copy read before. One that an agent began
  // makes nothing else expire.
  if (!accepted->is_manual) expire_outdated(db, *accepted, receiver, now);
  // Read again, so that the caller sees the new state and receiver.
  return find(db, receiver.scope, handoff, receiver.visibility);
}

void give_back(db::Connection& db, const Uuid& handoff, Micros now) {
  // Clearing the session also takes this delivery out of last_given(), so the same session may
  // take the handoff again. RETURNING tells the scope for the audit log; if the handoff wasn't
  // accepted, there is no row and nothing is noted.
  db::Rows rows = db.query(
      "UPDATE handoffs SET state = 'open', accepted_by = NULL, accepted_at = NULL,"
      " accepted_by_session = NULL, accepted_by_user = NULL"
      " WHERE id = ?1 AND state = 'accepted' RETURNING workspace_id, project_id",
      handoff);
  if (rows.next())
    note(db, "release_lifecycle_only_handoff", {rows.row().get<Uuid>(0), rows.row().get<Uuid>(1)}, now);
}

std::optional<Uuid> accepted_by(db::Connection& db, const Scope& scope, const Uuid& session) {
  if (sessions::has_rested(db, session)) return std::nullopt;
  return db.one<Uuid>(
      "SELECT id FROM handoffs WHERE accepted_by_session = ?1 AND state = 'accepted'"
      " AND workspace_id = ?2 AND project_id = ?3 ORDER BY accepted_at DESC LIMIT 1",
      session, scope.workspace, scope.project);
}

// --- Looking after them --------------------------------------------------------------------------

std::optional<Handoff> find(db::Connection& db, const Scope& scope, const Uuid& handoff,
                            const OwnerVisibility& visibility) {
  // The visibility takes two parameters, ?4 for sees_all and ?5 for the owner. The other
  // statements keep them side by side in the same way.
  static const std::string sql =
      fmt::format("{} AND h.id = ?3 AND {}", selection, visible_to_owner("h.owner_user", 4));
  db::Rows rows = db.query(sql, scope.workspace, scope.project, handoff, visibility.sees_all,
                           visibility.owner);
  return rows.next() ? std::optional(from_row(rows.row())) : std::nullopt;
}

std::vector<Handoff> open(db::Connection& db, const Scope& scope, const OwnerVisibility& visibility,
                          Order order, std::int64_t limit) {
  // The id follows the same direction as the date, so handoffs of the same microsecond keep a
  // fixed order and the limit cuts at a definite place.
  const auto in = [](std::string_view direction) {
    return fmt::format(
        "{0} AND h.state = 'open' AND {1} ORDER BY h.created_at {2}, h.id {2} LIMIT ?5", selection,
        visible_to_owner("h.owner_user", 3), direction);
  };
  static const std::string oldest_first = in("ASC");
  static const std::string newest_first = in("DESC");
  std::vector<Handoff> handoffs;
  for (const db::Row& row :
       db.query(order == Order::oldest_first ? oldest_first : newest_first, scope.workspace,
                scope.project, visibility.sees_all, visibility.owner, limit))
    handoffs.push_back(from_row(row));
  return handoffs;
}

std::vector<Handoff> list(db::Connection& db, const Scope& scope, const OwnerVisibility& visibility,
                          std::optional<HandoffState> state, std::int64_t limit) {
  static const std::string statement =
      fmt::format("{} AND (?5 IS NULL OR h.state = ?5) AND {} ORDER BY h.created_at DESC, h.id DESC LIMIT ?6",
                  selection, visible_to_owner("h.owner_user", 3));
  // Nothing is bound as null, which the statement takes as any state.
  const auto wanted = state ? std::optional(record::name(*state)) : std::nullopt;
  std::vector<Handoff> handoffs;
  for (const db::Row& row : db.query(statement, scope.workspace, scope.project, visibility.sees_all,
                                     visibility.owner, wanted, limit))
    handoffs.push_back(from_row(row));
  return handoffs;
}

bool cancel(db::Connection& db, const Scope& scope, const Uuid& handoff,
            const OwnerVisibility& visibility, Micros now) {
  // The state is checked in the update itself, so the number of changed rows tells whether it was
  // open. A second call changes nothing, returns false and leaves no note.
  static const std::string sql = fmt::format(
      "UPDATE handoffs SET state = 'expired'"
      " WHERE id = ?1 AND workspace_id = ?2 AND project_id = ?3 AND state = 'open' AND {}",
      visible_to_owner("owner_user", 4));
  const bool was_open = db.run(sql, handoff, scope.workspace, scope.project, visibility.sees_all,
                               visibility.owner) > 0;
  if (was_open) note(db, "cancel_handoff", scope, now);
  return was_open;
}

int expire(db::Connection& db, const Scope& scope, const OwnerVisibility& visibility,
           std::optional<Micros> written_until, const std::optional<Uuid>& author, Micros now) {
  // The bound is inclusive, and null means no bound. What the caller may not see stays open and
  // isn't counted.
  static const std::string sql = fmt::format(
      "UPDATE handoffs SET state = 'expired' WHERE workspace_id = ?1 AND project_id = ?2"
      " AND state = 'open' AND {} AND (?5 IS NULL OR created_at <= ?5)",
      visible_to_owner("owner_user", 3));
  const int expired = db.run(sql, scope.workspace, scope.project, visibility.sees_all,
                             visibility.owner, written_until);
  if (expired > 0) {
    // Doubled braces print as single ones: for two handoffs the detail is {"expired":2}.
    const std::string detail = fmt::format("{{\"expired\":{}}}", expired);
    audit::record(db,
                  {.op = "expire_open_handoffs",
                   .workspace = scope.workspace,
                   .project = scope.project,
                   .author = author,
                   .detail = detail},
                  now);
  }
  return expired;
}

}  // namespace handoffs
}  // namespace orvane
