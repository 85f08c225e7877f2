/*
 * Settles which workspace and project a command is about. Options come first, then what the
 * directory and its marker file say, then the default workspace; where no project is named, the
 * server resolves the directory. Pages below "profile/" go another way: their place is what the
 * server's profile status reports. Blank options are refused before anything is looked up, so that
 * the code after that only has to tell given from omitted.
 */
#include "cli/server/command_scope.h"

#include <fmt/format.h>
#include <stdexcept>

#include "base/text.h"
#include "cli/checkout/checkout.h"
#include "core/project_names.h"
#include "hooks/project_route.h"

namespace orvane::cli {

// An omitted option passes; "" and "  " throw. Taken as omitted, an empty value, say from an unset
// shell variable, would quietly aim the command at the project of the directory.
void refuse_blank(const std::optional<std::string>& value, std::string_view option) {
  if (!value || !text::is_blank(*value)) return;
  throw std::runtime_error(fmt::format(
      "{} was passed empty; provide a non-empty value, or omit an optional scope flag to use the "
      "project this directory resolves to",
      option));
}

// Without the option this is the default workspace, but not where the marker of the checkout names
// another one. With "team" in the marker the call throws instead of choosing between the two, and
// `--workspace team` settles it.
std::string workspace_of_named(const Invocation& invocation, const std::optional<std::string>& workspace) {
  refuse_blank(workspace, "--workspace");
  const std::string usual(project_names::default_workspace);
  if (workspace) return *workspace;
  const auto directory = working_directory(invocation.env);
  const auto marker = directory ? marker_of_checkout(*directory, invocation.env) : std::nullopt;
  // No directory, no marker and a marker without a workspace all end as "", which leads to the
  // default below.
  const std::string marked = marker ? marker::quoted(*marker->text, "workspace").value_or("") : "";
  if (marked.empty() || marked == usual) return usual;
  throw std::runtime_error(invocation.localizer.text("cli-scope-which-workspace",
                                                     {{"marker", (marker->directory / ".orvane.toml").string()},
                                                      {"workspace", text::shell_quoted(marked)},
                                                      {"usual", usual}}));
}

CommandScope command_scope(const Invocation& invocation, ServerClient& server,
                           const std::optional<std::string>& workspace,
                           const std::optional<std::string>& project,
                           std::optional<std::filesystem::path> directory) {
  refuse_blank(workspace, "--workspace");
  refuse_blank(project, "--project");
  // Both names are enough: neither a directory nor the server is needed, so this also works where
  // the directory can't be found.
  if (workspace && project) return {{*workspace, *project}, *project};

  const ProcessEnv& env = invocation.env;
  const Localizer& localizer = invocation.localizer;
  if (!directory) directory = working_directory(env);
  if (!directory) throw std::runtime_error(localizer.text("cli-scope-no-directory"));
  const std::optional<marker::File> marker = marker_of_checkout(*directory, env);
  // There our container starts, and somebody has to tell it from where it was called.
  if (!project && !marker && *directory == "/work" && !env.path("ORVANE_HOST_CWD"))
    throw std::runtime_error(localizer.text("cli-scope-stale-wrapper"));

  EventProject place = find_event_project(*directory, {}, env);
  // The option replaces the workspace found for the directory before the query is built, so the
  // server looks for the project in the right one.
  if (workspace) place.workspace = *workspace;
  CommandScope scope;
  if (project) {
    scope = {{place.workspace.value_or(std::string(project_names::default_workspace)), *project},
             *project, false, {}};
  } else {
    // The queries come as encoded text, but `get_json` takes plain pairs and encodes them itself.
    // Without the decoding they would be encoded twice.
    const auto known = server.get_json<hooks::ProjectAnswer>(
        "/hook/project", form_decode(project_query(*directory, place) + run_query(env)));
    // Without an id from the server the project's name takes its place, and the flag after it says
    // so.
    scope = {{known.workspace, known.project},
             known.project_id.value_or(known.project),
             !known.project_id,
             known.directory.value_or(""),
             known.why};
  }

  // The note is for what was not typed: a part given as an option is left out. With `--project`
  // and a marker that names a workspace, `parts` is "workspace". Both flags need a marker, which
  // is why it can be read below without another check.
  const bool names_workspace =
      !workspace && marker && !marker::quoted(*marker->text, "workspace").value_or("").empty();
  const bool names_project = !project && marker;
  if (names_workspace || names_project) {
    invocation.note("cli-scope-from-marker",
                    {{"workspace", scope.workspace},
                     {"project", scope.project},
                     {"parts", !names_project     ? "workspace"
                               : !names_workspace ? "project"
                                                  : "workspace + project"},
                     {"marker", (marker->directory / ".orvane.toml").string()}});
  }
  return scope;
}

// Returns the place that the server reports, or throws with the reason why there is none. A
// missing share is tested first and means "off"; a share per user counts as the reason only if no
// user was named, and otherwise the place is "empty".
admin::ProfilePlace profile_place(const Invocation& invocation, ServerClient& server,
                                  const std::string& workspace,
                                  const std::optional<std::string>& user) {
  const Localizer& localizer = invocation.localizer;
  const auto status = in_context([&] { return localizer.text("cli-profile-reading-status"); }, [&] {
    QueryPairs query = {{"workspace", workspace}};
    if (user) query.emplace_back("user", *user);
    return server.get_json<admin::ProfileStatus>("/admin/profile/status", query);
  });
  if (status.scope) return *status.scope;
  const bool is_private = status.effective_share == ProfileShare::user && !user;
  throw std::runtime_error(localizer.text(!status.effective_share ? "cli-profile-place-off"
                                          : is_private            ? "cli-profile-place-per-user"
                                                                  : "cli-profile-place-empty"));
}

CommandScope page_scope(const Invocation& invocation, ServerClient& server,
                        const std::optional<std::string>& workspace,
                        const std::optional<std::string>& project, std::string_view path) {
  // Spaces around the path don't matter, but the slash does: "profile" alone is an ordinary page.
  // A named project always takes the ordinary way.
  if (project || !text::trim(path).starts_with("profile/"))
    return command_scope(invocation, server, workspace, project);
  refuse_blank(workspace, "--workspace");
  // No user is passed, so profiles kept per user end in an exception here. The marker is not asked
  // for a workspace either; without the option it is the default one.
  const admin::ProfilePlace place =
      profile_place(invocation, server,
                    workspace.value_or(std::string(project_names::default_workspace)));
  return {{place.workspace, place.project}, place.project};
}

}  // namespace orvane::cli
