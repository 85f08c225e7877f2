// Which of the wiki's files are pages, for those who come from the files to the pages.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "store/fingerprints.h"
#include "wiki/files.h"

namespace orvane::wiki {

std::string file_of(const WikiFile& page);

// The page that a file with this path can be. `Files::is_page` looks at the file too.
std::optional<WikiFile> page_at(std::string_view file);

// The pages below a directory, as their files are now. What nobody can read is passed over.
WikiFileFingerprints find_pages(const Files& files, const std::string& directory);

}  // namespace orvane::wiki
