#include "wiki/backup.h"

#include <algorithm>
#include <mutex>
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
  Packer(const fs::path& data_dir, const fs::path& archive)
      : wiki_(data_dir / data_directory::wiki), writer_(archive, time_of_members) {}

  void add_wiki() {
    writer_.add_directory("wiki", mode_of_folders);
    std::error_code missing;
    if (!fs::is_directory(wiki_, missing)) return;
    add_folder("", [](const std::string& path) {
      return path != ".git" && path != data_directory::disks_own_folder &&
             !name_of(path).starts_with(page_path::temporary_prefix);
    });
    if (fs::is_directory(fs::symlink_status(wiki_ / ".git", missing))) add_history();
  }

  void add_file(const std::string& name, const fs::path& source) {
    writer_.add_file(name, source, mode_of_files);
  }

  Packed finish() {
    writer_.finish();
    for (const std::string& path : packed_.left_out)
      log_backup.warn("left out of the backup: a link, or nothing that we may read",
                      {{"path", path}});
    return std::move(packed_);
  }

 private:
  using Wanted = std::function<bool(const std::string& path)>;

  static std::string_view name_of(std::string_view path) {
    return path.substr(path.rfind('/') + 1);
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

  // What is in the folder and below it, as far as it is wanted. Returns whether there was a file.
  bool add_folder(const std::string& folder, const Wanted& is_wanted) {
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
        has_files |= add_wiki_file(path);
    }
    if (error && error != std::errc::no_such_file_or_directory) leave_out(folder);
    for (const std::string& path : folders) {
      writer_.add_directory("wiki/" + path, mode_of_folders);
      has_files |= add_folder(path, is_wanted);
    }
    return has_files;
  }

  bool add_wiki_file(const std::string& path) {
    const auto file = files::SharedFile::open(wiki_ / path);
    if (!file) {
      std::error_code gone;
      if (exists(fs::symlink_status(wiki_ / path, gone))) leave_out(path);
      return false;
    }
    // An editor may cut the file off while it saves. What was read before that is a text that it
    // had.
    if (file->size() <= most_in_memory)
      writer_.add("wiki/" + path, file->read(0, most_in_memory), mode_of_files);
    else
      writer_.add_file("wiki/" + path, wiki_ / path, mode_of_files);
    ++packed_.files;
    return true;
  }

  void leave_out(const std::string& path) { packed_.left_out.push_back(text::to_valid_utf8(path)); }

  const fs::path wiki_;
  archive::Writer writer_;
  Packed packed_;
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

Packed pack(const fs::path& data_dir, const fs::path& database, const fs::path& archive) {
  Packer packer(data_dir, archive);
  packer.add_wiki();
  packer.add_file("db/memory.sqlite", database);
  fs::remove(database);
  // Some keep it in a repository of settings, and link it here.
  std::error_code missing;
  const fs::path config = fs::canonical(data_dir / data_directory::config, missing);
  if (!missing && is_file(config)) packer.add_file("config.toml", config);
  return packer.finish();
}

}  // namespace

Sendable pack(const fs::path& data_dir, Store& store) {
  static std::mutex one_at_a_time;
  const std::lock_guard lock(one_at_a_time);
  const Unfinished folder(data_dir / data_directory::unfinished_backup);
  const fs::path database = folder.path / "memory.sqlite";
  const fs::path archive = folder.path / "backup.tar.gz";
  in_context([&] { return "copying the database to " + display_path(folder.path); },
             [&] { store.read([&](db::Connection& db) { copy_database(db, database); }); });
  Packed packed = pack(data_dir, database, archive);
  auto file = files::SharedFile::open(archive);
  if (!file) throw std::runtime_error("the backup was removed while it was made");
  return {std::move(packed), *std::move(file)};
}

Packed pack_at_rest(const fs::path& data_dir, const fs::path& archive) {
  const fs::path database = archive.string() + ".sqlite";
  fs::remove(database);
  try {
    in_context([&] { return "copying the database to " + display_path(database); },
               [&] {
                 db::Connection db(data_dir / data_directory::database / "memory.sqlite",
                                   db::Connection::Mode::read_only);
                 db.transaction("BEGIN", [&] { copy_database(db, database); });
               });
    return pack(data_dir, database, archive);
  } catch (...) {
    std::error_code ignored;
    fs::remove(database, ignored);
    throw;
  }
}

}  // namespace orvane::backup
