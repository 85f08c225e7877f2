/*
 * Works out which project a directory's work counts for and turns the answer into URL query parts.
 * find_event_project reads the marker, then the repository, and fills an EventProject in steps
 * that build on one another: aliases and project decide about the identity, and the identity about
 * the origin. project_of_checkout derives local names from that result, while checkout_of_files
 * compares checkouts to notice work done in another one. The query functions return parts that
 * begin with "&", so they can be joined in a row.
 */
#include "cli/checkout/event_project.h"

#include <algorithm>
#include <system_error>

#include "base/digest.h"
#include "base/file_birth.h"
#include "base/files.h"
#include "base/text.h"
#include "base/url.h"
#include "cli/checkout/checkout.h"
#include "cli/checkout/home_routes.h"
#include "core/project_names.h"
#include "core/repository_identity.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;

// Only the value is encoded; names must be plain as they are.
void add(std::string& query, std::string_view name, std::string_view value) {
  query.append("&").append(name).append("=").append(percent_encode(value));
}

void add_if_known(std::string& query, std::string_view name,
                  const std::optional<std::string>& value) {
  if (value) add(query, name, *value);
}

std::optional<std::string> unless_empty(std::optional<std::string> text) {
  return text && text->empty() ? std::nullopt : std::move(text);
}

// What `key` says under [table], or anywhere else.
std::optional<std::string> value_by_table(std::string_view marker, std::string_view table,
                                          bool is_inside, std::string_view key) {
  // Gathers the lines on the wanted side of the table and lets marker::value search just those.
  // Keys before the first header count as outside. With `deliver_on_session_start = false`, then
  // `[recovery]`, then the same key with `true`, inside "recovery" the answer is "true" and
  // outside it "false".
  std::string lines;
  bool is_in_table = false;
  for (const std::string_view line : text::split(marker, '\n')) {
    // The part after "#" is cut off only to recognize a header such as `[recovery] # note`; other
    // lines are kept whole.
    const std::string_view code = text::trim(line.substr(0, line.find('#')));
    if (code.starts_with('[') && code.ends_with(']'))
      is_in_table = text::trim(code.substr(1, code.size() - 2)) == table;
    else if (is_in_table == is_inside)
      lines.append(line).append("\n");
  }
  return unless_empty(marker::value(lines, key));
}

// Whatever does not say no says yes.
std::string_view switch_value(const std::optional<std::string>& written) {
  return text::read_switch(written.value_or("")).value_or(true) ? "1" : "0";
}

// "invalid" for a list that can't be read: such a checkout's events must not end up in a wrong
// project.
std::optional<std::string> aliases_in(std::string_view marker) {
  try {
    // An empty list counts as none, so it does not ask for an identity in set_identity.
    const auto aliases = aliases_in_marker(marker);
    if (!aliases || aliases->empty()) return std::nullopt;
    return json::write(record::to_json(*aliases));
  } catch (const AliasError&) {
    return "invalid";
  }
}

// A declared identity counts only where there are no aliases; with aliases the remote is asked,
// even if one is declared. A project without aliases gets no identity from the remote, since the
// marker has settled it. Aliases need both a project and an identity: `aliases = ["y"]` alone
// becomes "invalid", while with `project = "x"` and a readable remote the list stays.
void set_identity(EventProject& found, const std::optional<Repository>& repository,
                  const std::optional<std::string>& declared) {
  std::optional<RepositoryIdentity> identity;
  if (!found.aliases && declared)
    identity = choose_identity({.declared = declared});
  else if ((found.aliases || !found.project) && repository)
    identity = identity_by_remote(*repository);
  // They are other names of a repository's project.
  if (found.aliases && (!identity || !found.project)) found.aliases = "invalid";
  if (!identity) return;
  found.identity = identity->text;
  found.identity_src = record::name(identity->source);
}

