#include "wiki/lost_projects.h"

#include <fmt/ranges.h>

#include <algorithm>

#include "base/log.h"
#include "core/okf.h"
#include "core/project_names.h"
#include "store/care/project_changes.h"
#include "store/projects/file_moves.h"
#include "store/projects/lookup.h"
#include "store/projects/settings.h"
#include "store/projects/successor.h"
#include "store/projects/tombstones.h"
#include "store/projects/workspaces.h"
#include "wiki/frontmatter.h"
#include "wiki/git.h"
#include "wiki/manifests.h"
#include "wiki/moved_folders.h"
#include "wiki/page_files.h"

namespace orvane::wiki {
namespace {

constexpr log::Target log_wiki{"orvane_wiki::wiki"};

std::vector<Uuid> ids_in(const std::filesystem::path& directory) {
  std::vector<Uuid> ids;
  for (const auto& entry : std::filesystem::directory_iterator(directory)) {
    const std::string name = entry.path().filename();
    const auto id = Uuid::parse(name);
    if (id && id->text() == name && entry.is_directory() && !entry.is_symlink()) ids.push_back(*id);
  }
  std::ranges::sort(ids);
  return ids;
}

bool is_of_other_repository(const projects::Project& one, const projects::Project& other) {
  return one.identity && other.identity && one.identity->text != other.identity->text;
}

std::string folder_of(const Scope& scope) { return page_file(scope.workspace, scope.project); }

// A machine that shares the wiki, and heard nothing of a purge, goes on with the project. So does ours then, whose new
// project of that name has become one with it there.
bool has_pages_since(const Files& files, const Scope& scope, Micros purged_at) {
  return std::ranges::any_of(find_pages(files, folder_of(scope)), [&](const auto& page) {
    const ParsedPage text = parse_page(files.read_page(file_of(page.first)).value_or(""));
    return parse_rfc3339(okf::generated_at(text.frontmatter)).value_or(0) > purged_at;
  });
}

bool is_lost(Store& store, const Files& files, const Scope& scope) {
  const auto [is_known, purged_at] = store.read([&](db::Connection& db) {
    return std::pair(projects::get(db, scope.project).has_value(), tombstones::of_project(db, scope));
  });
  return !is_known && (!purged_at || has_pages_since(files, scope, *purged_at));
}

// Each machine has to answer alike, or the one would open what the other has closed. So both projects are closed
// afterwards if one of them was.
bool may_join(const projects::Project& lost, const projects::Project& other) {
  return access::may_join(lost.access_mode, other.access_mode) || !project_names::is_for_all(other.name);
}

// The one that is here already, under another id.
std::optional<projects::Project> find_namesake(db::Connection& db, projects::Project& lost) {
  for (projects::Project& other : projects::all(db)) {
    const bool is_same_repository = lost.identity && other.identity && !is_of_other_repository(lost, other);
    if (other.scope.workspace != lost.scope.workspace || !is_same_repository) continue;
    if (may_join(lost, other)) return std::move(other);
    lost.identity.reset();
  }
  auto namesake = projects::find_exactly(db, lost.scope.workspace, lost.name);
  if (!namesake) return std::nullopt;
  if (!is_of_other_repository(lost, *namesake) && may_join(lost, *namesake)) return namesake;
  lost.name += "-" + lost.scope.project.text().substr(0, 8);
  return std::nullopt;
}

// Where both have another text at one path, the one that was written last stays there, and the other gets to "recovered/".
// Machines that find this out at the same time must do the same: else a synchroniser would mix what each has made of it.
void settle_pages(db::Connection& db, const Files& files, const Scope& lost, const Scope& namesake) {
  const auto order = [](const ParsedPage& page, std::string_view text) {
    return std::pair(std::string(okf::generated_at(page.frontmatter)), text);
  };
  for (const auto& [page, fingerprint] : find_pages(files, folder_of(lost))) {
    const WikiFile other{namesake, page.path};
    const auto theirs = files.read_page(file_of(page)), ours = files.read_page(file_of(other));
    if (!theirs || !ours || theirs == ours) continue;
    const ParsedPage one = parse_page(*theirs), two = parse_page(*ours);
    const bool ours_stays = order(two, *ours) > order(one, *theirs);
    const bool is_same = one.body == two.body &&
                         okf::without_generation(one.frontmatter) == okf::without_generation(two.frontmatter);
    if (is_same)
      file_moves::add(db, {file_moves::Manner::drop, file_of(ours_stays ? page : other)});
    else if (!ours_stays)
      file_moves::add(db, {file_moves::Manner::place, file_of(other), file_of({namesake, "recovered/" + page.path})});
  }
}

// What was in there was for all, so nobody has asked for whom the closed pages are that come now: whoever may read them
// is up to root.
void close(db::Connection& db, const projects::Project& project) {
  if (project.access_mode == AccessMode::restricted) return;
  const Uuid& id = project.scope.project;
  project_settings::set_access_mode(db, id, AccessMode::restricted, {});
  db.run("DELETE FROM project_grants WHERE project_id = ?1", id);
  db.run("UPDATE projects SET created_by = NULL, created_by_person = NULL WHERE id = ?1", id);
  log_wiki.warn("a project is closed now, as one of its name on another machine is: only root may read it, until "
                "`orvane user grant` lets others in",
                {{"project", project.name}, {"shut_out", fmt::format("{}", fmt::join(access::authors_without_access(db, id), ", "))}});
}

// In a transaction, with the moves of files that follow from it.
void take_in(db::Connection& db, const Files& files, projects::Project lost, AccessMode mode) {
  const projects::Project said = lost;
  tombstones::lift(db, said.scope);
  // Another machine's checkout is none of ours, and would keep ours from getting the project.
  std::error_code unknown;
  if (lost.repo_path && !std::filesystem::exists(*lost.repo_path, unknown)) lost.repo_path.reset();
  const auto place = [&](const Scope& from, const Scope& to) {
    if (from == to) return;
    git::check_is_free(files.root());
    file_moves::add(db, {file_moves::Manner::place, folder_of(from), folder_of(to)});
    // The other machine may go on writing there for a while.
    if (from == said.scope) projects::note_successor(db, said, to.project);
  };
  if (const auto heir = projects::successor(db, lost.scope)) return place(said.scope, heir->scope);
  lost.scope.workspace = workspaces::restore_or_join(db, {lost.scope.workspace, lost.workspace_name});
  if (const auto namesake = find_namesake(db, lost)) {
    if (lost.access_mode == AccessMode::restricted) close(db, *namesake);
    settle_pages(db, files, said.scope, namesake->scope);
    place(said.scope, namesake->scope);
    if (namesake->scope.project < lost.scope.project) return;
    project_changes::take_id(db, *namesake, lost.scope.project);
    return place(namesake->scope, lost.scope);
  }
  projects::restore(db, lost, std::max(mode, lost.access_mode));
  place(said.scope, lost.scope);
}

}  // namespace

bool take_in_lost_project(Wiki& wiki, const Scope& scope) {
  const bool is_shared = share_workspace(wiki, scope);
  if (settle_folder(wiki, scope)) return true;
  Store& store = wiki.store();
  const Files& files = wiki.files();
  if (!is_lost(store, files, scope)) return is_shared;
  const auto project = Manifests::read(files, scope);
  if (!project) {
    log_wiki.warn("a directory of the wiki belongs to no known project, and has no _meta.md that names one",
                  {{"directory", folder_of(scope)}});
    return false;
  }
  wiki.relocate("take_in_lost_project",
                [&](db::Connection& db) { take_in(db, files, *project, store.new_projects()); });
  // Other machines hear from the files what became of it, and whether it is closed.
  const auto now = store.read([&](db::Connection& db) {
    auto heir = projects::successor(db, scope);
    return heir ? heir : projects::get(db, scope.project);
  });
  if (now) Manifests(wiki.files()).write(*now);
  log_wiki.info("took in a project that only its files knew",
                {{"workspace", project->workspace_name}, {"project", project->name}});
  return true;
}

int take_in_lost_projects(Wiki& wiki) {
  const Files& files = wiki.files();
  int taken = 0;
  for (const Uuid& workspace : ids_in(files.root())) {
    for (const Uuid& project : ids_in(files.root() / workspace.text())) {
      try {
        taken += take_in_lost_project(wiki, {workspace, project});
      } catch (const std::exception& error) {
        if (!git::is_free(files.root())) continue;
        log_wiki.warn("a project that only its files know could not be taken in",
                      {{"directory", page_file(workspace, project)}, {"error", error.what()}});
      }
    }
  }
  return taken;
}

}  // namespace orvane::wiki
