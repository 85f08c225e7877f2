/*
 * Reads the events of one session in one project and folds them into a single record of requests,
 * tool calls, failures, answers and times, from which a one-line summary can be made. Events take
 * two paths: Turns decides which prompts and stops belong to this project, also looking at turns
 * seen elsewhere, while add() counts what happened here. Both need the events in order of time,
 * because later ones overwrite fields such as the last answer. Missing titles and requests are
 * filled in only after the last event.
 */
#include "knowledge/sessions/story.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/text.h"
#include "core/observation_text.h"
#include "core/prompt_parts.h"
#include "core/prompts.h"
#include "store/sessions/latest_work.h"
#include "store/sessions/sessions.h"

namespace orvane::knowledge {
namespace {

using observations::Observation;
using namespace observation_text;

// Agents begin so what they ask of an agent that they send out. The task comes below.
constexpr std::string_view subagent_opening = "You are a subagent spawned by another session.";

// What the observation would call the session; empty where it says nothing of its own.
std::string title_in(const Observation& observation) {
  // The opening is the same for all such agents, so the first line of the body that is neither it
  // nor noise serves as the title, cut to 80 characters.
  if (text::trim(observation.title) == subagent_opening) {
    for (const std::string_view line : text::split(observation.body, '\n'))
      if (text::trim(line) != subagent_opening && !is_noise_prompt(line))
        return text::shortened_to_characters(text::trim(line), 80);
    return "";
  }
  // A title that merely repeats the kind of event, is noise or follows the pattern of tool titles
  // would tell a reader nothing about the session.
  const bool says_something = observation.kind != HookEvent::session_start &&
                              observation.title != record::name(observation.kind) &&
                              !is_noise_prompt(observation.title) &&
                              !read_tool_title(observation.title);
  return says_something ? observation.title : "";
}

SessionStory::Event event_of(const Observation& observation) {
  std::string kind(record::name(observation.kind));
  if (const auto& from = observation.provenance)
    kind += fmt::format(" [{}:{}]", from->extension, from->event);
  return {std::move(kind), observation.title, observation.created_at};
}

// Updates two views of what was asked: the lists of prompts and requests, and the running request
// with the last prompt. Injected text can be kept out of one and not the other, because the title
// and the full prompt are tested separately.
void add_prompt(SessionStory& story, const Observation& observation) {
  constexpr std::size_t longest_request = 600;
  const std::string& prompt = observation.body.empty() ? observation.title : observation.body;
  if (!is_injected_prompt(observation.title)) {
    story.prompts.push_back(observation.title);
    story.requests.push_back(in_short(prompt, longest_request));
  }
  // Returns before last_prompt and is_last_done are touched, so text that the user did not write
  // cannot reopen work that was done.
  if (text::is_blank(prompt) || starts_with_markup_tag(prompt) || is_injected_prompt(prompt))
    return;
  // A prompt such as "continue" leaves the request as it was, but still becomes the last prompt. A
  // short one is joined to the request before it, if there is one; a longer one replaces it.
  if (!refers_to_earlier_prompt(prompt)) {
    const bool goes_on = is_few_words(prompt) && !story.request.empty();
    story.request = goes_on ? with_next_request(story.request, prompt) : prompt;
    story.has_named_work |= !is_few_words(prompt);
  }
  story.last_prompt = prompt;
  story.is_last_done = false;
}

void add_call(SessionStory& story, const Observation& observation) {
  const auto tool = read_tool_title(observation.title);
  const std::string name = tool ? tool->name : observation.title;
  // Where the title gives no tool name, the whole title is the key. calls_phrase() recognises such
  // keys and counts them without naming them.
  ++story.calls[name.empty() ? observation.title : name];
  story.last_tool = observation.title;
  if (is_failed_call(observation.body)) {
    const std::string error = text::collapse_white_space(tool_text_in(observation.body));
    // Overwritten by each later failure, so the last one stays.
    story.last_failure = {name, text::shortened(error, 240)};
    ++story.failed_calls;
  }
}

void add_stop(SessionStory& story, const Observation& observation) {
  story.is_last_done = is_normal_stop(observation.title);
  // A stop without text keeps the answer of an earlier one.
  if (!text::is_blank(observation.body)) story.last_answer = observation.body;
  story.stopped_at = observation.created_at;
}

void add_end(SessionStory& story, const Observation& observation) {
  story.end_reason = text::collapse_white_space(end_reason_in(observation.body));
  story.ended_at = observation.created_at;
}

// Puts the turns of a session together from what its projects saw.
class Turns {
 public:
  Turns(SessionStory& story, bool is_home) : story_(story), is_home_(is_home) {}

