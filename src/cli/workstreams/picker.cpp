/*
 * Lets somebody choose a row of a list. pick opens a Picker where the terminal allows a dialog,
 * and otherwise prints numbered rows to stderr and asks for a number. The Picker draws, reads a
 * key and acts on it until a row is chosen or given up. Its found_ holds indices into the rows,
 * while selected_ and first_ are positions in found_, so find() has to follow every change of
 * query_. Both ways return an index into the full list, not into the matches.
 */
#include "cli/workstreams/picker.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/dialog.h"
#include "base/text.h"
#include "cli/workstreams/questions.h"

namespace orvane::cli {
namespace {

// Looks in the labels alone, not in the details, and ignores case. An empty query is found in
// every label, so all rows match.
std::vector<std::size_t> search(const std::vector<PickerRow>& rows, const std::string& typed) {
  const std::string query = text::lower(typed);
  std::vector<std::size_t> found;
  for (std::size_t i = 0; i < rows.size(); ++i)
    if (text::lower(rows[i].label).find(query) != std::string::npos) found.push_back(i);
  return found;
}

class Picker {
 public:
  Picker(PickerList& list, const Invocation& invocation)
      : list_(list), localizer_(invocation.localizer), query_(list.search.value_or("")), dialog_(invocation.env) {
    find();
  }

  std::optional<std::size_t> run() {
    for (;;) {
      draw();
      const Key key = meaning_of(dialog_.read());
      // Typing comes first: a key that edit uses up never moves the selection or chooses a row.
      if (list_.search && edit(query_, key)) {
        find();
        continue;
      }
      // With a query, the first escape clears it and shows all rows again, and the second leaves.
      // Control and c leave at once.
      if (key == Key{Key::control, "c"} || (key.kind == Key::escape && query_.empty())) return std::nullopt;
      if (key.kind == Key::escape) {
        query_.clear();
        find();
      }
      // Has to stay before the lines below: without a match there is no found_[0], and move would
      // divide by a count of 0.
      if (found_.empty()) continue;
      const std::size_t row = found_[selected_];
      if (key.kind == Key::enter) return row;
      // The row is replaced in place without a new search, so it stays in view even if its new
      // label no longer matches.
      if (list_.turn && (key.kind == Key::left || key.kind == Key::right))
        list_.rows[row] = list_.turn(row, key.kind == Key::left ? -1 : 1);
      move(key.kind);
    }
  }

 private:
  // Where nobody types a search, letters do what other programs have taught people.
  Key meaning_of(Key key) const {
    // With a search, letters belong to the query. Without one, q becomes escape, which leaves at
    // once as the query is empty, and other letters become a key that does nothing.
    if (list_.search || key.kind != Key::character) return key;
    if (key.text == "j") return {Key::down};
    if (key.text == "k") return {Key::up};
    if (key.text == "q") return {Key::escape};
    return {};
  }

  void find() {
    found_ = search(list_.rows, query_);
    selected_ = first_ = 0;
  }

  // Beside the title, the keys and the line that was there before.
  std::size_t page() const { return std::max<std::size_t>(dialog_.size().rows, 6) - 3; }

  // Up and down go round, pages stop at the ends. The numbers are unsigned, so count is added
  // before 1 is taken off: from 0 of 5 rows, up gives (0 + 5 - 1) % 5 = 4. page_up takes off at
  // most selected_ for the same reason.
  void move(Key::Kind key) {
    const std::size_t count = found_.size();
    switch (key) {
      case Key::up: selected_ = (selected_ + count - 1) % count; break;
      case Key::down: selected_ = (selected_ + 1) % count; break;
      case Key::home: selected_ = 0; break;
      case Key::end: selected_ = count - 1; break;
      case Key::page_up: selected_ -= std::min(selected_, page()); break;
      case Key::page_down: selected_ = std::min(selected_ + page(), count - 1); break;
      default: break;
    }
  }

