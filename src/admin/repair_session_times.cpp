/*
 * Corrects the start and end times of sessions in one project, from a list of candidates in the
 * request. The input is checked and converted completely before the store is opened for writing,
 * and the repair then runs in a single write. Unless the request confirms, that write is rolled
 * back, and the report shows what would have changed. The store decides which sessions are
 * repaired and which are skipped; here its results are only turned into texts and records.
 */
#include "admin/repair_session_times.h"

#include "base/text.h"
#include "store/sessions/times.h"

namespace orvane::admin {

using record::defaulted;
using record::optional;
using record::required;

const record::Table& SessionTimes::table() {
  using S = SessionTimes;
  static const auto table = record::Table::of<S>(
      "RepairSessionTimesItem", {
                                    required<&S::session_id>("session_id"),
                                    required<&S::started_at_us>("started_at_us"),
                                    optional<&S::ended_at_us>("ended_at_us").left_out(),
                                });
  return table;
}

const record::Table& RepairSessionTimesRequest::table() {
  using R = RepairSessionTimesRequest;
  static const auto table =
      record::Table::of<R>("RepairSessionTimesRequest", {
                                                            required<&R::workspace>("workspace"),
                                                            required<&R::project>("project"),
                                                            required<&R::sessions>("sessions"),
                                                            defaulted<&R::confirm>("confirm"),
                                                        });
  return table;
}

const record::Table& RepairedSession::table() {
  using S = RepairedSession;
  static const auto table =
      record::Table::of<S>("RepairedItem", {
                                               required<&S::session_id>("session_id"),
                                               required<&S::old_started_at_us>("old_started_at_us"),
                                               optional<&S::old_ended_at_us>("old_ended_at_us"),
                                               required<&S::new_started_at_us>("new_started_at_us"),
                                               optional<&S::new_ended_at_us>("new_ended_at_us"),
                                               defaulted<&S::end_kept_open>("end_kept_open"),
                                           });
  return table;
}

const record::Table& SkippedSession::table() {
  using S = SkippedSession;
  static const auto table =
      record::Table::of<S>("SkippedItem", {
                                              required<&S::session_id>("session_id"),
                                              required<&S::reason>("reason"),
                                          });
  return table;
}

const record::Table& RepairSessionTimesReport::table() {
  using R = RepairSessionTimesReport;
  static const auto table =
      record::Table::of<R>("RepairSessionTimesReport", {
                                                           required<&R::workspace>("workspace"),
                                                           required<&R::project>("project"),
                                                           required<&R::dry_run>("dry_run"),
                                                           required<&R::repaired>("repaired"),
                                                           required<&R::skipped>("skipped"),
                                                       });
  return table;
}

RepairSessionTimesReport repair_session_times(const RepairSessionTimesRequest& request,
                                              const Context& context) {
  // Checked before the project lookup and the parsing, so an oversized request costs little. The
  // limit itself is allowed: 2000 sessions pass, 2001 are refused.
  if (request.sessions.size() > request.most_sessions)
    throw Refusal(400, fmt::format("sessions: at most {} candidates per request, got {}",
                                   request.most_sessions, request.sessions.size()));
  const ResolvedScope project = find_project(context, request.workspace, request.project);
  std::vector<session_times::Times> sessions;
  // A single malformed id refuses the whole request. As no write has begun by then, there is never
  // a half-applied list.
  for (const SessionTimes& times : request.sessions) {
    // Spaces around an id are tolerated; the refusal quotes the text as it was sent, spaces
    // included.
    const auto id = Uuid::parse(text::trim(times.session_id));
    if (!id)
      throw Refusal(400, "session_id must be a full UUID, and " + text::quoted(times.session_id) +
                             " is none");
    sessions.push_back({*id, times.started_at_us, times.ended_at_us});
  }
  // The project's ids go along with the sessions, so the store can tell which project the request
  // means. The caller and the present moment are passed too, as the store is not given the
  // Context.
  const auto done = context.store.write("repair_session_times", [&](db::Connection& db) {
    // The repair runs in full even without confirmation, so that the preview is made by the same
    // code as the real change.
    if (!request.confirm) db.roll_back_at_end();
    return session_times::repair(db, project.ids, sessions, context.caller.user_id, now_micros());
  });

  // Confirm defaults to false, so a request that doesn't mention it gets a dry run. The names are
  // those that find_project resolved, not the texts of the request.
  RepairSessionTimesReport report{
      .workspace = project.workspace, .project = project.project, .dry_run = !request.confirm};
  // The values are matched to the members of RepairedSession by position. Old and new times have
  // the same types, so swapping them here or reordering the struct would still compile and give a
  // wrong report.
  for (const session_times::Repaired& one : done.repaired)
    report.repaired.push_back({one.session.text(), one.old_start, one.old_end, one.new_start,
                               one.new_end, one.stays_open});
  // The store's reason is an enumerator; the report carries its name as text.
  for (const auto& [session, reason] : done.skipped)
    report.skipped.push_back({session.text(), std::string(record::name(reason))});
  return report;
}

}  // namespace orvane::admin
