/*
 * Runs the doctor's checks and gathers what they tell into one Diagnosis. Two slow questions, to
 * Codex about its hooks and to the server about coverage, run on threads of their own beside the
 * other checks, with one deadline for both. Checks fill fields of the Diagnosis and report to a
 * Findings, which turns a name into localized text and advice and drops repeats. Order counts:
 * whatever reads the coverage waits for its future, and the findings are moved out and sorted only
 * after the last check.
 */
#include "cli/doctor/diagnosis.h"

#include <algorithm>
#include <filesystem>
#include <fmt/format.h>
#include <functional>
#include <future>

#include "base/error.h"
#include "base/settings_file.h"
#include "base/terminal.h"
#include "base/text.h"
#include "base/toml_document.h"
#include "cli/agents/own_command.h"
#include "cli/agents/table.h"
#include "cli/checkout/checkout.h"
#include "cli/checkout/checkout_rules.h"
#include "cli/doctor/agents.h"
#include "cli/doctor/coverage.h"
#include "cli/doctor/leftovers.h"
#include "cli/doctor/memory.h"
#include "cli/doctor/native_memory.h"
#include "cli/doctor/servers.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

constexpr auto patience = 800ms;  // with what comes before and after: a second

std::optional<SharedDirectory> check_data_directory(Findings& findings, const fs::path& data_dir) {
  std::error_code missing;
  const fs::perms mode = fs::status(data_dir, missing).permissions();
  // Either write bit is enough: 0775 is reported, 0755 is not. A directory whose status can't be
  // read gives no finding here.
  if (missing || (mode & (fs::perms::group_write | fs::perms::others_write)) == fs::perms::none)
    return std::nullopt;
  findings.problem("data-shared",
                   {{"path", display_path(data_dir)},
                    {"command", "chmod go-w " + text::shell_quoted(data_dir.native())}});
  // The mask keeps the permission bits with setuid, setgid and sticky, so a sticky directory open
  // to all shows as "1777".
  return SharedDirectory{data_dir, fmt::format("{:04o}", unsigned(mode & fs::perms::mask))};
}

// Returns whether the checkout's rules for capture can't be read.
bool check_marker(const Coordinate::Local& local, Findings& findings, const ProcessEnv& env) {
  const auto directory = working_directory(env);
  if (!directory) return false;
  const CheckoutRules rules(*directory, env);
  if (!rules.own_marker()) return false;
  const std::string path = display_path(rules.own_marker()->directory / ".orvane.toml");
  try {
    // Called only for what it throws: the policy itself is dropped.
    read_ignore_policy(*rules.own_marker(), env.home().value_or("").native());
  } catch (const std::exception& error) {
    findings.problem("marker-broken", {{"path", path}, {"reason", describe(error)}});
    return true;
  }
  // Reached only with a marker that can be read, so one marker never gets both problems.
  if (local.marker_status == MarkerStatus::conflicting)
    findings.problem("marker-conflicting", {{"path", path}});
  return false;
}

// An empty member means that nothing is known or there was nothing to ask, not that the hooks are
// trusted.
struct CodexHooks {
  std::optional<agents::CodexHookTrust> in_settings{};
  std::optional<agents::CodexHookTrust> of_plugin{};
};

// Where Codex doesn't answer in time, its settings say which hooks it has never been told to trust.
agents::CodexHookTrust trust_by_settings(const std::vector<std::string>& keys,
                                         const ProcessEnv& env) {
  const agents::Agent& codex = agents::agent_of(AgentKind::codex);
  const toml::Document settings(read_settings_file(agents::path_of(codex.mcp->file, env)));
  agents::CodexHookTrust trust;
  for (const std::string& key : keys) {
    // The event is counted from the end, since the file's path may hold colons itself:
    // "/a:b/hooks.json:stop:0:1" splits into five parts, and part 5 - 3 = 2 is "stop".
    const std::vector<std::string_view> place = text::split(key, ':');  // FILE:EVENT:GROUP:HOOK
    const std::string event(place[place.size() - 3]);
    // The whole key, colons included, is one step of the path. That the entry exists is enough;
    // what it holds isn't looked at.
    if (settings.find({"hooks", "state", key}))
      trust.trusted.push_back(event);
    else
      trust.skipped.emplace_back(event, "untrusted");
  }
  return trust;
}

// Runs on its own thread. What was set before an exception is still returned, so a failure leaves
// members empty and doesn't reach diagnose through the future.
CodexHooks ask_codex(const ProcessEnv& env, Deadline end) {
  CodexHooks hooks;
  try {
    const fs::path file = agents::path_of(agents::agent_of(AgentKind::codex).hooks->file, env);
    std::vector<std::string> keys;
    // Keys with a `later` are left out, so the fallback below counts them neither as trusted nor
    // as skipped.
    for (const agents::CodexTrustKey& key : agents::codex_trust_keys(file, read_settings_file(file)))
      if (key.later.empty()) keys.push_back(key.now);
    const bool has_plugin = std::ranges::any_of(
        agents::installed_plugins(env), [](const agents::InstalledPlugin& plugin) {
          return plugin.agent == AgentKind::codex && plugin.is_enabled;
        });
    const auto directory = working_directory(env);
    // Without hooks of ours in the settings and without an enabled plug-in, Codex isn't asked at
    // all.
    if (!directory || (keys.empty() && !has_plugin)) return hooks;
    // The time left is worked out here, so that reading the files above counts against the
    // deadline too.
    const json::Value answer =
        agents::codex_hooks(*directory, "codex",
                            std::chrono::duration_cast<std::chrono::milliseconds>(
                                end - std::chrono::steady_clock::now()));
    if (has_plugin)
      hooks.of_plugin =
          agents::trust_in(answer, agents::CodexPlugin{std::string(agents::plugin_id)});
    if (keys.empty()) return hooks;
    hooks.in_settings = agents::trust_in(answer, file);
    // Only the hooks in the settings have this fallback; those of the plug-in stay unknown without
    // an answer.
    if (!hooks.in_settings) hooks.in_settings = trust_by_settings(keys, env);
  } catch (const std::exception&) {  // other checks tell of settings that can't be read
  }
  return hooks;
}

