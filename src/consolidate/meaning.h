// Finding pages by what they mean. An embedder gives every page a vector, in the background, and
// every question one; store/page_search.h joins what lies near with what has the words.
//
// Nothing here is needed: without a model, without network or while a service is away, searches go
// by words alone.
#pragma once

#include <chrono>
#include <memory>
#include <mutex>
#include <stop_token>

#include "base/process_env.h"
#include "core/settings.h"
#include "llm/embedder.h"
#include "store/page_search.h"
#include "store/store.h"

namespace orvane {
namespace llm {
struct EmbedderConfig;
}

class Meaning {
 public:
  // Without an embedder it takes the one that the settings name.
  Meaning(Store& store, const Config& config, const ProcessEnv& env,
          std::shared_ptr<llm::Embedder> embedder = nullptr)
      : store_(store), config_(config), env_(env), embedder_(std::move(embedder)) {}

  // For a thread of its own, again every few seconds. The first time it loads the embedder, or
  // fetches the files of a local model for the next start. Then it gives vectors to the pages that
  // were written since.
  void work(const std::stop_token& stop);

  // Lets the query find pages by their meaning, if all have vectors and the question gets one at
  // the first attempt. Not to be called inside of `store.read`: a service may take seconds.
  void add_to(PageQuery& query, const std::stop_token& stop = {});

 private:
  using Clock = std::chrono::steady_clock;

  void prepare(const std::stop_token& stop);
  void choose_embedder(const std::stop_token& stop);
  void fetch(const llm::EmbedderConfig& embedder, const std::stop_token& stop) const;
  // Returns whether all pages were tried.
  bool fill(const std::stop_token& stop);
  std::vector<float> vector_of(const PageVectors::Page& page, const std::stop_token& stop) const;

  Store& store_;
  const Config& config_;
  const ProcessEnv& env_;

  // Of the thread that works.
  bool is_prepared_ = false;
  std::shared_ptr<llm::Embedder> embedder_;
  std::shared_ptr<PageVectors> vectors_;
  std::int64_t last_row_ = 0;  // the pages up to it were tried
  bool has_failures_ = false;  // among them
  Clock::time_point next_attempt_{};

  // For searches, once all pages have vectors.
  std::mutex lock_;
  std::shared_ptr<llm::Embedder> ready_embedder_;
  bool is_away_ = false;  // so that a service that fails is told of once
};

}  // namespace orvane
