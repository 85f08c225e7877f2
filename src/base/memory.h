// The memory of this process.
#pragma once

namespace orvane {

// Gives the system back what was freed: the allocator keeps it for later, hundreds of megabytes after
// something large. Takes some milliseconds.
void give_back_free_memory();

}  // namespace orvane
