/*
 * Reads and writes tar archives packed with gzip, piece by piece. zlib does the packing and
 * libarchive the tar format; callbacks that get a State join the two. For reading, next checks a
 * member against the limits before read or unpack takes its content, and at the end the rest of
 * the stream is checked too. For writing, members are added one after another, and only finish
 * makes the file last: a Writer destroyed earlier removes it.
 */
#include "base/archive.h"

#include <algorithm>
#include <archive.h>
#include <archive_entry.h>
#include <array>
#include <cerrno>
#include <fmt/format.h>
#include <fstream>
#include <system_error>
#include <zlib.h>

#include "base/error.h"
#include "base/files.h"
#include "base/terminal.h"
#include "base/text.h"

namespace orvane::archive {
namespace {

namespace fs = std::filesystem;

constexpr std::size_t piece_size = 65'536;

// The packing is zlib's own: the archive library unpacks gzip without a look at its checksum.
using Packed = std::unique_ptr<gzFile_s, decltype(&::gzclose)>;
using Entry = std::unique_ptr<archive_entry, decltype(&::archive_entry_free)>;

Packed open_packed(const fs::path& path, const char* mode) {
  // Cleared because gzopen can fail without setting errno, and a stale value would then be
  // reported.
  errno = 0;
  Packed file(::gzopen(path.c_str(), mode), ::gzclose);
  if (!file) throw std::system_error(errno, std::generic_category(), path.string());
  ::gzbuffer(file.get(), piece_size);
  return file;
}

[[noreturn]] void fail(::archive* archive) {
  const char* reason = ::archive_error_string(archive);
  throw Error(reason ? reason : "the archive is damaged");
}

// Whether the name stays below the directory that it is unpacked to.
bool is_safe(std::string_view name) {
  const auto parts = text::split(name, '/');
  return text::is_valid_utf8(name) && std::ranges::none_of(parts, [](std::string_view part) {
           return part.empty() || part == "." || part == "..";
         });
}

}  // namespace

// --- Reading -------------------------------------------------------------------------------------

struct Reader::State {
  State(const fs::path& archive_path, const Limits& allowed)
      : path(archive_path),
        limits(allowed),
        packed(open_packed(path, "rbe")),
        tar(::archive_read_new(), ::archive_read_free) {
    // zlib hands a file without a gzip header through unchanged, so a plain tar would be read
    // without a checksum.
    if (::gzdirect(packed.get())) throw Error(display_path(path) + " is no gzip file");
    ::archive_read_support_format_tar(tar.get());
    // libarchive takes a plain function pointer, so the lambda captures nothing and gets the State
    // through the pointer given to archive_read_open. That pointer stays good because the State
    // lives behind a unique_ptr and doesn't move.
    const auto read = [](::archive*, void* self, const void** buffer) -> la_ssize_t {
      State& state = *static_cast<State*>(self);
      *buffer = state.piece.data();
      return state.unpack_piece();
    };
    if (::archive_read_open(tar.get(), this, nullptr, read, nullptr) != ARCHIVE_OK) fail(tar.get());
  }

  // -1 when the packing is damaged or cut off.
  int unpack_piece() {
    const int size = ::gzread(packed.get(), piece.data(), piece.size());
    int failure = Z_OK;
    const char* reason = ::gzerror(packed.get(), &failure);
    // A stream cut off in the middle can give size 0 with an error set, which would otherwise look
    // like its regular end. The reason is handed to libarchive so that fail can report it.
    if (size < 0 || (size == 0 && failure != Z_OK && failure != Z_STREAM_END)) {
      ::archive_set_error(tar.get(), EIO, "%s", reason);
      return -1;
    }
    return size;
  }

  // Behind the end of the archive come only zeros, and the checksum of all.
  void check_end() {
    // libarchive stops at the tar end marker, but zlib compares the checksum at the end of the
    // stream, so the rest is unpacked too. The limit keeps a small file from unpacking endlessly:
    // 16 full pieces of 65,536 bytes make 1,048,576 and pass, one byte more throws.
    constexpr int most = 1'048'576;
    in_context([&] { return "verifying gzip stream in " + display_path(path); },
               [&] {
                 for (int rest = 0, size; (size = unpack_piece()) != 0; rest += size) {
                   if (size < 0) fail(tar.get());
                   if (rest + size > most)
                     throw Error(fmt::format("{} has more than {} bytes after the tar end marker",
                                             limits.noun, most));
                 }
               });
  }

