/*
 * Keeps the messages that agents send from project to project in agent_messages, and moves them
 * through their states. send checks a draft and stores it as pending; from there claim hands it to
 * an agent, cancel withdraws it, or hold sets it to editing until release puts it back. The
 * functions that return messages share one column list and from_row, so both have to change
 * together. Changes go to the audit log after the row is written. list and claim blank the names
 * of projects that their viewer may not read.
 */
#include "store/sessions/messages.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/text.h"
#include "core/project_names.h"
#include "store/errors.h"
#include "store/people/audit_log.h"
#include "store/people/ownership.h"

namespace orvane::messages {
namespace {

// from_row reads these by position, 0 to 17, so a new column goes at the end. The subqueries use
// the bare from_project_id and to_project_id of the outer row, so the statement has to select from
// agent_messages. A missing nature becomes 'unknown', which names_of(Nature) has to know.
constexpr std::string_view columns =
    "id, to_workspace_id, to_project_id, to_agent, from_workspace_id, from_project_id, from_agent, from_owner_user,"
    " subject, body, COALESCE(nature, 'unknown'), evidence, state, created_at, claimed_at,"
    " (SELECT w.name || '/' || p.name FROM projects p JOIN workspaces w ON w.id = p.workspace_id"
    "  WHERE p.id = from_project_id),"
    " (SELECT w.name || '/' || p.name FROM projects p JOIN workspaces w ON w.id = p.workspace_id"
    "  WHERE p.id = to_project_id), edited_by";

// Designated initializers must follow the order of the members, which is why column 17 stands
// between 7 and 8.
Message from_row(const db::Row& row) {
  using Text = std::optional<std::string>;
  const auto claimed_at = row.get<std::optional<Micros>>(14);
  return {.id = row.get<Uuid>(0).text(),
          .to_workspace_id = row.get<Uuid>(1).text(),
          .to_project_id = row.get<Uuid>(2).text(),
          .to_agent = row.get<Text>(3),
          .from_workspace_id = row.get<Uuid>(4).text(),
          .from_project_id = row.get<Uuid>(5).text(),
          .from_agent = row.get<std::string>(6),
          .from_owner_user = row.get<Text>(7),
          .edited_by = row.get<Text>(17),
          .subject = row.get<Text>(8),
          .body = row.get<std::string>(9),
          .nature = record::parse<Nature>(row.get<std::string_view>(10)),
          .evidence = row.get<Text>(11),
          .state = record::parse<State>(row.get<std::string_view>(12)),
          .created_at = rfc3339(row.get<Micros>(13)),
          .claimed_at = claimed_at ? Text(rfc3339(*claimed_at)) : std::nullopt,
          .from = row.get<std::string>(15),
          .to = row.get<std::string>(16)};
}

// Only the readable names are emptied; the ids stay. Parsing them back cannot fail for a message
// from from_row, which wrote them out of a Uuid.
void hide_names(db::Connection& db, Message& message, const Viewer& viewer) {
  const auto may_read = [&](const std::string& project) {
    return !access::denial(db, viewer, *Uuid::parse(project), Access::read);
  };
  if (!may_read(message.from_project_id)) message.from.clear();
  if (!may_read(message.to_project_id)) message.to.clear();
}

void record_change(db::Connection& db, std::string_view op, const Scope& project, Micros now) {
  audit::record(db, {.op = op, .workspace = project.workspace, .project = project.project}, now);
}

// Whose messages a statement is about, with the project bound to ?1 and ?2.
std::string of_project(Box box) {
  // For the inbox this gives "to_workspace_id = ?1 AND to_project_id = ?2". Callers number their
  // own parameters from ?3.
  return fmt::format("{0}_workspace_id = ?1 AND {0}_project_id = ?2", box == Box::inbox ? "to" : "from");
}

// Goes by the id alone. Whether the message belongs to the project is for the callers: claim and
// hold settle it beforehand, find afterwards.
std::optional<Message> read(db::Connection& db, const Uuid& id) {
  db::Rows rows = db.query(fmt::format("SELECT {} FROM agent_messages WHERE id = ?1", columns), id);
  return rows.next() ? std::optional(from_row(rows.row())) : std::nullopt;
}

}  // namespace

Uuid send(db::Connection& db, const Draft& draft, Micros now) {
  using Kind = StoreError::Kind;
  if (text::is_blank(draft.body)) throw StoreError(Kind::invalid_state, "the message is empty: say in its body what it is about");
  // Evidence that is absent is treated like evidence that is blank.
  if (draft.nature == Nature::measured && text::is_blank(draft.evidence.value_or("")))
    throw StoreError(Kind::invalid_state, "evidence_required: measured messages require non-empty evidence");
  // The limit is for the whole project, whichever agent the messages are meant for. Claimed,
  // cancelled and held ones take up no room.
  const auto pending = db.value<std::int64_t>(
      "SELECT COUNT(*) FROM agent_messages WHERE to_workspace_id = ?1 AND to_project_id = ?2 AND state = 'pending'",
      draft.to.workspace, draft.to.project);
  if (pending >= most_pending)
    throw StoreError(Kind::invalid_state, fmt::format("recipient inbox is full ({} pending messages); the recipient must "
                                                      "pop or the sender cancel before more can be sent",
                                                      most_pending));
  const Uuid id = Uuid::generate();
  // The state is written into the statement, so the parameters after it run one behind the
  // columns: created_at is the twelfth column but ?11. A NULL in to_agent leaves the message to
  // whichever agent claims first.
  db.run("INSERT INTO agent_messages (id, from_workspace_id, from_project_id, from_agent, from_session_id,"
         " from_owner_user, to_workspace_id, to_project_id, subject, body, state, created_at, nature, evidence, to_agent)"
         " VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, 'pending', ?11, ?12, ?13, ?14)",
         id, draft.from.workspace, draft.from.project, record::name(draft.from_agent), draft.from_session, draft.owner,
         draft.to.workspace, draft.to.project, draft.subject, draft.body, now, record::name(draft.nature),
         draft.evidence, draft.to_agent ? std::optional(record::name(*draft.to_agent)) : std::nullopt);
  record_change(db, "send_message", draft.to, now);
  return id;
}

bool has_worked(db::Connection& db, const Scope& project, AgentKind agent) {
  return db.value<bool>("SELECT EXISTS (SELECT 1 FROM sessions WHERE project_id = ?1 AND agent_kind = ?2)",
                        project.project, record::name(agent));
}

std::vector<Message> list(db::Connection& db, const Scope& project, Box box, const Viewer& viewer, std::int64_t limit,
                          const std::optional<Uuid>& after) {
  std::vector<Message> found;
  // The page goes on behind `after` by time and id together: of two messages from the same
  // microsecond, the one with the greater id still follows. That message need not be pending any
  // more, so a claim between two pages does no harm. An unknown id, or one from another project,
  // makes the comparison NULL and the page empty.
  for (const db::Row& row :
       db.query(fmt::format("SELECT {0} FROM agent_messages WHERE {1} AND state = 'pending' AND (?4 IS NULL"
                            " OR (created_at, id) > (SELECT created_at, id FROM agent_messages WHERE id = ?4 AND {1}))"
                            " ORDER BY created_at, id LIMIT ?3",
                            columns, of_project(box)),
                project.workspace, project.project, limit, after))
    found.push_back(from_row(row));
  for (Message& message : found) hide_names(db, message, viewer);
  return found;
}

std::optional<Message> claim(db::Connection& db, const Reader& reader, const std::optional<Uuid>& id, Micros now) {
  const std::string_view agent = record::name(reader.agent);
  // With an id the other conditions still hold: a message for another agent, or one no longer
  // pending, is not handed out. Without one the oldest that fits is taken.
  const auto chosen = db.one<Uuid>(
      "SELECT id FROM agent_messages WHERE to_workspace_id = ?1 AND to_project_id = ?2 AND state = 'pending'"
      " AND (to_agent IS NULL OR to_agent = ?3) AND (?4 IS NULL OR id = ?4) ORDER BY created_at, id LIMIT 1",
      reader.project.workspace, reader.project.project, agent, id);
  if (!chosen) return std::nullopt;
  db.run("UPDATE agent_messages SET state = 'claimed', claimed_at = ?2, claimed_by_session = ?3, claimed_by_agent = ?4,"
         " claimed_by_user = ?5 WHERE id = ?1",
         *chosen, now, reader.session, agent, reader.user);
  record_change(db, "pop_message", reader.project, now);
  // Read after the update, so the message returned already says claimed and has its claimed_at.
  auto message = read(db, *chosen);
  if (message) hide_names(db, *message, reader.viewer);
  return message;
}

std::uint64_t cancel(db::Connection& db, const Scope& sender, const std::optional<Uuid>& id,
                     const std::optional<std::string>& user, Micros now) {
  // With an id the CASE looks at that alone; without one it takes all pending messages of the
  // project that visible_to_owner lets through for this user. The text does not depend on the
  // arguments, so it is built once.
  static const std::string statement =
      fmt::format("UPDATE agent_messages SET state = 'cancelled' WHERE from_workspace_id = ?1 AND from_project_id = ?2"
                  " AND state = 'pending' AND CASE WHEN ?3 IS NULL THEN {} ELSE id = ?3 END",
                  visible_to_owner("COALESCE(from_owner_user, '')", 4));
  // `false` and `user` become ?4 and ?5, where visible_to_owner was told to begin.
  const int cancelled = db.run(statement, sender.workspace, sender.project, id, false, user);
  // One entry, however many messages were cancelled, and none if there were none. It goes under
  // the sender's project, while the other changes go under the recipient's.
  if (cancelled > 0) record_change(db, "cancel_message", sender, now);
  return static_cast<std::uint64_t>(cancelled);
}

std::vector<Inbox> inboxes(db::Connection& db, const Viewer& viewer) {
  // The condition from access::readable starts at ?1, so the viewer's two values are the only
  // parameters. Projects with nothing pending are listed too, with 0.
  static const std::string sql =
      "SELECT p.id, w.name, p.name, (SELECT COUNT(*) FROM agent_messages WHERE to_workspace_id = p.workspace_id"
      "   AND to_project_id = p.id AND state = 'pending')"
      " FROM projects p JOIN workspaces w ON w.id = p.workspace_id WHERE " +
      access::readable("p.id", 1) + " ORDER BY w.name, p.name";
  std::vector<Inbox> found;
  for (const db::Row& row : db.query(sql, viewer.is_unrestricted, viewer.person())) {
    Inbox inbox{row.get<Uuid>(0).text(), row.get<std::string>(1), row.get<std::string>(2), row.get<std::uint64_t>(3)};
    if (!project_names::is_reserved(inbox.project)) found.push_back(std::move(inbox));
  }
  return found;
}

std::vector<Inbox> waiting(db::Connection& db, const Viewer& viewer) {
  std::vector<Inbox> found = inboxes(db, viewer);
  std::erase_if(found, [](const Inbox& inbox) { return inbox.pending == 0; });
  // Has to be stable, so that equal counts keep their order by workspace and project: a with 2, b
  // with 5 and c with 2 become b, a, c.
  std::ranges::stable_sort(found, std::ranges::greater(), &Inbox::pending);
  return found;
}

std::vector<Message> latest(db::Connection& db, const Scope& project, Box box, std::optional<State> state,
                            std::int64_t limit, std::int64_t offset) {
  std::vector<Message> found;
  // The state can be put into the text because its name comes from the fixed list in
  // names_of(State). Sorting by id as well keeps messages of the same time in one order from page
  // to page.
  for (const db::Row& row :
       db.query(fmt::format("SELECT {} FROM agent_messages WHERE {}{} ORDER BY created_at DESC, id DESC LIMIT ?3 OFFSET ?4",
                            columns, of_project(box), state ? fmt::format(" AND state = '{}'", record::name(*state)) : ""),
                project.workspace, project.project, limit, offset))
    found.push_back(from_row(row));
  return found;
}

std::uint64_t count(db::Connection& db, const Scope& recipient, State state) {
  return db.value<std::uint64_t>(
      "SELECT COUNT(*) FROM agent_messages WHERE to_workspace_id = ?1 AND to_project_id = ?2 AND state = ?3",
      recipient.workspace, recipient.project, record::name(state));
}

std::optional<Message> find(db::Connection& db, const Scope& recipient, const Uuid& id) {
  auto message = read(db, id);
  // A message of another project looks just like one that does not exist.
  return message && message->to_project_id == recipient.project.text() ? std::move(message) : std::nullopt;
}

std::optional<Message> hold(db::Connection& db, const Scope& recipient, const Uuid& id, Micros now) {
  // Only one caller can get it: the second finds it in editing and no row changes. Until release,
  // claim, cancel and list pass it over, since they ask for pending.
  if (db.run("UPDATE agent_messages SET state = 'editing' WHERE to_workspace_id = ?1 AND to_project_id = ?2 AND id = ?3"
             " AND state = 'pending'",
             recipient.workspace, recipient.project, id) == 0)
    return std::nullopt;
  record_change(db, "edit_message_begin", recipient, now);
  return read(db, id);
}

bool release(db::Connection& db, const Scope& recipient, const Uuid& id, const std::optional<Correction>& correction,
             Micros now) {
  // Both statements below use ?1 to ?3 for this, so the values of a correction begin at ?4.
  constexpr std::string_view held = "to_workspace_id = ?1 AND to_project_id = ?2 AND id = ?3 AND state = 'editing'";
  // created_at is left alone, so the message returns to its old place in the queue. An empty
  // subject is stored as NULL. Without a correction the text and the marks of an earlier edit stay
  // as they were.
  const int released =
      correction ? db.run(fmt::format("UPDATE agent_messages SET state = 'pending', subject = NULLIF(?4, ''), body = ?5,"
                                      " edited_at = ?6, edited_by = ?7 WHERE {}",
                                      held),
                          recipient.workspace, recipient.project, id, correction->subject, correction->body, now,
                          correction->by)
                 : db.run(fmt::format("UPDATE agent_messages SET state = 'pending' WHERE {}", held), recipient.workspace,
                          recipient.project, id);
  if (released > 0) record_change(db, correction ? "edit_message_save" : "edit_message_release", recipient, now);
  return released > 0;
}

// --- Records ---------------------------------------------------------------------------------------------------------

const record::Names& names_of(Nature) {
  using enum Nature;
  static const record::Names names(
      "MessageNature",
      {{unknown, "unknown"}, {measured, "measured"}, {reported, "reported"}, {inferred, "inferred"}});
  return names;
}

const record::Names& names_of(State) {
  using enum State;
  // These words are stored in the table and also stand as literals in the statements above.
  // Whoever renames one has to change those and the existing rows with it.
  static const record::Names names(
      "MessageState",
      {{pending, "pending"}, {claimed, "claimed"}, {cancelled, "cancelled"}, {editing, "editing"}});
  return names;
}

const record::Names& names_of(Box) {
  static const record::Names names("MessageBox", {{Box::inbox, "inbox"}, {Box::outbox, "outbox"}});
  return names;
}

const record::Table& Message::table() {
  using record::defaulted, record::required, record::optional;
  using M = Message;
  // Static because a reference to it is returned. Of these fields, `from` and `to` are the ones
  // that hide_names may have emptied.
  static const auto table = record::Table::of<M>("AgentMessage", {
      required<&M::id>("id"),
      required<&M::to_workspace_id>("to_workspace_id"),
      required<&M::to_project_id>("to_project_id"),
      optional<&M::to_agent>("to_agent"),
      required<&M::from_workspace_id>("from_workspace_id"),
      required<&M::from_project_id>("from_project_id"),
      required<&M::from_agent>("from_agent"),
      optional<&M::from_owner_user>("from_owner_user"),
      optional<&M::edited_by>("edited_by").left_out(),
      optional<&M::subject>("subject"),
      required<&M::body>("body"),
      required<&M::nature>("nature"),
      optional<&M::evidence>("evidence"),
      required<&M::state>("state"),
      required<&M::created_at>("created_at"),
      optional<&M::claimed_at>("claimed_at"),
      defaulted<&M::from>("from"),
      defaulted<&M::to>("to"),
  });
  return table;
}

}  // namespace orvane::messages
