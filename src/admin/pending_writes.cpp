/*
 * Lists, shows, compares and decides proposed page changes. Requests about a single proposal go
 * through find, which takes the id from the request parameters and the project from the query
 * string, and refuses what is malformed or not in that project. Approving and rejecting hand the
 * proposal to the wiki layer, which may report that a decision was already made, and set a
 * checkpoint in the wiki history after success. Failures found here leave as a Refusal: 400 for
 * input, 404 for no such proposal, 409 for an earlier decision or a conflict, 502 for admission
 * errors other than a refusal.
 */
#include "admin/pending_writes.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/given.h"
#include "wiki/proposal_pages.h"
#include "wiki/webhook.h"

namespace orvane::admin {
namespace {

Proposal find(const PendingWriteQuery& query, const Context& context) {
  const std::string_view id = context.request.parameter("id");
  const auto proposal_id = Uuid::parse(id);
  if (!proposal_id)
    throw Refusal(
        400, fmt::format("invalid proposal id: malformed record in store: invalid uuid: {}", id));
  const Scope project = find_project(context, query.workspace, query.project).ids;
  // The search is bound to the project, so an id that exists in another project gets the same 404
  // as one that exists nowhere.
  auto proposal = context.store.read(
      [&](db::Connection& db) { return proposals::find(db, project, *proposal_id); });
  if (!proposal) throw Refusal(404, "proposal not found in scope");
  return *std::move(proposal);
}

// Of a POST, whose input is its body.
Proposal find(const Context& context) {
  try {
    // A record::Error is turned into a 400 here, because the query string of a POST is read by
    // hand. A Refusal from the inner find is no record::Error and passes through unchanged.
    return find(record::from_query<PendingWriteQuery>(context.request.query), context);
  } catch (const record::Error& error) {
    throw Refusal(400, fmt::format("Failed to deserialize query string: {}", error.what()));
  }
}

[[noreturn]] void refuse_second_decision() {
  // Conflicts are answered with 409 too, so the code field lets a client tell the two apart.
  throw Refusal(409, std::string(proposals::decided_already), {{"code", "decided-already"}});
}

}  // namespace

std::vector<ProposalSummary> list_pending_writes(const PendingWritesQuery& query,
                                                 const Context& context) {
  const Scope project = find_project(context, query.workspace, query.project).ids;
  std::optional<ProposalStatus> status;
  if (const auto name = given(query.status)) {
    status = record::find<ProposalStatus>(*name);
    if (!status)
      throw Refusal(
          400, fmt::format("malformed record: unknown auto-improve proposal status: {}", *name));
  }
  // Clamped while still unsigned: 0 becomes 1 and 1000 becomes 200, and a number above the signed
  // range becomes 200 instead of a negative limit after the cast.
  const auto limit = static_cast<std::int64_t>(std::clamp<std::uint64_t>(query.limit, 1, 200));
  return context.store.read(
      [&](db::Connection& db) { return proposals::list(db, project, status, limit); });
}

Proposal show_pending_write(const PendingWriteQuery& query, const Context& context) {
  return find(query, context);
}

PendingWriteDiff compare_pending_write(const PendingWriteQuery& query, const Context& context) {
  const Proposal proposal = find(query, context);
  const std::string& path = proposal.summary.target_path;
  const auto page = context.store.read(
      [&](db::Connection& db) { return pages::latest(db, proposal.scope(), path); });
  // No line-by-line comparison: both bodies go in whole, the current one first. A page that
  // doesn't exist yet has an empty body there.
  return {std::string(context.request.parameter("id")),
          fmt::format("--- before/{0}\n+++ after/{0}\n@@\n{1}\n--- proposed ---\n{2}\n", path,
                      page ? page->body : "", proposal.body_markdown)};
}

PendingWriteDecision approve_pending_write(const Context& context) {
  using Outcome = wiki::Approval::Outcome;
  const Proposal proposal = find(context);
  wiki::Approval approval;
  try {
    approval = wiki::approve(context.wiki, proposal, context.caller);
  } catch (const AdmissionError& error) {
    throw Refusal(error.kind() == AdmissionError::Kind::refused ? 409 : 502, error.what());
  }
  if (approval.outcome == Outcome::decided_already) refuse_second_decision();
  if (approval.outcome == Outcome::conflict) {
    // Read again, since the copy above was taken before approve ran and may lack the reason stored
    // with the conflict.
    const auto decided = find(context);
    throw Refusal(409, decided.decision_reason.value_or(std::string(proposals::changed_since)),
                  {{"status", record::name(ProposalStatus::conflict)}});
  }
  // Reached only when none of the refusals above was thrown, so a failed approval sets no
  // checkpoint here.
  context.wiki.history().checkpoint(fmt::format("approve {}", proposal.summary.target_path));
  return {std::string(record::name(ProposalStatus::approved)), approval.version->text()};
}

PendingWriteDecision reject_pending_write(const RejectRequest& request, const Context& context) {
  const Proposal proposal = find(context);
  if (!wiki::reject(context.wiki, proposal, request.reason, context.caller)) refuse_second_decision();
  context.wiki.history().checkpoint(fmt::format("reject {}", proposal.summary.target_path));
  // page_id stays empty, as a rejection makes no version of the page.
  return {std::string(record::name(ProposalStatus::rejected))};
}

// --- Records -------------------------------------------------------------------------------------

const record::Table& PendingWritesQuery::table() {
  using Q = PendingWritesQuery;
  static const auto table =
      record::Table::of<Q>("PendingWritesQuery", {
                                                     record::required<&Q::workspace>("workspace"),
                                                     record::required<&Q::project>("project"),
                                                     record::optional<&Q::status>("status"),
                                                     record::defaulted<&Q::limit>("limit").count(),
                                                 });
  return table;
}

const record::Table& PendingWriteQuery::table() {
  using Q = PendingWriteQuery;
  // The id is no field here: find takes it from the request parameters.
  static const auto table =
      record::Table::of<Q>("ScopeQuery", {
                                             record::required<&Q::workspace>("workspace"),
                                             record::required<&Q::project>("project"),
                                         });
  return table;
}

const record::Table& PendingWriteDiff::table() {
  using D = PendingWriteDiff;
  static const auto table =
      record::Table::of<D>("DiffResponse", {
                                               record::required<&D::proposal_id>("proposal_id"),
                                               record::required<&D::diff>("diff"),
                                           });
  return table;
}

const record::Table& PendingWriteDecision::table() {
  using D = PendingWriteDecision;
  static const auto table = record::Table::of<D>(
      "PendingWriteDecision", {
                                  record::required<&D::status>("status"),
                                  record::optional<&D::page_id>("page_id").left_out(),
                              });
  return table;
}

const record::Table& RejectRequest::table() {
  static const auto table = record::Table::of<RejectRequest>(
      "PendingRejectRequest", {
                                  record::optional<&RejectRequest::reason>("reason"),
                              });
  return table;
}

}  // namespace orvane::admin
