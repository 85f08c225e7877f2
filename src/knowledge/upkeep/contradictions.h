// Pages that may not agree with each other: those that are about the same by their vectors, and
// what a language model makes of a few of them. Both look at pages that are meant to last, and at
// few of those.
#pragma once

#include <stop_token>
#include <vector>

#include "core/vector_space.h"
#include "knowledge/upkeep/lint_finding.h"
#include "llm/model.h"
#include "store/pages/listing.h"
#include "store/projects/projects.h"
#include "store/store.h"

namespace orvane::knowledge {

// Of cosines: the first one counts, the last one no more.
struct SimilarityBand {
  float from;
  float to;
};

// Among the pages that are read least: nobody notices there.
std::vector<LintFinding> find_similar_pages(Store& store, const Scope& project,
                                            const std::vector<pages::Signals>& pages,
                                            const VectorSpace& space, const SimilarityBand& band);

// Among the pages that are read most. Throws what the model throws.
ModelPass find_contradictions(Store& store, const projects::Project& project,
                              const std::vector<pages::Signals>& pages, llm::Model& model,
                              bool is_awaited, const std::stop_token& stop);

}  // namespace orvane::knowledge