  // Holds a prompt back until it is clear whether this project tells the turn. At home, a prompt
  // asked here is told at once, and one asked elsewhere as soon as a tool result or a stop arrives
  // here. Away from home, only a stop here settles it. So a turn asked here that stops elsewhere
  // is dropped by a project that is not the session's home.
  void follow(const Observation& event, bool is_here) {
    const bool is_result = event.kind == HookEvent::stop || event.kind == HookEvent::post_tool_use;
    if (event.kind == HookEvent::user_prompt) {
      // A new prompt closes the turn before it, which may have had no stop. This has to happen
      // before request_ is overwritten.
      finish();
      request_ = event;
      is_asked_here_ = is_here;
      story_.is_asked_here |= is_here;
      if (is_here && is_home_) tell();
    } else if (is_result && is_here && (is_home_ || event.kind == HookEvent::stop)) {
      tell();
    }
    if (event.kind != HookEvent::stop) return;
    // A stop elsewhere counts only if its turn was told here; otherwise its answer would stand
    // beside a request that it does not belong to.
    if (is_here || is_told_) add_stop(story_, event);
    request_.reset();
  }

  // The last one may never have ended.
  void finish() {
    if (is_asked_here_) tell();
    request_.reset();
    is_told_ = false;
  }

 private:
  // Does nothing when no prompt is waiting, so the second and later tool results of a turn do not
  // tell it again.
  void tell() {
    if (!request_) return;
    if (story_.title.empty()) story_.title = title_in(*request_);
    add_prompt(story_, *request_);
    request_.reset();
    is_told_ = true;
  }

