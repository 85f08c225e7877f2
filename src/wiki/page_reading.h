// A page as people and agents get to read it.
#pragma once

#include <optional>
#include <string>

#include "base/json.h"
#include "wiki/wiki.h"

namespace orvane::wiki {

struct PageText {
  std::optional<Uuid> version;  // the latest in the database, which may not know the file yet
  std::string title;
  json::Value frontmatter;
  std::string body;
  bool is_expired = false;
  bool is_from_store = false;  // because its file is missing
};

// Nothing when there is no such page.
std::optional<PageText> read_page(Wiki& wiki, const WikiFile& page);

}  // namespace orvane::wiki
