/*
 * Turns the workspace and project names of a request, or their absence, into one existing project
 * that the viewer may use, or throws a ScopeError. Names that come with a request are trimmed and
 * looked up, then the project found passes an access check and becomes a ResolvedScope. Reading
 * and the lookups by name or id leave the store as it is, while for_writing may create the project
 * and may change its name. The flags it sets on its result tell NewProjectGuard what to take away
 * again if the write fails.
 */
#include "store/projects/scope.h"

#include <fmt/ranges.h>

#include "base/error.h"
#include "base/log.h"
#include "base/text.h"
#include "core/project_names.h"
#include "store/projects/listing.h"
#include "store/projects/lookup.h"
#include "store/projects/successor.h"
#include "store/projects/workspaces.h"

namespace orvane {

constexpr log::Target log_store{"orvane_store"};

using Kind = ScopeError::Kind;
using projects::Project;

// These texts are format patterns, so the number of `{}` must match the arguments where the error
// is thrown. project_not_found takes three: the project, the workspace, and a tail that is either
// empty or begins with its own "; ".
std::string_view text_of(ScopeErrorKind kind) {
  using Kind = ScopeErrorKind;
  switch (kind) {
    case Kind::pair_required: return "workspace and project must be provided together";
    case Kind::workspace_empty: return "scope workspace cannot be empty";
    case Kind::project_empty: return "scope project cannot be empty";
    case Kind::too_many_scopes: return "at most {} scopes are allowed";
    case Kind::workspace_not_found: return "workspace '{}' not found";
    case Kind::project_not_found: return "project '{}' not found in workspace '{}'{}";
    case Kind::project_not_begun:
      return "project '{}' not found in workspace '{}': you work there, and nothing is remembered of it yet";
    case Kind::project_ambiguous: return "project '{}' is ambiguous in workspace '{}'{}";
    case Kind::project_not_found_anywhere:
      return "project '{}' not found in the active or default workspace";
    case Kind::project_unclear:
      return "this call names no project, and it is not clear in which one its caller works. Call "
             "again with `workspace` and `project`. There are (workspace/project, the latest "
             "first): {}";
    // Both kinds bring their whole text as the single argument.
    case Kind::invalid_name:
    case Kind::forbidden: return "{}";
  }
  return {};
}

namespace scope {
namespace {

// A missing name and a blank one both come out empty, so callers need to test only empty().
std::string trimmed(const std::optional<std::string>& name) {
  return std::string(text::trim(name ? *name : std::string_view()));
}

// "acme/api" where only a project's name belongs.
std::optional<FullName> split(std::string_view name) {
  const std::size_t slash = name.find('/');
  // Exactly one slash with text on both sides passes: "acme/api" has it at 4 and gives "acme" and
  // "api". "/api", "acme/" and "a/b/c" give nothing.
  if (slash == name.npos || slash == 0 || slash + 1 == name.size() ||
      name.find('/', slash + 1) != name.npos)
    return std::nullopt;
  return FullName{std::string(name.substr(0, slash)), std::string(name.substr(slash + 1))};
}

// `workspace_name` is what an error says.
std::optional<Project> find_in(db::Connection& db, const auto& workspace,
                               std::string_view workspace_name, std::string_view project) {
  // The workspace may come as an id or as a name, hence the separate name for the message.
  // Ambiguity throws instead of returning nothing, so no caller goes on to its next lookup with
  // it.
  try {
    return projects::find(db, workspace, project);
  } catch (const projects::AmbiguousName& error) {
    throw ScopeError(Kind::project_ambiguous, project, workspace_name, error.holders());
  }
}

std::optional<Project> find_named(db::Connection& db, const FullName& names) {
  return find_in(db, std::string_view(names.workspace), names.workspace, names.project);
}

std::optional<Project> find_exactly(db::Connection& db, const FullName& names) {
  const auto workspace = workspaces::find(db, names.workspace);
  return workspace ? projects::find_exactly(db, *workspace, names.project) : std::nullopt;
}

// `exact`: the server itself has given these names.
std::optional<Project> find_meant(db::Connection& db, const FullName& names, bool exact) {
  // Exact names get no second attempt: a slash in them is not taken as a separator.
  if (exact) return find_exactly(db, names);
  if (auto found = find_named(db, names)) return found;
  // Only after the literal name has failed is the slash tried, and then the given workspace is
  // dropped: workspace "default" with project "acme/api" leads to api in acme.
  const auto pair = split(names.project);
  return pair ? find_named(db, *pair) : std::nullopt;
}

// Never returns, so callers may dereference their result after calling it for an empty one. The
// workspace is tested first, because a project cannot be blamed while its workspace is unknown.
[[noreturn]] void refuse_unknown(db::Connection& db, const FullName& names) {
  if (!workspaces::find(db, names.workspace))
    throw ScopeError(Kind::workspace_not_found, names.workspace);
  std::string advice;
  if (const auto pair = split(names.project)) {
    advice = fmt::format(
        "; project names never contain '/': pass workspace \"{}\" and project \"{}\" as separate "
        "arguments",
        pair->workspace, pair->project);
  }
  throw ScopeError(Kind::project_not_found, names.project, names.workspace, advice);
}

// A profile is written as such, so that nobody writes another's by its name.
void guard_profile(const Viewer& viewer, std::string_view workspace, std::string_view project) {
  if (viewer.is_unrestricted || !project_names::is_profile(project)) return;
  // The workspace counts as well as the name: one's own profile name in a workspace other than the
  // default one is still refused. A viewer without a user owns none.
  const bool is_own = viewer.user && workspace == project_names::default_workspace &&
                      project == project_names::private_profile_of(*viewer.user);
  if (is_own) return;
  throw ScopeError(Kind::forbidden,
                   "profile projects are reserved: write profile entries with scope \"profile\", "
                   "which resolves your own profile");
}

// Takes the project by value to move its names out. The fields about renaming and creation keep
// their defaults, which for_writing overwrites.
ResolvedScope resolved(Project project, ScopeSource source) {
  return {project.scope, std::move(project.workspace_name), std::move(project.name), source};
}

// `called`: how the caller names it. Whoever may not read a project doesn't learn what it is called by now.
ResolvedScope checked(db::Connection& db, Project project, const Viewer& viewer, Access access,
                      ScopeSource source = ScopeSource::named, std::string_view called = {}) {
  if (auto denial = access::denial(db, viewer, project.scope.project, access)) {
    // The second question is about reading even where writing was asked for. Somebody who may read
    // but not write sees the current name; somebody who may do neither sees only the name they
    // used. So a request for "pay", since renamed "layoffs", is refused as "pay".
    if (!called.empty() && access::denial(db, viewer, project.scope.project, Access::read)) denial->project = called;
    throw ScopeError(Kind::forbidden, denial->advice());
  }
  return resolved(std::move(project), source);
}

ResolvedScope where_active(db::Connection& db, const ActiveProject& active, const Viewer& viewer,
                           Access access) {
  constexpr std::int64_t most_choices = 20;
  // This must come before anything is said or loaded of the active project, as it may belong to
  // another caller. The refusal offers up to 20 labels instead, chosen for this viewer.
  if (active.may_be_anothers)
    throw ScopeError(Kind::project_unclear,
                     fmt::format("{}", fmt::join(projects::labels(db, viewer, most_choices), ", ")));
  // Nobody learns the name of a project that was only guessed for them.
  if (active.source != ScopeSource::session &&
      access::denial(db, viewer, active.scope.project, Access::read))
    throw ScopeError(Kind::forbidden,
                     "you may not read the project that this server takes where none is named: pass "
                     "workspace and project");
  // The active project is known here by its ids only, so its names are loaded now. Its source is
  // handed on, which lets the result show that the request named nothing.
  return checked(db, projects::require(db, active.scope), viewer, access, active.source);
}

// But for capitals, the names are those of a project or workspace that is there.
bool is_respelled(db::Connection& db, const FullName& names) {
  // NOCASE in SQLite folds only the ASCII letters, so "Shop" matches "shop" but "É" does not match
  // "é". Where the workspace is missing, only its own name is compared, since no project can be in
  // it yet.
  const auto workspace = workspaces::find(db, names.workspace);
  return workspace ? db.value<bool>("SELECT EXISTS (SELECT 1 FROM projects WHERE workspace_id = ?1 AND name = ?2 COLLATE NOCASE)",
                                    *workspace, names.project)
                   : db.value<bool>("SELECT EXISTS (SELECT 1 FROM workspaces WHERE name = ?1 COLLATE NOCASE)", names.workspace);
}

// The try block spans the whole body, so a bad workspace name and a bad project name are both
// translated below.
Project create(db::Connection& db, const FullName& names, const Viewer& viewer, AccessMode mode,
               const std::optional<Beginning>& beginning = {}) try {
  const Uuid workspace = workspaces::get_or_create(db, names.workspace);
  projects::NewProject made{.name = names.project, .creator = viewer.person()};
  if (beginning && !text::is_blank(beginning->directory)) made.repo_path = beginning->directory;
  auto other = beginning && beginning->like ? projects::get(db, *beginning->like) : std::nullopt;
  // An explicit model comes first. A closed namesake is looked for only if there is none, or it is
  // gone, and the new project would be open; in other modes it is not consulted.
  if (!other && mode == AccessMode::open)
    other = projects::closed_namesake(db, names.workspace, names.project, {}, viewer);
  const Uuid project = other ? projects::create_like(db, workspace, *other, made, mode)
                             : projects::create(db, workspace, made, mode);
  return projects::require(db, {workspace, project});
} catch (const StoreError& error) {
  using enum StoreError::Kind;
  // Only the two errors about names are the caller's to correct and become a ScopeError. Others
  // pass through unchanged.
  if (error.kind() != invalid_project_name && error.kind() != invalid_workspace_name) throw;
  throw ScopeError(Kind::invalid_name, std::string_view(error.what()));
}

}  // namespace

ResolvedScope for_reading(db::Connection& db, const Names& given, const Viewer& viewer,
                          const ActiveProject& active) {
  const FullName names{trimmed(given.workspace), trimmed(given.project)};
  if (names.project.empty()) {
    // A workspace alone is refused, but a project alone goes on to the search below. for_writing
    // refuses both halves.
    if (!names.workspace.empty()) throw ScopeError(Kind::pair_required);
    return where_active(db, active, viewer, Access::read);
  }
  if (names.workspace.empty()) {
    auto found = find_in(db, active.scope.workspace, "the active workspace", names.project);
    const auto fallback = workspaces::find(db, project_names::default_workspace);
    // The default workspace is searched only if the active one has no such project, and not a
    // second time if they are the same. A match in the active workspace therefore wins.
    if (!found && fallback && *fallback != active.scope.workspace)
      found = find_in(db, *fallback, "the default workspace", names.project);
    if (!found) throw ScopeError(Kind::project_not_found_anywhere, names.project);
    return checked(db, std::move(*found), viewer, Access::read, ScopeSource::named, names.project);
  }
  auto found = find_meant(db, names, given.beginning.has_value());
  // Has to stand before refuse_unknown, which would throw its general message for a checkout that
  // simply has no project yet.
  if (!found && given.beginning) throw ScopeError(Kind::project_not_begun, names.project, names.workspace);
  if (!found) refuse_unknown(db, names);
  return checked(db, std::move(*found), viewer, Access::read, ScopeSource::named, names.project);
}

ResolvedScope for_writing(db::Connection& db, const Names& given, const Viewer& viewer,
                          const ActiveProject& active, std::optional<AccessMode> creates) {
  const FullName names{trimmed(given.workspace), trimmed(given.project)};
  // The two tests differ exactly when one name is given without the other.
  if (names.workspace.empty() != names.project.empty()) throw ScopeError(Kind::pair_required);
  if (names.project.empty()) return where_active(db, active, viewer, Access::write);

  auto found = find_meant(db, names, given.beginning.has_value());
  // Both flags are taken before create(), after which the project and the workspace would be
  // found.
  const bool is_new_project = !found, is_new_workspace = !workspaces::find(db, names.workspace);
  if (found) {
    // The stored names are judged, not the typed ones, because a lookup may reach a project by
    // another name.
    guard_profile(viewer, found->workspace_name, found->name);
  } else {
    // Nobody would look for a page in "Shop" beside "shop". A checkout may well have such a name.
    if (!creates || split(names.project) || (!given.beginning && is_respelled(db, names))) refuse_unknown(db, names);
    // Nothing is stored yet, so the requested names are judged, and before create() could make the
    // project.
    guard_profile(viewer, names.workspace, names.project);
    found = create(db, names, viewer, *creates, given.beginning);
  }
  // A project made just now is checked like one that was found. The message uses the name from the
  // request, not the stored one.
  if (const auto denial = access::denial(db, viewer, found->scope.project, Access::write)) {
    throw ScopeError(Kind::forbidden,
                     fmt::format("not authorized for {}: this needs write access. {}",
                                 names.project, denial->reason));
  }
  // Comes after the access check, so a refused write renames nothing. The project was loaded
  // before, so its name is corrected here by hand: "web" called "acme-web" returns "web" as the
  // earlier name and "acme-web" as the project.
  const auto earlier_name = projects::promote(db, *found, names.project, viewer.user);
  if (earlier_name) found->name = names.project;
  ResolvedScope scope = resolved(std::move(*found), ScopeSource::named);
  scope.earlier_name = earlier_name;
  scope.is_new_project = is_new_project;
  scope.is_new_workspace = is_new_workspace;
  return scope;
}

NewProjectGuard::~NewProjectGuard() {
  // More exceptions in flight than at construction means that this scope is being left by a
  // failure. Comparing counts also works for a guard that is itself built during unwinding.
  if (!scope_.is_new_project || std::uncaught_exceptions() <= failures_) return;
  try {
    store_.write("forget_unused_project", [&](db::Connection& db) {
      const bool is_gone = projects::remove_unused(db, scope_.ids.project);
      // The workspace goes only if it was new too and the project has really gone; a project that
      // stays keeps its workspace.
      if (is_gone && scope_.is_new_workspace) workspaces::remove_empty(db, scope_.ids.workspace);
    });
  } catch (const std::exception& error) {
    // An exception that left this destructor during unwinding would end the process through
    // std::terminate, so the failure is only logged.
    log_store.warn("a project that was made for a refused write stays", {{"error", describe(error)}});
  }
}

ResolvedScope by_names(db::Connection& db, std::string_view workspace, std::string_view project,
                       const Viewer& viewer, Access access) {
  const FullName names{std::string(text::trim(workspace)), std::string(text::trim(project))};
  if (names.workspace.empty()) throw ScopeError(Kind::workspace_empty);
  if (names.project.empty()) throw ScopeError(Kind::project_empty);
  // A slash is not split for the lookup here: "acme/api" as a project fails, and the refusal shows
  // how to separate it.
  auto found = find_named(db, names);
  if (!found) refuse_unknown(db, names);
  if (access == Access::write) guard_profile(viewer, found->workspace_name, found->name);
  return checked(db, std::move(*found), viewer, access, ScopeSource::named, names.project);
}

ResolvedScope by_id(db::Connection& db, std::string_view workspace, const Uuid& project,
                    const Viewer& viewer, Access access) {
  auto found = projects::known_by(db, project);
  // An id that exists in another workspace is refused just like an unknown one. The workspace is
  // compared as given, without trimming.
  if (!found || found->workspace_name != workspace)
    refuse_unknown(db, {std::string(workspace), project.text()});
  if (access == Access::write) guard_profile(viewer, found->workspace_name, found->name);
  // The id stands in for the name, so a viewer who may not read the project is not told what it is
  // called.
  return checked(db, std::move(*found), viewer, access, ScopeSource::named, project.text());
}

// --- What belongs to no single project -----------------------------------------------------------

FullName global() {
  return {std::string(project_names::default_workspace), std::string(project_names::global)};
}

FullName profile_of_workspace(std::string workspace) {
  return {std::move(workspace), std::string(project_names::workspace_profile)};
}

// Builds only the names and doesn't look whether the profile exists; find and get_or_create do
// that.
FullName own_profile(const Viewer& viewer) {
  if (!viewer.user) {
    throw ScopeError(Kind::forbidden,
                     "this server keeps a private profile per database user; authenticate with "
                     "your own API key to read or write yours");
  }
  return {std::string(project_names::default_workspace),
          project_names::private_profile_of(*viewer.user)};
}

// Absence gives an empty result, but a project that exists and is denied throws, so callers can
// tell the two apart.
std::optional<ResolvedScope> find(db::Connection& db, const FullName& name, const Viewer& viewer,
                                  Access access) {
  auto found = find_named(db, name);
  if (!found) return std::nullopt;
  return checked(db, std::move(*found), viewer, access);
}

ResolvedScope get_or_create(db::Connection& db, const FullName& name, const Viewer& viewer) {
  // If the project exists and writing is denied, find throws here and nothing is created.
  if (auto scope = find(db, name, viewer, Access::write)) return std::move(*scope);
  // Their access does not follow the mode of ordinary projects.
  return checked(db, create(db, name, viewer, AccessMode::open), viewer, Access::write);
}

}  // namespace scope
}  // namespace orvane
