/*
 * Matches texts that turn up with pages whose files are missing. `add` files a page under the
 * digest of its stored text and under its file name; `take` looks for the same text first, then
 * for the same name with a similar text. `pages_` alone says which pages are still to be found, so
 * entries of the two indexes count only while it has their page.
 */
#include "wiki/departures.h"

#include <algorithm>
#include <ranges>
#include <vector>

#include "base/text.h"
#include "store/pages/pages.h"

namespace orvane::wiki {
namespace {

std::string name_of(const WikiFile& page) {
  return page.path.substr(page.path.rfind('/') + 1);
}

std::vector<std::string_view> sorted_words(std::string_view text) {
  std::vector<std::string_view> words;
  for (const std::string_view line : text::split(text, '\n'))
    for (const std::string_view word : text::split(line, ' '))
      if (!text::is_blank(word)) words.push_back(word);
  std::ranges::sort(words);
  return words;
}

// Whether most words are the same, in whatever order.
bool are_alike(std::string_view one, std::string_view other) {
  const auto words = sorted_words(one), others = sorted_words(other);
  std::vector<std::string_view> shared;
  std::ranges::set_intersection(words, others, std::back_inserter(shared));
  // Repeated words count as often as both texts have them. With 10 words against 8, sharing 6 is
  // enough (12 > 10), sharing 5 is not.
  return shared.size() * 2 > std::max(words.size(), others.size());
}

}  // namespace

void Departures::add(const WikiFile& page) {
  const auto stored =
      store_->read([&](db::Connection& db) { return pages::latest(db, page.scope, page.path); });
  if (!stored || text::is_blank(stored->body)) return;
  const digest::Sha256 text = digest::sha256(stored->body);
  // A page that is here already has its entries in both indexes, and gets no second ones.
  if (!pages_.insert_or_assign(page, text).second) return;
  by_text_.emplace(text, page);
  by_name_.emplace(name_of(page), page);
}

std::optional<WikiFile> Departures::take(const WikiFile& place, std::string_view body) {
  auto found = find(place, body);
  if (found) pages_.erase(*found);
  return found;
}

std::optional<WikiFile> Departures::find(const WikiFile& place, std::string_view body) const {
  if (pages_.empty() || text::is_blank(body)) return std::nullopt;
  const auto same_text = by_text_.equal_range(digest::sha256(body));
  for (const auto& [text, page] : std::ranges::subrange(same_text.first, same_text.second))
    if (pages_.contains(page)) return page;
  const auto same_name = by_name_.equal_range(name_of(place));
  for (const auto& [name, page] : std::ranges::subrange(same_name.first, same_name.second)) {
    // A name says less than a text: it counts only within the same scope, while the same text is
    // found in any.
    if (page.scope != place.scope || page == place || !pages_.contains(page)) continue;
    const auto stored =
        store_->read([&](db::Connection& db) { return pages::latest(db, page.scope, page.path); });
    if (stored && are_alike(stored->body, body)) return page;
  }
  return std::nullopt;
}

}  // namespace orvane::wiki
