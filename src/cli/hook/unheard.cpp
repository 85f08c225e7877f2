#include "cli/hook/unheard.h"

#include <algorithm>

#include "base/digest.h"
#include "cli/hook/transcript.h"
#include "cli/transcripts/forms.h"
#include "cli/transcripts/lines.h"
#include "core/agents/payload.h"
#include "core/clean_text.h"
#include "hooks/event.h"

namespace orvane::cli {
namespace {

using transcripts::Form;

constexpr std::size_t most_prompts = 64;  // each becomes a file, on which the agent waits

struct UnheardCursor {
  TranscriptPlace place{};
  std::string last{};  // record of the conversation

  bool operator==(const UnheardCursor&) const = default;
  static const record::Table& table() {
    using C = UnheardCursor;
    static const auto table = record::Table::of<C>(
        "UnheardCursor", {record::required<&C::place>("place"), record::required<&C::last>("last")});
    return table;
  }
};

// Goes through all records: people don't go back often. What stands behind the end of a piece
// was taken back, too.
json::Array taken_back(const std::filesystem::path& path, const Form& form) {
  transcripts::Branches branches;
  std::vector<std::pair<std::string, std::string>> prompts;  // with their times
  json::Array times;
  transcripts::Teller behind(form.agent, [&](transcripts::Event&& event) {
    if (event.kind == HookEvent::user_prompt) times.emplace_back(std::move(event.time));
  });
  for (const Form::Piece& piece : form.pieces ? form.pieces(path) : std::vector<Form::Piece>{{path}}) {
    const transcripts::Reader read = form.reader();
    auto lines = transcripts::Lines::open(piece.file);
    while (const auto line = lines ? lines->next() : std::nullopt) {
      const json::Value record = json::parse_or_null(*line);
      if (!record.is_object()) continue;
      if (lines->offset() > piece.bytes) {
        behind.begin(*line, json::text_of(record, "timestamp"));  // not all have names
        read(record, behind);
      }
      const auto node = form.node ? form.node(record) : std::nullopt;
      if (!node) continue;
      branches.add(*node);
      if (node->is_prompt) prompts.emplace_back(node->id, json::text_of(record, "timestamp"));
    }
  }
  for (const auto& [id, time] : prompts)
    if (branches.is_taken_back(id)) times.emplace_back(time);
  return times;
}

FoundPrompts find(json::Value& payload, AgentKind agent, const std::filesystem::path& data_dir,
                  const Sanitizer& sanitizer) {
  const std::string session(json::text_of(payload, "session_id"));
  const std::filesystem::path path = json::text_of(payload, "transcript_path");
  if (session.empty() || path.empty() || is_subagent_payload(agent, payload)) return {};
  const auto forms = transcripts::forms();
  const auto form = std::ranges::find_if(
      forms, [&](const Form& each) { return each.agent == agent && (each.node || each.pieces); });
  if (form == forms.end()) return {};
  const auto cursor_file = cursor_path(data_dir / "hook-state" / "unheard", session);
  const auto known = read_cursor<UnheardCursor>(cursor_file);
  auto transcript = Transcript::open(path, known.place);
  if (!transcript) return {};

  UnheardCursor cursor = transcript->has_begun_anew() ? UnheardCursor() : known;
  FoundPrompts found;
  transcripts::Teller teller(agent, [&](transcripts::Event&& event) {
    if (!event.is_unheard) return;
    json::Object told = {{"session_id", session},
                         {"prompt", clean_body(sanitizer, event.text)},
                         {"occurred_at", event.time}};
    if (const json::Value* directory = json::find(payload, "cwd")) told["cwd"] = *directory;
    found.prompts.push_back({"unheard_" + digest::sha256_hex_of({session, event.id}).substr(0, 56), std::move(told)});
  });
  const transcripts::Reader read = form->reader();
  bool has_gone_back = form->pieces && transcript->has_begun_anew();
  while (found.prompts.size() < most_prompts) {
    const auto line = transcript->next_line();
    if (!line) break;
    const bool is_heard = form->before_unheard.empty() || line->find(form->before_unheard) == line->npos;
    if (is_heard && !form->node) continue;
    const json::Value record = json::parse_or_null(*line);
    if (!record.is_object()) continue;
    if (const auto node = form->node ? form->node(record) : std::nullopt) {
      using enum transcripts::Node::Order;
      const bool is_elsewhere = node->order == by_parent ? !cursor.last.empty() && node->parent != cursor.last : cursor.last.empty();
      has_gone_back |= node->is_prompt && is_elsewhere;
      cursor.last = node->order == back_to ? "" : node->id;
    }
    if (is_heard) continue;
    teller.begin(json::text_of(record, form->record_id), json::text_of(record, "timestamp"));
    read(record, teller);
  }
  cursor.place = transcript->place();
  if (has_gone_back)
    if (json::Array times = taken_back(path, *form); !times.empty())
      payload.get_object()[hooks::taken_back_member] = std::move(times);
  if (cursor != known) found.cursors.add(cursor_file, record::to_json(cursor));
  return found;
}

}  // namespace

FoundPrompts find_unheard(json::Value& payload, AgentKind agent, const std::filesystem::path& data_dir,
                          const Sanitizer& sanitizer) {
  try {
    return find(payload, agent, data_dir, sanitizer);
  } catch (const std::exception&) {  // somebody removes what is being read
    return {};
  }
}

}  // namespace orvane::cli
