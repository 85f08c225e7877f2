#include "store/projects/lookup.h"

#include <algorithm>
#include <filesystem>
#include <functional>
#include <system_error>

#include "base/log.h"
#include "core/directory_path.h"
#include "core/project_names.h"
#include "store/projects/successor.h"

namespace orvane::projects {
namespace {

constexpr log::Target log_store{"orvane_store"};

// More projects than anybody wants to read about in an error.
constexpr int most_candidates = 4;
constexpr int most_twins = 20;

// A condition for projects in which nothing ever happened.
std::string is_empty(std::string_view project) {
  return fmt::format(
      "NOT (EXISTS (SELECT 1 FROM sessions WHERE project_id = {0})"
      " OR EXISTS (SELECT 1 FROM observations WHERE project_id = {0})"
      " OR EXISTS (SELECT 1 FROM pages WHERE project_id = {0})"
      " OR EXISTS (SELECT 1 FROM handoffs WHERE project_id = {0})"
      " OR EXISTS (SELECT 1 FROM workstreams WHERE project_id = {0})"
      " OR EXISTS (SELECT 1 FROM agent_messages WHERE from_project_id = {0})"
      " OR EXISTS (SELECT 1 FROM agent_messages WHERE to_project_id = {0}))",
      project);
}

struct Candidate {
  Project project;
  bool has_canonical_name;
  bool is_empty;

