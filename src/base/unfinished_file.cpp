#include "base/unfinished_file.h"

#include <cerrno>
#include <system_error>

#include "base/files.h"

namespace orvane::files {

namespace fs = std::filesystem;

UnfinishedFile::UnfinishedFile(fs::path place, fs::path beside)
    : place_(fs::absolute(place)),
      path_(beside.empty() ? fs::path(place_.native() + ".part") : std::move(beside)) {
  fs::remove(path_);
  create_private_file(path_);
  errno = 0;
  file_.open(path_, std::ios::binary);
  check();
}

UnfinishedFile::~UnfinishedFile() {
  std::error_code ignored;
  fs::remove(path_, ignored);
}

void UnfinishedFile::write(std::string_view piece) {
  file_.write(piece.data(), static_cast<std::streamsize>(piece.size()));
  check();
  size_ += piece.size();
}

void UnfinishedFile::close() {
  file_.close();
  check();
  flush(path_);
}

void UnfinishedFile::put_in_place() {
  fs::rename(path_, place_);
  Directory(place_.parent_path()).flush();
}

void UnfinishedFile::check() const {
  if (!file_) throw std::system_error(errno ? errno : EIO, std::generic_category(), path_.string());
}

}  // namespace orvane::files
