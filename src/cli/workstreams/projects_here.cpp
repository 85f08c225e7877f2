/*
 * Lists the checkouts on this machine that somebody may go on with, and makes new project
 * directories. `projects_here` gathers them from earlier workstreams on the server, from the
 * checkouts noted locally when the server is silent, and from a scan of one directory; then it
 * adds the server's numbers and sorts. Its steps share `found`, where the first entry for a path
 * wins, and `silence`, which stops further questions to the server once one has failed.
 * `create_project` builds everything in a hidden directory and renames it at the end.
 */
#include "cli/workstreams/projects_here.h"

#include <algorithm>
#include <system_error>
#include <tuple>

#include "base/end_signals.h"
#include "base/error.h"
#include "base/files.h"
#include "base/marked_block.h"
#include "base/toml_document.h"
#include "base/uuid.h"
#include "cli/agents/skills.h"
#include "cli/server/project_list.h"
#include "cli/workstreams/earlier_work.h"
#include "core/routing.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;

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
    // With an error code, a sign that can't be looked at counts as absent instead of ending the
    // whole list with an exception.
    std::error_code unreadable;
    return fs::exists(directory / sign, unreadable);
  });
}

// Where programs put what is not the user's own work.
bool is_passed_over(const std::string& name) {
  constexpr std::string_view names[] = {"__pycache__", "build",  "dist", "node_modules",
                                        "target",      "vendor", "venv"};
  return name.starts_with('.') || std::ranges::count(names, name) > 0;
}

std::vector<fs::path> scan(const fs::path& root) {
  // Files count towards this as well, so a huge directory can't hold up the list. What comes after
  // the limit isn't looked at.
  constexpr std::size_t most_entries = 4096;
  std::vector<fs::path> found;
  if (looks_like_project(root)) found.push_back(root);
  std::size_t entries = 0;
  std::error_code unreadable;
  for (fs::directory_iterator entry(root, unreadable), end;
       !unreadable && entry != end && entries < most_entries;
       entry.increment(unreadable), ++entries) {
    std::error_code gone;
    // The cheap test of the name comes first. `symlink_status` doesn't follow links, so a link to
    // a directory is left out, and the same project doesn't turn up under two names.
    if (!is_passed_over(entry->path().filename().native()) &&
        entry->symlink_status(gone).type() == fs::file_type::directory &&
        looks_like_project(entry->path()))
      found.push_back(entry->path());
  }
  // A directory gives its entries in no certain order.
  std::ranges::sort(found);
  return found;
}

void add_numbers(std::vector<LocalProject>& projects, ServerClient& server) {
  std::vector<projects::Summary> known;
  try {
    known = readable_projects(server);
  } catch (const std::exception& error) {
    // A server that refuses the listing only leaves the numbers out. Other errors go to `ask` in
    // `projects_here`, which decides whether the list can do without the server.
    if (!server_rejected(error)) throw;
  }
  for (LocalProject& each : projects) {
    const auto summary = std::ranges::find_if(known, [&](const projects::Summary& one) {
      return each.project.id && one.project_id == each.project.id->text();
    });
    if (summary == known.end()) continue;
    each.page_count = summary->page_count;
    each.last_updated = summary->last_updated;
    // The server's time replaces the one found locally, which is why this has to run before the
    // sorting.
    if (const auto time = parse_rfc3339(summary->last_updated.value_or(""))) each.last_used = *time;
  }
}

// The fingerprint counts whole seconds, the list microseconds. A directory without one gets 0 and
// so sinks to the end.
Micros last_change(const fs::path& directory) {
  const auto print = files::fingerprint(directory);
  return print ? print->mtime_secs * micros_per_second : 0;
}

// `api-2` passes; an empty name, `Api`, `-api` and `../api` don't. Since a slash is refused and
// the first character must be a letter or digit, the name stays a single directory right below its
// parent, and can't be a hidden one.
bool is_project_name(const std::string& name) {
  const auto is_plain = [](char c) { return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9'); };
  return !name.empty() && is_plain(name[0]) && std::ranges::all_of(name, [&](char c) {
    return is_plain(c) || c == '.' || c == '-' || c == '_';
  });
}

}  // namespace

