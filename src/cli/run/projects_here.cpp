/*
 * Collects the projects a user can pick from in the current directory, and makes a new one on
 * request. The server's workstreams for this place go into the list first, then, if wanted, what a
 * scan of the directory finds; a path that is already listed is not added again, so the server's
 * entry wins. Page counts and dates are filled in after that, and the list is sorted by last
 * activity. A server that is away or refuses the listing costs the user details and one note, not
 * the whole list.
 */
#include "cli/run/projects_here.h"

#include <algorithm>
#include <fmt/format.h>
#include <system_error>
#include <tuple>

#include "admin/projects.h"
#include "base/error.h"
#include "base/files.h"
#include "base/text.h"
#include "base/toml_document.h"
#include "cli/agents/skills.h"
#include "cli/checkout/event_project.h"
#include "cli/run/workstream.h"
#include "core/project_names.h"
#include "core/routing.h"
#include "hooks/project_route.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;

// One sign is enough, and only its existence counts, so a .git that is a file, as in a linked
// worktree, does as well as a directory. A sign that can't be looked at counts as absent.
bool looks_like_project(const fs::path& directory) {
  constexpr const char* signs[] = {".git",
                                   ".orvane.toml",
                                   "Cargo.toml",
                                   "package.json",
                                   "pyproject.toml",
                                   "requirements.txt",
                                   "go.mod",
                                   "Gemfile",
                                   "composer.json",
                                   "pom.xml",
                                   "docker-compose.yml",
                                   "compose.yml"};
  return std::ranges::any_of(signs, [&](const char* sign) {
    std::error_code unreadable;
    return fs::exists(directory / sign, unreadable);
  });
}

// Where programs put what is not the user's own work.
bool is_passed_over(const std::string& name) {
  // Whole names are compared, with case: "build" is passed over, "Build" and "build2" are not.
  constexpr std::string_view names[] = {"__pycache__", "build",  "dist", "node_modules",
                                        "target",      "vendor", "venv"};
  return name.starts_with('.') || std::ranges::count(names, name) > 0;
}

// Looks at the root and its direct children, no deeper. The root is taken by its signs alone,
// without the tests for name and type that its children have to pass.
std::vector<fs::path> scan(const fs::path& root) {
  // Files and passed-over names count towards this too, so it bounds the work in a huge directory,
  // not the number of projects.
  constexpr std::size_t most_entries = 4096;
  std::vector<fs::path> found;
  if (looks_like_project(root)) found.push_back(root);
  std::size_t entries = 0;
  std::error_code unreadable;
  // With the error code, a directory that can't be read ends the loop instead of throwing, and
  // what was found until then is kept.
  for (fs::directory_iterator entry(root, unreadable), end;
       !unreadable && entry != end && entries < most_entries;
       entry.increment(unreadable), ++entries) {
    // The status is that of the entry itself, so a symbolic link to a directory is not followed or
    // listed. An entry that vanished meanwhile is no directory either.
    std::error_code gone;
    if (!is_passed_over(entry->path().filename().native()) &&
        entry->symlink_status(gone).type() == fs::file_type::directory &&
        looks_like_project(entry->path()))
      found.push_back(entry->path());
  }
  // Directory iteration has no defined order. Sorted by path, the root comes before its children
  // and the result is the same on each run.
  std::ranges::sort(found);
  return found;
}

// The server is asked before anything is changed, so a failure leaves the projects as they were.
// One that the server has no summary for keeps what it had.
void add_numbers(std::vector<LocalProject>& projects, ServerClient& server) {
  const auto known = server.get_json<admin::ProjectList>("/admin/projects").projects;
  for (LocalProject& project : projects) {
    const auto summary = std::ranges::find_if(known, [&](const projects::Summary& each) {
      return each.workspace_name == project.workspace && each.project_name == project.project;
    });
    if (summary == known.end()) continue;
    project.page_count = summary->page_count;
    // A summary without a date must not wipe out the one that came with the workstream.
    if (summary->last_updated) project.last_updated = summary->last_updated;
  }
}

// The name becomes a directory below the parent: "shop-2" passes, while "", "Shop", "-shop", ".."
// and "a/b" don't. The first character has the stricter rule, which keeps out hidden names and
// those that look like options.
bool is_project_name(const std::string& name) {
  const auto is_plain = [](char c) { return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9'); };
  return !name.empty() && is_plain(name[0]) && std::ranges::all_of(name, [&](char c) {
    return is_plain(c) || c == '.' || c == '-' || c == '_';
  });
}

}  // namespace

