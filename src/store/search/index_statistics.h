// Whether what searches rely on is complete: the index of words, the vectors, the links.
#pragma once

#include <chrono>
#include <cstdint>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "base/record.h"
#include "base/sqlite.h"
#include "core/vector_space.h"
#include "store/store.h"

namespace orvane::statistics {

struct EmbeddingTriple {
  std::string provider;
  std::string model;
  std::uint32_t dim = 0;
  std::uint64_t count = 0;
  static const record::Table& table();
};

struct Derived {
  std::uint64_t pages_rows = 0;  // every version; only the latest are in the index
  std::uint64_t pages_latest_rows = 0;
  std::uint64_t pages_fts_rows = 0;
  std::uint64_t observations_rows = 0;
  std::uint64_t observations_fts_rows = 0;
  // Without a vector of the embedder in use, or without any where there is none.
  std::uint64_t latest_pages_missing_embeddings = 0;
  std::uint64_t latest_pages_unembeddable = 0;  // they are empty
  // Of pages whose last attempt to get a vector failed, and those that have one since.
  std::uint64_t embed_failures_unresolved = 0;
  std::uint64_t embed_failures_recovered = 0;
  std::uint64_t embedding_rows = 0;
  std::vector<EmbeddingTriple> embedding_triples;  // the most frequent first
  std::vector<json::Value> typed_links_from_latest_pages;  // ["fixes", 3]
  std::uint64_t links_from_latest_pages = 0;
  std::uint64_t unresolved_links_from_latest_pages = 0;
  std::uint64_t stale_links_from_latest_pages = 0;  // to a page that is gone or has a newer version

  static const record::Table& table();
};

// Looks at every link and vector: some 0.1 s for 100,000 pages.
Derived read_index_stats(db::Connection& db, const std::optional<VectorSpace>& embedder);

// The same for those who ask often. It counts again when the last count is twenty times as old as
// it was long, so that a large memory is not busy with counting itself.
class IndexStatistics {
 public:
  explicit IndexStatistics(Store& store) : store_(store) {}

  // Any number of threads may use it.
  Derived latest(const std::optional<VectorSpace>& embedder);

 private:
  using Clock = std::chrono::steady_clock;

  Store& store_;
  std::mutex lock_;
  Derived derived_;
  Clock::time_point good_until_{};
};

}  // namespace orvane::statistics