// Needs diagnosis.plugins filled, as it writes the trust into the Codex entries there.
void check_codex(const CodexHooks& hooks, Diagnosis& diagnosis, Findings& findings) {
  diagnosis.codex_hooks = hooks.in_settings;
  std::size_t count = hooks.in_settings ? hooks.in_settings->skipped.size() : 0;
  for (PluginCheck& check : diagnosis.plugins) {
    if (check.plugin.agent != AgentKind::codex || !hooks.of_plugin) continue;
    check.hook_trust = hooks.of_plugin;
    count += hooks.of_plugin->skipped.size();
  }
  // One hint for both sources: two skipped hooks in the settings and three of the plug-in give a
  // count of 5. It calls add directly because hint() can't name the agent.
  if (count > 0) findings.add(Finding::Weight::hint, "codex-trust", {{"count", count}}, "codex");
}

}  // namespace

void Finding::print(std::FILE* stream) const {
  const std::string shown = fmt::format("{} {}\n    {}\n", weight == Weight::problem ? "✗" : "·",
                                        terminal_safe_line(text), terminal_safe_line(advice));
  if (stream == stdout) return write_stdout(shown);
  std::fputs(shown.c_str(), stream);
}

const Finding& Findings::add(Finding::Weight weight, std::string_view name,
                             const fluent::Arguments& arguments, std::string_view agent) {
  const std::string id = fmt::format("cli-doctor-{}", name);
  // Only the advice can use $orvane; the text gets the caller's arguments alone.
  fluent::Arguments for_advice = {{"orvane", own_command_}};
  for_advice.insert(for_advice.end(), arguments.begin(), arguments.end());
  Finding finding{std::string(name), weight, localizer_.text(id, arguments),
                  localizer_.text(id + "-fix", for_advice), std::string(agent)};
  // Compared by text, so one name with other arguments makes another finding. On a repeat the
  // first one stays as it is, with its weight and agent, and is what the caller gets.
  const auto known = std::ranges::find(all, finding.text, &Finding::text);
  return known == all.end() ? all.emplace_back(std::move(finding)) : *known;
}

Diagnosis diagnose(const Invocation& invocation, const CoverageQuestion& question) {
  const Config& config = invocation.config;
  const ProcessEnv& env = invocation.env;
  const Deadline end = std::chrono::steady_clock::now() + patience;
  // Both tasks hold references to the caller's objects. That works because a future from
  // std::async waits for its task when destroyed, even if a check below throws.
  auto codex = std::async(std::launch::async, ask_codex, std::cref(env), end);
  auto coverage = std::async(std::launch::async, look_at_coverage, std::cref(question),
                             std::cref(invocation), end);

  Findings findings(invocation.localizer, own_command(invocation.globals, env));
  Servers servers(invocation.localizer, end);
  Diagnosis diagnosis{.server = display_server_url(configured_address(config)),
                      .has_capture_owner = env.text("ORVANE_CAPTURE_OWNER").has_value()};
  const std::vector<Destination> destinations =
      check_agents(servers, diagnosis, findings, invocation);
  check_server(servers, diagnosis, findings, invocation);
  check_settings(findings, invocation);
  check_destinations(destinations, servers, findings, invocation);
  check_spool(diagnosis, findings, config.data_dir);
  check_memory(diagnosis, findings, invocation);
  diagnosis.shared_directory = check_data_directory(findings, config.data_dir);
  if (diagnosis.has_capture_owner) findings.hint("capture-owner");
  // Waits for the coverage; the native memories and the marker check below read from it.
  diagnosis.coverage = coverage.get();
  diagnosis.native_memories = find_native_memories(diagnosis.coverage, env);
  diagnosis.is_marker_broken = check_marker(diagnosis.coverage.coordinate.local, findings, env);
  check_muse(diagnosis.muse = find_muse(env), findings);
  check_hermes(diagnosis.hermes = find_hermes(env), findings);
  diagnosis.agentmemory = find_agentmemory(env);
  // Takes the traces to change them: each gets its advice as `fix`.
  check_agentmemory(diagnosis.agentmemory, findings);
  check_codex(codex.get(), diagnosis, findings);
  // Last: it says nothing of agents whose trouble is known by now.
  check_coverage(diagnosis, findings, invocation);

  diagnosis.findings = std::move(findings.all);
  // `problem` is declared before `hint` and so sorts first; a stable sort keeps the order of the
  // checks within each weight.
  std::ranges::stable_sort(diagnosis.findings, {}, &Finding::weight);
  return diagnosis;
}

}  // namespace orvane::cli
