// The sign-in of a person at their organisation's identity provider, by which servers know them: the
// entry "oidc" of their sign-ins (llm/sign_ins.h).
#pragma once

#include <chrono>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>

#include "base/record.h"
#include "llm/device_login.h"

namespace orvane::cli {

struct StoredLogin {
  static constexpr std::string_view name = "oidc";

  std::string type = "oauth";
  std::string access;
  std::string refresh;
  std::uint64_t expires = 0;  // in milliseconds since the Unix epoch
  std::string issuer;
  std::string client_id;
  std::string token_endpoint;
  // Whom the tokens are for. Without it, whichever server is configured.
  std::optional<std::string> server{};

  void take(const llm::TokenAnswer& answer);
  static const record::Table& table();
};

// Throws an LlmError, or NotAuthorized.
StoredLogin log_in(const std::string& issuer, const std::string& client_id,
                   const llm::DeviceUser& user);

// Nothing when nobody has signed in. A token that ends within a minute, or that its server has `refused`, is
// renewed first. Where that fails it is returned as it is: the server's refusal tells more than any error here
// could. Renewing takes no longer than `patience`.
std::optional<StoredLogin> current_login(const std::filesystem::path& data_dir,
                                         std::chrono::milliseconds patience,
                                         std::string_view refused = {});

// The same as it was left, perhaps at its end: for callers who can't wait for a new one.
std::optional<StoredLogin> last_login(const std::filesystem::path& data_dir);

// Where it is for no server in particular yet, it is for this one from now on.
void give_login_to(const std::filesystem::path& data_dir, std::string_view server);

}  // namespace orvane::cli
