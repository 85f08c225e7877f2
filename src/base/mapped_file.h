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
  // Of a copy without a name, for what is read for as long as the program runs: people replace
  // files with `cp`, which writes in place. Without room for a copy it is the file itself.
  static MappedFile of_copy(const std::filesystem::path& path);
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
  MappedFile() = default;

  std::string_view content_;
};

}  // namespace orvane::files
