/*
 * Closes a session after the run by starting this program again with "finalize-session", for
 * agents whose hooks don't report the end themselves. The same words serve twice: they are run,
 * and if that fails they are shown to the user as a command to type.
 */
#include "cli/run/ending.h"

#include <algorithm>

#include "base/child_process.h"
#include "base/terminal.h"
#include "base/text.h"
#include "cli/agents/own_command.h"
#include "core/hook_event.h"

namespace orvane::cli {
namespace {

using namespace std::chrono_literals;

// Code that agents load tells of everything.
bool tells_of_end(const agents::Agent& agent) {
  // An empty list of events counts as telling of the end, so such an agent is left alone.
  const auto events = text::split(agent.hooks->events, ' ');
  return agent.hooks->events.empty() ||
         std::ranges::any_of(events, [](std::string_view event) {
    return record::find<HookEvent>(event) == HookEvent::session_end;
  });
}

// The agent's own session id is turned into the UUID that the command takes. Workspace and project
// are passed on only where the launch named them.
std::vector<std::string> words_for(const Launch& launch, const agents::Agent& settings, const std::string& session) {
  std::vector<std::string> words = {"finalize-session", "--agent", std::string(record::name(settings.kind)),
                                    "--session-id", session_uuid_from_native(session).text()};
  if (launch.workspace) words.insert(words.end(), {"--workspace", *launch.workspace});
  if (launch.project) words.insert(words.end(), {"--project", *launch.project});
  return words;
}

}  // namespace

void end_session(const Launch& launch, const agents::Agent& settings, const std::string& session,
                 const Invocation& invocation) {
  // The order matters: tells_of_end dereferences settings.hooks.
  if (!settings.hooks || tells_of_end(settings)) return;
  std::vector<std::string> words = words_for(launch, settings, session);
  fluent::Arguments values = {{"agent", std::string(record::name(settings.kind))},
                              {"session", text::shortened_to_characters(session, 64)}};
  std::string error;
  try {
    std::vector<std::string> command = own_words(invocation.globals);
    command.insert(command.end(), words.begin(), words.end());
    const Finished done = run_program(command, {.time = 30s});
    if (done.status == 0) {
      // Success is mentioned only to somebody at a terminal. A failure is told wherever stderr
      // goes.
      if (is_terminal(stderr)) invocation.note("cli-run-finalized", values);
      return;
    }
    error = text::trim(done.errors);
  } catch (const std::exception& failure) {
    error = failure.what();
  }
  std::string typed = own_command(invocation.globals, invocation.env);
  // Each word is quoted for the shell here, since the user will paste the line into one.
  // run_program above gets them unquoted, as separate arguments.
  for (const std::string& word : words) typed += " " + text::shell_quoted(word);
  values.insert(values.end(), {{"error", error}, {"command", typed}});
  invocation.note("cli-run-not-finalized", values);
}

}  // namespace orvane::cli