  SessionStory& story_;
  const bool is_home_;
  std::optional<Observation> request_{};  // not told yet
  bool is_asked_here_ = false;
  bool is_told_ = false;
};

// Receives this project's own events only. Prompts and stops fall to the default branch because
// Turns has dealt with them.
void add(SessionStory& story, const Observation& observation) {
  story.events.push_back(event_of(observation));
  story.trust = std::min(story.trust.value_or(observation.trust), observation.trust);
  switch (observation.kind) {
    case HookEvent::session_start:
      if (!story.started_at) story.started_at = observation.created_at;
      break;
    case HookEvent::post_tool_use:
      add_call(story, observation);
      break;
    case HookEvent::session_end:
      add_end(story, observation);
      break;
    default:
      break;
  }
}

// Divisions round down and smaller units are dropped: 59 seconds give "59s", 3599 give "59m", 3600
// give "1h" and 3900 give "1h 5m".
std::string duration(Micros time) {
  const std::int64_t seconds = time / micros_per_second;
  const std::int64_t minutes = seconds / 60, hours = minutes / 60;
  if (minutes == 0) return fmt::format("{}s", seconds);
  if (hours == 0) return fmt::format("{}m", minutes);
  return minutes % 60 == 0 ? fmt::format("{}h", hours)
                           : fmt::format("{}h {}m", hours, minutes % 60);
}

std::string counted(std::string_view what, std::uint64_t count) {
  return fmt::format("{} {}{}", count, what, count == 1 ? "" : "s");
}

// The tools that were used most.
std::string calls_phrase(const std::map<std::string, int>& calls) {
  constexpr std::size_t most_named = 3;
  int total = 0;
  std::vector<std::pair<int, std::string>> by_count;
  for (const auto& [tool, count] : calls) {
    total += count;
    // The negated count makes an ascending sort put the most used tool first, with equal counts in
    // order of name. With Edit 5, Bash 5, Read 2 and Grep 1, the total is 13, the named ones are
    // Bash, Edit and Read, and 1 more is mentioned.
    if (!read_tool_title(tool)) by_count.emplace_back(-count, tool);
  }
  std::string phrase = counted("completed tool call", total);
  if (by_count.empty()) return phrase;

  std::ranges::sort(by_count);
  std::vector<std::string> names;
  for (const auto& [count, tool] : by_count)
    if (names.size() < most_named) names.push_back(tool);
  phrase += " across " + text::joined_with_and(names);
  if (calls.size() > names.size())
    phrase += fmt::format(" and {} more", calls.size() - names.size());
  return phrase;
}

}  // namespace

SessionStory session_story(db::Connection& db, const observations::Part& part,
                           std::optional<std::int64_t> arrived) {
  SessionStory story;
  std::string other_title;
  // Collected in full before the main pass, so that its iterator stays valid while the two lists
  // are merged.
  std::vector<Observation> elsewhere;
  observations::for_each_turn_elsewhere(
      db, part, [&](const Observation& event) { elsewhere.push_back(event); }, arrived);
  auto next_elsewhere = elsewhere.begin();
  const auto session = sessions::find(db, part.session);
  // A session that is not found is treated as if it began here.
  Turns turns(story, !session || session->scope == part.scope);
  observations::for_each(
      db, part,
      [&](const Observation& event) {
        // Merges by time. Of two events at the same moment, the one from this project goes first.
        while (next_elsewhere != elsewhere.end() && next_elsewhere->created_at < event.created_at)
          turns.follow(*next_elsewhere++, false);
        if (other_title.empty() && event.kind != HookEvent::user_prompt)
          other_title = title_in(event);
        turns.follow(event, true);
        add(story, event);
      },
      arrived);
  while (next_elsewhere != elsewhere.end()) turns.follow(*next_elsewhere++, false);
  // Has to come after the events left over from elsewhere: one of them may be the stop that
  // decides who tells the last turn.
  turns.finish();
  // Short prompts alone do not say what the work is, so the request before this session is looked
  // up. If all of them pointed back, it becomes the request, or the last prompt does where there
  // is none. If there is a short request, it is joined to the earlier one.
  if (session && !story.has_named_work && !story.last_prompt.empty()) {
    const auto before = sessions::request_before(db, *session);
    if (story.request.empty())
      story.request = before.value_or(story.last_prompt);
    else if (before)
      story.request = with_next_request(*before, story.request);
  }
  if (story.title.empty()) story.title = other_title;
  if (story.title.empty()) story.title = "Session " + part.session.text();
  story.files = observations::files_touched(db, part);
  return story;
}

std::string summary_sentence(const SessionStory& story) {
  std::vector<std::string> parts;
  if (!story.prompts.empty()) parts.push_back(counted("prompt", story.prompts.size()));
  if (!story.calls.empty()) parts.push_back(calls_phrase(story.calls));
  if (story.failed_calls > 0) parts.push_back(fmt::format("{} failed", story.failed_calls));
  // Stays 0 unless both ends are known, and anything under a second is not mentioned.
  const Micros time = story.started_at && story.ended_at ? *story.ended_at - *story.started_at : 0;
  if (time >= micros_per_second) parts.push_back("over " + duration(time));
  if (!story.end_reason.empty())
    parts.push_back(fmt::format("ended ({})", text::shortened_to_characters(story.end_reason, 60)));
  return parts.empty() ? "" : fmt::format("{}.", fmt::join(parts, ", "));
}

}  // namespace orvane::knowledge
