/*
 * Reads, writes, moves and deletes files below one root. `locate` opens one directory after the
 * other and refuses links; `make` calls it after a look whether the root's files are still there,
 * and has missing directories created. Walks over the tree look at each entry as they list it, and
 * the caller chooses whether a link stops them. Reported paths gather in a set until
 * `take_reported` empties it. Each of the four mutexes guards a few fields and not the files, and
 * no method holds two of them at once.
 */
#include "wiki/files.h"

#include <algorithm>
#include <system_error>

#include "base/log.h"
#include "base/text.h"
#include "core/event_line.h"
#include "core/page_path.h"
#include "wiki/errors.h"
#include "wiki/page_files.h"
#include "wiki/staged_file.h"

namespace orvane::wiki {
namespace {

using files::Directory;
using files::Kind;

constexpr log::Target log_wiki{"orvane_wiki::files"};

constexpr std::size_t longest_name = 255;

// Without a slash `rfind` gives npos, which wraps to 0 when 1 is added, so the whole path is the
// name.
std::string_view name_of(std::string_view path) {
  return path.substr(path.rfind('/') + 1);
}

// Gives the path of another name in the same directory. For "p/page.md" the directory is "p/",
// with its slash. The name is cut where prefix and name together would be longer than
// `longest_name`.
std::string beside(std::string_view path, std::string_view prefix, std::string_view name) {
  const std::string_view directory = path.substr(0, path.size() - name_of(path).size());
  return fmt::format("{}{}{}", directory, prefix,
                     text::first_bytes(name, longest_name - prefix.size()));
}

[[noreturn]] void refuse(const std::filesystem::path& path, std::string_view reason) {
  throw WikiError(WikiError::Kind::confinement, path.string(), reason);
}

constexpr std::string_view no_links =
    "symbolic links and reparse points are not allowed in the wiki project tree";

[[noreturn]] void refuse_link(const std::filesystem::path& path) { refuse(path, no_links); }

[[noreturn]] void refuse_size(std::string_view path) {
  throw WikiError(WikiError::Kind::io,
                  fmt::format("{} is larger than a page may be (4 MB)", name_of(path)));
}

constexpr std::string_view month_form = "log-0000-00";

// A "0" in the form stands for any digit, every other character for itself. The lengths have to
// agree too: "log-2026-1" does not have the form "log-0000-00".
bool has_form(std::string_view name, std::string_view form) {
  return std::ranges::equal(name, form, [](char given, char wanted) {
    return wanted == '0' ? given >= '0' && given <= '9' : given == wanted;
  });
}

// log-2026-01.md
bool has_month_name(std::string_view path) { return has_form(name_of(path), std::string(month_form) + ".md"); }

// Synchronisers and people call copies "log-2026-01 2.md" or "Copy of log-2026-01.md".
bool has_month_in_name(std::string_view path) {
  const std::string_view name = name_of(path);
  // The first "log-" need not be the one before the month. In "log-log-2026-01" the one at 0 fails
  // and the one at 4 fits. Near the end `substr` gives less than the form's length, which fails as
  // well.
  for (std::size_t at = name.find("log-"); at != name.npos; at = name.find("log-", at + 1))
    if (has_form(name.substr(at, month_form.size()), month_form)) return true;
  return false;
}

}  // namespace

// Without a page the slash is left out too: a path that ends in one has an empty last part, which
// `locate` refuses.
std::string page_file(const Uuid& workspace, const Uuid& project, std::string_view page) {
  return fmt::format("{}/{}{}{}", workspace.text(), project.text(), page.empty() ? "" : "/", page);
}

bool has_log_name(std::string_view path) {
  return name_of(path) == "log.md" || has_month_name(path);
}

// Looks at every part of the path, so whatever lies below a temporary folder is temporary too.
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
  // Blanks and a carriage return may follow the three dashes, but nothing may come before them.
  const auto is_fence = [](std::string_view line) {
    return line.starts_with("---") && text::trim(line) == "---";
  };
  auto first = lines.begin();
  if (is_fence(*first)) {
    // The closing fence is sought in the 64 lines after the opening one, so `last` is one past the
    // 64th, or the end of a shorter text. Without a closing fence there the text is no ledger.
    const auto last =
        lines.end() - first > longest_frontmatter ? first + longest_frontmatter + 1 : lines.end();
    first = std::find_if(first + 1, last, is_fence);
    if (first == last) return false;
    first = std::find_if_not(first + 1, lines.end(), text::is_blank);
  }
  return first != lines.end() && first->starts_with("## [");
}

