// The provider `opencode`: models of many makers behind one address and key.
#pragma once

#include <memory>

#include "llm/model.h"
#include "llm/provider_config.h"

namespace orvane::llm {

class OpenCode : public Model {
 public:
  explicit OpenCode(ProviderConfig config);

  std::string_view name() const override { return "opencode"; }
  std::string_view model() const override { return speaker_->model(); }
  Completion complete(const Request& request, const Call& call) override {
    return speaker_->complete(request, call);
  }
  JsonCompletion complete_json(const Request& request, const json::Value& schema,
                               const Call& call) override {
    return speaker_->complete_json(request, schema, call);
  }

 private:
  // For the protocol of the model's maker.
  const std::unique_ptr<Model> speaker_;
};

}  // namespace orvane::llm
