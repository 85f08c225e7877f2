// Notes that agents keep beside their sessions. Where one reads them with its tools, the memory
// gets to see them too, unless the checkout's rules keep them out.
#pragma once

#include "cli/doctor/diagnosis.h"

namespace orvane::cli {

// For the working directory. Never fails.
std::vector<NativeMemory> find_native_memories(const Coverage& coverage, const ProcessEnv& env);

}  // namespace orvane::cli
