// Open files and connections, of which the system lets each process have a certain number.
#pragma once

#include <cstddef>

namespace orvane {

// Asks for as many as the system's administrator allows: the usual number is meant for programs with
// one user. Returns how many this process may have now.
std::size_t raise_descriptor_limit();

}  // namespace orvane
