/*
 * Lists the open handoffs of a project and expires them on request. Each operation resolves the
 * project first and then makes one store call. The list is read with sees_all, whereas expiry
 * passes the caller's identity as owner, so a handoff that is listed need not be one that the same
 * caller can expire.
 */
#include "admin/handoffs.h"

#include <algorithm>

#include "store/sessions/handoffs.h"

namespace orvane::admin {

const record::Table& HandoffsQuery::table() {
  static const auto table = record::Table::of<HandoffsQuery>(
      "HandoffsQuery", {
                           record::required<&HandoffsQuery::workspace>("workspace"),
                           record::required<&HandoffsQuery::project>("project"),
                           record::defaulted<&HandoffsQuery::limit>("limit").count(),
                       });
  return table;
}

const record::Table& OpenHandoff::table() {
  static const auto table = record::Table::of<OpenHandoff>(
      "OpenHandoff", {
                         record::required<&OpenHandoff::id>("id"),
                         record::required<&OpenHandoff::from_agent>("from_agent"),
                         record::optional<&OpenHandoff::to_agent>("to_agent"),
                         record::optional<&OpenHandoff::cwd>("cwd"),
                         record::required<&OpenHandoff::created_at_ms>("created_at_ms"),
                     });
  return table;
}

const record::Table& OpenHandoffs::table() {
  static const auto table = record::Table::of<OpenHandoffs>(
      "OpenHandoffsResponse", {
                                  record::required<&OpenHandoffs::handoffs>("handoffs"),
                              });
  return table;
}

OpenHandoffs open_handoffs(const HandoffsQuery& query, const Context& context) {
  const Scope project = find_project(context, query.workspace, query.project).ids;
  // A limit out of range is pulled in, not refused: 0 becomes 1, and 9999 becomes 500.
  const auto limit = std::clamp<std::uint64_t>(query.limit, 1, 500);
  const auto open = context.store.read([&](db::Connection& db) {
    return handoffs::open(db, project, {.sees_all = true}, handoffs::Order::oldest_first, limit);
  });
  OpenHandoffs answer;
  for (const handoffs::Handoff& handoff : open) {
    // The store counts in microseconds and the answer in milliseconds, so 1700000000123456 becomes
    // 1700000000123. Agents go out by name, and a missing to_agent stays missing.
    answer.handoffs.push_back(
        {.id = handoff.id.text(),
         .from_agent = std::string(record::name(handoff.from_agent)),
         .to_agent = handoff.to_agent ? std::optional<std::string>(record::name(*handoff.to_agent))
                                      : std::nullopt,
         .cwd = handoff.directory,
         .created_at_ms = handoff.created_at / 1000});
  }
  return answer;
}

const record::Table& ExpireHandoffsRequest::table() {
  using R = ExpireHandoffsRequest;
  // confirm may be left out, but it is false then, and expire_handoffs refuses the request.
  static const auto table =
      record::Table::of<R>("ExpireHandoffsRequest",
                           {
                               record::required<&R::workspace>("workspace"),
                               record::required<&R::project>("project"),
                               record::defaulted<&R::confirm>("confirm"),
                               record::optional<&R::older_than_days>("older_than_days").left_out(),
                           });
  return table;
}

const record::Table& ExpireHandoffsAnswer::table() {
  using A = ExpireHandoffsAnswer;
  static const auto table = record::Table::of<A>("ExpireHandoffsResponse",
                                                 {
                                                     record::required<&A::expired>("expired"),
                                                     record::required<&A::workspace>("workspace"),
                                                     record::required<&A::project>("project"),
                                                 });
  return table;
}

ExpireHandoffsAnswer expire_handoffs(const ExpireHandoffsRequest& request, const Context& context) {
  if (!request.confirm) throw Refusal(400, "expiring the handoff backlog requires confirm=true");
  const ResolvedScope project = find_project(context, request.workspace, request.project);
  // One reading of the clock serves both the age limit and the expiry itself.
  const Micros now = now_micros();
  // Left empty, it sets no age limit.
  std::optional<Micros> until;
  if (request.older_than_days) {
    // The days are capped at the whole days contained in now before they are multiplied, so until
    // can't fall below zero. Uncapped, 4294967295 days in microseconds would overflow 64 bits. If
    // now lies in day 20000, that request is cut to 20000 days, and until keeps only the part of
    // the current day; 30 days are simply subtracted, and 0 days give now.
    until = now - std::min(Micros{*request.older_than_days}, now / micros_per_day) * micros_per_day;
  }
  const int expired = context.store.write("expire_open_handoffs", [&](db::Connection& db) {
    return handoffs::expire(db, project.ids, {.owner = context.caller.actor.identity_key()}, until,
                            context.caller.user_id, now);
  });
  // The names come from the resolved project, so they can differ from those that were sent.
  return {static_cast<std::uint64_t>(expired), project.workspace, project.project};
}

}  // namespace orvane::admin
