#include "cli/setup/carry_out.h"

#include <chrono>
#include <fmt/format.h>
#include <fmt/ranges.h>
#include <functional>
#include <set>
#include <thread>

#include "base/child_process.h"
#include "base/error.h"
#include "base/text.h"
#include "base/url.h"
#include "cli/agents/mcp_document.h"
#include "cli/agents/own_command.h"
#include "cli/agents/skills.h"
#include "cli/commands/install_mcp.h"
#include "cli/doctor/diagnosis.h"
#include "cli/line/command_line.h"
#include "cli/server/client.h"
#include "cli/server/mcp_connection.h"
#include "cli/server/serve_lock.h"
#include "cli/settings/config.h"

namespace orvane::cli {
namespace {

using namespace std::chrono_literals;

// A first start makes the database, and one after an upgrade may change its tables.
constexpr auto patience = 30s;
constexpr auto between_looks = 200ms;

class Setup {
 public:
  Setup(const SetupPlan& plan, bool has_absolute_paths, const Invocation& invocation)
      : plan_(plan),
        has_absolute_paths_(has_absolute_paths),
        invocation_{invocation.env, invocation.globals, invocation.localizer, invocation.config} {}

  int run() {
    type({"init"});
    // It names the token that everything from here on needs.
    invocation_.config =
        load_config(invocation_.globals.config, invocation_.globals.data_dir, invocation_.env);
    start_server();
    for (const Finding& finding : diagnose(invocation_).findings)
      if (finding.name.ends_with("s-elsewhere")) lost_.insert(finding.agent);
    for (const PlannedAgent& entry : plan_.agents) connect(entry);
    const bool is_server_there = check();
    return finish(is_server_there);
  }

 private:
  // Runs a command as its user would.
  void type(const std::vector<std::string>& words) {
    const Parsed parsed = parse_command_line(words, invocation_.env);
    const CommandLine& line = std::get<CommandLine>(parsed);
    line.command->run(line.arguments.get(), invocation_);
  }
  void attempt(const std::string& about, const std::function<void()>& step) {
    try {
      step();
    } catch (const std::exception& error) {
      ++problems_;
      invocation_.say("cli-setup-problem",
                      {{"problem", fmt::format("{}: {}", about, describe(error))}});
    }
  }
  void begin(std::string_view part) { write_stdout(fmt::format("\n== {}\n", part)); }
  std::string text(std::string_view id, const fluent::Arguments& arguments = {}) const {
    return invocation_.localizer.text(id, arguments);
  }

  ServerClient server() const {
    return ServerClient(configured_server(invocation_), invocation_.localizer, 5s);
  }

  std::string own_url() const { return server().target().url(); }

  // --- The steps ---

  void start_server() {
    begin(text("cli-setup-part-server"));
    if (!plan_.service)
      return invocation_.say("cli-setup-no-service", {{"reason", plan_.why_no_service}});
    attempt(text("cli-setup-part-server"), [&] {
      const UserService& service = plan_.service->manager;
      if (plan_.service->process) end_process(*plan_.service->process);
      const UserService::Outcome outcome = service.install(plan_.service->unit, is_up_to_date());
      constexpr std::string_view ids[] = {"cli-setup-service-installed",
                                          "cli-setup-service-updated", "cli-setup-service-started",
                                          "cli-setup-service-running"};
      invocation_.say(ids[int(outcome)], {{"path", display_path(service.path())}});
      if (outcome == UserService::Outcome::installed) invocation_.say("cli-setup-service-linger");
      wait_for_server();
    });
  }

  void end_process(const std::string& process) const {
    run_program({"/bin/sh", "-c", "kill " + text::shell_quoted(process)}, {.time = 5s});
    const auto end = std::chrono::steady_clock::now() + patience;
    while (is_served(plan_.data_dir) && std::chrono::steady_clock::now() < end)
      std::this_thread::sleep_for(between_looks);
  }

  // A server that runs may be that of the program before an upgrade, or have started with another
  // address or token.
  bool is_up_to_date() const {
    const auto port_of = [](const std::optional<std::string>& url) {
      const auto parsed = Url::parse(url.value_or(""));
      return parsed ? std::optional(parsed->port) : std::nullopt;
    };
    const auto announced = port_of(serving_url(plan_.data_dir));
    if (announced && announced != port_of(local_url_for_bind(invocation_.config.bind))) return false;
    try {
      return server().get_json<Identity>("/identity").version == ORVANE_VERSION;
    } catch (const std::exception&) {
      return false;
    }
  }

  void wait_for_server() const {
    const auto end = std::chrono::steady_clock::now() + patience;
    for (;; std::this_thread::sleep_for(between_looks)) {
      try {
        return server().check_health_document();
      } catch (const std::exception&) {
        if (std::chrono::steady_clock::now() >= end)
          throw std::runtime_error(
              text("cli-setup-service-silent", {{"url", display_server_url(server().target())},
                                                {"seconds", std::int64_t(patience.count())}}));
      }
    }
  }

