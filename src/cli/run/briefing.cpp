/*
 * Gives a new agent the history of the session before it as a file, and Crush also the news of the
 * workstream in its configuration. write starts this and fills variables, so the agent can be
 * started only after it. Then either finish or abandon follows, and both wait for a history still
 * being written. A missing history is merely told to the user, but news that fail to load can stop
 * the launch.
 */
#include "cli/run/briefing.h"

#include "base/error.h"
#include "base/files.h"
#include "cli/harness/crush.h"
#include "cli/run/history.h"
#include "cli/workstreams/workstream.h"

namespace orvane::cli {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

void Briefing::write(const managed_runs::Started& run, const Harness& harness, const fs::path& folder) {
  route_ = "/workstream/runs/" + run.run_id.text() + "/context";
  if (run.previous_native_session) write_history(*run.previous_native_session, folder / "history.md");
  if (harness.agent == AgentKind::crush) write_news(folder / "crush");
}

void Briefing::write_history(const managed_runs::Session& previous, const fs::path& file) {
  // Set first, since the note about a failure names this agent.
  previous_ = record::name(previous.agent);
  try {
    const auto session = find_previous(previous, server_.url(), directory_, invocation_);
    // The lookup above fails at once, before there is a variable; only the long writing goes to a
    // thread. That thread uses members of this object, which therefore must stay where it is until
    // the thread is done.
    history_ = std::async(std::launch::async,
                          [=, this] { files::replace(file, history_of(session, directory_, invocation_)); });
    variables_.push_back("ORVANE_PREVIOUS_SESSION_HISTORY=" + file.native());
  } catch (const std::exception& error) {
    tell_of_missing_history(error);
  }
}

void Briefing::tell_of_missing_history(const std::exception& error) const {
  invocation_.note("cli-run-without-history", {{"agent", previous_}, {"error", describe(error)}});
}

// Crush hears nothing from its hooks.
void Briefing::write_news(const fs::path& configuration) {
  try {
    const auto answer = ServerClient(server_, invocation_.localizer, 10s).request("POST", route_);
    const auto news = record::from_json<hooks::RunContext>(json::parse(answer.body)).context;
    if (!news) return;
    write_crush_configuration(configuration, crush_configuration(directory_, invocation_.env), *news);
    variables_.push_back("CRUSH_GLOBAL_CONFIG=" + configuration.native());
    // Set last, so that finish accepts only news that were really written down.
    is_told_ = true;
  } catch (const std::exception& error) {
    // With the server away the agent starts without news. Any other failure is thrown on, wrapped
    // in what was being done.
    if (!is_server_away(error))
      std::throw_with_nested(Context("loading the managed context for Crush; the agent was not started"));
  }
}

void Briefing::finish() {
  try {
    // get throws here what went wrong in the thread.
    if (history_.valid()) history_.get();
  } catch (const std::exception& error) {
    tell_of_missing_history(error);
  }
  if (!is_told_) return;
  try {
    ServerClient(server_, invocation_.localizer, 10s).request("POST", route_ + "/accept");
  } catch (const std::exception&) {
    // The agent has already run, so a failure to accept is a note and no error.
    invocation_.note("cli-run-told-again", {{"harness", "crush"}});
  }
}

// Waits so that nothing is written to the file afterwards, but does not ask how the writing went.
void Briefing::abandon() const {
  if (history_.valid()) history_.wait();
}

}  // namespace orvane::cli
