#include <cerrno>
#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <system_error>
#include <unistd.h>

#include "base/mapped_file.h"

namespace orvane::files {

MappedFile::MappedFile(const std::filesystem::path& path) {
  const int file = ::open(path.c_str(), O_RDONLY | O_CLOEXEC);
  void* start = nullptr;
  struct stat status {};
  if (file >= 0 && ::fstat(file, &status) == 0 && status.st_size > 0)
    start =
        ::mmap(nullptr, static_cast<std::size_t>(status.st_size), PROT_READ, MAP_SHARED, file, 0);
  const int error = errno;
  if (file >= 0) ::close(file);
  if (file < 0 || start == MAP_FAILED)
    throw std::system_error(error, std::generic_category(), path.string());
  if (start) content_ = {static_cast<const char*>(start), static_cast<std::size_t>(status.st_size)};
}

void MappedFile::let_go() const {
  if (!content_.empty())
    ::madvise(const_cast<char*>(content_.data()), content_.size(), MADV_DONTNEED);
}

MappedFile::~MappedFile() {
  if (!content_.empty()) ::munmap(const_cast<char*>(content_.data()), content_.size());
}

}  // namespace orvane::files