  void connect(const PlannedAgent& entry) {
    const std::string name(entry.agent->name);
    begin(name);
    if (entry.has_plugin) return invocation_.say("cli-setup-has-plugin", {{"agent", name}});
    // An agent may have a server on another machine, and keeps that whether or not it answers now.
    std::vector<std::string> server;
    if (lost_.contains(name)) server = {"--server-url", own_url()};
    attempt(name, [&] {
      std::vector<std::string> words = {"install-hooks", "--agent", name, "--apply"};
      if (has_absolute_paths_) words.push_back("--absolute-paths");
      words.insert(words.end(), server.begin(), server.end());
      type(words);
    });
    if (entry.gets_tools()) attempt(name, [&] { give_tools(*entry.agent, server); });
    // Most agents read the same folder.
    const std::string family = record::find<agents::SkillAgent>(name) ? name : "agents";
    if (have_skills_.insert(family).second)
      attempt(name, [&] { type({"install-skills", "--scope", "global", "--agent", family}); });
  }

  void give_tools(const agents::Agent& agent, const std::vector<std::string>& server) {
    const auto present = agents::installed_entry(agent, invocation_.env);
    if (present) {  // its user may have chosen fewer tools, or another dialect
      // To where its hooks lead: a server that somebody has chosen since counts for both.
      const ServerTarget chosen = configured_address(invocation_.config);
      const std::string url = !server.empty() ? server.back() : chosen.configured ? chosen.url() : "";
      const auto path = renew_mcp_entry(agent, *present, invocation_, url);
      return invocation_.say("cli-setup-has-tools", {{"path", display_path(path)}});
    }
    std::vector<std::string> words = {"install-mcp", "--client", std::string(agent.name),
                                      "--apply"};
    words.insert(words.end(), server.begin(), server.end());
    type(words);
  }

  // Returns whether the server answers.
  bool check() {
    begin(text("cli-setup-part-check"));
    const Diagnosis diagnosis = diagnose(invocation_);
    connected_ = diagnosis.connected;
    if (diagnosis.server_answers) {
      attempt(text("cli-setup-part-server"), [&] {
        const ServerTarget target = configured_server(invocation_);
        const Url endpoint = mcp_endpoint(target.url());
        mcp::Client client(endpoint, {}, say_who_asks(target.credential));
        orvane::cli::connect(client, endpoint, "connecting to", target.credential, invocation_.localizer);
        // Of all projects: who calls from nowhere in particular can't say which one is meant.
        const json::Object found = client.request(
            "tools/call",
            {{"name", "memory_query"},
             {"arguments", {{"query", "setup"}, {"global", true}, {"limit", 1}}}});
        const json::Value* is_error = found.if_contains("isError");
        if (is_error && *is_error == true) throw std::runtime_error(json::write(found));
        invocation_.say("cli-setup-server-works", {{"url", diagnosis.server}});
      });
    }
    const bool is_left_to_user = !plan_.service && is_this_machine(invocation_.config.server_url);
    for (const Finding& finding : diagnosis.findings) {
      if (finding.name == "server-silent" && is_left_to_user) continue;  // said at the end
      // Its user has just left them out.
      if (finding.name == "not-connected" || finding.name == "no-agents") continue;
      finding.print();
      if (finding.weight == Finding::Weight::problem) ++problems_;
    }
    return diagnosis.server_answers || !is_left_to_user;
  }

  // Its settings are changed by their user alone, who has not done so yet.
  bool waits_for_its_user(const agents::Agent& agent) const {
    return agent.hooks && agent.hooks->form == agents::HookForm::printed && std::ranges::find(connected_, agent.name) == connected_.end();
  }

  int finish(bool is_server_there) const {
    write_stdout("\n");
    const std::string orvane = own_command(invocation_.globals, invocation_.env);
    if (problems_ > 0) {
      invocation_.note("cli-setup-has-problems", {{"count", problems_}, {"orvane", orvane}});
      return 1;
    }
    std::vector<std::string> names;
    std::vector<const agents::Agent*> unconnected;
    for (const PlannedAgent& entry : plan_.agents)
      if (waits_for_its_user(*entry.agent))
        unconnected.push_back(entry.agent);
      else
        names.emplace_back(entry.agent->product);
    invocation_.say("cli-setup-done");
    if (!is_server_there) invocation_.say("cli-setup-start-server", {{"orvane", orvane}});
    for (const agents::Agent* const agent : unconnected)
      invocation_.say("cli-setup-paste", {{"agent", agent->product}, {"name", agent->name}, {"orvane", orvane}});
    if (names.empty() && unconnected.empty())
      invocation_.say("cli-setup-no-agents", {{"orvane", orvane}});
    else if (!names.empty())
      invocation_.say("cli-setup-ask", {{"agents", fmt::to_string(fmt::join(names, ", "))},
                                        {"question", first_question}});
    return 0;
  }

  const SetupPlan& plan_;
  const bool has_absolute_paths_;
  Invocation invocation_;
  int problems_ = 0;
  std::set<std::string, std::less<>> lost_;  // agents whose server was on this machine, and is gone
  std::set<std::string> have_skills_;
  std::vector<std::string> connected_;  // agents that report to orvane
};

}  // namespace

int carry_out(const SetupPlan& plan, bool has_absolute_paths, const Invocation& invocation) {
  return Setup(plan, has_absolute_paths, invocation).run();
}

}  // namespace orvane::cli
