// The way to GitHub Copilot's interface: a token of GitHub is exchanged for one of Copilot, which
// lasts for half an hour.
#pragma once

#include <cstdint>
#include <mutex>
#include <optional>
#include <stop_token>
#include <string>

#include "base/http_client.h"
#include "llm/device_login.h"
#include "llm/provider_config.h"
#include "llm/sign_ins.h"

namespace orvane::llm {

// The entry "copilot" of the user's sign-ins. Times are in milliseconds since the Unix epoch.
struct CopilotSignIn {
  static constexpr std::string_view name = "copilot";

  std::string type = "oauth";
  std::optional<std::string> github_access;
  std::optional<std::int64_t> github_expires;
  std::optional<std::string> copilot_access;
  std::optional<std::int64_t> copilot_expires;
  std::optional<std::string> api_base_url;

  bool has_lasting_token() const;
  static const record::Table& table();
};

// `client_id` is that of the program at GitHub; without one it comes from the environment. Throws
// an LlmError, or NotAuthorized.
CopilotSignIn log_in_to_github(const ProcessEnv& env, std::optional<std::string> client_id,
                               const DeviceUser& user);

class CopilotAccess {
 public:
  explicit CopilotAccess(const ProviderConfig& config);

  struct Request {
    Url url;
    http::Headers headers;
  };
  // For "/models" and the like. Throws an LlmError, or Stopped.
  Request request(std::string_view path, const std::stop_token& stop);

 private:
  struct Access {
    std::string url;
    std::string token;
  };
  Access access(const std::stop_token& stop);
  void exchange(CopilotSignIn& sign_in, const std::string& github_token,
                const std::stop_token& stop);

  const ProviderConfig config_;
  const std::optional<std::string> url_;
  const std::optional<std::string> token_;         // of Copilot, from the user
  const std::optional<std::string> github_token_;  // in place of a sign-in
  const SignIns sign_ins_;
  std::timed_mutex lock_;   // held while GitHub is asked
  CopilotSignIn unsigned_;  // what came for `github_token_`; no sign-in, so never stored
  http::Client http_;
};

}  // namespace orvane::llm
