// What a check of the wiki finds, by rules or by a language model.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/record.h"

namespace orvane::knowledge {

struct LintFinding {
  std::string kind;
  std::string severity = "warning";  // or "info"
  std::string message;
  std::vector<std::string> pages;  // that it is about
  std::optional<std::string> detail{};

  bool is_warning() const { return severity == "warning"; }
  bool operator==(const LintFinding&) const = default;
  static const record::Table& table();
};

// The answer to whoever asks for a check, and that of a model that is asked to look.
struct LintReport {
  std::vector<LintFinding> findings;

  static const record::Table& table();
};

// What a language model found when it last looked.
struct ModelPass {
  std::string checked_at;
  std::vector<LintFinding> findings;

  static const record::Table& table();
};

}  // namespace orvane::knowledge
