/*
 * Supplies a provider's key from the configuration or from a file, and reads the file again after
 * a refusal. `get` keeps the key that it has read, and `renewed` replaces it; both work on it
 * under one lock. Trouble with a file becomes an LlmError of the kind `auth`.
 */
#include "llm/api_key.h"

#include <fmt/format.h>
#include <system_error>

#include "base/error.h"
#include "base/files.h"
#include "base/log.h"
#include "base/text.h"
#include "llm/error.h"

namespace orvane::llm {
namespace {

constexpr log::Target log_openai{"orvane_llm::openai"};
constexpr std::uintmax_t longest_file = 16 * 1024;

template <class... Values>
[[noreturn]] void refuse(fmt::format_string<Values...> text, Values&&... values) {
  throw LlmError(LlmError::Kind::auth, fmt::format(text, std::forward<Values>(values)...));
}

std::string missing_key(std::string_view variable) {
  if (variable == "ANTHROPIC_OAUTH_TOKEN")
    return "anthropic-oauth token missing; run `claude setup-token` and set ANTHROPIC_OAUTH_TOKEN "
           "(or CLAUDE_CODE_OAUTH_TOKEN)";
  return fmt::format("no API key; set {}", variable);
}

std::string read_key(const std::filesystem::path& file) {
  const std::string name = file.string();
  std::string text;
  try {
    // The size is checked before reading, so a wrong path to a huge file does not fill the memory.
    // Exactly 16,384 bytes still pass.
    if (std::filesystem::file_size(file) > longest_file)
      refuse("API key file {} exceeds {} bytes", name, longest_file);
    text = files::read(file);
  } catch (const std::system_error& error) {
    refuse("read API key file {}: {}", name, error.code().message());
  }
  constexpr std::string_view byte_order_mark = "\xEF\xBB\xBF";
  // The mark goes before trimming, as it would shield white space behind it.
  if (text.starts_with(byte_order_mark)) text.erase(0, byte_order_mark.size());
  const std::string_view key = text::trim(text);
  if (key.empty()) refuse("API key file {} is empty", name);
  // "abc\n" has been trimmed to "abc" by now; "abc\ndef" is refused here.
  if (key.find_first_of("\r\n") != key.npos)
    refuse("API key file {} must contain a single-line key", name);
  return std::string(key);
}

}  // namespace

ApiKey::ApiKey(const ProviderConfig& config)
    : file_(config.key_file.value_or("")), variable_(config.key_variable) {
  // A configured file takes precedence: the key given as text is then ignored.
  if (!config.key_file) key_ = config.key;
  // Local servers want none, and their own clients send any.
  if (!config.key_file && !key_ && config.kind == ProviderKind::openai_compat) key_ = "dummy";
}

std::string ApiKey::get() {
  const std::lock_guard guard(lock_);
  if (!key_ && file_.empty())
    throw LlmError(LlmError::Kind::not_configured, missing_key(variable_));
  // Read under the lock, so that simultaneous first calls read the file once. A failed read stores
  // nothing, and the next call tries again.
  if (!key_) key_ = read_key(file_);
  return *key_;
}

std::optional<std::string> ApiKey::renewed(const std::string& used) {
  if (file_.empty()) return std::nullopt;
  const std::lock_guard guard(lock_);
  try {
    // When reading throws, the assignment does not happen and the old key stays.
    key_ = read_key(file_);
  } catch (const LlmError& error) {
    log_openai.warn("API key file not re-read after a 401", {{"error", describe(error)}});
    return std::nullopt;
  }
  return key_ == used ? std::nullopt : key_;
}

}  // namespace orvane::llm
