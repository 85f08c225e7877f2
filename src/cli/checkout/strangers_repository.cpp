/*
 * Lets git answer questions about a checkout without reading that checkout's settings. The
 * constructor fills a temporary folder with a HEAD, a short config, the ignore list and the ends
 * of a shallow history, taken over piece by piece. Both ask and begin then send their words
 * through command, which adds overriding settings, and complete, which sets limits and points git
 * at that folder, while objects and index are read where they lie. The constructor has to finish
 * first, since git finds its repository only through what it wrote. origin_of uses such a git to
 * learn the address of a remote.
 */
#include "cli/checkout/strangers_repository.h"

#include <algorithm>
#include <fmt/format.h>
#include <stdexcept>
#include <string_view>
#include <system_error>

#include "base/files.h"
#include "base/text.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

// A reference that names itself would otherwise be followed forever; after five readings commit_of
// gives up and returns an empty text.
constexpr int most_links = 5;  // as in git

// Lists of all branches, and of commits at which a shallow history ends.
constexpr std::size_t longest_list = 64 * 1024 * 1024;

// 40 digits are a SHA-1 name and 64 a SHA-256 one. Capital letters are refused.
bool is_commit(std::string_view text) {
  return (text.size() == 40 || text.size() == 64) && text.find_first_not_of("0123456789abcdef") == text.npos;
}

// It becomes the name of a file.
bool is_reference(std::string_view name) {
  // Names come out of the repository's files and are joined to folders, so "refs/heads/../../x"
  // must not pass. A line break would add a second line to the HEAD that copy_head writes.
  return name.starts_with("refs/") && name.size() < 1024 && !name.ends_with('/') && name.find("..") == name.npos &&
         name.find("//") == name.npos && name.find('\n') == name.npos;
}

// Throws where a link leads out of the metadata: the branches of another repository may be private.
fs::path within(const fs::path& metadata, const fs::path& name) {
  if (!files::is_within(files::absolutize(metadata / name), files::absolutize(metadata)))
    throw std::runtime_error("its .git leads to another repository");
  return metadata / name;
}

std::string packed_commit(const fs::path& metadata, std::string_view reference) {
  const std::string list = files::read_strangers_text(within(metadata, "packed-refs"), longest_list).value_or("");
  // The space before and the line break after make the whole name match: looking for
  // refs/heads/main doesn't stop at refs/heads/main2.
  const std::size_t end = list.find(fmt::format(" {}\n", reference));
  // On the first line rfind finds nothing, and npos + 1 is 0, which is where that line begins. For
  // "abc refs/x" end is 3, begin is 0 and the result is "abc"; commit_of checks whether that is a
  // commit.
  const std::size_t begin = end == list.npos ? end : list.rfind('\n', end) + 1;
  return begin == list.npos ? "" : list.substr(begin, end - begin);
}

// The commit that a reference stands for; empty while there is none.
std::string commit_of(const Repository& repository, std::string reference) {
  for (int step = 0; step < most_links && is_reference(reference); ++step) {
    std::string said = read_metadata(within(repository.metadata, reference));
    // The reference's own file goes first, because packed-refs may still hold the commit from
    // before the branch last moved.
    if (said.empty()) said = packed_commit(repository.metadata, reference);
    if (!said.starts_with("ref:")) return is_commit(said) ? said : "";
    // The next name comes from a file as well, so the loop's condition tests it again before it
    // becomes a path.
    reference = text::trim(std::string_view(said).substr(4));
  }
  return "";
}

}  // namespace

