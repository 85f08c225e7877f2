/*
 * Writes what a starting agent reads about earlier work: deliver_handoff tells a handoff that was
 * left for it, and recovery_snapshot puts together what was recorded of a session that gave no
 * handoff text. Small helpers each return one Markdown section, or an empty string when there is
 * nothing to tell, so the sections can simply be joined. The joined text is escaped, cut to its
 * limit and fenced, while orvane's own header and closing note stay outside the fence. Rows have
 * to come newest first, as the helpers take the first match for the latest.
 */
#include "hooks/earlier_work.h"

#include <fmt/format.h>

#include <algorithm>
#include <vector>

#include "base/text.h"
#include "core/clip.h"
#include "core/observation_text.h"
#include "core/prompt_parts.h"
#include "core/prompts.h"
#include "core/untrusted_history.h"

namespace orvane::hooks {
namespace {

using observations::Entry;

// The handoff's budget counts code points, while the snapshot's limit counts bytes.
std::size_t length(std::string_view text) { return text::count_code_points(text); }

// The quote goes on both sides of an item: with a backtick, a.cpp is listed as `a.cpp`.
std::string listed(std::string_view heading, const std::vector<std::string>& items,
                   std::string_view quote = "") {
  if (items.empty()) return {};
  std::string list = fmt::format("\n**{}**\n", heading);
  for (const std::string& item : items) list += fmt::format("- {1}{0}{1}\n", item, quote);
  return list;
}

// The ellipsis comes on top of the limit, so a text cut to 500 characters has 501.
std::string beginning(std::string_view text, std::size_t characters) {
  const std::string_view first = first_characters(text, characters);
  return std::string(first) + (first.size() < text.size() ? "…" : "");
}

// What a tool got or gave, without what is noted of the call; the whole text of other events.
std::string_view told_by(const Entry& row) {
  const std::string_view tool_text = text::trim(observation_text::tool_text_in(row.body));
  if (!tool_text.empty()) return tool_text;
  return text::is_blank(row.body) ? text::trim(row.title) : text::trim(row.body);
}

// A tool call of which nothing was kept.
bool is_empty_call(const Entry& row) {
  // A blank body is no empty call here, since told_by then falls back to the title. Otherwise each
  // line has to be one of those below: a body of "tool_family: unknown" and "outcome: unknown" is
  // empty, but any other outcome makes the call worth telling.
  if (!row.kind.ends_with("-tool-use") || text::is_blank(row.body) ||
      row.body.find("\n---\n") != row.body.npos)
    return false;
  return std::ranges::all_of(text::split(row.body, '\n'), [](std::string_view line) {
    line = text::trim(line);
    return line.empty() || line == "tool_family: unknown" || line.starts_with("tool_call_id: ") ||
           line == "outcome: unknown";
  });
}

std::string last_answer(const std::vector<Entry>& newest_first) {
  for (const Entry& row : newest_first) {
    const std::string_view answer = text::trim(row.body);
    // A stop without text is passed over, so the answer may come from an earlier stop.
    if (row.kind != record::name(HookEvent::stop) || answer.empty()) continue;
    return fmt::format("\n**Latest captured assistant checkpoint**\n{}\n", beginning(answer, 1500));
  }
  return {};
}

// Some of the next steps may be done by now.
std::string told(const sessions::Sequel& sequel) {
  return fmt::format(
      "\n**After this handoff was written** its session went on with {} more request{}, so check what is "
      "done already. The last one{}:\n- {}\n",
      sequel.requests, sequel.requests == 1 ? "" : "s", sequel.is_answered ? ", answered" : ", cut off",
      beginning(text::trim(sequel.last_request), 500));
}

std::string last_requests(const std::vector<Entry>& newest_first,
                          const std::optional<std::string>& request_before) {
  std::vector<std::string> requests;
  for (const Entry& row : newest_first) {
    const std::string_view prompt = text::trim(row.body);
    // A prompt that leans on an earlier one is kept only as the newest, where it shows what was
    // asked last. Skipped prompts do not count towards the three.
    if (is_noise_prompt(prompt) || (!requests.empty() && refers_to_earlier_prompt(prompt))) continue;
    // Inserting in front turns newest first into oldest first: rows C, B, A are listed as A, B, C.
    // The newest is the first to be kept, and so gets 1500 instead of 300.
    requests.insert(requests.begin(), in_short(prompt, requests.empty() ? 1500 : 300));
    if (requests.size() == 3) break;
  }
  if (request_before)
    requests.insert(requests.begin(), in_short(text::trim(*request_before), 300) + " (in the session before)");
  return listed("Recent user requests", requests);
}

// Prompts and stops are left out because other sections of the snapshot tell them. Empty calls
// only fill places that are left: six telling rows and five empty calls give the six and then the
// two newest of the empty ones.
std::string last_activity(const std::vector<Entry>& newest_first) {
  constexpr std::size_t most = 8;
  std::vector<std::string> telling, empty;
  for (const Entry& row : newest_first) {
    const std::string_view text = told_by(row);
    if (text.empty() || row.kind == record::name(HookEvent::stop) ||
        row.kind == record::name(HookEvent::user_prompt) ||
        row.kind == record::name(HookEvent::session_start) ||
        row.kind == record::name(HookEvent::session_end))
      continue;
    (is_empty_call(row) ? empty : telling)
        .push_back(fmt::format("- `{}`: {}\n", row.kind, beginning(text, 500)));
  }
  telling.insert(telling.end(), empty.begin(), empty.end());
  if (telling.empty()) return {};
  telling.resize(std::min(telling.size(), most));
  std::string list = "\n**Most recent recorded activity** (newest first)\n";
  for (const std::string& line : telling) list += line;
  return list;
}

// Says nothing when the page holds all there is. With 50 entries of 120 it names both numbers, and
// observations from other scopes are mentioned even if the page is complete.
std::string bounds(const observations::Page& page) {
  if (page.entries.size() == page.total && page.elsewhere == 0) return {};
  const std::string others =
      page.elsewhere == 0
          ? ""
          : fmt::format("; {} observation(s) from other project scopes were not read",
                        page.elsewhere);
  return fmt::format("\n**Bounds**\n- showing the newest {} of {} observations in this project{}\n",
                     page.entries.size(), page.total, others);
}

}  // namespace

std::string deliver_handoff(const handoffs::Handoff& handoff, const std::optional<sessions::Sequel>& sequel,
                            const std::optional<std::string>& session_page,
                            std::optional<std::size_t> budget) {
  std::string header = fmt::format(
      "> 📥 **orvane: pending handoff from previous session**\n> from `{}` · created {}\n",
      record::name(handoff.from_agent), rfc3339(handoff.created_at));
  if (session_page) {
    header += fmt::format(
        "> session record: `{}` — read it with `memory_read_page` for the full session; when LLM "
        "consolidation is enabled it is rewritten there shortly after the session ends.\n",
        *session_page);
  }
  header += fmt::format("{}\n\n", history_notice);

  // Escaped before anything is measured or cut, so the budget applies to the text as it is sent.
  std::string details = escape_history((sequel ? told(*sequel) : "") +
                                       listed("Open questions", handoff.open_questions) +
                                       listed("Next steps", handoff.next_steps) +
                                       listed("Files touched", handoff.files_touched, "`"));
  std::string summary =
      escape_history(fmt::format("\n**Summary**\n{}\n", text::trim(handoff.summary)));
  if (budget) {
    // Set aside for what is added after the cut: the fence, the line on omitted detail and the
    // closing note.
    constexpr std::size_t for_the_rest = 560;
    const std::size_t room = left_of(*budget, length(header) + for_the_rest);
    // Neither may push the other out.
    if (length(details) + length(summary) > room) {
      // The summary is promised up to half the room, and then gets what the details leave over.
      // With room for 1000, a summary of 900 and details of 300, the details stay whole and the
      // summary gets 700. With a summary of 200 and details of 1500, the summary stays whole and
      // the details get 800.
      const std::size_t for_summary = std::min(length(summary), room / 2);
      details = first_characters(details, room - for_summary);
      summary = first_characters(summary, room - length(details));
      summary += "\n[handoff detail omitted to fit this harness's startup limit]";
    }
  }
  return header + fence_history(details + summary) +
         "\n---\n_**To the receiving agent:** this content IS the pending handoff — already consumed "
         "by the SessionStart hook. A subsequent `memory_handoff_accept` call returns no handoff "
         "(single-use). When the user asks \"where did we leave off?\" or \"any pending handoff?\", "
         "answer from THIS content; do NOT re-call the tool. Call `memory_query` / `memory_recent` "
         "only for additional context beyond what's listed here._\n";
}

std::string recovery_snapshot(const sessions::Activity& session, const observations::Page& newest_first,
                              const std::vector<Entry>& newest_prompts,
                              const std::optional<std::string>& request_before) {
  constexpr std::size_t most_bytes = 6000;
  const std::string header = fmt::format(
      "> 🛟 **orvane: unfinished-session recovery snapshot**\n"
      "> from `{}` session `{}` · last activity {} · its last request was {}\n{}\n\n",
      record::name(session.agent), session.session.text(), rfc3339(session.last_at),
      session.is_answered ? "answered" : "not finished", history_notice);
  constexpr std::string_view footer =
      "\n---\n_**To the receiving agent:** the source session did not emit `SessionEnd` and may "
      "still be live. Treat this as a bounded recovery snapshot, inspect the current working "
      "tree, and verify tool outcomes before continuing. Do not close or overwrite the source "
      "session merely because it appears here._\n";
  const auto& rows = newest_first.entries;
  // The cut below takes the end, so the order is one of importance: requests, answer, activity,
  // bounds. The sections can ask for far more than 6000 bytes, as eight rows of activity alone may
  // have 500 characters each.
  const std::string stored =
      escape_history(last_requests(newest_prompts, request_before) + last_answer(rows) +
                     last_activity(rows) + bounds(newest_first));
  // Fencing an empty text gives the size of the fence itself. Header, fence and footer must
  // together stay under the limit, as the subtraction is unsigned.
  const std::size_t room = most_bytes - header.size() - fence_history("").size() - footer.size();
  return header + fence_history(text::first_bytes(stored, room)).append(footer);
}

}  // namespace orvane::hooks
