/*
 * Shows on the error stream what an agent may reach, reads answers from standard input and changes
 * rows and folders until an answer accepts them. The constructor merges the offers with the last
 * saved choices and the given folders; ask then goes round through show and take. take itself
 * changes only the marks and reports what else is wanted, which ask carries out. The outcome is
 * read through choices and folders afterwards.
 */
#include "cli/jail/checklist.h"

#include <algorithm>
#include <cstdio>
#include <fmt/format.h>
#include <fmt/ranges.h>
#include <iostream>
#include <stdexcept>

#include "base/paint.h"
#include "base/terminal.h"
#include "base/text.h"
#include "cli/jail/folder_picker.h"

namespace orvane::cli::jail {
namespace {

// Counted over one whole call of ask: an answer that is understood in between does not set the
// count back.
constexpr int most_unclear_answers = 3;

}  // namespace

// The rules are kept by reference, and the rows keep pointing to the toggles of their offers, so
// both must outlive the checklist.
Checklist::Checklist(std::span<const Offer> offers, const std::optional<SavedChoices>& last,
                     std::vector<ExtraFolder> folders, bool can_mount_folders, const FolderRules& rules)
    : rules_(rules), can_mount_folders_(can_mount_folders) {
  const SavedChoices saved = last.value_or(SavedChoices());
  // Keeps the date and cuts off the time of day. Without saved choices it is empty, and show
  // leaves that note out.
  saved_on_ = saved.saved_at.substr(0, 10);
  const auto holds = [](const std::vector<std::string>& names, std::string_view name) {
    return std::ranges::count(names, name) > 0;
  };
  for (const Offer& offer : offers) {
    const std::string_view name = offer.toggle->name;
    const bool is_decided = holds(saved.enabled, name) || holds(saved.disabled, name);
    // A saved decision goes before the usual mark, and enabled wins where a name is in both lists.
    // A row can be new only if there are earlier choices, so on a first run none is marked as new.
    rows_.push_back({offer, is_decided ? holds(saved.enabled, name) : offer.is_usual, last && !is_decided});
  }
  // Without rows boxkeep asks for them itself, and knows what has become of them.
  for (const std::string& name : saved.enabled)
    if (!rows_.empty() && std::ranges::none_of(rows_, [&](const Row& row) { return row.offer.toggle->name == name; }))
      dropped_.push_back(name);
  // Folders are the same if their paths are. Where a saved one is also given, the given one stays,
  // with its own right to write or not.
  const auto is_given = [&](const ExtraFolder& folder) {
    return std::ranges::count(folders, folder.path, &ExtraFolder::path) > 0;
  };
  for (const ExtraFolder& folder : saved.folders) {
    if (!can_mount_folders || rules.refusal(folder.path)) dropped_.push_back("📁 " + rules.shown(folder.path));
    else if (!is_given(folder)) folders_.push_back(folder);
  }
  folders_.insert(folders_.end(), folders.begin(), folders.end());
}

std::vector<Choice> Checklist::choices() const {
  std::vector<Choice> choices;
  for (const Row& row : rows_) choices.push_back({row.offer.toggle, row.is_on});
  return choices;
}

// This also drops the folders that were given to the constructor, not just saved and picked ones.
void Checklist::reset() {
  for (Row& row : rows_) row.is_on = row.offer.is_usual;
  folders_.clear();
}

Checklist::Answer Checklist::take(std::string_view answer) {
  const std::string line = text::ascii_lower(text::trim(answer));
  if (line.empty()) return Answer::accepted;
  if (line == "f" || line == "folders") return Answer::folders;
  if (line == "reset") return Answer::reset;
  if (line == "all" || line == "none") {
    for (Row& row : rows_) row.is_on = line == "all";
    return Answer::changed;
  }
  // Rows are gathered first and flipped only when the whole line has been understood: with 3 rows,
  // the answer "1 9" changes nothing. A row named twice is flipped twice and stays as it was.
  std::vector<std::size_t> flipped;
  // White space is collapsed before the commas turn into spaces, so "1, 3" ends up with two spaces
  // in the middle. The empty word between them is skipped below.
  const std::string words = text::replace_all(text::collapse_white_space(line), ",", " ");
  for (const std::string_view word : text::split(words, ' ')) {
    if (word.empty()) continue;
    const auto row = text::read_choice(word, rows_.size());
    if (!row) {
      unclear_ = word;
      return Answer::unclear;
    }
    flipped.push_back(*row);
  }
  for (const std::size_t row : flipped) rows_[row].is_on = !rows_[row].is_on;
  return Answer::changed;
}

void Checklist::show(const Invocation& invocation) const {
  const Paint painted(use_colour(is_terminal(stderr), invocation.env));
  // Texts are made fit for the terminal before they are painted, since colours are control codes
  // themselves and have to stay.
  const auto say = [&](std::string_view id, const fluent::Arguments& arguments = {}) {
    return terminal_safe_line(invocation.localizer.text(id, arguments));
  };
  std::string screen = fmt::format("{} {}\n", painted(Paint::bold, say(rows_.empty() ? "cli-jail-folders-title" : "cli-jail-title")),
                                   painted(Paint::quiet, say(rows_.empty() ? "cli-jail-folders-hint" : "cli-jail-hint")));

  std::vector<std::string> notes;
  std::vector<std::string_view> new_names;
  for (const Row& row : rows_)
    if (row.is_new) new_names.push_back(row.offer.toggle->name);
  if (!saved_on_.empty()) notes.push_back(painted(Paint::quiet, say("cli-jail-saved", {{"date", saved_on_}})));
  if (!new_names.empty())
    notes.push_back(painted(Paint::cyan, say("cli-jail-new-rows", {{"names", fmt::format("{}", fmt::join(new_names, ", "))}})));
  if (!dropped_.empty())
    notes.push_back(painted(Paint::yellow, say("cli-jail-dropped", {{"names", fmt::format("{}", fmt::join(dropped_, ", "))}})));
  if (!notes.empty()) screen += fmt::format("   {}\n", fmt::join(notes, painted(Paint::quiet, " · ")));

  // Counted in code points, because bytes would push the notes out of line after labels with
  // letters beyond ASCII. It is the largest count of these same labels, so the subtraction for the
  // padding can't wrap below zero.
  std::size_t width = 0;
  for (const Row& row : rows_)
    width = std::max(width, text::count_code_points(row.offer.toggle->label(invocation.localizer)));
  for (std::size_t i = 0; i < rows_.size(); ++i) {
    const Row& row = rows_[i];
    const Toggle& toggle = *row.offer.toggle;
    const std::string label = toggle.label(invocation.localizer);
    screen += fmt::format("  {} {}) {}{}   {}{}", row.is_on ? painted(Paint::green, "[x]") : painted(Paint::quiet, "[ ]"), i + 1, label,
                          std::string(width - text::count_code_points(label), ' '), toggle.is_credential() ? "🔑 " : "",
                          painted(toggle.name == "docker" ? Paint::red : Paint::quiet, toggle.note(invocation.localizer)));
    if (!row.offer.reason.empty()) screen += painted(Paint::green, " · " + say(row.offer.reason));
    if (row.is_new) screen += painted(Paint::cyan, " " + say("cli-jail-new"));
    screen += "\n";
  }
  if (can_mount_folders_) {
    std::vector<std::string> names;
    for (const ExtraFolder& folder : folders_) names.push_back(terminal_safe_line(folder.text()));
    const std::string list = fmt::format("{}", fmt::join(names, ", "));
    screen += fmt::format("  📁 {} {}\n", say("cli-jail-extra-folders"),
                          names.empty() ? painted(Paint::quiet, say("cli-jail-no-extra-folders")) : painted(Paint::yellow, list));
  }
  // Only the keys that work are named: without mounts those for rows, without rows those for
  // folders, otherwise both.
  screen += fmt::format("  {}\n> ", painted(Paint::quiet, say(!can_mount_folders_ ? "cli-jail-keys-of-rows"
                                                       : rows_.empty()     ? "cli-jail-keys-of-folders"
                                                                           : "cli-jail-keys")));
  std::fputs(screen.c_str(), stderr);
}

void Checklist::ask(const std::filesystem::path& checkout, const Invocation& invocation) {
  for (int unclear_answers = 0;;) {
    show(invocation);
    std::string line;
    // At the end of the input the line is empty, which take reads as Enter: the list is accepted
    // as it stands. The newline replaces the one that nobody typed.
    if (!std::getline(std::cin, line)) std::fputs("\n", stderr);
    switch (take(line)) {
      case Answer::accepted:
        return;
      case Answer::changed:
        break;
      // A cancelled picker returns nothing and leaves the folders as they were. Otherwise its list
      // replaces them as a whole, since it started from a copy of them.
      case Answer::folders:
        if (!can_mount_folders_) invocation.note("cli-jail-no-folder-keys");
        else if (auto chosen = pick_folders(folders_, checkout, rules_, invocation)) folders_ = *std::move(chosen);
        break;
      case Answer::reset:
        reset();
        break;
      case Answer::unclear:
        invocation.note("cli-jail-unclear", {{"item", unclear_}, {"rows", rows_.size()}});
        // Two unclear answers bring the list back; the third still gets its note and then throws,
        // which leaves ask without an accepted answer.
        if (++unclear_answers == most_unclear_answers)
          throw std::runtime_error(invocation.localizer.text("cli-jail-too-unclear"));
    }
  }
}

}  // namespace orvane::cli::jail
