// The pages that a language model writes of a repository that it is shown in parts. Both are
// outside input: whoever wrote the repository may have written for the model.
#pragma once

#include <cstddef>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "base/record.h"
#include "base/time.h"
#include "knowledge/bootstrap/plan.h"
#include "llm/model.h"

namespace orvane::knowledge {

struct BootstrapPage {
  std::string path;
  std::string title;
  std::string body_markdown;
  std::vector<std::string> tags;

  static const record::Table& table();
};

// The answer to one call.
struct BootstrapBatch {
  std::vector<BootstrapPage> pages;
  std::string rationale;

  static const record::Table& table();
};

// By their paths, as these will be.
class BootstrapPages {
 public:
  // Whoever names a path first keeps it. Leaves out what no repository may bring about, such as
  // rules for agents.
  void add(BootstrapPage page, std::size_t chunk);

  const std::map<std::string, BootstrapPage>& all() const { return pages_; }
  // What was left out, and why: "../x.md: dot segment in ../x.md".
  const std::vector<std::string>& left_out() const { return left_out_; }

 private:
  std::map<std::string, BootstrapPage> pages_;
  std::vector<std::string> left_out_;
};

// `number` counts from 1. `written` are the pages of earlier calls.
llm::Request bootstrap_request(const BootstrapPlan& plan, std::size_t number,
                               const BootstrapPages& written, const BootstrapBudget& budget);

std::string joined_rationales(const std::vector<std::string>& rationales, std::size_t chunks);

// Marks a project whose bootstrap is done.
constexpr std::string_view bootstrap_manifest = "bootstrap.md";
std::string manifest_text(const BootstrapOutcome& outcome, Micros now);

}  // namespace orvane::knowledge
