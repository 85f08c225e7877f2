// Asks a language model which sentences state a preference, and how it reads in one line.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "base/time.h"
#include "core/sanitize.h"
#include "knowledge/profile/preferences.h"
#include "llm/model.h"

namespace orvane::knowledge {

// The model that a search through the projects may ask, and how often.
struct ProfileModel {
  llm::Model* model = nullptr;  // none: rules have to do
  std::uint32_t max_tokens = 2000;
  const Sanitizer& sanitizer;
  std::stop_token stop{};
  bool is_awaited = false;

  // Attempts that are left for sentences, and for entries.
  int sentences = 8;
  int entries = 16;
  // Answers that were of use, and failures after which rules had to do.
  std::uint64_t calls = 0;
  std::uint64_t fallbacks = 0;
};

struct Sentence {
  std::string text;
  std::string session;
  std::optional<std::string> speaker{};  // ActorContext::identity_key
  Micros at = 0;
};

struct Unjudged {};  // by the model: rules have to
struct Refused {};   // it is no preference
using Verdict = std::variant<Unjudged, Refused, Preference>;

// One for each sentence. An answer that was cut short is asked for again in halves. Throws only
// llm::Stopped.
std::vector<Verdict> classify(const std::vector<Sentence>& sentences, const llm::CallScope& scope,
                              ProfileModel& model);

}  // namespace orvane::knowledge
