#include <cerrno>
#include <sys/mman.h>
#include <sys/stat.h>
#include <system_error>

#include "base/descriptor_posix.h"
#include "base/mapped_file.h"

namespace orvane::files {

MappedFile::MappedFile(const std::filesystem::path& path) {
  const auto check = [&](bool is_done) {
    if (!is_done) throw std::system_error(errno, std::generic_category(), path.string());
  };
  const Descriptor file(path, O_RDONLY);
  struct stat status {};
  check(file && ::fstat(file.number(), &status) == 0);
  const auto size = static_cast<std::size_t>(status.st_size);
  if (size == 0) return;
  void* const start = ::mmap(nullptr, size, PROT_READ, MAP_SHARED, file.number(), 0);
  check(start != MAP_FAILED);
  content_ = {static_cast<const char*>(start), size};
}

void MappedFile::let_go() const {
  if (!content_.empty())
    ::madvise(const_cast<char*>(content_.data()), content_.size(), MADV_DONTNEED);
}

MappedFile::~MappedFile() {
  if (!content_.empty()) ::munmap(const_cast<char*>(content_.data()), content_.size());
}

}  // namespace orvane::files
