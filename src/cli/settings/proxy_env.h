// Proxy variables that the HTTP client cannot use are silent otherwise: requests go out without the
// proxy, or to a host that nobody has configured.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/process_env.h"

namespace orvane::cli {

struct ProxyFinding {
  std::string_view variable;  // in upper case, also when the other spelling is set
  std::string problem;
  std::string_view consequence;
};

// At most one for each of ALL_PROXY, HTTP_PROXY and HTTPS_PROXY.
std::vector<ProxyFinding> proxy_env_findings(const ProcessEnv& env);

// Logs each finding as a warning.
void warn_about_proxy_env(const ProcessEnv& env);

}  // namespace orvane::cli
