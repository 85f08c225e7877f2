// The key of a provider's service: a text, or a file that may get a new one while the server runs.
#pragma once

#include <filesystem>
#include <mutex>
#include <optional>
#include <string>

#include "llm/provider_config.h"

namespace orvane::llm {

class ApiKey {
 public:
  explicit ApiKey(const ProviderConfig& config);

  // A file is read when the key is first needed. Throws an LlmError when there is none: a server
  // starts without it, and its status says what is missing.
  std::string get();

  // After the service has refused `used`: the file's key, if that is another one by now.
  std::optional<std::string> renewed(const std::string& used);

 private:
  const std::filesystem::path file_;
  const std::string variable_;
  std::mutex lock_;
  std::optional<std::string> key_;
};

}  // namespace orvane::llm
