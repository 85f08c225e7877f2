// Redaction: what agents report is cleaned here before it is stored, indexed, logged or shown.
#pragma once

#include <memory>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"

namespace orvane {

namespace secrets {
class SecretPattern;
}

// An expression that does not compile. The text names it and says what is wrong with it.
class PatternError : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

// Puts "[REDACTED:" + kind + "]" in place of each secret, and removes terminal escape sequences and
// invisible control characters. Secrets are also found where JSON escapes or invisible characters
// break them up.
//
// Cut a text only after it was cleaned: half a secret is not recognised. Any number of threads may
// share a sanitizer. The first use in a process takes about 5 ms.
class Sanitizer {
 public:
  // Knows the built-in kinds of secrets.
  Sanitizer() = default;

  // What an extra pattern matches becomes "[REDACTED:custom]". The syntax is RE2's: \s takes every
  // blank, but \b, \d and \w know ASCII only. A match that contains an entry of `allowlist` stays,
  // unless it is a private key; blank entries count for nothing.
  Sanitizer(const std::vector<std::string>& extra_patterns, std::vector<std::string> allowlist);

  std::string clean(std::string_view text) const { return clean(text, nullptr); }
  // Says besides of each line how many lines of `text` it stands for: a secret may have several.
  std::string clean(std::string_view text, std::vector<std::size_t>& lines) const { return clean(text, &lines); }
  // For a text of which only the first `bytes` bytes are kept: what stands far behind them may be missing.
  // Agents report whole files, and looking through them takes longer than all else.
  std::string clean_beginning(std::string_view text, std::size_t bytes) const;
  // Each text within a value by itself, with what the name of its member tells; the names stay.
  void clean_texts(json::Value& value) const;

 private:
  std::string clean(std::string_view text, std::vector<std::size_t>* lines) const;

  std::vector<std::shared_ptr<const secrets::SecretPattern>> extra_patterns_;
  std::vector<std::string> allowlist_;
};

// Whether a secret was copied from an example ("changeme", "your-token-here") and protects nothing.
bool is_placeholder_secret(std::string_view secret);

// An agent's configuration as it may be shown: "[REDACTED]" stands in place of what is assigned to
// tokens, keys and passwords, to the end of the line, and of the user in URLs.
std::string redact_config_echo(std::string_view configuration);

}  // namespace orvane
