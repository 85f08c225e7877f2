// An open file of the system, closed at the end of its scope. For the files named _posix.cpp only.
#pragma once

#include <fcntl.h>
#include <filesystem>
#include <unistd.h>
#include <utility>

namespace orvane {

class Descriptor {
 public:
  explicit Descriptor(int number = -1) : number_(number) {}
  // False in a condition when the file can't be opened; `errno` says why.
  explicit Descriptor(const std::filesystem::path& path, int flags, mode_t mode = 0)
      : Descriptor(AT_FDCWD, path.c_str(), flags, mode) {}
  explicit Descriptor(int directory, const char* name, int flags, mode_t mode = 0)
      : number_(::openat(directory, name, flags | O_CLOEXEC, mode)) {}
  Descriptor(Descriptor&& other) noexcept : number_(std::exchange(other.number_, -1)) {}
  Descriptor& operator=(Descriptor&& other) noexcept {
    std::swap(number_, other.number_);
    return *this;
  }
  ~Descriptor() { close(); }

  explicit operator bool() const { return number_ >= 0; }
  int number() const { return number_; }
  void close() {
    if (number_ >= 0) ::close(number_);
    number_ = -1;
  }

 private:
  int number_;
};

}  // namespace orvane
