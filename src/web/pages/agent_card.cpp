/*
 * Turns the usage of one agent in one project into the object that its card is drawn from, with
 * links to the agent's page and to the inbox.
 */
#include "web/pages/agent_card.h"

#include "web/frame/links.h"

namespace orvane::web {

// Without a reporting session the sum of tokens is unknown, so it is a dash and not 0. Coverage is
// a whole percentage, rounded down: 2 reporting sessions of 3 give 66. With no sessions it is 0,
// which also keeps the division from having a zero below it. The number of silent sessions expects
// that no more sessions report than there are.
json::Object agent_card(const usage::AgentUsage& agent, const ResolvedScope& project) {
  const std::string_view name = record::name(agent.agent);
  const usage::Tokens& tokens = agent.tokens;
  return {{"name", name},
          {"label", label_of(agent.agent)},
          {"mark", name == "claude-code" ? "Cl" : name == "codex" ? "Cx" : "Ai"},
          {"link", fmt::format("{}/agents/{}", project_link(project.workspace, project.project), name)},
          {"compose_link", with_query("inbox", {{"workspace", project.workspace},
                                                {"project", project.project},
                                                {"agent", std::string(name)}}) +
                               "#compose"},
          {"sessions", agent.sessions},
          {"open_sessions", agent.open_sessions},
          {"reporting_sessions", agent.reporting_sessions},
          {"silent_sessions", agent.sessions - agent.reporting_sessions},
          {"coverage", agent.sessions ? agent.reporting_sessions * 100 / agent.sessions : 0},
          {"calls", agent.calls},
          {"tokens", agent.reporting_sessions ? compact_count(usage::sum(tokens)) : "—"},
          {"input", compact_count(tokens.input)},
          {"output", compact_count(tokens.output)},
          {"cache", compact_count(tokens.cache_read + tokens.cache_write)}};
}

}  // namespace orvane::web
