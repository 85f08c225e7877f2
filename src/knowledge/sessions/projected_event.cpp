/*
 * Judges single events of a session and writes them out for a model. silent_kind finds those that
 * can be counted instead of shown, score and is_waypoint rank the others, and block gives an
 * event's header with as much of its body as is allowed. own_text gives only what was said or put
 * out. None of these change the event, so they can be called in any order.
 */
#include "knowledge/sessions/projected_event.h"

#include <algorithm>
#include <fmt/format.h>
#include <re2/re2.h>

#include "base/text.h"
#include "core/clip.h"
#include "core/observation_text.h"
#include "core/prompt_parts.h"

namespace orvane::knowledge {
namespace {

using enum HookEvent;

// Whoever looks for a word in an event looks no further.
constexpr std::size_t probed = 4000;

// The base of the score: what people say and how a session ends go far above single tool calls. A
// stop with text is worth 88, an empty one 55.
int score_of_kind(const observations::Observation& event) {
  switch (event.kind) {
    case user_prompt:
      return 100;
    case session_end:
      return 95;
    case pre_compact:
      return 90;
    case stop:
      return text::is_blank(event.body) ? 55 : 88;
    case post_compaction:
      return 85;
    case post_tool_use:
      return 30;
    case notification:
      return 25;
    case session_start:
      return 20;
    case pre_tool_use:
      return 5;
    default:
      return 15;
  }
}

// Title and body are searched together, but only the beginning of the body, so long output does
// not slow the search.
std::string probe(const observations::Observation& event) {
  return fmt::format("{}\n{}", event.title, first_characters(event.body, probed));
}

// As JSON has them in what tools give.
std::string with_line_breaks(std::string_view escaped) {
  std::string text(escaped);
  for (const auto& [from, to] :
       {std::pair("\\n", "\n"), std::pair("\\r", "\r"), std::pair("\\t", "\t")})
    text = text::replace_all(std::move(text), from, to);
  return text;
}

// Bodies that begin so have header lines of the hook before the output.
bool is_tool_envelope(std::string_view body) {
  return body.starts_with("tool_family:") || body.starts_with("tool:");
}

// The header alone is no output, nor is the placeholder that says nothing was captured.
bool has_no_output(std::string_view body) {
  const std::string_view output =
      text::trim(is_tool_envelope(body) ? observation_text::tool_text_in(body) : body);
  return output.empty() || text::equal_ignoring_ascii_case(output, "(no output captured)");
}

}  // namespace

// The numbers returned are positions in `silent_kinds`, so both have to change together. Kinds not
// named here are not silent, even with a blank body.
std::optional<std::size_t> silent_kind(const observations::Observation& event) {
  const std::string_view body = event.body;
  switch (event.kind) {
    case post_tool_use:
      // A failed call is kept even without output, since the failure itself is worth telling.
      if (has_no_output(body) && !observation_text::is_failed_call(body)) return 0;
      break;
    case pre_tool_use:
      if (has_no_output(body)) return 1;
      break;
    case stop:
      if (text::is_blank(body)) return 2;
      break;
    case session_start:
      if (text::is_blank(body)) return 3;
      break;
    default:
      break;
  }
  return std::nullopt;
}

bool ProjectedEvent::echoes_memory() const {
  static const RE2 own_words(
      R"((?i)long-term memory \(orvane\)|install orvane routing|memory_query searches only one project)");
  return RE2::PartialMatch(probe(observation), own_words);
}

// Sums up place, kind, importance and words. A prompt "fix the cache" of importance 5 in the
// middle of 101 events gets 40 + 100 + 5 + 45 = 190.
int ProjectedEvent::score() const {
  static const RE2 telling(
      "(?i)root "
      "cause|fix|failed|failure|error|bug|regression|decision|decided|gotcha|rule|always|never"
      "|migration|scope|workspace|project|auth|test|clippy|release");
  // Later events get up to 80 more. A session of one event has no distance to divide by, so it
  // gets 0.
  int score = total < 2 ? 0 : static_cast<int>(position * 80 / (total - 1));
  score += score_of_kind(observation) + observation.importance;
  if (is_end()) score += 100;
  // Counts once, however many of the words are found, and parts of words count as well: "fixed"
  // matches by "fix".
  if (RE2::PartialMatch(probe(observation), telling)) score += 45;
  if (observation.importance >= 9) score += 45;
  if (observation.body.find("```") != std::string::npos) score += 8;
  // What the memory said itself often has telling words too; this takes away more than they add.
  if (echoes_memory()) score -= 80;
  return score;
}

bool ProjectedEvent::is_waypoint() const {
  // Up to 16 places are spread evenly from the first event to the last. With 16 events or fewer
  // each one is a waypoint.
  const std::int64_t count = std::min<std::int64_t>(total, 16);
  if (count < 2) return true;
  // The only one that can be here: (total - 1) * k / (count - 1), rounded down.
  const std::int64_t k = (position * (count - 1) + total - 2) / (total - 1);
  // Of 31 events every second one is a waypoint. Position 4 gives k = (60 + 29) / 30 = 2, which
  // leads back to 4; position 5 gives k = 3, which leads to 6, so it is none.
  return (total - 1) * k / (count - 1) == position;
}

ProjectedEvent::Block ProjectedEvent::block(std::size_t longest_body) const {
  // Names the members in the order of their declaration, so a member added to Observation or moved
  // there has to be followed here.
  const auto& [id, kind, title, body, provenance, trust, created_at, importance] = observation;
  std::string text = fmt::format(
      "\n--- observation {}/{} ---\nid: {}\nkind: {}\ntitle: {}\nimportance: {}\ncreated_at: {}\n",
      position + 1, total, id.text(), record::name(kind), clip(title, 500, "observation title"),
      importance, rfc3339(created_at));
  if (provenance && !text::is_blank(provenance->extension))
    text += fmt::format("extension: {}\n", clip(provenance->extension, 128, "extension"));
  if (provenance && !text::is_blank(provenance->event))
    text += fmt::format("source_event: {}\n", clip(provenance->event, 128, "source event"));

  text.append("body:\n");
  if (kind == user_prompt && body.size() > longest_body) {  // the question may stand below what was pasted
    text.append(shortened(body, longest_body)).append("\n");
    return {std::move(text), true};
  }
  // A view of the body's beginning, so comparing the two sizes is enough to see whether anything
  // was cut.
  const std::string_view shown = first_characters(body, longest_body);
  text.append(shown);
  const bool is_cut = shown.size() < body.size();
  if (is_cut)
    text += fmt::format(
        "\n[observation body truncated; {} chars omitted; full original remains in SQLite as "
        "observation id {}]",
        text::count_code_points(std::string_view(body).substr(shown.size())), id.text());
  text += '\n';
  return {std::move(text), is_cut};
}

bool ProjectedEvent::is_conversation() const {
  const HookEvent kind = observation.kind;
  return kind == user_prompt || kind == pre_compact || kind == post_compaction || kind == stop ||
         kind == session_end;
}

std::optional<std::string> ProjectedEvent::own_text() const {
  if (echoes_memory()) return std::nullopt;
  const std::string_view body = observation.body;
  if (observation.kind == user_prompt) {
    // A prompt of which said_in leaves only blanks counts as nothing said.
    std::string said = said_in(with_line_breaks(body), Voice::pasted);
    return text::is_blank(said) ? std::nullopt : std::optional(std::move(said));
  }
  const std::string_view said =
      is_tool_envelope(body) ? observation_text::tool_text_in(body) : body;
  return said.empty() ? std::nullopt : std::optional(with_line_breaks(said));
}

}  // namespace orvane::knowledge
