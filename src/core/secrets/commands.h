// Passwords that commands take without a word that tells of them: `mysql -pX`, `rabbitmqctl add_user ana X`.
#pragma once

#include <string_view>
#include <vector>

#include "core/secrets/patterns.h"

namespace orvane::secrets {

void find_passwords_of_commands(std::string_view text, std::vector<Found>& found);

}  // namespace orvane::secrets
