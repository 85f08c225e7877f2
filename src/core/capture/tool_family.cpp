/*
 * Sorts tools by name into families, and tells by name alone which of them hand on another agent's
 * work or show what is open in an editor. The questions are independent: "delegate_task" is a
 * non-file tool and runs an agent as well. Names are put in lower case before they are compared,
 * so the lists here must be in lower case too, or their entries never match.
 */
#include "core/capture/tool_family.h"

#include <algorithm>
#include <optional>

#include "base/text.h"

namespace orvane::capture {
namespace {

using enum ToolFamily;

struct Tools {
  ToolFamily family;
  std::string_view names;
  std::optional<AgentKind> agent{};  // with others these mean something else, or nothing
};

// Searched from the top, and the first entry that fits decides. A name that stands in a row
// without an agent therefore can't be given another family for one agent further down. Names are
// divided by single spaces.
constexpr Tools known_tools[] = {
    {file, "apply_patch create_file delete_file edit edit_file fs_read fs_write move_file multi_edit "
           "multi_replace_file_content multiedit notebook_edit notebookedit patch read read_file "
           "read_many_files remove rename_file replace replace_all replace_file_content view_file write "
           "write_file write_to_file"},
    {search_list, "find find_by_name glob grep grep_search list list_dir list_directory list_files ls "
                  "read_dir search search_file_content search_files"},
    {non_file, "bash browser_exec browser_navigate delegate_task exec exec_command execute execute_bash "
               "execute_cmd execute_code manage_subagents manage_task powershell pwsh run_code run_command "
               "run_shell_command search_web shell shell_command terminal web_extract web_fetch web_search"},

    {non_file, "ask_question ask_user_question invoke_subagent read_url_content", AgentKind::antigravity_cli},
    {file, "create str_replace_editor view", AgentKind::copilot_cli},
    {search_list, "rg", AgentKind::copilot_cli},
    {file, "applypatch create", AgentKind::droid},
    {file, "search_replace", AgentKind::grok},
    {non_file, "run_terminal_command", AgentKind::grok},
    {file, "add_memory edit_memory read_memory", AgentKind::muse},
    {non_file, "monitor", AgentKind::muse},
    {file, "editor read_files replace_in_file", AgentKind::cline},
    {search_list, "search_codebase", AgentKind::cline},
    {non_file, "ask_question execute_command fetch_web_content run_commands skills submit_and_exit use_skill",
     AgentKind::cline},
};

}  // namespace

const record::Names& names_of(ToolFamily) {
  // Built at the first call and shared by all later ones; the argument only selects the overload.
  static const record::Names names(
      "ToolFamily",
      {{file, "file"}, {search_list, "search-list"}, {non_file, "non-file"}, {unknown, "unknown"}});
  return names;
}

// A name listed for one agent only stays unknown with the others: "rg" is a search for copilot_cli
// alone.
ToolFamily tool_family(AgentKind agent, std::string_view tool) {
  const std::string name = text::ascii_lower(tool);
  for (const Tools& tools : known_tools)
    if ((!tools.agent || tools.agent == agent) &&
        std::ranges::count(text::split(tools.names, ' '), name) > 0)
      return tools.family;
  return unknown;
}

bool runs_agent(std::string_view tool) {
  const std::string name = text::ascii_lower(tool);
  constexpr std::string_view names =
      "agent agentoutput codebase_investigator delegate_task send_input spawn_agent task taskoutput wait wait_agent";
  // Whole names are compared, except that "subagent" may stand anywhere, as in "invoke_subagent".
  return std::ranges::count(text::split(names, ' '), name) > 0 || name.find("subagent") != name.npos;
}

bool shows_open_file(std::string_view tool) {
  // Parts of names are enough here: "get_selected_text" counts because of "selected_text", and so
  // does any name with "selection" in it.
  const std::string name = text::ascii_lower(tool);
  return std::ranges::any_of(text::split("in_editor active_file current_file open_file selected_text selection", ' '),
                             [&](std::string_view part) { return name.find(part) != name.npos; });
}

}  // namespace orvane::capture