// Must run after set_identity, because the origin is looked up only where no identity was found.
void set_repository(EventProject& found, const Repository& repository) {
  found.repository = main_tree(repository);
  const std::string id = files::lasting_id(*found.repository);
  // The id is hashed, so the server gets no raw file id; where there is none, the field stays
  // unset.
  if (!id.empty()) found.repository_id = digest::sha256_hex(id);
  if (!found.identity) found.origin = local_origin(repository);
}

// What tells one checkout from another. All working trees of a repository are one.
struct Checkout {
  fs::path repository{};  // its metadata
  fs::path marker{};      // the directory of its marker file
  fs::path root{};

  // The root is left out, because working trees of one repository differ in it.
  bool operator==(const Checkout& other) const {
    return repository == other.repository && marker == other.marker;
  }
};

// Finds the repository and the marker that hold a path, which need not exist. The root stays empty
// where there is neither, and checkout_of_files takes that as no checkout.
Checkout checkout_around(fs::path path, const ProcessEnv& env) {
  // A tool may name a file that it is about to create, so the search starts at the nearest folder
  // that exists: for other/new/deep/a.cpp that is `other` if `new` is not there yet. The loop ends
  // at the root folder at the latest, and an error counts as missing instead of throwing.
  std::error_code missing;
  while (!fs::exists(path, missing) && path.has_relative_path()) path = path.parent_path();
  Checkout checkout;
  if (const auto repository = find_repository(path)) {
    checkout.repository = repository->metadata;
    checkout.root = repository->root;
  }
  const auto marker = marker_of_checkout(path, env);
  // The one in the home speaks for whatever belongs nowhere.
  if (marker && marker->directory != env.home().value_or("")) {
    checkout.marker = marker->directory;
    // A marker further inside makes its folder a checkout of its own, as with other/part in the
    // repository `other`. One above the repository leaves the root where it was.
    if (files::is_within(checkout.marker, checkout.root)) checkout.root = checkout.marker;
  }
  return checkout;
}

}  // namespace

const record::Table& EventProject::table() {
  using P = EventProject;
  static const auto table = record::Table::of<P>("EventProject", {
      record::optional<&P::workspace>("workspace"),
      record::optional<&P::project>("project"),
      record::optional<&P::project_src>("project_src"),
      record::optional<&P::project_strategy>("project_strategy"),
      record::optional<&P::identity>("identity"),
      record::optional<&P::identity_src>("identity_src"),
      record::optional<&P::identity_style>("identity_style"),
      record::optional<&P::repository>("repository").left_out(),
      record::optional<&P::repository_id>("repository_id").left_out(),
      record::optional<&P::origin>("origin").left_out(),
      record::optional<&P::aliases>("aliases"),
      record::defaulted<&P::server_may_remap>("server_may_remap"),
  });
  return table;
}

// The whole text is compared: home_routes::marker_for returns this constant alone, without the
// lines of the home's marker.
bool EventProject::has_unusable_route() const { return marker && marker->text == home_routes::unusable; }

bool EventProject::drops_subagents() const {
  return marker &&
         text::is_truthy(marker::quoted(*marker->text, "drop_subagent_captures").value_or(""));
}

bool EventProject::stays_out_of_profile() const {
  // Only a clear no counts. A value that read_switch can't read gives an empty optional, which is
  // not equal to false.
  const auto said = marker ? marker::value(*marker->text, "contribute") : std::nullopt;
  return said && text::read_switch(*said) == false;
}

bool EventProject::tells_of_messages() const {
  return marker && text::is_truthy(value_by_table(*marker->text, "messaging", true, "inbox_notice_on_prompt")
                                       .value_or(""));
}

std::optional<EventProject::Workstream> EventProject::workstream() const {
  // `said` reads the marker's text without asking whether there is one, so it must not be called
  // before the first two checks below have passed.
  const auto said = [&](std::string_view key) { return value_by_table(*marker->text, "workstream", true, key).value_or(""); };
  if (!marker || !marker->text || !text::is_truthy(said("attach_direct_launches"))) return std::nullopt;
  return Workstream{said("select"), said("lease_idle_secs")};
}

