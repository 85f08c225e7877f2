#include "cli/setup/plan.h"

#include <algorithm>
#include <fmt/format.h>
#include <fmt/ranges.h>

#include "base/child_process.h"
#include "base/error.h"
#include "base/terminal.h"
#include "cli/agents/hook_command.h"
#include "cli/agents/installed_plugin.h"
#include "cli/agents/mcp_entry.h"
#include "cli/agents/own_command.h"
#include "cli/doctor/servers.h"
#include "cli/server/client.h"
#include "cli/server/serve_lock.h"
#include "cli/settings/config.h"
#include "core/data_directory.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

// --- The server ----------------------------------------------------------------------------------

fs::path program_for_unit(const ProcessEnv& env) {
  const fs::path program = agents::lasting_program_path();
  if (program.is_absolute()) return program;
  return agents::find_program(program.native(), env).value_or(program_path());
}

void plan_service(SetupPlan& plan, const SetupChoice& choice, const Invocation& invocation) {
  const Config& config = invocation.config;
  const auto refuse = [&](std::string_view id, const fluent::Arguments& arguments = {}) {
    plan.why_no_service = invocation.localizer.text(id, arguments);
  };
  const ServerTarget target = build_server_target(config.server_url, "", true, config.base_path);
  const std::string url = display_server_url(target);
  try {
    ServerClient(target, invocation.localizer, 5s).check_health_document();
    plan.is_server_there = true;
  } catch (const std::exception& error) {
    if (!server_unreachable(error) && is_this_machine(config.server_url) && !choice.no_service)
      return refuse("cli-setup-foreign-server",
                    {{"url", url},
                     {"reason", describe(error)},
                     {"config", display_path(config.file)},
                     {"orvane", own_command(invocation.globals, invocation.env)}});
  }
  if (choice.no_service) return refuse("cli-setup-no-service-wanted");
  if (!is_this_machine(config.server_url))
    return refuse("cli-setup-server-elsewhere", {{"url", url}});
  UserService service(invocation.env);
  if (!service.has_manager()) return refuse("cli-setup-no-service-manager");
  const bool is_new = service.unit() == UserService::Unit::missing;
  const auto process = serving_process(plan.data_dir);
  const bool is_by_hand = is_new && process && !is_in_service(*process);
  if (plan.is_server_there && is_new && !is_by_hand)
    return refuse("cli-setup-server-answers", {{"url", url}});
  try {
    std::string unit =
        service_unit(program_for_unit(invocation.env), plan.data_dir, plan.config_file);
    plan.service = {std::move(service), std::move(unit), is_by_hand ? process : std::nullopt};
  } catch (const ConfigError& error) {
    plan.why_no_service = error.what();
  }
}

// --- Agents --------------------------------------------------------------------------------------

std::vector<PlannedAgent> plan_agents(const SetupChoice& choice, const ProcessEnv& env) {
  std::vector<PlannedAgent> planned;
  for (const agents::HookAgent named : choice.agents) {
    const agents::Agent* agent = &agents::agent_of(named);
    if (std::ranges::find(planned, agent, &PlannedAgent::agent) == planned.end())
      planned.push_back({agent, std::nullopt});
  }
  if (choice.agents.empty())
    for (const agents::FoundAgent& found : agents::find_agents(env))
      planned.push_back({found.agent, found});
  for (const agents::InstalledPlugin& plugin : agents::installed_plugins(env))
    for (PlannedAgent& entry : planned)
      if (entry.agent->kind == plugin.agent) entry.has_plugin = plugin.is_enabled;
  return planned;
}

std::string_view wiring_of(const PlannedAgent& entry) {
  if (entry.has_plugin) return "plugin";
  return entry.gets_tools() ? "mcp+hooks+skills" : "hooks+skills";
}

}  // namespace

bool PlannedAgent::gets_tools() const {
  return agent->mcp && agent->mcp->format != agents::McpServers::Format::printed &&
         agents::takes_bridge(*agent);
}

std::vector<std::string_view> SetupPlan::other_agents() const {
  std::vector<std::string_view> others;
  for (const agents::Agent& agent : agents::all())
    if (agent.hooks && std::ranges::find(agents, &agent, &PlannedAgent::agent) == agents.end())
      others.push_back(agent.name);
  return others;
}

