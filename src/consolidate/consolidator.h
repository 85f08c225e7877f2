// Turns a session into the page that a colleague would have written, by asking a language model.
//
// The model is asked outside the store, for minutes. What is written then has as its condition the page as it
// was before: whatever people or agents have made of it stays.
#pragma once

#include <optional>
#include <stop_token>
#include <string>
#include <vector>

#include "consolidate/compiled_page.h"
#include "core/sanitize.h"
#include "core/settings.h"
#include "llm/model.h"
#include "store/sessions.h"
#include "wiki/admission.h"
#include "wiki/wiki.h"

namespace orvane::consolidate {

struct ConsolidationRequest {
  sessions::Session session;  // its scope is where the page goes, and whose events are told
  Caller caller{};
  std::optional<std::string> instructions{};  // in place of those that the project has
  bool is_preview = false;                    // asks no model and writes nothing
  bool is_awaited = false;                    // by somebody
  std::stop_token stop{};
};

struct SessionOutcome {
  enum class What {
    written,
    kept,      // a person or an agent wrote the page, and it stays
    previewed,
  };
  What what;
  std::string path;
  std::string title{};
  std::string body{};
  std::vector<std::string> tags{};
  std::optional<Uuid> version{};
};

// Any number of threads may use it.
class Consolidator {
 public:
  // All of them have to outlive it.
  Consolidator(Wiki& wiki, AdmissionChain& admission, const Sanitizer& sanitizer, const Config& config,
               llm::Model& model)
      : store_(wiki.store()), wiki_(wiki), admission_(admission), sanitizer_(sanitizer),
        settings_(config.consolidation), model_(model) {}

  // Throws a ConsolidateError, what the model throws, or what the wiki throws.
  SessionOutcome consolidate(const ConsolidationRequest& request);

 private:
  struct Material;
  Material gather(db::Connection& db, const ConsolidationRequest& request) const;
  std::optional<std::string> preferences(db::Connection& db, const ConsolidationRequest& request) const;
  SessionOutcome write(const ConsolidationRequest& request, CompiledPage page, Material material);

  Store& store_;
  Wiki& wiki_;
  AdmissionChain& admission_;
  const Sanitizer& sanitizer_;
  const ConsolidationSettings& settings_;
  llm::Model& model_;
};

}  // namespace orvane::consolidate
