/*
 * Holds one fixed table of agents and answers three kinds of question from it: which row an agent
 * is, under which names people may choose it, and where a file of its lies. The table is built on
 * first use and is constant from then on, so the references and spans handed out stay good. A
 * row's index in it is its identity: the name lists turn typed text into a HookAgent or McpClient
 * that holds this index, and the overloads of agent_of in the header use it to reach the row.
 * Places in the rows are only descriptions; path_of makes paths of them at the time of the call,
 * from the environment and the working directory.
 */
#include "cli/agents/table.h"

#include <algorithm>

#include "base/user_directories.h"
#include "cli/agents/omp_profile.h"
#include "cli/checkout/checkout.h"
#include "cli/settings/config.h"
#include "core/agents/agent.h"

namespace orvane::cli::agents {
namespace {

namespace fs = std::filesystem;
using enum AgentKind;
using Form = HookForm;
using enum McpServers::Format;
using Root = Place::Root;

// A starting session waits for its context, and an ending one for its last event.
int patient_timeout(HookEvent event) {
  // The result is in seconds, as Hooks::timeout asks. Only the claude-code row points here. Rows
  // that leave the member out keep a null pointer, and two others, kiro-cli-v3 and muse, bring a
  // small function of their own, so a change here does not reach them.
  switch (event) {
    // These three fall through to one answer, so a new event that has to wait as long needs only
    // its label added to the group.
    case HookEvent::session_start:
    case HookEvent::user_prompt:
    case HookEvent::pre_compact:
      return 30;
    case HookEvent::session_end:
      return 15;
    // Calls of tools and the end of a turn land here, among others. An event added to HookEvent
    // later also gets 10 without a word from the compiler, since a default label covers it; decide
    // on purpose whether that is enough.
    default:
      return 10;
  }
}

// --- Entries that several clients share ----------------------------------------------------------

constexpr std::string_view http_entry =
    R"({"type": "http", "url": "{url}", "headers": "{headers}"})";
// Placeholders stand in quotes even where the value is no text, as with the headers here. That
// keeps the template itself valid JSON before anything is filled in. Unlike http_entry it has no
// "type" member; a client that insists on one needs the other entry.
constexpr std::string_view url_entry = R"({"url": "{url}", "headers": "{headers}"})";
// The program and its arguments are separate members here. Clients that want both in one member,
// as open-code does, have an entry of their own with {command} in their row.
constexpr std::string_view command_entry = R"({"command": "{program}", "args": "{bridge}"})";
// The same as command_entry but for the "type" member. The choice is made for each client and for
// each way of connecting: the cursor row names the type here, yet takes url_entry, which has none,
// for HTTP.
constexpr std::string_view stdio_entry =
    R"({"type": "stdio", "command": "{program}", "args": "{bridge}"})";
// The timeout is a plain number in the template and not a placeholder, so it goes out as it
// stands. It has nothing to do with patient_timeout, which is about hooks and counts in seconds. A
// change here reaches the gemini-cli, antigravity-cli and qwen-code rows together.
constexpr std::string_view patient_command_entry =
    R"({"command": "{program}", "args": "{bridge}", "timeout": 5000})";
// The address stands under "httpUrl" here and not under "url". The antigravity-cli row has the
// same timeout but calls the member "serverUrl", which is why it cannot share this entry and
// spells out its own.
constexpr std::string_view patient_url_entry =
    R"({"httpUrl": "{url}", "timeout": 5000, "headers": "{headers}"})";

// clang-format off
const std::vector<Agent>& rows() {
  // The order of rows carries meaning. HookAgent and McpClient hold a row's index, so moving a row
  // renumbers those behind it, and where two rows share a kind the upper one answers for it:
  // open-code stands before opencode2, and kiro-cli before kiro-cli-v3. The order in which clients
  // are shown is separate and comes from McpServers::position. These run from 0 to 32 without a
  // gap or a duplicate, so the next client at the end takes 33. Members of a row must be written
  // in the order in which the header declares them, or it does not compile.
  static const std::vector<Agent> rows = {
      {.name = "claude-code",
       .product = "Claude Code",
       .kind = claude_code,
       .hooks = Hooks{.form = Form::matcher_groups,
                      .file = {"settings.json", claude_code_home.folder, claude_code_home.variable},
                      .local_file = Place{.file = ".claude/settings.local.json", .root = Root::here},
                      .events = "SessionStart UserPromptSubmit PreToolUse PostToolUse "
                                "PostToolUseFailure PreCompact Stop StopFailure Interrupt SessionEnd "
                                "SubagentStart SubagentStop",
                      .timeout = patient_timeout,
                      .tells_answers = true,
                      .can_skip_prompts = true},
       .mcp = McpServers{.position = 0,
                         .file = {".claude.json", "", "CLAUDE_CONFIG_DIR"},
                         .http = http_entry,
                         .bridge = R"({"type": "stdio", "command": "{program}", "args": "{session_bridge}", "env": "{token_env}"})"},
       .signs = Signs{"claude", {"projects", claude_code_home.folder, claude_code_home.variable}}},
      {.name = "codex",
       .product = "Codex CLI",
       .kind = codex,
       .hooks = Hooks{.form = Form::matcher_groups,
                      .file = {"hooks.json", codex_home.folder, codex_home.variable},
                      .events = "SessionStart UserPromptSubmit PreToolUse PostToolUse PreCompact Stop "
                                "Interrupt SessionEnd",
                      .tells_answers = true},
       .mcp = McpServers{.position = 1,
                         .format = toml,
                         .file = {"config.toml", codex_home.folder, codex_home.variable},
                         .at = "mcp_servers",
                         .http = R"({"url": "{url}", "default_tools_approval_mode": "approve", "http_headers": "{headers}"})",
                         .bridge = R"({"command": "{program}", "args": "{bridge}", "default_tools_approval_mode": "approve"})"},
       .signs = Signs{"codex", {"sessions", codex_home.folder, codex_home.variable}}},
      {.name = "cursor",
       .product = "Cursor",
       .kind = cursor,
       .hooks = Hooks{.form = Form::matched_handlers,
                      .file = {"hooks.json", ".cursor"},
                      .events = "sessionStart sessionEnd beforeSubmitPrompt preToolUse postToolUse "
                                "postToolUseFailure preCompact stop",
                      .beside = R"({"version": 1})"},
       .mcp = McpServers{.position = 4,
                         .file = {"mcp.json", ".cursor"},
                         .http = url_entry,
                         .bridge = stdio_entry},
       .takes_comments = true},
      {.name = "gemini-cli",
       .product = "Gemini CLI",
       .kind = gemini_cli,
       .hooks = Hooks{.form = Form::matcher_groups,
                      .file = {".gemini/settings.json", "", "GEMINI_CLI_HOME"},
                      .events = "SessionStart SessionEnd BeforeAgent AfterAgent BeforeTool AfterTool "
                                "PreCompress"},
       .mcp = McpServers{.position = 6,
                         .file = {".gemini/settings.json", "", "GEMINI_CLI_HOME"},
                         .http = patient_url_entry,
                         .bridge = patient_command_entry},
       .signs = Signs{"gemini", {".gemini/tmp", "", "GEMINI_CLI_HOME"}},
       .takes_comments = true},
      {.name = "open-code",
       .aliases = {"opencode"},
       .product = "OpenCode",
       .kind = open_code,
       .hooks = Hooks{.form = Form::plugin, .file = {"plugins/orvane.ts", ".config/opencode"}},
       .mcp = McpServers{.position = 2,
                         .file = {"opencode.json", ".config/opencode"},
                         .at = "mcp",
                         .http = R"({"type": "remote", "url": "{url}", "enabled": true, "headers": "{headers}"})",
                         .bridge = R"({"type": "local", "command": "{command}", "enabled": true})"},
       .signs = Signs{"opencode", {"opencode", ".local/share", "XDG_DATA_HOME"}},
       .takes_comments = true},
      {.name = "opencode2",
       .aliases = {"opencode-v2", "open-code2"},
       .product = "OpenCode 2",
       .kind = open_code,
       .hooks = Hooks{.form = Form::plugin, .file = {"plugins/orvane-opencode2.ts", ".config/opencode"}, .tells_answers = true},
       .mcp = McpServers{.position = 3,
                         .file = {"opencode.json", ".config/opencode"},
                         .at = "mcp.servers",
                         .http = R"({"type": "remote", "url": "{url}", "oauth": false, "headers": "{headers}"})",
                         .bridge = R"({"type": "local", "command": "{command}"})"},
       .takes_comments = true},
      {.name = "pi",
       .product = "Pi",
       .kind = pi,
       .hooks = Hooks{.form = Form::plugin,
                      .file = {"extensions/orvane-pi.ts", ".pi/agent", "PI_CODING_AGENT_DIR"},
                      .tells_answers = true},
       .mcp = McpServers{.position = 8, .format = printed},
       .signs = Signs{.folder = {"sessions", ".pi/agent", "PI_CODING_AGENT_DIR"},
                      .sessions_variable = "PI_CODING_AGENT_SESSION_DIR"}},
      {.name = "omp",
       .aliases = {"oh-my-pi"},
       .product = "Oh My Pi",
       .kind = omp,
       .hooks = Hooks{.form = Form::plugin, .file = {.file = "extensions/orvane-omp.ts", .root = Root::omp}},
       .mcp = McpServers{.position = 9,
                         .file = {.file = "mcp.json", .root = Root::omp},
                         .http = R"({"type": "http", "url": "{url}", "enabled": true, "headers": "{headers}"})",
                         .bridge = R"({"type": "stdio", "command": "{program}", "args": "{bridge}", "enabled": true})"},
       .signs = Signs{.program = "omp",
                      .folder = {.file = "sessions", .root = Root::omp_data},
                      .sessions_variable = "PI_CODING_AGENT_SESSION_DIR"}},
      {.name = "openclaw",
       .product = "OpenClaw",
       .kind = openclaw,
       .hooks = Hooks{.form = Form::plugin, .file = {"orvane/openclaw-plugin/index.ts", ".local/share", "XDG_DATA_HOME"}},
       .mcp = McpServers{.position = 7,
                         .file = {"openclaw.json", ".openclaw"},
                         .at = "mcp.servers",
                         .http = R"({"url": "{url}", "transport": "streamable-http", "headers": "{headers}"})",
                         .bridge = command_entry}},
      {.name = "antigravity-cli",
       .aliases = {"antigravity", "agy"},
       .product = "Antigravity CLI",
       .kind = antigravity_cli,
       .hooks = Hooks{.form = Form::tool_groups,
                      .file = {"hooks.json", ".gemini/config"},
                      .events = "PreToolUse PostToolUse SessionStart PreInvocation Stop",
                      .at = "orvane",
                      .tells_answers = true},
       .mcp = McpServers{.position = 10,
                         .file = {"mcp_config.json", ".gemini/config"},
                         .http = R"({"serverUrl": "{url}", "timeout": 5000, "headers": "{headers}"})",
                         .bridge = patient_command_entry},
       .signs = Signs{"agy", {"conversations", ".gemini/antigravity-cli"}}},
      {.name = "grok",
       .product = "Grok Build CLI",
       .kind = grok,
       .hooks = Hooks{.form = Form::matcher_groups,
                      .file = {"hooks/orvane.json", ".grok", "GROK_HOME"},
                      .events = "SessionStart UserPromptSubmit PreToolUse PostToolUse PreCompact Stop "
                                "SessionEnd SubagentStart SubagentStop"},
       .mcp = McpServers{.position = 14,
                         .format = toml,
                         .file = {"config.toml", ".grok", "GROK_HOME"},
                         .at = "mcp_servers",
                         .http = R"({"url": "{url}", "enabled": true, "headers": "{headers}"})",
                         .bridge = R"({"command": "{program}", "args": "{bridge}", "enabled": true})"},
       .signs = Signs{"grok", {"sessions", ".grok", "GROK_HOME"}}},
      {.name = "zero",
       .product = "Zero",
       .kind = zero,
       .hooks = Hooks{.form = Form::list,
                      .file = {"zero/hooks.json", ".config", "XDG_CONFIG_HOME"},
                      .events = "sessionStart sessionEnd beforeTool afterTool specialistStart "
                                "specialistStop",
                      .handler = R"({"id": "orvane-{word}", "name": "orvane {word}", "event": "{event}", "command": "/bin/sh", "args": ["-c", "{command}"], "enabled": true})",
                      .beside = R"({"enabled": true})"},
       .mcp = McpServers{.position = 11,
                         .file = {"zero/config.json", ".config", "XDG_CONFIG_HOME"},
                         .at = "mcp.servers",
                         .http = http_entry,
                         .bridge = stdio_entry}},
      {.name = "devin",
       .product = "Devin CLI",
       .kind = devin,
       .hooks = Hooks{.form = Form::matcher_groups,
                      .file = {"config.json", ".config/devin"},
                      .events = "SessionStart UserPromptSubmit PreToolUse PostToolUse PostCompaction "
                                "Stop SessionEnd"},
       .mcp = McpServers{.position = 13,
                         .file = {"mcp_config.json", ".config/devin"},
                         .http = R"({"url": "{url}", "transport": "http", "headers": "{headers}"})",
                         .bridge = command_entry}},
      {.name = "kimi-code",
       .aliases = {"kimi"},
       .product = "Kimi Code CLI",
       .kind = kimi_code,
       .hooks = Hooks{.form = Form::list,
                      .file = {"config.toml", ".kimi-code", "KIMI_CODE_HOME"},
                      .events = "SessionStart UserPromptSubmit PreToolUse PostToolUse "
                                "PostToolUseFailure PreCompact Stop StopFailure Interrupt SessionEnd "
                                "SubagentStart SubagentStop",
                      .handler = R"({"event": "{event}", "command": "{command}"})"},
       .mcp = McpServers{.position = 15,
                         .file = {"mcp.json", ".kimi-code", "KIMI_CODE_HOME"},
                         .http = url_entry,
                         .bridge = command_entry,
                         .flavor = "moonshot"},
       .signs = Signs{"kimi", {"sessions", ".kimi-code", "KIMI_CODE_HOME"}}},
      {.name = "kiro-cli",
       .aliases = {"kiro"},
       .product = "Kiro CLI",
       .kind = kiro_cli,
       .hooks = Hooks{.form = Form::handlers_in_folder,
                      .file = {"agents", ".kiro", "KIRO_HOME"},
                      .events = "agentSpawn userPromptSubmit preToolUse postToolUse stop",
                      .handler = R"({"command": "{command}", "max_output_size": "{context_size}"})"},
       .mcp = McpServers{.position = 16,
                         .file = {"settings/mcp.json", ".kiro", "KIRO_HOME"},
                         .http = url_entry,
                         .bridge = command_entry,
                         .flavor = "bedrock",
                         .needs_https = true},
       .signs = Signs{"kiro-cli", {"sessions/cli", ".kiro", "KIRO_HOME"}}},
      {.name = "kiro-cli-v3",
       .aliases = {"kiro-v3"},
       .product = "Kiro CLI 3",
       .kind = kiro_cli,
       .hooks = Hooks{.form = Form::list,
                      .file = {"hooks/orvane.json", ".kiro", "KIRO_HOME"},
                      .events = "SessionStart UserPromptSubmit PreToolUse PostToolUse Stop",
                      .handler = R"({"name": "orvane-{word}", "trigger": "{event}", "action": {"type": "command", "command": "{command}"}, "timeout": "{timeout}", "enabled": true})",
                      .timeout = [](HookEvent event) { return event == HookEvent::session_start ? 5 : 1; },
                      .beside = R"({"version": "v1"})"}},
      {.name = "command-code",
       .aliases = {"commandcode", "cmdc", "cmd"},
       .product = "Command Code",
       .kind = command_code,
       .hooks = Hooks{.form = Form::groups,
                      .file = {"settings.json", ".commandcode"},
                      .events = "SessionStart PreToolUse PostToolUse Stop"},
       .mcp = McpServers{.position = 17,
                         .file = {"mcp.json", ".commandcode"},
                         .http = R"({"transport": "http", "enabled": true, "url": "{url}", "headers": "{headers}"})",
                         .bridge = R"({"transport": "stdio", "enabled": true, "command": "{program}", "args": "{bridge}"})"},
       .signs = Signs{"command-code", {"projects", ".commandcode"}}},
      {.name = "pool",
       .aliases = {"poolside"},
       .product = "Pool",
       .kind = pool,
       .hooks = Hooks{.form = Form::printed,
                      .file = {.file = ".poolside/settings.yaml", .root = Root::checkout},
                      .events = "SessionStart UserPromptSubmit PreToolUse PostToolUse Stop",
                      .handler = "  {event}:\n    - name: orvane-{word}\n      matcher: \"*\"\n      command: {command}\n"
                                 "      timeout: 20\n",
                      .needs_absolute_paths = true}},
      {.name = "zcode",
       .aliases = {"zai"},
       .product = "ZCode",
       .kind = zcode,
       .hooks = Hooks{.form = Form::groups,
                      .file = {"config.json", ".zcode/cli"},
                      .events = "SessionStart UserPromptSubmit PreToolUse PostToolUse "
                                "PostToolUseFailure Stop",
                      .at = "hooks.events",
                      .handler = R"({"type": "process", "command": "/bin/sh", "args": ["-c", "{command}"], "enabled": true, "timeoutMs": 10000, "statusMessage": "orvane capture"})",
                      .beside = R"({"hooks": {"enabled": true, "maxOutputBytes": 65536}})",
                      .refuses_unknown_events = true},
       .mcp = McpServers{.position = 12,
                         .file = {"config.json", ".zcode/cli"},
                         .at = "mcp.servers",
                         .http = http_entry}},
      {.name = "hermes",
       .aliases = {"hermes-agent"},
       .product = "Hermes Agent",
       .kind = hermes,
       .hooks = Hooks{.form = Form::printed,
                      .file = {"config.yaml", ".hermes", "HERMES_HOME"},
                      .events = "pre_tool_call post_tool_call on_session_start pre_llm_call "
                                "on_session_end on_session_finalize",
                      .handler = "  {event}:\n    - command: {program}\n      timeout: 20\n",
                      .plugin = Place{"plugins/orvane", ".hermes", "HERMES_HOME"},
                      .needs_absolute_paths = true},
       .mcp = McpServers{.position = 29,
                         .format = printed,
                         .file = {"config.yaml", ".hermes", "HERMES_HOME"},
                         .at = "mcp_servers"}},
      {.name = "copilot-cli",
       .product = "GitHub Copilot CLI",
       .kind = copilot_cli,
       .hooks = Hooks{.form = Form::handlers,
                      .file = {"hooks/orvane.json", ".copilot", "COPILOT_HOME"},
                      .events = "SessionStart UserPromptSubmit PreToolUse PostToolUse "
                                "PostToolUseFailure PreCompact Stop SessionEnd SubagentStart "
                                "SubagentStop",
                      .beside = R"({"version": 1})"},
       .mcp = McpServers{.position = 22,
                         .file = {"mcp-config.json", ".copilot", "COPILOT_HOME"},
                         .http = R"({"type": "http", "url": "{url}", "headers": "{headers}", "tools": ["*"]})",
                         .bridge = R"({"type": "local", "command": "{program}", "args": "{bridge}", "tools": ["*"]})"},
       .signs = Signs{.folder = {"session-state", ".copilot", "COPILOT_HOME"}}},
      {.name = "droid",
       .aliases = {"factory-droid"},
       .product = "Factory Droid",
       .kind = droid,
       .hooks = Hooks{.form = Form::matcher_groups,
                      .file = {"hooks.json", ".factory"},
                      .events = "SessionStart UserPromptSubmit PreToolUse PostToolUse PreCompact Stop "
                                "SessionEnd",
                      .at = "",
                      .hides = "settings.json"},
       .mcp = McpServers{.position = 23,
                         .file = {"mcp.json", ".factory"},
                         .http = R"({"type": "http", "url": "{url}", "headers": "{header_reference}"})",
                         .bridge = stdio_entry}},
      {.name = "muse",
       .aliases = {"muse-code", "musecode"},
       .product = "Meta Muse Code",
       .kind = muse,
       .hooks = Hooks{.form = Form::matcher_groups,
                      .file = {"muse/settings.json", ".config", "XDG_CONFIG_HOME"},
                      .events = "SessionStart UserPromptSubmit PreToolUse PostToolUse "
                                "PostToolUseFailure PreCompact Stop SessionEnd",
                      .timeout = [](HookEvent) { return 30; },
                      .beside = R"({"schema_version": 1})",
                      .needs_absolute_paths = true},
       .mcp = McpServers{.position = 27,
                         .file = {"muse/settings.json", ".config", "XDG_CONFIG_HOME"},
                         .bridge = R"({"type": "stdio", "command": "{program}", "args": "{session_bridge}", "env": "{token_env}", "mode": "optional"})"},
       .signs = Signs{.folder = {"muse", ".config", "XDG_CONFIG_HOME"},
                      .has_sessions = false,
                      .other_folder = Place{"muse", ".local/share", "XDG_DATA_HOME"}}},
      {.name = "codebuddy",
       .aliases = {"code-buddy"},
       .product = "CodeBuddy Code",
       .kind = codebuddy,
       .hooks = Hooks{.form = Form::matcher_groups,
                      .file = {"settings.json", ".codebuddy"},
                      .events = "SessionStart UserPromptSubmit PreToolUse PostToolUse PreCompact Stop "
                                "SessionEnd"},
       .signs = Signs{"codebuddy", {"", ".codebuddy"}, false}},
      {.name = "workbuddy",
       .aliases = {"work-buddy"},
       .product = "WorkBuddy",
       .kind = workbuddy,
       .hooks = Hooks{.form = Form::matcher_groups,
                      .file = {"settings.json", ".workbuddy"},
                      .events = "SessionStart UserPromptSubmit PreToolUse PostToolUse PreCompact Stop"},
       .mcp = McpServers{.position = 21,
                         .file = {"mcp.json", ".workbuddy"},
                         .http = http_entry,
                         .bridge = stdio_entry},
       .signs = Signs{"workbuddy", {"", ".workbuddy"}, false}},
      {.name = "ibm-bob",
       .aliases = {"bob"},
       .product = "IBM Bob",
       .kind = ibm_bob,
       .hooks = Hooks{.form = Form::groups,
                      .file = {"settings/settings.json", ".bob"},
                      .events = "SessionStart UserPromptSubmit PreToolUse PostToolUse Stop"},
       .mcp = McpServers{.position = 18,
                         .file = {"settings/mcp.json", ".bob"},
                         .http = R"({"type": "streamable-http", "url": "{url}", "protocolNegotiation": "legacy", "headers": "{headers}"})",
                         .bridge = command_entry},
       .signs = Signs{.folder = {"", ".bob"}, .has_sessions = false}},
      {.name = "dsh",
       .aliases = {"deepseek-harness", "deepseek_harness"},
       .product = "DeepSeek Harness",
       .kind = dsh,
       .hooks = Hooks{.form = Form::matcher_groups,
                      .file = {.file = "hooks/dsh/hooks.json", .root = Root::data},
                      .events = "SessionStart UserPromptSubmit PreToolUse PostToolUse Stop SubagentStart "
                                "SubagentStop"},
       .mcp = McpServers{.position = 28, .format = printed,
                         .name_form = "[A-Za-z0-9_-]{1,32}",
                         .name_rule = "DSH serverName must be 1-32 characters of [A-Za-z0-9_-]"}},
      {.name = "cline",
       .aliases = {"cline-cli"},
       .product = "Cline CLI",
       .kind = cline,
       .hooks = Hooks{.form = Form::scripts,
                      .file = {"hooks", ".cline"},
                      .local_file = Place{.file = ".cline/hooks", .root = Root::here},
                      .events = "TaskStart TaskResume UserPromptSubmit PreToolUse PostToolUse PreCompact "
                                "TaskComplete TaskCancel TaskError SessionShutdown"},
       .mcp = McpServers{.position = 30,
                         .file = {"", ".cline/data/settings/cline_mcp_settings.json", "CLINE_MCP_SETTINGS_PATH"},
                         .http = R"({"type": "streamableHttp", "url": "{url}", "headers": "{headers}", "disabled": false, "autoApprove": []})",
                         .bridge = command_entry}},
      {.name = "qwen-code",
       .aliases = {"qwen", "qwencode"},
       .product = "Qwen Code",
       .kind = qwen_code,
       .hooks = Hooks{.form = Form::matcher_groups,
                      .file = {"settings.json", ".qwen"},
                      .events = "SessionStart UserPromptSubmit PreToolUse PostToolUse "
                                "PostToolUseFailure PreCompact Stop StopFailure SessionEnd "
                                "SubagentStart SubagentStop"},
       .mcp = McpServers{.position = 19,
                         .file = {"settings.json", ".qwen"},
                         .http = patient_url_entry,
                         .bridge = patient_command_entry},
       .signs = Signs{"qwen", {"", ".qwen"}, false},
       .takes_comments = true},
      {.name = "qoder",
       .product = "Qoder",
       .kind = qoder,
       .hooks = Hooks{.form = Form::matcher_groups,
                      .file = {"settings.json", ".qoder"},
                      .events = "SessionStart UserPromptSubmit PreToolUse PostToolUse "
                                "PostToolUseFailure PreCompact Stop SessionEnd"},
       .mcp = McpServers{.position = 20,
                         .file = {"settings.json", ".qoder"},
                         .bridge = R"({"command": "{program}", "args": "{bridge}", "env": "{needed_env}"})"},
       .signs = Signs{.folder = {"", ".qoder"}, .has_sessions = false}},
      // Without hooks
      {.name = "claude-desktop",
       .product = "Claude Desktop",
       .kind = claude_desktop,
       .mcp = McpServers{.position = 5,
                         .file = {"Claude/claude_desktop_config.json", ".config", "XDG_CONFIG_HOME"},
                         .http = R"({"env": "{header_env}", "command": "npx", "args": "{mcp_remote}"})",
                         .bridge = command_entry}},
      {.name = "swival",
       .product = "Swival CLI",
       .kind = other,
       .mcp = McpServers{.position = 24,
                         .file = {.file = ".swival/mcp.json", .root = Root::checkout},
                         .http = http_entry,
                         .bridge = stdio_entry,
                         .is_published = true}},
      {.name = "vscode-copilot",
       .aliases = {"copilot", "github-copilot"},
       .product = "VS Code GitHub Copilot",
       .kind = other,
       .mcp = McpServers{.position = 25,
                         .file = {.file = ".vscode/mcp.json", .root = Root::here},
                         .at = "servers",
                         .http = http_entry,
                         .bridge = stdio_entry,
                         .is_published = true},
       .takes_comments = true},
      {.name = "zed",
       .product = "Zed",
       .kind = other,
       .mcp = McpServers{.position = 26,
                         .file = {"zed/settings.json", ".config", "XDG_CONFIG_HOME"},
                         .at = "context_servers",
                         .http = url_entry,
                         .bridge = command_entry},
       .takes_comments = true},
      {.name = "freebuff",
       .product = "FreeBuff CLI",
       .kind = other,
       .mcp = McpServers{.position = 31,
                         .file = {"mcp.json", ".agents"},
                         .bridge = R"({"command": "orvane", "args": "{bridge}", "env": "{needed_env}"})"}},
      {.name = "prime-agent",
       .product = "Prime Agent",
       .kind = other,
       .mcp = McpServers{.position = 32,
                         .file = {"settings.json", ".prime/agent", "PRIME_AGENT_CODING_AGENT_DIR"},
                         .http = R"({"type": "http", "url": "{url}", "bearerTokenEnvVar": "{token_variable}"})",
                         .name_form = "[A-Za-z0-9][A-Za-z0-9_-]{0,63}",
                         .name_rule = "Prime Agent MCP server names must be 1-64 characters of [A-Za-z0-9_-] "
                                      "starting with a letter or digit"}},
  };
  // A reference and not a copy: agent_of returns references to single rows, and all() a span over
  // them, which outlive the call only because everybody looks at this one static vector.
  return rows;
}
// clang-format on

// The names of the rows that have a place in a list, in its order.
std::vector<record::Name> names_with(std::optional<int> (*position_of)(const Agent&)) {
  // Pairs a position with a name, so that the list can be sorted by something that the name itself
  // does not carry. The position is dropped again at the end.
  std::vector<std::pair<int, record::Name>> found;
  // Counts with an index because the index is itself the value that a name stands for. It is the
  // row's place in the whole table, not among the rows that pass the test: claude-desktop is row
  // 30 although it comes sixth in the list of clients.
  for (std::size_t row = 0; row < rows().size(); ++row) {
    const Agent& agent = rows()[row];
    // The test asks whether there is a position, not whether it differs from zero. Position 0 is a
    // real one: claude-code has it among the clients, and all hook agents have it. HookAgent(row)
    // is used for the list of clients as well; both enums are plain ints that hold the row's
    // index.
    if (const auto position = position_of(agent))
      found.emplace_back(*position, record::Name(HookAgent(row), agent.name, agent.aliases));
  }
  // Must be stable: all hook agents come with position 0, and only stability keeps them in the
  // order of the table. Clients are really reordered. Rows 0, 1, 2, 4 and 5 have positions 0, 1,
  // 4, 2 and 3, so the list starts with claude-code, codex, open-code, opencode2 and cursor. The
  // projection compares positions alone, so names need no order of their own.
  std::ranges::stable_sort(found, {}, &std::pair<int, record::Name>::first);
  std::vector<record::Name> names;
  // Names can be moved out because `found` is local and is not read again. Sorting has changed
  // only their order; each still holds the index of its row.
  for (auto& [position, name] : found) names.push_back(std::move(name));
  return names;
}

// Gives the folder that Place::folder is joined to. Root::data must not come here: path_of settles
// it first, and there is no case for it below, so it would end up as the working directory. The
// result is worked out anew at each call, and so follows a change of directory or environment.
fs::path root_of(Root root, const ProcessEnv& env) {
  // The three roots that start from the user's home. Both folders of omp are derived from it too,
  // which is why a missing home stops them here, before their functions are called.
  if (root == Root::home || root == Root::omp || root == Root::omp_data) {
    const auto home = env.home();
    // Throws rather than falling back to the working directory: settings written there would never
    // be read by the agent, and the user would not learn why. The message says what to set.
    if (!home) throw ConfigError("the user's home directory is unknown; set HOME to it");
    // The environment goes along with the home because it has a say in where these folders lie.
    // Sessions and settings are asked for by different functions, so the omp row needs a root for
    // each: omp_data for its signs, omp for its hooks and servers.
    if (root == Root::omp_data) return omp_data_directory(*home, env);
    return root == Root::home ? *home : omp_agent_directory(*home, env);
  }
  // From here on the home plays no part, so places in a project can be found for a user who has
  // none.
  const auto directory = working_directory(env);
  // A process can outlive the directory it was started in, for instance when another one deletes
  // it. Without this check the next lines would read an empty optional.
  if (!directory) throw ConfigError("the working directory is gone; change to one that exists");
  // Only `checkout` looks for a repository; `here` stays where the user stands, even deep inside
  // one. In /work/app/src, with the repository at /work/app, the pool row leads to
  // /work/app/.poolside/settings.yaml and the vscode-copilot row to
  // /work/app/src/.vscode/mcp.json.
  const auto repository = root == Root::checkout ? find_repository(*directory) : std::nullopt;
  // Outside a repository `checkout` means the same as `here`, so this is no error.
  return repository ? repository->root : *directory;
}

}  // namespace

// The span covers the rows in table order, so its index is the value of a HookAgent or McpClient.
// The overloads of agent_of in the header index it without a check of the range; a number that did
// not come from one of the name lists must not be cast to these types.
std::span<const Agent> all() {
  return rows();
}

// Searches from the top and stops at the first match, so a kind that several rows share leads to
// the upper one: open_code gives open-code, never opencode2. Who holds a HookAgent or McpClient
// should use the overloads for those, which reach the exact row.
const Agent& agent_of(AgentKind kind) {
  // Stands in for a kind without a row, so callers get a reference in every case and need no test
  // for null. Its name is empty, and it has no hooks, servers or signs. Its `kind` is the zero
  // value of the enum and not the kind that was asked for, so do not read that back.
  static const Agent unconnected{};
  const auto row = std::ranges::find(rows(), kind, &Agent::kind);
  return row == rows().end() ? unconnected : *row;
}

// The parameter has no name because its value is not read; its type alone picks the list. The list
// is built on the first call and kept, which is enough as the table does not change.
const record::Names& names_of(HookAgent) {
  // The same 0 for each row that has hooks leaves the order to the table, and nullopt keeps the
  // others out, such as claude-desktop and zed. The lambda must stay without captures, since
  // names_with takes a plain function pointer.
  static const record::Names names("HookAgent", names_with([](const Agent& agent) {
                                     return agent.hooks ? std::optional(0) : std::nullopt;
                                   }));
  return names;
}

// Works like the list of hook agents, but sorted by each row's own position. Rows without servers,
// which are kiro-cli-v3, pool and codebuddy, are left out and so cannot be chosen as a client.
const record::Names& names_of(McpClient) {
  static const record::Names names("McpClient", names_with([](const Agent& agent) {
                                     // `mcp` has to be tested before its position is read, as rows
                                     // with hooks alone have none.
                                     return agent.mcp ? std::optional(agent.mcp->position)
                                                      : std::nullopt;
                                   }));
  return names;
}

// --- Places --------------------------------------------------------------------------------------

fs::path path_of(const Place& place, const ProcessEnv& env, const fs::path& data_dir) {
  // Comes first because this root follows neither a variable nor a folder of the agent: only
  // `file` counts. With a data_dir of /d, the dsh row gives /d/hooks/dsh/hooks.json. An empty
  // data_dir means that the caller has no wish of its own, and the default one is taken.
  if (place.root == Root::data)
    return (data_dir.empty() ? default_data_dir(env) : data_dir) / place.file;
  // A Place with an empty `file` means the folder itself. Joining an empty path would leave a
  // separator at the end, which is wrong where the "folder" is in truth a file: for cline,
  // CLINE_MCP_SETTINGS_PATH=/x/servers.json has to give just that and not /x/servers.json/.
  const auto in_folder = [&](const fs::path& folder) {
    return place.file.empty() ? folder : folder / place.file;
  };
  // The variable replaces root and folder together, while `file` is still added:
  // KIMI_CODE_HOME=/opt/kimi gives /opt/kimi/config.toml in place of .kimi-code/config.toml in the
  // home. Where a variable stands for the home itself, as GEMINI_CLI_HOME does, the row therefore
  // puts ".gemini" into `file` and leaves `folder` empty. A relative value is passed over, as it
  // would mean another place in each working directory. As root_of is not called here, an absolute
  // value works without a known home.
  if (const auto moved = env.path(place.variable); moved && moved->is_absolute())
    return in_folder(*moved);
  // The usual case: with the home /home/u, the cursor row gives /home/u/.cursor/hooks.json. An
  // empty folder does no harm, as `file` then follows the root directly. ConfigError can come from
  // here for a missing home and, with `here` or `checkout`, for a missing working directory.
  // Nothing is created, and nobody looks whether the path exists.
  return in_folder(root_of(place.root, env) / place.folder);
}

}  // namespace orvane::cli::agents
