// The plan of `orvane setup` as a page in its user's browser. Its address holds a secret, so no
// other account of the machine can open it or press Apply.
#pragma once

#include "cli/line/invocation.h"
#include "cli/setup/plan.h"

namespace orvane::cli {

struct SetupPageOptions {
  bool opens_browser = true;
  bool ends_with_stdin = false;
  std::vector<std::string> setup_options{};  // go on to the `orvane setup` that Apply starts
};

// Serves the page until its user is done with it. Returns the exit status.
int serve_setup_page(const SetupPlan& plan, const SetupPageOptions& options,
                     const Invocation& invocation);

}  // namespace orvane::cli
