/*
 * Sets the sessions that agents have left on this machine against those that the server has
 * captured, agent by agent. look_at_coverage counts the local ones on a second thread while it
 * asks the server, then joins both into rows and marks agents with recent sessions of which none
 * has arrived. check_coverage makes findings of that. It must run after the other checks, because
 * it reads the connected agents, the spool and the findings so far to avoid blaming an agent for
 * something already explained.
 */
#include "cli/doctor/coverage.h"

#include <algorithm>
#include <chrono>
#include <fmt/format.h>
#include <future>
#include <map>

#include "admin/agent_sessions.h"
#include "base/error.h"
#include "base/text.h"
#include "cli/agents/own_command.h"
#include "cli/agents/table.h"
#include "cli/checkout/checkout.h"
#include "cli/server/client.h"
#include "cli/server/command_scope.h"
#include "cli/transcripts/local_sessions.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using Counts = std::map<AgentKind, sessions::AgentCount>;

constexpr auto login_patience = 300ms;  // for a new token, where the last one has ended

// 30 gives the moment 30 days ago. Both 0 and anything above 36500 give the earliest time there
// is, so every session counts as recent and a huge number can't overflow the subtraction.
fs::file_time_type begin_of_recent(std::uint32_t days) {
  constexpr std::uint32_t most_days = 100 * 365;  // a file's time does not reach much further back
  if (days == 0 || days > most_days) return fs::file_time_type::min();
  return fs::file_time_type::clock::now() - std::chrono::days(days);
}

// Writes to `coverage` as it goes, so the names found before a failure are still there when
// look_at_coverage catches it.
Counts ask_server(const CoverageQuestion& question, Coverage& coverage,
                  const Invocation& invocation, Deadline end) {
  ServerClient server(server_for_checkout(invocation, {}, login_patience), invocation.localizer);
  server.end_at(end);
  const CommandScope scope =
      command_scope(invocation, server, question.workspace, question.project);
  coverage.workspace = scope.workspace;
  coverage.project = scope.project;
  coverage.why = scope.why;
  ask_coordinate(coverage.coordinate, scope.workspace, scope.project, server);
  Counts counts;
  // A new project has nothing to count. The empty map says that nothing was captured, which
  // differs from a failure, where the counts are unknown.
  if (scope.is_new) return counts;
  try {
    const auto answer = server.get_json<admin::AgentSessions>(
        "/admin/sessions/by-agent", {{"workspace", scope.workspace}, {"project", scope.key}});
    for (const sessions::AgentCount& count : answer.by_agent) counts[count.agent] = count;
  } catch (const std::exception& error) {
    if (!is_json_not_found(error)) throw;  // an answer from elsewhere says nothing of the project
  }
  return counts;
}

// Picks the plainest words for the known failures. The refusal is searched for in the whole chain,
// as the error may be wrapped in others; what remains is described as it is.
std::string reason_of(const std::exception& error) {
  if (server_transport_failed(error))
    return "the server did not answer; captured counts are unavailable";
  if (is_ambiguous_scope(error))
    return "server scope is ambiguous; captured counts are unavailable";
  const auto* const refusal = find_in_chain<ServerResponseError>(error);
  if (refusal && refusal->status == 403) return "only the server's operator may see what has arrived there";
  return describe(error);
}

// When what makes the agent report was last changed: no session from before need have reported.
fs::file_time_type connected_since(const agents::Agent& agent, const Invocation& invocation) {
  // Only for agents that have hooks, and for Codex also an MCP file, as both are used without a
  // test.
  const fs::path hooks =
      agents::path_of(agent.hooks->file, invocation.env, invocation.config.data_dir);
  std::vector<fs::path> files = {hooks};
  if (agent.kind == AgentKind::claude_code)
    files.push_back(hooks.parent_path() / "plugins/installed_plugins.json");
  if (agent.kind == AgentKind::codex)  // says which plug-ins it has, and which hooks it trusts
    files.push_back(agents::path_of(agent.mcp->file, invocation.env));
  // Files without a readable time are passed over. If none has one, this earliest time remains,
  // and any later session counts as one that should have reported.
  fs::file_time_type latest = fs::file_time_type::min();
  for (const fs::path& file : files) {
    std::error_code missing;
    const fs::file_time_type changed = fs::last_write_time(file, missing);
    if (!missing) latest = std::max(latest, changed);
  }
  return latest;
}

std::map<AgentKind, Coverage::Local> count_local_sessions(const fs::path& directory, fs::file_time_type recent_since,
                                                          Deadline end, const ProcessEnv& env) {
  std::map<AgentKind, Coverage::Local> counts;
  for (const transcripts::LocalSession& session : transcripts::find_local_sessions(directory, end, env)) {
    Coverage::Local& count = counts[session.agent];
    // The first session of each agent supplies the latest time and file, so this relies on
    // find_local_sessions returning the newest first.
    if (count.total++ == 0) {
      count.latest = session.changed;
      count.latest_file = session.file;
    }
    if (session.changed >= recent_since) ++count.recent;
  }
  return counts;
}

}  // namespace

