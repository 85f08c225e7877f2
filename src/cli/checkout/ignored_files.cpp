/*
 * Asks git once, in the constructor, for the paths it ignores and keeps them in a set, from which
 * cover() then answers by lookup alone.
 */
#include "cli/checkout/ignored_files.h"

#include <chrono>
#include <stdexcept>
#include <string_view>
#include <vector>

#include "base/text.h"
#include "cli/checkout/strangers_repository.h"

namespace orvane::cli {

IgnoredFiles::IgnoredFiles(const std::filesystem::path& root, const std::string& only) {
  const auto repository = find_repository(root);
  // A root that merely lies inside a repository, and is not its top, leaves the set empty.
  if (!repository || repository->root != root) return;
  std::vector<std::string> words = {"ls-files", "-z", "--others", "--ignored", "--exclude-standard", "--directory"};
  if (!only.empty()) words.insert(words.end(), {"--", only});
  const Finished list = StrangersGit(*repository).ask(words, {.time = std::chrono::seconds(only.empty() ? 10 : 2), .most_output = 64 << 20});
  if (list.status != 0) throw std::runtime_error(text::to_valid_utf8(text::trim(list.errors)));
  for (const std::string_view path : text::split(list.output, '\0'))
    if (!path.empty()) paths_.emplace(path);
}

bool IgnoredFiles::cover(const std::string& path) const {
  // For own/a.db this looks up own/ first and the whole path last, since git lists a wholly
  // ignored folder as one entry.
  for (std::size_t end = path.find('/'); end != path.npos; end = path.find('/', end + 1))
    if (paths_.contains(path.substr(0, end + 1))) return true;
  return paths_.contains(path);
}

}  // namespace orvane::cli
