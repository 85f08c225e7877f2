/*
 * Starts an agent and, after a conversation that ended well on a terminal, asks which one shall go
 * on in the same workstream, until the user has had enough. The answer changes the launch for the
 * next turn, and the loop returns the last agent's status. The other way in moves the whole
 * process to another directory first, then starts one agent there without asking.
 */
#include "cli/run/menu.h"

#include <cstdlib>
#include <fmt/format.h>
#include <string>
#include <vector>

#include "base/terminal.h"
#include "base/text.h"
#include "cli/run/confinement.h"
#include "cli/workstreams/questions.h"

namespace orvane::cli {
namespace {

// What the user starts next in the workstream; nothing when that is all.
const Harness* ask_for_next(const Ran& ran, const Invocation& invocation) {
  // The one that just ran is left out, as it has the "r" of its own.
  std::vector<const Harness*> others = installed_harnesses(invocation.env);
  std::erase_if(others, [&](const Harness* other) { return other->agent == ran.harness->agent; });
  const Localizer& localizer = invocation.localizer;
  // The text is made safe before the colour codes go around it, so that the codes themselves stay
  // whole.
  const auto say = [&, has_colours = use_colour(true, invocation.env)](std::string_view style, const std::string& text) {
    const std::string line = terminal_safe_line(text);
    std::fputs((has_colours ? fmt::format("\x1b[{}m{}\x1b[0m", style, line) : line).c_str(), stderr);
  };
  say("32", "✓");
  std::fputs(" ", stderr);
  say("1", localizer.text("cli-run-menu-heading",
                          {{"harness", std::string(ran.harness->name)}, {"workstream", *ran.workstream}}));
  std::fputs("\n  ", stderr);
  say("90", localizer.text("cli-run-menu-keeps"));
  std::fputs("\n", stderr);
  for (std::size_t i = 0; i < others.size(); ++i)
    invocation.note("cli-run-menu-switch", {{"number", i + 1}, {"name", std::string(others[i]->name)}});
  invocation.note("cli-run-menu-again", {{"harness", std::string(ran.harness->name)}});
  invocation.note("cli-run-menu-quit");
  // The end of input ends the menu like "q", "0" or an empty line. Another unknown word asks
  // again.
  while (const auto answer = ask("cli-run-menu-prompt", invocation)) {
    const std::string word = text::ascii_lower(*answer);
    if (word.empty() || word == "q" || word == "0") break;
    if (word == "r") return ran.harness;
    // The numbers shown are one above the place in the list; one beyond its end is no choice.
    if (const auto choice = text::read_choice(word, others.size())) return others[*choice];
    invocation.note("cli-run-menu-invalid");
  }
  return nullptr;
}

// The menu names the workstream without a further check, so a run without one must not get there.
bool ends_at_rest(const Launch& launch, const Ran& ran) {
  return ran.status == 0 && ran.workstream && is_conversation(*ran.harness, launch.arguments) && can_ask() &&
         is_terminal(stdout);
}

}  // namespace

// Changes its own copy of the launch from turn to turn.
int launch_and_ask(Launch next, bool offers_next, const Invocation& invocation) {
  for (;;) {
    const Ran ran = launch(next, invocation);
    const bool asks = offers_next && invocation.config.run.exit_prompt && ends_at_rest(next, ran);
    const Harness* harness = asks ? ask_for_next(ran, invocation) : nullptr;
    if (!harness) return ran.status;
    next.harness = harness;
    if (harness != ran.harness) next.program.clear();  // "claude-work" is still meant
    // They were meant for the agent before. The workspace and project stay as they were.
    next.arguments.clear();
    // Present for certain, as ends_at_rest asks for it. The options that make a workstream are
    // cleared below, or the next turn would try to make it anew.
    next.workstream = ran.workstream;
    next.new_workstream.reset();
    next.makes_missing = next.fresh = next.force_unlock = false;
  }
}

// Changes the directory of the whole process, and it isn't changed back.
int go_and_launch(Launch launch, const Invocation& invocation) {
  std::filesystem::current_path(launch.directory);
  ::setenv("PWD", launch.directory.c_str(), 1);
  // Captured only after PWD is set, so that the agent is shown the new directory and not the old
  // one.
  const ProcessEnv env = ProcessEnv::capture();
  launch.connects = invocation.config.run_autowire;
  const Invocation there{env, invocation.globals, invocation.localizer, invocation.config};
  // A status means that it ran confined and is done; nothing means that it is to be started here.
  if (const auto status = run_confined(launch, {}, there)) return *status;
  return cli::launch(launch, there).status;
}

}  // namespace orvane::cli
