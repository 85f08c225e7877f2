#include "core/capture/tool_family.h"

#include <optional>
#include <unordered_map>

#include "base/text.h"

namespace orvane::capture {
namespace {

using enum ToolFamily;
using Families = std::unordered_map<std::string_view, ToolFamily>;

const Families& common_tools() {
  static const Families tools = [] {
    Families result;
    for (const char* name : {"apply_patch",
                             "create_file",
                             "delete_file",
                             "edit",
                             "edit_file",
                             "fs_read",
                             "fs_write",
                             "move_file",
                             "multi_edit",
                             "multi_replace_file_content",
                             "multiedit",
                             "notebook_edit",
                             "notebookedit",
                             "patch",
                             "read",
                             "read_file",
                             "read_many_files",
                             "remove",
                             "rename_file",
                             "replace",
                             "replace_all",
                             "replace_file_content",
                             "view_file",
                             "write",
                             "write_file",
                             "write_to_file"})
      result.emplace(name, file);
    for (const char* name : {"find", "find_by_name", "glob", "grep", "grep_search", "list",
                             "list_dir", "list_directory", "list_files", "ls", "read_dir", "search",
                             "search_file_content", "search_files"})
      result.emplace(name, search_list);
    for (const char* name : {"bash",
                             "browser_exec",
                             "browser_navigate",
                             "delegate_task",
                             "exec",
                             "exec_command",
                             "execute",
                             "execute_bash",
                             "execute_cmd",
                             "execute_code",
                             "manage_subagents",
                             "manage_task",
                             "powershell",
                             "pwsh",
                             "run_code",
                             "run_command",
                             "run_shell_command",
                             "search_web",
                             "shell",
                             "shell_command",
                             "terminal",
                             "web_extract",
                             "web_fetch",
                             "web_search"})
      result.emplace(name, non_file);
    return result;
  }();
  return tools;
}

// Names that mean something else, or nothing, with other agents.
const Families& tools_of(AgentKind agent) {
  static const std::unordered_map<AgentKind, Families> tools = {
      {AgentKind::antigravity_cli,
       {{"ask_question", non_file},
        {"ask_user_question", non_file},
        {"invoke_subagent", non_file},
        {"read_url_content", non_file}}},
      {AgentKind::copilot_cli,
       {{"create", file}, {"rg", search_list}, {"str_replace_editor", file}, {"view", file}}},
      {AgentKind::droid, {{"applypatch", file}, {"create", file}}},
      {AgentKind::muse,
       {{"add_memory", file}, {"edit_memory", file}, {"monitor", non_file}, {"read_memory", file}}},
      {AgentKind::cline,
       {{"ask_question", non_file},
        {"editor", file},
        {"execute_command", non_file},
        {"fetch_web_content", non_file},
        {"read_files", file},
        {"replace_in_file", file},
        {"run_commands", non_file},
        {"search_codebase", search_list},
        {"skills", non_file},
        {"submit_and_exit", non_file},
        {"use_skill", non_file}}},
  };
  static const Families none;
  const auto found = tools.find(agent);
  return found == tools.end() ? none : found->second;
}

}  // namespace

const record::Names& names_of(ToolFamily) {
  static const record::Names names(
      "ToolFamily",
      {{file, "file"}, {search_list, "search-list"}, {non_file, "non-file"}, {unknown, "unknown"}});
  return names;
}

ToolFamily tool_family(AgentKind agent, std::string_view tool) {
  const std::string name = text::ascii_lower(tool);
  for (const Families* families : {&tools_of(agent), &common_tools()})
    if (const auto found = families->find(name); found != families->end()) return found->second;
  return unknown;
}

}  // namespace orvane::capture
