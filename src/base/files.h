// Files of the user. Whatever this program makes may hold secrets or prompts, so "private" here means:
// only the owner may read it, from the first byte on.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

namespace orvane::files {

// Creates the missing directories of `path`, each with mode 0700, and puts them on the disk. Existing ones
// stay as they are.
//
// Here and below, what is new belongs to the owner of the directory that it stands in, also when root makes
// it: `sudo` and containers must not lock people out of their own files.
void create_private_directories(const std::filesystem::path& path);
// The same with the mode that the user's other new directories get.
void create_directories(const std::filesystem::path& path);

// Creates an empty file with mode 0600; an existing file stays as it is. Returns whether it was missing.
bool create_private_file(const std::filesystem::path& path);

// The whole file. Throws std::system_error when it cannot be read.
std::string read(const std::filesystem::path& path);

// The whole file, or nothing when there is none. Any other failure throws: an unreadable file is not
// "no file".
std::optional<std::string> read_if_exists(const std::filesystem::path& path);

// The text of a file that holds one value (a token, a setting), without the white space around it.
// Nothing when that leaves nothing, or when the file cannot be read as UTF-8.
std::optional<std::string> read_trimmed(const std::filesystem::path& path);

// The whole of a short text in a folder that somebody else has made: a link in it may lead to a device that
// never ends. Nothing unless the path leads to an ordinary file of at most `most` bytes.
std::optional<std::string> read_strangers_text(const std::filesystem::path& path, std::size_t most);

// Puts `content` in the place of the file, which always holds either the old or the new content,
// whatever happens. A new file gets `mode`, an existing one keeps its own, and its owner as far as the
// system allows. Missing parent directories are created private.
void replace(const std::filesystem::path& path, std::string_view content,
             std::filesystem::perms mode = std::filesystem::perms::owner_read |
                                           std::filesystem::perms::owner_write);

// The same for a text that was made from the file's old one: returns false, and leaves the file alone,
// when it holds anything but `old` by now (nothing: when there is a file). The file gets `mode` in any
// case. Refuses what we may not write to, though its directory would let us.
bool replace_if_still(const std::filesystem::path& path, const std::optional<std::string>& old,
                      std::string_view content, std::filesystem::perms mode);

// What was written to the file survives a power cut when this returns.
void flush(const std::filesystem::path& path);

// Puts a directory on the disk, with all that is in it. For what others have made: everything here does that
// by itself where it says so.
void flush_tree(const std::filesystem::path& directory);

// Adds `content` to the end of the file, in one piece even when other processes do the same. A new file
// gets mode 0600, missing parent directories are created private. Safe where everybody may create files:
// it follows no link, and writes into nothing that another user has put there to read along.
void append(const std::filesystem::path& path, std::string_view content);

// Changes with every change of a file: whoever knows it need not read the file again.
struct Fingerprint {
  std::int64_t length = 0;
  std::int64_t mtime_secs = 0;
  std::int64_t mtime_nanos = 0;
  std::int64_t inode = 0;
  std::int64_t ctime_secs = 0;
  std::int64_t ctime_nanos = 0;

  bool operator==(const Fingerprint&) const = default;
};
// Nothing when there is no such file. A link has its own.
std::optional<Fingerprint> fingerprint(const std::filesystem::path& path);

// Which file the path leads to, through links: another one has another id, whatever its name. Nothing when
// none can be found there.
struct FileId {
  std::uint64_t device = 0;
  std::uint64_t inode = 0;

  bool operator==(const FileId&) const = default;
};
std::optional<FileId> file_at(const std::filesystem::path& path);
// Whether both paths lead to one file. Where there is none, their names tell.
bool is_same_file(const std::filesystem::path& path, const std::filesystem::path& other);

// A file that others may write to, cut off or replace while it is read.
class SharedFile {
 public:
  // Nothing unless the name stands for a file: links are not followed, and no pipe makes us wait.
  static std::optional<SharedFile> open(const std::filesystem::path& path);
  SharedFile(SharedFile&& other) noexcept : descriptor_(std::exchange(other.descriptor_, -1)) {}
  SharedFile& operator=(SharedFile&&) = delete;
  ~SharedFile();

