#include "cli/run/opening.h"

#include "base/error.h"
#include "base/pause.h"
#include "cli/hook/patience.h"
#include "cli/run/workstream.h"

namespace orvane::cli {
namespace {

using namespace std::chrono_literals;

// The user looks at an empty screen until the server has answered.
constexpr auto longest_start = 5s;

managed_runs::Started post(const hooks::StartRun& request, const ServerTarget& server, const Invocation& invocation) {
  Patience patience(invocation.config.data_dir, server.url());
  const auto begin = std::chrono::steady_clock::now();
  const auto learn = [&](bool is_answered) { patience.learn(begin, is_answered); };
  try {
    const auto started = ServerClient(server, invocation.localizer, patience.of(longest_start))
                             .post_json<managed_runs::Started>("/workstream/runs", request);
    learn(true);
    return started;
  } catch (const std::exception& error) {
    learn(!server_transport_failed(error));
    throw;
  }
}

managed_runs::Started start_or_make(hooks::StartRun& request, bool makes_missing, const ServerTarget& server,
                                    const Invocation& invocation) {
  try {
    return post(request, server, invocation);
  } catch (const std::exception& error) {
    if (!makes_missing || !is_json_not_found(error)) throw;
    request.new_workstream = std::exchange(request.workstream, std::nullopt);
    return post(request, server, invocation);
  }
}

// What its user can do.
std::string_view reason_for(const std::exception& error) {
  const auto* refusal = find_in_chain<ServerResponseError>(error);
  if (refusal && refusal->body.find("workstream is already active") != std::string::npos) return "cli-run-busy";
  if (refusal && refusal->body.find("not found: managed workstream") != std::string::npos) return "cli-run-no-workstream";
  return "cli-run-not-started";
}

}  // namespace

hooks::StartRun run_request(const Launch& launch, AgentKind agent, const std::vector<AgentKind>& available,
                            const ProcessEnv& env) {
  hooks::StartRun request;
  static_cast<hooks::CheckoutRequest&>(request) =
      checkout_request(launch.directory, env, launch.workspace, launch.project);
  request.cwd = launch.directory;
  request.agent = agent;
  request.available_agents = available;
  request.workstream = launch.workstream;
  request.new_workstream = launch.new_workstream;
  request.force_unlock = launch.force_unlock;
  request.fresh = launch.fresh;
  request.lease_owner = lease_owner(env);
  return request;
}

std::optional<managed_runs::Started> open_run(hooks::StartRun request, const Launch& launch, const ServerTarget& server,
                                              const Invocation& invocation) {
  try {
    return start_or_make(request, launch.makes_missing, server, invocation);
  } catch (const std::exception& error) {
    const bool is_away = server_transport_failed(error) || is_unknown_route(error);
    if (!is_away || launch.requires_server)
      std::throw_with_nested(Context(invocation.localizer.text(reason_for(error))));
    invocation.note("cli-run-without-server", {{"server", display_server_url(server)},
                                               {"agent", std::string(label_of(request.agent))}});
    return std::nullopt;
  }
}

HeldRun::HeldRun(Uuid run, const ServerTarget& server, const Localizer& localizer)
    : run_(run), server_(server), localizer_(localizer), heartbeat_([this](const std::stop_token& stop) {
        while (pause_for(30s, stop)) post("heartbeat");  // the run is saved all the same where none arrives
      }) {}

void HeldRun::cancel() const { post("cancel"); }

void HeldRun::post(const std::string& what) const {
  try {
    ServerClient(server_, localizer_, 10s).request("POST", "/workstream/runs/" + run_.text() + "/" + what);
  } catch (const std::exception&) {  // others wait until the lease ends, then
  }
}

}  // namespace orvane::cli
