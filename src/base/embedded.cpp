/*
 * Finds texts in a table that is linked in, whose entries are pointers with lengths. `text`
 * searches by halves and so relies on the table being sorted by name, while `paths` walks through
 * it and keeps its order. Both hand out views into the table and copy no characters.
 */
#include "base/embedded.h"

#include <fmt/format.h>

#include <algorithm>
#include <cstddef>
#include <span>
#include <stdexcept>

namespace {

struct Entry {
  const char* name;
  std::size_t name_size;
  const char* text;
  std::size_t text_size;

  std::string_view path() const { return {name, name_size}; }
};

}  // namespace

// Written by cmake/embed_texts.cmake, in the order of the names.
extern "C" const Entry embedded_texts[];
extern "C" const std::size_t embedded_text_count;

namespace orvane::embedded {

std::string_view text(std::string_view path) {
  const std::span entries(embedded_texts, embedded_text_count);
  // For a name that is missing this gives the end or the next greater name, hence both checks
  // below.
  const auto found = std::ranges::lower_bound(entries, path, {}, &Entry::path);
  if (found == entries.end() || found->path() != path)
    throw std::logic_error(fmt::format("no text is built in under {}", path));
  return {found->text, found->text_size};
}

std::vector<std::string_view> paths(std::string_view beginning) {
  std::vector<std::string_view> found;
  for (const Entry& entry : std::span(embedded_texts, embedded_text_count))
    if (entry.path().starts_with(beginning)) found.push_back(entry.path());
  return found;
}

}  // namespace orvane::embedded
