#include "cli/checkout/checkout.h"

#include <algorithm>
#include <system_error>

#include "base/digest.h"
#include "base/files.h"
#include "base/text.h"
#include "cli/checkout/home_routes.h"
#include "core/repository_identity.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;

// The path in the file, relative to the directory.
std::optional<fs::path> path_in(const fs::path& file, std::string_view prefix,
                                const fs::path& directory) {
  const std::string text = read_metadata(file);
  if (text.empty() || !text.starts_with(prefix)) return std::nullopt;
  return files::normalize(directory / text::trim(text.substr(prefix.size())));
}

// A marker with none of these, but only [capture] rules, say, leaves them all to the next one
// above.
constexpr std::string_view settings =
    "workspace project project_strategy identity identity_style aliases server select "
    "drop_subagent_captures default_global inject_on_session_start inject_on_subagent_start "
    "max_chars contribute consume deliver_on_session_start inbox_notice_on_prompt "
    "default_result_limit min_relevance attach_direct_launches lease_idle_secs";

bool has_settings(const marker::File& file) {
  return file.text && std::ranges::any_of(text::split(settings, ' '), [&](std::string_view key) {
           return !marker::value(*file.text, key).value_or("").empty();
         });
}

}  // namespace

// --- Repositories --------------------------------------------------------------------------------

Fingerprints fingerprints_of(const fs::path& directory) {
  const auto repository = find_repository(directory);
  const auto digest_of = [](const fs::path& path) { return digest::sha256_hex(files::absolutize(path).native()); };
  return {digest_of(repository ? repository->metadata : directory), digest_of(repository ? repository->root : directory)};
}

std::vector<std::string> remotes_of(const fs::path& directory) {
  const auto repository = find_repository(directory);
  const std::string config = repository ? read_metadata(repository->metadata / "config") : "";
  std::vector<std::string> remotes;
  for (const char* remote : {R"([remote "origin"])", R"([remote "upstream"])"})
    if (auto identity = identity_of_remote(git_setting(config, remote, "url").value_or(""))) remotes.push_back(*std::move(identity));
  return remotes;
}

std::string read_metadata(const fs::path& file) {
  constexpr std::size_t longest = 1024 * 1024;  // a repository with many branches has a long "config"
  const std::string text = files::read_strangers_text(file, longest).value_or("");
  return text::is_valid_utf8(text) ? std::string(text::trim(text)) : "";
}

std::optional<std::string> git_setting(std::string_view config, std::string_view section,
                                       std::string_view key) {
  bool is_inside = false;
  for (std::string_view line : text::split(config, '\n')) {
    line = text::trim(line);
    if (line.starts_with('[')) is_inside = line.starts_with(section);
    const std::size_t equals = line.find('=');
    if (is_inside && equals != line.npos && text::ascii_lower(text::trim(line.substr(0, equals))) == key)
      return std::string(text::trim(line.substr(equals + 1)));
  }
  return std::nullopt;
}

namespace {

// Whether another working tree has these metadata. Each of several notes its own; the only one has them within itself.
bool are_anothers(const fs::path& metadata, const fs::path& root) {
  const auto is_another = [](const fs::path& noted, const fs::path& ours) {
    std::error_code missing;  // it was moved, or lies elsewhere in this container
    return fs::exists(noted, missing) && !files::is_same_file(noted, ours);
  };
  if (const std::string link = read_metadata(metadata / "gitdir"); !link.empty())
    return is_another(metadata / link, root / ".git");
  if (const auto tree = git_setting(read_metadata(metadata / "config"), "[core]", "worktree"))
    return is_another(metadata / *tree, root);
  return metadata.filename() == ".git" && is_another(metadata.parent_path(), root);
}

}  // namespace

