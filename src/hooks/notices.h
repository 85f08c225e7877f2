// Short notes for an agent whose session starts. They name what waits, and quote nothing of it. Names may
// come from a marker file of somebody else's repository, so they stand in quotes and are cut.
#pragma once

#include <cstdint>
#include <string>

#include "store/projects/projects.h"
#include "store/sessions/handoffs.h"
#include "store/sessions/latest_work.h"

namespace orvane::hooks {

std::string inbox_notice(std::uint64_t messages, const projects::Project& project);
std::string lint_notice(std::uint64_t warnings, const projects::Project& project);

// For the first session from a checkout that says itself which project it belongs to.
std::string first_visit_notice(const projects::Project& project);

// Of a handoff that the session does not get by itself; `place` is the directory in which it waits, where
// that is another one.
std::string handoff_notice(const handoffs::Handoff& handoff, Micros now, std::string_view place = {});
// Of work that no handoff tells of.
std::string unfinished_notice(const sessions::Activity& activity, const projects::Project& project,
                              Micros now);

}  // namespace orvane::hooks
