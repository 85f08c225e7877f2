#include "wiki/restoring.h"

#include <algorithm>

#include "base/archive.h"
#include "base/error.h"
#include "base/files.h"
#include "base/log.h"
#include "base/terminal.h"
#include "base/text.h"
#include "core/data_directory.h"
#include "wiki/backup.h"
#include "wiki/git.h"

namespace orvane::backup {
namespace {

namespace fs = std::filesystem;
using data_directory::Content;

constexpr log::Target log_restore{"orvane_wiki::backup"};

constexpr std::string_view database = "db/memory.sqlite";

// --- Which members come back ---------------------------------------------------------------------

bool is_wanted(const archive::Member& member, Origin origin) {
  const std::string& name = member.name;
  if (name == "wiki" || name == "db") return member.is_directory;
  if (name.starts_with("wiki/")) return true;
  if (member.is_directory) return false;
  return name == database || name == data_directory::config ||
         (origin == Origin::whole_directory && name == "db/memory.sqlite-wal");
}

// Case and what Windows drops do not count: the archive may be unpacked anywhere.
bool is_git(std::string_view part) {
  while (part.ends_with('.') || part.ends_with(' ')) part.remove_suffix(1);
  const std::string key = text::ascii_lower(part);
  return key == ".git" || key == "git~1";
}

// What git neither runs nor follows out of the repository.
bool is_harmless(std::string_view file) {
  static constexpr std::string_view known[] = {"HEAD",        "index",          "ORIG_HEAD",
                                               "FETCH_HEAD",  "COMMIT_EDITMSG", "description",
                                               "packed-refs", "info/refs",      "info/exclude"};
  // A lock would keep everybody out for ever.
  if (file.starts_with("refs/") || file.starts_with("logs/")) return !file.ends_with(".lock");
  if (file.starts_with("objects/"))
    return file != "objects/info/alternates" && file != "objects/info/http-alternates";
  return std::ranges::find(known, file) != std::end(known);
}

bool is_allowed_by_git(const archive::Member& member) {
  const auto parts = text::split(member.name, '/');
  const auto marker = std::ranges::find_if(parts, is_git);
  if (marker == parts.end()) return true;
  if (marker - parts.begin() != 1 || parts.front() != "wiki")
    return false;  // a repository of somebody else
  if (member.is_directory) return true;
  constexpr std::string_view own = "wiki/.git/";
  return member.name.starts_with(own) &&
         is_harmless(std::string_view(member.name).substr(own.size()));
}

// What every wiki of ours has there, and what the next start writes anew: nobody has to hear that
// it was left out.
bool is_usual(std::string_view file, const std::function<std::string()>& read) {
  static constexpr std::string_view own[] = {"orvane.gitconfig", "orvane.history",
                                             "orvane-merge-page.sh", "info/attributes"};
  if (file.ends_with(".sample") || std::ranges::find(own, file) != std::end(own)) return true;
  if (file != "config") return false;
  static constexpr std::string_view settings[] = {"bare",
                                                  "repositoryformatversion",
                                                  "filemode",
                                                  "logallrefupdates",
                                                  "symlinks",
                                                  "ignorecase",
                                                  "precomposeunicode",
                                                  "name",
                                                  "driver",
                                                  "directoryRenames",
                                                  "default"};
  const std::string config = read();
  return std::ranges::all_of(text::split(config, '\n'), [](std::string_view line) {
    line = text::trim(line);
    const std::string_view name = text::trim(line.substr(0, line.find('=')));
    return line.empty() || line == "[core]" || line == "[merge]" || line == "[merge \"orvane\"]" || line == "[push]" ||
           std::ranges::find(settings, name) != std::end(settings);
  });
}

// --- Taking its place ----------------------------------------------------------------------------

// Exists from the moment when all is ready until all is in place. Its text is the new config.toml,
// behind a first line that says whether there is one.
fs::path mark_of(const fs::path& data_dir) {
  return data_dir / data_directory::unfinished_restore;
}

constexpr std::string_view with_config_line = "config\n";
constexpr std::string_view memory_line = "memory\n";

// From here on, all that other files say of the memory is about another one.
void forget_former_memory(const fs::path& data_dir) {
  for (const fs::path& path :
       data_directory::find(data_dir, {Content::bearings, Content::told_before})) {
    data_directory::wipe(path);
  }
  // Its files may be newer than their rows, as after a kill. Without this, what an agent wrote then
  // would pass for the word of a person.
  files::create_private_file(data_dir / data_directory::wiki_is_open);
}

void finish(const fs::path& data_dir, files::ContentSwap& wiki, files::ContentSwap& rows) {
  const std::string mark = files::read(mark_of(data_dir));
  wiki.put_in_place();
  rows.put_in_place();
  if (mark.starts_with(with_config_line)) {
    // It may be a link into a repository of settings.
    std::error_code is_new;
    const fs::path config = data_dir / data_directory::config;
    const fs::path file = fs::canonical(config, is_new);
    files::replace(is_new ? config : file, std::string_view(mark).substr(with_config_line.size()));
  }
  forget_former_memory(data_dir);
  fs::remove(mark_of(data_dir));
  files::Directory(data_dir).flush();
}

}  // namespace

Restoring::Restoring(const fs::path& data_dir)
    : target_(data_dir),
      wiki_(data_dir / data_directory::wiki),
      database_(data_dir / data_directory::database) {
  finish_restoring(data_dir);
  const fs::path rows = database_.prepare();
  const fs::path pages = wiki_.prepare();
  data_dir_ = pages.parent_path();
  fs::create_directory_symlink(files::absolutize(rows), data_dir_ / data_directory::database);
}

Restoring::~Restoring() {
  if (fs::exists(mark_of(target_))) return;  // the next one ends it
  try {
    wiki_.clear();
    database_.clear();
  } catch (const std::exception& error) {
    log_restore.warn("what was unpacked could not be removed", {{"error", error.what()}});
  }
}

Restoring::Unpacked Restoring::unpack(const fs::path& archive, Origin origin,
                                      const std::function<void(std::uint64_t)>& look) {
  Unpacked unpacked;
  std::uint64_t files = 0;
  bool has_database = false;
  archive::Reader reader(archive, limits);
  while (const auto member = reader.next()) {
    if (!is_wanted(*member, origin)) {
      if (origin == Origin::backup)
        throw archive::Error("backup contains unexpected path: " + member->name);
      ++unpacked.skipped;
    } else if (!is_allowed_by_git(*member)) {
      constexpr std::string_view own = "wiki/.git/";
      const bool is_own = member->name.starts_with(own) &&
                          is_usual(std::string_view(member->name).substr(own.size()),
                                   [&] { return reader.read(); });
      if (!is_own) unpacked.left_out.push_back(member->name);
    } else if (member->name == data_directory::config) {
      config_ = reader.read();
    } else {
      in_context([&] { return "extracting " + member->name; }, [&] { reader.unpack(data_dir_); });
      has_database |= member->name == database;
      look(++files);
    }
  }
  if (!has_database) throw archive::Error("backup contains no db/memory.sqlite");
  const fs::path wiki = data_dir_ / data_directory::wiki;
  if (fs::is_directory(wiki / ".git")) {
    // Gives an existing repository the settings that it lacks.
    in_context("generating a git config for the restored wiki", [&] {
      wiki::git::start_library();
      wiki::git::make<wiki::git::Repository>(git_repository_init, wiki.c_str(), 0u);
    });
  }
  return unpacked;
}

void Restoring::put_in_place(bool with_config) {
  fs::remove(data_dir_ / data_directory::database);  // the link to what has a place of its own now
  const std::string mark =
      with_config && config_ ? std::string(with_config_line) + *config_ : std::string(memory_line);
  files::replace(mark_of(target_), mark);
  try {
    finish(target_, wiki_, database_);
  } catch (const std::exception& error) {
    const std::string reason = describe(error);
    try {
      wiki_.take_back();
      database_.take_back();
      fs::remove(mark_of(target_));
    } catch (const std::exception& second) {
      throw std::runtime_error(fmt::format(
          "INCONSISTENT STATE: restore swap failed ({}) and moving the previous data back also failed ({}); the "
          "pre-restore wiki/ and db/ are in the folders .orvane-tmp.former of {} and {}. Mend what stands in the way, "
          "and the next start of the server ends the restore",
          reason, describe(second), display_path(target_ / data_directory::wiki),
          display_path(target_ / data_directory::database)));
    }
    std::throw_with_nested(
        Context("restore swap failed; the previous data was moved back into place"));
  }
  wiki_.clear();
  database_.clear();
}

bool finish_restoring(const fs::path& data_dir) {
  files::ContentSwap wiki(data_dir / data_directory::wiki),
      rows(data_dir / data_directory::database);
  const bool is_begun = fs::exists(mark_of(data_dir));
  if (is_begun) {
    in_context("ending a restore that was cut off", [&] { finish(data_dir, wiki, rows); });
    log_restore.info("ended a restore that was cut off", {{"data_dir", data_dir.string()}});
  }
  wiki.clear();
  rows.clear();
  // It has a whole copy of the database, which no purge would reach.
  fs::remove_all(data_dir / data_directory::unfinished_backup);
  return is_begun;
}

}  // namespace orvane::backup
