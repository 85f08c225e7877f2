/*
 * Finds, lists, renames and moves the workstreams of a checkout, and adds, reads, searches and
 * forgets their events. Statements about a checkout share one condition with five parameters, so
 * their further values start at ?6. Sequence numbers tie the event methods together: adding counts
 * them on, a delivery cursor marks how far a session was told, and what it is told next starts
 * behind that cursor.
 */
#include "store/sessions/workstreams.h"

#include <algorithm>
#include <fmt/format.h>
#include <re2/re2.h>

#include "base/text.h"
#include "store/errors.h"
#include "store/sessions/sessions.h"
#include "store/words/fts_query.h"

namespace orvane::workstreams {
namespace {

constexpr std::uint64_t most_listed = 100;
constexpr std::uint64_t most_everywhere = 1000;  // all that anybody has

// Of a checkout, with the parameters 1 to 5.
const std::string of_checkout = "w.workspace_id = ?1 AND w.project_id = ?2 AND w.worktree_fingerprint = ?3 AND " +
                                visible_workstream("w", 4);

// Binds ?1 to ?5 of of_checkout, the last two for the owner rule, and the caller's values from ?6
// on.
template <class... Values>
db::Rows query(db::Connection& db, const std::string& sql, const Checkout& at, const Values&... values) {
  const OwnerVisibility who = at.visibility();
  return db.query(sql, at.project.workspace, at.project.project, at.tree, who.sees_all, who.owner, values...);
}

// events() reads these by position, so both must change together. A statement may select more
// behind them, as search_by_pieces does with found.
constexpr std::string_view event_columns =
    "e.sequence, e.event_id, e.agent_kind, e.native_session_id, e.source_record_id, e.kind, e.role, e.content,"
    " e.occurred_at, e.metadata_json";

std::vector<Event> events(db::Rows rows) {
  std::vector<Event> events;
  for (const db::Row& row : rows) {
    Event event;
    event.sequence = row.get<std::int64_t>(0);
    event.event_id = row.get<std::string>(1);
    event.agent = parse_agent_kind(row.get<std::string_view>(2));
    event.native_session_id = row.get<std::string>(3);
    event.source_record_id = row.get<std::optional<std::string>>(4);
    event.kind = record::parse<EventKind>(row.get<std::string_view>(5));
    event.role = row.get<std::optional<std::string>>(6);
    event.content = row.get<std::string>(7);
    event.occurred_at = row.get<std::optional<std::string>>(8);
    event.metadata = json::parse_or_null(row.get<std::string_view>(9));
    events.push_back(std::move(event));
  }
  return events;
}

// Clamped before the cast, so no value turns negative, which SQLite would take for no limit at
// all: 0 becomes 1 and 5'000 becomes 100.
std::int64_t page(std::uint64_t limit) {
  return static_cast<std::int64_t>(std::clamp<std::uint64_t>(limit, 1, most_listed));
}

// For scripts without blanks between words: what has most of the text's pairs of characters. One workstream is read
// faster than an index of such pairs is kept.
std::vector<Event> search_by_pieces(db::Connection& db, const Uuid& workstream, std::string_view text,
                                    std::uint64_t limit) {
  constexpr std::size_t most_pieces = 32;  // each is looked for in every event; those of a whole page say no more
  const std::string index_text = fts::cjk_index_text(text);
  std::vector<std::string_view> all = text::split(index_text, ' ');
  std::erase_if(all, [](std::string_view piece) { return text::count_code_points(piece) < 2; });
  json::Array pieces;
  // Takes pieces spread over the whole text instead of its beginning: of 100 pieces, 32 are taken
  // at 0, 3, 6 and so on up to 96. With 32 or fewer each one is taken. With none the loop does not
  // run, so nothing is divided by zero.
  for (std::size_t i = 0; i < std::min(all.size(), most_pieces); ++i)
    pieces.emplace_back(all[i * all.size() / std::min(all.size(), most_pieces)]);
  // Text too short for a pair is looked for as a whole, so a single character can still be found.
  if (pieces.empty()) pieces.emplace_back(text::trim(text));
  // A piece adds 1 to found if the event contains it, however often; ties go to the later event.
  static const std::string sql = fmt::format(
      "SELECT {}, (SELECT COUNT(*) FROM json_each(?2) piece WHERE instr(e.content, piece.value)) AS found"
      " FROM workstream_events e WHERE e.workstream_id = ?1 AND found > 0 ORDER BY found DESC, e.sequence DESC LIMIT ?3",
      event_columns);
  return events(db.query(sql, workstream, json::write(pieces), page(limit)));
}

std::vector<record::Field> with_summary(std::vector<record::Field> more) {
  std::vector<record::Field> fields = {
      record::required<&Summary::workstream_id>("workstream_id"),
      record::required<&Summary::name>("name"),
      record::required<&Summary::created_at>("created_at"),
      record::required<&Summary::last_active_at>("last_active_at"),
      record::required<&Summary::current>("current"),
      record::required<&Summary::linked_harnesses>("linked_harnesses"),
  };
  fields.insert(fields.end(), more.begin(), more.end());
  return fields;
}

// The base comes first in a record, so its fields stand in both tables.
std::vector<record::Field> with_event(std::vector<record::Field> fields) {
  using E = NewEvent;
  static const std::vector<record::Field> own = {
      record::required<&E::event_id>("event_id"),
      record::required<&E::agent>("agent"),
      record::required<&E::native_session_id>("native_session_id"),
      record::optional<&E::source_record_id>("source_record_id").left_out(),
      record::defaulted<&E::metadata>("metadata").left_out(),
      record::required<&E::kind>("kind"),
      record::optional<&E::role>("role").left_out(),
      record::required<&E::content>("content"),
      record::optional<&E::occurred_at>("occurred_at").left_out(),
  };
  // The fields passed in stay in front, which puts sequence first in an Event.
  fields.insert(fields.end(), own.begin(), own.end());
  return fields;
}

}  // namespace

// Takes the alias used in the surrounding statement and two parameters, the given one and the
// next: whether the viewer sees all, and the owner.
std::string visible_workstream(std::string_view workstream, int first_parameter) {
  return visible_to_owner(fmt::format("{}.owner_user", workstream), first_parameter);
}

// Judges the name without its outer blanks but does not hand back the trimmed text, so a caller
// has to trim it again before storing it, as rename does. The length counts code points, not
// bytes.
bool is_name(std::string_view name) {
  name = text::trim(name);
  return !name.empty() && text::count_code_points(name) <= 128 && !text::has_control(name) &&
         name.find_first_of("/\\") == name.npos;
}

// Without a name ?6 is NULL and the workstream selected last is taken, which is the current one.
// The id settles equal times.
std::optional<Named> find(db::Connection& db, const Checkout& checkout, const std::optional<std::string>& name) {
  static const std::string sql =
      fmt::format("SELECT w.id, w.name FROM workstreams w WHERE {} AND (?6 IS NULL OR w.name = ?6)"
                  " ORDER BY w.selected_at DESC, w.id DESC LIMIT 1",
                  of_checkout);
  db::Rows rows = query(db, sql, checkout, name);
  if (!rows.next()) return std::nullopt;
  return Named{rows.row().get<Uuid>(0), rows.row().get<std::string>(1)};
}

// --- Lists ---------------------------------------------------------------------------------------

const record::Table& Summary::table() {
  static const auto table = record::Table::of<Summary>("ManagedWorkstreamSummary", with_summary({}));
  return table;
}

const record::Table& Placed::table() {
  static const auto table = record::Table::of<Placed>("PlacedWorkstreamSummary", with_summary({
      record::required<&Placed::workspace>("workspace"),
      record::required<&Placed::project>("project"),
      record::required<&Placed::cwd>("cwd"),
      record::required<&Placed::worktree_fingerprint>("worktree_fingerprint"),
      record::required<&Placed::project_id>("project_id"),
      record::optional<&Placed::last_agent>("last_agent").left_out(),
  }));
  return table;
}

// The inner SELECT has its own w, so the same condition and parameters serve both places. It has
// to pick as find() does without a name, or the list would mark another workstream as current than
// the one found.
std::vector<Summary> recent(db::Connection& db, const Checkout& checkout, std::uint64_t limit, std::uint64_t offset) {
  static const std::string sql = fmt::format(
      "SELECT w.id, w.name, w.created_at, w.updated_at,"
      " w.id = (SELECT w.id FROM workstreams w WHERE {0} ORDER BY w.selected_at DESC, w.id DESC LIMIT 1) AS is_current"
      " FROM workstreams w WHERE {0} ORDER BY is_current DESC, w.updated_at DESC, w.id DESC LIMIT ?6 OFFSET ?7",
      of_checkout);
  std::vector<Summary> found;
  // The mask drops the top bit, so a huge offset stays positive after the cast.
  for (const db::Row& row : query(db, sql, checkout, page(limit), static_cast<std::int64_t>(offset & INT64_MAX)))
    found.push_back({row.get<Uuid>(0), row.get<std::string>(1), rfc3339(row.get<Micros>(2)),
                     rfc3339(row.get<Micros>(3)), row.get<bool>(4), {}});
  for (Summary& each : found) each.linked_harnesses = agents_of(db, each.workstream_id);
  return found;
}

// Only links marked is_current count; the one updated last comes first, and the agent's name
// decides between equal times.
std::vector<AgentKind> agents_of(db::Connection& db, const Uuid& workstream) {
  std::vector<AgentKind> agents;
  for (const std::string& agent : db.all<std::string>(
           "SELECT agent_kind FROM workstream_native_sessions WHERE workstream_id = ?1 AND is_current"
           " ORDER BY updated_at DESC, agent_kind",
           workstream))
    agents.push_back(parse_agent_kind(agent));
  return agents;
}

// No checkout is given, so a workstream is current if no other of the same project, tree and owner
// was selected later. IS makes two missing owners equal, where = would give NULL. In the subquery
// on runs, SQLite takes agent_kind from the row that holds the MAX, so it is that of the run
// started last. The limit is only capped, so 5'000 becomes 1'000 and 0 gives nothing.
std::vector<Placed> everywhere(db::Connection& db, const OwnerVisibility& who, std::uint64_t limit) {
  static const std::string sql = fmt::format(
      "SELECT w.id, w.name, w.created_at, w.updated_at, s.name, p.name, w.cwd, w.worktree_fingerprint, w.project_id,"
      " NOT EXISTS (SELECT 1 FROM workstreams later WHERE later.project_id = w.project_id"
      "  AND later.worktree_fingerprint = w.worktree_fingerprint"
      "  AND later.owner_user IS w.owner_user AND later.selected_at > w.selected_at), r.agent_kind"
      " FROM workstreams w JOIN workspaces s ON s.id = w.workspace_id JOIN projects p ON p.id = w.project_id"
      " LEFT JOIN (SELECT workstream_id, agent_kind, MAX(started_at) FROM managed_runs GROUP BY workstream_id) r"
      "  ON r.workstream_id = w.id"
      " WHERE {} ORDER BY w.selected_at DESC, w.id DESC LIMIT ?3",
      visible_workstream("w", 1));
  std::vector<Placed> found;
  for (const db::Row& row :
       db.query(sql, who.sees_all, who.owner, static_cast<std::int64_t>(std::min(limit, most_everywhere)))) {
    Placed each;
    each.workstream_id = row.get<Uuid>(0);
    each.name = row.get<std::string>(1);
    each.created_at = rfc3339(row.get<Micros>(2));
    each.last_active_at = rfc3339(row.get<Micros>(3));
    each.workspace = row.get<std::string>(4);
    each.project = row.get<std::string>(5);
    each.cwd = row.get<std::string>(6);
    each.worktree_fingerprint = row.get<std::string>(7);
    each.project_id = row.get<Uuid>(8);
    each.current = row.get<bool>(9);
    if (const auto agent = row.get<std::optional<std::string>>(10)) each.last_agent = parse_agent_kind(*agent);
    found.push_back(std::move(each));
  }
  for (Placed& each : found) each.linked_harnesses = agents_of(db, each.workstream_id);
  return found;
}

const record::Table& Renamed::table() {
  static const auto table = record::Table::of<Renamed>("RenamedManagedWorkstream", {
      record::required<&Renamed::workstream_id>("workstream_id"),
      record::required<&Renamed::from>("from"),
      record::required<&Renamed::to>("to"),
  });
  return table;
}

// Looks the workstream up within the checkout first, so one that the viewer may not see is
// reported as not found. The update then needs the id alone. It leaves updated_at as it is, so a
// new name does not count as activity.
Renamed rename(db::Connection& db, const Checkout& checkout, const std::variant<Uuid, std::string>& workstream,
               std::string_view to) {
  if (!is_name(to))
    throw StoreError(StoreError::Kind::invalid_state, fmt::format("invalid workstream name '{}'", to));
  const std::string name(text::trim(to));
  const auto* id = std::get_if<Uuid>(&workstream);
  const auto* known = std::get_if<std::string>(&workstream);
  static const std::string sql =
      fmt::format("SELECT w.id, w.name FROM workstreams w WHERE {} AND (w.id = ?6 OR w.name = ?7)", of_checkout);
  std::optional<Renamed> renamed;
  {
    // One of ?6 and ?7 is NULL, and a comparison with NULL is never true, so only the kind of key
    // that was given can match.
    db::Rows rows = query(db, sql, checkout, id ? std::optional(*id) : std::nullopt,
                          known ? std::optional(*known) : std::nullopt);
    if (rows.next()) renamed = {rows.row().get<Uuid>(0), rows.row().get<std::string>(1), name};
  }
  if (!renamed)
    throw StoreError(StoreError::Kind::not_found, id ? fmt::format("managed workstream {}", id->text())
                                                     : fmt::format("managed workstream '{}'", *known));
  try {
    db.run("UPDATE workstreams SET name = ?2 WHERE id = ?1", renamed->workstream_id, name);
  } catch (const db::Error& error) {
    // A violated constraint is reported as a taken name; other errors pass through unchanged.
    if (!error.is_constraint()) throw;
    throw StoreError(StoreError::Kind::workstream_name_taken, name);
  }
  return *renamed;
}

void move_here(db::Connection& db, const Checkout& checkout, std::string_view former_tree) {
  // Nothing moves while the viewer has a workstream here, so a call after a successful move does
  // nothing.
  if (find(db, checkout, std::nullopt)) return;
  static const std::string sql =
      fmt::format("UPDATE workstreams AS w SET worktree_fingerprint = ?6, repo_fingerprint = ?7 WHERE {}", of_checkout);
  const OwnerVisibility who = checkout.visibility();
  // Bound by hand because query() would put the present tree at ?3, where the former one has to
  // stand; the present one is the new value at ?6.
  db.run(sql, checkout.project.workspace, checkout.project.project, former_tree, who.sees_all, who.owner, checkout.tree,
         checkout.repository);
}

// A workstream that the viewer may not see gives the same empty result as one that does not exist.
std::optional<Scope> project_of(db::Connection& db, const Uuid& workstream, const OwnerVisibility& who) {
  static const std::string sql = fmt::format("SELECT w.workspace_id, w.project_id FROM workstreams w WHERE w.id = ?1 AND {}",
                                             visible_workstream("w", 2));
  db::Rows rows = db.query(sql, workstream, who.sees_all, who.owner);
  if (!rows.next()) return std::nullopt;
  return Scope{rows.row().get<Uuid>(0), rows.row().get<Uuid>(1)};
}

// --- Events --------------------------------------------------------------------------------------

const record::Names& names_of(EventKind) {
  using enum EventKind;
  // add() stores these names and events() parses them back. untold() has two of them written out
  // in its SQL, so a changed name must change there and in stored rows too.
  static const record::Names names("WorkstreamEventKind", {{message, "message"},
                                                           {tool_call, "tool_call"},
                                                           {tool_result, "tool_result"},
                                                           {compaction, "compaction"},
                                                           {checkpoint, "checkpoint"},
                                                           {annotation, "annotation"}});
  return names;
}

const record::Table& NewEvent::table() {
  static const auto table = record::Table::of<NewEvent>("NewWorkstreamEvent", with_event({}));
  return table;
}

const record::Table& Event::table() {
  static const auto table =
      record::Table::of<Event>("WorkstreamEvent", with_event({record::required<&Event::sequence>("sequence")}));
  return table;
}

// The newest come first. The bound itself is excluded, so the page before is fetched by passing
// the lowest sequence already seen.
std::vector<Event> latest(db::Connection& db, const Uuid& workstream, std::optional<std::int64_t> before,
                          std::uint64_t limit) {
  static const std::string sql = fmt::format(
      "SELECT {} FROM workstream_events e WHERE e.workstream_id = ?1 AND e.sequence < ?2 ORDER BY e.sequence DESC LIMIT ?3",
      event_columns);
  return events(db.query(sql, workstream, before.value_or(INT64_MAX), page(limit)));
}

// Chooses one of three ways: by pieces when the text yields a CJK expression, else by the
// full-text index, and by the latest events when no expression is left to search for.
std::vector<Event> search(db::Connection& db, const Uuid& workstream, std::string_view text, std::uint64_t limit,
                          const Stopwords& stopwords) {
  // People write them for pages, which have titles.
  static const RE2 columns(R"((^|[^\pL\pN_/])(?:(?:title|body|content):)+)");
  std::string words(text);
  // \1 puts back the character before the prefix: 'title:body:lease' becomes 'lease' and
  // '(title:lease' becomes '(lease', while 'subtitle:lease' stays, as a letter stands before
  // 'title:'.
  RE2::GlobalReplace(&words, columns, R"(\1)");
  if (fts::cjk_expression(words)) return search_by_pieces(db, workstream, words, limit);
  const std::string expression = fts::expression(db, words, stopwords);
  if (expression.empty()) return latest(db, workstream, {}, limit);
  // The index covers all workstreams, so the join narrows the matches to this one. A smaller rank
  // is a better match, hence the ascending order.
  static const std::string sql = fmt::format(
      "SELECT {} FROM workstream_events_fts f JOIN workstream_events e ON e.rowid = f.rowid"
      " WHERE workstream_events_fts MATCH ?2 AND e.workstream_id = ?1 ORDER BY f.rank LIMIT ?3",
      event_columns);
  return events(db.query(sql, workstream, expression, page(limit)));
}

// own collects the session and those it was begun after, link by link: if s3 began after s2 and s2
// after s1, all three. Events of the same agent from these are left out. UNION drops repeats, so
// even a circle of links ends. Events count from behind the session's cursor, or from the start if
// it has no link, up to and including the given last one.
std::vector<Event> untold(db::Connection& db, const Uuid& workstream, AgentKind agent, std::string_view session,
                          std::int64_t through, std::uint64_t limit) {
  static const std::string sql = fmt::format(
      "WITH RECURSIVE own(id) AS (VALUES (?3) UNION SELECT n.begun_after FROM workstream_native_sessions n JOIN own"
      "   ON n.native_session_id = own.id WHERE n.workstream_id = ?1 AND n.agent_kind = ?2 AND n.begun_after IS NOT NULL)"
      " SELECT {} FROM workstream_events e WHERE e.workstream_id = ?1 AND e.sequence <= ?4"
      " AND e.sequence > COALESCE((SELECT delivery_cursor FROM workstream_native_sessions"
      "   WHERE workstream_id = ?1 AND agent_kind = ?2 AND native_session_id = ?3), 0)"
      " AND NOT (e.agent_kind = ?2 AND e.native_session_id IN own)"
      // A thousand calls say less than the request that they were for.
      " ORDER BY e.kind IN ('tool_call', 'tool_result'), e.sequence DESC LIMIT ?5",
      event_columns);
  // The limit takes calls and results last and the newest first: with limit 3, message 1, calls 2
  // and 3 and message 4, it picks 4, 1 and 3. Sorting then restores the order of the sequence: 1,
  // 3, 4.
  auto found = events(db.query(sql, workstream, record::name(agent), session, through, limit));
  std::ranges::sort(found, {}, &Event::sequence);
  return found;
}

std::vector<std::string> sessions_of(db::Connection& db, const Uuid& workstream) {
  return db.all<std::string>("SELECT native_session_id FROM workstream_native_sessions WHERE workstream_id = ?1", workstream);
}

// Gives the time at which the session's event with the highest sequence was stored, not when it
// occurred; empty if none is kept.
std::optional<Micros> last_kept(db::Connection& db, const Uuid& workstream, std::string_view session) {
  return db.one<Micros>("SELECT created_at FROM workstream_events WHERE workstream_id = ?1 AND native_session_id = ?2"
                        " ORDER BY sequence DESC LIMIT 1",
                        workstream, session);
}

// Also when it was forgotten since: whoever was told of it waits for later ones.
std::int64_t last_sequence(db::Connection& db, const Uuid& workstream) {
  // If events 4 and 5 were forgotten and a cursor stands at 5, this gives 5 and the next event
  // becomes 6. Counted from the remaining 3 it would become 4, which untold() would never give to
  // that session. Without events and cursors the result is 0.
  return db.value<std::int64_t>(
      "SELECT MAX(COALESCE((SELECT MAX(sequence) FROM workstream_events WHERE workstream_id = ?1), 0),"
      " COALESCE((SELECT MAX(delivery_cursor) FROM workstream_native_sessions WHERE workstream_id = ?1), 0))",
      workstream);
}

// An event whose id the workstream already has is skipped, so a batch may be sent again. Only
// stored events move the number on: after 7, a new, a known and a new event get 8, none and 9, and
// the result is 2. The last number is read once, so nothing else may add to this workstream
// meanwhile.
std::uint64_t add(db::Connection& db, const Uuid& workstream, const std::vector<NewEvent>& events, Micros now) {
  std::int64_t sequence = last_sequence(db, workstream);
  std::uint64_t added = 0;
  for (const NewEvent& event : events) {
    const int is_new = db.run(
        "INSERT INTO workstream_events (workstream_id, sequence, event_id, agent_kind, native_session_id,"
        " source_record_id, kind, role, content, occurred_at, metadata_json, created_at)"
        " VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12) ON CONFLICT (workstream_id, event_id) DO NOTHING",
        workstream, sequence + 1, event.event_id, record::name(event.agent), event.native_session_id,
        event.source_record_id, record::name(event.kind), event.role, event.content, event.occurred_at,
        json::write(event.metadata), now);
    sequence += is_new;
    added += static_cast<std::uint64_t>(is_new);
  }
  return added;
}

// Links hold the agent's own session id, not the Uuid, so each one is resolved with the owner of
// its workstream and compared. For a match its events and the link are deleted, while a run keeps
// its row and loses only the session id.
void forget(db::Connection& db, const Uuid& session) {
  struct Link {
    Uuid workstream;
    std::optional<std::string> owner;
    std::string agent, session;
  };
  std::vector<Link> links;
  // All links are read before the first delete, as the loop below removes rows from the table read
  // here.
  for (const db::Row& row : db.query("SELECT w.id, w.owner_user, n.agent_kind, n.native_session_id"
                                     " FROM workstream_native_sessions n JOIN workstreams w ON w.id = n.workstream_id"))
    links.push_back({row.get<Uuid>(0), row.get<std::optional<std::string>>(1), row.get<std::string>(2),
                     row.get<std::string>(3)});
  for (const Link& link : links) {
    if (sessions::id_for(db, link.session, {.owner = link.owner}) != session) continue;
    for (const char* statement :
         {"DELETE FROM workstream_events WHERE workstream_id = ?1 AND agent_kind = ?2 AND native_session_id = ?3",
          "DELETE FROM workstream_native_sessions WHERE workstream_id = ?1 AND agent_kind = ?2 AND native_session_id = ?3",
          "UPDATE managed_runs SET native_session_id = NULL"
          " WHERE workstream_id = ?1 AND agent_kind = ?2 AND native_session_id = ?3"})
      db.run(statement, link.workstream, link.agent, link.session);
  }
}

}  // namespace orvane::workstreams
