/*
 * Compares two texts with libgit2 and copies its hunks into plain structs. Both public functions
 * get their patch from patch_of. One asks for no context and gives half-open ranges that count
 * from 0; the other wants three lines around each change, keeps git's numbers and gives up or cuts
 * at its limits.
 */
#include "wiki/line_changes.h"

#include <algorithm>

#include "base/text.h"
#include "wiki/git.h"

namespace orvane::wiki {
namespace {

using Patch = std::unique_ptr<git_patch, git::Free<git_patch_free>>;

// Git names the line before an empty range.
std::size_t first_line(int start, int lines) {
  return static_cast<std::size_t>(lines == 0 ? start : start - 1);
}

Patch patch_of(std::string_view before, std::string_view after, std::uint32_t context) {
  static const int started = git_libgit2_init();  // may be done more than once
  git::check(started);
  git_diff_options options = GIT_DIFF_OPTIONS_INIT;
  // Otherwise git takes a text with a zero byte for binary, and there are no hunks.
  options.flags = GIT_DIFF_FORCE_TEXT;
  options.context_lines = context;
  options.interhunk_lines = 0;
  return git::make<Patch>(git_patch_from_buffers, before.data(), before.size(), nullptr, after.data(),
                          after.size(), nullptr, &options);
}

// With the line ends of one kind, the last one too.
std::string even_lines(std::string_view text) {
  std::string even = text::replace_all(std::string(text), "\r\n", "\n");
  // Without the last line break git would add a line of its own about the missing one.
  if (!even.empty() && !even.ends_with('\n')) even += '\n';
  return even;
}

}  // namespace

std::vector<LineChange> line_changes(std::string_view before, std::string_view after) {
  // Without context a hunk holds changed lines only: "x" put between "a" and "b" gives {1, 1, 1,
  // 2}.
  const Patch patch = patch_of(before, after, 0);
  std::vector<LineChange> changes;
  for (std::size_t i = 0; i < git_patch_num_hunks(patch.get()); ++i) {
    const git_diff_hunk* hunk = nullptr;
    git::check(git_patch_get_hunk(&hunk, nullptr, patch.get(), i));
    const std::size_t begin = first_line(hunk->old_start, hunk->old_lines);
    const std::size_t new_begin = first_line(hunk->new_start, hunk->new_lines);
    changes.push_back({begin, begin + hunk->old_lines, new_begin, new_begin + hunk->new_lines});
  }
  return changes;
}

TextDiff text_diff(std::string_view before, std::string_view after) {
  constexpr std::size_t most_bytes = 512 * 1024, most_changed = 1000, most_shown = 2000;
  constexpr std::ptrdiff_t most_lines = 10'000;
  if (before == after) return {.is_same = true};
  if (std::max(before.size(), after.size()) > most_bytes)
    return {.refusal = "a version is larger than the diff limit"};
  const std::string old_text = even_lines(before), new_text = even_lines(after);
  if (std::max(std::ranges::count(old_text, '\n'), std::ranges::count(new_text, '\n')) > most_lines)
    return {.refusal = "a version has more lines than the diff limit"};
  const Patch patch = patch_of(old_text, new_text, 3);
  std::size_t added = 0, removed = 0;
  git::check(git_patch_line_stats(nullptr, &added, &removed, patch.get()));
  // A replaced line counts twice, so 501 of them are too many.
  if (added + removed > most_changed) return {.refusal = "the versions differ in more lines than the diff limit"};

  TextDiff diff;
  std::size_t shown = 0;
  for (std::size_t i = 0; i < git_patch_num_hunks(patch.get()); ++i) {
    const git_diff_hunk* found = nullptr;
    std::size_t lines = 0;
    git::check(git_patch_get_hunk(&found, &lines, patch.get(), i));
    const auto count = [](int number) { return static_cast<std::size_t>(number); };
    DiffHunk hunk{count(found->old_start), count(found->old_lines), count(found->new_start), count(found->new_lines), {}};
    for (std::size_t at = 0; at < lines; ++at, ++shown) {
      // Counts over all hunks. With exactly 2000 lines nothing is cut; a hunk that would begin
      // behind them stays empty and is left out below.
      if (shown == most_shown) {
        diff.is_cut = true;
        break;
      }
      const git_diff_line* line = nullptr;
      git::check(git_patch_get_line_in_hunk(&line, patch.get(), i, at));
      std::string text(line->content, line->content_len);
      if (text.ends_with('\n')) text.pop_back();
      hunk.lines.push_back({line->origin, std::move(text)});
    }
    if (!hunk.lines.empty()) diff.hunks.push_back(std::move(hunk));
    if (diff.is_cut) break;
  }
  return diff;
}

}  // namespace orvane::wiki
