/*
 * Finds files in a conversation's directory and uses them to fill in tool output that an event
 * lacks. The constructor collects the root directories, find joins them with the conversation id
 * from the payload, and add_antigravity_output reads the beginning of the step's output file.
 * Whatever is missing on the way leaves the payload as it was.
 */
#include "core/agents/antigravity_files.h"

#include <algorithm>

#include "base/files.h"
#include "base/text.h"
#include "core/agents/antigravity_step.h"
#include "core/agents/tool_call.h"

namespace orvane {
namespace {

// The tool's name is put in lower case before the comparison, so the entries must be in lower case
// too.
bool leaves_output(std::string_view tool) {
  constexpr std::string_view tools[] = {"find_by_name",     "grep_search", "list_dir",
                                        "manage_subagents", "manage_task", "read_file",
                                        "run_command",      "search_web",  "view_file"};
  return std::ranges::count(tools, text::ascii_lower(tool)) > 0;
}

std::string beginning_of(const std::filesystem::path& path) {
  constexpr std::size_t most = 2048;
  const auto file = files::SharedFile::open(path);
  if (!file) return {};
  std::string text = file->read(0, most);
  // Nobody would recognise half a secret.
  if (file->size() > most) text.resize(text.find_last_of(" \t\r\n") + 1);
  // With nothing but blanks, the search gives npos, and npos + 1 is 0, which empties the text. The
  // cut above relies on the same: a file over 2048 bytes whose beginning has no blank yields
  // nothing.
  text.resize(text.find_last_not_of(" \t\r\n") + 1);
  return text::to_valid_utf8(text);
}

}  // namespace

AntigravityFiles::AntigravityFiles(const std::filesystem::path& home,
                                   const std::vector<std::filesystem::path>& roots) {
  if (!home.empty())
    for (const char* program : {"antigravity", "antigravity-cli", "antigravity-ide"})
      roots_.push_back(home / ".gemini" / program / "brain");
  for (const std::filesystem::path& root : roots) {
    const std::string_view name = text::trim(root.native());
    if (name == "~" || name.starts_with("~/")) {
      // Cuts off "~/". The minimum is for "~" alone, where substr(2) would throw. Roots that begin
      // with neither "~" nor "/" are ignored.
      if (!home.empty()) roots_.push_back(home / name.substr(std::min<std::size_t>(name.size(), 2)));
    } else if (name.starts_with('/')) {
      roots_.emplace_back(name);
    }
  }
}

std::optional<std::filesystem::path> AntigravityFiles::find(
    const json::Value& payload, const std::filesystem::path& name) const {
  const std::string_view conversation = antigravity_conversation(payload);
  if (conversation.empty()) return std::nullopt;
  for (const std::filesystem::path& root : roots_) {
    std::error_code missing;
    // The root itself may be a link, so it is resolved first. After that the whole path must equal
    // its canonical form, which a link or ".." below the root would change.
    const std::filesystem::path path =
        std::filesystem::canonical(root, missing) / conversation / name;
    if (!missing && std::filesystem::canonical(path, missing) == path) return path;
  }
  return std::nullopt;
}

std::string_view antigravity_conversation(const json::Value& payload) {
  const std::string_view id = text::trim(json::text_of(payload, "conversationId"));
  // Refusing dots keeps "." and ".." from naming a directory.
  return is_tool_call_id(id) && id.find('.') == id.npos ? id : std::string_view();
}

void add_antigravity_output(json::Value& payload, const AntigravityFiles& files) {
  const auto call = read_tool_call(payload);
  const auto step = antigravity_step_index(payload, "stepIdx");
  if (!call || !step || !leaves_output(call->name) ||
      !text::is_blank(json::text_of(payload, "tool_response")))
    return;
  // Step 12 is read from steps/12/output.txt. The index has been parsed as a number, so it cannot
  // add separators to the path.
  const auto path =
      files.find(payload, ".system_generated/steps/" + std::to_string(*step) + "/output.txt");
  if (const std::string output = path ? beginning_of(*path) : ""; !output.empty())
    payload.get_object()["tool_response"] = output;
}

}  // namespace orvane
