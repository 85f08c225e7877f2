#include "cli/hook/agent_event.h"

#include <algorithm>
#include <optional>
#include <system_error>

#include "base/files.h"
#include "base/text.h"
#include "base/uuid.h"
#include "cli/agents/own_entry.h"
#include "cli/agents/table.h"
#include "cli/checkout/checkout.h"
#include "core/agents/payload.h"
#include "core/agents/traits.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;

// --- Session and directory -----------------------------------------------------------------------

fs::path own_session_id_path(AgentKind agent, const fs::path& data_dir) {
  return data_dir / "hook-state" / (std::string(record::name(agent)) + "-session-id");
}

std::string own_session_id(AgentKind agent, HookEvent kind, const fs::path& data_dir) {
  const fs::path file = own_session_id_path(agent, data_dir);
  if (kind != HookEvent::session_start)
    if (const auto current = files::read_trimmed(file)) return *current;
  const std::string id = Uuid::generate().text();
  try {
    files::replace(file, id + "\n");
  } catch (const std::system_error&) {
    // The event is worth more than its session.
  }
  return id;
}

std::string session_of(AgentKind agent, HookEvent kind, const json::Value& payload,
                       const fs::path& data_dir, const ProcessEnv& env) {
  const std::string_view told = payload_session_id(agent, payload);
  if (!told.empty()) return std::string(told);
  if (const auto chosen = env.text("ORVANE_SESSION_ID")) return *chosen;
  return traits_of(agent).names_sessions ? "" : own_session_id(agent, kind, data_dir);
}

// The project that one of several people stands for. Empty when there is none.
fs::path hermes_project_of(std::string_view profile, const ProcessEnv& env) {
  constexpr std::string_view usual = "abcdefghijklmnopqrstuvwxyz0123456789-_";
  if (profile.empty() || profile.size() > 64 || profile.find_first_of("-_") == 0 ||
      profile.find_first_not_of(usual) != profile.npos)
    return {};
  const fs::path home = env.path("HERMES_HOME").value_or(env.home().value_or("") / ".hermes");
  const bool is_of_profile = home.filename() == profile && home.parent_path().filename() == "profiles";
  const fs::path directory = is_of_profile ? home : home / "profiles" / profile;
  std::error_code missing;
  return fs::is_regular_file(directory / ".orvane.toml", missing) ? directory : fs::path();
}

// Hermes also talks with people who write to it from elsewhere. Its own directory says nothing then: they
// work where its terminal is or, if it serves several people, in the project that their profile stands for.
std::optional<fs::path> hermes_directory(const json::Value& payload, const ProcessEnv& env) {
  const json::Value* extra = json::find(payload, "extra");
  if (!extra || text::is_blank(json::text_of(*extra, "platform"))) return std::nullopt;
  const std::string_view profile = json::text_of(payload, "profile");
  const bool has_own_project = env.var("_HERMES_GATEWAY") == "1" && profile != "default";
  const fs::path directory =
      has_own_project ? hermes_project_of(profile, env) : env.path("TERMINAL_CWD").value_or("");
  std::error_code missing;
  const bool is_usable = directory.is_absolute() && fs::is_directory(directory, missing);
  return is_usable ? std::optional(directory) : std::nullopt;
}

fs::path directory_of(AgentKind agent, const json::Value& payload, const ProcessEnv& env) {
  if (agent == AgentKind::hermes)
    if (const auto elsewhere = hermes_directory(payload, env)) return *elsewhere;
  const std::string_view told = payload_directory(agent, payload);
  if (!told.empty()) return told;
  if (const auto variable = env.path(traits_of(agent).directory_variable)) return *variable;
  // Whoever reads of it expects a text.
  return agent == AgentKind::devin ? text::to_valid_utf8(working_directory(env).value_or("").native()) : "";
}

// --- Hooks in the settings of agents -------------------------------------------------------------

// Cursor and Grok also run the hooks of other agents.
std::optional<AgentKind> borrower_from(AgentKind owner, const json::Value& payload,
                                       const ProcessEnv& env) {
  if (owner == AgentKind::claude_code && !json::text_of(payload, "cursor_version").empty())
    return AgentKind::cursor;
  // Commands of Grok see its session too, and an agent that it starts by one works for itself.
  const auto session = env.text("GROK_SESSION_ID");
  const bool is_of_grok = session && (!env.text("GROK_AGENT") ||
                                      *session == payload_session_id(AgentKind::grok, payload));
  return is_of_grok && owner != AgentKind::grok ? std::optional(AgentKind::grok) : std::nullopt;
}

