// How good the form of an instruction page is: what agents are to obey should be short and
// complete.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/record.h"

namespace orvane::knowledge {

struct Verdict {
  bool passed = false;
  std::optional<double> score_before;
  std::optional<double> score_after;
  std::optional<std::string> reason;

  static const record::Table& table();
};

// Passes what has no fault that was not there before. `before` is empty for a new page.
Verdict structure_score(std::string_view path, std::string_view before, std::string_view after);

}  // namespace orvane::knowledge
