// Which of the wiki's files are pages, for those who come from the files to the pages.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "store/fingerprints.h"
#include "wiki/files.h"

namespace orvane::wiki {

std::string file_of(const WikiFile& page);

// The page whose file has this path; nothing for files that have another use.
std::optional<WikiFile> page_at(std::string_view file);

// The pages below a directory, as their files are now.
WikiFileFingerprints find_pages(const Files& files, const std::string& directory);

}  // namespace orvane::wiki
