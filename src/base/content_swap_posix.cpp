/*
 * Swaps the content of a folder by renaming its entries through three work folders inside it. The
 * order is prepare(), filling the place it returns, put_in_place() or take_back(), and clear()
 * last, since that removes what take_back() would need. No other record is kept: whether next_ or
 * arriving_ exists tells how far a swap has got, so an interrupted call can be repeated.
 */
#include <algorithm>
#include <fcntl.h>
#include <system_error>
#include <unistd.h>
#include <vector>

#include "base/content_swap.h"
#include "base/files.h"

namespace orvane::files {
namespace {

namespace fs = std::filesystem;

// Everything on the disk of the folder: one by one, a hundred thousand files take minutes.
void flush_disk(const fs::path& folder) {
  const int descriptor = ::open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  // errno is taken before close() can change it.
  const int failure = descriptor < 0 || ::syncfs(descriptor) != 0 ? errno : 0;
  if (descriptor >= 0) ::close(descriptor);
  if (failure) throw std::system_error(failure, std::generic_category(), folder.string());
}

// Moves what is still there, so a second call after a kill carries on with the rest.
void move_all(const fs::path& from, const fs::path& to, const std::vector<fs::path>& but = {}) {
  create_private_directories(to);
  std::vector<fs::path> names;  // listed before anything changes
  for (const auto& entry : fs::directory_iterator(from)) names.push_back(entry.path().filename());
  for (const fs::path& name : names)
    if (std::ranges::find(but, name) == but.end()) fs::rename(from / name, to / name);
  Directory(to).flush();
  Directory(from).flush();
}

}  // namespace

ContentSwap::ContentSwap(fs::path folder)
    : folder_(std::move(folder)),
      next_(folder_ / ".orvane-tmp.next"),
      arriving_(folder_ / ".orvane-tmp.arriving"),
      former_(folder_ / ".orvane-tmp.former") {}

fs::path ContentSwap::prepare() {
  clear();
  const fs::path place = next_ / folder_.filename();
  create_private_directories(place);
  return place;
}

void ContentSwap::put_in_place() {
  // "lost+found" belongs to a disk, and to the system.
  if (fs::exists(next_)) {
    // Has to come before the first move: the former content may only leave once the new one is on
    // the disk.
    flush_disk(folder_);
    move_all(folder_, former_, {next_.filename(), former_.filename(), "lost+found"});
    // This one rename marks that the folder is empty. Without it a repeated call would move new
    // content that has already arrived into former_.
    fs::rename(next_, arriving_);
    Directory(folder_).flush();
  }
  if (!fs::exists(arriving_)) return;
  // A kill during the removal below can leave arriving_ without its inner folder.
  if (const fs::path place = arriving_ / folder_.filename(); fs::exists(place))
    move_all(place, folder_);
  fs::remove_all(arriving_);
}

void ContentSwap::take_back() {
  // While next_ exists, nothing new has come into the folder. Otherwise the part that has is first
  // joined with the rest in arriving_, and the rename back to next_ keeps a repeated call from
  // moving former content there.
  if (!fs::exists(next_)) {
    move_all(folder_, arriving_ / folder_.filename(),
             {arriving_.filename(), former_.filename(), "lost+found"});
    fs::rename(arriving_, next_);
  }
  if (fs::exists(former_)) move_all(former_, folder_);
  fs::remove_all(former_);
}

void ContentSwap::clear() {
  for (const fs::path& path : {next_, arriving_, former_}) fs::remove_all(path);
}

}  // namespace orvane::files