// --- Finding -------------------------------------------------------------------------------------

Files::Files(std::filesystem::path root) : root_(std::move(root)) {
  files::create_private_directories(root_.parent_path());
  if (std::filesystem::is_symlink(root_)) {
    const std::string data = root_.parent_path().native();
    refuse(root_, fmt::format("{}. To keep it on another disk, put all of {} there, and make a link to that in its place",
                              no_links, data));
  }
  // The last part of a path is not created by `locate`, so this makes the root but no ".git" in
  // it.
  make(".git");  // creates the root, or says what stands in its place
}

// Returns the opened directory that holds the path's last part, and that part's name. The walk
// starts at the root's parent, and each round opens the name left by the round before: for
// "w/p/a.md" it opens the root, "w" and "p", and leaves "a.md" to the caller. With `creating` it
// returns a place or throws.
std::optional<Files::Place> Files::locate(const std::string& path, bool creating) const {
  const auto parts = text::split(path, '/');
  // An absolute path is caught here as well, since its first part is empty.
  const auto is_unusable = [](std::string_view part) {
    return part.empty() || part == "." || part == "..";
  };
  if (std::ranges::any_of(parts, is_unusable))
    refuse(path, "path is not a normalized relative wiki path");

  Place place{Directory(root_.parent_path()), root_.filename()};
  for (const std::string_view part : parts) {
    auto& [directory, name] = place;
    if (creating && directory.kind(name) == Kind::missing) directory.create_directory(name);
    // Why it did not open is asked only afterwards: a link is refused in either mode, while a file
    // in the way counts as "nothing there" for readers and is an error for those who create.
    std::optional<Directory> next = directory.open(name);
    if (!next) {
      const std::filesystem::path there = directory.path() / name;
      if (directory.kind(name) == Kind::link) refuse_link(there);
      if (!creating) return std::nullopt;
      // The root is shown in full, because relative to itself it would be just ".".
      const auto shown = there == root_ ? there : there.lexically_relative(root_);
      throw WikiError(WikiError::Kind::io,
                      "wiki path component is not a directory: " + shown.string());
    }
    place = Place{std::move(*next), std::string(part)};
  }
  // The last part is not opened above, so it needs a look of its own. Because of it `kind`,
  // `remove` and `rename` refuse a path that ends in a link.
  if (place.directory.kind(place.name) == Kind::link) refuse_link(root_ / path);
  return place;
}

void Files::expect_files() {
  {
    const std::lock_guard lock(presence_lock_);
    has_files_ = true;
  }
  // The failure is only logged, so that a start goes on and pages can be served. Writing stays
  // barred, because `make` checks again each time.
  try {
    check_presence();
  } catch (const WikiError& error) {
    log_wiki.error("pages are served from the database alone", {{"error", error.what()}});
  }
}

// Passes at once while the root is the same directory in which something was found before, even if
// it has been emptied since. Any other root has to hold something besides ".git" and then becomes
// the known one. An empty or missing root fails only if there were files.
void Files::check_presence() const {
  const std::lock_guard lock(presence_lock_);
  const auto present = files::file_at(root_);
  if (present && present == known_root_) return;
  // With an error code a missing root gives an empty listing instead of an exception.
  std::error_code missing;
  for (const auto& entry : std::filesystem::directory_iterator(root_, missing)) {
    if (entry.path().filename() == ".git") continue;
    has_files_ = true;
    known_root_ = present;
    return;
  }
  if (!has_files_) return;
  throw WikiError(
      WikiError::Kind::io,
      fmt::format("there are pages, but none of their files is in {}. Is its disk mounted? "
                  "If they are gone for good, make any folder there to begin anew",
                  root_.string()));
}

Files::Place Files::make(const std::string& path) const {
  check_presence();
  // The optional can't be empty here: with `creating`, `locate` throws where it has no place to
  // return.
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
                     const std::function<void(const std::string& path)>& visit,
                     Obstacles obstacles) const {
  // `kind` also checks the path's form and refuses links on the way, which `walk` does not do for
  // its start. The empty path means the root and would be refused by `locate`, so it goes past
  // this.
  if (!directory.empty() && kind(directory) == Kind::missing) return;
  walk(directory, visit, obstacles);
}

