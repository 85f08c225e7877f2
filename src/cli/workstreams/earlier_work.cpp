/*
 * Finds the workstreams that can be gone on with from this machine, and the reasons why others
 * can't. EarlierWork fetches the recent ones when it is made and drops those whose directory is
 * neither there nor known here. is_usable then asks obstacle_to about one of them, keeps the
 * answer, and fills the lists from which tell_of_obstacles speaks, so that one has something to
 * tell only after is_usable was called. project_of and project_by_itself answer to which project a
 * directory belongs, with and without the server.
 */
#include "cli/workstreams/earlier_work.h"

#include <system_error>

#include "base/error.h"
#include "cli/checkout/checkout.h"
#include "cli/hook/patience.h"
#include "cli/workstreams/project_choice.h"
#include "cli/workstreams/workstream.h"
#include "core/project_names.h"
#include "hooks/project_route.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using workstreams::Placed;

// The overload with an error code makes a path that can't be looked at count as no directory
// instead of throwing.
bool is_directory(const std::string& path) {
  std::error_code unknown;
  return fs::is_directory(path, unknown);
}

}  // namespace

ServerClient impatient_client(const Invocation& invocation) {
  const ServerTarget target = agents_server(invocation, {}, 2s);
  return {target, invocation.localizer, Patience(invocation.config.data_dir, target.url()).of(5s)};
}

CheckoutProject project_of(const fs::path& directory, ServerClient& server, const Invocation& invocation) {
  const hooks::CheckoutRequest request = checkout_request(directory, invocation.env);
  const ProjectChoice choice(request, {}, server.target(), invocation);
  // A remembered choice goes before the server's answer and spares the request.
  if (const auto& chosen = choice.remembered()) return {{chosen->workspace, chosen->project}, chosen->project_id};
  const auto own = server.get_json<hooks::ProjectAnswer>("/hook/project", form_decode(request.place));
  return {{own.workspace, own.project}, Uuid::parse(own.project_id.value_or(""))};
}

// Where the checkout itself names no project, /home/work/shop becomes `shop` in the default
// workspace.
ProjectNames project_by_itself(const fs::path& directory, const ProcessEnv& env) {
  return project_of_checkout(directory, env)
      .value_or(ProjectNames{std::string(project_names::default_workspace), directory.filename()});
}

std::string label_of(const ProjectNames& project) { return project.workspace + "/" + project.project; }
std::string label_of(const Placed& workstream) { return workstream.workspace + "/" + workstream.project; }

std::string agents_of(const workstreams::Summary& workstream, const Localizer& localizer) {
  std::string names;
  for (const AgentKind agent : workstream.linked_harnesses)
    names.append(names.empty() ? "" : ", ").append(record::name(agent));
  return names.empty() ? localizer.text("cli-workstreams-no-linked-harnesses") : names;
}

// The local checks come first, so that the server is asked only about a directory that is there
// and still holds the same worktree.
std::string obstacle_to(const Placed& workstream, ServerClient& server, const Invocation& invocation) {
  const Localizer& localizer = invocation.localizer;
  if (!is_directory(workstream.cwd)) return localizer.text("cli-checkout-gone", {{"directory", workstream.cwd}});
  if (checkout_request(workstream.cwd, invocation.env).worktree_fingerprint != workstream.worktree_fingerprint)
    return localizer.text("cli-checkout-moved", {{"directory", workstream.cwd}});
  try {
    const CheckoutProject now = project_of(workstream.cwd, server, invocation);
    // A project that has not begun yet has no id, which equals none, so it is told as another
    // project.
    if (now.id == workstream.project_id) return "";
    return localizer.text("cli-checkout-of-other-project", {{"project", label_of(now)}});
  } catch (const std::exception& error) {
    // A refusal by the server is an answer about this checkout and becomes the reason. Other
    // failures, such as an outage, say nothing about it and go on to the caller.
    if (!server_rejected(error)) throw;
    return describe(error);
  }
}

EarlierWork::EarlierWork(ServerClient& server, const Invocation& invocation, const std::optional<std::string>& workspace)
    : server_(server), invocation_(invocation), known_(invocation.config.data_dir, server.target()),
      workstreams_(server.get_json<std::vector<Placed>>("/workstream/recent", {{"limit", "1000"}})) {
  // Before all else, because the directory is compared as text from here on: in the notes of known
  // checkouts, in the keys of is_usable_ and in usable_directories_.
  for (Placed& each : workstreams_) each.cwd = with_names_on_disk(each.cwd);
  // A directory that is gone stays in the list as long as this machine has a note on it, so that
  // its user hears of it. is_usable then forgets the note, and the next EarlierWork leaves the
  // workstream out.
  std::erase_if(workstreams_, [&](const Placed& each) {
    const bool is_elsewhere = !is_directory(each.cwd) && !known_.has(each.cwd);
    return is_elsewhere || (workspace && each.workspace != *workspace);
  });
}

bool EarlierWork::is_usable(const Placed& workstream) {
  // Two workstreams of one project in one directory share a key, and so one look-up and at most
  // one obstacle.
  const auto [known, is_new] = is_usable_.try_emplace(workstream.project_id.text() + workstream.cwd);
  if (!is_new) return known->second;
  std::string reason = obstacle_to(workstream, server_, invocation_);
  known->second = reason.empty();
  if (!is_directory(workstream.cwd)) known_.forget(workstream.cwd);  // its user has heard of it now
  if (known->second) usable_directories_.insert(workstream.cwd);
  else obstacles_.push_back({label_of(workstream), workstream.cwd, std::move(reason)});
  return known->second;
}

void EarlierWork::tell_of_obstacles(std::string_view message) const {
  constexpr std::size_t most_told = 3;
  std::size_t count = 0;
  for (const Obstacle& each : obstacles_) {
    // Who has once worked for another project there has nothing to do about that.
    if (usable_directories_.contains(each.directory)) continue;
    // Counts on past the limit for the note below: five obstacles give three messages and then a
    // count of 2.
    if (++count <= most_told) invocation_.note(message, {{"project", each.project}, {"reason", each.reason}});
  }
  if (count > most_told) invocation_.note("cli-checkouts-skipped", {{"count", count - most_told}});
}

}  // namespace orvane::cli
