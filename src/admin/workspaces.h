// POST /admin/rename-workspace, /admin/delete-workspace and /admin/merge-workspace
#pragma once

#include "admin/project_changes.h"

namespace orvane::admin {

struct RenameWorkspaceRequest {
  std::string from;
  std::string to;
  static const record::Table& table();
};
struct RenameWorkspaceAnswer {
  std::string from;
  std::string to;
  std::optional<std::string> checkpoint;
  std::uint64_t manifests_refreshed = 0;
  std::optional<std::string> manifest_warning;
  static const record::Table& table();
};
RenameWorkspaceAnswer rename_workspace(const RenameWorkspaceRequest& request, const Context& context);

struct DeleteWorkspaceRequest {
  std::string workspace;
  bool force = false;  // with its projects
  bool compact = false;
  bool dry_run = false;
  static const record::Table& table();
};
// The purge's own results come from the base; this adds the workspace's name and the number of its
// projects that went. The static table() here hides one of that name in the base, so it matters on
// which type it is called.
struct DeleteWorkspaceReport : PurgeReport<project_changes::Purge> {
  std::string workspace;
  std::uint64_t projects_deleted = 0;
  static const record::Table& table();
};
DeleteWorkspaceReport delete_workspace(const DeleteWorkspaceRequest& request, const Context& context);

struct MergeWorkspaceRequest {
  std::string from;
  std::string to;
  // Like force and dry_run this starts off, so a request built from the two names alone confirms
  // nothing, forces nothing and is not a trial run.
  bool confirm = false;
  bool force = false;
  // Without another choice a conflict blocks; any other treatment has to be asked for.
  ConflictPolicy on_conflict = ConflictPolicy::block;
  bool dry_run = false;
  static const record::Table& table();
};
struct MergeWorkspaceReport {
  std::string from;
  std::string to;
  std::vector<MoveProjectReport> projects_merged;
  bool source_workspace_deleted = false;
  bool dry_run = false;
  static const record::Table& table();
};
// Project by project. Should one be refused, those before it have moved.
MergeWorkspaceReport merge_workspace(const MergeWorkspaceRequest& request, const Context& context);

}  // namespace orvane::admin
