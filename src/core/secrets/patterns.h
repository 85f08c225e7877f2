// The kinds of secrets that are known, each with how it looks.
#pragma once

#include <memory>
#include <mutex>
#include <re2/re2.h>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace orvane::secrets {

struct Found {
  std::size_t begin;
  std::size_t end;
  std::string_view label{};  // where it is another than the pattern's
};

// How one kind of secret looks. The first group that takes part holds the secret; without one the whole match
// does.
class SecretPattern {
 public:
  // Has the last word on a match: see judges.h.
  using Judge = bool (*)(std::string_view before, std::string_view secret, std::string_view after);
  // Finds what no expression could tell.
  using Finder = void (*)(std::string_view text, std::vector<Found>& found);

  // `sign` is a simpler expression that matches in each text where this one does. One that may begin at any word is
  // worth it: every text is looked through for all signs at once.
  SecretPattern(std::string_view label, std::string expression, Judge judge = nullptr, std::string sign = "")
      : label_(label), judge_(judge), expression_(std::move(expression)), sign_(std::move(sign)) {}
  SecretPattern(std::string_view label, Finder finder, std::string sign = "")
      : label_(label), finder_(finder), sign_(std::move(sign)) {}

  std::string_view label() const { return label_; }
  Judge judge() const { return judge_; }
  Finder finder() const { return finder_; }
  const std::string& expression() const { return expression_; }
  const std::string& sign() const { return sign_.empty() ? expression_ : sign_; }

  // Most processes meet few kinds of secrets, so each is compiled when it is first needed.
  const RE2& compiled() const {
    std::call_once(once_, [&] { compiled_ = std::make_unique<RE2>(expression_, RE2::Quiet); });
    return *compiled_;
  }

 private:
  const std::string_view label_;
  const Judge judge_ = nullptr;
  const Finder finder_ = nullptr;
  const std::string expression_, sign_;
  mutable std::once_flag once_;
  mutable std::unique_ptr<const RE2> compiled_;
};

// Tokens that give themselves away, with the prefixes that their vendors publish. They are replaced
// in one step; where two overlap, the upper one names the secret.
std::span<const SecretPattern> token_patterns();

// What is secret by its name or its place. Each is replaced in a step of its own and sees the
// placeholders of those before it.
std::span<const SecretPattern> setting_patterns();

// Values that are short or odd, behind a name that says what they are. Only the value is replaced, so that a
// configuration stays readable. All in one step, for what those above have left.
std::span<const SecretPattern> value_patterns();

}  // namespace orvane::secrets
