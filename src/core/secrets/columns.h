// Passwords in tables: what databases print, files of separated values, Markdown. Only the head of the column tells.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/secrets/patterns.h"

namespace orvane::secrets {

// Matches a line that may be the head of such a table.
std::string columns_of_passwords();
void find_columns_of_passwords(std::string_view text, std::vector<Found>& found);

// INSERT INTO users (email, password) VALUES ('...', '...'), ...
std::string inserts_of_passwords();
void find_inserted_passwords(std::string_view text, std::vector<Found>& found);

}  // namespace orvane::secrets
