// A short answer that a language model draws from the pages which a search has found, and from
// nothing else.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "llm/model.h"
#include "mcp/reasoning.h"
#include "store/search/answer_evidence.h"

namespace orvane::mcp {

// A page that was found.
struct Snippet {
  Uuid id;
  std::string path;
  std::string title;
  std::string text;
  bool is_superseded = false;
  std::optional<AnswerEvidence> evidence{};
};

// What of them the model gets to see. All that is counted are bytes.
struct AnswerContext {
  std::uint64_t admitted = 0;
  std::uint64_t omitted = 0;
  std::uint64_t clipped = 0;
  std::uint64_t estimated_input_tokens = 0;
  std::uint32_t reserved_output_tokens = 0;
  std::uint64_t max_context_tokens = 0;

  static const record::Table& table();
};

struct AnswerSynthesis {
  std::string answer;
  std::vector<std::string> citations;

  static const record::Table& table();
};

struct AnswerPrompt {
  std::optional<AnswerContext> context{};  // of a model whose window is known
  std::optional<llm::Request> request{};   // nothing when no snippet fits
  // Of the snippets in it. Two pages of one path can't be cited.
  std::map<std::string, bool> can_cite{};

  // The answer with each citation once, or nothing when it cites what was not shown.
  std::optional<AnswerSynthesis> checked(AnswerSynthesis answer) const;
};

// `window` is how many tokens the model takes, the answer included. Without it everything is shown.
AnswerPrompt answer_prompt(std::string_view query, std::vector<Snippet> snippets,
                           ReasoningTier tier, std::optional<std::uint64_t> window);

}  // namespace orvane::mcp
