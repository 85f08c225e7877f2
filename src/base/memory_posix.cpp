#include <malloc.h>

#include "base/memory.h"

namespace orvane {

void give_back_free_memory() { ::malloc_trim(0); }

}  // namespace orvane
