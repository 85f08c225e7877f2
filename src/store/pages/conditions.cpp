/*
 * Builds pieces of SQL text that other statements put into their WHERE clauses or column lists.
 * The caller passes the name of its pages table and the numbers of its parameters; the values are
 * bound later, when the statement runs. Numbered parameters let several pieces share one value, as
 * the time in unexpired_page. The expressions for the full-text index are the exception, as they
 * hold the values of the filter themselves.
 */
#include "store/pages/conditions.h"

#include <fmt/format.h>

#include "base/digest.h"
#include "base/text.h"
#include "store/people/page_owner.h"
#include "store/words/fts_query.h"

namespace orvane::pages {

std::string live(std::string_view page, int now) {
  return fmt::format("{}.is_latest = 1 AND {}", page, unexpired(page, now));
}

// A page without a time of expiry stays, and one that expires exactly now is already gone.
std::string unexpired(std::string_view page, int now) {
  return fmt::format("({0}.expires_at IS NULL OR {0}.expires_at > ?{1})", page, now);
}

std::string unexpired_page(std::string_view page, int now) {
  return fmt::format(
      "{1} AND NOT EXISTS (SELECT 1 FROM pages latest"
      " WHERE latest.workspace_id = {0}.workspace_id AND latest.project_id = {0}.project_id"
      " AND latest.path = {0}.path AND latest.is_latest = 1 AND latest.expires_at <= ?{2})",
      page, unexpired(page, now), now);
}

std::string merged_away(std::string_view page) {
  return fmt::format(
      "({0}.compacted_at IS NOT NULL"
      " AND json_extract({0}.frontmatter_json, '$.merged_into') IS NOT NULL)",
      page);
}

// Only the first 1000 characters are looked at. Without the asterisks, "**Status:** superseded by"
// reads "Status: superseded by", which LIKE finds in any case of ASCII letters.
std::string replaced(std::string_view page) {
  // CASE spares the texts of all other pages.
  return fmt::format(
      "CASE WHEN {0}.kind = 'decision' COLLATE NOCASE THEN"
      " replace(replace(substr({0}.body, 1, 1000), '*', ''), '_', '') LIKE '%status: superseded%' ELSE 0 END",
      page);
}

// A summary that is absent, empty or blank becomes NULL and gives way to the first 600 characters
// of the body.
std::string snippet_source(std::string_view page) {
  return fmt::format(
      "COALESCE(NULLIF(TRIM(json_extract({0}.frontmatter_json, '$.summary')), ''),"
      " substr({0}.body, 1, 600))",
      page);
}

std::string visible(std::string_view page, int first_parameter) {
  return visible_page(page, first_parameter);
}

std::string matches(std::string_view page, int first_parameter) {
  return fmt::format(
      "(?{1} IS NULL OR {0}.kind = ?{1} COLLATE NOCASE)"
      " AND (?{2} IS NULL OR {0}.tier = ?{2})"
      " AND (?{3} IS NULL OR substr({0}.path, 1, length(?{3})) = ?{3})"
      " AND (?{4} IS NULL OR (json_type({0}.frontmatter_json, '$.tags') = 'array' AND EXISTS ("
      "SELECT 1 FROM json_each({0}.frontmatter_json, '$.tags') tag"
      " WHERE tag.type = 'text' AND tag.value = ?{4} COLLATE NOCASE)))",
      page, first_parameter, first_parameter + 1, first_parameter + 2, first_parameter + 3);
}

std::vector<std::string> filter_expressions(const Filter& filter) {
  std::vector<std::string> expressions;
  // Each expression is a quoted phrase bound to one column of the index.
  const auto add = [&](std::string_view name, std::string_view value) {
    expressions.push_back(fmt::format("filter_words:\"{}{}\"", name, value));
  };
  const auto hex = [](std::string_view text) {
    return digest::hex({reinterpret_cast<const std::uint8_t*>(text.data()), text.size()});
  };
  // The index ignores neither case nor punctuation by itself in a way to rely on here, so the kind
  // is lowered and written as hex.
  if (filter.kind) add("_kind_", hex(text::ascii_lower(*filter.kind)));
  if (filter.tier && fts::has_word(*filter.tier))
    add("_tier_", text::replace_all(*filter.tier, "\"", " "));
  // Only the first folder is used: "notes/2024/a" asks for "notes/". A prefix without a slash,
  // such as "no", may fit several folders and adds no expression, which leaves the narrowing to
  // matches().
  if (const auto& path = filter.path_prefix; path && path->find('/') != path->npos)
    add("_in_", hex(path->substr(0, path->find('/') + 1)));
  // A quote inside the tag would end the phrase early, so it becomes a space. A tag without a word
  // adds nothing.
  if (filter.tag && fts::has_word(*filter.tag))
    expressions.push_back(fmt::format("tags:\"{}\"", text::replace_all(*filter.tag, "\"", " ")));
  return expressions;
}

}  // namespace orvane::pages
