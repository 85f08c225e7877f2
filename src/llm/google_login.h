// Access tokens for Google Cloud, from the file that `gcloud auth application-default login` writes
// or from the key of a service account.
#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>
#include <mutex>
#include <optional>
#include <stop_token>
#include <string>

#include "base/http_client.h"
#include "base/process_env.h"

namespace orvane::llm {

class GoogleLogin {
 public:
  explicit GoogleLogin(const ProcessEnv& env);

  const std::filesystem::path& file() const { return file_; }

  // Lasts for some minutes at least. Throws an LlmError, or Stopped.
  std::string token(http::Client& http, const std::stop_token& stop);
  // After the service has refused it.
  void forget(const std::string& token, const std::stop_token& stop);
  // The one that the credentials belong to, if they name one.
  std::optional<std::string> project(const std::stop_token& stop);

  struct Credentials;

 private:
  const Credentials& credentials();

  const std::filesystem::path file_;
  std::timed_mutex lock_;  // held while Google is asked: others then find the new token
  std::shared_ptr<const Credentials> credentials_;
  std::string token_;
  std::int64_t token_end_ms_ = 0;
};

}  // namespace orvane::llm
