/*
 * Ties a native session of an agent to a managed run and keeps that run's lease alive from
 * outside. Everything starts from the session's latest attached run: poll() reports on it and
 * renews the lease, attach() polls first and starts a new run only if that one can't go on, and
 * expect_last_words() shortens the lease at the end. Nothing is kept in memory, so the state is
 * what the managed_runs table holds.
 */
#include "store/sessions/attached_runs.h"

#include <fmt/format.h>
#include <utility>

#include "base/text.h"

namespace orvane::attached_runs {
namespace {

struct Latest {
  Uuid run;
  Uuid workstream;
  std::string name;
  std::string state;
  bool has_successor;  // somebody has begun another one there since
};

// The highest rowid stands for the latest run. The owner is compared with IS, so a session without
// an owner finds runs without one. Any later run in the same workstream makes a successor, whoever
// started it.
std::optional<Latest> latest(db::Connection& db, const Session& session) {
  static const std::string sql = fmt::format(
      "SELECT r.id, w.id, w.name, r.state,"
      " EXISTS (SELECT 1 FROM managed_runs later WHERE later.workstream_id = w.id AND later.rowid > r.rowid)"
      " FROM managed_runs r JOIN workstreams w ON w.id = r.workstream_id"
      " WHERE r.agent_kind = ?1 AND r.native_session_id = ?2 AND r.owner_user IS ?3 AND {}"
      " ORDER BY r.rowid DESC LIMIT 1",
      managed_runs::is_attached("r"));
  db::Rows rows = db.query(sql, record::name(session.agent), session.native_id, session.owner);
  if (!rows.next()) return std::nullopt;
  const db::Row& row = rows.row();
  return Latest{row.get<Uuid>(0), row.get<Uuid>(1), row.get<std::string>(2), row.get<std::string>(3), row.get<bool>(4)};
}

// Sets the lease anew from now instead of adding to it. It also brings back a run that is no
// longer active, so callers have to rule out finished and superseded ones first.
void hold(db::Connection& db, const Uuid& run, Micros silence, Micros now) {
  db.run("UPDATE managed_runs SET state = 'active', ended_at = NULL, lease_expires_at = ?2 WHERE id = ?1", run,
         now + silence);
}

}  // namespace

// The argument's value is not used; its type picks the overload.
const record::Names& names_of(State) {
  using enum State;
  static const record::Names names(
      "AttachState", {{active, "active"}, {superseded, "superseded"}, {unattached, "unattached"}});
  return names;
}

const record::Table& Attachment::table() {
  using A = Attachment;
  static const auto table = record::Table::of<A>("PollAttachedSessionResponse", {
      record::required<&A::state>("state"),
      record::optional<&A::run_id>("run_id").left_out(),
      record::optional<&A::workstream_id>("workstream_id").left_out(),
      record::optional<&A::workstream_name>("workstream_name").left_out(),
      record::optional<&A::source_cursor>("source_cursor").left_out(),
  });
  return table;
}

managed_runs::Run attach(db::Connection& db, managed_runs::Start start, const Session& session, Micros silence,
                         Micros now) {
  const OwnerVisibility who{.owner = session.owner};
  Attachment known = poll(db, session, silence, now);  // it may only have been compacted
  // A superseded session gets a new run here, just like one that was never attached.
  if (known.state != State::active) {
    start.lease_owner = fmt::format("{}{}", managed_runs::attached_owner, text::first_bytes(session.native_id, 8));
    // A workstream that can't be found becomes the name of a new one. The exchange empties the old
    // field, so that the request doesn't ask for both.
    if (start.workstream && !workstreams::find(db, start.checkout, start.workstream))
      start.new_workstream = std::exchange(start.workstream, std::nullopt);
    known.run_id = managed_runs::start(db, start, now).run_id;
    // The lease has to last for the allowed silence, whatever start() has set.
    hold(db, *known.run_id, silence, now);
  }
  return *managed_runs::join(db, *known.run_id, who, session.agent, session.native_id, now);
}

Attachment poll(db::Connection& db, const Session& session, Micros silence, Micros now) {
  const auto found = latest(db, session);
  // A finished run is not revived: the session counts as unattached, and no ids are returned.
  if (!found || found->state == "finished") return {};
  Attachment attachment{.state = found->has_successor ? State::superseded : State::active,
                        .run_id = found->run,
                        .workstream_id = found->workstream,
                        .workstream_name = found->name};
  // A superseded run is still reported, but its lease stays as it is, since others now work there.
  if (!found->has_successor) hold(db, found->run, silence, now);
  // A missing row and a NULL cursor both end up as no cursor.
  attachment.source_cursor = db.one<std::optional<std::string>>(
      "SELECT source_cursor FROM workstream_native_sessions WHERE workstream_id = ?1 AND agent_kind = ?2"
      " AND native_session_id = ?3",
      found->workstream, record::name(session.agent), session.native_id).value_or(std::nullopt);
  return attachment;
}

// MIN can only shorten the lease: with 900 seconds left it falls to 60, with 10 left it stays at
// 10. A run that is not active is left alone.
void expect_last_words(db::Connection& db, const Session& session, Micros now) {
  constexpr Micros patience = 60 * micros_per_second;
  if (const auto found = latest(db, session))
    db.run("UPDATE managed_runs SET lease_expires_at = MIN(lease_expires_at, ?2) WHERE id = ?1 AND state = 'active'",
           found->run, now + patience);
}

}  // namespace orvane::attached_runs
