// How long an agent waits for the decision on a shell command of 10,000 characters.
#include <benchmark/benchmark.h>
#include <fmt/format.h>

#include "core/capture/decision.h"

namespace orvane::capture {
namespace {

// The three commands grow until they reach this size, so they can be compared by their shape
// alone.
constexpr std::size_t length = 10'000;

// The policy and the payload are built once, outside the loop. The time thus covers
// reach_of_tool_call, which works out what the command touches, and decide, which holds that
// against the policy.
void judge(benchmark::State& state, const std::string& command) {
  const IgnorePolicy policy({"secret", "**/*.pem", ".env*"}, "/home/ana/repo", "/home/ana");
  const json::Value payload =
      json::Object{{"tool_name", "Bash"}, {"tool_input", {{"command", command}}}};
  for (auto _ : state) {
    const ToolReach reach =
        reach_of_tool_call(AgentKind::claude_code, payload, "/home/ana/repo", "/home/ana");
    benchmark::DoNotOptimize(decide(policy, reach));
  }
}

// As agents write files.
void here_document(benchmark::State& state) {
  std::string command = "cat > src/main.cpp <<'END'\n";
  // Whole lines are added, so the text may end up to one line over the limit.
  while (command.size() < length)
    command += "  if (path.ends_with(\"/notes.txt\")) return read(path);  // see docs/files.md\n";
  judge(state, command + "END");
}
BENCHMARK(here_document);

void many_files(benchmark::State& state) {
  std::string command = "wc -l";
  // The folder repeats after twenty files but the number does not, so 45 gives
  // src/part5/file45.cpp and no path comes twice.
  for (int i = 0; command.size() < length; ++i)
    command += fmt::format(" src/part{}/file{}.cpp", i % 20, i);
  judge(state, command);
}
BENCHMARK(many_files);

void many_wildcards(benchmark::State& state) {
  std::string command = "wc -l";
  for (int i = 0; command.size() < length; ++i) command += fmt::format(" src/*{}/*.cpp", i);
  judge(state, command);
}
BENCHMARK(many_wildcards);

}  // namespace
}  // namespace orvane::capture
