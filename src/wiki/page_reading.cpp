/*
 * Puts a page together from two sources: version and expiry come from the database, title,
 * frontmatter and body from the file, or from the stored row when the file yields nothing.
 */
#include "wiki/page_reading.h"

#include "core/excerpt.h"
#include "wiki/page_files.h"

namespace orvane::wiki {

std::optional<PageText> read_page(Wiki& wiki, const WikiFile& page) {
  if (!wiki.files().is_page(file_of(page))) return std::nullopt;
  auto stored = wiki.store().read(
      [&](db::Connection& db) { return pages::latest(db, page.scope, page.path); });
  PageText text;
  if (stored) {
    text.version = stored->id;
    text.is_expired = stored->is_expired();
  }
  if (auto said = wiki.read(page)) {
    text.title = page_title(said->frontmatter, said->body, page.path);
    text.frontmatter = std::move(said->frontmatter);
    text.body = std::move(said->body);
    return text;
  }
  // Without file and row there is no page; a file alone gives text without a version.
  if (!stored) return std::nullopt;
  text.title = std::move(stored->title);
  text.frontmatter = std::move(stored->frontmatter);
  text.body = std::move(stored->body);
  text.is_from_store = true;
  return text;
}

}  // namespace orvane::wiki