void Files::walk(const std::string& directory, const std::function<void(const std::string& path)>& visit,
                 Obstacles obstacles) const {
  constexpr int above_a_page = 2;  // its workspace and its project
  // Depth is counted in slashes: "w/p/notes" has 2. A walk that refuses obstacles has no such
  // limit and goes on down, so it also meets a link that lies deeper.
  const bool is_too_deep = std::ranges::count(directory, '/') >= page_path::most_names + above_a_page;
  if (is_too_deep && obstacles == Obstacles::passed_over)
    return note_fault(directory, "no page may lie so deep; its folder was not looked through");
  // Listed before anything in it is looked at: an open directory for each level is more than the system allows.
  std::vector<std::string> folders;
  std::error_code error;
  std::filesystem::directory_iterator entry(root_ / directory, error);
  for (; !error && entry != std::filesystem::directory_iterator(); entry.increment(error)) {
    const std::string name = entry->path().filename();
    std::string path = directory.empty() ? name : directory + "/" + name;
    if (name == ".git") continue;
    std::error_code unknown;
    // What vanished since it was listed has the type `not_found` and is neither visited nor an
    // error. The status is that of the entry itself, so a link to a directory counts as a link and
    // is not entered.
    const auto type = entry->symlink_status(unknown).type();
    if (type == std::filesystem::file_type::symlink) {
      if (obstacles == Obstacles::refused) refuse_link(entry->path());
    } else if (type == std::filesystem::file_type::directory) {
      folders.push_back(std::move(path));
    } else if (type != std::filesystem::file_type::not_found) {
      visit(path);
    }
  }
  // Folders that were listed before an error are still walked, and the error is dealt with after
  // them. So a folder that can't be read to its end costs only the entries not yet listed.
  for (const std::string& folder : folders) walk(folder, visit, obstacles);
  if (!error || error == std::errc::no_such_file_or_directory) return;
  if (obstacles == Obstacles::refused) throw std::system_error(error, (root_ / directory).string());
  note_fault(directory, error.message());
}

std::optional<std::string> Files::read_page(const std::string& path) const {
  try {
    if (!is_page(path)) return std::nullopt;
    // Asks for one byte more than a page may have: 4194305 bytes coming back show that the file is
    // too large, however long it is, without reading all of it.
    auto text = read(path, largest_page + 1);
    if (text && text->size() > largest_page) refuse_size(path);
    return text;
  } catch (const std::system_error& error) {  // agents are not told where we keep our files
    throw WikiError(WikiError::Kind::io,
                    fmt::format("{}: {}", name_of(path), error.code().message()));
  }
}

void Files::check_page(const std::string& path, std::string_view text) const {
  if (text.size() > largest_page) refuse_size(path);
  // `is_page` would take such a text for a ledger, and `read_page` would return nothing for it.
  if (has_log_name(path) && looks_like_log_page(text)) {
    throw WikiError(WikiError::Kind::io,
                    fmt::format("{} would be taken for the ledger of events", name_of(path)));
  }
}

void Files::note_fault(const std::string& path, const std::string& fault) const {
  {
    const std::lock_guard lock(faults_lock_);
    // A new path begins with an empty text here. The same fault again stays silent, but a
    // different one replaces it and is logged, until `forget_fault` starts afresh.
    std::string& known = faults_[path];
    if (known == fault) return;
    known = fault;
  }
  log_wiki.warn("a file of the wiki cannot be read as it is", {{"path", path}, {"fault", fault}});
}

void Files::forget_fault(const std::string& path) const {
  const std::lock_guard lock(faults_lock_);
  faults_.erase(path);
}

bool Files::has_fault(const std::string& path) const {
  const std::lock_guard lock(faults_lock_);
  return faults_.contains(path);
}

std::map<std::string, std::string> Files::faults(const std::string& directory) const {
  const std::lock_guard lock(faults_lock_);
  if (directory.empty()) return faults_;
  // "0" is the character after "/", so the range from "w/p/" up to "w/p0" holds exactly the paths
  // that begin with "w/p/". "w/p2/a.md" comes after it, and "w/p" itself before it.
  return {faults_.lower_bound(directory + "/"), faults_.lower_bound(directory + "0")};
}

void Files::check_tree(const std::string& directory) const {
  // The visitor has nothing to do: the walk itself throws at the first link.
  for_each(directory, [](const std::string&) {});
}

bool Files::is_page(const std::string& path) const {
  return page_at(path) && !is_log_page(path);
}

