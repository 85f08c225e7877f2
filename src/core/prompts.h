// Which texts in the user's turn are the user's own words. Agents, and programs around them, put
// others there; no session is named after those, and no recap tells them.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/json.h"

namespace orvane {

// Written by another session, by the agent after it cleared its context, or by a program that
// passes on tasks.
bool is_injected_prompt(std::string_view text);
// Of Codex's own background work.
bool is_codex_internal_prompt(std::string_view text);
// The project's AGENTS.md, which Codex puts before the first prompt.
bool is_agents_md_preamble(std::string_view text);
// "<system-reminder>": a wrapper of the agent.
bool starts_with_markup_tag(std::string_view text);

// Not a request of the user: blank, one of the above but for Codex's, or copied from a terminal.
bool is_noise_prompt(std::string_view text);

// Only "ok", "thanks!", "好的，谢谢", "continue", "where were we?" and the like: what there is to do was said before.
bool refers_to_earlier_prompt(std::string_view text);

// No list has all that people say to go on, in any language: a few words never stand for the work alone.
bool is_few_words(std::string_view prompt);
// What was asked for, and then this. Of many such requests in a row the latest are told.
std::string with_next_request(std::string_view requests, std::string_view next);

// "reload context": the agent lost what it knew when its conversation was shortened.
bool asks_for_recap(std::string_view prompt);

// Where Codex's background work on its memories runs.
bool is_codex_memories_directory(std::string_view path);

// The text of a part of a message, which may be a text itself. Nothing for images and sounds.
std::optional<std::string_view> message_part_text(const json::Value& part);

}  // namespace orvane
