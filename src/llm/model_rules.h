// What a service allows depends on the model's name. Whatever is known of that stands in this one
// place: nowhere else does a name decide. A model that is not known here gets the plainest request,
// and a service that refuses a member by its name is asked once more without it
// (llm/spare_members.h).
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "core/settings/llm.h"

namespace orvane::llm {

// --- OpenAI --------------------------------------------------------------------------------------

struct OpenAiRules {
  // `max_completion_tokens` takes the place of `max_tokens`, which models that reason refuse.
  bool uses_completion_tokens = true;
  bool takes_temperature = false;
  std::optional<std::uint32_t> most_tokens;
  std::optional<ReasoningEffort> effort;  // the nearest to the wish that the model takes
};
OpenAiRules openai_rules(std::string_view model, std::optional<ReasoningEffort> wish);

// --- Claude --------------------------------------------------------------------------------------

struct ClaudeRules {
  bool takes_temperature = true;
  // Of the tool that carries a structured answer. A model that thinks refuses to be forced, and
  // some think unasked: there the tool is only offered, and an answer in words counts too.
  bool can_be_forced = true;
  std::string_view thinking;  // empty: not mentioned
  std::optional<ReasoningEffort> effort;
};
ClaudeRules claude_rules(std::string_view model, std::optional<ReasoningEffort> wish);

// --- Gemini --------------------------------------------------------------------------------------

// Whether the model can be told not to think. Its thoughts count as part of the answer's length.
bool gemini_can_skip_thoughts(std::string_view model);

// --- OpenCode ------------------------------------------------------------------------------------

// One address has models of many makers, each behind its maker's protocol.
enum class OpenCodeProtocol { responses, messages, chat };
// Its plan "Go" has some models that the other has not.
OpenCodeProtocol opencode_protocol(std::string_view model, bool is_go_plan);

}  // namespace orvane::llm
