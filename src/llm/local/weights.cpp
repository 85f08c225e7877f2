/*
 * Reads the table of a weights file and gives out tensors by name. The constructor takes the
 * length, parses the table and keeps each tensor as a view into the content of file_, without
 * copying its numbers. bytes checks type, shape and size before it returns such a view; copy goes
 * through it, so both refuse the same tensors.
 */
#include "llm/local/weights.h"

#include <bit>
#include <cstring>
#include <fmt/ranges.h>
#include <stdexcept>

#include "base/json.h"

namespace orvane::local {
namespace {

// The length and the numbers are copied byte for byte, with no step that would turn their order
// round.
static_assert(std::endian::native == std::endian::little, "the files hold numbers in this order");

std::uint64_t size_from(const json::Value& number) {
  return number.to_number<std::uint64_t>();
}

}  // namespace

Weights::Weights(const std::filesystem::path& file) : file_(files::MappedFile::of_copy(file)) {
  std::string_view rest = file_.content();
  std::uint64_t length = 0;
  if (rest.size() < sizeof length) throw std::runtime_error("the file is too short");
  std::memcpy(&length, rest.data(), sizeof length);
  rest.remove_prefix(sizeof length);
  if (length > rest.size()) throw std::runtime_error("the file is cut off in its table");
  const json::Value table = json::parse(rest.substr(0, length));
  rest.remove_prefix(length);

  for (const auto& [name, entry] : table.as_object()) {
    if (name == "__metadata__") continue;
    Tensor tensor{std::string(json::text_of(entry, "dtype")), {}, {}};
    for (const json::Value& size : entry.at("shape").as_array())
      tensor.shape.push_back(size_from(size));
    // Offsets count from the end of the table, where rest now begins.
    const std::uint64_t start = size_from(entry.at("data_offsets").at(0));
    const std::uint64_t end = size_from(entry.at("data_offsets").at(1));
    // The first test keeps end - start from wrapping, the second keeps the view inside the file.
    if (start > end || end > rest.size())
      throw std::runtime_error(fmt::format("the file is cut off in {}", std::string_view(name)));
    tensor.bytes = rest.substr(start, end - start);
    tensors_.emplace(name, std::move(tensor));
  }
}

std::string_view Weights::bytes(const std::string& name, const Shape& shape) const {
  const auto found = tensors_.find(name);
  if (found == tensors_.end()) throw std::runtime_error(fmt::format("there is no tensor {}", name));
  const Tensor& tensor = found->second;
  // A shape of {2, 3} needs 4 * 2 * 3 = 24 bytes; an empty shape is a single number of 4 bytes.
  std::size_t size = sizeof(float);
  for (const std::size_t length : shape) size *= length;
  if (tensor.type != "F32" || tensor.shape != shape || tensor.bytes.size() != size)
    throw std::runtime_error(
        fmt::format("{} is {} {} in place of F32 {}", name, tensor.type, tensor.shape, shape));
  return tensor.bytes;
}

std::vector<float> Weights::copy(const std::string& name, const Shape& shape) const {
  const std::string_view bytes = this->bytes(name, shape);
  std::vector<float> numbers(bytes.size() / sizeof(float));
  std::memcpy(numbers.data(), bytes.data(), bytes.size());
  return numbers;
}

}  // namespace orvane::local
