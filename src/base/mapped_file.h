// A file to read as if it were in memory: the system brings in what is looked at, and may drop it
// again. For files that are replaced as a whole, never written in place: what is cut off while it
// is read ends the program.
#pragma once

#include <cstddef>
#include <filesystem>
#include <string_view>
#include <utility>

namespace orvane::files {

class MappedFile {
 public:
  // Throws std::system_error when the file cannot be read.
  explicit MappedFile(const std::filesystem::path& path);
  MappedFile(MappedFile&& other) noexcept : content_(std::exchange(other.content_, {})) {}
  MappedFile& operator=(MappedFile&& other) noexcept {
    std::swap(content_, other.content_);
    return *this;
  }
  ~MappedFile();

  std::string_view content() const { return content_; }
  // Gives back the memory of what was looked at. It can still be looked at again.
  void let_go() const;

 private:
  std::string_view content_;
};

}  // namespace orvane::files
