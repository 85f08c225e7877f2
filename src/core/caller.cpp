/*
 * Derives from what is known of a caller the text that names him in stored rows, and the directory
 * that belongs to him. identity_key builds the text, of_identity takes it apart again, and
 * slot_namespace starts from the same key, so a change of its form has to be made in both
 * directions and gives callers other directories.
 */
#include "core/caller.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>

#include "base/text.h"

namespace orvane {
namespace {

std::string_view trimmed(const std::optional<std::string>& text) {
  return text ? text::trim(*text) : std::string_view();
}

// Capitals are refused because some file systems take "Alice" and "alice" for one, and a dot at
// the end because Windows drops it. An empty name would pass: slot_namespace asks only once a key
// exists.
bool is_plain_name(std::string_view name) {
  return name.size() <= 64 && !name.ends_with('.') && std::ranges::all_of(name, [](char c) {
    return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') || c == '-' || c == '.' || c == '_';
  });
}

}  // namespace

const record::Names& names_of(AuthLevel) {
  static const record::Names names("AuthLevel", {{AuthLevel::anonymous, "anonymous"},
                                                 {AuthLevel::root, "root"},
                                                 {AuthLevel::user, "user"}});
  return names;
}

std::optional<std::string> ActorContext::identity_key() const {
  const std::string_view by = trimmed(issuer), subject = trimmed(sub), name = trimmed(user);
  // The length keeps issuer and subject apart: "a" with "bc" gives "oidc:1:abc", "ab" with "c"
  // gives "oidc:2:abc". It counts the bytes after trimming.
  if (!by.empty() && !subject.empty()) return fmt::format("oidc:{}:{}{}", by.size(), by, subject);
  if (!name.empty()) return fmt::format("user:{}", name);
  return std::nullopt;
}

ActorContext ActorContext::of_identity(std::string_view key) {
  constexpr std::string_view by_name = "user:", by_subject = "oidc:";
  if (key.starts_with(by_name)) return {.user = std::string(key.substr(by_name.size()))};
  if (!key.starts_with(by_subject)) return {};
  key.remove_prefix(by_subject.size());
  std::size_t length = 0;
  const auto [end, error] = std::from_chars(key.data(), key.data() + key.size(), length);
  key.remove_prefix(end - key.data());
  // `key` still begins with the colon here. For ":issuer-a42" the length 8 is less than the size
  // 11, so the issuer is "issuer-a" and the subject "42". The comparison also keeps both substr
  // calls within the text.
  if (error != std::errc() || !key.starts_with(':') || length >= key.size()) return {};
  return {.issuer = std::string(key.substr(1, length)), .sub = std::string(key.substr(1 + length))};
}

std::optional<std::string> ActorContext::slot_namespace() const {
  const auto key = identity_key();
  if (!key) return std::nullopt;
  // Names that file systems could confuse get an id in their place.
  const std::string id = Uuid::from_name(*key, Uuid::urls).text();
  if (key->starts_with("oidc:")) return "o-" + id;
  const std::string_view name = trimmed(user);
  // "u-", "uh-" and "o-" differ before any name begins, so no chosen user name can lead into the
  // directory of a hashed one.
  return is_plain_name(name) ? "u-" + std::string(name) : "uh-" + id;
}

const record::Table& ActorContext::table() {
  using record::optional;
  using A = ActorContext;
  static const auto table = record::Table::of<A>("ActorContext", {
      optional<&A::agent>("agent").left_out(),
      optional<&A::user>("user").left_out(),
      optional<&A::name>("name").left_out(),
      optional<&A::email>("email").left_out(),
      optional<&A::session_id>("session_id").left_out(),
      optional<&A::issuer>("issuer").left_out(),
      optional<&A::sub>("sub").left_out(),
      optional<&A::client>("client").left_out(),
  });
  return table;
}

}  // namespace orvane
