#include "cli/jail/surroundings.h"

#include <fstream>
#include <string>
#include <string_view>

#include "base/files.h"
#include "base/text.h"
#include "base/url.h"
#include "cli/checkout/checkout.h"

namespace orvane::cli::jail {
namespace {

namespace fs = std::filesystem;

constexpr const char* marker_name = ".orvane.toml";

// By which a repository is known. People keep passwords in the addresses, and more elsewhere in there.
std::string identity_in(std::string_view git_config) {
  std::string kept;
  for (const std::string_view line : text::split(git_config, '\n')) {
    const std::string_view words = text::trim(line);
    const std::size_t equals = std::min(words.find('='), words.size());
    const std::string_view key = text::trim(words.substr(0, equals));
    if (words.starts_with('[') || key == "worktree" || key == "bare") kept.append(words).append("\n");
    if (key != "url" || equals == words.size()) continue;
    const std::string_view address = text::trim(words.substr(equals + 1));
    auto url = Url::parse(address);
    if (url) url->user = url->password = "";
    kept.append("url = ").append(url ? url->text() : std::string(address)).append("\n");
  }
  return kept;
}

}  // namespace

json::Object surroundings_of(const fs::path& directory, const ProcessEnv& env) {
  json::Object found;
  const auto add_marker = [&](const fs::path& folder) {
    if (!marker::exists_in(folder)) return;
    const auto text = marker::read(folder).text;
    found[(folder / marker_name).string()] = text ? json::Value(*text) : json::Value();
  };
  const fs::path start = files::normalize(directory);
  for (fs::path folder = start.parent_path(); folder.has_relative_path(); folder = folder.parent_path()) add_marker(folder);
  if (const auto home = env.home()) add_marker(*home);

  const auto repository = find_repository(start);
  if (!repository || files::is_within(repository->metadata, start)) return found;
  found[(repository->metadata / "config").string()] = identity_in(read_metadata(repository->metadata / "config"));
  const std::string link = read_metadata(repository->root / ".git");  // nothing where that is the folder itself
  if (!link.starts_with("gitdir:")) return found;
  const fs::path tree = files::normalize(repository->root / text::trim(std::string_view(link).substr(7)));
  found[(repository->root / ".git").string()] = link;
  if (const std::string shared = read_metadata(tree / "commondir"); !shared.empty())
    found[(tree / "commondir").string()] = shared;
  return found;
}

void restore_surroundings(const json::Value& files) {
  if (!files.is_object()) return;
  for (const auto& [name, text] : files.get_object()) {
    const fs::path file = std::string_view(name);
    std::error_code impossible;
    if (fs::exists(fs::symlink_status(file, impossible))) continue;
    fs::create_directories(file.parent_path(), impossible);
    if (text.is_string()) std::ofstream(file) << std::string_view(text.get_string());
    else fs::create_symlink("unreadable", file, impossible);
  }
}

}  // namespace orvane::cli::jail
