// Crush: .crush/crush.db in the checkout. One that its settings put elsewhere holds the sessions of all projects, and
// does not say to which each belongs.
#include "cli/transcripts/forms.h"

namespace orvane::cli::transcripts {
namespace {

json::Value input_of(const json::Value& data) {
  const json::Value& input = member(data, "input");
  const json::Value parsed = input.is_string() ? json::parse_or_null(input.get_string()) : json::Value();
  return parsed.is_null() ? input : parsed;
}

void read(const json::Value& record, Teller& teller) {
  const bool is_user = json::text_of(record, "role") == "user";
  const json::Array* parts = member(record, "parts").if_array();
  for (std::size_t i = 0; parts && i < parts->size(); ++i) {
    const std::string_view type = json::text_of((*parts)[i], "type");
    const json::Value& data = member((*parts)[i], "data");
    if (type == "text") {
      const std::string_view text = json::text_of(data, "text");
      is_user ? teller.prompt(text, i) : teller.answer(text, i);
    } else if (type == "tool_call" && member(data, "finished") != false) {
      teller.call(json::text_of(data, "name"), input_of(data), json::text_of(data, "id"), i);
    } else if (type == "tool_result") {
      teller.result(json::text_of(data, "tool_call_id"), {{"tool_response", message_text(json::find(data, "content"))}},
                    member(data, "is_error") == true, i);
    }
  }
}

}  // namespace

Reader read_crush() { return read; }

}  // namespace orvane::cli::transcripts
