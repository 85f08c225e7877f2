#include "cli/agents/hook_preview.h"

#include <fmt/format.h>

#include "base/settings_file.h"
#include "base/terminal.h"
#include "base/text.h"
#include "cli/agents/hook_document.h"
#include "cli/agents/hook_files.h"
#include "cli/agents/notes.h"

namespace orvane::cli::agents {
namespace {

namespace fs = std::filesystem;

constexpr std::string_view notes = "hook_notes";

NoteValues values_for(const fs::path& place, const HookWiring& wiring) {
  return {{"path", display_path(place)},
          {"yaml_path", yaml_quoted(display_path(place))},
          {"data_dir", display_path(wiring.data_dir)}};
}

bool has_plugin(const Agent& agent, const ProcessEnv& env) {
  return agent.hooks->plugin && fs::is_directory(path_of(*agent.hooks->plugin, env));
}

// The settings of agents whose file only its user changes.
std::string yaml_hooks(const Agent& agent, const HookWiring& wiring, const ProcessEnv& env) {
  std::string text = "hooks:\n";
  for (const std::string_view event : text::split(agent.hooks->events, ' ')) {
    const auto kind = record::find<HookEvent>(event);
    if (has_plugin(agent, env) && kind != HookEvent::pre_tool_use &&
        kind != HookEvent::post_tool_use)
      continue;
    const std::string command = hook_command(agent, event, wiring, env);
    std::string entry(agent.hooks->handler);
    entry = text::replace_all(std::move(entry), "{event}", event);
    entry = text::replace_all(std::move(entry), "{word}", event_word(event));
    entry = text::replace_all(std::move(entry), "{program}",
                              yaml_quoted("/bin/sh -c " + text::shell_quoted(command)));
    text += text::replace_all(std::move(entry), "{command}", yaml_quoted(command));
  }
  return text;
}

}  // namespace

std::string hooks_as_text(const Agent& agent, const fs::path& place, const HookWiring& wiring,
                          const ProcessEnv& env) {
  if (agent.hooks->form == HookForm::printed) return yaml_hooks(agent, wiring, env);
  if (agent.hooks->form != HookForm::scripts) {
    const std::string after =
        note(notes, fmt::format("{} after", agent.name), values_for(place, wiring));
    return with_hooks("", agent, place, hook_entries(agent, wiring, env)) +
           (after.empty() ? "" : "\n" + after);
  }
  std::string text;
  for (const fs::path& path : hook_paths(agent, place)) {
    const std::string name = path.filename();
    text += fmt::format("{}# {}\n{}", text.empty() ? "" : "\n", name,
                        hook_script(agent, name, wiring, env));
  }
  return text;
}

std::string hook_preview(const Agent& agent, const fs::path& place, const HookWiring& wiring,
                         bool has_token, const ProcessEnv& env) {
  const NoteValues values = values_for(place, wiring);
  std::string text = note(notes, agent.name, values);
  const std::string_view comment = text.starts_with("//") ? "//" : "#";
  text += fmt::format("{} Orvane server URL: {}\n", comment, wiring.server_url);
  if (has_token)
    text += fmt::format(
        "{0} Auth: a bearer token is configured but NOT embedded below. Re-run with\n"
        "{0}       --apply, which persists it under {1} (0600)\n"
        "{0}       where the hooks read it.\n",
        comment, display_path(wiring.data_dir));
  const std::string_view kind = has_plugin(agent, env) ? "plugin" : "notes";
  text += note(notes, fmt::format("{} {}", agent.name, kind), values) + "\n";
  return text + hooks_as_text(agent, place, wiring, env);
}

std::string notes_after(const Agent& agent, const fs::path& place, const HookWiring& wiring,
                        bool is_changed, const Localizer& localizer) {
  const NoteValues values = values_for(place, wiring);
  std::string text = note(notes, fmt::format("{} notes", agent.name), values);
  const std::string off = note(notes, fmt::format("{} off", agent.name), values);
  if (!off.empty() && are_hooks_off(agent, read_settings_file(place))) text += off;
  const std::string changes = note(notes, fmt::format("{} changed", agent.name), values);
  if (is_changed) {
    std::string_view changed = changes;
    while (!changed.empty()) {
      const std::size_t end = changed.find('\n');
      text += localizer.diagnostic(changed.substr(0, end)) + "\n";
      changed.remove_prefix(end + 1);
    }
  }
  return text + note(notes, fmt::format("{} after", agent.name), values);
}

}  // namespace orvane::cli::agents
