// Finds the calls of language models in what Claude Code and Codex write down of their sessions.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "base/time.h"
#include "core/agent_kind.h"
#include "hooks/token_call.h"

namespace orvane::cli {

// What the lines read so far say of the next ones.
struct TokenContext {
  std::optional<std::string> turn{};
  std::vector<hooks::TokenTool> tools{};  // that were asked for in this turn
  // Claude Code: the tools whose results were given to the model last, and the line that did.
  std::vector<hooks::TokenTool> inputs{};
  std::optional<std::string> input_line{};
  // Codex: the running total of the session, and the model in use.
  std::optional<hooks::TokenTotal> total{};
  std::optional<std::string> model{};
  // Of this turn. What becomes of its tools is told later.
  std::optional<hooks::TokenCall> last_call{};

  static const record::Table& table();
};

class TokenCalls {
 public:
  TokenCalls(AgentKind agent, TokenContext context, std::optional<Micros> begun_at);

  void read_line(std::string_view line);

  // Each once, with all that was told of it. A call that was there before comes again when there is
  // more to tell.
  const std::vector<hooks::TokenCall>& found() const { return found_; }
  const TokenContext& context() const { return context_; }

 private:
  void follow_claude(const json::Value& line);
  void add_claude_tools(const json::Value& line, hooks::TokenCall& call) const;
  void follow_codex(const json::Value& line);
  std::optional<hooks::TokenCall> codex_call(const json::Value& line);
  void begin_turn(std::optional<std::string> turn);
  void add(const hooks::TokenCall& call);

  const AgentKind agent_;
  const std::optional<Micros> begun_at_;
  TokenContext context_;
  std::vector<hooks::TokenCall> found_;
};

// What one line says, without the tools that had to do with the call. Nothing if that was before the session
// had begun, see claude_begin.
std::optional<hooks::TokenCall> claude_call(const json::Value& line, std::optional<Micros> begun_at);
// The running total of the session; null when the line has none.
const json::Value* codex_total_usage(const json::Value& line);
hooks::TokenTotal codex_tokens(const json::Value& usage);
// Whatever is no number of tokens counts as 0.
std::uint64_t token_count(const json::Value& usage, std::string_view name);

}  // namespace orvane::cli
