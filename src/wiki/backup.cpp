#include "wiki/backup.h"

#include <fmt/format.h>

#include <fstream>
#include <mutex>
#include <optional>
#include <set>

#include "base/error.h"
#include "base/files.h"
#include "base/log.h"
#include "base/terminal.h"
#include "base/text.h"
#include "core/data_directory.h"
#include "core/page_path.h"
#include "store/snapshot.h"

namespace orvane::backup {
namespace {

namespace fs = std::filesystem;

constexpr log::Target log_backup{"orvane_wiki::backup"};

// The same for all members: the same memory makes the same archive.
constexpr std::int64_t time_of_members = 1153704088;
constexpr auto mode_of_files = fs::perms(0644);
constexpr auto mode_of_folders = fs::perms(0755);

// Larger ones are packs of the history, which never change.
constexpr std::uint64_t most_in_memory = 16 << 20;

bool is_file(const fs::path& path) {
  std::error_code gone;
  return fs::is_regular_file(fs::symlink_status(path, gone));
}

class Packer {
 public:
  // The archive takes a while, and needs room in the folder meanwhile.
  Packer(const fs::path& data_dir, const fs::path& folder, const fs::path& archive)
      : data_dir_(data_dir), wiki_(data_dir / data_directory::wiki), folder_(folder), writer_(archive, time_of_members) {}

  fs::path database() const { return folder_ / "memory.sqlite"; }

  // The wiki's files, but for the history, as they are now. Whoever finds that some moved meanwhile calls it again.
  void read_files() {
    members_.clear();
    packed_ = {};
    texts_.close();
    files::create_private_file(texts_file());
    texts_.open(texts_file(), std::ios::binary | std::ios::trunc);
    texts_.exceptions(std::ios::badbit | std::ios::failbit);
    std::error_code missing;
    if (!fs::is_directory(wiki_, missing)) return;
    const auto is_wanted = [](const std::string& path) {
      return path != ".git" && path != data_directory::disks_own_folder &&
             !name_of(path).starts_with(page_path::temporary_prefix);
    };
    walk("", is_wanted, [&](const std::string& path) { members_.push_back({.path = path, .is_folder = true}); },
         [&](const std::string& path) { return read_file(path); });
    texts_.flush();
  }

  Packed pack() {
    writer_.add_directory("wiki", mode_of_folders);
    add_files();
    std::error_code missing;
    if (fs::is_directory(fs::symlink_status(wiki_ / ".git", missing))) add_history();
    writer_.add_file("db/memory.sqlite", database(), mode_of_files);
    // Some keep it in a repository of settings, and link it here.
    const fs::path config = fs::canonical(data_dir_ / data_directory::config, missing);
    if (!missing && is_file(config)) writer_.add_file("config.toml", config, mode_of_files);
    writer_.finish();
    for (const std::string& path : packed_.left_out)
      log_backup.warn("left out of the backup: a link, or nothing that we may read",
                      {{"path", path}});
    return std::move(packed_);
  }

 private:
  struct Member {
    std::string path;
    bool is_folder = false;
    std::uint64_t begin = 0, size = 0;  // of its text, among those of all
    fs::path large{};                   // or where it is kept by itself
  };
  using Wanted = std::function<bool(const std::string& path)>;

  static std::string_view name_of(std::string_view path) {
    return path.substr(path.rfind('/') + 1);
  }

  // --- Reading

  // What is in the folder and below it, as far as it is wanted. Returns whether `file` has taken any.
  bool walk(const std::string& folder, const Wanted& is_wanted, const std::function<void(const std::string&)>& enter,
            const std::function<bool(const std::string&)>& take) {
    bool has_files = false;
    std::vector<std::string> folders;
    std::error_code error;
    fs::directory_iterator entry(wiki_ / folder, error);
    for (; !error && entry != fs::directory_iterator(); entry.increment(error)) {
      const std::string name = entry->path().filename();
      const std::string path = folder.empty() ? name : folder + "/" + name;
      if (!is_wanted(path)) continue;
      std::error_code gone;
      const bool is_folder = fs::is_directory(entry->symlink_status(gone));
      if (!text::is_valid_utf8(name))
        leave_out(path);
      else if (is_folder)
        folders.push_back(path);
      else
        has_files |= take(path);
    }
    if (error && error != std::errc::no_such_file_or_directory) leave_out(folder);
    for (const std::string& path : folders) {
      enter(path);
      has_files |= walk(path, is_wanted, enter, take);
    }
    return has_files;
  }

  // Nothing where it has gone, or is not to be read, which is noted.
  std::optional<files::SharedFile> open(const std::string& path) {
    auto file = files::SharedFile::open(wiki_ / path);
    std::error_code gone;
    if (!file && exists(fs::symlink_status(wiki_ / path, gone))) leave_out(path);
    return file;
  }

