#include "wiki/files.h"

#include <algorithm>
#include <system_error>

#include "base/text.h"
#include "core/page_path.h"
#include "wiki/errors.h"

namespace orvane::wiki {
namespace {

using files::Directory;
using files::Kind;

constexpr std::size_t longest_name = 255;

std::string_view name_of(std::string_view path) {
  return path.substr(path.rfind('/') + 1);
}

std::string beside(std::string_view path, std::string_view prefix, std::string_view name) {
  const std::string_view directory = path.substr(0, path.size() - name_of(path).size());
  return fmt::format("{}{}{}", directory, prefix,
                     text::first_bytes(name, longest_name - prefix.size()));
}

[[noreturn]] void refuse(const std::filesystem::path& path, std::string_view reason) {
  throw WikiError(WikiError::Kind::confinement, path.string(), reason);
}

[[noreturn]] void refuse_link(const std::filesystem::path& path) {
  refuse(path, "symbolic links and reparse points are not allowed in the wiki project tree");
}

// Its own, or that of new files.
std::filesystem::perms mode_of(const std::filesystem::path& file) {
  using std::filesystem::perms;
  std::error_code unknown;
  const std::filesystem::file_status status = std::filesystem::status(file, unknown);
  return exists(status) ? status.permissions() : perms::owner_read | perms::owner_write;
}

// log-2026-01.md
bool has_month_name(std::string_view path) {
  constexpr std::string_view form = "log-0000-00.md";
  const std::string_view name = name_of(path);
  return std::ranges::equal(name, form, [](char given, char wanted) {
    return wanted == '0' ? given >= '0' && given <= '9' : given == wanted;
  });
}

}  // namespace

std::string page_file(const Uuid& workspace, const Uuid& project, std::string_view page) {
  return fmt::format("{}/{}{}{}", workspace.text(), project.text(), page.empty() ? "" : "/", page);
}

bool has_markdown_extension(std::string_view path) {
  const std::string_view name = name_of(path);
  return name.size() > 3 && name.ends_with(".md");
}

bool has_log_name(std::string_view path) {
  return name_of(path) == "log.md" || has_month_name(path);
}

bool is_temporary(std::string_view path) {
  const auto is_temporary_name = [](std::string_view name) {
    return name.starts_with(page_path::temporary_prefix) ||
           name.starts_with(page_path::deleted_prefix);
  };
  return std::ranges::any_of(text::split(path, '/'), is_temporary_name);
}

bool looks_like_log_page(std::string_view beginning) {
  constexpr std::ptrdiff_t longest_frontmatter = 64;
  if (!text::is_valid_utf8(beginning)) return false;
  if (beginning.starts_with("\xef\xbb\xbf")) beginning.remove_prefix(3);
  const auto lines = text::split(beginning, '\n');
  const auto is_fence = [](std::string_view line) {
    return line.starts_with("---") && text::trim(line) == "---";
  };
  auto first = lines.begin();
  if (is_fence(*first)) {
    const auto last =
        lines.end() - first > longest_frontmatter ? first + longest_frontmatter + 1 : lines.end();
    first = std::find_if(first + 1, last, is_fence);
    if (first == last) return false;
    first = std::find_if_not(first + 1, lines.end(), text::is_blank);
  }
  return first != lines.end() && first->starts_with("## [");
}

// --- Finding -------------------------------------------------------------------------------------

// A name in a directory that was reached without a link.
struct Files::Place {
  Directory directory;
  std::string name;
};

Files::Files(std::filesystem::path root) : root_(std::move(root)) {
  files::create_private_directories(root_.parent_path());
  make(".git");  // creates the root, or says what stands in its place
}

std::optional<Files::Place> Files::locate(const std::string& path, bool creating) const {
  const auto parts = text::split(path, '/');
  const auto is_unusable = [](std::string_view part) {
    return part.empty() || part == "." || part == "..";
  };
  if (std::ranges::any_of(parts, is_unusable))
    refuse(path, "path is not a normalized relative wiki path");

  Place place{Directory(root_.parent_path()), root_.filename()};
  for (const std::string_view part : parts) {
    auto& [directory, name] = place;
    if (creating && directory.kind(name) == Kind::missing) directory.create_directory(name);
    std::optional<Directory> next = directory.open(name);
    if (!next) {
      const std::filesystem::path there = directory.path() / name;
      if (directory.kind(name) == Kind::link) refuse_link(there);
      if (!creating) return std::nullopt;
      throw WikiError(WikiError::Kind::io,
                      "wiki path component is not a directory: " + there.string());
    }
    place = Place{std::move(*next), std::string(part)};
  }
  if (place.directory.kind(place.name) == Kind::link) refuse_link(root_ / path);
  return place;
}

Files::Place Files::make(const std::string& path) const {
  return std::move(*locate(path, true));
}

// --- Reading -------------------------------------------------------------------------------------

Kind Files::kind(const std::string& path) const {
  const auto place = locate(path, false);
  return place ? place->directory.kind(place->name) : Kind::missing;
}

std::optional<std::string> Files::read(const std::string& path, std::size_t most) const {
  const auto place = locate(path, false);
  return place ? place->directory.read(place->name, most) : std::nullopt;
}

void Files::for_each(const std::string& directory,
                     const std::function<void(const std::string& path)>& visit, Links links) const {
  if (!directory.empty() && kind(directory) == Kind::missing) return;
  std::error_code error;
  std::filesystem::directory_iterator entry(root_ / directory, error);
  for (; !error && entry != std::filesystem::directory_iterator(); entry.increment(error)) {
    const std::string name = entry->path().filename();
    const std::string path = directory.empty() ? name : directory + "/" + name;
    if (name == ".git") continue;
    if (entry->is_symlink()) {
      if (links == Links::refused) refuse_link(entry->path());
    } else if (entry->is_directory(error)) {
      for_each(path, visit, links);
    } else {
      visit(path);
    }
  }
  if (error && error != std::errc::no_such_file_or_directory)
    throw std::system_error(error, (root_ / directory).string());
}

void Files::check_tree(const std::string& directory) const {
  for_each(directory, [](const std::string&) {});
}

bool Files::is_log_page(const std::string& path) const {
  constexpr std::size_t enough = 8192;
  if (!has_log_name(path)) return false;
  const std::string beginning = read(path, enough).value_or("");
  // A character may be cut in two at the end.
  const std::size_t whole_lines = beginning.size() < enough ? enough : beginning.rfind('\n') + 1;
  return looks_like_log_page(std::string_view(beginning).substr(0, whole_lines));
}

bool Files::is_rotated_ledger(const std::string& path) const {
  return has_month_name(path) && is_log_page(path);
}

bool Files::has_history(const std::string& path) const {
  return !is_temporary(path) && !is_log_page(path);
}

// --- Writing -------------------------------------------------------------------------------------

Files::Staged::Staged(const Files& files, std::string path, std::string temporary)
    : files_(&files), path_(std::move(path)), temporary_(std::move(temporary)) {}

Files::Staged::Staged(Staged&& other) noexcept
    : files_(other.files_),
      path_(std::move(other.path_)),
      temporary_(std::exchange(other.temporary_, {})),
      is_installed_(other.is_installed_) {}

Files::Staged::~Staged() {
  if (temporary_.empty()) return;
  try {
    if (const auto place = files_->locate(temporary_, false)) place->directory.remove(place->name);
  } catch (const std::exception&) {
    // `tidy` removes it at the next start.
  }
}

Files::Staged Files::stage(const std::string& path, std::string_view content) {
  std::string temporary = beside(path, page_path::temporary_prefix, Uuid::generate().text());
  make(path).directory.write_new(std::string(name_of(temporary)), content, mode_of(root_ / path));
  return Staged(*this, path, std::move(temporary));
}

void Files::install(Staged& file) {
  const Place place = make(file.path_);
  const std::string staged(name_of(file.temporary_));
  std::string kept;
  try {
    if (place.directory.kind(place.name) == Kind::file) {
      kept = beside(file.path_, page_path::temporary_prefix, Uuid::generate().text());
      const std::string name(name_of(kept));
      if (!place.directory.link(place.name, name))
        place.directory.write_new(name, place.directory.read(place.name).value_or(""),
                                  mode_of(root_ / file.path_));
    }
    place.directory.rename(staged, place.directory, place.name);
  } catch (const std::system_error& error) {
    if (!kept.empty()) place.directory.remove(std::string(name_of(kept)));
    throw WikiError(WikiError::Kind::persist, error.what());
  }
  file.temporary_ = std::move(kept);
  file.is_installed_ = true;
  report(file.path_);
  place.directory.flush();
}

void Files::write(const std::string& path, std::string_view content) {
  Staged file = stage(path, content);
  install(file);
}

void Files::undo(std::vector<Staged>& files, std::string_view store_failure) {
  try {
    for (auto file = files.rbegin(); file != files.rend(); ++file) {
      if (!std::exchange(file->is_installed_, false)) continue;
      if (file->temporary_.empty())
        remove(file->path_);
      else
        rename(std::exchange(file->temporary_, {}), file->path_);
    }
  } catch (const std::exception& error) {
    throw WikiError(
        WikiError::Kind::io,
        fmt::format("INCONSISTENT STATE: wiki files changed but store write failed ({}) "
                    "and rollback failed ({})",
                    store_failure, error.what()));
  }
}

void Files::append(const std::string& path, std::string_view content) {
  const Place place = make(path);
  place.directory.append(place.name, content);
}

void Files::rename(const std::string& from, const std::string& to) {
  const auto source = locate(from, false);
  if (!source || source->directory.kind(source->name) == Kind::missing)
    throw std::system_error(std::make_error_code(std::errc::no_such_file_or_directory), from);
  const Place target = make(to);
  source->directory.rename(source->name, target.directory, target.name);
  report(from);
  report(to);
  target.directory.flush();
  if (source->directory.path() != target.directory.path()) source->directory.flush();
}

bool Files::remove(const std::string& path) {
  const auto place = locate(path, false);
  if (!place || !place->directory.remove(place->name)) return false;
  report(path);
  place->directory.flush();
  return true;
}

void Files::remove_tree(const std::string& directory) {
  if (kind(directory) == Kind::missing) return;
  std::filesystem::remove_all(root_ / directory);
  report(directory);
  Directory((root_ / directory).parent_path()).flush();
}

void Files::merge(const std::string& from, const std::string& to) {
  for_each(from, [&](const std::string& path) {
    const std::string target = to + path.substr(from.size());
    if (kind(target) == Kind::missing)
      write(target, read(path).value_or(""));
    else if (is_rotated_ledger(path) && is_rotated_ledger(target))
      append(target, read(path).value_or(""));
  });
}

std::optional<std::string> Files::move_aside(const std::string& path) {
  if (kind(path) != Kind::file) return std::nullopt;
  // The name says which page it was, so that a crash before the store's answer loses nothing.
  std::string aside = beside(path, page_path::deleted_prefix, name_of(path));
  rename(path, aside);
  return aside;
}

std::vector<Files::MovedAside> Files::tidy() {
  std::vector<MovedAside> moved;
  const auto finish = [&](const std::string& path) {
    const std::string_view name = name_of(path);
    if (name.starts_with(page_path::temporary_prefix)) {
      // Others put whole directories and pages aside under this prefix; what `stage` made ends in
      // an id.
      if (Uuid::parse(name.substr(page_path::temporary_prefix.size()))) remove(path);
    } else if (name.starts_with(page_path::deleted_prefix)) {
      std::string page = beside(path, "", name.substr(page_path::deleted_prefix.size()));
      if (kind(page) == Kind::missing)
        moved.push_back({std::move(page), path});
      else
        remove(path);  // the page was written again since
    }
  };
  for_each("", finish, Links::passed_over);
  return moved;
}

// --- Reports -------------------------------------------------------------------------------------

void Files::report(std::string path) {
  const std::lock_guard lock(reported_lock_);
  reported_.insert(std::move(path));
}

bool Files::is_reported(const std::string& path) const {
  const std::lock_guard lock(reported_lock_);
  return reported_.contains(path);
}

std::set<std::string> Files::take_reported() {
  const std::lock_guard lock(reported_lock_);
  return std::exchange(reported_, {});
}

}  // namespace orvane::wiki
