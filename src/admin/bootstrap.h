// The first pages of a project, from what its repository says. The server never sees the
// repository: the command sends what it has read there.
#pragma once

#include "admin/operation.h"
#include "knowledge/bootstrap/plan.h"

namespace orvane::admin {

struct BootstrapRequest {
  std::string workspace;
  std::string project;
  // Where a project begins that the server does not know yet.
  std::optional<std::string> directory;
  std::vector<knowledge::BootstrapSource> sources;
  std::optional<std::uint64_t> sources_collected;  // before the caller gave some up
  std::uint64_t max_input_tokens = knowledge::BootstrapBudget().whole;
  std::uint64_t chunk_input_tokens = knowledge::BootstrapBudget().of_call;
  bool dry_run = false;
  bool force = false;
  bool resume = false;

  static const record::Table& table();
};

knowledge::BootstrapOutcome bootstrap(const BootstrapRequest& request, const Context& context);

}  // namespace orvane::admin