// Entries are commands, or hold some under "hooks" for the tools that "matcher" names.
bool has_own_command(const json::Value& entries) {
  const json::Array* all = entries.if_array();
  return all && std::ranges::any_of(*all, [](const json::Value& entry) {
    const std::string_view matcher = text::trim(json::text_of(entry, "matcher"));
    if (!matcher.empty() && matcher != "*") return false;
    const json::Value* inner = json::find(entry, "hooks");
    return agents::is_own_hook(entry) ||
           (inner && inner->is_array() && std::ranges::any_of(inner->get_array(), agents::is_own_hook));
  });
}

// Without a name any event counts.
bool has_own_hook(const fs::path& settings, std::string_view event_name = {}) {
  try {
    const auto text = files::read_if_exists(settings);
    if (!text) return false;
    const json::Value document = json::parse(*text);
    const json::Value* hooks = json::find(document, "hooks");
    const json::Object* events = (hooks ? *hooks : document).if_object();
    return events && std::ranges::any_of(*events, [&](const auto& event) {
      return (event_name.empty() || event.key() == event_name) && has_own_command(event.value());
    });
  } catch (const std::exception&) {
    return false;
  }
}

// In the settings that `orvane install-hooks` writes to.
bool has_own_hook(AgentKind agent, const ProcessEnv& env, std::string_view event_name = {}) {
  if (!env.home()) return false;
  const agents::Hooks& hooks = *agents::agent_of(agent).hooks;
  const fs::path file = agents::path_of(hooks.file, env);
  return has_own_hook(hooks.hides.empty() || fs::exists(file) ? file
                                                              : file.parent_path() / hooks.hides,
                      event_name);
}

// Claude makes folders for itself, in claude/scratch-workspaces: they are nobody's project.
bool is_scratch_workspace(const fs::path& directory) {
  for (auto part = directory.begin(); part != directory.end(); ++part)
    if (text::equal_ignoring_ascii_case(part->native(), "claude") && std::next(part) != directory.end() &&
        *std::next(part) == "scratch-workspaces")
      return true;
  return false;
}

}  // namespace

AgentEvent read_agent_event(AgentKind owner, HookEvent kind, std::string_view input,
                            const fs::path& data_dir, const ProcessEnv& env) {
  AgentEvent event{.kind = kind};
  // A tool's output may be cut in the middle of a character.
  event.payload = parse_payload(text::to_valid_utf8(input));
  if (!event.payload.is_object()) throw json::ParseError("the payload is no object");
  const auto borrower = borrower_from(owner, event.payload, env);
  event.is_borrowed = borrower.has_value();
  const AgentKind agent = event.agent = borrower.value_or(owner);
  remove_prompt_additions(agent, event.payload);
  event.session = session_of(agent, kind, event.payload, data_dir, env);
  event.directory = directory_of(agent, event.payload, env);
  return event;
}

void forget_own_session_id(AgentKind agent, const fs::path& data_dir, std::string_view session) {
  if (traits_of(agent).names_sessions) return;
  const fs::path file = own_session_id_path(agent, data_dir);
  std::error_code ignored;
  if (session.empty() || files::read_trimmed(file) == session) fs::remove(file, ignored);
}

bool is_reported_twice(const AgentEvent& event, const ProcessEnv& env) {
  if (event.is_borrowed) return has_own_hook(event.agent, env);
  const std::string plugin = env.text("ORVANE_HOOK_ORIGIN").value_or("");
  const std::string_view name = json::text_of(event.payload, "hook_event_name");
  if (plugin.ends_with("-plugin") && is_scratch_workspace(event.directory)) return true;
  if (plugin == "claude-code-plugin") {
    const fs::path project = env.path("CLAUDE_PROJECT_DIR").value_or(event.directory);
    return has_own_hook(AgentKind::claude_code, env, name) ||
           has_own_hook(project / ".claude/settings.local.json", name);
  }
  if (plugin == "droid-plugin") return has_own_hook(AgentKind::droid, env, name);
  return plugin == "muse-plugin" && has_own_hook(AgentKind::muse, env, name);
}

}  // namespace orvane::cli