EventProject find_event_project(const fs::path& directory,
                                const std::optional<std::string>& strategy, const ProcessEnv& env) {
  EventProject found;
  found.marker = marker_of_checkout(directory, env);
  const auto said = [&](std::string_view key) {
    // An empty text counts as not written. The lines that home_routes makes rely on this: their
    // `identity = ""` hides the home's own identity without declaring another.
    return found.marker ? unless_empty(marker::quoted(*found.marker->text, key)) : std::nullopt;
  };
  found.workspace = said("workspace");
  found.project = said("project");
  if (found.project) found.project_src = "marker";
  // The first that is given wins: the marker, then the caller's strategy, then the environment.
  found.project_strategy = said("project_strategy");
  if (!found.project_strategy) found.project_strategy = strategy;
  if (!found.project_strategy) found.project_strategy = env.text("ORVANE_PROJECT_STRATEGY");
  // Must come before set_identity, which reads the aliases and may turn them into "invalid".
  if (found.marker) found.aliases = aliases_in(*found.marker->text);

  // The repository is looked for where the directory is mounted, which in a container can be
  // another path than the one the marker was asked for.
  const auto repository = find_repository(files::normalize(mounted_at(directory, env)));
  set_identity(found, repository, said("identity"));
  // The style belongs to an identity from the remote; a declared one has none. Whatever is not
  // "host_path" counts as "path".
  if (found.identity_src == record::name(IdentitySource::git_remote))
    found.identity_style = text::trim(said("identity_style").value_or("")) == "host_path"
                               ? "host_path" : "path";

  const bool is_named_by_root =
      found.project_strategy == "repo-root" || found.project_strategy == "repo_root";
  // The folder's name is a fallback and does not replace the marker's project. A repository
  // without such a folder, such as a bare one, leaves the project open.
  if (!found.project && repository && is_named_by_root) {
    found.project = unless_empty(folder_of_repository(*repository));
    if (found.project) found.project_src = "repo-root";
  }
  // In a container it may lie at another path than the server is told.
  if (repository && !found.project && mounted_at(directory, env) == directory)
    set_repository(found, *repository);
  // False only where the marker names the project and there is no identity: `project = "x"` alone
  // gives false, and with valid aliases it gives true, as those bring an identity along. A missing
  // source also differs from "marker", so an open project gives true.
  found.server_may_remap = found.identity || found.project_src != "marker";
  return found;
}

std::optional<ProjectNames> project_of_checkout(const fs::path& directory, const ProcessEnv& env) {
  const EventProject place = find_event_project(directory, {}, env);
  // The repository is looked for again, because place.repository is also empty where a project was
  // found or the directory is mounted elsewhere.
  if (!place.marker && !find_repository(files::normalize(mounted_at(directory, env))))
    return std::nullopt;
  std::string project = place.project.value_or("");
  const auto identity =
      accept_identity(place.identity.value_or(""), place.identity_src.value_or(""));
  // The style is set only for an identity from the remote. A declared identity, or the style
  // "host_path", therefore falls through to the name of the folder.
  if (project.empty() && identity && place.identity_style == "path")
    project = identity->canonical_name();
  if (project.empty()) project = files::normalize(directory).filename();
  using namespace project_names;
  return ProjectNames{.workspace = possible(place.workspace.value_or(""), default_workspace),
                      .project = possible(project, scratch)};
}

std::optional<fs::path> checkout_of_files(const std::vector<std::string>& files,
                                          const fs::path& directory, const ProcessEnv& env) {
  if (files.empty()) return std::nullopt;
  // An absolute file replaces the directory in this join, and a relative one is resolved against
  // it, so both kinds can be mixed in one list.
  const auto checkout_of = [&](const std::string& file) {
    return checkout_around(files::normalize(directory / file), env);
  };
  // The first file sets the candidate and the others must match it. With other/a.cpp and a file of
  // the agent's own checkout the answer is nothing, since the work belongs to no single project.
  const Checkout found = checkout_of(files.front());
  if (found.root.empty() || found == checkout_around(files::normalize(directory), env))
    return std::nullopt;
  const bool is_one = std::ranges::all_of(
      files, [&](const std::string& file) { return checkout_of(file) == found; });
  return is_one ? std::optional(found.root) : std::nullopt;
}

