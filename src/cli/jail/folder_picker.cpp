/*
 * Lets people walk through folders with the keyboard and mark those that an agent gets.
 * pick_folders draws the lines, reads a key and hands it to press, until that says done or
 * cancelled. Keys mean different things while something is being typed, so press passes most of
 * them to one of two methods. Whatever changes the open folder or the typed text must end in
 * find_matches, which rebuilds the entries and puts the cursor back on the first.
 */
#include "cli/jail/folder_picker.h"

#include <algorithm>
#include <chrono>
#include <fmt/format.h>
#include <fmt/ranges.h>

#include "base/files.h"
#include "base/terminal.h"
#include "base/text.h"

namespace orvane::cli::jail {
namespace {

namespace fs = std::filesystem;

// Beside the entries there are a title, what is typed, a refusal, what is chosen, and the keys.
constexpr std::size_t other_lines = 6, fewest_entries = 3, most_entries = 15;

}  // namespace

FolderPicker::FolderPicker(std::vector<ExtraFolder> chosen, fs::path folder, const FolderRules& rules,
                           const Localizer& localizer)
    : rules_(rules), localizer_(localizer), chosen_(std::move(chosen)) {
  open(folder);
}

// --- Folders -------------------------------------------------------------------------------------

void FolderPicker::list(const fs::path& folder) {
  // find_matches comes here for every change of the typed text, so the same folder is not read
  // again. One that is created meanwhile shows up only after another folder has been listed in
  // between.
  if (folder == listed_) return;
  listed_ = folder;
  folders_.clear();
  std::error_code unreadable;
  // An error ends the loop and keeps what was read so far, so a folder that can't be opened looks
  // empty. is_directory follows links, which lists a link to a folder too.
  for (fs::directory_iterator each(folder, unreadable), last; !unreadable && each != last; each.increment(unreadable)) {
    std::error_code unknown;
    if (each->is_directory(unknown)) folders_.push_back(each->path());
  }
  std::ranges::sort(folders_);
}

void FolderPicker::open(const fs::path& folder) {
  folder_ = folder;
  typed_.clear();
  find_matches();
}

void FolderPicker::open_parent() {
  // Taken before open changes folder_, to put the cursor on the folder just left. A hidden one is
  // not among the entries, and the root is its own parent; in both cases the cursor stays on the
  // first entry.
  const fs::path left = folder_;
  open(folder_.parent_path());
  const auto entry = std::ranges::find(shown_, left);
  if (entry != shown_.end()) cursor_ = static_cast<std::size_t>(entry - shown_.begin());
}

// For src/li the folder is src/ and the name is li. Without a slash rfind gives npos, and adding 1
// wraps round to 0, which makes the folder empty.
std::string FolderPicker::typed_folder() const { return typed_ == "~" ? "~/" : typed_.substr(0, typed_.rfind('/') + 1); }
std::string FolderPicker::typed_name() const {
  if (typed_ == "~") return "";
  return is_path_typed() ? typed_.substr(typed_.rfind('/') + 1) : typed_;
}

void FolderPicker::find_matches() {
  list(is_path_typed() ? rules_.resolve(typed_folder(), folder_) : folder_);
  const std::string wanted = text::lower(typed_name());
  std::vector<std::pair<std::size_t, fs::path>> matches;
  for (const fs::path& folder : folders_) {
    const std::string name = folder.filename();
    const std::size_t at = text::lower(name).find(wanted);
    // Names with a leading dot need a typed dot: "git" does not bring up .git, ".g" does.
    if (at != std::string::npos && (!name.starts_with('.') || wanted.starts_with('.'))) matches.emplace_back(at, folder);
  }
  // Names that match nearer to their beginning come first: for "li" that is lib at 0, client at 1,
  // public at 3. Being stable, the sort keeps the order from list among equals, so with nothing
  // typed the entries stay sorted by name.
  std::ranges::stable_sort(matches, {}, &std::pair<std::size_t, fs::path>::first);
  shown_.clear();
  for (auto& match : matches) shown_.push_back(std::move(match.second));
  cursor_ = first_ = 0;
}

std::vector<ExtraFolder>::iterator FolderPicker::find_chosen(const fs::path& folder) {
  return std::ranges::find(chosen_, folder, &ExtraFolder::path);
}

// Works as a switch. Removing comes before the rules, so a folder that is already chosen can be
// taken out even if they refuse it.
void FolderPicker::choose(const fs::path& folder) {
  if (const auto entry = find_chosen(folder); entry != chosen_.end()) {
    chosen_.erase(entry);
  } else if (const auto refusal = rules_.refusal(folder)) {
    refusal_ = *refusal;
  } else {
    chosen_.push_back({folder});
  }
}

// --- Keys ----------------------------------------------------------------------------------------

void FolderPicker::move(std::size_t step) {
  // Goes round at both ends. A step up is the size less 1: of 5 entries, 0 goes to 4 and 3 goes to
  // 2. For an empty list that step wraps to a huge number, which the check leaves unused.
  if (!shown_.empty()) cursor_ = (cursor_ + step) % shown_.size();
}

void FolderPicker::type(std::string text) {
  typed_ = std::move(text);
  find_matches();
}

// With lib under the cursor, src/li becomes src/lib/, and the slash makes find_matches list that
// folder next. A bare name gets no slash and goes on filtering the open folder.
void FolderPicker::complete() {
  if (typed_ == "~") return type("~/");
  if (!current()) return;
  const std::string name = current()->filename();
  type(is_path_typed() ? typed_folder() + name + "/" : name);
}

FolderPicker::State FolderPicker::press(const Key& key) {
  // Stands before the refusal is cleared, so that merely drawing again does not wipe the message
  // away.
  if (key.kind == Key::redraw) return State::choosing;
  refusal_.clear();
  if (key == Key{Key::control, "c"}) return State::cancelled;
  // Only a folder that is already chosen can switch between reading and writing. The key then runs
  // on through the switch below, where neither method does anything with it.
  if (key == Key{Key::control, "w"}) {
    const auto entry = current() ? find_chosen(*current()) : chosen_.end();
    if (entry != chosen_.end()) entry->is_writable = !entry->is_writable;
  }
  switch (key.kind) {
    case Key::up:
      move(shown_.size() - 1);
      break;
    case Key::down:
      move(1);
      break;
    case Key::home:
      cursor_ = 0;
      break;
    case Key::end:
      move(shown_.size() - 1 - cursor_);
      break;
    default:
      return is_typing() ? press_while_typing(key) : press_while_looking(key);
  }
  return State::choosing;
}

// A space chooses the entry here, so typing has to start with another character. Once it has
// started, a space belongs to the text.
FolderPicker::State FolderPicker::press_while_looking(const Key& key) {
  switch (key.kind) {
    case Key::character:
      if (key.text != " ") type(key.text);
      else if (current()) choose(*current());
      break;
    case Key::tab:
    case Key::right:
      // Passed as a copy, because the entry lies in shown_, which opening a folder rebuilds.
      if (current()) open(fs::path(*current()));
      break;
    case Key::left:
    case Key::back_tab:
    case Key::backspace:
      open_parent();
      break;
    case Key::enter:
      return State::done;
    case Key::escape:
      return State::cancelled;
    default:
      break;
  }
  return State::choosing;
}

FolderPicker::State FolderPicker::press_while_typing(const Key& key) {
  switch (key.kind) {
    case Key::character:
    case Key::backspace:
      edit(typed_, key);
      find_matches();
      break;
    case Key::tab:
      complete();
      break;
    case Key::right:
      if (current()) open(fs::path(*current()));
      break;
    case Key::enter: {
      const fs::path named = rules_.resolve(typed_, folder_);
      std::error_code unknown;
      // A path that exists is taken as typed; otherwise the entry under the cursor is meant, so
      // "li" chooses lib where there is no li. With no entry either, the typed path goes to choose
      // as it is.
      choose(current() && !fs::exists(named, unknown) ? *current() : named);
      // press has emptied refusal_ before, so anything in it comes from this choice. The text then
      // stays, to be corrected.
      if (refusal_.empty()) type("");
      break;
    }
    case Key::escape:
      type("");
      break;
    default:
      break;
  }
  return State::choosing;
}

// --- The screen ----------------------------------------------------------------------------------

Line FolderPicker::line_of(std::size_t entry) {
  const fs::path& folder = shown_[entry];
  const auto chosen = find_chosen(folder);
  const bool is_chosen = chosen != chosen_.end();
  // The cursor goes before the rules: a refused folder is quiet only while the cursor is
  // elsewhere. One that is already chosen is never quiet.
  const Style style = entry == cursor_                         ? Style::chosen
                      : !is_chosen && rules_.refusal(folder) ? Style::quiet
                                                               : Style::plain;
  std::string tags;
  std::error_code unknown;
  if (fs::exists(folder / ".git", unknown)) tags = "git · ";
  const auto changed = fs::last_write_time(folder, unknown);
  if (!unknown) {
    // A folder changed later than the clock says would have a negative age, which counts as 0
    // seconds.
    const auto age = std::chrono::duration_cast<std::chrono::seconds>(fs::file_time_type::clock::now() - changed);
    tags += localizer_.elapsed(std::max<std::int64_t>(age.count(), 0));
  }
  const std::string_view mark = !is_chosen ? "" : chosen->is_writable ? " [rw]" : " [ro]";
  return {{fmt::format("{}{}{}{}", entry == cursor_ ? "❯ " : "  ", is_chosen ? "● " : "○ ", folder.filename().string(), mark),
           style},
          {"  " + tags, Style::quiet}};
}

std::vector<Line> FolderPicker::lines(std::size_t rows_of_terminal) {
  // Of 24 rows 18 are left, and 15 are used; of 12 it is 6. With 5 rows the comparison gives 0
  // where the subtraction would wrap, and the clamp raises that to 3.
  const std::size_t room =
      std::clamp(rows_of_terminal > other_lines ? rows_of_terminal - other_lines : 0, fewest_entries, most_entries);
  // Scrolls just far enough to show the cursor: with room for 6 and the cursor on 8, first_ goes
  // from 0 to 3, for entries 3 to 8. As first_ outlives the drawing, the list stands still while
  // the cursor moves within it.
  if (cursor_ < first_) first_ = cursor_;
  if (cursor_ >= first_ + room) first_ = cursor_ - room + 1;

  std::vector<Line> lines = {
      {{localizer_.text("cli-jail-picker-title", {{"folder", rules_.shown(folder_)}}), Style::bold}},
      {{fmt::format("> {}▏", typed_)}}};
  if (!refusal_.empty()) lines.push_back({{"  ✖ " + refusal_, Style::warning}});
  for (std::size_t i = first_; i < std::min(first_ + room, shown_.size()); ++i) lines.push_back(line_of(i));
  if (shown_.empty()) lines.push_back({{localizer_.text("cli-jail-picker-nothing"), Style::quiet}});

  std::vector<std::string> chosen;
  for (const ExtraFolder& folder : chosen_)
    chosen.push_back(ExtraFolder{rules_.shown(folder.path), folder.is_writable}.text());
  lines.push_back({{chosen.empty() ? localizer_.text("cli-jail-picker-none")
                                   : localizer_.text("cli-jail-picker-chosen",
                                                     {{"folders", fmt::format("{}", fmt::join(chosen, ", "))}})}});
  lines.push_back({{localizer_.text(is_typing() ? "cli-jail-picker-typing-keys" : "cli-jail-picker-keys"), Style::quiet}});
  return lines;
}

std::optional<std::vector<ExtraFolder>> pick_folders(const std::vector<ExtraFolder>& chosen, const fs::path& checkout,
                                                     const FolderRules& rules, const Invocation& invocation) {
  // Starts in the folder above the checkout, among its neighbours. The picker works on a copy of
  // the chosen folders, so cancelling gives up only what was changed in it.
  FolderPicker picker(chosen, files::normalize(checkout).parent_path(), rules, invocation.localizer);
  Dialog dialog(invocation.env);
  for (auto state = FolderPicker::State::choosing;;) {
    dialog.draw(picker.lines(dialog.size().rows));
    state = picker.press(dialog.read());
    if (state == FolderPicker::State::cancelled) return std::nullopt;
    if (state == FolderPicker::State::done) return picker.chosen();
  }
}

}  // namespace orvane::cli::jail
