/*
 * Settles whose profile applies to a call and reads what it says. `profile_scope` names the
 * project that holds it; `profile_entries` loads its pages once, draws the exclusions from them
 * and then filters the same pages. `stack_of` stands apart and reads the titles of a project's
 * observations.
 */
#include "store/learning/profile.h"

#include <fmt/format.h>

#include "store/pages/conditions.h"
#include "store/people/operators.h"

namespace orvane {

// Asked anew each time, since the presence of operators counts along with the configuration and
// may change between two calls.
ProfileShare share_of_profile(db::Connection& db, const Config& config) {
  return config.profile.shared_by(has_operators(db, config.auth));
}

std::optional<scope::FullName> profile_scope(db::Connection& db, const Config& config,
                                             const Viewer& viewer, const std::string& workspace) {
  switch (share_of_profile(db, config)) {
    case ProfileShare::global:
      return scope::global();
    case ProfileShare::workspace:
      return scope::profile_of_workspace(workspace);
    case ProfileShare::user:
      return scope::own_profile(viewer);
    // Every other value, `off` among them, means that there is no profile.
    default:
      return std::nullopt;
  }
}

std::vector<ProfilePage> profile_pages(db::Connection& db, const Scope& profile) {
  // The path comes after `page_columns` and is read as column 8 below, so that list must have
  // exactly eight columns. The 3 in `live` is the parameter to which the current time is bound.
  // `*` in GLOB matches slashes too, so pages in deeper folders belong here.
  static const std::string statement = fmt::format(
      "SELECT {}, pg.path FROM pages pg WHERE pg.workspace_id = ?1 AND pg.project_id = ?2 AND {}"
      " AND pg.path GLOB 'profile/*' ORDER BY pg.path LIMIT 2000",
      pages::page_columns, pages::live("pg", 3));
  std::vector<ProfilePage> result;
  for (const db::Row& row : db.query(statement, profile.workspace, profile.project, now_micros()))
    result.push_back({row.get<std::string>(8), pages::page_from(row)});
  return result;
}

// Adds the lists to what the settings forbid. It doesn't look at expiry; that was done when the
// pages were read.
ProfileExclusions exclusions_of(const std::vector<ProfilePage>& pages,
                                const ProfileSettings& settings) {
  ProfileExclusions exclusions(settings.do_not_record);
  for (const auto& [path, page] : pages)
    if (ProfileExclusions::is_list(path)) exclusions.add_list(page.body);
  return exclusions;
}

std::vector<ProfileEntry> profile_entries(db::Connection& db, const Scope& profile,
                                          const ProfileSettings& settings) {
  const auto pages = profile_pages(db, profile);
  // Complete before the first entry is judged, because a list may come after the pages it forbids
  // in the order of paths.
  const ProfileExclusions exclusions = exclusions_of(pages, settings);
  std::vector<ProfileEntry> entries;
  for (const auto& [path, page] : pages) {
    // Only pages that bear the server's own mark can be excluded; what anybody else wrote stays,
    // even if a list covers it.
    const bool is_found = json::text_of(page.frontmatter, profile_writer_key) == profile_writer;
    auto entry = ProfileEntry::of(path, page.title, page.body, page.frontmatter);
    // A page that yields no entry is passed over, and this is tested first because the exclusions
    // need its summary.
    if (entry && !(is_found &&
                   exclusions.cover(entry->summary, "", json::text_of(page.frontmatter, "topic"))))
      entries.push_back(*std::move(entry));
  }
  return entries;
}

// Reads at most the 2000 latest titles, so tags from older work fade out of a busy project.
StackTags stack_of(db::Connection& db, const Scope& project) {
  StackTags tags;
  for (const db::Row& row :
       db.query("SELECT title FROM observations WHERE workspace_id = ?1 AND project_id = ?2"
                " ORDER BY created_at DESC LIMIT 2000",
                project.workspace, project.project))
    add_stack_tags(tags, row.get<std::string_view>(0));
  return tags;
}

}  // namespace orvane
