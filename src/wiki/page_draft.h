// A page as its writers describe it, in tools and in requests. Their records begin with this one as
// their base.
#pragma once

#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "core/page.h"
#include "wiki/wiki.h"

namespace orvane {

struct PageDraft : PageWriteMetadata {
  std::string path;
  std::string body;
  std::optional<std::string> title;
  std::vector<std::string> tags;
  bool pinned = false;
  std::optional<std::string> expires_at;  // see parse_expiry
};

// For the tables of such records: their own fields, then those of the metadata.
std::vector<record::Field> with_metadata(std::vector<record::Field> fields);

// The text is the whole message.
class InvalidDraft : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

// All of the page but its project. `where` stands before the names of fields in messages:
// "pages[2]."
PageWrite page_of(const PageDraft& draft, Tier tier, std::string_view where = {});

}  // namespace orvane
