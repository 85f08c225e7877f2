#include "cli/setup/command.h"

#include <algorithm>
#include <charconv>
#include <fmt/format.h>
#include <iostream>
#include <set>

#include "base/text.h"
#include "cli/agents/own_command.h"
#include "cli/commands/console.h"
#include "cli/line/invocation.h"
#include "cli/settings/config.h"
#include "cli/setup/carry_out.h"
#include "cli/setup/page.h"
#include "cli/setup/plan.h"

namespace orvane::cli {
namespace {

struct SetupArgs {
  bool yes = false;
  std::vector<agents::HookAgent> agents;
  bool no_service = false;
  bool plan = false;
  bool json = false;
  bool absolute_paths = false;
  bool web = false;
  bool no_open = false;
  bool stop_on_stdin_eof = false;
};

// "1 3" or "1,3": of the agents in the plan. Nothing where the answer is neither that nor a yes.
void keep_chosen(SetupPlan& plan, const std::string& answer, const Localizer& localizer) {
  if (is_yes(answer)) return;
  const std::string word = text::ascii_lower(text::trim(answer));
  const auto refuse = [&](std::string_view id, const fluent::Arguments& arguments = {}) {
    throw ConfigError("{}", localizer.text(id, arguments));
  };
  std::set<std::size_t> chosen;
  const std::string numbers = text::collapse_white_space(text::replace_all(word, ",", " "));
  for (const std::string_view part : text::split(numbers, ' ')) {
    if (part.empty() || word.starts_with('n') || plan.agents.size() < 2)
      refuse("cli-setup-nothing-changed");
    std::size_t number = 0;
    const auto [end, error] = std::from_chars(part.data(), part.data() + part.size(), number);
    if (error != std::errc() || end != part.data() + part.size() || number < 1 ||
        number > plan.agents.size())
      refuse("cli-setup-no-such-number",
             {{"answer", part}, {"count", std::int64_t(plan.agents.size())}});
    chosen.insert(number - 1);
  }
  std::vector<PlannedAgent> kept;
  for (const std::size_t index : chosen) kept.push_back(plan.agents[index]);
  plan.agents = std::move(kept);
}

void ask(SetupPlan& plan, const Invocation& invocation) {
  if (!is_terminal(stdin))
    throw ConfigError("{}", invocation.localizer.text(
                                "cli-setup-no-terminal",
                                {{"orvane", own_command(invocation.globals, invocation.env)}}));
  write_stdout(invocation.localizer.text(plan.agents.size() < 2 ? "cli-setup-proceed"
                                                                : "cli-setup-proceed-or-choose") +
               " ");
  std::string answer;
  std::getline(std::cin, answer);
  keep_chosen(plan, answer, invocation.localizer);
}

int run(const SetupArgs& args, Invocation& invocation) {
  SetupPlan plan = plan_setup({.agents = args.agents, .no_service = args.no_service}, invocation);
  if (args.json) {
    invocation.print_json(to_json(plan));
    return 0;
  }
  if (args.web) {
    SetupPageOptions options{.opens_browser = !args.no_open,
                             .ends_with_stdin = args.stop_on_stdin_eof};
    if (args.no_service) options.setup_options.push_back("--no-service");
    if (args.absolute_paths) options.setup_options.push_back("--absolute-paths");
    return serve_setup_page(plan, options, invocation);
  }
  plan.print(invocation);
  if (args.plan) return 0;
  if (!args.yes) ask(plan, invocation);
  return carry_out(plan, args.absolute_paths, invocation);
}

}  // namespace

Command setup_command() {
  using Args = SetupArgs;
  return Command::of<Args>(
             "setup", run,
             {flag<&Args::yes>("yes"), option<&Args::agents>("agent"),
              flag<&Args::no_service>("no_service"), flag<&Args::plan>("plan").excludes({"yes"}),
              flag<&Args::json>("json").only_with("plan"),
              flag<&Args::absolute_paths>("absolute_paths"),
              flag<&Args::web>("web").excludes({"yes", "plan"}),
              flag<&Args::no_open>("no_open").only_with("web"),
              flag<&Args::stop_on_stdin_eof>("stop_on_stdin_eof").only_with("web")})
      .needs(Preparation::configuration);  // logs would make the data directory
}

}  // namespace orvane::cli
