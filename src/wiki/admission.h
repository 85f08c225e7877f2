// Webhooks by which an operator watches, changes or refuses what is done to memory:
//
//   page = chain.admit_page(context, std::move(page));  // throws the refusal
//   ...                                                 // write it
//   chain.notify(context, page);
#pragma once

#include <atomic>
#include <functional>
#include <stop_token>
#include <string>
#include <vector>

#include "base/workers.h"
#include "wiki/webhook.h"

namespace orvane {

// The webhooks in the order of the configuration. Any number of threads may use them.
class AdmissionChain {
 public:
  // The sanitizer has to outlive the chain.
  AdmissionChain(const std::vector<WebhookConfig>& webhooks, const Sanitizer& sanitizer);
  // Gives up what is still being delivered.
  ~AdmissionChain();

  // A project keeps its webhooks when it gets another name or workspace: this says what it was called before, as
  // "work/shop". To be set before anybody is asked.
  using FormerNames = std::function<std::vector<std::string>(const AdmissionContext&)>;
  void know_former_names(FormerNames names) { former_names_ = std::move(names); }

  // The page as the webhooks leave it. Its frontmatter is an object and none of its texts holds a
  // secret: neither when a webhook gets to see it nor when it comes back.
  AdmissionPage admit_page(const AdmissionContext& context, AdmissionPage page) const;

  // For every other operation.
  void admit(const AdmissionContext& context, std::string path = {}) const;

  // Tells of an operation that is done, and waits for nobody. Of a page that is gone, give the path
  // alone.
  void notify(const AdmissionContext& context, AdmissionPage page = {});

 private:
  std::vector<const Webhook*> those_with(Webhook::Turn turn, const AdmissionContext& context) const;

  const Sanitizer& sanitizer_;
  FormerNames former_names_;
  std::vector<Webhook> webhooks_;

  std::atomic<int> deliveries_ = 0;
  std::stop_source stop_;
  Workers workers_;  // a thread for each delivery: a webhook that hangs holds up no other
};

}  // namespace orvane
