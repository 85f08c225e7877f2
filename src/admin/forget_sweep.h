// POST /admin/forget-sweep
#pragma once

#include "admin/operation.h"
#include "knowledge/upkeep/sweep.h"

namespace orvane::admin {

struct ForgetSweepRequest {
  std::string workspace;
  std::string project;
  bool dry_run = false;

  static const record::Table& table();
};

// Forgets what the server would forget by itself, but merges no pages.
knowledge::SweepReport forget_sweep(const ForgetSweepRequest& request, const Context& context);

}  // namespace orvane::admin
