#include "wiki/line_changes.h"

#include "wiki/git.h"

namespace orvane::wiki {
namespace {

using Patch = std::unique_ptr<git_patch, git::Free<git_patch_free>>;

// Git names the line before an empty range.
std::size_t first_line(int start, int lines) {
  return static_cast<std::size_t>(lines == 0 ? start : start - 1);
}

}  // namespace

std::vector<LineChange> line_changes(std::string_view before, std::string_view after) {
  static const int started = git_libgit2_init();  // may be done more than once
  git::check(started);
  git_diff_options options = GIT_DIFF_OPTIONS_INIT;
  options.flags = GIT_DIFF_FORCE_TEXT;
  options.context_lines = 0;
  const auto patch =
      git::make<Patch>(git_patch_from_buffers, before.data(), before.size(), nullptr, after.data(),
                       after.size(), nullptr, &options);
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

}  // namespace orvane::wiki
