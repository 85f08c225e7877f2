// What the wiki's history needs beside the work: commits of what people edit, purges that had to wait, packing, and rest.
#pragma once

#include <stop_token>

#include "wiki/wiki.h"

namespace orvane::wiki {

// First commits what was left over, which may take minutes after an import of many pages. Then it
// goes on until it is asked to stop. For a thread of its own.
void look_after(Wiki& wiki, const std::stop_token& stop);

}  // namespace orvane::wiki
