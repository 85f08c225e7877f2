#include "wiki/staged_file.h"

#include <algorithm>
#include <ranges>
#include <system_error>
#include <utility>

#include "core/page_path.h"
#include "wiki/errors.h"

namespace orvane::wiki {
namespace {

// Its own, or that of new files.
std::filesystem::perms mode_of(const std::filesystem::path& file) {
  using std::filesystem::perms;
  std::error_code unknown;
  const std::filesystem::file_status status = std::filesystem::status(file, unknown);
  return exists(status) ? status.permissions() : perms::owner_read | perms::owner_write;
}

std::optional<files::Fingerprint> fingerprint(const files::Directory& directory,
                                              const std::string& name) {
  return files::fingerprint(directory.path() / name);
}

// A rename changes the time at which a file changed its names.
bool is_same_text(const files::Fingerprint& one, const files::Fingerprint& other) {
  return one.inode == other.inode && one.length == other.length &&
         one.mtime_secs == other.mtime_secs && one.mtime_nanos == other.mtime_nanos;
}

}  // namespace

StagedFile::StagedFile(Files& files, std::string path, std::string_view content,
                       std::optional<std::string> seen)
    : files_(&files),
      path_(std::move(path)),
      seen_(std::move(seen)),
      temporary_(std::string(page_path::temporary_prefix) + Uuid::generate().text()) {
  const Files::Place place = files.make(path_);
  const std::filesystem::path file = place.directory.path() / place.name;
  try {
    place.directory.write_new(temporary_, content, mode_of(file));
    place.directory.share_owner(temporary_, file);
  } catch (const std::system_error& error) {  // agents are not told where we keep our files
    throw WikiError(WikiError::Kind::persist, error.code().message());
  }
}

StagedFile::StagedFile(StagedFile&& other) noexcept
    : files_(other.files_),
      path_(std::move(other.path_)),
      seen_(std::move(other.seen_)),
      temporary_(std::exchange(other.temporary_, {})),
      installed_(std::exchange(other.installed_, {})) {}

StagedFile::~StagedFile() {
  if (temporary_.empty()) return;
  try {
    if (const auto place = files_->find(path_)) place->directory.remove(temporary_);
  } catch (const std::exception&) {
    // `Files::tidy` removes it at the next start.
  }
}

bool StagedFile::install() {
  const auto [directory, name] = files_->make(path_);
  const auto ours = fingerprint(directory, temporary_);
  if (!ours) throw WikiError(WikiError::Kind::persist, path_);
  try {
    if (!seen_) {
      if (!directory.move_to_free_name(temporary_, name)) return false;
      temporary_.clear();
    } else {
      if (!directory.exchange(temporary_, name)) return false;
      // In this order: who has it open may write until the first answer, and nobody after it.
      if (directory.is_being_written(temporary_) || directory.read(temporary_) != seen_) {
        put_back(directory, name, *ours);
        return false;
      }
    }
  } catch (const std::system_error& error) {
    throw WikiError(WikiError::Kind::persist, error.code().message());
  }
  installed_ = ours;
  files_->report(path_);
  directory.flush();
  return true;
}

void StagedFile::take_back() {
  const auto ours = std::exchange(installed_, {});
  if (!ours) return;
  const auto [directory, name] = files_->make(path_);
  files_->report(path_);
  if (!temporary_.empty()) return put_back(directory, name, *ours);
  // There was no file. What somebody made of ours is put back.
  temporary_ = std::string(page_path::temporary_prefix) + Uuid::generate().text();
  if (!directory.move_to_free_name(name, temporary_)) return;
  const auto present = fingerprint(directory, temporary_);
  if (present && !is_same_text(*present, *ours) && directory.move_to_free_name(temporary_, name))
    temporary_.clear();
}

// Exchanges the waiting text with that of the file, which should be ours. Anything else was saved
// in the last instant, and is newer than what has just taken its place.
void StagedFile::put_back(const files::Directory& directory, const std::string& name,
                          const files::Fingerprint& ours) {
  std::int64_t placed = 0;
  for (;;) {
    const auto waiting = fingerprint(directory, temporary_);
    if (!waiting) return;
    if (!directory.exchange(temporary_, name)) {  // somebody removed the file
      if (directory.move_to_free_name(temporary_, name)) temporary_.clear();
      return;
    }
    const auto present = fingerprint(directory, temporary_);
    if (!present || is_same_text(*present, ours) || present->inode == placed) return;
    placed = waiting->inode;
  }
}

bool install(std::vector<StagedFile>& files) {
  return std::ranges::all_of(files, &StagedFile::install);
}

void take_back(std::vector<StagedFile>& files, std::string_view store_failure) {
  try {
    for (StagedFile& file : files | std::views::reverse) file.take_back();
  } catch (const std::exception& error) {
    throw WikiError(
        WikiError::Kind::io,
        fmt::format("INCONSISTENT STATE: wiki files changed but store write failed ({}) "
                    "and rollback failed ({})",
                    store_failure, error.what()));
  }
}

}  // namespace orvane::wiki
