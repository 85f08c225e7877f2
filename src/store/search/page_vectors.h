// What pages mean, as vectors of length 1: stored with their pages, and those of the latest
// versions held in memory, where a question is compared with all of them. Reading them from the
// database took 125 ms for 100,000 pages.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <shared_mutex>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "base/sqlite.h"
#include "core/vector_space.h"

namespace orvane {

// Gives the latest pages of a project that have a vector in this space, one after the other: all at once
// would fill the memory.
void each_stored_vector(db::Connection& db, const Uuid& project, const VectorSpace& space,
                        const std::function<void(const Uuid& page, const std::vector<float>& vector)>& take);

// May be used by several threads at once.
class PageVectors {
 public:
  explicit PageVectors(VectorSpace space) : space_(std::move(space)) {}

  struct Page {
    std::int64_t row;
    Uuid id;
    Uuid project;
    std::string title;
    std::string body;
    std::optional<std::int64_t> former_row;  // of the version that it takes the place of
  };
  // Of the latest pages, those without a vector in this space.
  struct Selection {
    std::int64_t after_row = 0;
    Uuid after_page{};  // that had this row
    std::optional<Uuid> project{};
    bool with_vector = false;  // the others, too
  };
  // The next ones, in the order of their rows.
  std::vector<Page> pages(db::Connection& db, const Selection& selection, std::int64_t limit) const;
  std::uint64_t count(db::Connection& db, const Selection& selection) const;
  // False once the page before them is gone: new pages take the last rows of deleted ones.
  static bool is_valid(db::Connection& db, const Selection& selection);
  // The one with the last row below `row`: a selection after it has what was written later.
  static Selection latest_before(db::Connection& db, std::int64_t row);
  // In the database, in place of those of other spaces and of the former version.
  void store(db::Connection& db, const Uuid& page, std::span<const float> vector) const;

  // Why a page has none: `orvane status` counts them.
  static void store_failure(db::Connection& db, const Uuid& page, std::string_view reason);

  // From the database, in place of all that it holds.
  void load(db::Connection& db);
  void hold(const Page& page, std::span<const float> vector);

  struct Similarity {
    std::int64_t page;  // its row
    double cosine;
  };
  // Bytes take a quarter of the memory and of the time, and find the same.
  struct Rounded {
    std::vector<std::int8_t> numbers;
    float unit;
  };
  // A question with all pages of a project, the nearest first.
  class Comparison {
   public:
    Comparison(Rounded question, std::vector<Similarity> pages);
    const Rounded& question() const { return question_; }
    double average() const { return average_; }
    std::optional<Similarity> next();

   private:
    Rounded question_;
    std::vector<Similarity> pages_;  // a heap: few of them are asked for
    double average_ = 0;
  };
  Comparison compare(const Uuid& project, std::span<const float> vector) const;
  // Nothing when the page has no vector.
  std::optional<double> cosine(std::int64_t page, const Rounded& question) const;

 private:
  static Rounded rounded(std::span<const float> vector);
  double product(std::size_t place, const Rounded& vector) const;
  void add(std::int64_t row, const Uuid& project, std::span<const float> vector);
  void drop(std::int64_t row);

  const VectorSpace space_;

  mutable std::shared_mutex lock_;
  // Side by side, in no order.
  std::vector<std::int8_t> numbers_;
  std::vector<float> units_;
  std::vector<std::int64_t> rows_;
  std::vector<std::uint32_t> projects_;
  std::unordered_map<std::int64_t, std::size_t> places_;  // of rows
  std::unordered_map<Uuid, std::uint32_t> project_numbers_;
};

}  // namespace orvane