// In a linked working tree HEAD and index are its own, while branches, config and objects are
// shared; hence own_metadata for the former and metadata for the latter. A text or link that can't
// be accepted ends the constructor with an exception, so no half-filled object is ever asked.
StrangersGit::StrangersGit(const Repository& repository) : repository_(repository) {
  if (repository_.is_anothers) {
    // Both places now mean our own folder, so the steps below find a branch without commits and no
    // index. This changes the member, not the caller's repository, and must come before copy_head,
    // which reads the HEAD written here.
    repository_.metadata = repository_.own_metadata = metadata_.path();
    files::replace(metadata_.path() / "HEAD", "ref: refs/heads/none\n");
  }
  const fs::path index = within(repository_.own_metadata, "index");
  // A new repository has no index yet, which is fine. A pipe in its place would keep git waiting.
  if (fs::exists(index) && !fs::is_regular_file(index)) throw std::runtime_error("its index is no file");
  // Git takes a folder for a repository only if it finds refs and objects there. This objects
  // folder stays empty, as complete names the real one.
  for (const char* folder : {"refs", "info", "objects"}) fs::create_directory(metadata_.path() / folder);
  copy_head();
  copy_format();
  link_shared_index();
  files::replace(metadata_.path() / "info/exclude", read_metadata(repository_.metadata / "info/exclude") + "\n");
  // The repository chooses which of its user's own filters its files go through.
  files::replace(metadata_.path() / "info/attributes", "* -filter\n");
  // Without this list git would look for the parents of the oldest commits, which a shallow clone
  // doesn't have.
  if (const auto ends = files::read_strangers_text(repository_.metadata / "shallow", longest_list))
    files::replace(metadata_.path() / "shallow", *ends);
}

void StrangersGit::copy_head() const {
  const std::string head = read_metadata(within(repository_.own_metadata, "HEAD"));
  if (is_commit(head)) return files::replace(metadata_.path() / "HEAD", head + "\n");
  // substr throws when it starts behind the end, so a HEAD shorter than 4 characters is cut at its
  // own length. It then fails the test below and gets the proper message. "ref: refs/heads/main"
  // leaves "refs/heads/main".
  const std::string branch(text::trim(std::string_view(head).substr(std::min<std::size_t>(head.size(), 4))));
  if (!head.starts_with("ref:") || !is_reference(branch)) throw std::runtime_error("its HEAD can't be read");
  files::replace(metadata_.path() / "HEAD", fmt::format("ref: {}\n", branch));
  // A branch without commits gets no file, and git then says that there are none yet. A branch
  // that refers to another is written as the commit it leads to.
  if (const std::string commit = commit_of(repository_, branch); !commit.empty())
    files::replace(metadata_.path() / branch, commit + "\n");
}

