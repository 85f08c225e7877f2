// What a page's frontmatter says: as writers give it, and as the database keeps it beside the page.
#pragma once

#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "base/time.h"
#include "core/page.h"

namespace orvane {

// The text is the whole message.
class PageMetadataError : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

// The members of the frontmatter that hold what a writer says. They take the place of the page's
// former ones; what is not among them is gone. Whatever is too long or makes no sense is refused as
// a whole, never cut.
json::Object frontmatter_of(const PageWriteMetadata& metadata);

// Whether a member of a page's frontmatter means something to us, and follows from what its writer says.
// All others are people's own.
bool is_known_property(std::string_view name);

// `applies_to` and `enforced_by` mean something to the profile alone. `is_profile` says that the
// page is written where entries of a profile are.
void check_profile_only_fields(const json::Object& frontmatter, std::string_view path,
                               bool is_profile);

// What the database keeps of a frontmatter beside its text.
struct PageMetadata {
  Tier tier = Tier::semantic;
  bool pinned = false;
  std::optional<Micros> expires_at{};
  std::vector<std::string> entities{};

  // The path belongs into messages, and pins slots. Fails where the frontmatter says something else
  // than was meant: a page that expires on a day that is none must not live forever.
  // With `fault`, for what people wrote into their own files: there such a value counts for nothing, and
  // this is told what would have been thrown.
  static PageMetadata read(std::string_view path, const json::Value& frontmatter,
                           std::string* fault = nullptr);
};

// Whether the page is to stay for good. People write `pinned: yes` and `Pinned: true` as well. What
// is neither yes nor no pins too, and is told as a fault.
bool is_pinned(const json::Value& frontmatter, bool* is_clear = nullptr);

// An instant by RFC 3339, or a date, which lasts to its end in UTC.
std::optional<Micros> parse_expiry(std::string_view text);

// The files of the repository that a page describes. What makes no sense is left out: people write it by
// hand, too.
std::vector<PageSource> source_files_of(const json::Value& frontmatter);

// What a page is about, in one form for everybody: "Token  Cache" is "token cache". Nothing for a
// name that is blank or too long.
std::optional<std::string> normalize_entity(std::string_view name);
// Each once, in their order, the first ten.
std::vector<std::string> normalize_entities(const std::vector<std::string>& names);
// Those of a page: its `entities`, then its `tags`.
std::vector<std::string> page_entity_names(const json::Value& frontmatter);

}  // namespace orvane
