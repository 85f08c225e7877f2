// What stands around every operation that moves, joins or ends projects and sessions: webhooks are asked before and
// told after, the wiki's history gets a commit on each side, and all who remember projects hear of it.
#pragma once

#include "admin/operation.h"
#include "core/settings/webhooks.h"
#include "store/errors.h"
#include "wiki/admission.h"
#include "wiki/relocation.h"

namespace orvane::admin {

// What the store refuses, with the status for it. Everything else is a fault of ours.
template <class Step>
auto answering_refusals(const Step& step, int status_of_missing = 404) {
  try {
    return step();
  } catch (const StoreError& error) {
    using enum StoreError::Kind;
    switch (error.kind()) {
      case project_name_taken:
      case workspace_name_taken:
      case invalid_project_name:
      case invalid_workspace_name:
        throw Refusal(422, error.what());
      case not_found:
        throw Refusal(status_of_missing, error.what());
      case managed_run_active:
      case project_sessions_open:
      case page_path_collides:
      case page_path_taken:
      case duplicate:
      case invalid_state:
        throw Refusal(409, error.what());
      default:
        throw;
    }
  }
}

// A preview needs no consent; for everything else this throws what the request lacks.
wiki::Doing read_consent(bool is_confirmed, bool is_preview);

// "work/api"
std::string label(const projects::Project& project);
std::string label(std::string_view workspace, std::string_view project);

// The one that is called exactly so, or has this id.
projects::Project find_exactly(const Context& context, std::string_view workspace,
                               const std::optional<std::string>& name, const std::optional<std::string>& id = {});

// The memory that all projects share, and people's own profiles, are looked for where they are.
void refuse_to_move_reserved(const projects::Project& project);

// Somebody did something there within the last hours (ActiveProjects::lifetime).
bool is_active(const Context& context, const Uuid& project);

class Reorganization {
 public:
  // `what` names the operation and where; `message` is that of the commit. A purge keeps no commit from before: that
  // would hold what is to go.
  Reorganization(const Context& context, AdmissionContext what, std::string message);

  const std::optional<std::string>& pre_checkpoint() const { return pre_checkpoint_; }
  // Of files that could not follow.
  void warn(const std::optional<std::string>& warning);
  // Call it after the change. Nothing here can undo that any more.
  void finish();
  const std::optional<std::string>& checkpoint() const { return checkpoint_; }
  const std::optional<std::string>& warning() const { return warning_; }

 private:
  const Context& context_;
  AdmissionContext what_;
  const std::string message_;
  std::optional<std::string> pre_checkpoint_;
  std::optional<std::string> checkpoint_;
  std::optional<std::string> warning_;
};

// After a purge, on request: writes the whole file anew, which takes minutes and as much room as it has. Returns whether
// that was done: on a full disk it can't be.
bool compact_database(const Context& context);

}  // namespace orvane::admin
