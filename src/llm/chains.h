// The language models of a running server: one for each task that has its own, and one for all
// others.
//
//   if (llm::Model* const model = chains.find(llm::Workload::lint))
//     model->complete(request, {.workload = llm::Workload::lint, .scope = ..., .stop = stop});
//
// Each call waits for its turn, goes through the chain of its providers, and counts in the status.
#pragma once

#include <map>
#include <memory>
#include <stop_token>

#include "base/digest.h"
#include "base/time.h"
#include "core/sanitize.h"
#include "llm/model.h"
#include "llm/provider_health.h"
#include "llm/scheduler.h"

namespace orvane::llm {

struct Models {
  std::shared_ptr<Model> primary;  // or null
  std::map<Workload, std::shared_ptr<Model>> tasks;
  // The variable in which the primary one looks for its key in vain.
  std::string missing_key{};
  // What their calls depend on: models, addresses and keys. With other settings it is another one.
  std::map<Workload, digest::Sha256> routes;  // the primary one under `unspecified`

  digest::Sha256 route(Workload workload) const;
};

class Chains {
 public:
  // Whatever a question holds, no secret leaves with it.
  explicit Chains(Models models, SchedulerLimits limits = {}, Sanitizer sanitizer = {});
  ~Chains();
  Chains(const Chains&) = delete;

  // Null when nobody has configured one for this: then rules have to do.
  Model* find(Workload workload) const;
  // When the one for this answered last, whatever it was asked. 0 if it never did.
  Micros answered_at(Workload workload) const;

  // Ends all calls, those to come included: the server ends.
  void stop() { stopping_.request_stop(); }

  // For embeddings and rerankers, which record their calls by themselves.
  ProviderHealth& recorder() { return health_; }
  HealthReport health() const;

 private:
  class Served;
  Served* serving(Workload workload) const;
  void serve(Workload role, std::shared_ptr<Model> model, std::string_view retry_hint = {});

  const Sanitizer sanitizer_;
  std::stop_source stopping_;
  Scheduler scheduler_;
  ProviderHealth health_;
  std::map<Workload, std::unique_ptr<Served>> served_;  // the primary one under `unspecified`
};

}  // namespace orvane::llm