std::optional<Repository> find_repository(fs::path directory) {
  std::error_code missing;
  for (; !fs::exists(directory / ".git", missing); directory = directory.parent_path())
    if (directory == directory.root_path()) return std::nullopt;
  const fs::path entry = directory / ".git", nowhere = entry / "none";
  if (fs::symlink_status(entry, missing).type() == fs::file_type::directory) return Repository{directory, entry, entry};
  // In a further working tree, and in a submodule, it is a file that leads elsewhere.
  const fs::path own = fs::is_directory(entry, missing) ? files::absolutize(entry)
                                                        : path_in(entry, "gitdir:", directory).value_or(nowhere);
  if (are_anothers(own, directory)) return Repository{directory, nowhere, nowhere, true};
  const auto shared = path_in(own / "commondir", "", own);
  const bool is_further = shared && files::is_same_file(own.parent_path(), *shared / "worktrees");
  return Repository{directory, is_further ? *shared : own, own};
}

std::optional<RepositoryIdentity> identity_by_remote(const Repository& repository) {
  const std::string config = read_metadata(repository.metadata / "config");
  return choose_identity({.upstream_url = git_setting(config, R"([remote "upstream"])", "url"),
                          .origin_url = git_setting(config, R"([remote "origin"])", "url")});
}

std::optional<fs::path> local_origin(const Repository& repository) {
  const std::string config = read_metadata(repository.metadata / "config");
  std::string origin = git_setting(config, R"([remote "origin"])", "url").value_or("");
  if (origin.starts_with("file://")) origin.erase(0, 7);
  const bool is_folder = origin.starts_with('/') || origin.starts_with("./") || origin.starts_with("../");
  return is_folder ? std::optional(files::normalize(repository.root / origin)) : std::nullopt;
}

fs::path main_tree(const Repository& repository) {
  const fs::path& metadata = repository.metadata;
  if (metadata.filename() == ".git") return metadata.parent_path();
  // The metadata of submodules lie together in the repository around them.
  const std::string config = read_metadata(metadata / "config");
  const auto tree = git_setting(config, "[core]", "worktree");
  return tree ? files::normalize(metadata / *tree) : repository.root;
}

std::string folder_of_repository(const Repository& repository) {
  const std::string config = read_metadata(repository.metadata / "config");
  const bool is_bare = repository.metadata.filename() != ".git" &&
                       text::is_truthy(git_setting(config, "[core]", "bare").value_or(""));
  return is_bare ? "" : main_tree(repository).filename().string();
}

// --- The directory -------------------------------------------------------------------------------

std::optional<fs::path> working_directory(const ProcessEnv& env) {
  if (auto host = env.path("ORVANE_HOST_CWD")) return host;
  std::error_code gone;
  fs::path current = fs::current_path(gone);
  return gone ? std::nullopt : std::optional(std::move(current));
}

// Old shares have such names.
fs::path with_names_on_disk(const fs::path& told) {
  if (told.native().find("\uFFFD") == std::string::npos) return told;
  fs::path path;
  std::error_code unreadable;
  for (const fs::path& name : told) {
    fs::path found = path / name;
    if (!fs::exists(found, unreadable))
      for (const fs::directory_entry& entry : fs::directory_iterator(path, unreadable))
        if (text::to_valid_utf8(entry.path().filename().native()) == name) found = entry.path();
    path = std::move(found);
  }
  return path;
}

fs::path mounted_at(const fs::path& working_directory, const ProcessEnv& env) {
  if (const auto place = env.path("ORVANE_SCOPE_CWD")) return *place;
  std::error_code gone;
  const bool is_here = !env.path("ORVANE_HOST_CWD") || fs::exists(working_directory, gone);
  return is_here ? with_names_on_disk(working_directory) : fs::current_path(gone);
}

std::optional<marker::File> marker_of_checkout(const fs::path& directory, const ProcessEnv& env) {
  if (env.flag("ORVANE_IGNORE_MARKER")) return std::nullopt;
  const fs::path start = files::normalize(mounted_at(directory, env));
  const std::optional<Repository> repository = find_repository(start);
  const std::optional<fs::path> home = env.home();
  auto marker = marker::find(start, home, repository ? repository->root : start, has_settings);
  if (!home || (marker && marker->directory != files::normalize(*home))) return marker;
  if (const auto own = marker::exists_in(*home) ? marker::read(*home).text : std::nullopt)
    if (auto routed = home_routes::marker_for(*own, *home, start, repository ? identity_by_remote(*repository) : std::nullopt))
      return marker::File{*home, std::move(routed)};
  return marker ? marker : marker::find(*home, home, *home, has_settings);
}

}  // namespace orvane::cli
