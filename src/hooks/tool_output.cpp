/*
 * Finds the text that a tool has put out by trying ever more general places in the payload: first
 * the response shapes of one agent's known tools, then the paths listed in the agent's traits,
 * then common member names, and for one agent at last the arguments of an edit. An absent result
 * sends the search on, while for the known tools an empty text ends it. Whatever is found is then
 * passed through the secrets filter once for each readable member of the tool's input.
 */
#include "hooks/tool_output.h"

#include <algorithm>
#include <array>
#include <fmt/format.h>
#include <optional>

#include "base/text.h"
#include "core/agents/payload_value.h"
#include "core/agents/tool_call.h"
#include "core/agents/traits.h"
#include "core/secrets/asked_for.h"
#include "hooks/payload_text.h"

namespace orvane::hooks {
namespace {

// Nothing for a tool that isn't known; an empty text when its output is not worth keeping.
using Output = std::optional<std::string>;

// Null for a missing member and for one that isn't a string, so callers can tell an empty text
// from none.
const json::String* string_in(const json::Value& value, std::string_view name) {
  const json::Value* member = json::find(value, name);
  return member ? member->if_string() : nullptr;
}

Output lines_of(const json::Value& value, std::string_view name) {
  const json::Value* member = json::find(value, name);
  return member && member->is_array() ? Output(readable(*member)) : std::nullopt;
}

// Writes the hunks as a unified diff: oldStart 3, oldLines 2, newStart 3 and newLines 4 give "@@
// -3,2 +3,4 @@", with the lines below it. An empty list gives an empty text, not nothing, and
// write_output relies on that.
Output patch_of(const json::Value& response) {
  const json::Value* patch = json::find(response, "structuredPatch");
  if (!patch || !patch->is_array()) return std::nullopt;
  std::string text;
  for (const json::Value& hunk : patch->get_array()) {
    const auto number = [&](std::string_view name) {
      const json::Value* value = json::find(hunk, name);
      return value ? json::write(*value) : "0";
    };
    if (!text.empty()) text += '\n';
    text += fmt::format("@@ -{},{} +{},{} @@", number("oldStart"), number("oldLines"),
                        number("newStart"), number("newLines"));
    if (const Output lines = lines_of(hunk, "lines")) text += '\n' + *lines;
  }
  return text;
}

// The line break is put in when both streams have text: "a" and "b" give "a\nb", and "b" alone
// stays "b". Without a stdout text the response has another shape and is left to the general
// search.
Output shell_output(const json::Value& response) {
  const json::String* output = string_in(response, "stdout");
  if (!output) return std::nullopt;
  const json::Value* is_image = json::find(response, "isImage");
  if (is_image && *is_image == true) return "";
  const std::string_view errors = json::text_of(response, "stderr");
  const bool has_both = !output->empty() && !errors.empty();
  return fmt::format("{}{}{}", std::string_view(*output), has_both ? "\n" : "", errors);
}

Output read_output(const json::Value& response) {
  const json::Value* file = json::find(response, "file");
  if (!file || !string_in(response, "type")) return std::nullopt;
  const std::string_view type = json::text_of(response, "type");
  if (type == "text") {
    const json::String* content = string_in(*file, "content");
    return content ? Output(*content) : std::nullopt;
  }
  // These kinds are known to carry no text worth keeping, so they end the search. A type that is
  // not listed goes on to the general search.
  constexpr std::array without_text = {"pdf", "image", "parts", "file_unchanged"};
  return std::ranges::count(without_text, type) > 0 ? Output("") : std::nullopt;
}

Output write_output(const json::Value& response) {
  const std::string_view type = json::text_of(response, "type");
  if (type != "create" && type != "update") return std::nullopt;
  // A new file has no patch to show, so the empty text here leads to its content below. So does an
  // update with an empty patch; one without a patch list gives nothing.
  const Output patch = type == "update" ? patch_of(response) : "";
  return patch && patch->empty() ? std::string(json::text_of(response, "content")) : patch;
}

Output claude_output(const json::Value& payload) {
  const json::Value* response = json::find(payload, "tool_response");
  if (!response || !response->is_object()) return std::nullopt;
  const std::string_view tool = json::text_of(payload, "tool_name");
  if (tool == "Bash" || tool == "PowerShell") return shell_output(*response);
  if (tool == "Read") return read_output(*response);
  if (tool == "Edit") return patch_of(*response);
  if (tool == "Write") return write_output(*response);
  if (tool == "Grep" || tool == "Glob") {
    const Output files = lines_of(*response, "filenames");
    const std::string_view content = json::text_of(*response, "content");
    // Matching lines say more than file names, but a response without a list of file names is not
    // taken for this shape at all.
    return files && tool == "Grep" && !content.empty() ? std::string(content) : files;
  }
  if (tool == "NotebookEdit" && string_in(*response, "new_source")) {
    const std::string_view error = json::text_of(*response, "error");
    return std::string(error.empty() ? json::text_of(*response, "new_source") : error);
  }
  return std::nullopt;
}

// Its tools report no output, but the edit itself tells what the file says now.
std::string antigravity_edit(const json::Value& payload) {
  constexpr std::array edits = {"edit_file", "write_file", "write_to_file", "replace_file_content",
                                "multi_replace_file_content"};
  const json::Value* call = json::find(payload, "toolCall");
  const json::Value* arguments = call ? json::find(*call, "args") : nullptr;
  if (!arguments || !std::ranges::count(edits, text::ascii_lower(json::text_of(*call, "name"))))
    return {};
  return first_text(*arguments, {"ReplacementContent", "CodeContent", "ReplacementChunks",
                                 "Replacement", "Content"});
}

// Some of Grok's tools report bytes.
std::string text_of_output(const json::Value& value) {
  // The array [104, 105] becomes "hi". One item that is no integer from 0 to 255 makes the whole
  // array be read as ordinary values. An empty array passes the test and gives an empty text.
  const auto is_byte = [](const json::Value& item) {
    return item.is_int64() && item.get_int64() >= 0 && item.get_int64() <= 255;
  };
  const json::Array* items = value.if_array();
  if (!items || !std::ranges::all_of(*items, is_byte)) return readable(value);
  std::string text;
  for (const json::Value& byte : *items) text += static_cast<char>(byte.get_int64());
  return text::to_valid_utf8(text);
}

std::string reported_output(AgentKind agent, const json::Value& payload) {
  if (agent == AgentKind::claude_code) {
    // An empty text is returned too. Otherwise the search below would find the same response again
    // and store what was judged not worth keeping.
    if (Output output = claude_output(payload)) return std::move(*output);
  }
  // The paths are separated by spaces, and the first that leads to a text wins.
  for (const std::string_view path : text::split(traits_of(agent).tool_output, ' '))
    if (std::string text = path.empty() ? "" : text_of_output(value_at(payload, path));
        !text.empty())
      return text;
  std::string output =
      first_text(payload, {"tool_response", "tool_output", "output", "result", "error"});
  if (output.empty() && agent == AgentKind::antigravity_cli) return antigravity_edit(payload);
  return output;
}

}  // namespace

std::string tool_output(AgentKind agent, const json::Value& payload) {
  std::string output = reported_output(agent, payload);
  const auto call = read_tool_call(payload);
  const json::Object* input = call && call->input ? call->input->if_object() : nullptr;
  if (!input) return output;
  // The request may stand in whichever member of the input, so the output goes through the filter
  // for each, and every pass works on the result of the one before.
  for (const auto& member : *input)
    if (const std::string request = readable(member.value()); !request.empty())
      output = secrets::without_answer(request, std::move(output));
  return output;
}

}  // namespace orvane::hooks
