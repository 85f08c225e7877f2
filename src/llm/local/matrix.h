// Tables of numbers: a row for each token, and the weights that rows are multiplied with.
#pragma once

#include <cstdlib>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "llm/local/arithmetic.h"
#include "llm/local/weights.h"

namespace orvane::local {

// Numbers that start where the widest registers like them. They are 0 at first.
class Numbers {
 public:
  Numbers() = default;
  explicit Numbers(std::size_t size);

  float* data() { return numbers_.get(); }
  const float* data() const { return numbers_.get(); }

 private:
  struct Free {
    void operator()(float* numbers) const { std::free(numbers); }
  };
  std::unique_ptr<float[], Free> numbers_;
};

class Rows {
 public:
  Rows(std::size_t count, std::size_t columns)
      : count_(count), columns_(columns), numbers_(count * row_length(columns)) {}

  std::size_t count() const { return count_; }
  std::size_t columns() const { return columns_; }
  std::size_t stride() const { return row_length(columns_); }
  // With the room behind the last column of each.
  std::size_t size() const { return count_ * stride(); }
  float* row(std::size_t index) { return numbers_.data() + index * stride(); }
  const float* row(std::size_t index) const { return numbers_.data() + index * stride(); }

 private:
  std::size_t count_;
  std::size_t columns_;
  Numbers numbers_;
};

// The right side of a product, in the form that `Product` wants.
class Panels {
 public:
  Panels(std::size_t columns, std::size_t depth);

  // Takes columns `first`, `first` + 1 and so on: the number at (column, step) of the source is
  // source[column * column_step + step * depth_step].
  void fill(std::size_t first, std::size_t count, const float* source, std::size_t column_step,
            std::size_t depth_step);

  std::size_t count() const { return count_; }
  std::size_t depth() const { return depth_; }
  std::size_t stride() const { return depth_ * arithmetic().panel_columns; }
  const float* panel(std::size_t index) const { return numbers_.data() + index * stride(); }

 private:
  std::size_t count_;
  std::size_t depth_;
  Numbers numbers_;
};

// What models call a linear layer.
class Linear {
 public:
  // Several tensors of one shape stand side by side in the result. The bias of `name` is taken
  // where there is one.
  Linear(const Weights& weights, const std::vector<std::string>& names, std::size_t columns,
         std::size_t depth);

  // `out` has as many rows, and the columns of all the tensors together.
  void operator()(const Rows& rows, Rows& out) const;

 private:
  Panels panels_;
  std::vector<float> bias_;
};

// Layer normalisation; the bias may be missing.
class Norm {
 public:
  Norm(const Weights& weights, const std::string& name, std::size_t columns, float epsilon);

  void operator()(const Rows& rows, Rows& out) const;
  void operator()(Rows& rows) const { (*this)(rows, rows); }

 private:
  std::vector<float> weight_;
  std::vector<float> bias_;
  float epsilon_;
};

// The rows of a table that stays in its file: only the words that people use come into memory.
class WordTable {
 public:
  WordTable(const Weights& weights, const std::string& name, std::size_t words, std::size_t columns)
      : words_(words), columns_(columns), bytes_(weights.bytes(name, {words, columns})) {}

  std::size_t columns() const { return columns_; }
  Rows operator()(std::span<const std::uint32_t> words) const;

 private:
  std::size_t words_;
  std::size_t columns_;
  std::string_view bytes_;
};

// Of two tables of one size.
void add(Rows& to, const Rows& what);

// Of all rows.
std::vector<float> mean(const Rows& rows);

}  // namespace orvane::local
