/*
 * Finds the project that a checkout of a repository belongs to, or an older one without an
 * identity that it may take over, and picks a name that is still free. Owner goes by identity
 * alone. Adoptable gathers candidates by place through earlier and then by name, and puts each
 * through may_become_its_own, which weighs name, people and directories. Adopt then writes the
 * identity without checking anything again, so its project should come from such a test. Places
 * are judged partly by the disk, so answers depend on what this machine can see.
 */
#include "store/sessions/repository_projects.h"

#include <algorithm>
#include <filesystem>
#include <functional>
#include <system_error>

#include "core/directory_path.h"
#include "core/project_names.h"
#include "store/projects/lookup.h"
#include "store/projects/successor.h"
#include "store/projects/workspaces.h"

namespace orvane::repository_projects {
namespace {

using former_work::Worker;
using projects::Project;

// Where people work on a project that has no repository; nothing while nobody has worked there.
std::optional<std::string> directory_of(db::Connection& db, const Project& project) {
  if (project.repo_path) return project.repo_path;
  return db.one<std::string>(
      "SELECT cwd FROM sessions WHERE project_id = ?1 AND cwd <> '' ORDER BY started_at LIMIT 1",
      project.scope.project);
}

// Of the repository around the directory, as far as it can be seen from here.
std::string root_of_repository(const std::string& directory) {
  std::error_code unreadable;
  // Climbs from the directory itself to its parents: for /w/app/src it tries /w/app/src/.git, then
  // /w/app/.git, then /w/.git. The file system's root is not tried, an empty directory gives an
  // empty answer, and a folder that can't be read counts as having no .git.
  for (std::filesystem::path path = directory; path.has_relative_path(); path = path.parent_path())
    if (std::filesystem::exists(path / ".git", unreadable)) return path.string();
  return {};
}
std::string root_of_repository(const Checkout& checkout) {
  return checkout.spot.repository.empty() ? root_of_repository(checkout.spot.directory) : checkout.spot.repository;
}

// Whether the directory lies in it, too. A repository may lie within another.
bool is_same_checkout(const Checkout& checkout, const std::string& known) {
  // With a root, only the known directory needs testing, as the checkout lies there already.
  // Without one, either may contain the other: /w/app and /w/app/src match both ways round.
  if (const std::string root = root_of_repository(checkout); !root.empty()) return is_within(known, root);
  return is_within(checkout.spot.directory, known) || is_within(known, checkout.spot.directory);
}

bool is_others_work(db::Connection& db, const Project& project, const Viewer& viewer) {
  // IS NOT lets a null maker count as somebody other than a known person, while <> passes over
  // pages whose author_id is null. One page by another author is enough, even if the viewer made
  // the project.
  static const std::string sql = fmt::format(
      "SELECT ({0} IS NOT ?2 AND NOT {1})"
      " OR EXISTS (SELECT 1 FROM pages WHERE project_id = p.id AND author_id <> ?2)"
      " FROM projects p WHERE p.id = ?1",
      access::maker("p"), projects::unused("p.id"));
  return !viewer.is_unrestricted && db.value<bool>(sql, project.scope.project, viewer.person());
}

// In containers the checkouts of all people have the same path: what others did there may be of another repository.
bool is_strange_to(db::Connection& db, const Project& project, const Checkout& checkout, const Worker& worker) {
  return is_others_work(db, project, worker.viewer) && !former_work::is_here(db, worker, checkout.spot, project);
}

// A name that is surely meant only spares the question of whose work it is; the directories must
// still agree, or the old one must have moved. Only a checkout that names its project skips both.
// A project nobody has worked in has no directory to contradict, so it passes.
bool may_become_its_own(db::Connection& db, const Project& project, const Checkout& checkout, const Worker& worker) {
  if (project.identity || project_names::is_reserved(project.name) || project.name == project_names::scratch)
    return false;
  if (checkout.names_project) return true;
  // Many repositories have the same short name.
  const bool is_surely_meant = checkout.name_is_chosen || project.name == checkout.identity.canonical_name();
  if (!is_surely_meant && is_strange_to(db, project, checkout, worker)) return false;
  const auto known = directory_of(db, project);
  if (!known) return true;
  const std::string& directory = checkout.spot.directory;
  return !directory.empty() && (is_same_checkout(checkout, *known) || has_moved(*known, directory));
}

// A project without an identity counts as another one too, since having none differs from the
// checkout's. The test for an empty canonical_name matters because full_name may ask with an empty
// name, which would otherwise match all rows that lack one.
bool belongs_to_another(db::Connection& db, const Checkout& checkout, const std::string& name) {
  const auto former = projects::successor(db, checkout.workspace, name);
  return (former && former->identity != checkout.identity) ||
         // Each alternative stands whole, so that each finds its index.
         db.value<bool>("WITH here AS MATERIALIZED (SELECT id FROM workspaces WHERE name = ?1)"
                        " SELECT EXISTS (SELECT 1 FROM projects WHERE workspace_id = (SELECT id FROM here) AND name = ?2"
                        "  AND identity <> ?3)"
                        " OR EXISTS (SELECT 1 FROM projects WHERE workspace_id = (SELECT id FROM here) AND canonical_name = ?2"
                        "  AND canonical_name <> '' AND identity <> ?3)",
                        checkout.workspace, name, checkout.identity.text);
}

}  // namespace

bool has_moved(const std::string& from, const std::string& to) {
  std::error_code unreadable;
  // The error is checked between the two calls because the second overwrites it. A folder that
  // merely can't be read is thus not taken for gone.
  return !std::filesystem::exists(from, unreadable) && !unreadable && std::filesystem::exists(to, unreadable);
}

// Prefers the checkout's own workspace, and looks through the others only if is_anywhere is set.
// There a single match is needed: with two, nothing tells which is meant, so the answer is none.
// The test against an empty identity keeps such a checkout from matching projects that have none.
std::optional<Project> owner(db::Connection& db, const Checkout& checkout, bool is_anywhere) {
  static const std::string sql = fmt::format("{} WHERE p.identity = ?1 AND p.identity <> ''", projects::select);
  std::optional<Project> present;
  std::vector<Project> elsewhere;
  const auto workspace = workspaces::find(db, checkout.workspace);
  if (workspace)
    for (const db::Row& row : db.query(sql + " AND p.workspace_id = ?2", checkout.identity.text, *workspace))
      present = projects::from_row(row);
  auto heir = projects::successor(db, checkout.workspace, checkout.identity);
  // Ids grow with time.
  if (heir && (!present || heir->scope.project < present->scope.project)) return heir;
  if (present || !is_anywhere) return present;
  for (const db::Row& row : db.query(sql, checkout.identity.text)) elsewhere.push_back(projects::from_row(row));
  return elsewhere.size() == 1 ? std::optional(std::move(elsewhere.front())) : std::nullopt;
}

std::vector<Project> earlier(db::Connection& db, const Checkout& checkout, const Worker& worker) {
  std::vector<Project> found = former_work::of_repository(db, worker, checkout.spot);
  std::erase_if(found, [](const Project& each) { return each.identity.has_value(); });
  const std::string root = with_plain_slashes(root_of_repository(checkout));
  if (!is_plain_directory(root)) return found;
  // Agents may have worked in a folder of it, and do so now: the project of the whole comes first, then the one around
  // us, then the latest.
  const auto rank = [&](const std::string& folder) {
    if (directory_key(folder) == directory_key(root)) return 3;
    if (!is_within(folder, root)) return 0;
    if (is_within(checkout.spot.directory, folder)) return 2;
    // Empty if no .git can be seen from here; the folder then counts as part of this repository.
    const std::string own = root_of_repository(folder);  // there may be another repository within this one
    return own.empty() || own == root ? 1 : 0;
  };
  static const std::string sql =
      fmt::format("{} WHERE p.workspace_id = (SELECT id FROM workspaces WHERE name = ?1) AND p.identity = ''"
                  " AND p.repo_path >= ?2 COLLATE NOCASE AND p.repo_path < ?3 COLLATE NOCASE ORDER BY p.id DESC",
                  projects::select);
  std::vector<Project> inside;
  // '0' follows '/' in ASCII, so the range holds /w/app and all below it, and lets the index
  // narrow the search. It also lets in /w/app-old, as '-' sorts before '/'; rank drops that. A
  // null repo_path fails the comparison, which the dereference relies on.
  for (const db::Row& row : db.query(sql, checkout.workspace, root, root + '0'))
    if (Project each = projects::from_row(row); rank(*each.repo_path) > 0) inside.push_back(std::move(each));
  // Stable, so that equal ranks keep the query's order, latest first. These follow what
  // former_work found, and adoptable takes the first that passes.
  std::ranges::stable_sort(inside, std::greater(), [&](const Project& each) { return rank(*each.repo_path); });
  std::ranges::move(inside, std::back_inserter(found));
  return found;
}

std::optional<Project> adoptable(db::Connection& db, const Checkout& checkout, const Worker& worker) {
  const auto may = [&](const Project& project) { return may_become_its_own(db, project, checkout, worker); };
  // A checkout that names its project is matched by name alone, wherever it lies.
  if (!checkout.names_project)
    for (Project& each : earlier(db, checkout, worker))
      if (may(each)) return std::move(each);
  const auto workspace = workspaces::find(db, checkout.workspace);
  if (!workspace) return std::nullopt;
  // A namesake that fails the test doesn't end the search: the canonical name is still tried,
  // unless the name was chosen.
  if (auto namesake = projects::find_exactly(db, *workspace, checkout.name); namesake && may(*namesake)) return namesake;
  if (checkout.name_is_chosen) return std::nullopt;
  // Somebody wrote a page about the repository before an agent worked on it.
  auto begun = projects::find_exactly(db, *workspace, checkout.identity.canonical_name());
  return begun && may(*begun) ? std::move(begun) : std::nullopt;
}

void adopt(db::Connection& db, const Project& project, const Checkout& checkout) {
  const RepositoryIdentity& identity = checkout.identity;
  // A project that was named need not lie in this directory, so none is noted for it. COALESCE
  // keeps a path that is already there.
  const bool lies_there = !checkout.names_project && !checkout.spot.directory.empty();
  db.run(
      "UPDATE projects SET identity = ?1, identity_source = ?2, canonical_name = ?3,"
      " legacy_name = ?4, repo_path = COALESCE(repo_path, ?5) WHERE id = ?6",
      identity.text, record::name(identity.source), identity.canonical_name(), identity.legacy_name(),
      lies_there ? std::optional(with_plain_slashes(checkout.spot.directory)) : std::nullopt, project.scope.project);
}

// Empty means that the canonical name can't be used: another was chosen, or it is reserved or
// taken.
std::string full_name(db::Connection& db, const Checkout& checkout) {
  const std::string name = checkout.name_is_chosen ? "" : checkout.identity.canonical_name();
  return project_names::is_reserved(name) || belongs_to_another(db, checkout, name) ? "" : name;
}

std::string free_name(db::Connection& db, const Checkout& checkout) {
  std::string name = full_name(db, checkout);
  // The checkout's own name is used only if projects::free_name hands it back unchanged, which
  // shows that it is free. Otherwise a free name is made from the short one. A chosen name gets
  // here first, as full_name is empty for it.
  if (name.empty() && projects::free_name(db, checkout.workspace, checkout.name) == checkout.name) name = checkout.name;
  return name.empty() ? projects::free_name(db, checkout.workspace, checkout.identity.short_name()) : name;
}

}  // namespace orvane::repository_projects
