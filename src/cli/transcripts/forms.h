// How each agent writes down its sessions: a row, and a file of its own for the form of its records. Both are in
// core/agents/ for those that have their file there.
#pragma once

#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "base/json.h"
#include "core/agents/records.h"

namespace orvane::cli::transcripts {

using orvane::transcripts::Branches;
using orvane::transcripts::Event;
using orvane::transcripts::Form;
using orvane::transcripts::member;
using orvane::transcripts::message_text;
using orvane::transcripts::Node;
using orvane::transcripts::Reader;
using orvane::transcripts::Teller;
using orvane::transcripts::time_of_millis;
using orvane::transcripts::uuid_in;

std::span<const Form> forms();

std::optional<Node> gemini_node(const json::Value& record);
std::optional<Node> pi_node(const json::Value& record);

Reader read_antigravity();
Reader read_command_code();
Reader read_copilot();
Reader read_crush();
Reader read_gemini();
Reader read_grok();
Reader read_kimi();
Reader read_kiro();
Reader read_kiro_3();
Reader read_open_code();
Reader read_open_code_2();
Reader read_pi();

std::string directory_of_antigravity(const std::filesystem::path& conversation);

}  // namespace orvane::cli::transcripts
