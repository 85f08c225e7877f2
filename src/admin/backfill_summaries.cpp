/*
 * Writes the missing summary pages of sessions that ended some days ago, one batch per call. The
 * request is checked and its cursor decoded first; then one read lists the sessions, and each that
 * has work gets a page that is linked to it in the store. Without confirm the same counts are made
 * but nothing is written. A full batch returns a cursor made from its last session, which the next
 * call passes back as after.
 */
#include "admin/backfill_summaries.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/digest.h"
#include "base/error.h"
#include "base/log.h"
#include "base/text.h"
#include "knowledge/sessions/page.h"
#include "store/sessions/missing_summaries.h"

namespace orvane::admin {
namespace {

constexpr log::Target log_admin{"orvane_mcp::admin"};

using missing_summaries::Place;

// Base64 of [ended_at, "session"]: callers hand it back as it is.
std::string cursor_of(const sessions::Session& session) {
  // The session must have ended, since the time is taken without a check. The id goes along to
  // tell apart sessions that ended in the same microsecond.
  const std::string text = json::write(json::Array{*session.ended_at, session.id.text()});
  return digest::base64url({reinterpret_cast<const std::uint8_t*>(text.data()), text.size()});
}

Place place_of(std::string cursor) {
  // Measured before the padding is added, so the limit applies to what the caller sent.
  const bool is_short = cursor.size() <= 256;
  // Cursors are made with the URL alphabet, while the decoder is given the ordinary one, so the
  // two characters that differ are put back.
  std::ranges::replace(cursor, '-', '+');
  std::ranges::replace(cursor, '_', '/');
  // Fills up to a multiple of four: 10 characters get (4 - 2) % 4 = 2 signs, and 12 get (4 - 0) %
  // 4 = 0. Without the outer remainder a full length would get four.
  cursor.append((4 - cursor.size() % 4) % 4, '=');
  try {
    // Whatever is wrong with a cursor, be it length, encoding, JSON, an element's type or a
    // missing element, leads to the one refusal at the end, because the exceptions thrown on the
    // way are swallowed.
    const auto text = is_short ? digest::from_base64(cursor) : std::nullopt;
    const json::Value place = json::parse(text.value_or(""));
    const auto session = Uuid::parse(place.as_array().at(1).as_string());
    // An array with more than two elements is refused too, even if the first two are good.
    if (session && place.as_array().size() == 2)
      return {place.as_array().at(0).as_int64(), *session};
  } catch (const std::exception&) {
  }
  throw Refusal(400, "after must be a valid backfill cursor of at most 256 bytes");
}

std::optional<Scope> project_of(const BackfillSummariesRequest& request, const Context& context) {
  if (!request.workspace && !request.project) return std::nullopt;
  // A name that was not sent is treated as a blank one, so past this check both optionals hold a
  // value and can be read below.
  if (text::is_blank(request.workspace.value_or("")) ||
      text::is_blank(request.project.value_or("")))
    throw Refusal(400, "workspace and project must be provided together and cannot be empty");
  return find_project(context, *request.workspace, *request.project).ids;
}

Micros days_ago(std::uint64_t days) {
  const Micros now = now_micros();
  // The days are capped at those since 1970, so the product cannot overflow and the result is
  // never negative. If now is 20,000.5 days, 30 days give 19,970.5, and any number above 20,000
  // gives 0.5.
  return now - static_cast<Micros>(std::min<std::uint64_t>(days, now / micros_per_day)) * micros_per_day;
}

// False when the session has changed meanwhile.
bool write_summary(const missing_summaries::Session& session, const Context& context) try {
  const knowledge::SessionPage page = knowledge::write_session_page(context.wiki, session);
  // A count that differs from the listed one means that the session changed after it was listed,
  // so the page is not linked to it.
  if (!page.version || page.observations != session.observations) return false;
  return context.store.write("backfill_session_summary", [&](db::Connection& db) {
    return missing_summaries::link(db, session, *page.version);
  });
} catch (const std::exception& error) {
  // An exception becomes a false for this session alone, so the rest of the batch goes on.
  log_admin.warn("session page could not be written",
                 {{"session", session.id.text()}, {"error", describe(error)}});
  return false;
}

}  // namespace

BackfillSummariesAnswer backfill_summaries(const BackfillSummariesRequest& request,
                                           const Context& context) {
  constexpr std::size_t most_samples = 20;
  if (request.ended_before_days == 0) throw Refusal(400, "ended_before_days must be at least 1");
  // Zero has to be refused: an empty list would then count as a full batch below, and back() would
  // be called on it.
  if (request.limit == 0 || request.limit > 2000)
    throw Refusal(400, "limit must be between 1 and 2000");
  // The cursor and the project are settled before the list is read, so a bad request ends before
  // any session is touched.
  const auto after = request.after ? std::optional(place_of(*request.after)) : std::nullopt;
  const auto project = project_of(request, context);
  const auto sessions = context.store.read([&](db::Connection& db) {
    return missing_summaries::list(db, days_ago(request.ended_before_days), request.limit, after,
                                   project);
  });

  BackfillSummariesAnswer answer{.selected = sessions.size()};
  // A full batch may have more behind it. If it was exactly the last, the next call finds nothing
  // and returns no cursor.
  if (sessions.size() == request.limit) answer.next_cursor = cursor_of(sessions.back());
  for (const missing_summaries::Session& session : sessions) {
    // The first 20 of the batch, including those that turn out to have no work.
    if (answer.sample_session_ids.size() < most_samples)
      answer.sample_session_ids.push_back(session.id.text());
    if (!session.has_work) {
      ++answer.lifecycle_only;
      continue;
    }
    // Without confirm the right side is never evaluated, so a trial run writes nothing and counts
    // each session with work as substantive.
    const bool is_done = !request.confirm || write_summary(session, context);
    // The choice yields the counter itself, which is then raised. Each session raises exactly one
    // of three, so substantive, lifecycle_only and skipped_changed add up to selected.
    ++(is_done ? answer.substantive : answer.skipped_changed);
    if (!is_done)
      log_admin.warn(
          "session summary was not backfilled: the session has changed, or its page is refused",
          {{"session", session.id.text()}});
  }
  // One checkpoint covers the whole batch, and there is none when no summary was linked.
  if (request.confirm && answer.substantive > 0)
    context.wiki.history().checkpoint("backfill ended session summaries");
  return answer;
}

const record::Table& BackfillSummariesRequest::table() {
  using R = BackfillSummariesRequest;
  // Only the age has to be sent. Both names are optional here, and project_of enforces that they
  // come together.
  static const auto table =
      record::Table::of<R>("SessionSummaryBackfillRequest",
                           {
                               record::required<&R::ended_before_days>("ended_before_days"),
                               record::defaulted<&R::limit>("limit"),
                               record::optional<&R::after>("after"),
                               record::optional<&R::workspace>("workspace"),
                               record::optional<&R::project>("project"),
                               record::defaulted<&R::confirm>("confirm"),
                           });
  return table;
}

const record::Table& BackfillSummariesAnswer::table() {
  using A = BackfillSummariesAnswer;
  static const auto table =
      record::Table::of<A>("SessionSummaryBackfillReport",
                           {
                               record::required<&A::selected>("selected"),
                               record::required<&A::substantive>("substantive"),
                               record::required<&A::lifecycle_only>("lifecycle_only"),
                               record::required<&A::skipped_changed>("skipped_changed"),
                               record::required<&A::sample_session_ids>("sample_session_ids"),
                               record::optional<&A::next_cursor>("next_cursor"),
                           });
  return table;
}

}  // namespace orvane::admin
