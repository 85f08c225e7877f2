// Finding pages by what they mean. An embedder gives every page a vector, in the background, and
// every question one; store/page_search.h joins what lies near with what has the words.
//
// Nothing here is needed: without a model, without network or while a service is away, searches go
// by words alone.
#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <stop_token>
#include <vector>

#include "llm/embedders.h"
#include "llm/patience.h"
#include "llm/provider_health.h"
#include "store/search/page_search.h"
#include "store/store.h"

namespace orvane {

class Meaning {
 public:
  // Nothing when the user wants no embedder. How it does is told to `health`. A service may have to
  // be paid for: it gets the pages that were there before the start at this interval, and never for
  // 0.
  Meaning(Store& store, std::optional<llm::EmbedderConfig> config, llm::ProviderHealth& health,
          std::chrono::seconds backfill_interval)
      : store_(store),
        config_(std::move(config)),
        health_(&health),
        backfill_interval_(backfill_interval) {}
  Meaning(Store& store, std::shared_ptr<llm::Embedder> embedder) : store_(store) {
    use(std::move(embedder));
  }

  // For a thread of its own, again every few seconds. The first time it loads the embedder, or
  // fetches the files of a local model for the next start. Then it gives vectors to the pages that
  // were written since.
  void work(const std::stop_token& stop);

  // Lets the query find pages by their meaning, if all have vectors and the question gets one at
  // the first attempt. Not to be called inside of `store.read`: a service may take seconds.
  void add_to(PageQuery& query, const std::stop_token& stop = {});

  // Pages belong to other projects than before.
  void pages_have_moved();

  // Gives vectors to the pages of some projects now: to those without, or to all of them.
  struct Counts {
    std::uint64_t embedded = 0;
    std::uint64_t skipped = 0;  // they have one
    std::uint64_t failed = 0;
    std::uint64_t would_embed = 0;  // when it is only asked
  };
  Counts embed(std::span<const Uuid> projects, bool again, bool only_counts);
  // Nothing while there is no embedder.
  std::optional<VectorSpace> space() const;
  // Why there is none, for whoever asks for one.
  std::string why_absent() const;
  // False right after the start, when one may still be on its way.
  bool is_settled() const { return is_settled_; }

  // Ends what `embed` does.
  void stop() { stopping_.request_stop(); }

 private:
  using Clock = std::chrono::steady_clock;

  // What searches need of an embedder.
  struct Means {
    std::shared_ptr<llm::Embedder> embedder;
    std::shared_ptr<PageVectors> vectors;
  };
  Means means() const;

  void use(std::shared_ptr<llm::Embedder> embedder);
  void record(const LlmError* error) const;
  // Begins anew with the pages that are to have vectors.
  void begin_pass(db::Connection& db);
  void load_or_fetch(const std::stop_token& stop);
  void fetch(const std::stop_token& stop) const;
  void tell_why_not(std::string reason) const;
  // Whether the embedder is there although it failed with a page.
  bool answers(llm::Embedder& embedder, const std::stop_token& stop) const;
  // Goes through the selected pages. Returns false when the embedder is away: the others wait.
  bool embed(const Means& means, PageVectors::Selection& selection, Counts& counts,
             const std::stop_token& stop);

  Store& store_;
  const std::optional<llm::EmbedderConfig> config_;
  llm::ProviderHealth* const health_ = nullptr;
  const std::chrono::seconds backfill_interval_{0};
  std::stop_source stopping_;

  std::atomic<bool> is_settled_ = false;
  std::atomic<bool> is_back_ = false;  // somebody has reached the embedder while we thought it away

  // Of the thread that works.
  bool has_begun_ = false;
  PageVectors::Selection unseen_;  // pages that it has not tried
  std::optional<PageVectors::Selection> written_since_start_;  // where only those have their turn
  Clock::time_point next_backfill_ = Clock::time_point::max();
  bool has_failures_ = false;
  Clock::time_point away_until_{};
  Clock::time_point next_retry_{};  // of pages that failed

  llm::Patience patience_;  // of those who search

  mutable std::mutex lock_;
  Means means_;
  bool is_complete_ = false;  // all pages have had their turn, so that searches may rely on it
  bool is_away_ = false;      // so that a service that fails is told of once
};

}  // namespace orvane