Coverage look_at_coverage(const CoverageQuestion& question, const Invocation& invocation,
                          Deadline end) {
  Coverage coverage{.workspace = question.workspace.value_or(""),
                    .project = question.project.value_or(""),
                    .since_days = question.since_days,
                    .is_named = question.workspace || question.project,
                    .coordinate = coordinate_here(question, invocation.env)};
  const auto directory = working_directory(invocation.env);
  // The task uses local variables by reference. That holds even if an exception leaves this
  // function early, because the future of std::async waits for its task when it is destroyed.
  auto local = std::async(std::launch::async, [&] {
    return directory ? count_local_sessions(*directory, begin_of_recent(question.since_days), end, invocation.env)
                     : std::map<AgentKind, Coverage::Local>();
  });
  // Empty means that the server gave no counts; an empty map means that it has none. Only the
  // latter lets a row be called uncaptured.
  std::optional<Counts> captured;
  try {
    captured = ask_server(question, coverage, invocation, end);
  } catch (const std::exception& error) {
    coverage.problem = reason_of(error);
    coverage.is_ambiguous = is_ambiguous_scope(error);
    auto& server_problem = coverage.coordinate.server_problem;
    // A problem that ask_coordinate noted is closer to the cause, so it isn't overwritten.
    if (!coverage.coordinate.server && !server_problem) server_problem = coverage.problem;
  }

  // Without the server's counts, names that are still empty are taken from the checkout; those
  // given by the caller or already settled with the server stay.
  if (directory && !captured) {
    if (const auto names = project_of_checkout(*directory, invocation.env)) {
      if (coverage.workspace.empty()) coverage.workspace = names->workspace;
      if (coverage.project.empty()) coverage.project = names->project;
    }
  }

  std::map<AgentKind, Coverage::Local> found = local.get();
  // Adds agents that only the server knows, with local counts of zero; those found here keep
  // theirs.
  for (const auto& [agent, count] : captured.value_or(Counts())) found.try_emplace(agent);
  for (const auto& [agent, sessions] : found) {
    Coverage::Row row{.agent = agent, .local = sessions};
    if (captured) {
      const auto count = captured->find(agent);
      row.captured = count == captured->end() ? 0 : count->second.sessions;
      if (count != captured->end())
        row.mixed_capture_sessions = count->second.mixed_capture_sessions;
      // With 3 recent sessions here and 0 captured the agent is uncaptured; with 1 captured, or
      // only old sessions here, it isn't.
      row.is_uncaptured = row.captured == 0 && row.local.recent > 0;
    }
    coverage.rows.push_back(row);
  }
  // `false` sorts before `true`, so the negation puts uncaptured agents on top, and within each
  // group they go by name.
  std::ranges::sort(coverage.rows, {}, [](const Coverage::Row& row) {
    return std::pair(!row.is_uncaptured.value_or(false), record::name(row.agent));
  });
  return coverage;
}

void check_coverage(const Diagnosis& diagnosis, Findings& findings, const Invocation& invocation) {
  const Coverage& coverage = diagnosis.coverage;
  // The command names the project by its id, which leaves no doubt where the name fits more than
  // one.
  if (const auto& known = coverage.coordinate.server;
      coverage.is_ambiguous && known && known->project_id)
    findings.hint("project-ambiguous",
                  {{"workspace", coverage.workspace},
                   {"project", coverage.project},
                   {"command", fmt::format("{} doctor --workspace {} --project {}",
                                           own_command(invocation.globals, invocation.env),
                                           text::shell_quoted(coverage.workspace),
                                           known->project_id->text())}});
  // Sessions of this directory say nothing of a project that somebody has named.
  if (coverage.is_named) {
    if (coverage.is_unknown())
      findings.hint("project-unknown",
                    {{"workspace", coverage.workspace}, {"project", coverage.project}});
    return;
  }
  if (diagnosis.spool.pending > 0) return;  // they may be what is missing
  for (const Coverage::Row& row : diagnosis.coverage.rows) {
    const agents::Agent& agent = agents::agent_of(row.agent);
    // A problem needs all of this: the agent has hooks and is connected, no finding explains the
    // silence yet, and its latest session is newer than its settings. After hooks were set up at
    // noon, a session last changed at eleven proves nothing.
    if (!row.is_uncaptured.value_or(false) || !agent.hooks ||
        std::ranges::find(diagnosis.connected, agent.name) == diagnosis.connected.end() ||
        std::ranges::find(findings.all, agent.name, &Finding::agent) != findings.all.end() ||
        row.local.latest <= connected_since(agent, invocation))
      continue;
    findings.add(Finding::Weight::problem, "nothing-captured",
                 {{"product", agent.product},
                  {"agent", agent.name},
                  {"count", row.local.recent},
                  {"project", diagnosis.coverage.project}},
                 agent.name);
  }
}

}  // namespace orvane::cli
