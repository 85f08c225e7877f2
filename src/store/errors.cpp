/*
 * Maps each kind of store error to a fixed message template. The {} marks stand for values given
 * elsewhere, so their number and order are a contract with the code that supplies them: whoever
 * changes a template has to change its arguments as well. The views point at string literals and
 * stay valid for the whole run.
 */
#include "store/errors.h"

namespace orvane {

std::string_view text_of(StoreErrorKind kind) {
  using Kind = StoreErrorKind;
  // There is no default branch, so a compiler that warns about unhandled enumerators can point out
  // a kind added without a text here.
  switch (kind) {
    case Kind::sqlite: return "sqlite: {}";
    case Kind::damaged:
      return "the database is damaged ({}). Stop orvane, put the folder db/ of its data directory "
             "aside and start it again: projects and pages come back from wiki/";
    case Kind::migration: return "migration: {}";
    case Kind::uninitialized_snapshot:
      return "backup has no initialized orvane database snapshot at db/memory.sqlite; restore "
             "requires an existing snapshot with applied migration history";
    // Two values, in this order: the migration found in the store, then the highest one this build
    // ships. With 42 and 40 the text says that migration 42 is applied and the build goes through
    // V40.
    case Kind::data_schema_ahead:
      return "memory database schema is newer than this orvane build: the store has migration {} "
             "applied, but this build only ships migrations through V{}. Run an orvane release at "
             "least as new as the one that wrote this data; a newer store cannot be opened by an "
             "older binary.";
    case Kind::migration_history_gap:
      return "memory database migration history has a gap: migration {} is not recorded, but a later "
             "migration is already applied. Back up the data directory and report the migration "
             "history for review before attempting a repair.";
    // Nothing but the value: what is passed in must be a whole message by itself.
    case Kind::io: return "{}";
    case Kind::serde: return "serde: {}";
    case Kind::writer_closed: return "writer actor is no longer running";
    case Kind::reader_closed: return "read connection pool is closed";
    case Kind::session_collision: return "session collision";
    case Kind::session_agent_mismatch: return "session is bound to agent {}";
    case Kind::memory: return "{}";
    case Kind::project_name_taken:
      return "project name '{}' is already taken in this workspace";
    // The second value follows without a space, so it has to bring its own separator, or be empty.
    case Kind::project_name_ambiguous: return "project name '{}' is ambiguous in this workspace{}";
    case Kind::invalid_project_name: return "invalid project name: {}";
    case Kind::not_found: return "not found: {}";
    case Kind::session_purged: return "session {} was purged and cannot be recreated";
    case Kind::managed_run_boundary_refused: return "ID-selected managed run boundary mismatch";
    case Kind::managed_run_lease_lapsed: return "ID-selected managed run lease lapsed";
    case Kind::workspace_not_empty:
      return "workspace still has {} project(s); pass force to delete anyway";
    // First the number of runs, then the workstreams they belong to.
    case Kind::managed_run_active:
      return "project has {} active managed run(s) in workstream(s) {}; finish or cancel them first, "
             "or pass force to purge anyway (the running agent will stop being able to save its "
             "history)";
    case Kind::project_sessions_open:
      return "project has {} open session(s); finish them before merging the project";
    case Kind::workspace_name_taken: return "workspace name '{}' is already taken";
    // The path to be written comes first, the page already there second.
    case Kind::page_path_collides:
      return "page path '{}' collides with existing page '{}': they differ only in case or Unicode "
             "normalization, so a case-insensitive or normalizing filesystem (macOS, Windows) stores "
             "both at one file and this write would destroy the other page. Choose a distinct path, "
             "or delete/rename the existing page first.";
    case Kind::page_path_taken:
      return "page path '{}' already has a latest version in the destination scope";
    case Kind::invalid_workspace_name: return "invalid workspace name: {}";
    case Kind::duplicate: return "duplicate: {}";
    case Kind::os: return "os error: {}";
    case Kind::forbidden: return "forbidden: {}";
    case Kind::malformed_record: return "malformed record: {}";
    case Kind::invalid_state: return "invalid state: {}";
    case Kind::workstream_busy: return "workstream is already active: {}";
    case Kind::workstream_name_taken:
      return "workstream name '{}' is already taken in this checkout";
  }
  // Reached only for a value that is no enumerator, say one cast from an integer. It gives an
  // empty text, where running off the end of the function would be undefined behaviour.
  return {};
}

}  // namespace orvane