  bool read_file(const std::string& path) {
    const auto file = open(path);
    if (!file) return false;
    Member member{.path = path};
    if (file->size() <= most_in_memory) {
      // An editor may cut the file off while it saves. What was read before that is a text that it had.
      const std::string text = file->read(0, most_in_memory);
      member.begin = static_cast<std::uint64_t>(texts_.tellp());
      member.size = text.size();
      texts_ << text;
    } else {
      // No page, so nothing looks at it again because it got a second name.
      member.large = folder_ / fmt::format("large-{}", members_.size());
      std::error_code impossible;
      fs::remove(member.large);
      fs::create_hard_link(wiki_ / path, member.large, impossible);
      if (impossible) fs::copy_file(wiki_ / path, member.large);
    }
    members_.push_back(std::move(member));
    return true;
  }

  fs::path texts_file() const { return folder_ / "texts"; }
  void leave_out(const std::string& path) { packed_.left_out.push_back(text::to_valid_utf8(path)); }

  // --- Packing

  void add_files() {
    const auto texts = files::SharedFile::open(texts_file());
    for (const Member& member : members_) {
      const std::string name = "wiki/" + member.path;
      if (member.is_folder)
        writer_.add_directory(name, mode_of_folders);
      else if (!member.large.empty())
        writer_.add_file(name, member.large, mode_of_files);
      else
        writer_.add(name, texts.value().read(member.begin, member.size), mode_of_files);
      packed_.files += !member.is_folder;
    }
  }

  // Its commits are packed while we read, by the server or by `git gc`, and others come. In this
  // order, whatever is read refers to what was read then or is still to come: what vanishes
  // meanwhile is in a pack.
  void add_history() {
    const auto is_lasting = [](const std::string& path) {
      const std::string_view name = name_of(path);
      return !name.ends_with(".lock") && !name.starts_with("tmp_") && name != "orvane.committing";
    };
    const std::string objects = ".git/objects";
    const std::string packs = ".git/objects/pack";
    writer_.add_directory("wiki/.git", mode_of_folders);
    add_folder(".git",
               [&](const std::string& path) { return path != objects && is_lasting(path); });
    writer_.add_directory("wiki/" + objects, mode_of_folders);
    add_folder(objects, [&](const std::string& path) { return path != packs && is_lasting(path); });
    writer_.add_directory("wiki/" + packs, mode_of_folders);
    while (add_folder(packs, [&](const std::string& path) {
      return is_lasting(path) && taken_packs_.insert(path).second;
    })) {
    }
  }

  bool add_folder(const std::string& folder, const Wanted& is_wanted) {
    return walk(folder, is_wanted, [&](const std::string& path) { writer_.add_directory("wiki/" + path, mode_of_folders); },
                [&](const std::string& path) {
                  const auto file = open(path);
                  if (!file) return false;
                  if (file->size() <= most_in_memory)
                    writer_.add("wiki/" + path, file->read(0, most_in_memory), mode_of_files);
                  else
                    writer_.add_file("wiki/" + path, wiki_ / path, mode_of_files);
                  ++packed_.files;
                  return true;
                });
  }

  const fs::path data_dir_, wiki_, folder_;
  archive::Writer writer_;
  Packed packed_;
  std::vector<Member> members_;
  std::ofstream texts_;
  std::set<std::string> taken_packs_;
};

// What a killed server has left there goes first.
struct Unfinished {
  explicit Unfinished(fs::path folder) : path(std::move(folder)) {
    fs::remove_all(path);
    files::create_private_directories(path);
  }
  ~Unfinished() {
    std::error_code ignored;
    fs::remove_all(path, ignored);
  }
  const fs::path path;
};

}  // namespace

Sendable pack(const fs::path& data_dir, Wiki& wiki) {
  static std::mutex one_at_a_time;
  const std::lock_guard lock(one_at_a_time);
  const Unfinished folder(data_dir / data_directory::unfinished_backup);
  const fs::path archive = folder.path / "backup.tar.gz";
  Packer packer(data_dir, folder.path, archive);
  wiki.read_together([&] { packer.read_files(); },
                     [&](db::Connection& db) {
                       in_context([&] { return "copying the database to " + display_path(folder.path); },
                                  [&] { copy_database(db, packer.database()); });
                     });
  Packed packed = packer.pack();
  auto file = files::SharedFile::open(archive);
  if (!file) throw std::runtime_error("the backup was removed while it was made");
  return {std::move(packed), *std::move(file)};
}

Packed pack_at_rest(const fs::path& data_dir, const fs::path& archive) {
  const Unfinished folder(archive.string() + ".parts");
  Packer packer(data_dir, folder.path, archive);
  packer.read_files();
  in_context([&] { return "copying the database to " + display_path(folder.path); },
             [&] {
               db::Connection db(data_dir / data_directory::database / "memory.sqlite",
                                 db::Connection::Mode::read_only);
               db.transaction("BEGIN", [&] { copy_database(db, packer.database()); });
             });
  return packer.pack();
}

}  // namespace orvane::backup
