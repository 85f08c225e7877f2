// Passwords that people may have here. Each must open one account and nothing else.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/settings/auth.h"
#include "store/store.h"

namespace orvane {

// Why the text can't become the user's password; nothing for one that can.
std::optional<std::string_view> password_fault(std::string_view password, std::string_view username,
                                               const AuthSettings& settings, db::Connection& db);

// For somebody who will choose their own with it. It is shown once.
std::string new_temporary_password();

}  // namespace orvane
