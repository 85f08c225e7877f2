/*
 * Condenses a page into search words and looks those up among the pages of its project. topic_of
 * gathers the words from the title, the entities and, for a short title, the abstract;
 * similar_pages takes such words as its topic and turns the hits into JSON. Both leave out the
 * same directories, so a page in one of them has no topic and is not offered as a match either.
 */
#include "mcp/similar_pages.h"

#include <algorithm>
#include <fmt/format.h>
#include <fmt/ranges.h>

#include "base/text.h"
#include "core/excerpt.h"
#include "store/search/page_search.h"
#include "store/words/fts_query.h"

namespace orvane::mcp {
namespace {

constexpr std::size_t most_similar = 3;

bool has_many_of_its_kind(std::string_view path) {
  constexpr std::string_view directories[] = {"sessions/", "_lint/",    "_pending/",
                                              "_slots/",   "_prompts/", "profile/"};
  return std::ranges::any_of(directories, [&](auto name) { return path.starts_with(name); });
}

void add_words(std::string& topic, std::string_view text, std::size_t most) {
  const std::string words = text::collapse_white_space(text);
  for (std::string_view word : text::split(words, ' ')) {
    if (most-- == 0) break;
    if (!topic.empty()) topic += ' ';
    topic += word;
  }
}

}  // namespace

std::string topic_of(const PageWrite& page) {
  if (has_many_of_its_kind(page.path)) return {};
  // The largest std::size_t, so the countdown in add_words does not reach zero and no word is cut
  // off.
  constexpr std::size_t all = -1;
  std::string title = page_title(page.frontmatter, page.body, page.path);
  std::ranges::replace_if(
      title, [](char c) { return c == '-' || c == '_'; }, ' ');
  std::string topic;
  add_words(topic, title, all);
  // Counted before the entities are added, so they don't make up for a short title. A title
  // "auth-flow" has one space by now and gets up to 12 words of the abstract; "token refresh flow"
  // has two and gets none.
  const bool says_little = std::ranges::count(topic, ' ') < 2;

  const json::Value* entities = json::find(page.frontmatter, "entities");
  if (entities && entities->is_array()) {
    for (const json::Value& name : entities->get_array())
      if (name.is_string()) add_words(topic, name.get_string(), all);
  }
  if (says_little) add_words(topic, page_excerpt(page.frontmatter, page.body).abstract, 12);
  return topic;
}

json::Array similar_pages(const WikiFile& page, const std::string& topic,
                          const ToolContext& context) {
  json::Array similar;
  try {
    // A title in quotes is not a phrase that others must have.
    const std::string words = fmt::to_string(fmt::join(fts::words(topic, {}), " "));
    // More than wanted, as some don't count.
    const PageResults found = context.store.read([&](db::Connection& db) {
      return page_search::in_projects(db, {page.scope}, {.text = words, .limit = 20},
                                      context.reader(), context.config);
    });
    for (const PageHit& hit : found.hits) {
      if (similar.size() == most_similar) break;
      // The page can match its own words once it is stored.
      if (hit.path == page.path || has_many_of_its_kind(hit.path)) continue;
      similar.push_back({{"page_id", hit.id.text()},
                         {"path", hit.path},
                         {"title", hit.title},
                         {"rank", hit.rank}});
    }
  } catch (const std::exception&) {
    // Drops what was gathered before the failure, so that no partial list is returned.
    similar.clear();
  }
  return similar;
}

}  // namespace orvane::mcp
