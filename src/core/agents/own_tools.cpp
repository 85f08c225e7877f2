/*
 * Decides whether a tool call reaches the memory itself, by looking at the name of the tool and
 * then at its input. own_call tries the name first, then the tools that wrap another call, then
 * shell commands and the history file of an earlier run, and the first match settles the answer.
 * Wrapped calls go back to is_own_tool for the name they carry. Only a wrapper can yield `again`,
 * for which tells_nothing drops the whole event. No state is kept between calls.
 */
#include "core/agents/own_tools.h"

#include <algorithm>
#include <re2/re2.h>

#include "base/text.h"
#include "core/capture/shell_command.h"
#include "core/capture/tool_reach.h"
#include "core/settings.h"

namespace orvane {
namespace {

// Compared with the end of a name, so these are found under a server of any name, as in
// "mcp__my-notes__memory_query". A tool that is not listed is found only if its server is called
// orvane.
constexpr std::string_view own_tools[] = {
    "memory_auto_improve",
    "memory_briefing",
    "memory_consolidate",
    "memory_delete_page",
    "memory_explore",
    "memory_feedback",
    "memory_forget_sweep",
    "memory_handoff_accept",
    "memory_handoff_begin",
    "memory_handoff_cancel",
    "memory_handoff_list",
    "memory_install_self_routing",
    "memory_lint",
    "memory_message_cancel",
    "memory_message_list",
    "memory_message_pop",
    "memory_message_send",
    "memory_patch_page",
    "memory_query",
    "memory_read_page",
    "memory_read_session_observations",
    "memory_recent",
    "memory_resolve_write_target",
    "memory_restore_page",
    "memory_status",
    "memory_write_page",
    "memory_write_pages_batch",
};

// Where a tool of the agent says which tool of a server it calls.
struct Wrapper {
  // Has to equal the name of the call, case included, which is why ToolSearch and tool_search both
  // have a row.
  std::string_view tool;
  std::string_view member;     // of its input
  bool reports_twice = false;  // the agent reports the tool of the server as well
};
constexpr Wrapper wrappers[] = {
    {"DeferExecuteTool", "toolName", true},
    {"ToolSearch", "query"},  // "select:mcp__orvane__memory_query": answers with our description
    {"call_mcp_tool", "ToolName"},
    {"execute", "code", true},  // "return await tools.orvane.memory_query(…)"
    {"codemode", "code", true},
    {"tool_call", "name"},
    {"tool_search", "query"},
    {"use_tool", "tool_name"},
    {"write", "path", true},  // "xd://mcp__orvane_memory_query"
};

// The member also decides how its text is read: code is searched anywhere, while other texts must
// be the name of a tool, with or without a mark before it.
bool calls_own_tool(std::string_view member, std::string_view text) {
  if (member == "code") return text.find("tools.orvane.") != text.npos;
  for (const std::string_view before : {"xd://", "select:"})
    if (text.starts_with(before)) return is_own_tool(text.substr(before.size()));
  // A path or a query without a mark is ordinary text. A file "orvane_notes" would pass
  // is_own_tool, yet writing it is no call of ours.
  return member != "path" && member != "query" && is_own_tool(text);
}

// Those of our commands that print what is remembered.
constexpr std::string_view asking_commands[] = {"call",           "handoffs", "message", "pending-writes",   "profile",
                                                "read-page",      "recent",   "search",  "workstream-search"};

// Without a slash find_last_of gives npos, and adding 1 wraps to 0, so the bare word is compared
// whole.
bool is_own_program(std::string_view word) { return word.substr(word.find_last_of("/\\") + 1) == "orvane"; }

// "http://127.0.0.1:49374/api/v1/…"
bool is_own_address(std::string_view word) {
  if (const std::size_t scheme = word.find("://"); scheme != word.npos) word.remove_prefix(scheme + 3);
  const std::string_view port = default_bind.substr(default_bind.rfind(':'));
  for (const std::string_view host : {"127.0.0.1", "localhost", "[::1]"})
    if (word.starts_with(host) && word.substr(host.size()).starts_with(port))
      return word.substr(host.size() + port.size()).starts_with('/');
  return false;
}

// Agents that load no tools of ours ask in their shell, and so do scripts of people.
bool asks_in_shell(const json::Value& input) {
  std::vector<std::string> commands = capture::shell_commands_in(input);
  // Commands that mention neither the program nor its port cannot match below, so they are dropped
  // before the shell text is parsed.
  std::erase_if(commands, [](const std::string& command) {
    return command.find("orvane") == command.npos && command.find(default_bind.substr(default_bind.rfind(':'))) == command.npos;
  });
  if (commands.empty()) return false;
  capture::ShellCommand found;
  capture::read_shell_commands(commands, capture::ShellSyntax::unix, found);
  // True from the name of the program on, across its options, until the first other word. In
  // "orvane --data-dir /x --language=en read-page" the first option takes "/x" along, the second
  // holds its own value, and "read-page" is then found. In "orvane status" the word "status" ends
  // it.
  bool follows_program = false;
  for (std::size_t i = 0; i < found.words.size(); ++i) {
    const std::string& word = found.words[i];
    if (is_own_address(word)) return true;
    if (follows_program && std::ranges::count(asking_commands, word) > 0) return true;
    if (follows_program && word.starts_with("--")) {
      if (word.find('=') == word.npos) ++i;  // its value
    } else {
      follows_program = is_own_program(word);
    }
  }
  return false;
}

// `orvane run` gives agents what the last one did as a file. Read in pieces, most lack the marks around it.
bool reads_history(const json::Value& input) {
  // Searched in the whole input written as JSON, whichever member holds the path. The quote is
  // excluded so that a match cannot run from one text into the next.
  static const re2::RE2 file(R"(/runs/[^/"]+/context/history\.md\b|\$\{?ORVANE_PREVIOUS_SESSION_HISTORY\b)");
  return re2::RE2::PartialMatch(json::write(input), file);
}

}  // namespace

bool is_own_tool(std::string_view name) {
  const auto ends_with = [&](std::string_view tool) {
    if (!name.ends_with(tool)) return false;
    const std::string_view server = name.substr(0, name.size() - tool.size());
    // Without a separator before it the ending is part of another word: "inmemory_query" leaves
    // "in" and is refused.
    return server.empty() || server.ends_with('_') || server.ends_with('-');
  };
  if (std::ranges::any_of(own_tools, ends_with)) return true;
  // Each is removed at most once and in this order, hence "_" twice:
  // "mcp__plugin_orvane_orvane__x" becomes "orvane_orvane__x".
  for (const std::string_view prefix : {"mcp", "_", "_", "plugin_"})
    if (name.starts_with(prefix)) name.remove_prefix(prefix.size());
  constexpr std::string_view server = "orvane";
  // The separator must come right after the server. In "orvanes_x" it stands at 7 and not at 6,
  // and "orvane" alone has none.
  return name.starts_with(server) && name.find_first_of("-_", server.size()) == server.size();
}

OwnCall own_call(const ToolCall& call) {
  if (is_own_tool(call.name)) return OwnCall::yes;
  for (const Wrapper& wrapper : wrappers)
    if (call.input && call.name == wrapper.tool &&
        calls_own_tool(wrapper.member, json::text_of(*call.input, wrapper.member)))
      return wrapper.reports_twice ? OwnCall::again : OwnCall::yes;
  return call.input && (asks_in_shell(*call.input) || reads_history(*call.input)) ? OwnCall::yes : OwnCall::no;
}

}  // namespace orvane