  std::string title() const {
    if (!list_.search) return list_.title;
    return localizer_.text("cli-picker-search-title", {{"title", list_.title},
                                                       {"matching", found_.size()},
                                                       {"total", list_.rows.size()},
                                                       {"query", query_}});
  }

  std::string keys(std::size_t visible) const {
    if (list_.search) return localizer_.text("cli-picker-search-hint");
    // When all matches fit, a position among them would tell nothing new.
    if (visible == found_.size()) return localizer_.text("cli-picker-basic-hint");
    return localizer_.text("cli-picker-paged-hint", {{"selected", selected_ + 1}, {"total", found_.size()}});
  }

  void draw() {
    const std::size_t visible = std::min(found_.size(), page());
    // Scrolls no further than needed to show the selected row. With 20 matches, 5 visible, first_
    // at 0 and selected_ at 7, first_ becomes 7 + 1 - 5 = 3, which shows 3 to 7.
    first_ = std::min(first_, selected_);
    if (selected_ >= first_ + visible) first_ = selected_ + 1 - visible;
    // Fills the page when the terminal has grown: with 20 matches, first_ at 15 and now 10
    // visible, it goes back to 10. Without a match the line above gives 1, and this makes it 0
    // again.
    first_ = std::min(first_, found_.size() - visible);

    std::vector<Line> lines = {{{"  " + title(), Style::chosen}}};
    for (std::size_t i = first_; i < first_ + visible; ++i) {
      const auto& [label, detail] = list_.rows[found_[i]];
      const bool is_selected = i == selected_;
      Line line = {{is_selected ? "  > " : "    "}, {label, is_selected ? Style::chosen : Style::plain}};
      // The mark takes 4 columns and the gap 2, so a label of 20 columns gets its detail from a
      // width of 28 on.
      if (columns_of(label) + 7 < dialog_.size().columns) line.push_back({"  " + detail, Style::quiet});
      lines.push_back(std::move(line));
    }
    if (found_.empty()) lines.push_back({{"  > " + localizer_.text("cli-picker-no-match"), Style::chosen}});
    lines.push_back({{"  " + keys(visible), Style::quiet}});
    dialog_.draw(lines);
  }

  PickerList& list_;
  const Localizer& localizer_;
  std::string query_;
  std::vector<std::size_t> found_;  // the rows that match
  std::size_t selected_ = 0;        // among them
  std::size_t first_ = 0;           // that is seen
  Dialog dialog_;
};

// The numbers shown start at 1 and count the matches; the choice is an index into found, which
// leads back to the row. A wrong number asks again, while an empty answer or the end of input
// chooses nothing.
std::optional<std::size_t> pick_by_number(const PickerList& list, const Invocation& invocation) {
  const auto found = search(list.rows, list.search.value_or(""));
  std::string lines = terminal_safe_line(list.title) + "\n";
  for (std::size_t i = 0; i < found.size(); ++i) {
    const auto& [label, detail] = list.rows[found[i]];
    // Labels and details may hold control characters, which must not reach the terminal as they
    // are.
    lines += terminal_safe_line(fmt::format("{:>3}) {}  {}", i + 1, label, detail)) + "\n";
  }
  std::fputs(lines.c_str(), stderr);
  while (const auto answer = ask("cli-picker-number", invocation)) {
    if (answer->empty()) break;
    if (const auto choice = text::read_choice(*answer, found.size())) return found[*choice];
    invocation.note("cli-picker-invalid");
  }
  return std::nullopt;
}

}  // namespace

bool can_pick() { return can_ask() && is_terminal(stdout); }

// The list is taken by value: the Picker keeps a reference to it and changes its rows, which the
// caller's own list does not feel.
std::optional<std::size_t> pick(PickerList list, const Invocation& invocation) {
  if (!Dialog::is_possible(invocation.env)) return pick_by_number(list, invocation);
  return Picker(list, invocation).run();
}

}  // namespace orvane::cli