bool Files::is_log_page(const std::string& path) const {
  constexpr std::size_t enough = 8192;
  if (!has_log_name(path) && !has_month_in_name(path)) return false;
  const std::string beginning = read(path, enough).value_or("");
  // A character may be cut in two at the end.
  const std::size_t whole_lines = beginning.size() < enough ? enough : beginning.rfind('\n') + 1;
  // The first heading is enough only for a ledger's exact name. A copy such as "log-2026-01 2.md"
  // must hold a line that `event_line` knows. A beginning of full length counts up to its last
  // newline; if it has none, an empty text is looked at here.
  if (has_log_name(path) && looks_like_log_page(std::string_view(beginning).substr(0, whole_lines))) return true;
  // Somebody may have written above the events. What people said there is not for everybody who reads the pages.
  const std::string rest = beginning.size() < enough ? std::string() : read(path).value_or("");
  // A file shorter than 8192 bytes is already complete in `beginning`. Only a longer one is read
  // again as a whole, and if it is gone by then, the beginning decides.
  return event_line::is_in(rest.empty() ? beginning : rest);
}

bool Files::is_rotated_ledger(const std::string& path) const {
  return has_month_name(path) && is_log_page(path);
}

// For a path with a ledger's name this reads the file, because only the content decides. The
// answer can change when the file does.
bool Files::has_history(const std::string& path) const {
  return !is_temporary(path) && !is_log_page(path);
}

// --- Writing -------------------------------------------------------------------------------------

void Files::write(const std::string& path, std::string_view content) {
  // The content found now goes along with the new one. There is no second try when `install`
  // returns false: the caller gets the error and decides what to do with the other's change.
  StagedFile file(*this, path, content, read(path));
  if (!file.install())
    throw WikiError(WikiError::Kind::io, path + " was changed in the same instant");
}

bool Files::append_events(const std::string& path, std::string_view events) {
  const Place place = make(path);
  // One byte tells whether there is anything in the file. A missing or empty one is nobody's page
  // and may become a ledger; anything else must already be one.
  if (place.directory.read(place.name, 1).value_or("") != "" && !is_log_page(path)) {
    note_fault(path, "a page has the name of the ledger of events, which is not written therefore");
    return false;
  }
  place.directory.append(place.name, events);
  return true;
}

void Files::make_way(const std::string& path) {
  const auto place = find(path);
  if (!place || place->directory.kind(place->name) != Kind::directory) return;
  // The visitor throws at the first file, and the walk refuses links, so only a tree of empty
  // folders gets past this.
  for_each(path, [](const std::string& file) {
    throw WikiError(WikiError::Kind::io,
                    fmt::format("a folder has the name of the page, and holds {}", name_of(file)));
  });
  // Each only if it is still empty.
  const auto remove = [](const auto& remove, const std::filesystem::path& directory) -> void {
    // The lambda gets itself as an argument in order to recurse. A regular file that appeared
    // since the check is not deleted: listing it as a directory throws.
    for (const auto& entry : std::filesystem::directory_iterator(directory))
      remove(remove, entry.path());
    std::filesystem::remove(directory);
  };
  remove(remove, root_ / path);
}

void Files::rename(const std::string& from, const std::string& to) {
  // The source is looked up before `make`, so a missing one leaves no new folders at the target.
  const auto source = locate(from, false);
  if (!source || source->directory.kind(source->name) == Kind::missing)
    throw std::system_error(std::make_error_code(std::errc::no_such_file_or_directory), from);
  const Place target = make(to);
  source->directory.rename(source->name, target.directory, target.name);
  report(from);
  report(to);
  target.directory.flush();
  // One flush does for both names when the file stays in its directory.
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
  // `kind` refuses a path that leads through a link or ends in one, before anything is deleted.
  // Links further down are deleted by `remove_all` as links, without touching what they lead to.
  if (kind(directory) == Kind::missing) return;
  std::filesystem::remove_all(root_ / directory);
  report(directory);
  Directory((root_ / directory).parent_path()).flush();
}

void Files::move_into(const std::string& from, const std::string& to) {
  if (kind(from) == Kind::missing) return;
  if (kind(to) == Kind::missing) return rename(from, to);
  merge(from, to);
  // Deletes what `merge` left behind: files that are the same in both, ledgers whose events were
  // appended, manifests, temporary files, and links or their counterparts whose name was taken.
  remove_tree(from);
  report(from);
  // What `merge` renames one by one is not reported by itself; the two folders stand for it.
  report(to);
}