// What is needed to understand the objects, and to compare files with them on this disk.
void StrangersGit::copy_format() const {
  const std::string theirs = read_metadata(repository_.metadata / "config");
  constexpr std::string_view extensions = "[extensions]", core = "[core]";
  // commit_of can read branches only from files of their own and from packed-refs, so any other
  // storage would look like a repository without commits.
  if (const auto storage = git_setting(theirs, extensions, "refstorage"); storage && *storage != "files")
    throw std::runtime_error(fmt::format("its branches are kept as \"{}\"", *storage));
  // Version 1 is what makes git heed the [extensions] below.
  std::string ours = "[core]\nrepositoryformatversion = 1\nbare = false\n";
  const auto copy = [&](std::string_view section, std::string_view key) {
    const std::string value = git_setting(theirs, section, key).value_or("");
    // Letters and digits can't end the line or open a section, so a value stays a value: "input"
    // is copied, "a b" is left out. all_of is true of an empty text, which is why emptiness is
    // tested as well.
    const bool is_word = std::ranges::all_of(text::ascii_lower(value), [](char c) { return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9'); });
    if (!value.empty() && is_word) ours += fmt::format("{} = {}\n", key, value);
  };
  for (const char* key : {"filemode", "symlinks", "ignorecase", "precomposeunicode", "autocrlf", "eol"}) copy(core, key);
  // copy appends to the end, so a key belongs to the heading written last; objectformat has to
  // follow this one.
  ours += "[extensions]\n";
  copy(extensions, "objectformat");
  files::replace(metadata_.path() / "config", ours);
}

// With a split index, most of it lies in another file.
void StrangersGit::link_shared_index() const {
  constexpr int most_names = 10'000;  // some would hide it among millions
  int names = 0;
  std::error_code missing;
  // Given an error code, the iterator of a folder that can't be opened equals the end, and the
  // loop doesn't run.
  for (const fs::directory_entry& entry : fs::directory_iterator(repository_.own_metadata, missing)) {
    if (++names > most_names) return;
    const std::string name = entry.path().filename();
    // Git looks for this file in GIT_DIR, which is our folder. symlink_status doesn't follow
    // links, so a link of that name is passed over.
    if (name.starts_with("sharedindex.") && entry.symlink_status().type() == fs::file_type::regular)
      fs::create_symlink(files::absolutize(entry.path()), metadata_.path() / name);
  }
}

std::vector<std::string> StrangersGit::command(const std::vector<std::string>& words) const {
  // Some of the user's own settings start programs, too, and change what is told.
  std::vector<std::string> command = {"git", "--no-pager", "-c", "core.fsmonitor=false", "-c", "core.hooksPath=/dev/null",
                                      "-c", "log.showSignature=false"};
  // Git takes -c only before its subcommand, so words must begin with the subcommand.
  command.insert(command.end(), words.begin(), words.end());
  return command;
}

// The time is a default that callers may change; memory, written amount and directory are set here
// whatever they asked for.
ProgramOptions StrangersGit::complete(ProgramOptions options) const {
  if (!options.time) options.time = 3s;
  options.most_memory = 1 << 30;  // a list of files can unfold to a thousand times its size
  options.most_written = 1 << 20;
  options.directory = repository_.root;
  const auto set = [&](std::string_view name, const fs::path& place) {
    options.changes.push_back(fmt::format("{}={}", name, files::normalize(place).native()));
  };
  set("GIT_DIR", metadata_.path());
  set("GIT_WORK_TREE", repository_.root);
  set("GIT_INDEX_FILE", repository_.own_metadata / "index");
  set("GIT_OBJECT_DIRECTORY", repository_.metadata / "objects");
  // Without optional locks, status doesn't write a refreshed index back into the checkout. Without
  // lazy fetching, a partial clone doesn't turn to its remote for missing objects. Literal
  // pathspecs make a "*" in a path an ordinary character.
  options.changes.insert(options.changes.end(),
                         {"GIT_COMMON_DIR", "GIT_ALTERNATE_OBJECT_DIRECTORIES", "GIT_NAMESPACE", "GIT_SHALLOW_FILE",
                          "GIT_OPTIONAL_LOCKS=0", "GIT_NO_LAZY_FETCH=1", "GIT_LITERAL_PATHSPECS=1"});
  return options;
}

Finished StrangersGit::ask(const std::vector<std::string>& words, ProgramOptions options) const {
  return run_program(command(words), complete(std::move(options)));
}

// The running git goes on reading the folder in metadata_, so this can't be called on a temporary
// StrangersGit, whose folder would end with the statement.
Dialogue StrangersGit::begin(const std::vector<std::string>& words, ProgramOptions options) const& {
  return Dialogue(command(words), complete(std::move(options)));
}

std::string origin_of(const Repository& repository) {
  const StrangersGit git(repository);
  const auto line = [&](const std::vector<std::string>& words) {
    const Finished finished = git.ask(words, {.drops_errors = true, .most_output = 64 * 1024});
    // An answer of several lines counts with its first; without a line break find gives npos and
    // the whole output is kept.
    return finished.status == 0 ? finished.output.substr(0, finished.output.find('\n')) : "";
  };
  // This reads the address as it is written, taking the config as a mere file. ls-remote --get-url
  // then applies the user's url.insteadOf rules without calling the remote, and "--" keeps an
  // address that starts with "-" from being read as an option.
  const std::string address = line({"config", "--file", (repository.metadata / "config").string(), "--includes", "--get-all",
                                    "remote.origin.url"});
  return address.empty() ? "" : line({"ls-remote", "--get-url", "--", address});
}

}  // namespace orvane::cli
