/*
 * Picks the parser: TOML by the file's extension, even for a blank text, then JSON with comments
 * where the agent takes them or the text is blank, otherwise strict JSON.
 */
#include "cli/agents/agent_settings.h"

#include "base/jsonc.h"
#include "base/text.h"
#include "base/toml.h"

namespace orvane::cli::agents {

json::Value settings_of(const Agent& agent, const std::filesystem::path& file,
                        const std::string& text) {
  if (file.extension() == ".toml") return toml::parse(text);
  if (agent.takes_comments || text::is_blank(text)) return jsonc::Document(text).value();
  return json::parse(text);
}

}  // namespace orvane::cli::agents
