// Codex. Its sessions: ~/.codex/sessions/<year>/<month>/<day>/rollout-<time>-<session>.jsonl, and for each time that its user goes back
// rollout-<time>-<session>_<part>.jsonl
#include <algorithm>

#include "base/files.h"
#include "base/text.h"
#include "base/uuid.h"
#include "core/agents/agent.h"

namespace orvane::transcripts {
namespace {

// Newer versions say of each part of the user's turn what it is. Else the words themselves tell.
bool is_of_user(const json::Value& message) {
  // The first entry alone decides for the whole message. A missing or empty list counts as the
  // user's, so a record without these marks still gets through.
  const json::Array* all =
      member(member(message, "internal_chat_message_metadata_passthrough"), "content_item_kinds").if_array();
  return !all || all->empty() || all->front() == "user.text" || all->front() == "unknown";
}

// A function call carries its arguments as JSON in a text, which has to be parsed a second time.
// With neither arguments nor input the result is a default value.
json::Value input_of(const json::Value& call) {
  const std::string_view arguments = json::text_of(call, "arguments");
  if (!arguments.empty()) return json::parse_or_null(arguments);
  const json::Value* input = json::find(call, "input");  // a patch
  return input ? json::Value{{"command", *input}} : json::Value();
}

std::string tool_of(const json::Value& call) {
  const std::string name(json::text_of(call, "name"));
  const std::string_view owner = json::text_of(call, "namespace");
  // A namespace "mcp__github" with the name "search" gives "mcp__github__search". Any other
  // namespace is dropped and the bare name is kept.
  return owner.starts_with("mcp__") ? std::string(owner) + "__" + name : name;
}

// The model reads some lines before the output, of which hooks hear nothing: how long the command took, and how it
// ended.
void read_result(const json::Value& result, Teller& teller) {
  const std::string text = message_text(json::find(result, "output"));
  constexpr std::string_view heading = "Output:\n";
  const std::size_t at = text.find(heading);
  // The heading alone proves nothing, since a command may print "Output:\n" itself. It counts only
  // in a text with one of these two openings. Otherwise the whole text is the response.
  const bool has_heading = at != text.npos && (text.starts_with("Chunk ID: ") || text.starts_with("Wall time: "));
  const std::string_view before = std::string_view(text).substr(0, has_heading ? at : 0);
  constexpr std::string_view end = "Process exited with code ";
  const std::size_t code = before.find(end);
  // "Process exited with code 127\n" is a failure, "Process exited with code 0\n" is not. Without
  // a heading `before` is empty, so a code that the command itself printed is not read, and the
  // call does not count as failed.
  const bool has_failed = code != before.npos && !before.substr(code + end.size()).starts_with("0\n");
  teller.result(json::text_of(result, "call_id"),
                {{"tool_response", std::string_view(text).substr(has_heading ? at + heading.size() : 0)}}, has_failed);
}

void read(const json::Value& record, Teller& teller) {
  const json::Value* payload = json::find(record, "payload");
  if (!payload) return;
  const std::string_view kind = json::text_of(record, "type");
  if (kind == "session_meta" || kind == "turn_context") teller.works_in(json::text_of(*payload, "cwd"));
  // An aborted turn is an event and not a response item, so it has to be handled before the next
  // line drops all other kinds.
  if (kind == "event_msg" && json::text_of(*payload, "type") == "turn_aborted") return teller.cut_off();
  if (kind != "response_item") return;
  const std::string_view type = json::text_of(*payload, "type");
  if (type == "message") {
    const std::string_view role = json::text_of(*payload, "role");
    const json::Value& content = member(*payload, "content");
    if (role == "assistant") teller.answer(message_text(&content));
    // Stays null for other roles, for words that are not the user's and for content that is not a
    // list, and then the loop below does nothing. Each part becomes a prompt of its own, with its
    // index as its place.
    const json::Array* parts = role == "user" && is_of_user(*payload) ? content.if_array() : nullptr;
    for (std::size_t i = 0; parts && i < parts->size(); ++i) teller.prompt(json::text_of((*parts)[i], "text"), i);
  } else if (type == "function_call" || type == "custom_tool_call") {
    teller.call(tool_of(*payload), input_of(*payload), json::text_of(*payload, "call_id"));
  } else if (type == "function_call_output" || type == "custom_tool_call_output") {
    read_result(*payload, teller);
  }
}

// All files of its session: a conversation of several days stands in several folders.
std::vector<std::filesystem::path> files_beside(const std::filesystem::path& file) {
  const std::string session(uuid_in(file.stem().native()));
  // Four steps up from the file: day, month, year, then the folder that holds all years.
  const auto days = file.parent_path().parent_path().parent_path().parent_path();
  std::vector<std::filesystem::path> found;
  // With an error code the walk does not throw on a folder that it cannot read. It ends there, and
  // what was found so far is returned.
  std::error_code failure;
  for (std::filesystem::recursive_directory_iterator entry(days, failure), last; !failure && entry != last;
       entry.increment(failure)) {
    const std::string name = entry->path().filename();
    if (name.find(session) != name.npos && name.ends_with(".jsonl")) found.push_back(entry->path());
  }
  return found;
}

// By its first line it goes on from a file of its session, or from another session that it was copied from.
std::optional<Form::Piece> piece_before(const std::filesystem::path& file) {
  // Bounds what is read of a file that may be very long. A first line beyond this is cut, no
  // longer parses, and so names no piece before it.
  constexpr std::size_t longest_line = 1024 * 1024;
  const auto open_file = files::SharedFile::open(file);
  const std::string text = open_file ? open_file->read(0, longest_line) : "";
  const json::Value record = json::parse_or_null(std::string_view(text).substr(0, text.find('\n')));
  const json::Value& base = member(member(record, "payload"), "history_base");
  const std::string part(json::text_of(base, "thread_id"));
  const json::Value& bytes = member(base, "end_byte_offset");
  // The id becomes the end of a file name below. An empty one would leave just ".jsonl" and match
  // whichever file came first.
  if (!Uuid::parse(part) || !bytes.is_int64()) return std::nullopt;
  for (std::filesystem::path& other : files_beside(file))
    if (other.native().ends_with(part + ".jsonl"))
      return Form::Piece{std::move(other), static_cast<std::uint64_t>(bytes.get_int64())};
  return std::nullopt;
}

// Walks back from the given file to the oldest one, then turns the list round, so that the given
// file comes last.
std::vector<Form::Piece> pieces_of(const std::filesystem::path& file) {
  // Also ends the walk if files should name each other in a circle.
  constexpr std::size_t most = 100;
  std::vector<Form::Piece> pieces = {{file}};
  while (pieces.size() < most) {
    auto before = piece_before(pieces.back().file);
    if (!before) break;
    pieces.push_back(std::move(*before));
  }
  // Who goes back further than the last time leaves a whole file behind.
  if (pieces.size() > 1)
    for (std::filesystem::path& other : files_beside(file))
      if (std::ranges::find(pieces, other, &Form::Piece::file) == pieces.end()) pieces.push_back({std::move(other), 0});
  // If C goes on from B, B from A, and X was left behind, the list is C, B, A, X before this and
  // X, A, B, C after it.
  std::ranges::reverse(pieces);
  return pieces;
}

}  // namespace
}  // namespace orvane::transcripts

namespace orvane {

// The three folders are year, month and day, the same depth that files_beside climbs, so the two
// have to change together.
constinit const Agent codex_agent = {
    .traits = {.agent = AgentKind::codex,
               .listens_at_prompts = true,
               .subagents = AgentTraits::Subagents::parents_session,
               .tells_compaction = true,
               .tells_answer = true},
    .records = {.agent = AgentKind::codex,
                .folders = 3,
                .prefix = "rollout-",
                .suffix = ".jsonl",
                .id = transcripts::Form::Id::uuid,
                .pieces = transcripts::pieces_of,
                .reader = [] { return transcripts::Reader(transcripts::read); }}};

}  // namespace orvane