std::string workstream_query(const fs::path& directory, const EventProject::Workstream& workstream) {
  const auto [repository, tree] = fingerprints_of(directory);
  std::string query = "&ws_attach=1";
  add(query, "ws_select", workstream.name);
  add(query, "ws_idle", workstream.silence);
  add(query, "ws_repo_fp", repository);
  add(query, "ws_worktree_fp", tree);
  return query;
}

std::string run_query(const ProcessEnv& env) {
  const auto run = env.text("ORVANE_RUN_ID");
  return run ? "&managed_run=" + percent_encode(*run) : "";
}

std::string project_query(const fs::path& directory, const EventProject& project) {
  // Without a directory there is nothing to tell, not even an empty "cwd".
  if (directory.empty()) return "";
  std::string query;
  add(query, "cwd", directory.native());
  add_if_known(query, "workspace", project.workspace);
  add_if_known(query, "project", project.project);
  add_if_known(query, "project_src", project.project_src);
  add_if_known(query, "project_strategy", project.project_strategy);
  add_if_known(query, "identity", project.identity);
  add_if_known(query, "identity_src", project.identity_src);
  add_if_known(query, "identity_style", project.identity_style);
  add_if_known(query, "repository", project.repository);
  add_if_known(query, "repository_id", project.repository_id);
  add_if_known(query, "origin", project.origin);
  add_if_known(query, "aliases", project.aliases);
  // This setting has no field in EventProject and is read from the marker right here, with
  // `value`, because it is written without quotes, as in `default_global = true`.
  if (project.marker)
    add_if_known(query, "default_global",
                 unless_empty(marker::value(*project.marker->text, "default_global")));
  return query;
}

std::string context_settings_query(const EventProject& project, std::string_view briefing_key) {
  std::string query;
  if (!project.marker) return query;
  const std::string& text = *project.marker->text;
  const auto value = [&](std::string_view key) { return marker::value(text, key); };
  // All working trees of a repository are one checkout.
  const auto repository = find_repository(project.marker->directory);
  // For metadata in /src/api/.git the checkout is /src/api, whichever working tree holds the
  // marker. Where the metadata has another name, as in a bare repository, its parent is no working
  // tree, and the marker's own folder is told.
  const bool has_main_tree = repository && repository->metadata.filename() == ".git";
  add(query, "checkout",
      (has_main_tree ? repository->metadata.parent_path() : project.marker->directory).native());
  add(query, "profile_contribute", switch_value(value("contribute")));
  add(query, "profile_consume", switch_value(value("consume")));
  // Empty ones take back what the marker said before.
  add(query, "default_result_limit", value("default_result_limit").value_or(""));
  add(query, "min_relevance", value("min_relevance").value_or(""));
  // The same key has two meanings by its place: outside [recovery] it switches the handoff, inside
  // it the recovery. Each is sent only if it is written, unlike the two profile switches above,
  // which are sent as "1" by default.
  constexpr std::string_view delivery = "deliver_on_session_start";
  if (const auto handoffs = value_by_table(text, "recovery", false, delivery))
    add(query, "handoff", switch_value(handoffs));
  if (const auto recovery = value_by_table(text, "recovery", true, delivery))
    add(query, "recovery", switch_value(recovery));
  // An event without a briefing passes an empty key, and then the budget is left out too.
  if (briefing_key.empty()) return query;
  add_if_known(query, "briefing", unless_empty(value(briefing_key)));
  add_if_known(query, "briefing_budget", unless_empty(value("max_chars")));
  return query;
}

}  // namespace orvane::cli
