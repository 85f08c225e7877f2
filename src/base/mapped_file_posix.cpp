#include <cerrno>
#include <cstdlib>
#include <string>
#include <sys/mman.h>
#include <sys/stat.h>
#include <system_error>

#include "base/descriptor_posix.h"
#include "base/mapped_file.h"

namespace orvane::files {

namespace {

std::string_view mapped(const Descriptor& file, const std::filesystem::path& path) {
  const auto check = [&](bool is_done) {
    if (!is_done) throw std::system_error(errno, std::generic_category(), path.string());
  };
  struct stat status {};
  check(file && ::fstat(file.number(), &status) == 0);
  const auto size = static_cast<std::size_t>(status.st_size);
  if (size == 0) return {};
  void* const start = ::mmap(nullptr, size, PROT_READ, MAP_SHARED, file.number(), 0);
  check(start != MAP_FAILED);
  return {static_cast<const char*>(start), size};
}

bool write_all(const Descriptor& file, std::string_view content) {
  while (!content.empty()) {
    const ssize_t written = ::write(file.number(), content.data(), content.size());
    if (written < 0 && errno == EINTR) continue;
    if (written <= 0) return false;
    content.remove_prefix(static_cast<std::size_t>(written));
  }
  return true;
}

}  // namespace

MappedFile::MappedFile(const std::filesystem::path& path)
    : content_(mapped(Descriptor(path, O_RDONLY), path)) {}

MappedFile MappedFile::of_copy(const std::filesystem::path& path) {
  MappedFile original(path);
  std::string name = path.string() + ".XXXXXX";
  const Descriptor copy(::mkstemp(name.data()));
  if (!copy) return original;
  ::unlink(name.c_str());
  ::fcntl(copy.number(), F_SETFD, FD_CLOEXEC);
  if (!write_all(copy, original.content())) return original;
  MappedFile result;
  result.content_ = mapped(copy, path);
  return result;
}

void MappedFile::let_go() const {
  if (!content_.empty())
    ::madvise(const_cast<char*>(content_.data()), content_.size(), MADV_DONTNEED);
}

MappedFile::~MappedFile() {
  if (!content_.empty()) ::munmap(const_cast<char*>(content_.data()), content_.size());
}

}  // namespace orvane::files
