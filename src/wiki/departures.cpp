#include "wiki/departures.h"

#include "base/text.h"
#include "store/pages/pages.h"

namespace orvane::wiki {

void Departures::add(const WikiFile& page) {
  const auto stored =
      store_->read([&](db::Connection& db) { return pages::latest(db, page.scope, page.path); });
  if (stored && !text::is_blank(stored->body)) by_text_.emplace(digest::sha256(stored->body), page);
}

std::optional<WikiFile> Departures::take(std::string_view body) {
  if (by_text_.empty()) return std::nullopt;
  const auto found = by_text_.find(digest::sha256(body));
  if (found == by_text_.end()) return std::nullopt;
  return std::move(by_text_.extract(found).mapped());
}

}  // namespace orvane::wiki
