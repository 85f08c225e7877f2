// Managed runs without a launcher. In checkouts that ask for it, an agent that was started by hand works in a workstream
// all the same: its hooks hold the lease in place of a launcher, for as long as it may be silent.
#pragma once

#include "store/sessions/managed_runs.h"

namespace orvane::attached_runs {

enum class State {
  active,
  superseded,  // others have gone on in the workstream while it was silent
  unattached,
};
const record::Names& names_of(State);

struct Attachment {
  State state = State::unattached;
  std::optional<Uuid> run_id{};  // also where others have gone on: for what was said before
  std::optional<Uuid> workstream_id{};
  std::optional<std::string> workstream_name{};
  std::optional<std::string> source_cursor{};  // how far its transcript has been read

  static const record::Table& table();
};

struct Session {
  AgentKind agent;
  std::string native_id;
  std::optional<std::string> owner{};
};

// Its lease lasts that long from now on. Throws a StoreError where the workstream is busy, or can't be had. A name that no
// workstream has yet makes one.
managed_runs::Run attach(db::Connection& db, managed_runs::Start start, const Session& session, Micros silence, Micros now);

// How the session stands. While it may go on there, this lengthens its lease.
Attachment poll(db::Connection& db, const Session& session, Micros silence, Micros now);

// Its agent has ended. Another process brings what was said last; if that can't, others need not wait for it.
void expect_last_words(db::Connection& db, const Session& session, Micros now);

}  // namespace orvane::attached_runs
