// What a directory tells of the checkout that it belongs to. Which project that is: hook/event_project.h.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/process_env.h"
#include "cli/checkout/marker.h"
#include "core/repository_identity.h"

namespace orvane::cli {

// That of the user's shell, also when the program runs in a container. Nothing when it is gone.
std::optional<std::filesystem::path> working_directory(const ProcessEnv& env);

// Where its files are from here: a container may have them at another path.
std::filesystem::path mounted_at(const std::filesystem::path& working_directory,
                                 const ProcessEnv& env);

// The directory of which an agent, a server or one of our own files tells: in a text there is U+FFFD for what is no UTF-8 in
// its name.
std::filesystem::path with_names_on_disk(const std::filesystem::path& told);

// Read without the git library: it would add a millisecond to every start, and refuses checkouts
// that belong to another user, as they often do in containers.
struct Repository {
  std::filesystem::path root;      // of the working tree
  std::filesystem::path metadata;  // what all working trees of the repository share
  std::filesystem::path own_metadata;  // what this one has for itself: HEAD, the index
  bool is_anothers = false;  // its .git leads to the metadata of another working tree: there are none here then
};
// What a file of its metadata says, without the white space around it; empty where that is nothing to be read.
// Whoever packed the folder may have made anything of it.
std::string read_metadata(const std::filesystem::path& file);
// What the text of a "config" says below a section, "[core]", in so many words.
std::optional<std::string> git_setting(std::string_view config, std::string_view section, std::string_view key);
// The one around the directory. An unpacked folder may name any repository beside it, and has no part in the memory of that.
std::optional<Repository> find_repository(std::filesystem::path directory);
std::optional<RepositoryIdentity> identity_by_remote(const Repository& repository);
// The folder from which it was cloned, if that was one.
std::optional<std::filesystem::path> local_origin(const Repository& repository);
// Its main working tree, in whichever of them one is. Those of a bare repository stand for themselves.
std::filesystem::path main_tree(const Repository& repository);
// The name of that; empty for a bare repository.
std::string folder_of_repository(const Repository& repository);

// By which the server tells checkouts apart. Those of one repository have one in common.
struct Fingerprints {
  std::string repository;
  std::string tree;
};
Fingerprints fingerprints_of(const std::filesystem::path& directory);

// Identities of the repository's remotes "origin" and "upstream", as far as it has them. What people choose for a checkout
// is kept with the first: another repository may come to lie in the same place, and that may be a stranger's.
std::vector<std::string> remotes_of(const std::filesystem::path& directory);

// The marker that has a say in the project. One in the home speaks for every directory that has none.
std::optional<marker::File> marker_of_checkout(const std::filesystem::path& directory,
                                               const ProcessEnv& env);

}  // namespace orvane::cli
