// What goes wrong in the store. People act on these texts, and the layers above choose a status by the
// kind, so both are fixed here.
#pragma once

#include <string>
#include <string_view>

#include "base/fixed_error.h"

namespace orvane {

enum class StoreErrorKind {
  sqlite,
  damaged,
  migration,
  uninitialized_snapshot,
  data_schema_ahead,
  migration_history_gap,
  io,
  serde,
  writer_closed,
  reader_closed,
  session_collision,
  session_agent_mismatch,
  memory,
  project_name_taken,
  project_name_ambiguous,
  invalid_project_name,
  not_found,
  session_purged,
  managed_run_boundary_refused,
  managed_run_lease_lapsed,
  workspace_not_empty,
  managed_run_active,
  project_sessions_open,
  workspace_name_taken,
  page_path_collides,
  page_path_taken,
  invalid_workspace_name,
  duplicate,
  os,
  forbidden,
  malformed_record,
  invalid_state,
  workstream_busy,
  workstream_name_taken,
};
std::string_view text_of(StoreErrorKind kind);

class StoreError : public FixedError<StoreErrorKind> {
  using FixedError::FixedError;
};

}  // namespace orvane
