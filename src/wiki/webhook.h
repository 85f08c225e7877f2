// One admission webhook: which operations it hears of, how it is asked, and what its answer means.
#pragma once

#include <optional>
#include <stdexcept>
#include <stop_token>
#include <string>
#include <string_view>

#include "base/http_client.h"
#include "core/sanitize.h"
#include "core/settings/webhooks.h"
#include "wiki/admission_request.h"

namespace orvane {

class AdmissionError : public std::runtime_error {
 public:
  enum class Kind {
    configuration,  // nothing can be asked with these settings
    refused,
    unavailable,  // no verdict: not reached, overloaded or broken
  };

  AdmissionError(Kind kind, const std::string& message)
      : std::runtime_error(message), kind_(kind) {}
  Kind kind() const { return kind_; }

 private:
  Kind kind_;
};

// Any number of threads may use it.
class Webhook {
 public:
  // Reads the files that hold values of headers. The sanitizer has to outlive the webhook.
  Webhook(const WebhookConfig& config, const Sanitizer& sanitizer);

  const WebhookConfig& config() const { return config_; }

  // It gets one request for each operation that concerns it: it is asked before, or told after.
  // Blocking webhooks are asked; but messages and handoffs wait only for those that may refuse.
  enum class Turn { never, before, after };
  Turn turn(const AdmissionContext& context) const;

  // Both throw an AdmissionError where the webhook refuses, or gives no verdict and has to.
  void ask(const AdmissionRequest& request) const;
  // Puts what it answers into the page. An answer that makes no sense changes nothing.
  void ask_to_change(AdmissionRequest& request) const;

  // Never fails.
  void tell(const AdmissionRequest& request, std::stop_token stop) const;

 private:
  struct Answer;

  bool may_refuse() const { return config_.failure_policy == FailurePolicy::reject; }

  // `step` begins the messages in the log.
  std::optional<Answer> consult(const AdmissionRequest& request, std::string_view step) const;
  Answer call(const AdmissionRequest& request, std::string_view step,
              std::stop_token stop = {}) const;
  http::Client::Request http_request(const AdmissionRequest& request, std::stop_token stop) const;
  std::string readable(const Answer& answer) const;
  std::string without_secrets(std::string_view text) const;

  WebhookConfig config_;
  const Sanitizer& sanitizer_;
  http::Headers headers_;
};

}  // namespace orvane
