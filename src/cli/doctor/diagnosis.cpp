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
#include "cli/agents/codex_trust.h"
#include "cli/agents/table.h"
#include "cli/checkout.h"
#include "cli/doctor/agents.h"
#include "cli/doctor/coverage.h"
#include "cli/doctor/leftovers.h"
#include "cli/doctor/memory.h"
#include "cli/doctor/native_memory.h"
#include "cli/doctor/servers.h"
#include "cli/hook/checkout_rules.h"
#include "cli/own_command.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

void check_data_directory(Findings& findings, const fs::path& data_dir) {
  std::error_code missing;
  const fs::perms mode = fs::status(data_dir, missing).permissions();
  if (missing || (mode & (fs::perms::group_write | fs::perms::others_write)) == fs::perms::none)
    return;
  findings.problem("data-shared",
                   {{"path", display_path(data_dir)},
                    {"command", "chmod go-w " + text::shell_quoted(data_dir.native())}});
}

void check_marker(Findings& findings, const ProcessEnv& env) {
  const auto directory = working_directory(env);
  if (!directory) return;
  const CheckoutRules rules(*directory, env);
  if (!rules.own_marker()) return;
  try {
    read_ignore_policy(*rules.own_marker(), env.home().value_or("").native());
  } catch (const std::exception& error) {
    findings.problem("marker-broken",
                     {{"path", display_path(rules.own_marker()->directory / ".orvane.toml")},
                      {"reason", describe(error)}});
  }
}

// Those that Codex does not run. Where it doesn't answer in time, its settings say which ones it
// has never been told to trust.
std::size_t distrusted_codex_hooks(const ProcessEnv& env) {
  try {
    const agents::Agent& codex = agents::agent_of(record::parse<agents::HookAgent>("codex"));
    const fs::path file = agents::path_of(codex.hooks->file, env);
    const auto keys = agents::codex_trust_keys(file, read_settings_file(file));
    const auto directory = working_directory(env);
    if (keys.empty() || !directory) return 0;
    if (const auto trust = agents::codex_hook_trust(file, *directory, "codex", 900ms))
      return trust->skipped.size();
    const toml::Document settings(read_settings_file(agents::path_of(codex.mcp->file, env)));
    return std::size_t(std::ranges::count_if(keys, [&](const std::string& key) {
      return !settings.find({"hooks", "state", key});
    }));
  } catch (const std::exception&) {  // other checks tell of settings that can't be read
    return 0;
  }
}

}  // namespace

void Finding::print(std::FILE* stream) const {
  const std::string shown =
      fmt::format("{} {}\n    {}\n", weight == Weight::problem ? "✗" : "·",
                  terminal_safe_line(text), terminal_safe_line(advice));
  if (stream == stdout) return write_stdout(shown);
  std::fputs(shown.c_str(), stream);
}

json::Value to_json(const std::vector<Finding>& findings) {
  json::Array all;
  for (const Finding& finding : findings)
    all.push_back({{"name", finding.name},
                   {"weight", finding.weight == Finding::Weight::problem ? "problem" : "hint"},
                   {"agent", finding.agent.empty() ? json::Value() : json::Value(finding.agent)},
                   {"text", finding.text},
                   {"advice", finding.advice}});
  return all;
}

void Findings::add(Finding::Weight weight, std::string_view name,
                   const fluent::Arguments& arguments, std::string_view agent) {
  const std::string id = fmt::format("cli-doctor-{}", name);
  fluent::Arguments for_advice = {{"orvane", own_command_}};
  for_advice.insert(for_advice.end(), arguments.begin(), arguments.end());
  Finding finding{std::string(name), weight, localizer_.text(id, arguments),
                  localizer_.text(id + "-fix", for_advice), std::string(agent)};
  if (std::ranges::find(all, finding.text, &Finding::text) == all.end())
    all.push_back(std::move(finding));
}

Diagnosis diagnose(const Invocation& invocation, const CoverageQuestion& question) {
  const Config& config = invocation.config;
  // It has to start a program, and takes the longest.
  auto distrusted =
      std::async(std::launch::async, distrusted_codex_hooks, std::cref(invocation.env));
  auto coverage =
      std::async(std::launch::async, look_at_coverage, std::cref(question), std::cref(invocation));

  Findings findings(invocation.localizer, own_command(invocation.globals, invocation.env));
  Servers servers(invocation.localizer);
  const ServerTarget own = build_server_target(config.server_url, "", true, config.base_path);
  servers.ask(own.origin + own.base_path);  // every agent is compared with it
  Diagnosis diagnosis{.server = display_server_url(own)};
  check_agents(servers, diagnosis, findings, invocation);
  check_server(servers, diagnosis, findings, invocation);
  check_spool(diagnosis, findings, config.data_dir);
  check_data_directory(findings, config.data_dir);
  diagnosis.coverage = coverage.get();
  diagnosis.native_memories = find_native_memories(diagnosis.coverage, invocation.env);
  check_marker(findings, invocation.env);
  for (const auto& check : {check_muse, check_hermes, check_agentmemory}) {
    try {
      check(findings, invocation.env);
    } catch (const std::exception&) {  // there is no home, or no working directory
    }
  }
  if (const std::size_t count = distrusted.get())
    findings.add(Finding::Weight::hint, "codex-trust", {{"count", count}}, "codex");
  // Last: it says nothing of agents whose trouble is known by now.
  check_coverage(diagnosis, findings, invocation);

  diagnosis.findings = std::move(findings.all);
  std::ranges::stable_sort(diagnosis.findings, {}, &Finding::weight);
  return diagnosis;
}

}  // namespace orvane::cli
