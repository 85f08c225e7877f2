#include "cli/workstreams/workstream.h"

#include <fmt/format.h>
#include <unistd.h>

#include "base/digest.h"
#include "base/error.h"
#include "base/foreground_program.h"
#include "cli/checkout/checkout.h"
#include "cli/hook/patience.h"
#include "cli/hook/session_import.h"
#include "cli/settings/capture_mode.h"
#include "cli/settings/sandbox.h"
#include "cli/settings/server_profiles.h"

namespace orvane::cli {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

ServerTarget agents_server(const Invocation& invocation, const std::optional<fs::path>& directory,
                           std::chrono::milliseconds patience) {
  ServerTarget target = server_for_checkout(invocation, directory, patience);
  if (target.credential.kind == Credential::Kind::own)
    target.credential = credential_for(target.url(), Sender::agent, invocation.config, invocation.env, patience);
  return target;
}

bool is_kept_out(const fs::path& directory, AgentKind agent, const Invocation& invocation) {
  const fs::path& data_dir = invocation.config.data_dir;
  AgentEvent event{.agent = agent, .kind = HookEvent::user_prompt, .directory = directory};
  event.payload = json::Object();
  const JudgedEvent judged = judge_event(event, {.data_dir = data_dir, .env = invocation.env, .leaves_notes = false});
  const bool needs_marker = stored_capture_mode(data_dir) == CaptureMode::allowlist;
  return judged.record.disposition == capture::Disposition::drop || (needs_marker && !judged.marker);
}

hooks::CheckoutRequest checkout_request(const fs::path& directory, const ProcessEnv& env,
                                        const std::optional<std::string>& workspace,
                                        const std::optional<std::string>& project) {
  EventProject place = find_event_project(directory, {}, env);
  if (project) place = {.workspace = place.workspace, .project = project};
  if (workspace) place.workspace = workspace;
  const auto [repository, tree] = fingerprints_of(directory);
  return {.place = project_query(directory, place).substr(1), .repo_fingerprint = repository, .worktree_fingerprint = tree};
}

void check_workstream_name(const std::optional<std::string>& name, const Localizer& localizer) {
  if (name && !workstreams::is_name(*name))
    throw std::runtime_error(localizer.text("cli-run-bad-workstream-name", {{"name", *name}}));
}

std::string lease_owner(const ProcessEnv& env) {
  if (auto outside = env.text(sandbox_mark)) return *std::move(outside);
  char name[256] = {};
  std::string host = ::gethostname(name, sizeof name - 1) == 0 && name[0] ? name : env.text("HOSTNAME").value_or("localhost");
  if (host == "hook-attach") host.insert(0, "host-");  // the server means other sessions by that
  if (const std::string space = process_space(); !space.empty()) host += "-" + space;
  return fmt::format("{}:{}", host, ::getpid());
}

bool answers(const ServerTarget& server, const Invocation& invocation) {
  Patience patience(invocation.config.data_dir, server.url());
  const auto begin = std::chrono::steady_clock::now();
  try {
    ServerClient(server, invocation.localizer, patience.of(3s)).check_health();
    patience.learn(begin, true);
    return true;
  } catch (const std::exception&) {
    patience.learn(begin, false);
    return false;
  }
}

bool is_server_in_trouble(const std::exception& error) {
  const auto* answer = find_in_chain<ServerResponseError>(error);
  return answer && answer->status >= 500;
}

bool is_server_away(const std::exception& error) {
  if (server_transport_failed(error)) return true;
  const auto* refusal = find_in_chain<ServerResponseError>(error);
  return refusal && refusal->status >= 502 && refusal->status <= 504 && json::parse_or_null(refusal->body).is_null();
}

}  // namespace orvane::cli