  Member check(archive_entry* entry) {
    if (++members > limits.members)
      throw Error(fmt::format("{} contains more than {} entries", limits.noun, limits.members));
    const char* stored = ::archive_entry_pathname(entry);
    std::string name = stored ? stored : "";
    const std::string shown = text::to_valid_utf8(name);
    const auto type = ::archive_entry_filetype(entry);
    // A hard link can carry the type of a regular file, so it is asked for separately.
    if (::archive_entry_hardlink(entry) || type == AE_IFLNK)
      throw Error(fmt::format("{} contains unsupported link entry: {}", limits.noun, shown));
    if (type != AE_IFREG && type != AE_IFDIR)
      throw Error(fmt::format("{} contains unsupported entry type: {}", limits.noun, shown));
    // As `tar -c .` and other packers write them.
    while (name.starts_with("./")) name.erase(0, 2);
    if (type == AE_IFDIR && name.ends_with('/')) name.pop_back();
    // After the trimming above ./docs/ is docs, while ./ and . mean the root itself. The root gets
    // an empty name, by which next skips it, though it has been counted as a member.
    const bool is_root = type == AE_IFDIR && (name.empty() || name == ".");
    if (is_root) name.clear();
    if (!is_root && !is_safe(name))
      throw Error(fmt::format("{} contains unsafe path: {}", limits.noun, shown));

    const auto size = static_cast<std::uint64_t>(::archive_entry_size(entry));
    if (size > limits.one_member)
      throw Error(fmt::format("{} entry {} exceeds the {} byte limit", limits.noun, shown,
                              limits.one_member));
    // The subtraction can't wrap around, as bytes stays within the limit, whereas bytes + size
    // could. With a limit of 100 and 70 used, 30 more pass and 31 throw.
    if (size > limits.all_members - bytes)
      throw Error(
          fmt::format("{} expands beyond the {} byte limit", limits.noun, limits.all_members));
    bytes += size;
    return {std::move(name), type == AE_IFDIR, size,
            static_cast<fs::perms>(::archive_entry_perm(entry))};
  }

  const fs::path path;
  const Limits limits;
  // Members are destroyed in reverse order, so tar goes first, while the zlib file and the buffer
  // behind its callback still exist. path must stay above packed, which is opened from it.
  Packed packed;
  std::array<char, piece_size> piece;
  std::unique_ptr<::archive, decltype(&::archive_read_free)> tar;
  std::optional<Member> member;
  std::size_t members = 0;
  std::uint64_t bytes = 0;
};

Reader::Reader(const fs::path& path, const Limits& limits)
    : state_(std::make_unique<State>(path, limits)) {}
Reader::~Reader() = default;

std::optional<Member> Reader::next() {
  for (;;) {
    archive_entry* entry = nullptr;
    const int result = ::archive_read_next_header(state_->tar.get(), &entry);
    if (result == ARCHIVE_EOF) {
      state_->check_end();
      return state_->member = std::nullopt;
    }
    // Warnings are let through; only results worse than ARCHIVE_WARN end the reading.
    if (result < ARCHIVE_WARN) fail(state_->tar.get());
    state_->member = state_->check(entry);
    if (!state_->member->name.empty()) return state_->member;  // else the root of the whole
  }
}

// The callback gets views into one buffer that the next piece overwrites, so it must copy what it
// keeps. It isn't called for an empty member.
void Reader::read(const std::function<void(std::string_view)>& take) {
  std::array<char, piece_size> piece;
  for (;;) {
    const la_ssize_t size = ::archive_read_data(state_->tar.get(), piece.data(), piece.size());
    if (size == 0) return;
    if (size < 0) fail(state_->tar.get());
    take({piece.data(), static_cast<std::size_t>(size)});
  }
}

std::string Reader::read() {
  std::string content;
  read([&](std::string_view piece) { content += piece; });
  return content;
}

// Needs the member that the last call of next returned, and uses up its content.
void Reader::unpack(const fs::path& directory) {
  const Member& member = *state_->member;
  const fs::path path = directory / member.name;
  if (member.is_directory) return files::create_private_directories(path);
  files::create_private_directories(path.parent_path());
  // symlink_status doesn't follow links, so even a dangling one in the way counts as existing and
  // isn't written through.
  if (fs::exists(fs::symlink_status(path)))
    throw Error(fmt::format("{} contains {} twice", state_->limits.noun, member.name));
  files::create_private_file(path);
  std::ofstream file(path, std::ios::binary);
  read([&](std::string_view piece) {
    file.write(piece.data(), static_cast<std::streamsize>(piece.size()));
  });
  file.close();
  // A failed write leaves the stream in a failed state, so one look is enough, but it must come
  // after close, which writes out the buffer.
  if (!file) throw std::system_error(errno, std::generic_category(), path.string());
}

// --- Writing -------------------------------------------------------------------------------------

struct Writer::State {
  State(const fs::path& archive_path, std::int64_t time_of_members)
      : path(archive_path),
        time(time_of_members),
        packed(open_packed(path, "wb6e")),
        tar(::archive_write_new(), ::archive_write_free) {
    ::archive_write_set_format_gnutar(tar.get());
    ::archive_write_set_bytes_per_block(tar.get(), 0);  // nothing follows the end marker
    const auto write = [](::archive* archive, void* self, const void* bytes,
                          std::size_t size) -> la_ssize_t {
      State& state = *static_cast<State*>(self);
      errno = 0;
      const int written = ::gzwrite(state.packed.get(), bytes, static_cast<unsigned>(size));
      if (written > 0) return written;
      // Kept for check, which prefers it to libarchive's text, so a full disk is reported as the
      // system's own error.
      state.failure = errno;
      ::archive_set_error(archive, errno, "writing failed");
      return -1;
    };
    check(::archive_write_open(tar.get(), this, nullptr, write, nullptr));
  }

