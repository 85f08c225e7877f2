#include "wiki/page_draft.h"

#include <fmt/format.h>

#include "base/text.h"
#include "core/page_metadata.h"
#include "core/page_path.h"

namespace orvane {

std::vector<record::Field> with_metadata(std::vector<record::Field> fields) {
  for (record::Field field : PageWriteMetadata::table().fields())
    fields.push_back(std::move(field).left_out());
  return fields;
}

PageWrite page_of(const PageDraft& draft, Tier tier, std::string_view where) {
  if (const auto fault = page_path::fault(draft.path))
    throw InvalidDraft(fmt::format("invalid {}path: {}", where, *fault));

  json::Object frontmatter = frontmatter_of(draft);
  if (!draft.tags.empty()) frontmatter["tags"] = record::to_json(draft.tags);
  if (const std::string_view expiry =
          text::trim(draft.expires_at ? *draft.expires_at : std::string_view());
      !expiry.empty()) {
    if (!parse_expiry(expiry)) {
      throw InvalidDraft(
          fmt::format("invalid {}expires_at (want RFC3339 or YYYY-MM-DD): {}", where, expiry));
    }
    frontmatter["expires_at"] = expiry;
  }
  return {.path = draft.path,
          .body = draft.body,
          .title = draft.title,
          .frontmatter = std::move(frontmatter),
          .tier = tier,
          .pinned = draft.pinned,
          .keeps_properties = true};
}

}  // namespace orvane
