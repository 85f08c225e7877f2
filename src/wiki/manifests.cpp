/*
 * Keeps a manifest page in the directory of a workspace and of each project in it, and reads a
 * project back from the two. ensure() goes through the public write(), which does the workspace's
 * file first and then the project's, each by the private write() that merges our fields into what
 * the file has already. read() takes the files as they come, so it checks the names and falls back
 * to a default for the access. written_ holds the projects that are done in this process; lock_
 * guards that set and is not held while files are read or written.
 */
#include "wiki/manifests.h"

#include <algorithm>

#include "base/log.h"
#include "core/page_path.h"
#include "core/project_names.h"
#include "wiki/errors.h"
#include "wiki/frontmatter.h"
#include "wiki/staged_file.h"

namespace orvane::wiki {
namespace {

constexpr log::Target log_wiki{"orvane_wiki::wiki"};

// The private write() doesn't carry these over from the present file, so one that the new content
// lacks disappears. That is how "access" goes away when a project is opened again. A field that
// describe() learns to write belongs here too, or its old value would outlive the project's.
constexpr std::string_view own_names[] = {"workspace",   "project",         "repo_path",
                                          "identity",    "identity_source", "canonical_name",
                                          "legacy_name", "access",          "type"};

json::Object describe(const projects::Project& project) {
  json::Object content = {{"project", project.name}};
  const auto add = [&](std::string_view name, std::string_view text) {
    if (!text.empty()) content[name] = text;
  };
  add("repo_path", project.repo_path.value_or(""));
  // Else a closed project would be open to all once the database has to be made anew.
  if (project.access_mode == AccessMode::restricted)
    content["access"] = record::name(project.access_mode);
  if (const auto& identity = project.identity) {
    add("identity", identity->text);
    add("identity_source", record::name(identity->source));
    add("canonical_name", identity->canonical_name());
    add("legacy_name", identity->legacy_name());
  }
  return content;
}

std::string manifest_in(const std::string& directory) {
  return directory + "/" + std::string(page_path::manifest);
}

}  // namespace

std::optional<projects::Project> Manifests::read(const Files& files, const Scope& scope) {
  const auto content_of = [&](const std::string& directory) {
    // A missing manifest counts as an empty page. It then has no name, and read() ends with
    // nothing.
    return parse_page(files.read(manifest_in(directory), Files::largest_page).value_or("")).frontmatter;
  };
  const json::Value workspace = content_of(scope.workspace.text());
  const json::Value content = content_of(page_file(scope.workspace, scope.project));
  projects::Project project{.scope = scope,
                            .workspace_name = project_names::possible(json::text_of(workspace, "workspace"), ""),
                            .name = project_names::possible(json::text_of(content, "project"), "")};
  if (project.workspace_name.empty() || project.name.empty()) return std::nullopt;
  if (const auto path = json::text_of(content, "repo_path"); !path.empty())
    project.repo_path = std::string(path);
  // An absent or unknown word means open, which fits describe(): it writes the field for a
  // restricted project only.
  project.access_mode =
      record::find<AccessMode>(json::text_of(content, "access")).value_or(AccessMode::open);
  project.identity =
      accept_identity(json::text_of(content, "identity"), json::text_of(content, "identity_source"));
  return project;
}

void Manifests::ensure(const projects::Project& project) {
  {
    const std::lock_guard lock(lock_);
    if (written_.contains(project.scope.project)) return;
  }
  try {
    write(project);
  } catch (const std::exception& error) {
    log_wiki.warn("scope-manifest write failed (non-fatal)", {{"error", error.what()}});
  }
}

int Manifests::write(const projects::Project& project) {
  const bool is_new_name =
      write(project.scope.workspace.text(), {{"workspace", project.workspace_name}});
  const bool is_new_project =
      write(page_file(project.scope.workspace, project.scope.project), describe(project));
  // Reached only when neither file threw. After a failure the project stays out of the set, so the
  // next ensure() tries again.
  const std::lock_guard lock(lock_);
  written_.insert(project.scope.project);
  return is_new_name + is_new_project;
}

bool Manifests::write(const std::string& directory, json::Object content) {
  content["type"] = "Scope Manifest";
  const std::string path = manifest_in(directory);
  // One byte more than the limit, so that a file that is too large can be told from one that just
  // fits.
  const std::optional<std::string> present = files_.read(path, Files::largest_page + 1);
  if (present && present->size() > Files::largest_page) return false;  // no file of ours
  // People leave notes there.
  ParsedPage manifest = parse_page(present.value_or(""));
  // Machines that share the wiki have their checkouts in different places, and would write their own each time.
  if (const auto path = json::text_of(manifest.frontmatter, "repo_path"); !path.empty() && content.contains("repo_path"))
    content["repo_path"] = path;
  if (manifest.frontmatter.is_object())
    for (const auto& [name, value] : manifest.frontmatter.get_object())
      if (std::ranges::count(own_names, std::string_view(name)) == 0) content.emplace(name, value);
  manifest.frontmatter = std::move(content);
  const std::string text = render_page(manifest, present.value_or(""));
  // An absent file never equals the text, not even an empty one. An unchanged file is not touched,
  // and doesn't count in what the public write() returns.
  if (text == present) return false;
  // The text that was read goes along, so that install() can refuse if the file has another by
  // now. ensure() only logs that; whoever calls write() gets the exception.
  StagedFile file(files_, path, text, present);
  if (!file.install())
    throw WikiError(WikiError::Kind::io, path + " was changed in the same instant");
  return true;
}

}  // namespace orvane::wiki