void SetupPlan::print(const Invocation& invocation) const {
  const auto say = [&](std::string_view id, const fluent::Arguments& arguments = {}) {
    write_stdout("  - " + terminal_safe_line(invocation.localizer.text(id, arguments)) + "\n");
  };
  invocation.say("cli-setup-will");
  say(is_new ? "cli-setup-will-create" : "cli-setup-will-keep",
      {{"directory", display_path(data_dir)}, {"config", display_path(config_file)}});
  if (service)
    say("cli-setup-will-install-service", {{"path", display_path(service->manager.path())}});
  if (service && service->process)
    say("cli-setup-will-end-process", {{"process", *service->process}});
  if (service && service->manager.serves_other_data(data_dir))
    say("cli-setup-will-move-service", {{"directory", display_path(data_dir)}});
  if (!service) say("cli-setup-will-skip-service", {{"reason", why_no_service}});
  say(agents.empty() ? "cli-setup-will-connect-none" : "cli-setup-will-connect");
  int number = 0;
  for (const PlannedAgent& entry : agents) {
    const std::string id = fmt::format("cli-setup-wiring-{}", entry.has_plugin     ? "plugin"
                                                              : entry.gets_tools() ? "all"
                                                                                   : "hooks");
    const std::string reason =
        entry.found ? invocation.localizer.text(
                          fmt::format("cli-setup-found-{}", record::name(entry.found->sign)),
                          {{"path", display_path(entry.found->path)}})
                    : invocation.localizer.text("cli-setup-named");
    write_stdout(
        terminal_safe_line(fmt::format("      {}. {}: {} ({})", ++number, entry.agent->name,
                                       invocation.localizer.text(id), reason)) +
        "\n");
  }
  say("cli-setup-will-check");
  if (const auto others = other_agents(); !others.empty())
    invocation.say("cli-setup-others", {{"agents", fmt::to_string(fmt::join(others, ", "))}});
}

SetupPlan plan_setup(const SetupChoice& choice, const Invocation& invocation) {
  const Config& config = invocation.config;
  // Hooks make the directory, too.
  const bool has_memory = fs::exists(config.data_dir / data_directory::database / "memory.sqlite");
  SetupPlan plan{.data_dir = config.data_dir,
                 .config_file = config.file,
                 .is_new = !has_memory && !fs::exists(config.file),
                 .agents = plan_agents(choice, invocation.env)};
  // A second, empty memory would only hide the first one.
  const auto other = has_memory ? std::nullopt : other_data(invocation);
  if (other)
    throw ConfigError("{}", invocation.localizer.text(
                                "cli-setup-other-data",
                                {{"url", display_server_url(configured_address(config))},
                                 {"other", display_path(*other)},
                                 {"own", display_path(config.data_dir)},
                                 {"command", advice_on_other_data(*other, invocation)}}));
  plan_service(plan, choice, invocation);
  return plan;
}

json::Value to_json(const SetupPlan& plan) {
  json::Value service = {{"action", "skip"}, {"reason", plan.why_no_service}};
  if (plan.service)
    service = {{"action", "install"},
               {"manager", "systemd user unit"},
               {"path", display_path(plan.service->manager.path())}};
  json::Array agents;
  for (const PlannedAgent& entry : plan.agents) {
    json::Value found = nullptr;
    if (entry.found)
      found = {{"kind", record::name(entry.found->sign)},
               {"path", display_path(entry.found->path)}};
    agents.push_back({{"agent", entry.agent->name},
                      {"product", entry.agent->product},
                      {"found", std::move(found)},
                      {"wiring", wiring_of(entry)}});
  }
  const auto others = plan.other_agents();
  return {{"format", 1},
          {"data_dir", display_path(plan.data_dir)},
          {"config_path", display_path(plan.config_file)},
          {"fresh", plan.is_new},
          {"service", std::move(service)},
          {"agents", std::move(agents)},
          {"other_agents", json::Array(others.begin(), others.end())},
          {"checks", {"healthz", "memory_status", "doctor"}},
          {"first_question", first_question}};
}

}  // namespace orvane::cli
