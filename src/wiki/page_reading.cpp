#include "wiki/page_reading.h"

#include "core/excerpt.h"
#include "wiki/page_files.h"

namespace orvane::wiki {

std::optional<PageText> read_page(Wiki& wiki, const WikiFile& page) {
  auto stored = wiki.store().read(
      [&](db::Connection& db) { return pages::latest(db, page.scope, page.path); });
  PageText text;
  if (stored) {
    text.version = stored->id;
    text.is_expired = stored->is_expired();
  }
  const std::string file = file_of(page);
  const bool is_directory = wiki.files().kind(file) == files::Kind::directory;
  if (const auto said = is_directory ? std::nullopt : wiki.files().read(file)) {
    ParsedPage parsed = parse_page(*said);
    text.title = page_title(parsed.frontmatter, parsed.body, page.path);
    text.frontmatter = std::move(parsed.frontmatter);
    text.body = std::move(parsed.body);
    return text;
  }
  if (!stored) return std::nullopt;
  text.title = std::move(stored->title);
  text.frontmatter = std::move(stored->frontmatter);
  text.body = std::move(stored->body);
  text.is_from_store = true;
  return text;
}

}  // namespace orvane::wiki
