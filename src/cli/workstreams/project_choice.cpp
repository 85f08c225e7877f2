/*
 * Settles which project a checkout works in when its names fit several on the server, and keeps
 * the answer in a note under the data directory. The constructor loads an earlier choice into the
 * request. `resolve` sends that request, and where `needs_choice` recognises the error, `choose`
 * changes the id in it for a second try. `remember` writes the note later, or takes it back. They
 * share `request_.project_id`: whoever sets or clears it decides what the next request asks for.
 */
#include "cli/workstreams/project_choice.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/error.h"
#include "base/files.h"
#include "base/terminal.h"
#include "base/text.h"
#include "cli/checkout/checkout.h"
#include "cli/hook/cursor_file.h"
#include "cli/settings/sandbox.h"
#include "cli/workstreams/questions.h"
#include "core/project_names.h"
#include "hooks/project_route.h"

namespace orvane::cli {
namespace {

using managed_runs::Project;

// Searches the chain of errors, so a wrapped server answer counts too. Status 400 isn't enough by
// itself: the body must carry this code.
bool is_ambiguous(const std::exception& error) {
  const auto* refusal = find_in_chain<ServerResponseError>(error);
  return refusal && refusal->status == 400 &&
         json::text_of(json::parse_or_null(refusal->body), "code") == "ambiguous_project";
}

std::string label(const Project& project) {
  return terminal_safe_line(project.workspace + "/" + project.project);
}

// The list counts from 1, while the choice is used as an index from 0. The end of input is taken
// as an empty answer, and without a valid choice this throws rather than picking one.
Project ask_for_project(const hooks::ProjectCandidates& found, const Invocation& invocation) {
  for (std::size_t i = 0; i < found.candidates.size(); ++i)
    invocation.note("cli-run-projects-entry", {{"number", i + 1},
                                               {"project", label(found.candidates[i])},
                                               {"id", found.candidates[i].project_id.text()}});
  if (found.truncated) invocation.note("cli-run-projects-more");
  const auto answer = ask("cli-run-projects-prompt", invocation);
  const auto choice = text::read_choice(answer.value_or(""), found.candidates.size());
  if (!choice) throw std::runtime_error(invocation.localizer.text("cli-run-projects-cancelled"));
  return found.candidates[*choice];
}

}  // namespace

// A typed id or project name ends this early, so that an old note can't override it; a typed
// workspace alone doesn't. The remotes must be there before the note is read, since they tell
// whose it is.
ProjectChoice::ProjectChoice(hooks::CheckoutRequest request, const TypedProject& named, const ServerTarget& server,
                             const Invocation& invocation)
    : named_(named), server_(server), invocation_(invocation), request_(std::move(request)) {
  request_.project_id = named.id;
  for (const auto& [name, value] : form_decode(request_.place))
    if (name == "cwd") remotes_ = remotes_of(value);
  if (named.id || named.project) return;
  try {
    const auto known = files::read_if_exists(note());
    if (!known) return;
    const json::Value choice = json::parse(*known);
    const std::string_view remote = json::text_of(choice, "remote");
    // A note without a remote counts as ours. One with a remote must match one of the present
    // remotes; otherwise it goes to `former_`, and its id stays out of the request.
    const bool is_ours = remote.empty() || std::ranges::count(remotes_, remote) > 0;
    (is_ours ? remembered_ : former_) = record::from_json<Project>(choice);
  } catch (const std::exception&) {  // it can be chosen again
  }
  if (remembered_) request_.project_id = remembered_->project_id;
}

void ProjectChoice::tell_of_former() {
  invocation_.note("cli-run-project-of-former", {{"project", former_->workspace + "/" + former_->project},
                                                 {"project_id", former_->project_id.text()}});
  former_.reset();
  std::error_code ignored;
  std::filesystem::remove(note(), ignored);
}

// The names in the place are part of the key, so a marker file that changes leads to another note.
// With workspace `acme` and project `api`, the key has four lines: the server, the fingerprint,
// `workspace=acme` and `project=api`.
std::filesystem::path ProjectChoice::note() const {
  std::string key = display_server_url(server_) + "\n" + request_.repo_fingerprint;
  for (const auto& [name, value] : form_decode(request_.place))
    if (name == "workspace" || name == "project") key.append("\n").append(name).append("=").append(value);
  return cursor_path(invocation_.config.data_dir / "chosen-projects", key);
}

// Sends only the place, without the chosen id, so the answer is what the checkout's names lead to
// by themselves.
hooks::ProjectAnswer ProjectChoice::own_project() const {
  return ServerClient(server_, invocation_.localizer, std::chrono::seconds(5))
      .get_json<hooks::ProjectAnswer>("/hook/project", form_decode(request_.place));
}

// A typed id that the server doesn't know is no case for choosing: that error goes on to the
// caller.
bool ProjectChoice::needs_choice(const std::exception& error) const {
  return remembered_ ? is_unknown_project(error) : !named_.id && is_ambiguous(error);
}

void ProjectChoice::choose(bool may_ask) {
  const Localizer& localizer = invocation_.localizer;
  hooks::NamedProject name;
  if (remembered_) {
    const hooks::ProjectAnswer own = own_project();
    // Without an id the names have no project yet. The old choice is dropped, and the second
    // request in `resolve` goes out without an id.
    if (!own.project_id) return forget();  // it begins now
    name = {own.workspace, own.project};
  } else {
    for (const auto& [key, value] : form_decode(request_.place)) {
      if (key == "workspace") name.workspace = value;
      if (key == "project") name.project = value;
    }
    name.workspace = project_names::possible(name.workspace, project_names::default_workspace);
  }
  const auto found = in_context([&] { return localizer.text("cli-run-projects-listing"); }, [&] {
    return ServerClient(server_, localizer)
        .post_json<hooks::ProjectCandidates>("/workstream/project-candidates", name);
  });
  if (found.candidates.empty()) throw std::runtime_error(localizer.text("cli-run-projects-none"));
  // Where nobody can be asked, the error itself lists the names with their ids, so that one can be
  // typed next time.
  if (!may_ask) {
    std::string choices;
    for (const Project& each : found.candidates)
      choices += fmt::format("{}{} ({})", choices.empty() ? "" : ", ", terminal_safe_line(each.project), each.project_id.text());
    throw std::runtime_error(localizer.text(remembered_ ? "cli-run-projects-gone" : "cli-run-projects-ambiguous",
                                            {{"choices", choices}}));
  }
  invocation_.note(remembered_ ? "cli-run-projects-gone-heading" : "cli-run-projects-heading");
  request_.project_id = ask_for_project(found, invocation_).project_id;
}

void ProjectChoice::forget() {
  std::error_code ignored;
  std::filesystem::remove(note(), ignored);
  request_.project_id.reset();
  remembered_.reset();
}

void ProjectChoice::remember(const Project& project) {
  if (project == remembered_ || named_.project) return;  // a name that somebody types is for this time
  if (named_.id && is_in_sandbox(invocation_.env)) return;  // it was chosen outside, and may be taken back there
  try {
    // Choosing what the checkout leads to anyway needs no note, and an older one would only get in
    // the way.
    if (own_project().project_id == project.project_id.text()) return forget();
    json::Value choice = record::to_json(project);
    // Only the first remote is written, but the constructor compares it with each of them, so a
    // new order of remotes doesn't lose the choice.
    if (!remotes_.empty()) choice.get_object()["remote"] = remotes_.front();
    files::replace(note(), json::write(choice) + "\n");
  } catch (const std::exception& error) {
    // A failure here is only told, with the id to type next time; it doesn't stop the caller.
    invocation_.note("cli-run-project-not-remembered",
                     {{"error", describe(error)}, {"project_id", project.project_id.text()}});
  }
}

}  // namespace orvane::cli
