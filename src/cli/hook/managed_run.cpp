#include "cli/hook/managed_run.h"

#include <algorithm>
#include <system_error>

#include "base/child_process.h"
#include "base/files.h"
#include "base/json.h"
#include "base/text.h"
#include "core/agents/payload.h"

namespace orvane::cli {
namespace {

constexpr std::string_view run_variable = "ORVANE_RUN_ID";
constexpr std::string_view server_variable = "ORVANE_HOOK_URL";
constexpr std::string_view sessions_variable = "ORVANE_RUN_SESSIONS";

std::string assignment(std::string_view name, std::string_view value) {
  return value.empty() ? std::string(name) : std::string(name).append("=").append(value);
}

// The file has the agent's name, then a line for each session to which it came.
struct Line {
  std::string name;
  std::string program{};  // the agent's own process, where it has a terminal

  void add_to(const std::filesystem::path& file) const {
    files::append(file, json::write({{"name", name}, {"program", program}}) + "\n");
  }
};

std::vector<Line> read_lines(const std::filesystem::path& file) {
  std::vector<Line> lines;
  const std::string text = files::read_if_exists(file).value_or("");
  for (const std::string_view line : text::split(text, '\n'))
    if (const json::Value value = json::parse_or_null(line); value.is_object())
      lines.push_back({std::string(json::text_of(value, "name")), std::string(json::text_of(value, "program"))});
  return lines;
}

// Whether the session is the agent's own, and no other agent's that it runs as a tool.
bool belongs(const AgentEvent& event, const std::filesystem::path& file) {
  const std::vector<Line> lines = read_lines(file);
  if (lines.empty() || lines.front().name != record::name(event.agent) || event.session.empty()) return false;
  const auto is_it = [&](const Line& line) { return line.name == event.session; };
  const bool is_known = std::ranges::any_of(lines, is_it);
  if (is_subagent_payload(event.agent, event.payload)) return is_known;  // some work in their parent's session
  if (is_known && (event.kind != HookEvent::session_start || is_it(lines.back()))) return true;
  const Line line{event.session, program_in_terminal()};
  const bool is_same_program = lines.size() > 1 && !line.program.empty() && line.program == lines[1].program;
  if (!is_known && lines.size() > 1 && !is_same_program && !follows_conversation(event.payload)) return false;
  line.add_to(file);  // one to which its user comes back is the latest again
  return true;
}

}  // namespace

std::vector<std::string> ManagedRun::environment() const {
  return {assignment(run_variable, id), assignment(server_variable, server),
          assignment(sessions_variable, sessions.native())};
}

bool is_managed(const ProcessEnv& env) { return env.path(sessions_variable).has_value(); }

std::optional<std::string> join_managed_run(const AgentEvent& event, std::string_view server, const ProcessEnv& env) {
  const auto file = env.path(sessions_variable);
  if (!file) return std::nullopt;
  try {
    if (!belongs(event, *file)) return std::nullopt;
  } catch (const std::system_error&) {  // the launcher finds the session by itself
    return std::nullopt;
  }
  return env.text(server_variable) == server ? env.text(run_variable) : std::nullopt;
}

void expect_sessions(const std::filesystem::path& file, AgentKind agent) {
  Line{std::string(record::name(agent))}.add_to(file);
}

void add_session(const std::filesystem::path& file, const std::string& session) { Line{session}.add_to(file); }

std::vector<std::string> joined_sessions(const std::filesystem::path& file) {
  std::vector<std::string> sessions;
  for (const Line& line : read_lines(file)) {
    std::erase(sessions, line.name);
    sessions.push_back(line.name);
  }
  if (!sessions.empty()) sessions.erase(sessions.begin());  // the agent's
  return sessions;
}

bool is_at_work(const std::filesystem::path& file) {
  return std::ranges::any_of(read_lines(file),
                             [](const Line& line) { return !line.program.empty() && is_running(line.program); });
}

}  // namespace orvane::cli
