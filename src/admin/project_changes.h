// POST /admin/rename-project, /admin/move-project, /admin/merge-project, /admin/purge-project and
// /admin/adopt-project-identity
#pragma once

#include "admin/purge.h"
#include "store/care/project_changes.h"

namespace orvane::admin {

struct RenameProjectRequest {
  std::string workspace;
  std::optional<std::string> from;  // one of these two
  std::optional<std::string> project_id;
  std::string to;
  bool dry_run = false;
  static const record::Table& table();
};
struct RenameProjectAnswer {
  std::string workspace;
  std::string from;
  std::string to;
  std::uint64_t pages = 0;
  std::optional<std::string> checkpoint;
  std::optional<std::string> manifest_warning;
  bool dry_run = false;
  static const record::Table& table();
};
RenameProjectAnswer rename_project(const RenameProjectRequest& request, const Context& context);

enum class ConflictPolicy { block, overwrite, duplicate };
const record::Names& names_of(ConflictPolicy);

struct MoveProjectRequest {
  std::string from_workspace;
  std::string to_workspace;
  std::optional<std::string> project;  // one of these two
  std::optional<std::string> project_id;
  bool force = false;              // also while agents work there
  bool allow_lossy_merge = false;  // into a project of that name, if there is one; nothing gets lost any more
  ConflictPolicy on_conflict = ConflictPolicy::block;
  bool confirm = false;
  bool dry_run = false;
  static const record::Table& table();
};
struct PageMove {
  std::string path;
  std::string moved_to;
  static const record::Table& table();
};
struct MoveProjectReport {
  std::string from;
  std::string to;
  bool merged_into_existing = false;
  std::string moved_via;  // "true-move" or "merge"
  std::uint64_t pages_copied = 0;
  std::uint64_t workstreams_moved = 0;
  std::vector<std::string> pages_skipped;
  bool source_purged = false;
  std::uint64_t source_pages_deleted = 0;
  std::uint64_t source_sessions_deleted = 0;
  std::uint64_t source_observations_deleted = 0;
  std::uint64_t source_handoffs_deleted = 0;
  std::uint64_t source_embeddings_deleted = 0;
  std::vector<std::string> files_deleted;
  std::vector<std::string> files_failed;
  std::vector<PageMove> conflicts;
  std::uint64_t sessions_moved = 0;
  std::vector<std::string> new_readers;  // people who may read the project from now on
  std::vector<std::string> former_readers;
  std::optional<std::string> pre_checkpoint;
  std::optional<std::string> checkpoint;
  std::optional<std::string> manifest_warning;
  bool dry_run = false;
  static const record::Table& table();
};
MoveProjectReport move_project(const MoveProjectRequest& request, const Context& context);

struct MergeProjectRequest {
  std::string workspace;
  std::optional<std::string> from;  // one of these two
  std::optional<std::string> from_project_id;
  std::optional<std::string> into;  // one of these two
  std::optional<std::string> into_project_id;
  bool confirm = false;  // without it, a preview
  bool force = false;    // also while agents work there
  static const record::Table& table();
};
struct MergeProjectReport {
  std::string from;
  std::string into;
  std::string from_project_id;
  std::string into_project_id;
  bool dry_run = true;
  std::uint64_t page_versions = 0;
  std::uint64_t sessions = 0;
  std::uint64_t observations = 0;
  std::uint64_t handoffs = 0;
  std::uint64_t workstreams = 0;
  std::uint64_t page_conflicts = 0;
  std::vector<std::string> new_readers;  // people who may read the source's pages from now on
  std::vector<std::string> former_readers;
  std::optional<std::string> checkpoint;
  std::optional<std::string> manifest_warning;
  static const record::Table& table();
};
MergeProjectReport merge_project(const MergeProjectRequest& request, const Context& context);

struct PurgeProjectRequest {
  std::string workspace;
  std::optional<std::string> project;  // one of these two
  std::optional<std::string> project_id;
  bool confirm = false;
  bool force = false;  // also while a managed run holds a lease
  bool compact = false;
  bool dry_run = false;
  static const record::Table& table();
};
// For the table of a report of whole projects: its own fields, and then all that such a purge counts.
std::vector<record::Field> with_purge_counts(std::vector<record::Field> fields);
struct PurgeProjectReport : PurgeReport<project_changes::Purge> {
  std::string label;
  static const record::Table& table();
};
PurgeProjectReport purge_project(const PurgeProjectRequest& request, const Context& context);

// A checkout whose sessions came to a project before its repository was known, and then had a second one.
struct AdoptIdentityRequest {
  std::string workspace;
  std::string project_id;       // has the sessions
  std::string from_project_id;  // has nothing but the repository
  std::optional<std::string> archive_name;
  static const record::Table& table();
};
struct AdoptIdentityAnswer {
  std::string workspace;
  std::string project;
  std::string previous;
  std::string archived;
  std::string identity;
  std::optional<std::string> manifest_warning;
  static const record::Table& table();
};
AdoptIdentityAnswer adopt_project_identity(const AdoptIdentityRequest& request, const Context& context);

}  // namespace orvane::admin
