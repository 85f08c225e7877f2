// The numbers of a model, in a file of the form "safetensors": eight bytes with the length of a
// JSON object, the object with the place of each tensor, the numbers.
#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "base/mapped_file.h"

namespace orvane::local {

class Weights {
 public:
  // Throws std::runtime_error when the file is none of that form.
  explicit Weights(const std::filesystem::path& file);

  bool has(const std::string& name) const { return tensors_.contains(name); }
  using Shape = std::vector<std::size_t>;
  // Throws std::runtime_error when there is no such tensor, or one of another shape or type.
  std::vector<float> copy(const std::string& name, const Shape& shape) const;
  // The same, left in the file. Nothing says that the numbers lie where a processor likes them:
  // copy their bytes.
  std::string_view bytes(const std::string& name, const Shape& shape) const;
  // For when a model has its copies: gives back the memory of what was read for them.
  void let_go() const { file_.let_go(); }

 private:
  struct Tensor {
    std::string type;
    Shape shape;
    std::string_view bytes;
  };
  files::MappedFile file_;
  std::unordered_map<std::string, Tensor> tensors_;
};

}  // namespace orvane::local