  std::uint64_t size() const;
  // At most `most` bytes; fewer where the file ends or can't be read.
  std::string read(std::uint64_t offset, std::size_t most) const;

 private:
  explicit SharedFile(int descriptor) : descriptor_(descriptor) {}

  int descriptor_;
};

// --- Inside a directory --------------------------------------------------------------------------

// What a name stands for.
enum class Kind { missing, file, directory, link, other };

// A directory held open. Names are looked up in it and links are not followed, so that nobody can lead
// an operation elsewhere between a check and its use. Failures throw std::system_error.
class Directory {
 public:
  // The path itself may lead through links.
  explicit Directory(const std::filesystem::path& path);
  Directory(Directory&& other) noexcept
      : path_(std::move(other.path_)), descriptor_(std::exchange(other.descriptor_, -1)) {}
  Directory& operator=(Directory&& other) noexcept {
    std::swap(path_, other.path_);
    std::swap(descriptor_, other.descriptor_);
    return *this;
  }
  ~Directory();

  const std::filesystem::path& path() const { return path_; }

  Kind kind(const std::string& name) const;
  // Nothing when `name` stands for anything else.
  std::optional<Directory> open(const std::string& name) const;
  // With mode 0700, and on the disk when this returns; an existing one stays as it is.
  void create_directory(const std::string& name) const;

  // The file, or its first bytes; nothing when there is none, also when a directory has the name.
  std::optional<std::string> read(const std::string& name, std::size_t most = std::string::npos) const;
  // A file that must be new. Its content is on the disk when this returns, its name after `flush`; it is
  // gone when this fails. The mode `perms::unknown` is the one that the user's other new files get.
  void write_new(const std::string& name, std::string_view content, std::filesystem::perms mode) const;
  // Gives the file to the owner and group of another one, as far as the system allows.
  void share_owner(const std::string& name, const std::filesystem::path& other) const;
  // As `files::append` does.
  void append(const std::string& name, std::string_view content) const;
  // Gives the file a second name. Returns false where the system cannot do that.
  bool link(const std::string& name, const std::string& new_name) const;
  // Takes the place of what is there.
  void rename(const std::string& name, const Directory& target, const std::string& new_name) const;
  // Returns whether there was such a file.
  bool remove(const std::string& name) const;

  // For files that other programs write too, without a word to us.
  // Moves a file to a name that stands for nothing. Returns false when it does, or when there is no
  // such file.
  bool move_to_free_name(const std::string& name, const std::string& new_name) const;
  // Gives each of two files the other's name, in one step where the system can do that. Returns false
  // when one is missing.
  bool exchange(const std::string& name, const std::string& other) const;
  // Whether some program has the file open and may write more into it. False where we may not know.
  bool is_being_written(const std::string& name) const;

  // Puts on the disk which names there are: what was made, renamed or removed here until now survives a
  // power cut.
  void flush() const;

 private:
  Directory(std::filesystem::path path, int descriptor)
      : path_(std::move(path)), descriptor_(descriptor) {}

  std::filesystem::path path_;
  int descriptor_;
};

// --- Paths ---------------------------------------------------------------------------------------

// The path from the root, without links as far as it exists. Never fails.
std::filesystem::path absolutize(const std::filesystem::path& path);

// The path from the root, with links in it left as they are and without "/" at its end.
std::filesystem::path normalize(const std::filesystem::path& path);

// Whether the path is the directory or something in it, by the names alone.
bool is_within(const std::filesystem::path& path, const std::filesystem::path& directory);

// Windows writes some paths with a prefix that most programs do not take: \\?\C:\x is C:\x, and
// \\?\UNC\server\share is \\server\share. Every other text stays as it is.
std::string strip_verbatim_prefix(std::string_view path);

}  // namespace orvane::files
