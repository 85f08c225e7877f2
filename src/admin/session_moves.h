// POST /admin/move-session, /admin/purge-session and /admin/reorg, GET /admin/audit-contamination
#pragma once

#include "admin/purge.h"
#include "base/http_response.h"
#include "store/sessions/purge.h"

namespace orvane::admin {

struct MoveSessionRequest {
  std::optional<std::string> session_id;    // one of these two
  std::optional<std::string> from_project;  // all that have left something there
  std::optional<std::string> from_workspace;
  std::optional<std::string> workspace;
  std::string project;
  wiki::SessionPages pages = wiki::SessionPages::move;
  bool confirm = false;  // without it, a preview
  bool force = false;    // also one that is at work
  bool create = false;   // the project, if need be
  static const record::Table& table();
};

struct PlaceName {
  std::string workspace;
  std::string project;
  static const record::Table& table();
};
struct SourceScope {
  std::string workspace;
  std::string project;
  std::uint64_t observations = 0;
  static const record::Table& table();
};
struct SessionMoveCounts {
  std::uint64_t observations = 0;
  std::uint64_t handoffs = 0;
  std::uint64_t consolidation_jobs = 0;
  std::uint64_t auto_improve_runs = 0;
  std::uint64_t auto_improve_claims = 0;
  std::uint64_t page_versions_moved = 0;
  std::uint64_t pages_regenerated = 0;
  static const record::Table& table();
};
struct SessionMoveReport {
  std::string session_id;
  bool dry_run = true;
  bool session_moved = false;  // else it was there, and only what it left elsewhere came
  bool would_create_project = false;
  std::vector<SourceScope> source_scopes;
  PlaceName from;
  PlaceName to;
  SessionMoveCounts summary;
  std::string page;  // "moved", "regenerated", "already in destination" or "none"
  std::vector<std::string> former_readers;  // whose session it was, if they may not read where it is now
  std::optional<std::string> cwd;
  std::optional<std::string> cwd_warning;
  std::optional<std::string> pre_checkpoint;
  std::optional<std::string> checkpoint;
  std::optional<std::string> manifest_warning;
  static const record::Table& table();
};
struct BatchMoveReport {
  bool dry_run = true;
  bool would_create_project = false;
  PlaceName from;
  PlaceName to;
  std::uint64_t total = 0;
  std::uint64_t moved = 0;
  std::vector<SessionMoveReport> sessions;
  std::optional<std::string> pre_checkpoint;
  std::optional<std::string> checkpoint;
  std::optional<std::string> manifest_warning;
  static const record::Table& table();
};
// One of the two reports.
http::Response move_session(const MoveSessionRequest& request, const Context& context);

struct PurgeSessionRequest {
  std::string workspace;
  std::string project;
  std::string session_id;
  bool confirm = false;
  bool compact = false;
  bool dry_run = false;
  static const record::Table& table();
};
struct PurgeSessionReport : PurgeReport<sessions::Purge> {
  std::string session_id;
  std::string workspace;
  std::string project;
  static const record::Table& table();
};
PurgeSessionReport purge_session(const PurgeSessionRequest& request, const Context& context);

// Sessions that came to another project than their directory's, such as all those that a server without a project
// for them had put into one.
struct ReorgRequest {
  bool dry_run = false;
  static const record::Table& table();
};
struct ReorgPlanEntry {
  std::string session_id;
  std::string cwd;
  std::string new_project;
  static const record::Table& table();
};
struct ReorgSummary {
  std::uint64_t sessions_moved = 0;
  std::uint64_t observations_updated = 0;
  std::uint64_t pages_graveyarded = 0;  // pages of sessions that were written anew
  std::uint64_t distinct_new_projects = 0;
  static const record::Table& table();
};
struct ReorgReport {
  bool dry_run = false;
  std::vector<ReorgPlanEntry> plan;
  ReorgSummary summary;
  static const record::Table& table();
};
ReorgReport reorganize(const ReorgRequest& request, const Context& context);

}  // namespace orvane::admin