void Files::note_moved(const std::string& from, const std::string& to) {
  {
    const std::lock_guard lock(faults_lock_);
    faults_.erase(faults_.lower_bound(from + "/"), faults_.lower_bound(from + "0"));
  }
  const std::lock_guard lock(moved_lock_);
  // Keeps each entry one step long: after a to b, a move from b to c turns the first entry into a
  // to c. When c then moves back to a, that entry would lead to itself, and the last line here
  // takes it out.
  for (auto& [former, now] : moved_)
    if (now == from) now = to;
  moved_[from] = to;
  moved_.erase(to);  // it came back
}

std::string Files::present_place(const std::string& path) const {
  const std::lock_guard lock(moved_lock_);
  // The slash keeps "w/ab/x.md" from matching the folder "w/a". The folder's own path without
  // anything below it comes back unchanged. A folder that is gone has an empty `to` and gives an
  // empty path.
  for (const auto& [from, to] : moved_)
    if (path.starts_with(from + "/")) return to.empty() ? "" : to + path.substr(from.size());
  return path;
}

void Files::merge(const std::string& from, const std::string& to) {
  // Both paths must exist: `move_into` has checked the first pair, and the calls below pass only
  // names found in both folders.
  const auto source = locate(from, false), target = locate(to, false);
  const auto folder = source->directory.open(source->name), into = target->directory.open(target->name);
  // At least one of the two is no folder here. Two ledgers of a month are joined; equal files and
  // manifests stay for `move_into` to delete. Files that differ, and a file that meets a folder,
  // go to `recover`.
  if (!folder || !into) {
    const bool are_files = !folder && !into;
    if (are_files && is_rotated_ledger(from) && is_rotated_ledger(to))
      append_events(to, read(from).value_or(""));
    else if (!are_files || (!from.ends_with(page_path::manifest) && read(from) != read(to)))
      recover(from, to);
    return;
  }
  // Listed first: moving them changes the folder.
  std::vector<std::string> names;
  for (const auto& entry : std::filesystem::directory_iterator(root_ / from))
    names.push_back(entry.path().filename());
  for (const std::string& name : names) {
    if (is_temporary(name)) continue;
    // A name that is free in the target takes a whole folder or a link in one step. Only names
    // present in both need a closer look.
    if (into->kind(name) == Kind::missing)
      folder->rename(name, *into, name);
    else if (folder->kind(name) != Kind::link && into->kind(name) != Kind::link)
      merge(from + "/" + name, to + "/" + name);
  }
  into->flush();
}

void Files::recover(const std::string& path, const std::string& wanted) {
  // Cuts after the second slash, so `wanted` has to lie below a project's folder:
  // "w/to/notes/a.md" becomes "w/to/recovered/notes/a.md".
  const std::size_t project_end = wanted.find('/', wanted.find('/') + 1);
  const std::string place = wanted.substr(0, project_end) + "/recovered" + wanted.substr(project_end);
  std::string free = place;
  // The number goes before the ending: if "a.md" is taken, "a-2.md" is tried, then "a-3.md". The
  // dot is sought in the name first, so that one in a folder's name is not taken for an ending.
  const std::size_t ending = name_of(place).rfind('.') == std::string::npos ? place.size() : place.rfind('.');
  for (int number = 2; kind(free) != Kind::missing; ++number)
    free = fmt::format("{}-{}{}", place.substr(0, ending), number, place.substr(ending));
  rename(path, free);
}

std::optional<std::string> Files::move_aside(const std::string& path) {
  // Folders and missing files give nothing; a link is refused by `kind`.
  if (kind(path) != Kind::file) return std::nullopt;
  // The name says which page it was, so that a crash before the store's answer loses nothing.
  std::string aside = beside(path, page_path::deleted_prefix, name_of(path));
  rename(path, aside);
  return aside;
}

void Files::put_back(const std::string& aside, const std::string& path) {
  const Place place = make(path);
  const std::string name(name_of(aside));
  // Only the name of `aside` is used, so it must lie in the same directory as the page. If the
  // page's name was taken meanwhile, the new file stays and the one set aside goes.
  if (!place.directory.move_to_free_name(name, place.name)) place.directory.remove(name);
  report(path);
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
      // Undoes the naming of `move_aside`: what follows the prefix is the page's name in the same
      // folder. The page is only listed and not renamed back.
      std::string page = beside(path, "", name.substr(page_path::deleted_prefix.size()));
      if (kind(page) == Kind::missing)
        moved.push_back({std::move(page), path});
      else
        remove(path);  // the page was written again since
    }
  };
  for_each("", finish, Obstacles::passed_over);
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
  // Taken and emptied under one lock, so a path reported meanwhile is either in this set or in the
  // next.
  return std::exchange(reported_, {});
}

}  // namespace orvane::wiki
