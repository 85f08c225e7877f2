// The search over projects as agents meet it: by words and by meaning, and judged by a reranker where there is one.
// Whoever shows people what agents find asks here, too.
#pragma once

#include <optional>
#include <stop_token>
#include <vector>

#include "core/settings.h"
#include "store/search/page_search.h"
#include "store/store.h"

namespace orvane {
class Meaning;
}
namespace orvane::llm {
class Reranking;
}

namespace orvane::knowledge {

// Puts the hits in the order in which they answer the question. Returns how many got a score: those, the first, or
// none where the reranker fails.
std::size_t judge(std::vector<PageHit>& hits, std::string_view question, llm::Reranking& reranking,
                  const std::stop_token& stop);

struct Ranker {
  Store& store;
  const Config& config;
  Meaning* meaning = nullptr;
  llm::Reranking* reranking = nullptr;

  struct Ranked : PageResults {
    std::optional<double> rerank_ms{};
  };
  // Not to be called inside of `store.read`: models take their time.
  Ranked search(const std::vector<Scope>& projects, PageQuery query, const Reader& reader,
                const std::stop_token& stop = {}) const;
};

}  // namespace orvane::knowledge