LocalProject project_of(const fs::path& directory, ServerClient& server, const ProcessEnv& env) {
  try {
    const auto known = server.get_json<hooks::ProjectAnswer>(
        "/hook/project", form_decode(checkout_request(directory, env).place));
    return {.workspace = known.workspace, .project = known.project, .path = directory};
  } catch (const std::exception& error) {
    // Only a server that can't be reached is made up for from the directory. A refusal goes on to
    // the caller, and projects_here lets it through as well, since it calls this outside of its
    // ask.
    if (!server_transport_failed(error)) throw;
  }
  const EventProject place = find_event_project(directory, {}, env);
  // With no names to be found, /work/shop becomes the project "shop" in the default workspace.
  return {.workspace = place.workspace.value_or(std::string(project_names::default_workspace)),
          .project = place.project.value_or(directory.filename().string()),
          .path = directory};
}

std::vector<LocalProject> projects_here(ServerClient& server, bool scans,
                                        const Invocation& invocation) {
  std::vector<LocalProject> found;
  bool is_silent = false;
  const auto add = [&](LocalProject project) {
    if (std::ranges::find(found, project.path, &LocalProject::path) == found.end())
      found.push_back(std::move(project));
  };
  // Whatever the server does not say, the directories do.
  const auto ask = [&](const auto& question) {
    try {
      question();
    } catch (const std::exception& error) {
      // Unlike in project_of, a refusal is tolerated here. Both questions set the same flag, so
      // the user gets one note even if both fail.
      if (!server_transport_failed(error) && !server_rejected(error)) throw;
      is_silent = true;
    }
  };
  ask([&] {
    for (workstreams::Placed& each : workstreams_here(server, invocation))
      add({.workspace = std::move(each.workspace),
           .project = std::move(each.project),
           .path = each.cwd,
           .is_known = true,
           .last_updated = std::move(each.last_active_at)});
  });
  if (scans)
    for (const fs::path& directory : scan(fs::current_path()))
      add(project_of(directory, server, invocation.env));
  // Has to follow the scan, so that the directories found there get their numbers too.
  ask([&] { add_numbers(found, server); });
  if (is_silent)
    invocation.note("cli-show-without-listing", {{"server", display_server_url(server.target())}});

  // Times are negated to put the latest first: 200, 100 and no date become -200, -100 and 0. A
  // date that can't be read counts as none. Equal times go by workspace and project, and the same
  // project in two directories keeps the order in which they were added.
  std::ranges::stable_sort(found, [](const LocalProject& a, const LocalProject& b) {
    const auto order = [](const LocalProject& project) {
      const auto last = parse_rfc3339(project.last_updated.value_or(""));
      return std::tuple(-last.value_or(0), std::string_view(project.workspace),
                        std::string_view(project.project));
    };
    return order(a) < order(b);
  });
  return found;
}

// Gives the key of a message, or an empty one where the name can be used. The form is checked
// first, so that only a plain name is joined to the parent.
std::string_view refusal_of_name(const fs::path& parent, const std::string& name) {
  if (!is_project_name(name)) return "cli-picker-name-policy";
  std::error_code unreadable;
  return fs::exists(parent / name, unreadable) ? "cli-picker-name-exists" : "";
}

fs::path create_project(const fs::path& parent, const std::string& name,
                        const std::string& workspace, bool is_for_claude,
                        const Invocation& invocation) {
  const fs::path directory = parent / name;
  // Stays outside the try block: a directory that was there before must not reach the cleanup
  // below, which would delete it.
  if (!fs::create_directory(directory))
    throw std::runtime_error(invocation.localizer.text("cli-picker-name-exists", {{"name", name}}));
  try {
    toml::Document marker(
        "# Both names are said here, so that the memory stays with the directory when it is moved or renamed.\n");
    marker.set({"workspace"}, json::Value(workspace));
    marker.set({"project"}, json::Value(name));
    files::replace(directory / ".orvane.toml", marker.text());
    files::replace(directory / (is_for_claude ? "CLAUDE.md" : "AGENTS.md"),
                   marked_block(routing::block_content(false), routing::block_markers));
    const agents::SkillAgent readers =
        is_for_claude ? agents::SkillAgent::claude_code : agents::SkillAgent::agents;
    agents::plan_skills(
        {.scope = agents::SkillScope::project,
         .agent = readers,
         .folder = directory / (is_for_claude ? ".claude/skills" : ".agents/skills")},
        invocation.env)
        .apply();
  } catch (...) {
    // Left half made, the directory would make a second attempt with the same name fail as already
    // existing.
    fs::remove_all(directory);
    throw;
  }
  return directory;
}

}  // namespace orvane::cli
