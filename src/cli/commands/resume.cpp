#include "cli/commands/resume.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/text.h"
#include "cli/checkout/checkout.h"
#include "cli/run/menu.h"
#include "cli/run/questions.h"
#include "cli/run/workstream.h"

namespace orvane::cli {
namespace {

using workstreams::Placed;

struct Options {
  std::optional<std::string> workspace;
  bool yolo = false;
  bool fresh = false;
};

std::vector<Placed> find_workstreams(const Options& options, const Invocation& invocation) {
  ServerClient server(agents_server(invocation), invocation.localizer);
  auto found = workstreams_here(server, invocation);
  std::erase_if(found, [&](const Placed& each) { return options.workspace && each.workspace != *options.workspace; });
  return found;
}

// With the agent that worked there last, unless another one is named.
int go_on(const Placed& workstream, const Harness* harness, const Options& options, const Invocation& invocation) {
  if (!harness && !workstream.linked_harnesses.empty())
    harness = find_harness(record::name(workstream.linked_harnesses.front()));
  const std::string where = workstream.workspace + "/" + workstream.project;
  invocation.note("cli-resume-going-on",
                  {{"workstream", workstream.name}, {"project", where}, {"directory", workstream.cwd}});
  Launch launch{.harness = harness, .directory = workstream.cwd, .workstream = workstream.name, .fresh = options.fresh};
  launch.requires_server = true;
  launch.trusts = options.yolo;
  return go_and_launch(std::move(launch), invocation);
}

// --- continue ------------------------------------------------------------------------------------

int run_continue(const Options& options, Invocation& invocation) {
  const auto found = find_workstreams(options, invocation);
  if (found.empty()) throw std::runtime_error(invocation.localizer.text("cli-resume-nothing"));
  return go_on(found.front(), nullptr, options, invocation);
}

// --- resume --------------------------------------------------------------------------------------

struct ResumeArgs {
  std::optional<std::string> workspace;
  bool all = false;
  std::optional<std::uint32_t> limit;
  std::optional<std::string> search;
  bool yolo = false;
  bool fresh = false;
};

void show(const std::vector<Placed>& found, const Invocation& invocation) {
  for (std::size_t i = 0; i < found.size(); ++i) {
    const Placed& each = found[i];
    const auto last = parse_rfc3339(each.last_active_at);
    std::string agents;
    for (const AgentKind agent : each.linked_harnesses) agents.append(agents.empty() ? "" : ", ").append(record::name(agent));
    const std::string line =
        fmt::format("{:>3}) {}{}  {}/{}  {}  {}", i + 1, each.current ? "* " : "", each.name, each.workspace, each.project,
                    last ? invocation.localizer.elapsed((now_micros() - *last) / micros_per_second) : "", agents);
    std::fputs((terminal_safe_line(line) + "\n").c_str(), stderr);
  }
}

int run_resume(const ResumeArgs& args, Invocation& invocation) {
  const Localizer& localizer = invocation.localizer;
  if (!can_ask()) throw std::runtime_error(localizer.text("cli-resume-needs-terminal"));
  const Options options{args.workspace, args.yolo, args.fresh};
  auto found = find_workstreams(options, invocation);
  const auto directory = working_directory(invocation.env);
  const std::string here = directory ? checkout_request(*directory, invocation.env).worktree_fingerprint : "";
  std::erase_if(found, [&](const Placed& each) {
    return (!args.all && each.worktree_fingerprint != here) ||
           text::ascii_lower(each.name).find(text::ascii_lower(args.search.value_or(""))) == std::string::npos;
  });
  if (args.limit) found.resize(std::min<std::size_t>(found.size(), *args.limit));
  if (found.empty()) throw std::runtime_error(localizer.text("cli-resume-nothing"));
  show(found, invocation);
  while (const auto answer = ask("cli-resume-prompt", invocation)) {
    if (answer->empty()) break;
    const auto words = text::split(*answer, ' ');
    const auto choice = read_choice(words[0], found.size());
    const Harness* harness = words.size() == 2 ? find_harness(words[1]) : nullptr;
    if (choice && (words.size() == 1 || harness)) return go_on(found[*choice], harness, options, invocation);
    invocation.note("cli-resume-invalid");
  }
  return 0;
}

}  // namespace

Command resume_command() {
  using A = ResumeArgs;
  return Command::of<A>("resume", run_resume,
                        {
                            option<&A::workspace>("workspace"),
                            flag<&A::all>("all"),
                            option<&A::limit>("limit").at_least(1),
                            option<&A::search>("search"),
                            flag<&A::yolo>("yolo"),
                            flag<&A::fresh>("fresh"),
                        })
      .needs(Preparation::configuration);
}

Command continue_command() {
  return Command::of<Options>("continue", run_continue,
                              {
                                  option<&Options::workspace>("workspace"),
                                  flag<&Options::yolo>("yolo"),
                                  flag<&Options::fresh>("fresh"),
                              })
      .needs(Preparation::configuration);
}

}  // namespace orvane::cli
