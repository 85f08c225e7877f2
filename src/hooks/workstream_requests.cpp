/*
 * Lays down how the requests and answers about managed runs are read and written as JSON, one
 * table for each type. Each table is a function-local static, so it is built on the first call and
 * shared afterwards. Tables check which fields are there, while rules between fields, such as two
 * that exclude each other, are left to the routes.
 */
#include "hooks/workstream_requests.h"

namespace orvane::hooks {
namespace {

// Puts the fields of CheckoutRequest before those of the type that derives from it, so the three
// requests about a checkout name them alike.
std::vector<record::Field> with_checkout(std::vector<record::Field> fields) {
  using R = CheckoutRequest;
  fields.insert(fields.begin(), {record::required<&R::place>("place"),
                                 record::optional<&R::project_id>("project_id").left_out(),
                                 record::required<&R::repo_fingerprint>("repo_fingerprint"),
                                 record::required<&R::worktree_fingerprint>("worktree_fingerprint")});
  return fields;
}

}  // namespace

const record::Table& StartRun::table() {
  using R = StartRun;
  // Required means present, not filled: Routes::start refuses blank values itself, and also a
  // request with both workstream and new_workstream.
  static const auto table = record::Table::of<R>("PrepareManagedRunRequest", with_checkout({
      record::required<&R::cwd>("cwd"),
      record::required<&R::agent>("agent"),
      record::defaulted<&R::available_agents>("available_agents"),
      record::optional<&R::workstream>("workstream").left_out(),
      record::optional<&R::new_workstream>("new_workstream").left_out(),
      record::defaulted<&R::force_unlock>("force_unlock"),
      record::defaulted<&R::fresh>("fresh"),
      record::optional<&R::former_worktree_fingerprint>("former_worktree_fingerprint").left_out(),
      record::required<&R::lease_owner>("lease_owner"),
  }));
  return table;
}

const record::Table& RunStatus::table() {
  using S = RunStatus;
  // Fields are tied to members by pointer, so their order here is free, unlike the order in the
  // struct, which Routes::status relies on.
  static const auto table = record::Table::of<S>("ManagedRunStatus", {
      record::required<&S::run_id>("run_id"),
      record::required<&S::workstream_id>("workstream_id"),
      record::required<&S::agent>("agent"),
      record::optional<&S::native_session_id>("native_session_id").left_out(),
      record::defaulted<&S::native_session_linked>("native_session_linked"),
      record::required<&S::context_delivered>("context_delivered"),
      record::required<&S::state>("state"),
  });
  return table;
}

const record::Table& RunContext::table() {
  // The one field is optional, so an answer without it is valid and means that there is nothing to
  // tell.
  static const auto table = record::Table::of<RunContext>(
      "ManagedRunContextResponse", {record::optional<&RunContext::context>("context").left_out()});
  return table;
}

const record::Table& Checkpoint::table() {
  using C = Checkpoint;
  // No field is required, so an empty object is a valid checkpoint, as for a directory without a
  // branch.
  static const auto table = record::Table::of<C>("WorkstreamCheckpoint", {
      record::optional<&C::head>("head").left_out(),
      record::optional<&C::branch>("branch").left_out(),
      record::optional<&C::dirty_hash>("dirty_hash").left_out(),
      record::defaulted<&C::changed_paths>("changed_paths"),
  });
  return table;
}

const record::Table& FinishRun::table() {
  using F = FinishRun;
  // The checkpoint must be there even if it is empty. A request that does not mention complete
  // keeps the member's initial value, true.
  static const auto table = record::Table::of<F>("FinishManagedRunRequest", {
      record::optional<&F::native_session_id>("native_session_id").left_out(),
      record::optional<&F::source_cursor>("source_cursor").left_out(),
      record::defaulted<&F::events>("events"),
      record::defaulted<&F::complete>("complete"),
      record::required<&F::checkpoint>("checkpoint"),
      record::defaulted<&F::losses>("losses"),
      record::optional<&F::exit_code>("exit_code").left_out(),
  });
  return table;
}

const record::Table& NamedProject::table() {
  // Presence is all that is asked here; blank or overlong names are refused by Routes::candidates.
  static const auto table = record::Table::of<NamedProject>("ManagedProjectCandidatesRequest", {
      record::required<&NamedProject::workspace>("workspace"),
      record::required<&NamedProject::project>("project"),
  });
  return table;
}

const record::Table& ProjectCandidates::table() {
  // Truncated is required, so that a reader always learns whether the list was cut.
  static const auto table = record::Table::of<ProjectCandidates>("ManagedProjectCandidatesResponse", {
      record::required<&ProjectCandidates::candidates>("candidates"),
      record::required<&ProjectCandidates::truncated>("truncated"),
  });
  return table;
}

const record::Table& ListWorkstreams::table() {
  using R = ListWorkstreams;
  // The limit has to be sent, although the struct starts it at 20; only the offset may be missing.
  static const auto table = record::Table::of<R>("ListManagedWorkstreamsRequest", with_checkout({
      record::required<&R::limit>("limit"),
      record::defaulted<&R::offset>("offset"),
  }));
  return table;
}

const record::Table& RenameWorkstream::table() {
  using R = RenameWorkstream;
  // Both ways to name the workstream are optional here, and Routes::rename insists on exactly one
  // of them.
  static const auto table = record::Table::of<R>("RenameManagedWorkstreamRequest", with_checkout({
      record::optional<&R::from>("from").left_out(),
      record::optional<&R::workstream_id>("workstream_id").left_out(),
      record::required<&R::to>("to"),
  }));
  return table;
}

}  // namespace orvane::hooks
