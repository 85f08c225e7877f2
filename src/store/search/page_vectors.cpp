/*
 * Keeps the vectors of pages twice: as floats in `page_embeddings`, and rounded to bytes in
 * memory, where a question is compared with them. A caller takes pages without a vector from
 * `pages`, saves each vector with `store` and makes it comparable with `hold`, while `load` fills
 * the memory again from the database. The arrays in memory run in parallel, one place for each
 * page, and `places_` tells the place of a row. What changes them holds `lock_` alone, what
 * compares shares it, and `add` and `drop` expect that it is already held.
 */
#include "store/search/page_vectors.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <mutex>
#include <utility>

#include "base/time.h"

namespace orvane {
namespace {

// By their rows: somebody asks every few seconds whether there are new ones.
constexpr std::string_view selected =
    " FROM pages pg NOT INDEXED WHERE pg.rowid > ?1 AND pg.is_latest = 1"
    " AND (?5 IS NULL OR pg.project_id = ?5)"
    " AND (?6 OR NOT EXISTS (SELECT 1 FROM page_embeddings e WHERE e.page_id = pg.id"
    "   AND e.provider = ?2 AND e.model = ?3 AND e.dim = ?4))";

// Puts the nearest page on top of a heap. With equal cosines the lower row wins, as the rows are
// negated: of rows 3 and 8, -8 is less than -3, so 8 counts as farther.
bool is_farther(const PageVectors::Similarity& a, const PageVectors::Similarity& b) {
  return std::pair(a.cosine, -a.page) < std::pair(b.cosine, -b.page);
}

// False for what has another length.
bool read_vector(const db::Blob& bytes, std::vector<float>& vector) {
  // In three dimensions a blob must have 12 bytes. The check keeps the copy below within both
  // buffers.
  if (bytes.size() != vector.size() * sizeof(float)) return false;
  std::memcpy(vector.data(), bytes.data(), bytes.size());
  return true;
}

}  // namespace

void each_stored_vector(db::Connection& db, const Uuid& project, const VectorSpace& space,
                        const std::function<void(const Uuid& page, const std::vector<float>& vector)>& take) {
  // One buffer serves all rows, so `take` has to copy what it wants to keep: the next row
  // overwrites it.
  std::vector<float> vector(space.dimension);
  for (const db::Row& row :
       db.query("SELECT pg.id, e.vector FROM pages pg JOIN page_embeddings e ON e.page_id = pg.id"
                " WHERE pg.project_id = ?1 AND pg.is_latest = 1"
                " AND e.provider = ?2 AND e.model = ?3 AND e.dim = ?4",
                project, space.provider, space.model, static_cast<std::int64_t>(space.dimension)))
    if (read_vector(row.get<db::Blob>(1), vector)) take(row.get<Uuid>(0), vector);
}

std::vector<PageVectors::Page> PageVectors::pages(db::Connection& db, const Selection& selection,
                                                  std::int64_t limit) const {
  // The shared condition uses ?1 to ?6, so the limit is ?7, and the values are bound in that
  // order. The former row is null, and `former_row` empty, when the page supersedes none or that
  // version is gone.
  static const std::string statement =
      "SELECT pg.rowid, pg.id, pg.project_id, pg.title, pg.body,"
      " (SELECT former.rowid FROM pages former WHERE former.id = pg.supersedes)" +
      std::string(selected) + " ORDER BY pg.rowid LIMIT ?7";
  std::vector<Page> pages;
  for (const db::Row& page :
       db.query(statement, selection.after_row, space_.provider, space_.model,
                std::int64_t{space_.dimension}, selection.project, selection.with_vector, limit))
    pages.push_back({page.get<std::int64_t>(0), page.get<Uuid>(1), page.get<Uuid>(2),
                     page.get<std::string>(3), page.get<std::string>(4),
                     page.get<std::optional<std::int64_t>>(5)});
  return pages;
}

std::uint64_t PageVectors::count(db::Connection& db, const Selection& selection) const {
  // The same condition as in `pages`, so this is how many pages that would give without a limit.
  static const std::string statement = "SELECT COUNT(*)" + std::string(selected);
  return static_cast<std::uint64_t>(db.value<std::int64_t>(
      statement, selection.after_row, space_.provider, space_.model, std::int64_t{space_.dimension},
      selection.project, selection.with_vector));
}

bool PageVectors::is_valid(db::Connection& db, const Selection& selection) {
  // A selection from the start names no page, so there is nothing to check. Otherwise row and id
  // must still belong together: the row alone would also be found after a new page took it.
  return selection.after_row == 0 ||
         db.value<bool>("SELECT EXISTS (SELECT 1 FROM pages WHERE rowid = ?1 AND id = ?2)",
                        selection.after_row, selection.after_page);
}

PageVectors::Selection PageVectors::latest_before(db::Connection& db, std::int64_t row) {
  db::Rows rows =
      db.query("SELECT rowid, id FROM pages WHERE rowid < ?1 ORDER BY rowid DESC LIMIT 1", row);
  // With nothing below `row`, the default selection starts at row 0, which `is_valid` accepts.
  if (!rows.next()) return {};
  return {.after_row = rows.row().get<std::int64_t>(0), .after_page = rows.row().get<Uuid>(1)};
}

void PageVectors::store(db::Connection& db, const Uuid& page, std::span<const float> vector) const {
  // The floats are stored as they lie in memory, and `read_vector` copies them back. `dim` comes
  // from the space, not from the vector; a blob whose length does not fit it is passed over when
  // read.
  const auto* const bytes = reinterpret_cast<const std::uint8_t*>(vector.data());
  // Nothing is inserted for a page that was deleted meanwhile.
  db.run(
      "INSERT OR REPLACE INTO page_embeddings (page_id, vector, provider, model, dim, created_at)"
      " SELECT id, ?2, ?3, ?4, ?5, ?6 FROM pages WHERE id = ?1",
      page, db::Blob(bytes, bytes + vector.size_bytes()), space_.provider, space_.model,
      static_cast<std::int64_t>(space_.dimension), now_micros());
  // For a page that supersedes none the subquery is null, which equals nothing, so nothing is
  // deleted.
  db.run("DELETE FROM page_embeddings WHERE page_id = (SELECT supersedes FROM pages WHERE id = ?1)",
         page);
}

void PageVectors::store_failure(db::Connection& db, const Uuid& page, std::string_view reason) {
  db.run(
      "INSERT OR REPLACE INTO page_embed_failures (page_id, at, outcome, detail)"
      " SELECT id, ?2, 'failed', ?3 FROM pages WHERE id = ?1",
      page, now_micros(), reason);
}

void PageVectors::load(db::Connection& db) {
  // Held until the last row is read, so that a comparison sees the old vectors or the new ones,
  // never a part. `project_numbers_` is not cleared: its numbers stay good for the projects that
  // are added again.
  const std::unique_lock guard(lock_);
  numbers_.clear();
  units_.clear();
  rows_.clear();
  projects_.clear();
  places_.clear();
  std::vector<float> vector(space_.dimension);
  for (const db::Row& row :
       db.query("SELECT pg.rowid, pg.project_id, e.vector FROM page_embeddings e"
                " JOIN pages pg ON pg.id = e.page_id"
                " WHERE e.provider = ?1 AND e.model = ?2 AND e.dim = ?3 AND pg.is_latest = 1",
                space_.provider, space_.model, static_cast<std::int64_t>(space_.dimension)))
    if (read_vector(row.get<db::Blob>(2), vector))
      add(row.get<std::int64_t>(0), row.get<Uuid>(1), vector);
}

void PageVectors::hold(const Page& page, std::span<const float> vector) {
  // One lock for both steps, so that no comparison finds both versions of a page, or neither.
  const std::unique_lock guard(lock_);
  if (page.former_row) drop(*page.former_row);
  add(page.row, page.project, vector);
}

void PageVectors::add(std::int64_t row, const Uuid& project, std::span<const float> vector) {
  // A row that is held already would otherwise get a second place. This has to come before
  // `rows_.size()` is taken as the new place, because it may shorten the arrays.
  drop(row);
  const Rounded added = rounded(vector);
  places_[row] = rows_.size();
  rows_.push_back(row);
  units_.push_back(added.unit);
  // A new project gets the size of the map before it was inserted, 0 for the first and 1 for the
  // second; a known one keeps its number.
  projects_.push_back(project_numbers_.try_emplace(project, project_numbers_.size()).first->second);
  numbers_.insert(numbers_.end(), added.numbers.begin(), added.numbers.end());
}

// The last one takes its place.
void PageVectors::drop(std::int64_t row) {
  const auto found = places_.find(row);
  if (found == places_.end()) return;
  const std::size_t place = found->second;
  const std::size_t last = rows_.size() - 1;
  places_.erase(found);
  // When place 1 of 0 to 3 is dropped, place 3 is copied to 1, `places_` is told so, and each
  // array loses its end. When the last one itself is dropped, setting `places_` would bring back
  // the entry just erased.
  if (place != last) {
    rows_[place] = rows_[last];
    units_[place] = units_[last];
    projects_[place] = projects_[last];
    std::copy_n(numbers_.end() - space_.dimension, space_.dimension,
                numbers_.begin() + static_cast<std::ptrdiff_t>(place * space_.dimension));
    places_[rows_[place]] = place;
  }
  rows_.pop_back();
  units_.pop_back();
  projects_.pop_back();
  numbers_.resize(numbers_.size() - space_.dimension);
}

PageVectors::Rounded PageVectors::rounded(std::span<const float> vector) {
  // The largest number becomes 127 or -127, so all fit in a byte: {1, -0.2, 0} has the unit 1/127
  // and becomes {127, -25, 0}. The lower bound keeps the unit above zero for a vector of zeros, by
  // which it would otherwise divide.
  float largest = 1e-9f;
  for (const float number : vector) largest = std::max(largest, std::abs(number));
  Rounded result{.unit = largest / 127};
  result.numbers.reserve(vector.size());
  for (const float number : vector)
    result.numbers.push_back(static_cast<std::int8_t>(std::lround(number / result.unit)));
  return result;
}

// The dot product, which is the cosine for vectors of length 1. {1, 0, 0} and {0.6, 0.8, 0} round
// to {127, 0, 0} and {95, 127, 0} with units 1/127 and 0.8/127, which gives 0.598 instead of 0.6.
// The question must not have more numbers than the space has dimensions. One step adds at most
// 16129, so 32 bits last for over 130,000 dimensions.
double PageVectors::product(std::size_t place, const Rounded& vector) const {
  const std::int8_t* numbers = numbers_.data() + place * space_.dimension;
  std::int32_t sum = 0;
  for (std::size_t i = 0; i < vector.numbers.size(); ++i)
    sum += std::int32_t{numbers[i]} * std::int32_t{vector.numbers[i]};
  return double{units_[place]} * vector.unit * sum;
}

PageVectors::Comparison PageVectors::compare(const Uuid& project,
                                             std::span<const float> vector) const {
  // Rounded before the lock is taken, which is then held for less time. A project of which no
  // vector was ever held has no number, and its comparison is empty.
  Rounded question = rounded(vector);
  std::vector<Similarity> pages;
  const std::shared_lock guard(lock_);
  const auto number = project_numbers_.find(project);
  if (number != project_numbers_.end())
    for (std::size_t place = 0; place < rows_.size(); ++place)
      if (projects_[place] == number->second)
        pages.push_back({rows_[place], product(place, question)});
  return {std::move(question), std::move(pages)};
}

std::optional<double> PageVectors::cosine(std::int64_t page, const Rounded& question) const {
  const std::shared_lock guard(lock_);
  const auto found = places_.find(page);
  if (found == places_.end()) return std::nullopt;
  return product(found->second, question);
}

PageVectors::Comparison::Comparison(Rounded question, std::vector<Similarity> pages)
    : question_(std::move(question)), pages_(std::move(pages)) {
  // Taken over all pages before `next` removes some, so it stays the same while they are read.
  // Without pages it is 0, and nothing is divided.
  for (const Similarity& page : pages_)
    average_ += page.cosine / static_cast<double>(pages_.size());
  std::ranges::make_heap(pages_, is_farther);
}

std::optional<PageVectors::Similarity> PageVectors::Comparison::next() {
  if (pages_.empty()) return std::nullopt;
  // Moves the nearest to the end and makes a heap of the rest. This needs the same order as in the
  // constructor.
  std::ranges::pop_heap(pages_, is_farther);
  const Similarity nearest = pages_.back();
  pages_.pop_back();
  return nearest;
}

}  // namespace orvane
