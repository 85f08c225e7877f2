// What one project saw of a session, put together by rules alone: its page and its handoff are made
// of this.
//
// Agents change their directory while they work, so a turn may be asked for in one project and end
// in another. It is told as a whole: where the session began, if anything of it happened there, and
// elsewhere if it ended there.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "store/sessions/observations.h"

namespace orvane::knowledge {

struct SessionStory {
  struct Event {
    std::string kind;
    std::string title;
    Micros at;
  };
  struct Failure {
    std::string tool;  // empty where names are not recorded
    std::string error;
  };

  std::string title;  // the first thing that was asked for
  std::vector<Event> events;
  std::vector<std::string> prompts;  // the titles of what the user asked for
  std::vector<std::string> requests;  // the same in their words: whole where these are short, without what was pasted where not
  std::map<std::string, int> calls;  // how often each tool had finished
  std::vector<std::string> files;    // that tools touched, from the checkout's root

  // As a whole, the user's own words. Empty where there were none.
  std::string last_prompt;
  std::string request;  // the last that says what to do, maybe to the session before: "continue" does not
  bool has_named_work = false;  // in more than a few words
  bool is_last_done = false;  // the agent did what was asked last, and stopped
  bool is_asked_here = false;  // for anything at all

  std::string last_answer;  // of the agent
  std::string last_tool;    // the title of its call
  int failed_calls = 0;
  Failure last_failure;
  std::string end_reason;  // as the agent gave it

  // The first start, and the latest of the others.
  std::optional<Micros> started_at, stopped_at, ended_at;
  std::optional<TrustClass> trust;  // the lowest
};

// With `arrived`, as it was when so many events had come.
SessionStory session_story(db::Connection& db, const observations::Part& part,
                           std::optional<std::int64_t> arrived = {});

// "3 prompts, 12 completed tool calls across Edit and Bash, 1 failed, over 1h 5m, ended (clear)."
std::string summary_sentence(const SessionStory& story);

}  // namespace orvane::knowledge
