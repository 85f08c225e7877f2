/*
 * Fetches the recent workstreams from the server and finds out which of them can be taken up again
 * in their directories. The constructor drops those that don't concern this machine or the wanted
 * workspace. is_usable then puts each remaining one through obstacle_to and keeps the reasons,
 * which tell_of_obstacles prints at the end.
 */
#include "cli/run/earlier_work.h"

#include <fmt/format.h>
#include <system_error>

#include "cli/run/project_choice.h"
#include "cli/run/workstream.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using workstreams::Placed;

bool is_directory(const std::string& path) {
  std::error_code unknown;
  return fs::is_directory(path, unknown);
}

// "desk:12" gives "desk". Without a colon the whole text is the machine.
std::string_view machine_of(std::string_view launcher) { return launcher.substr(0, launcher.rfind(':')); }

}  // namespace

hooks::ProjectAnswer project_of(const fs::path& directory, ServerClient& server, const ProcessEnv& env) {
  return server.get_json<hooks::ProjectAnswer>("/hook/project", form_decode(checkout_request(directory, env).place));
}

std::string label_of(const hooks::ProjectAnswer& project) { return project.workspace + "/" + project.project; }
std::string label_of(const Placed& workstream) { return workstream.workspace + "/" + workstream.project; }

std::string agents_of(const workstreams::Summary& workstream, const Localizer& localizer) {
  std::string names;
  for (const AgentKind agent : workstream.linked_harnesses) names.append(names.empty() ? "" : ", ").append(record::name(agent));
  return names.empty() ? localizer.text("cli-workstreams-no-linked-harnesses") : names;
}

// Returns the reason why the workstream can't go on in its directory, or an empty string if there
// is none. The local checks come first, and the server is asked only if they leave the project
// open.
std::string obstacle_to(const Placed& workstream, ServerClient& server, const Invocation& invocation) {
  const Localizer& localizer = invocation.localizer;
  if (!is_directory(workstream.cwd)) return localizer.text("cli-checkout-gone", {{"directory", workstream.cwd}});
  hooks::CheckoutRequest here = checkout_request(workstream.cwd, invocation.env);
  // Has to be compared before `here` is moved into the choice below.
  if (here.worktree_fingerprint != workstream.worktree_fingerprint)
    return localizer.text("cli-checkout-moved", {{"directory", workstream.cwd}});
  const ProjectChoice choice(std::move(here), {}, server.target(), invocation);
  // A project chosen for this checkout settles the matter, and the server's opinion is not asked.
  if (choice.id()) {
    if (*choice.id() == workstream.project_id) return "";
    return localizer.text("cli-checkout-of-other-project", {{"project", choice.id()->text()}});
  }
  const auto now = project_of(workstream.cwd, server, invocation.env);
  // Ids are compared where the server gives one. Otherwise "workspace/project" has to be the same
  // on both sides.
  const bool is_same = now.project_id ? *now.project_id == workstream.project_id.text() : label_of(now) == label_of(workstream);
  return is_same ? "" : localizer.text("cli-checkout-of-other-project", {{"project", label_of(now)}});
}

EarlierWork::EarlierWork(ServerClient& server, const Invocation& invocation, const std::optional<std::string>& workspace)
    : server_(server), invocation_(invocation),
      workstreams_(server.get_json<std::vector<Placed>>("/workstream/recent", {{"limit", "1000"}})) {
  const std::string here = lease_owner(invocation.env);
  // Another machine's workstream goes only if its directory is missing here too. One of this
  // machine whose directory is gone stays, so that is_usable can give the reason.
  std::erase_if(workstreams_, [&](const Placed& each) {
    const bool is_elsewhere = machine_of(each.launcher) != machine_of(here) && !is_directory(each.cwd);
    return is_elsewhere || (workspace && each.workspace != *workspace);
  });
}

bool EarlierWork::is_usable(const Placed& workstream) {
  // Workstreams with the same project and directory share one answer, so the checks run once for
  // them and their obstacle is listed once.
  const auto [known, is_new] = is_usable_.try_emplace(workstream.project_id.text() + workstream.cwd);
  if (!is_new) return known->second;
  std::string reason = obstacle_to(workstream, server_, invocation_);
  known->second = reason.empty();
  if (!reason.empty()) obstacles_.push_back({label_of(workstream), std::move(reason)});
  return known->second;
}

void EarlierWork::tell_of_obstacles() const {
  for (const auto& [project, reason] : obstacles_)
    invocation_.note("cli-checkout-skipped", {{"project", project}, {"reason", reason}});
}

}  // namespace orvane::cli
