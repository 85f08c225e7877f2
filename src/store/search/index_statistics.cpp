/*
 * Counts how well the full-text indexes, vectors and links match the stored pages and
 * observations. IndexStatistics::latest hands out a kept result and has read_index_stats count
 * again once that is too old. read_index_stats fills in the plain row counts, then lets
 * count_vectors and count_links add theirs to the same Derived. Pages have versions, and the
 * figures on missing vectors, failures and links start from the latest ones.
 */
#include "store/search/index_statistics.h"

namespace orvane::statistics {
namespace {

// SQLite would take the index of all versions, and then read each of them.
constexpr std::string_view is_latest_source =
    "EXISTS (SELECT 1 FROM pages source INDEXED BY idx_pages_latest_id"
    " WHERE source.id = l.from_page_id AND source.is_latest = 1)";
// INDEXED BY is a demand and no hint: SQLite refuses the statement when the index is missing or
// can't serve it. Whoever renames or changes these indexes has to change the queries here too.
constexpr std::string_view is_latest_target =
    "EXISTS (SELECT 1 FROM pages target INDEXED BY idx_pages_latest_id"
    " WHERE target.id = l.to_page_id AND target.is_latest = 1)";

// Without an embedder, a vector of any kind will do. With one, provider, model and dimension must
// all match, so a page that only has a vector of another model counts as being without.
std::uint64_t pages_without_vector(db::Connection& db, const std::optional<VectorSpace>& embedder) {
  // Ends inside the subquery: each use below adds its own conditions, if any, and the closing
  // parenthesis.
  constexpr std::string_view latest =
      "SELECT COUNT(*) FROM pages pg INDEXED BY idx_pages_latest_id WHERE pg.is_latest = 1"
      " AND NOT EXISTS (SELECT 1 FROM page_embeddings e WHERE e.page_id = pg.id";
  if (!embedder) return db.value<std::uint64_t>(std::string(latest) + ")");
  return db.value<std::uint64_t>(
      std::string(latest) + " AND e.provider = ?1 AND e.model = ?2 AND e.dim = ?3)",
      embedder->provider, embedder->model, std::int64_t{embedder->dimension});
}

void count_vectors(db::Connection& db, const std::optional<VectorSpace>& embedder,
                   Derived& derived) {
  // The most used combination comes first; the further columns settle ties, so the order stays the
  // same from call to call.
  for (const db::Row& row :
       db.query("SELECT provider, model, dim, COUNT(*) AS pages FROM page_embeddings"
                " GROUP BY provider, model, dim ORDER BY pages DESC, provider, model, dim")) {
    const auto& triple = derived.embedding_triples.emplace_back(
        EmbeddingTriple{row.get<std::string>(0), row.get<std::string>(1),
                        static_cast<std::uint32_t>(row.get<std::int64_t>(2)),
                        row.get<std::uint64_t>(3)});
    // Each row belongs to exactly one group, so the sum is the size of the table without another
    // count.
    derived.embedding_rows += triple.count;
  }
  // Blank pages count here only when they have no vector of any kind, whichever embedder is asked
  // about.
  derived.latest_pages_unembeddable = db.value<std::uint64_t>(
      "SELECT COUNT(*) FROM pages pg INDEXED BY idx_pages_blank"
      " WHERE pg.is_latest = 1 AND TRIM(pg.body) = ''"
      " AND NOT EXISTS (SELECT 1 FROM page_embeddings e WHERE e.page_id = pg.id)");
  // Pages counted as blank have no vector at all, so the first number includes them, and the
  // unsigned difference can't fall below zero while both see the same state. With 10 pages lacking
  // a vector and 3 of them blank, 7 are missing.
  derived.latest_pages_missing_embeddings =
      pages_without_vector(db, embedder) - derived.latest_pages_unembeddable;

  // The same count with opposite conditions: a failure on a latest page is either unresolved or
  // recovered, never both. A vector of any model makes it recovered, and failures of older
  // versions are left out.
  const auto failures = [&](std::string_view has_vector) {
    return db.value<std::uint64_t>(
        "SELECT COUNT(*) FROM page_embed_failures f JOIN pages pg ON pg.id = f.page_id"
        " WHERE pg.is_latest = 1 AND " +
        std::string(has_vector) + " (SELECT 1 FROM page_embeddings e WHERE e.page_id = f.page_id)");
  };
  derived.embed_failures_unresolved = failures("NOT EXISTS");
  derived.embed_failures_recovered = failures("EXISTS");
}

void count_links(db::Connection& db, Derived& derived) {
  // SQLite comparisons give 0 or 1, so SUM counts the links for which they hold. A link without a
  // target is unresolved, one to an older version is stale: of 5 links, 1 without a target and 2
  // to older versions give 5, 1 and 2.
  static const std::string statement =
      "SELECT l.link_type, COUNT(*), SUM(l.to_page_id IS NULL),"
      " SUM(l.to_page_id IS NOT NULL AND NOT " +
      std::string(is_latest_target) + ") FROM links l WHERE " + std::string(is_latest_source) +
      " GROUP BY l.link_type ORDER BY l.link_type";
  for (const db::Row& row : db.query(statement)) {
    const auto type = row.get<std::string>(0);
    const auto links = row.get<std::uint64_t>(1);
    // Plain references are not listed by type, but the totals below include them.
    if (type != "references") derived.typed_links_from_latest_pages.push_back({type, links});
    derived.links_from_latest_pages += links;
    derived.unresolved_links_from_latest_pages += row.get<std::uint64_t>(2);
    derived.stale_links_from_latest_pages += row.get<std::uint64_t>(3);
  }
}

}  // namespace

const record::Table& EmbeddingTriple::table() {
  using T = EmbeddingTriple;
  static const auto table = record::Table::of<T>("EmbeddingTriple", {
      record::required<&T::provider>("provider"),
      record::required<&T::model>("model"),
      record::required<&T::dim>("dim"),
      record::required<&T::count>("count"),
  });
  return table;
}

const record::Table& Derived::table() {
  using D = Derived;
  static const auto table = record::Table::of<D>("Derived", {
      record::required<&D::pages_rows>("pages_rows"),
      record::defaulted<&D::pages_latest_rows>("pages_latest_rows"),
      record::required<&D::pages_fts_rows>("pages_fts_rows"),
      record::required<&D::observations_rows>("observations_rows"),
      record::required<&D::observations_fts_rows>("observations_fts_rows"),
      record::required<&D::latest_pages_missing_embeddings>("latest_pages_missing_embeddings"),
      record::defaulted<&D::latest_pages_unembeddable>("latest_pages_unembeddable"),
      record::defaulted<&D::embed_failures_unresolved>("embed_failures_unresolved"),
      record::defaulted<&D::embed_failures_recovered>("embed_failures_recovered"),
      record::required<&D::embedding_rows>("embedding_rows"),
      record::required<&D::embedding_triples>("embedding_triples"),
      record::defaulted<&D::typed_links_from_latest_pages>("typed_links_from_latest_pages"),
      record::required<&D::links_from_latest_pages>("links_from_latest_pages"),
      record::required<&D::unresolved_links_from_latest_pages>(
          "unresolved_links_from_latest_pages"),
      record::required<&D::stale_links_from_latest_pages>("stale_links_from_latest_pages"),
  });
  return table;
}

Derived read_index_stats(db::Connection& db, const std::optional<VectorSpace>& embedder) {
  // The argument is put into the SQL as it stands, which lets a caller add an index and a
  // condition. It must therefore be fixed text, as it is below.
  const auto rows = [&](std::string_view table) {
    return db.value<std::uint64_t>("SELECT COUNT(*) FROM " + std::string(table));
  };
  // The docsize tables of FTS5 hold one row for each indexed text, so their counts can be compared
  // with those of the tables that were indexed.
  Derived derived{.pages_rows = rows("pages"),
                  .pages_latest_rows =
                      rows("pages INDEXED BY idx_pages_latest_id WHERE is_latest = 1"),
                  .pages_fts_rows = rows("pages_fts_docsize"),
                  .observations_rows = rows("observations"),
                  .observations_fts_rows = rows("observations_fts_docsize")};
  count_vectors(db, embedder, derived);
  count_links(db, derived);
  return derived;
}

Derived IndexStatistics::latest(const std::optional<VectorSpace>& embedder) {
  // Held while counting too: callers that arrive meanwhile wait and then share the new result
  // instead of each starting a count.
  const std::lock_guard guard(lock_);
  if (const auto begin = Clock::now(); begin >= good_until_) {
    derived_ = store_.read([&](db::Connection& db) { return read_index_stats(db, embedder); });
    const auto end = Clock::now();
    // The result is good for twenty times as long as it took: after half a second of counting, for
    // ten seconds. That keeps the share of time spent on counting small, however large the store.
    // If the read throws, this is not reached, and the next call tries again.
    good_until_ = end + 20 * (end - begin);
  }
  return derived_;
}

}  // namespace orvane::statistics
