// Pi: ~/.pi/agent/sessions/<folder>/<time>_<session>.jsonl, and Oh My Pi, which has come of it:
// ~/.omp/agent/sessions/<folder>/<time>_<session>.jsonl
#include "cli/transcripts/forms.h"

namespace orvane::cli::transcripts {
namespace {

// Parts are numbered by their place in the message, skipped ones included: a text at index 0 and a
// call at index 2 are told with 0 and 2. Content that is no array gives a null pointer, so the
// loop ends at once and nothing is told.
void read_answer(const json::Value& content, Teller& teller) {
  const json::Array* parts = content.if_array();
  for (std::size_t i = 0; parts && i < parts->size(); ++i) {
    const json::Value& part = (*parts)[i];
    const std::string_view type = json::text_of(part, "type");
    if (type == "text") teller.answer(json::text_of(part, "text"), i);
    if (type != "toolCall") continue;
    const json::Value& input = member(part, "arguments");
    const std::string_view id = json::text_of(part, "id");
    // Tools of other programs are files to Oh My Pi, into which it writes their input.
    constexpr std::string_view device = "xd://";
    const std::string_view path = json::text_of(input, "path");
    if (path.starts_with(device))
      teller.call(path.substr(device.size()), json::parse_or_null(json::text_of(input, "content")), id, i);
    else
      teller.call(json::text_of(part, "name"), input, id, i);
  }
}

// Records of other types leave `message` and `content` null and end at the check below, so the
// roles are looked at for messages alone.
void read(const json::Value& record, Teller& teller) {
  const std::string_view type = json::text_of(record, "type");
  if (type == "session") teller.works_in(json::text_of(record, "cwd"));
  const json::Value* message = type == "message" ? json::find(record, "message") : nullptr;
  const json::Value* content = message ? json::find(*message, "content") : nullptr;
  if (!content) return;
  const std::string_view role = json::text_of(*message, "role");
  if (role == "user") {
    teller.prompt(message_text(content));
  } else if (role == "assistant") {
    read_answer(*content, teller);
  } else if (role == "toolResult") {
    // Compared with true, so that a missing or odd isError counts as success.
    const bool has_failed = member(*message, "isError") == true;
    teller.result(json::text_of(*message, "toolCallId"), {{"output", message_text(content)}, {"isError", has_failed}},
                  has_failed);
  }
}

}  // namespace

// A record takes a place in the tree when it has both an id and a parentId field. For others there
// is no node, and read_piece tells them whatever the branches are.
std::optional<Node> pi_node(const json::Value& record) {
  const std::string_view id = json::text_of(record, "id");
  if (id.empty() || !json::find(record, "parentId")) return std::nullopt;
  return Node{id, json::text_of(record, "parentId"), json::text_of(member(record, "message"), "role") == "user"};
}

Reader read_pi() { return read; }

}  // namespace orvane::cli::transcripts