  bool is_restricted() const { return project.access_mode == AccessMode::restricted; }
};

std::vector<Candidate> candidates(db::Connection& db, const Uuid& workspace,
                                  std::string_view name) {
  std::vector<Candidate> found;
  for (Project& project : called(db, workspace, name, most_candidates)) {
    Candidate each{.project = std::move(project)};
    each.has_canonical_name =
        each.project.identity && each.project.identity->canonical_name() == name;
    found.push_back(std::move(each));
  }
  return found;
}

// What tells the candidates apart. Restricted ones give nothing away.
std::string describe(const std::vector<Candidate>& candidates, std::string_view name) {
  std::string text = ": it is ", advice;
  std::vector<const Project*> owners;
  for (std::size_t i = 0; i < candidates.size(); ++i) {
    const auto& [project, has_canonical_name, is_empty] = candidates[i];
    if (i > 0) text += i + 1 == candidates.size() ? " and " : ", ";
    text += project.name == name ? "the name of "
            : has_canonical_name ? "the canonical key of "
                                 : "the legacy key of ";
    if (candidates[i].is_restricted()) {
      text += "a restricted project";
      continue;
    }
    text += fmt::format("project '{}'", project.name);
    if (project.identity) {
      text += fmt::format(" (owns repository {})", project.identity->text);
      owners.push_back(&project);
    } else if (is_empty) {
      text += " (empty)";
      advice += fmt::format(
          "; the empty project '{}' can be renamed out of the way with `orvane rename-project "
          "--project-id {} --to {}-empty`",
          project.name, project.scope.project.text(), project.name);
    }
  }
  if (owners.size() == 1) {
    text += fmt::format("; for the project of repository {}, pass project '{}'",
                        owners[0]->identity->text, owners[0]->name);
  }
  return text + advice;
}

template <class T>
std::optional<Project> find_where(db::Connection& db, const Uuid& workspace,
                                  std::string_view condition, const T& value) {
  db::Rows rows = db.query(fmt::format("{} WHERE p.workspace_id = ?1 AND {}", select, condition),
                           workspace, value);
  return rows.next() ? std::optional(from_row(rows.row())) : std::nullopt;
}

std::optional<Project> find_by_identity(db::Connection& db, const Uuid& workspace,
                                        const RepositoryIdentity& identity) {
  return find_where(db, workspace, "p.identity = ?2 AND p.identity <> ''", identity.text);
}

// Where people work on a project that has no repository; nothing while nobody has worked there.
std::optional<std::string> directory_of(db::Connection& db, const Project& project) {
  if (project.repo_path) return project.repo_path;
  return db.one<std::string>(
      "SELECT cwd FROM sessions WHERE project_id = ?1 AND cwd <> '' ORDER BY started_at LIMIT 1",
      project.scope.project);
}

// The server may run on another machine. Then it sees neither directory, and can't know.
bool has_moved(const std::string& from, const std::string& to) {
  std::error_code unreadable;
  return !std::filesystem::exists(from, unreadable) && !unreadable &&
         std::filesystem::exists(to, unreadable);
}

// Of the repository around the directory, as far as it can be seen from here.
std::optional<std::string> root_of_repository(const std::string& directory) {
  std::error_code unreadable;
  for (std::filesystem::path path = directory; path.has_relative_path(); path = path.parent_path())
    if (std::filesystem::exists(path / ".git", unreadable)) return path.string();
  return std::nullopt;
}
std::optional<std::string> root_of_repository(const Checkout& checkout) {
  return checkout.root ? checkout.root : root_of_repository(checkout.repo_path.value_or(""));
}

// Whether the directory lies in it, too. A repository may lie within another.
bool is_same_checkout(const Checkout& checkout, const std::string& known) {
  if (const auto root = root_of_repository(checkout)) return is_within(known, *root);
  return is_within(*checkout.repo_path, known) || is_within(known, *checkout.repo_path);
}

bool is_others_work(db::Connection& db, const Project& project, const Viewer& viewer) {
  static const std::string sql = fmt::format(
      "SELECT ({0} IS NOT ?2 AND NOT {1})"
      " OR EXISTS (SELECT 1 FROM pages WHERE project_id = p.id AND author_id <> ?2)"
      " FROM projects p WHERE p.id = ?1",
      access::maker("p"), is_empty("p.id"));
  return !viewer.is_unrestricted && db.value<bool>(sql, project.scope.project, viewer.person());
}

// Whether a project may become that of the checkout's repository.
bool may_become_its_own(db::Connection& db, const Project& project, const Checkout& checkout,
                        const Viewer& viewer) {
  if (project.identity || project_names::is_reserved(project.name) ||
      project.name == project_names::scratch)
    return false;
  if (checkout.project || checkout.names_project) return true;
  // Many repositories have the same short name.
  const bool is_surely_meant =
      checkout.name_is_chosen || project.name == checkout.identity.canonical_name();
  if (!is_surely_meant && is_others_work(db, project, viewer)) return false;
  const auto known = directory_of(db, project);
  if (!known) return true;
  return checkout.repo_path && (is_same_checkout(checkout, *known) || has_moved(*known, *checkout.repo_path));
}

// The project that the repository had before it got its remote. Agents may have worked in a folder of it, and do so now:
// the one of the whole comes first, then the one around us, then the latest.
std::optional<Project> find_earlier(db::Connection& db, const Uuid& workspace,
                                    const Checkout& checkout, const Viewer& viewer) {
  static const std::string sql =
      fmt::format("{} WHERE p.workspace_id = ?1 AND p.identity = '' AND p.repo_path IS NOT NULL ORDER BY p.id DESC", select);
  const auto root = root_of_repository(checkout);
  if (!root) return std::nullopt;
  const auto rank = [&](const std::string& folder) {
    if (folder == *root) return 3;
    if (!is_within(folder, *root)) return 0;
    if (is_within(checkout.repo_path.value_or(""), folder)) return 2;
    return root_of_repository(folder) == root ? 1 : 0;  // there may be another repository within this one
  };
  std::vector<Project> found;
  for (const db::Row& row : db.query(sql, workspace))
    if (Project each = from_row(row); rank(*each.repo_path) > 0) found.push_back(std::move(each));
  std::ranges::stable_sort(found, std::greater(), [&](const Project& each) { return rank(*each.repo_path); });
  const auto earlier =
      std::ranges::find_if(found, [&](const Project& each) { return may_become_its_own(db, each, checkout, viewer); });
  return earlier == found.end() ? std::nullopt : std::optional(std::move(*earlier));
}

// The one that a checkout without a project would get, or that stands in its way.
std::optional<Project> find_taken(db::Connection& db, const Uuid& workspace,
                                  const Checkout& checkout, const Viewer& viewer) {
  if (checkout.project) return find_where(db, workspace, "p.id = ?2", *checkout.project);
  if (!checkout.names_project)
    if (auto earlier = find_earlier(db, workspace, checkout, viewer)) return earlier;
  auto namesake = find_exactly(db, workspace, checkout.name);
  if (checkout.name_is_chosen || (namesake && may_become_its_own(db, *namesake, checkout, viewer)))
    return namesake;
  // Somebody wrote a page about the repository before an agent worked on it.
  auto begun = find_exactly(db, workspace, checkout.identity.canonical_name());
  return begun && may_become_its_own(db, *begun, checkout, viewer) ? std::move(begun) : std::move(namesake);
}

bool is_taken(db::Connection& db, const Uuid& workspace, std::string_view name) {
  return db.value<bool>(
      "SELECT EXISTS (SELECT 1 FROM projects WHERE workspace_id = ?1 AND name = ?2)", workspace,
      name);
}

// Empty when the name is not to be had.
std::string free_canonical_name(db::Connection& db, const Uuid& workspace,
                                const RepositoryIdentity& identity) {
  std::string name = identity.canonical_name();
  if (project_names::is_reserved(name)) return {};
  const bool belongs_to_another = db.value<bool>(
      "SELECT EXISTS (SELECT 1 FROM projects"
      " WHERE (workspace_id = ?1 AND name = ?2 AND identity <> ?3)"
      " OR (workspace_id = ?1 AND canonical_name = ?2 AND canonical_name <> ''"
      "   AND identity <> ?3))",
      workspace, name, identity.text);
  return belongs_to_another ? "" : name;
}

}  // namespace

// --- By name -------------------------------------------------------------------------------------

std::vector<Project> called(db::Connection& db, const Uuid& workspace, std::string_view name, std::uint64_t limit) {
  // Each alternative stands whole, so that each finds its index.
  static const std::string sql = fmt::format(
      "{} WHERE (p.workspace_id = ?1 AND p.name = ?2)"
      " OR (p.workspace_id = ?1 AND p.canonical_name = ?2 AND p.canonical_name <> '')"
      " OR (p.workspace_id = ?1 AND p.legacy_name = ?2 AND p.legacy_name <> '')"
      " ORDER BY p.name = ?2 DESC, p.id LIMIT ?3",
      select);
  std::vector<Project> found;
  for (const db::Row& row : db.query(sql, workspace, name, limit)) found.push_back(from_row(row));
  return found;
}

std::optional<Project> find_exactly(db::Connection& db, const Uuid& workspace,
                                    std::string_view name) {
  return find_where(db, workspace, "p.name = ?2", name);
}

std::optional<Project> find(db::Connection& db, const Uuid& workspace, std::string_view name) {
  // No repository's name makes its project a profile.
  if (project_names::is_reserved(name)) return find_exactly(db, workspace, name);
  std::vector<Candidate> found = candidates(db, workspace, name);
  if (found.empty()) {
    const auto id = Uuid::parse(name);
    if (!id) return std::nullopt;
    auto project = known_by(db, *id);
    return project && project->scope.workspace == workspace ? std::move(project) : std::nullopt;
  }
  if (found.size() == 1) return std::move(found[0].project);

  static const std::string check = fmt::format("SELECT {}", is_empty("?1"));
  for (Candidate& each : found) each.is_empty = db.value<bool>(check, each.project.scope.project);
  // A project that is called so is meant, and not the repositories that are called so for short.
  if (found[0].project.name == name && !found[0].is_empty &&
      std::none_of(found.begin() + 1, found.end(), std::mem_fn(&Candidate::has_canonical_name)))
    return std::move(found[0].project);
  // An empty project that is only named like the repository of another does not stand in its way.
  const auto in_the_way = [](const Candidate& each) {
    return each.project.identity || !each.is_empty;
  };
  const auto owner = std::ranges::find_if(found, &Candidate::has_canonical_name);
  if (owner != found.end() && std::ranges::count_if(found, in_the_way) == 1 &&
      std::ranges::none_of(found, &Candidate::is_restricted)) {
    return std::move(owner->project);
  }
  throw AmbiguousName(name, describe(found, name));
}

Uuid get_or_create(db::Connection& db, const Uuid& workspace, const NewProject& project,
                   AccessMode mode) {
  if (const auto exact = find_exactly(db, workspace, project.name)) return exact->scope.project;
  if (const auto match = find(db, workspace, project.name)) return match->scope.project;
  return create(db, workspace, project, mode);
}

std::optional<std::string> promote(db::Connection& db, const Project& project,
                                   std::string_view called, const std::optional<Uuid>& author) {
  if (called.empty() || project.name == called || !project.identity ||
      project.identity->canonical_name() != called ||
      is_taken(db, project.scope.workspace, called)) {
    return std::nullopt;
  }
  // Somebody has given it another name since.
  const auto heir = successor(db, project.workspace_name, called);
  if (heir && heir->scope == project.scope) return std::nullopt;
  rename(db, project.scope, called, author, "promote_project_name");
  return project.name;
}

std::string free_name(db::Connection& db, const Uuid& workspace, const std::string& wanted) {
  std::string name = wanted;
  for (int number = 2; is_taken(db, workspace, name); ++number)
    name = fmt::format("{}-{}", wanted, number);
  return name;
}

bool remove_unused(db::Connection& db, const Uuid& project) {
  static const std::string sql =
      fmt::format("DELETE FROM projects WHERE id = ?1 AND {}", is_empty("?1"));
  return db.run(sql, project) > 0;
}

// --- By checkout ---------------------------------------------------------------------------------

std::optional<Project> find(db::Connection& db, const Uuid& workspace, const Checkout& checkout,
                            const Viewer& viewer) {
  if (auto own = find_by_identity(db, workspace, checkout.identity)) return own;
  auto taken = find_taken(db, workspace, checkout, viewer);
  return taken && may_become_its_own(db, *taken, checkout, viewer) ? std::move(taken) : std::nullopt;
}

Recognized recognize(db::Connection& db, const Uuid& workspace, const Checkout& checkout,
                     const Viewer& viewer, AccessMode mode) {
  using enum Recognition;
  const RepositoryIdentity& identity = checkout.identity;
  const std::string canonical_name =
      checkout.name_is_chosen ? "" : free_canonical_name(db, workspace, identity);
  const auto may_write = [&](const Project& project) {
    return !access::denial(db, viewer, project.scope.project, Access::write);
  };

  if (const auto own = find_by_identity(db, workspace, identity)) {
    const bool is_promoted = may_write(*own) && promote(db, *own, canonical_name, viewer.user);
    return {own->scope.project, is_promoted ? promoted : matched};
  }

  auto taken = find_taken(db, workspace, checkout, viewer);
  if (!taken) {
    const std::string& name = canonical_name.empty() ? checkout.name : canonical_name;
    return {create(db, workspace, {name, checkout.repo_path, identity, viewer.person()}, mode),
            created};
  }
  if (!may_become_its_own(db, *taken, checkout, viewer)) {
    const std::string name =
        canonical_name.empty() ? free_name(db, workspace, identity.short_name()) : canonical_name;
    // Without the path: it may lead to the checkout of the other.
    return {create(db, workspace, {name, {}, identity, viewer.person()}, mode), created_renamed};
  }
  if (!may_write(*taken)) return {taken->scope.project, adoption_refused};
  db.run(
      "UPDATE projects SET identity = ?1, identity_source = ?2, canonical_name = ?3,"
      " legacy_name = ?4, repo_path = COALESCE(repo_path, ?5) WHERE id = ?6",
      identity.text, record::name(identity.source), identity.canonical_name(),
      identity.legacy_name(), checkout.names_project ? std::nullopt : checkout.repo_path,
      taken->scope.project);
  taken->identity = identity;
  return {taken->scope.project,
          promote(db, *taken, canonical_name, viewer.user) ? promoted : adopted};
}

// --- When the store opens ------------------------------------------------------------------------

int fill_in_names(db::Connection& db) {
  std::vector<std::pair<Uuid, RepositoryIdentity>> incomplete;
  for (const db::Row& row : db.query(
           "SELECT id, identity FROM projects INDEXED BY idx_projects_coordinate_backfill"
           " WHERE identity_source = 'git_remote' AND identity <> ''"
           " AND (canonical_name = '' OR legacy_name = '')"))
    incomplete.push_back({row.get<Uuid>(0), {row.get<std::string>(1), IdentitySource::git_remote}});
  for (const auto& [project, identity] : incomplete) {
    db.run("UPDATE projects SET canonical_name = ?1, legacy_name = ?2 WHERE id = ?3",
           identity.canonical_name(), identity.legacy_name(), project);
  }
  return static_cast<int>(incomplete.size());
}

void warn_of_twins(db::Connection& db) {
  static const std::string sql = fmt::format(
      "SELECT w.name, t.id, t.name, o.name FROM projects o"
      " JOIN projects t ON t.workspace_id = o.workspace_id AND t.name = o.canonical_name"
      " JOIN workspaces w ON w.id = t.workspace_id"
      " WHERE o.canonical_name <> '' AND o.identity <> '' AND t.identity = ''"
      " AND o.access_mode = 'open' AND t.access_mode = 'open' AND {}"
      " ORDER BY w.name, t.name LIMIT ?1",
      is_empty("t.id"));
  for (const db::Row& row : db.query(sql, most_twins)) {
    const auto workspace = row.get<std::string>(0), name = row.get<std::string>(2),
               owner = row.get<std::string>(3);
    log_store.warn(fmt::format("empty project '{}' holds the canonical name of '{}'; it is skipped "
                               "when resolving that name, and can be renamed out of the way with "
                               "`orvane rename-project --workspace {} --project-id {} --to {}-empty`",
                               name, owner, workspace, row.get<Uuid>(1).text(), name),
                   {{"workspace", workspace}, {"project", name}, {"owner", owner}});
  }
}

}  // namespace orvane::projects
