// Command Code: ~/.commandcode/projects/<folder>/<session>.jsonl
#include "cli/transcripts/forms.h"

namespace orvane::cli::transcripts {
namespace {

// Each record is told by itself, with no state kept between them. A session record gives the
// working directory and then leaves at the type check; a message record is gone through part by
// part.
void read(const json::Value& record, Teller& teller) {
  if (json::text_of(record, "type") == "session") teller.works_in(json::text_of(record, "cwd"));
  const json::Value& message = member(record, "message");
  const json::Value& notes = member(message, "meta");
  const json::Array* parts = member(message, "content").if_array();
  if (json::text_of(record, "type") != "message" || member(notes, "isMeta") == true || !parts) return;
  const std::string_view source = json::text_of(notes, "source");  // "user" or "model"
  // The index counts every part, so one of an unknown type leaves a gap and the others keep the
  // number of their place.
  for (std::size_t i = 0; i < parts->size(); ++i) {
    const json::Value& part = (*parts)[i];
    const std::string_view type = json::text_of(part, "type");
    if (type == "text" && source == "user") teller.prompt(json::text_of(part, "text"), i);
    if (type == "text" && source == "model") teller.answer(json::text_of(part, "text"), i);
    if (type == "tool_use")
      teller.call(json::text_of(part, "name"), member(part, "input"), json::text_of(part, "id"), i);
    // No source is asked for here: results come back in records of source "user".
    if (type == "tool_result")
      teller.result(json::text_of(part, "tool_use_id"), {{"tool_response", message_text(json::find(part, "content"))}},
                    member(part, "is_error") == true, i);
  }
}

}  // namespace

Reader read_command_code() { return read; }

}  // namespace orvane::cli::transcripts
