// What accounts may be called, and which secrets may protect them.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace orvane::account {

// Secrets that this program makes say by their beginning what they are. Nobody may choose one that
// looks so.
inline constexpr std::string_view api_key_prefix = "orv_", web_session_prefix = "ovs_";
bool has_reserved_prefix(std::string_view secret);

// In place of the server's own token, for an agent in a sandbox: it works with that one as ever, but can't manage the
// server, which stands outside.
std::string confined_token(std::string_view root_token);

// Both take a text without blanks at its ends, and say what is wrong with it. Names keep their
// letter case.
std::optional<std::string> username_fault(std::string_view name);
std::optional<std::string> email_fault(std::string_view address);

// A password has 12 to 1024 bytes, and is neither the user's name nor another secret of the server.
bool is_password(std::string_view text, std::string_view username,
                 std::span<const std::string> other_secrets);

}  // namespace orvane::account
