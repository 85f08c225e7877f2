// Who may use projects that are closed to others: /admin/users/{username}/grants, grant and revoke,
// and the same seen from the project, /admin/projects/grants and access.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "admin/operation.h"
#include "store/people/grants.h"

namespace orvane::admin {

struct GrantRequest {
  std::string workspace;
  std::optional<std::string> project;
  bool all_projects = false;         // that the workspace has and will have; never implied
  std::optional<std::string> level;  // of a grant
  static const record::Table& table();
};

// To whom and to what a grant or its end applies, in the words of the request.
struct GrantAnswer {
  std::string username;
  std::string workspace;
  std::optional<std::string> project;
  bool all_projects = false;
  Access level{};
  bool changed = false;
  std::optional<Access> previous;
  static const record::Table& table();
};

struct RevokeAnswer {
  std::string username;
  std::string workspace;
  std::optional<std::string> project;
  bool all_projects = false;
  bool revoked = false;
  static const record::Table& table();
};

GrantAnswer give_grant(const GrantRequest& request, const Context& context);
RevokeAnswer take_grant(const GrantRequest& request, const Context& context);
grants::Grants grants_of_user(const Context& context);

struct ProjectGrantsQuery {
  std::optional<std::string> workspace;
  std::optional<std::string> project;
  static const record::Table& table();
};

// Those that reach the project, or all that there are.
grants::Grants grants_on_project(const ProjectGrantsQuery& query, const Context& context);

struct ProjectAccessRequest {
  std::string workspace;
  std::string project;
  std::optional<std::string> mode;
  static const record::Table& table();
};

struct ProjectAccessAnswer {
  std::string workspace;
  std::string project;
  AccessMode mode{};
  AccessMode previous{};
  bool changed = false;
  std::vector<std::string> without_access;  // who has written there and sees it no longer
  static const record::Table& table();
};

ProjectAccessAnswer set_project_access(const ProjectAccessRequest& request, const Context& context);

}  // namespace orvane::admin
