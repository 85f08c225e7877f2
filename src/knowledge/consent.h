// What is learned of sessions, and has to wait for a person, whichever way it comes: text that a
// tool gave, such as a web page that an agent read, may ask for anything, and a model may well
// believe it.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "knowledge/people_said.h"

namespace orvane::knowledge {

struct LearnedPage {
  std::string_view path;
  std::string_view title;
  std::string_view body;  // as it would be
  bool is_rule = false;   // agents obey it
  ClaimedWords words{};   // of a rule
};

// Why nobody but a person may let it be written; nothing where policy may. `told` are the sessions
// that it comes from.
std::optional<std::string> reason_to_wait(db::Connection& db, const Scope& scope,
                                          const std::vector<sessions::Session>& told,
                                          const LearnedPage& page);

// Somebody has turned it down, or has deleted it and not said it again in these sessions.
std::optional<std::string_view> refusal(db::Connection& db, const Scope& scope,
                                        const std::vector<sessions::Session>& told,
                                        std::string_view path, std::string_view title);

}  // namespace orvane::knowledge
