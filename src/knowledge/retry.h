// What a failure means for a piece of work for a language model, and for the others that wait. All
// passes judge by this: what was sent is paid for, so it is an attempt, however it ended.
#pragma once

#include <chrono>
#include <exception>
#include <optional>

#include "llm/error.h"

namespace orvane::knowledge {

// The model heard nothing of it: nobody has paid, and nobody else would fare better now.
bool is_unreached(const std::exception& error);

// The error of a provider that may refuse every other request too: the account is empty, the key is
// wrong. Null for all others. Filters refuse single texts with the same status; who else was
// answered since tells them apart.
const LlmError* refusal_of_all(const std::exception& error);

// Whether it does refuse them, after so many refusals in a row: a single text may be forbidden by a
// filter in front of the model.
bool refuses_everybody(const LlmError& refusal, int in_a_row);

// The same question fails the same way.
bool comes_back(const std::exception& error);

// How many attempts it is worth, of `usual` ones. A model that was too slow will be so again.
int most_attempts(const std::exception& error, int usual);

// Until the next one, after so many. They grow.
std::chrono::seconds pause_after(int attempts, std::chrono::seconds first);

}  // namespace orvane::knowledge
