/*
 * Turns a long session into evidence of limited length by asking a model about groups of its
 * events, then asks for a page. evidence() plans the chunks, sends each through work(), and has
 * join_all() send the findings through it again while the text is too long. work() looks up an
 * answer by a hash, asks if there is none, and splits its pieces or gives up when the answer is no
 * use. answers_ holds the answers kept in the database, found_ the current findings. cited() needs
 * evidence() before it, and refuse_page() needs compile().
 */
#include "knowledge/sessions/long_session.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/digest.h"
#include "base/embedded.h"
#include "base/log.h"
#include "base/text.h"
#include "core/clip.h"
#include "knowledge/ask.h"
#include "knowledge/error.h"
#include "knowledge/sessions/prompt_sections.h"
#include "store/learning/consolidation_checkpoints.h"

namespace orvane::knowledge {
namespace {

constexpr log::Target log_consolidator{"orvane_consolidate::consolidator"};

constexpr std::size_t most_chunks = 64;
// Three levels divide one chunk into at most 8 parts. The 32 splits are for the whole object,
// joins included.
constexpr int deepest_split = 3, most_splits = 32;
// Stands for an answer that was no use: its halves have answers of their own.
constexpr std::string_view was_split = "split";

std::size_t length(std::string_view text) {
  return text::count_code_points(text);
}

// The parts of a body that is too long for one, broken between two words where there are some.
std::vector<std::string_view> parts_of(std::string_view body) {
  constexpr std::size_t longest = 12'000, window = 400;
  std::vector<std::string_view> parts;
  // Runs once even for an empty body, so an event with nothing but a title still gets a part.
  do {
    std::string_view part = first_characters(body, longest);
    if (part.size() < body.size()) {
      const std::size_t blank = part.find_last_of(" \n");
      // The blank stays with the earlier part, so nothing is lost between them. In a part of
      // 12,000 single-byte characters, a last blank at 11,700 makes it end there; one at 11,500 is
      // too far back, and the word is cut.
      if (blank != part.npos && blank + window >= part.size()) part = part.substr(0, blank + 1);
    }
    parts.push_back(part);
    body.remove_prefix(part.size());
  } while (!body.empty());
  return parts;
}

std::string text_of(const observations::Observation& event, std::string_view part, std::size_t i,
                    std::size_t count) {
  return fmt::format(
      "--- observation {} (part {}/{} of this observation) ---\nkind: {}\ntitle: {}\nimportance: "
      "{}\n"
      "created_at: {}\nbody:\n{}\n\n",
      event.id.text(), i + 1, count, record::name(event.kind), event.title, event.importance,
      rfc3339(event.created_at), part);
}

// One after the other, as many in a group as have room.
template <class Piece>
void add_to_groups(std::vector<std::vector<Piece>>& groups, std::size_t& used, std::size_t room,
                   Piece piece) {
  // `used` belongs to the last group. With room for 30,000, three pieces of 12,000 make a group of
  // two and a group of one; a piece larger than the room gets a group to itself.
  const std::size_t size = length(piece.text);
  if (groups.empty() || used + size > room) {
    groups.emplace_back();
    used = 0;
  }
  used += size;
  groups.back().push_back(std::move(piece));
}

}  // namespace

LongSession::LongSession(Store& store, llm::Model& model, const llm::Call& call,
                         const observations::Part& part, Limits limits)
    : store_(store),
      model_(model),
      call_(call),
      part_(part),
      limits_(limits),
      answers_(store.read(
          [&](db::Connection& db) { return consolidation_checkpoints::all(db, part); })) {}

std::size_t LongSession::shortest_request() {
  // These stand for the fixed wording of text_of() and of the map stage in evidence(), so they
  // have to follow when that changes.
  constexpr std::size_t around_an_event = 162, opening_and_closing = 230;
  return length(embedded::text("knowledge/prompts/map.txt")) +
         schema_length(Extractions::table()) + around_an_event + opening_and_closing + reserve;
}

// --- Planning ------------------------------------------------------------------------------------

bool LongSession::fits(const Stage& stage, Pieces pieces) const {
  static const std::size_t schema = schema_length(Extractions::table());
  std::size_t used =
      length(stage.prompt) + length(stage.opening) + length(stage.closing) + schema + reserve;
  for (const Piece& piece : pieces) used += length(piece.text);
  return used <= limits_.request;
}

std::optional<std::vector<std::vector<LongSession::Piece>>> LongSession::chunks() const {
  std::vector<std::vector<Piece>> chunks;
  std::size_t used = 0;
  store_.read([&](db::Connection& db) {
    observations::for_each(db, part_, [&](const observations::Observation& event) {
      // The loop runs on, but the other events pass without work. Exactly 64 chunks are still
      // fine; the 65th is the sign of too many.
      if (chunks.size() > most_chunks) return;  // too many to hold them all
      const std::vector<std::string_view> parts = parts_of(event.body);
      for (std::size_t i = 0; i < parts.size(); ++i)
        add_to_groups(chunks, used, limits_.chunk,
                      Piece{text_of(event, parts[i], i, parts.size()), {event.id.text()}});
    });
  });
  if (chunks.size() <= most_chunks) return chunks;
  log_consolidator.warn(
      "map-reduce planning refused the session; falling back to the single-call path",
      {{"session", part_.session.text()}, {"reason", "too-many-blocks"}, {"cap", most_chunks}});
  return std::nullopt;
}

// --- Asking --------------------------------------------------------------------------------------

const std::string* LongSession::find(const std::string& key) const {
  const auto found = answers_.find(key);
  return found == answers_.end() ? nullptr : &found->second;
}

void LongSession::keep(const std::string& key, std::string answer) {
  // The database comes first: if that write throws, answers_ does not hold an answer that the next
  // reading would miss.
  store_.write("record_consolidation_chunk", [&](db::Connection& db) {
    consolidation_checkpoints::keep(db, part_, key, answer, now_micros());
  });
  answers_[key] = std::move(answer);
}

void LongSession::forget() {
  if (answers_.empty()) return;
  store_.write("clear_consolidation_chunks",
               [&](db::Connection& db) { consolidation_checkpoints::clear(db, part_); });
}

namespace {

// An answer from another time may not read, or not fit any more. Then it is asked for again.
template <record::Record Answer>
std::optional<Answer> read_kept(const std::string* kept) {
  if (!kept) return std::nullopt;
  try {
    return record::from_json<Answer>(json::parse(*kept));
  } catch (const std::exception&) {
    return std::nullopt;
  }
}

}  // namespace

std::vector<Extraction> LongSession::work(const Stage& stage, Pieces pieces, int depth) {
  std::set<std::string> given;
  std::string text;
  for (const Piece& piece : pieces) {
    given.insert(piece.observations.begin(), piece.observations.end());
    text += piece.text;
  }
  // Prompt, opening and closing are not part of the key. So a chunk keeps its answer when only its
  // number changes, but a new prompt needs a new stage name, or answers to the old one are taken.
  const std::string key = digest::sha256_hex_of({stage.name, model_.model(), text});
  const std::string* const kept = find(key);
  // Goes to the halves without asking and without may_split(), so splits replayed from an earlier
  // reading do not use up those of this one.
  if (kept && *kept == was_split) return work_on_halves(stage, pieces, depth);
  if (const auto known = read_kept<Extractions>(kept); known && !known->invented(given))
    return known->extractions;

  const auto split = [&](std::string_view cause) {
    log_consolidator.warn(
        "a part of the session gave no use; splitting it",
        {{"session", part_.session.text()}, {"stage", stage.name}, {"cause", cause}});
    // Kept before the halves are asked, so that a reading broken off there does not repeat the
    // request that gave no use.
    keep(key, std::string(was_split));
    return work_on_halves(stage, pieces, depth);
  };
  constexpr std::uint32_t longest_answer = 8192;
  const llm::Request request{
      .system = std::string(text::trim(stage.prompt)),
      .messages = {{llm::Role::user, fmt::format("{}{}{}", stage.opening, text, stage.closing)}},
      .max_tokens = longest_answer,
      .temperature = 0.2f};
  Extractions answer;
  try {
    answer = ask<Extractions>(model_, request, call_);
  } catch (const LlmError& error) {
    if (error.kind() != LlmError::Kind::truncated_response) throw;
    if (may_split(pieces, depth)) return split("truncated-output");
    if (!stage.joins) throw;
    return give_up(stage, pieces, error.what());
  }
  if (const auto fault = answer.invented(given))
    return may_split(pieces, depth) ? split("ungrounded-extractions")
                                    : give_up(stage, pieces, *fault);
  if (!answer.is_complete(given)) {
    // A join is not split for observations it passes over, nor is a group that may not be split
    // further: complete() gets the ids, and the result is kept as the answer.
    if (!stage.joins && may_split(pieces, depth)) return split("incomplete-coverage");
    answer.complete(given);
  }
  // What give_up() returns does not come through here, so the next reading asks for it again.
  keep(key, json::write(record::to_json(answer)));
  return std::move(answer.extractions);
}

bool LongSession::may_split(Pieces pieces, int depth) {
  // Two pieces are the least, so that neither half is empty. A yes is counted at once, so callers
  // ask only when they will split.
  if (pieces.size() < 2 || depth >= deepest_split || splits_ == most_splits) return false;
  ++splits_;
  return true;
}

std::vector<Extraction> LongSession::work_on_halves(const Stage& stage, Pieces pieces, int depth) {
  const std::size_t half = pieces.size() / 2;
  std::vector<Extraction> found = work(stage, pieces.first(half), depth + 1);
  std::ranges::move(work(stage, pieces.subspan(half), depth + 1), std::back_inserter(found));
  return found;
}

std::vector<Extraction> LongSession::give_up(const Stage& stage, Pieces pieces,
                                             const std::string& fault) {
  std::vector<Extraction> unchanged;
  // The extraction pointers are set for joins only, and lead into found_: what could not be joined
  // goes on as it was.
  if (stage.joins) {
    for (const Piece& piece : pieces) unchanged.push_back(*piece.extraction);
    return unchanged;
  }
  // A few parts may be missing from a long session, but no more.
  const std::size_t most_dropped = std::min<std::size_t>(pieces_ / 20, 3);
  dropped_ += pieces.size();
  if (dropped_ > most_dropped)
    throw ConsolidateError(
        ConsolidateError::Kind::ungrounded_extractions,
        fmt::format("{} of {} map part(s) came back ungrounded at the split limit (cap {}): {}",
                    dropped_, pieces_, most_dropped, fault));
  log_consolidator.warn(
      "map output ungrounded at the split limit; dropping part(s) without a checkpoint",
      {{"session", part_.session.text()}, {"discarded", dropped_}, {"max_drops", most_dropped}});
  return unchanged;
}

// --- The whole -----------------------------------------------------------------------------------

void LongSession::join_all() {
  std::vector<std::vector<Piece>> groups;
  std::size_t used = 0;
  for (const Extraction& extraction : found_)
    add_to_groups(groups, used, limits_.chunk,
                  Piece{extraction.text(), extraction.observation_ids, &extraction});
  const Stage stage{
      .name = "reduce-v2",
      .prompt = embedded::text("knowledge/prompts/reduce.txt"),
      .opening =
          fmt::format("Session id: {}\nThe evidence extracted so far.\n\n", part_.session.text()),
      .closing =
          "Merge this group per your instructions. Reply with ONE JSON object matching the "
          "ExtractionResult schema and nothing else.",
      .joins = true};
  // Collected apart, because the pieces point into found_ until the last group is done; replacing
  // it earlier would leave give_up() with dangling pointers.
  std::vector<Extraction> joined;
  for (const std::vector<Piece>& group : groups)
    std::ranges::move(work(stage, group), std::back_inserter(joined));
  found_ = std::move(joined);
}

std::optional<std::string> LongSession::evidence(std::size_t longest) {
  constexpr int most_passes = 8;
  const auto plan = chunks();
  if (!plan) return std::nullopt;
  // Counted before the first request, as give_up() measures its losses against the whole session.
  for (const std::vector<Piece>& chunk : *plan) pieces_ += chunk.size();
  Stage stage{.name = "map-v2",
              .prompt = embedded::text("knowledge/prompts/map.txt"),
              .closing =
                  "\nGround every extraction in the observation ids above. Reply with ONE JSON "
                  "object matching the ExtractionResult schema and nothing else.",
              .joins = false};
  for (std::size_t i = 0; i < plan->size(); ++i) {
    stage.opening = fmt::format("Session id: {}\nChunk {}/{} of this session's observations.\n\n",
                                part_.session.text(), i + 1, plan->size());
    if (!fits(stage, (*plan)[i])) return std::nullopt;
    std::ranges::move(work(stage, (*plan)[i]), std::back_inserter(found_));
  }

  const auto text = [&] {
    std::string told =
        "Evidence extractions (the session's observation log was reduced to these grounded "
        "claims; cite the observation ids in the page body when grounding a claim):\n\n";
    for (const Extraction& extraction : found_) told += extraction.text();
    return found_.empty() ? told + "(none)" : told;
  };
  std::string all = text();
  for (int pass = 0; pass < most_passes && found_.size() > 1 && length(all) > longest; ++pass) {
    join_all();
    std::string joined = text();
    const bool has_helped = length(joined) < length(all);
    // Taken even if it is no shorter, because found_ has changed already and cited() reads that.
    // Going from 50,000 to 30,000 allows another pass; from 30,000 to 30,500 ends the loop.
    all = std::move(joined);
    if (!has_helped) break;
  }
  // The cut shortens the text alone: cited() still names the observations of findings beyond it.
  return length(all) > longest ? cut(all, longest) : all;
}

std::vector<Uuid> LongSession::cited() const {
  std::set<std::string> ids;
  for (const Extraction& extraction : found_)
    ids.insert(extraction.observation_ids.begin(), extraction.observation_ids.end());
  std::vector<Uuid> observations;
  for (const std::string& id : ids) observations.push_back(*Uuid::parse(id));
  return observations;
}

std::string LongSession::mark(std::string_view wishes) const {
  std::string events;
  store_.read([&](db::Connection& db) {
    observations::for_each(db, part_, [&](const observations::Observation& event) {
      // One hash of fixed length per event spares holding all bodies at once. A change of kind or
      // importance alone does not alter the mark.
      events += digest::sha256_hex_of({event.id.text(), event.title, event.body});
    });
  });
  return digest::sha256_hex_of({"v2", model_.model(), wishes, events});
}

CompiledPage LongSession::compile(const llm::Request& request) {
  // Of the messages only the first counts, so there has to be one. The key is remembered for
  // refuse_page().
  page_key_ = digest::sha256_hex_of(
      {"final-v2", model_.model(), request.system.value_or(""), request.messages.front().text});
  if (auto known = read_kept<CompiledPage>(find(page_key_))) return *std::move(known);
  CompiledPage page = ask<CompiledPage>(model_, request, call_);
  keep(page_key_, json::write(record::to_json(page)));
  return page;
}

void LongSession::refuse_page() {
  // Overwrites only the page; answers for chunks and joins stay, so the next reading need not ask
  // for them again.
  keep(page_key_, "");
}

}  // namespace orvane::knowledge
