#include "cli/agents/grok_rule.h"

#include "base/embedded.h"
#include "base/text.h"
#include "cli/settings/config.h"

namespace orvane::cli::agents {

namespace fs = std::filesystem;

fs::path grok_rule_path(const fs::path& grok_home) {
  return grok_home / "rules" / "orvane-handoff.md";
}

std::optional<fs::path> grok_home_of_hooks(const fs::path& hooks_file) {
  const fs::path folder = hooks_file.parent_path();
  if (hooks_file.filename() != "orvane.json" || folder.filename() != "hooks") return std::nullopt;
  return folder.parent_path();
}

std::string_view grok_rule() {
  return embedded::text("cli/agents/grok_rule.md");
}

bool is_own_grok_rule(const std::string& text) {
  return text.find("<!-- orvane-managed: grok-handoff-rule -->") != text.npos;
}

std::string with_grok_rule(const std::string& old) {
  if (!old.empty() && !is_own_grok_rule(old))
    throw ConfigError(
        "refusing to overwrite an unmanaged Grok rule. Move or rename the existing file, or run "
        "`orvane install-skills --scope global --agent grok --force` to back it up and replace "
        "it.");
  return std::string(grok_rule());
}

}  // namespace orvane::cli::agents
