// The provider `cursor`: each call is one run of the program `agent`, with which the user has
// signed in. It finds the question as a file in a directory of its own.
#pragma once

#include <filesystem>

#include "llm/model.h"
#include "llm/provider_config.h"

namespace orvane::llm {

class Cursor : public Model {
 public:
  explicit Cursor(ProviderConfig config);

  std::string_view name() const override { return "cursor"; }
  std::string_view model() const override { return config_.model; }
  Completion complete(const Request& request, const Call& call) override;
  JsonCompletion complete_json(const Request& request, const json::Value& schema,
                               const Call& call) override;

 private:
  std::string run(const Request& request, const json::Value& schema, const Call& call) const;

  const ProviderConfig config_;
  const std::string program_;
  const std::vector<std::string> variables_;  // as "NAME=value"
};

// Whether an agent that works there answers such a call. What it reports of itself is nobody's
// work.
bool is_cursor_question(const std::filesystem::path& directory);

// The JSON in an answer that may have a code fence and words around it. Throws an LlmError.
json::Value json_in_answer(std::string_view answer);

}  // namespace orvane::llm
