// What a whole session has used of language models, by what its agent has written down.
#pragma once

#include <filesystem>
#include <optional>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "hooks/token_call.h"

namespace orvane::cli {

// Claude Code begins the transcript of a fork with all that its conversation was before. That is paid for, so
// a hook keeps in mind when it saw a transcript begin. Nothing where none did.
void note_claude_begin(const std::filesystem::path& data_dir, const std::filesystem::path& transcript);
std::optional<Micros> claude_begin(const std::filesystem::path& data_dir,
                                   const std::filesystem::path& transcript);

// With its subagents. Reads all of the transcript: a second for each gigabyte.
std::optional<hooks::TokenTotal> claude_total(const std::filesystem::path& transcript,
                                              const std::filesystem::path& data_dir);
std::optional<hooks::TokenTotal> codex_total(const std::filesystem::path& transcript);

// Those that were written to last, newest first.
std::vector<std::filesystem::path> subagent_transcripts(
    const std::filesystem::path& claude_transcript, std::size_t most);

// Codex keeps its transcripts by the day on which the session began.
std::optional<std::filesystem::path> find_codex_transcript(const std::filesystem::path& codex_home,
                                                           std::string_view session);

// Antigravity tells the running total only to its status line. `status` is what that is given.
void keep_antigravity_total(const std::filesystem::path& data_dir, const json::Value& status);
std::optional<hooks::TokenTotal> antigravity_total(const std::filesystem::path& data_dir,
                                                   std::string_view session);

}  // namespace orvane::cli
