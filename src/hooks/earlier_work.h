// What an agent is told of the work before it, so that it can go on where others stopped.
#pragma once

#include <cstddef>
#include <optional>
#include <string>

#include "store/sessions/handoffs.h"
#include "store/sessions/latest_work.h"
#include "store/sessions/observation_listing.h"

namespace orvane::hooks {

// A handoff that the agent gets with this text. `session_page` sums up the session that left it, if
// there is such a page; `budget` is in characters.
std::string deliver_handoff(const handoffs::Handoff& handoff, const std::optional<sessions::Sequel>& sequel,
                            const std::optional<std::string>& session_page,
                            std::optional<std::size_t> budget);

// Where a session stood that never ended, by the last things it did. Its prompts come apart: the last may have been
// long before. `request_before` is what it went on with if it was asked for nothing else.
std::string recovery_snapshot(const sessions::Activity& session, const observations::Page& newest_first,
                              const std::vector<observations::Entry>& newest_prompts,
                              const std::optional<std::string>& request_before);
constexpr std::int64_t most_in_snapshot = 64;

}  // namespace orvane::hooks
