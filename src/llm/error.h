// What goes wrong with language models, and whether trying again helps.
#pragma once

#include <chrono>
#include <cstdint>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>

#include "base/record.h"

namespace orvane {

// Waiting jobs, chains and people go by it.
enum class FailureClass {
  transient,        // it passes: a limit, a server's fault, no connection
  quota_exhausted,  // the account has no credit or quota left; that takes longer
  permanent,        // the same question fails the same way
};
const record::Names& names_of(FailureClass);

class LlmError : public std::runtime_error {
 public:
  enum class Kind {
    http,              // no whole answer came
    provider,          // an answer with an error status
    serde,             // it does not read as it should
    unexpected_shape,  // it has nothing of what was asked for
    truncated_response,
    empty_content,
    not_configured,
    auth,  // a key or a sign-in that can't be used
    capacity_busy,
    schema,
    all_candidates_failed,
    fallback_transport_unreachable,
    fallback_quota_exhausted,
  };
  using Delay = std::chrono::milliseconds;

  struct Circumstances {
    FailureClass failure_class = FailureClass::permanent;
    std::optional<std::uint16_t> status{};  // of the provider's answer
    std::optional<Delay>
        retry_after{};  // its wish; of a chain: until the first provider may be asked again
    std::optional<Delay> restart_after{};  // of a chain: until all of them may
    std::size_t attempted = 0;             // of a chain: how many were asked now
    bool is_sent = false;  // no answer came, though the provider may have heard the question
    bool is_late = false;  // the time was over
  };

  // `detail` fills the blank of the kind's text: what was wrong, or the model's name.
  LlmError(Kind kind, std::string detail, const Circumstances& circumstances);
  LlmError(Kind kind, std::string detail) : LlmError(kind, std::move(detail), Circumstances()) {}

  Kind kind() const { return kind_; }
  // For people: without what `what` says before it.
  const std::string& detail() const { return detail_; }
  FailureClass failure_class() const { return circumstances_.failure_class; }
  // "http", "quota-exhausted", ...: part of stored errors and of reports, so it never changes.
  std::string_view class_name() const;
  std::optional<std::uint16_t> status() const { return circumstances_.status; }
  std::optional<Delay> retry_after() const { return circumstances_.retry_after; }
  std::optional<Delay> restart_after() const { return circumstances_.restart_after; }
  std::size_t attempted() const { return circumstances_.attempted; }
  // The provider heard nothing: nobody has paid for an answer.
  bool is_unreachable() const;
  bool is_late() const { return circumstances_.is_late; }

 private:
  Kind kind_;
  std::string detail_;
  Circumstances circumstances_;
};
const record::Names& names_of(LlmError::Kind);

// "class=provider status=503", "class=serde status=none": how reports and tools tell of a failure.
std::string failure_label(std::string_view class_name, std::optional<std::uint16_t> status);

namespace llm {

// The caller's stop token has ended the call. That is no failure: nothing is recorded or tried
// again.
class Stopped : public std::runtime_error {
 public:
  Stopped() : std::runtime_error("the call to the language model was stopped") {}
};

// What an error status means, by the whole answer: providers tell of an empty account with any of
// them.
FailureClass classify(int status, std::string_view body);

}  // namespace llm
}  // namespace orvane
