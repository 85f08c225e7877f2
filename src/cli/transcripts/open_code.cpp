// OpenCode: ~/.local/share/opencode/opencode.db, with other tables since its second version.
#include "cli/transcripts/forms.h"

namespace orvane::cli::transcripts {
namespace {

// A call with what has become of it by now.
void read_tool(std::string_view tool, std::string_view id, const json::Value& state, std::string output,
               std::size_t part, Teller& teller) {
  // The call is told whatever its state; the result follows only when the status is final, so a
  // call still running has none yet.
  teller.call(tool, member(state, "input"), id, part);
  const std::string_view status = json::text_of(state, "status");
  if (status != "completed" && status != "error") return;
  const json::Value& error = member(state, "error");
  // An error is either plain text or an object with a message; without one the reason is empty.
  const std::string_view reason =
      error.is_string() ? std::string_view(error.get_string()) : json::text_of(error, "message");
  // A failed call often has no output, and then the reason takes its place: an empty output with
  // the reason "denied" gives "denied" under both "output" and "error".
  json::Object told = {{"output", output.empty() ? std::string(reason) : std::move(output)}};
  if (!reason.empty()) told["error"] = reason;
  if (const json::Value* metadata = json::find(state, "metadata")) told["metadata"] = *metadata;
  teller.result(id, std::move(told), status == "error", part);
}

// A record holds one part together with its message, so the part number of a call is fixed at 0.
void read(const json::Value& record, Teller& teller) {
  const json::Value& message = member(record, "message");
  const json::Value& part = member(record, "part");
  const std::string_view type = json::text_of(part, "type");
  if (type == "tool")
    return read_tool(json::text_of(part, "tool"), json::text_of(part, "callID"), member(part, "state"),
                     std::string(json::text_of(member(part, "state"), "output")), 0, teller);
  // Files and reminders of the program are in the user's turn too, and the summary of a long conversation is an answer.
  if (type != "text" || member(part, "synthetic") == true || member(message, "summary") == true) return;
  const std::string_view text = json::text_of(part, "text");
  // Text of a role other than "user" counts as an answer.
  json::text_of(message, "role") == "user" ? teller.prompt(text) : teller.answer(text);
}

void read_2(const json::Value& record, Teller& teller) {
  const json::Value& data = member(record, "data");
  const std::string_view type = json::text_of(record, "type");
  if (type == "user") {
    const std::string_view text = json::text_of(data, "text");
    return teller.prompt(text.substr(0, text.find("\n\n<file name=\"")));
  }
  // For other types, or content that is not a list, the pointer is null and the loop does not run.
  const json::Array* parts = type == "assistant" ? member(data, "content").if_array() : nullptr;
  // The index counts parts of each type, so texts and calls of one message have different numbers.
  for (std::size_t i = 0; parts && i < parts->size(); ++i) {
    const json::Value& part = (*parts)[i];
    const std::string_view kind = json::text_of(part, "type");
    if (kind == "text") teller.answer(json::text_of(part, "text"), i);
    // The output is a list of content here and is turned into text first, where the earlier layout
    // has a plain string.
    if (kind == "tool")
      read_tool(json::text_of(part, "name"), json::text_of(part, "id"), member(part, "state"),
                message_text(json::find(member(part, "state"), "content")), i, teller);
  }
}

}  // namespace

Reader read_open_code() { return read; }
Reader read_open_code_2() { return read_2; }

}  // namespace orvane::cli::transcripts
