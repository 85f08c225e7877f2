// One event in the text that a model reads of a session: how much it matters, and what is told of
// it.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "store/sessions/observations.h"

namespace orvane::knowledge {

struct ProjectedEvent {
  std::int64_t position = 0;  // among all of the session, from 0
  std::int64_t total = 0;
  observations::Observation observation{};

  bool is_end() const { return position == 0 || position == total - 1; }
  int score() const;
  // Of a few events from the whole course of a session: among equals they go first.
  bool is_waypoint() const;

  struct Block {
    std::string text;
    bool is_cut = false;
  };
  Block block(std::size_t longest_body) const;

  // What was said or what a tool gave, without what hooks add; nothing where that says nothing, or
  // only repeats what the memory itself told the agent.
  std::optional<std::string> own_text() const;
  bool is_conversation() const;
  bool echoes_memory() const;
};

// Events of hooks that say nothing but that they were.
constexpr std::array<std::string_view, 4> silent_kinds = {"post-tool-use no-output", "pre-tool-use",
                                                          "empty stop", "empty session-start"};
// The position in `silent_kinds`; nothing for all others.
std::optional<std::size_t> silent_kind(const observations::Observation& event);

}  // namespace orvane::knowledge
