// GET /admin/profile/status, .../list, .../review, .../apply, and POST /admin/profile/rebuild: what
// the server has learned of how its people work.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "admin/operation.h"
#include "core/project_names.h"
#include "knowledge/profile/pass.h"

namespace orvane::admin {

// Of several profiles the one of the workspace, or of the user, whichever way they are shared.
struct ProfileQuery {
  std::string workspace{project_names::default_workspace};
  std::optional<std::string> user;

  static const record::Table& table();
};

struct ProfilePlace {
  std::string workspace;
  std::string project;

  static const record::Table& table();
};

struct ProfileStatus {
  std::string enabled;  // as configured, like the next one
  std::string share;
  std::optional<ProfileShare> effective_share;  // nothing while profiles are off
  bool distinguishes_operators = false;
  std::uint32_t min_projects = 0;
  std::optional<std::uint32_t> min_sessions;
  std::vector<std::string> do_not_record;
  std::uint64_t do_not_record_count = 0;
  bool inject_on_session_start = false;
  std::uint64_t digest_max_bytes = 0;
  std::uint64_t baseline_max_bytes = 0;
  std::uint64_t apply_max_lines = 0;
  bool llm = false;
  std::optional<ProfilePlace> scope;  // nothing while there is no entry
  std::uint64_t entries = 0;
  std::uint64_t digest_bytes = 0;
  std::vector<ProfilePlace> contribute_opt_outs;

  static const record::Table& table();
};
ProfileStatus profile_status(const ProfileQuery& query, const Context& context);

struct ListedEntry {
  std::string path;
  std::string category;
  std::string statement;
  std::vector<std::string> applies_to;
  bool enforced_by = false;  // by some tool: agents are not told

  static const record::Table& table();
};
struct ProfileList {
  std::optional<ProfilePlace> scope;
  std::vector<ListedEntry> entries;

  static const record::Table& table();
};
ProfileList profile_list(const ProfileQuery& query, const Context& context);

struct ReviewedEntry {
  std::string path;
  std::string category;
  std::string statement;
  std::optional<std::uint64_t> projects;
  std::optional<double> confidence;
  std::optional<std::string> first_seen;
  std::optional<std::string> last_seen;
  std::optional<std::string> generality;
  bool managed = false;  // else somebody has made it their own
  json::Value evidence;

  static const record::Table& table();
};
struct ProfileReview {
  std::optional<ProfileShare> share;
  std::vector<ReviewedEntry> entries;
  std::vector<knowledge::WaitingPreference> waiting;
  std::vector<std::string> pending_updates;  // paths, like the next two
  std::vector<std::string> hand_edited;
  std::vector<std::string> forgotten;
  std::vector<std::string> blocked;  // statements

  static const record::Table& table();
};
// And what the next pass would do.
ProfileReview profile_review(const ProfileQuery& query, const Context& context);

struct ProfileLinesQuery {
  std::string workspace;
  std::string project;
  std::optional<std::string> user;

  static const record::Table& table();
};
struct ProfileLines {
  std::optional<ProfilePlace> scope;
  bool consume = true;  // else the project wants none
  std::vector<std::string> lines;
  std::uint64_t omitted = 0;

  static const record::Table& table();
};
// For the rules file of a project. Nothing is written.
ProfileLines profile_lines(const ProfileLinesQuery& query, const Context& context);

knowledge::ProfileReport rebuild_profile(const Context& context);

}  // namespace orvane::admin
