// How much a page counts among the results of a search, whatever was searched for: rules and
// decisions more than notes of a session, what its people call canonical more than what they call
// superseded.
#pragma once

#include <optional>
#include <string_view>

#include "base/json.h"
#include "core/page.h"

namespace orvane {

struct PageAuthority {
  static constexpr double least = 0.55;
  static constexpr double most = 1.5;

  double weight;              // an ordinary note has 1
  std::optional<double> cap;  // for pages that nobody should rely on, whatever else speaks for them
  double session_penalty;     // taken off for being about a session

  // Keeps a weight that something was added to within the bounds.
  double bounded(double weight) const;
};

PageAuthority page_authority(std::string_view path, std::string_view kind, Tier tier,
                             bool is_pinned, bool is_replaced, const json::Value& frontmatter);

}  // namespace orvane