  void check(la_ssize_t result) {
    if (result >= ARCHIVE_WARN) return;
    if (failure) throw std::system_error(failure, std::generic_category(), path.string());
    fail(tar.get());
  }

  // The header goes out before the content, so size must be exactly what is written afterwards.
  // Names pass the same is_safe as in reading, so that the Reader accepts the paths written here.
  void begin(const std::string& name, unsigned type, std::uint64_t size, fs::perms mode) {
    if (!is_safe(name)) throw Error("archive can't hold a member named " + text::quoted(name));
    const Entry entry(::archive_entry_new(), ::archive_entry_free);
    ::archive_entry_set_pathname(entry.get(), name.c_str());
    ::archive_entry_set_filetype(entry.get(), type);
    ::archive_entry_set_size(entry.get(), static_cast<la_int64_t>(size));
    ::archive_entry_set_perm(entry.get(), static_cast<unsigned>(mode));
    ::archive_entry_set_mtime(entry.get(), time, 0);
    check(::archive_write_header(tar.get(), entry.get()));
  }

  void write(std::string_view content) {
    if (!content.empty()) check(::archive_write_data(tar.get(), content.data(), content.size()));
  }

  const fs::path path;
  const std::int64_t time;
  Packed packed;
  std::unique_ptr<::archive, decltype(&::archive_write_free)> tar;
  int failure = 0;
  bool is_finished = false;
};

Writer::Writer(const fs::path& path, std::int64_t time) {
  if (fs::exists(fs::symlink_status(path)))
    throw std::system_error(EEXIST, std::generic_category(), path.string());
  files::create_private_file(path);
  state_ = std::make_unique<State>(path, time);
}

Writer::~Writer() {
  // The path is copied since reset destroys the State that holds it. reset also closes the file,
  // which may still write to it, so the removal comes last; its errors are ignored because a
  // destructor must not throw.
  const fs::path unfinished = state_->is_finished ? fs::path() : state_->path;
  state_.reset();
  std::error_code ignored;
  if (!unfinished.empty()) fs::remove(unfinished, ignored);
}

void Writer::add(const std::string& name, std::string_view content, fs::perms mode) {
  state_->begin(name, AE_IFREG, content.size(), mode);
  state_->write(content);
}

void Writer::add_file(const std::string& name, const fs::path& source, fs::perms mode) {
  const auto file = files::SharedFile::open(source);
  if (!file) throw std::system_error(EINVAL, std::generic_category(), source.string());
  // The size is fixed here, since the header promises it: bytes appended later are left out, and a
  // file that shrinks throws. 100,000 bytes are read as 65,536 and then 34,464.
  const std::uint64_t size = file->size();
  state_->begin(name, AE_IFREG, size, mode);
  for (std::uint64_t done = 0; done < size;) {
    const std::string piece = file->read(done, std::min<std::uint64_t>(size - done, piece_size));
    if (piece.empty()) throw Error(display_path(source) + " became shorter while it was read");
    state_->write(piece);
    done += piece.size();
  }
}

void Writer::add_directory(const std::string& name, fs::perms mode) {
  state_->begin(name, AE_IFDIR, 0, mode);
}

void Writer::finish() {
  // The tar end marker has to pass through zlib before gzclose writes the remaining data and the
  // checksum.
  state_->check(::archive_write_close(state_->tar.get()));
  errno = 0;
  // The unique_ptr gives the handle up because gzclose frees it even on failure, and it must not
  // be closed twice.
  if (::gzclose(state_->packed.release()) != Z_OK)
    throw std::system_error(errno, std::generic_category(), state_->path.string());
  files::flush(state_->path);
  // Set last, so that a failure in a step above still lets the destructor remove the file.
  state_->is_finished = true;
}

}  // namespace orvane::archive
