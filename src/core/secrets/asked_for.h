// Secrets that a command prints by themselves: `echo $DB_PASSWORD`, `vault kv get -field=password db`. Nothing stands
// beside them; only the command tells.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/secrets/patterns.h"

namespace orvane::secrets {

// Matches where such a command may stand.
std::string commands_for_secrets();

// What a tool has put out, without the secret that it was asked for. `request` is its command, or the file that it read.
std::string without_answer(std::string_view request, std::string output);

// The same in what stands on a terminal: the line below the command.
void find_answers(std::string_view text, std::vector<Found>& found);

}  // namespace orvane::secrets