std::vector<LocalProject> projects_here(ServerClient& server, const std::optional<std::string>& workspace,
                                        const std::optional<fs::path>& scanned, const Invocation& invocation) {
  std::vector<LocalProject> found;
  const auto has = [&](const fs::path& directory) {
    return std::ranges::find(found, directory, &LocalProject::path) != found.end();
  };
  std::string silence;  // why the server says nothing; then the directories do
  // After the first failure the later questions aren't put at all, so an absent server is waited
  // for only once. Errors that are neither a failed connection nor a refusal go up to the caller.
  const auto ask = [&](const auto& question) {
    if (!silence.empty()) return;
    try {
      question();
    } catch (const std::exception& error) {
      if (!server_transport_failed(error) && !server_rejected(error)) throw;
      silence = describe(error);
      // Without a line break `find` gives `npos`, and the smaller of the two is then the full
      // size.
      silence.resize(std::min(silence.size(), silence.find('\n')));  // what to do about it is more than a list needs
    }
  };
  ask([&] {
    EarlierWork earlier(server, invocation, workspace);
    for (const workstreams::Placed& each : earlier.workstreams())
      if (!has(each.cwd) && earlier.is_usable(each))
        found.push_back({.project = {{each.workspace, each.project}, each.project_id},
                         .path = each.cwd,
                         .is_known = true,
                         .last_used = parse_rfc3339(each.last_active_at).value_or(0)});
    earlier.tell_of_obstacles("cli-show-stale");
  });
  const auto add = [&](const fs::path& directory, bool is_known) {
    if (has(directory)) return;
    std::optional<CheckoutProject> project;
    // Two failures are kept apart here. A refusal concerns this directory alone: the empty project
    // drops it below, and the server is still asked about the next. A failed connection reaches
    // the outer `ask`, sets `silence`, and leaves `project` unset, so the directory's own names
    // are used.
    ask([&] {
      try {
        project = project_of(directory, server, invocation);
      } catch (const std::exception& error) {
        if (!server_rejected(error)) throw;
        project.emplace();  // nothing can be begun there
      }
    });
    if (!project) project = {project_by_itself(directory, invocation.env)};
    if (!project->project.empty() && (!workspace || project->workspace == *workspace))
      found.push_back(
          {.project = *project, .path = directory, .is_known = is_known, .last_used = last_change(directory)});
  };
  // `silence` must be tested after the question about earlier workstreams. These local notes stand
  // in for that answer.
  if (!silence.empty())
    for (const fs::path& directory : KnownCheckouts(invocation.config.data_dir, server.target()).list())
      add(directory, true);
  if (scanned)
    for (const fs::path& directory : scan(*scanned)) add(directory, false);
  ask([&] { add_numbers(found, server); });
  if (!silence.empty()) invocation.note("cli-show-without-listing", {{"error", silence}});

  // The negated time puts the latest first. Equal times, as with several at 0, are ordered by
  // label and then by path.
  std::ranges::stable_sort(found, {}, [](const LocalProject& each) {
    return std::tuple(-each.last_used, label_of(each.project), each.path);
  });
  return found;
}

// The name is checked before it is joined to the parent, so a name with a slash is refused without
// looking elsewhere.
std::string_view refusal_of_name(const fs::path& parent, const std::string& name) {
  if (!is_project_name(name)) return "cli-picker-name-policy";
  std::error_code unreadable;
  return fs::exists(parent / name, unreadable) ? "cli-picker-name-exists" : "";
}

fs::path create_project(const fs::path& parent, const std::string& name, const std::string& workspace,
                        bool is_for_claude, const Invocation& invocation) {
  const fs::path directory = parent / name;
  // It lies beside the target, so the rename stays within one file system. The leading dot keeps
  // it out of `scan` and apart from any name that `is_project_name` allows.
  const fs::path staged = parent / (".orvane-project-" + Uuid::generate().text());
  const auto refuse_if_there = [&](std::string_view message) {
    std::error_code unreadable;
    if (fs::exists(directory, unreadable))
      throw std::runtime_error(invocation.localizer.text(message, {{"directory", directory.native()}}));
  };
  const auto remove = [&] {
    std::error_code ignored;
    fs::remove_all(staged, ignored);
  };
  // This stands before the first write, so there is no time in which staged files exist without
  // it. After the rename the staged path is gone, and removing it does nothing.
  const BeforeTheEnd removing(remove);
  const auto write = [&](const fs::path& file, std::string_view content) {
    files::create_directories(file.parent_path());
    files::Directory(file.parent_path()).write_new(file.filename(), content, fs::perms::unknown);
  };
  refuse_if_there("cli-show-directory-exists");
  try {
    toml::Document marker(
        "# Created by `orvane show`. Both scope names are pinned so moving\n"
        "# into a subdirectory or renaming this checkout does not fork memory.\n");
    marker.set({"workspace"}, json::Value(workspace));
    marker.set({"project"}, json::Value(name));
    write(staged / ".orvane.toml", marker.text());
    write(staged / (is_for_claude ? "CLAUDE.md" : "AGENTS.md"),
          marked_block(routing::block_content(false), routing::block_markers));
    const auto skills = agents::plan_skills(
        {.scope = agents::SkillScope::project,
         .agent = is_for_claude ? agents::SkillAgent::claude_code : agents::SkillAgent::agents,
         .folder = staged / (is_for_claude ? ".claude/skills" : ".agents/skills")},
        invocation.env);
    for (const agents::SkillFolder& folder : skills.folders)
      for (const agents::SkillFile& file : folder.files) write(file.path, file.content);
    // Looked at again because writing took time: a rename could silently take the place of an
    // empty directory that has appeared since.
    refuse_if_there("cli-show-directory-appeared");
    fs::rename(staged, directory);
  } catch (...) {
    remove();
    throw;
  }
  invocation.say("cli-show-created", {{"directory", directory.native()}});
  return directory;
}

}  // namespace orvane::cli
