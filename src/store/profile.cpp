/*
 * Finds the scope where a profile is kept, and reads from the database what makes it up: entries
 * from pages, and stack tags from the titles of observations.
 */
#include "store/profile.h"

#include <fmt/format.h>

#include "store/page_conditions.h"
#include "store/users.h"

namespace orvane {

std::optional<scope::FullName> profile_scope(db::Connection& db, const ProfileSettings& settings,
                                             const Viewer& viewer, const std::string& workspace) {
  // Whether there are accounts goes into the choice, so the first account may move the profile to
  // another scope.
  switch (settings.shared_by(users::any_exist(db))) {
    case ProfileShare::global:
      return scope::global();
    case ProfileShare::workspace:
      return scope::profile_of_workspace(workspace);
    case ProfileShare::user:
      return scope::own_profile(viewer);
    default:
      return std::nullopt;
  }
}

std::vector<ProfileEntry> profile_entries(db::Connection& db, const Scope& profile) {
  // The text is built once; the time is bound as parameter 3, which pages::live was given.
  static const std::string statement = fmt::format(
      "SELECT pg.path, pg.title, pg.body, pg.frontmatter_json FROM pages pg WHERE"
      " pg.workspace_id = ?1 AND pg.project_id = ?2 AND {} AND pg.path GLOB 'profile/*'"
      " ORDER BY pg.path LIMIT 2000",
      pages::live("pg", 3));
  std::vector<ProfileEntry> entries;
  for (const db::Row& row : db.query(statement, profile.workspace, profile.project, now_micros())) {
    // A page that ProfileEntry::of makes nothing of is left out, yet still counts towards the
    // 2000.
    if (auto entry = ProfileEntry::of(row.get<std::string_view>(0), row.get<std::string_view>(1),
                                      row.get<std::string_view>(2),
                                      json::parse(row.get<std::string_view>(3))))
      entries.push_back(*std::move(entry));
  }
  return entries;
}

StackTags stack_of(db::Connection& db, const Scope& project) {
  StackTags tags;
  // Newest first, so that beyond 2000 observations the oldest are the ones left out.
  for (const db::Row& row :
       db.query("SELECT title FROM observations WHERE workspace_id = ?1 AND project_id = ?2"
                " ORDER BY created_at DESC LIMIT 2000",
                project.workspace, project.project))
    add_stack_tags(tags, row.get<std::string_view>(0));
  return tags;
}

}  // namespace orvane
