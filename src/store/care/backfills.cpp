#include "store/care/backfills.h"

#include <fmt/format.h>
#include <limits>
#include <optional>

#include "base/digest.h"
#include "base/json.h"
#include "store/words/fts_query.h"

namespace orvane::backfills {

std::int64_t watermark(db::Connection& db, std::string_view name) {
  return db.one<std::int64_t>("SELECT max_rowid FROM backfill_watermarks WHERE name = ?1", name)
      .value_or(std::numeric_limits<std::int64_t>::min());
}

void raise_watermark(db::Connection& db, std::string_view name, std::string_view table) {
  const auto last =
      db.value<std::optional<std::int64_t>>(fmt::format("SELECT MAX(rowid) FROM {}", table));
  if (!last || *last <= watermark(db, name)) return;
  db.run("INSERT OR REPLACE INTO backfill_watermarks (name, max_rowid) VALUES (?1, ?2)", name,
         *last);
}

namespace {

// Once: until a certain program, names that no blank parts from such characters were left out. All other texts
// have empty rows there.
void drop_rows_without_names(db::Connection& db) {
  constexpr std::string_view name = "names_beside_cjk";
  if (watermark(db, name) != std::numeric_limits<std::int64_t>::min()) return;
  db.run("DELETE FROM pages_cjk_fts WHERE rowid IN"
         " (SELECT id FROM pages_cjk_fts_docsize WHERE sz <> x'000000')");
  db.run("DELETE FROM observations_cjk_fts WHERE rowid IN"
         " (SELECT id FROM observations_cjk_fts_docsize WHERE sz <> x'0000')");
  db.run("DELETE FROM backfill_watermarks WHERE name IN ('cjk_pages', 'cjk_observations')");
  raise_watermark(db, name, "pages");
}

}  // namespace

int index_cjk_words(db::Connection& db) {
  drop_rows_without_names(db);
  int indexed = 0;
  const auto complete = [&](std::string_view name, std::string_view table, std::string_view rows,
                            const auto& index) {
    const std::string missing = fmt::format(
        "SELECT rowid FROM {0} WHERE rowid > ?1 AND {1}"
        " AND NOT EXISTS (SELECT 1 FROM {0}_cjk_fts WHERE rowid = {0}.rowid)",
        table, rows);
    for (const std::int64_t row : db.all<std::int64_t>(missing, watermark(db, name))) {
      index(row);
      ++indexed;
    }
    raise_watermark(db, name, table);
  };
  const auto words = [&](std::string_view column, std::string_view table, std::int64_t row) {
    return fts::cjk_index_text(db.value<std::string>(
        fmt::format("SELECT {} FROM {} WHERE rowid = ?1", column, table), row));
  };
  complete("cjk_pages", "pages", "is_latest = 1", [&](std::int64_t row) {
    db.run("INSERT INTO pages_cjk_fts (rowid, title, body, path_search) VALUES (?1, ?2, ?3, ?4)",
           row, words("title", "pages", row), words("body", "pages", row),
           words("path", "pages", row));
  });
  complete("cjk_observations", "observations", "TRUE", [&](std::int64_t row) {
    db.run("INSERT INTO observations_cjk_fts (rowid, title, body) VALUES (?1, ?2, ?3)", row,
           words("title", "observations", row), words("body", "observations", row));
  });
  return indexed;
}

int remove_secrets(db::Connection& db, const Sanitizer& sanitizer) {
  constexpr std::string_view pass = "page_secrets";
  if (watermark(db, pass) != std::numeric_limits<std::int64_t>::min()) return 0;
  int changed = 0;
  for (const std::int64_t row : db.all<std::int64_t>("SELECT rowid FROM pages")) {
    const auto column = [&](std::string_view name) {
      return db.value<std::string>(fmt::format("SELECT {} FROM pages WHERE rowid = ?1", name),
                                   row);
    };
    const std::string title = column("title");
    const std::string body = column("body");
    const json::Value frontmatter = json::parse(column("frontmatter_json"));
    const std::string clean_title = sanitizer.clean(title);
    const std::string clean_body = sanitizer.clean(body);
    json::Value clean_frontmatter = frontmatter;
    sanitizer.clean_texts(clean_frontmatter);
    if (clean_title == title && clean_body == body && clean_frontmatter == frontmatter) continue;
    db.run(
        "UPDATE pages SET title = ?2, body = ?3, body_sha256 = ?4, frontmatter_json = ?5"
        " WHERE rowid = ?1",
        row, clean_title, clean_body, digest::sha256(clean_body), json::write(clean_frontmatter));
    ++changed;
  }
  if (changed > 0) index_cjk_words(db);
  raise_watermark(db, pass, "pages");
  return changed;
}

}  // namespace orvane::backfills
