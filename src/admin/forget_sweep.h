// POST /admin/forget-sweep
#pragma once

#include "admin/operation.h"
#include "consolidate/sweep.h"

namespace orvane::admin {

struct ForgetSweepRequest {
  std::string workspace;
  std::string project;
  bool dry_run = false;

  static const record::Table& table();
};

// Forgets what the server would forget by itself, but merges no pages.
consolidate::SweepReport forget_sweep(const ForgetSweepRequest& request, const Context& context);

}  // namespace orvane::admin
