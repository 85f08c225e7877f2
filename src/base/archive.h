// Packed archives: tar within gzip, for back-ups, exports and releases. Archives come from
// anywhere. What is read here has files and directories and nothing else, no member whose name
// leads out of the directory that it is unpacked to, and no more and no larger ones than the caller
// allows; and it is whole, by the checksums of the packing.
#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>

namespace orvane::archive {

// The archive is damaged, or holds what nobody may unpack: "backup contains unsafe path: ../x".
class Error : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

// --- Reading -------------------------------------------------------------------------------------

struct Limits {
  std::size_t members = 20'000;
  std::uint64_t one_member = 128 << 20;  // in bytes
  std::uint64_t all_members = 512 << 20;
  std::string_view noun = "archive";  // what messages call it
};

struct Member {
  std::string name;  // "wiki/notes/a.md"; a directory's is without "/" at its end
  bool is_directory;
  std::uint64_t size;
  std::filesystem::perms mode;
};

//   archive::Reader reader(path, {.noun = "backup"});
//   while (const auto member = reader.next())
//     if (is_wanted(member->name)) reader.unpack(staging);
//
// Only when `next` has returned nothing is it sure that the archive was whole: unpack into a
// directory of your own, and move it into its place then.
class Reader {
 public:
  explicit Reader(const std::filesystem::path& path, const Limits& limits = {});
  ~Reader();
  Reader(const Reader&) = delete;
  Reader& operator=(const Reader&) = delete;

  // The next member, whether the last one was read or not.
  std::optional<Member> next();

  // The content of the present member, once: as a text, piece by piece, or as a file of its name
  // below the directory. New files and directories are private, and no file is ever replaced.
  std::string read();
  void read(const std::function<void(std::string_view piece)>& take);
  void unpack(const std::filesystem::path& directory);

 private:
  struct State;
  std::unique_ptr<State> state_;
};

// --- Writing -------------------------------------------------------------------------------------

// Writes a new private file, which goes again unless `finish` is reached. The same members always
// make the same bytes: nothing of the machine or the moment is written but what the caller gives.
class Writer {
 public:
  // `time` is that of all members, in seconds since 1970.
  explicit Writer(const std::filesystem::path& path, std::int64_t time = 0);
  ~Writer();
  Writer(const Writer&) = delete;
  Writer& operator=(const Writer&) = delete;

  void add(const std::string& name, std::string_view content,
           std::filesystem::perms mode = std::filesystem::perms(0600));
  // The file with as many bytes as it has now, however it grows meanwhile. It must be no link.
  void add_file(const std::string& name, const std::filesystem::path& source,
                std::filesystem::perms mode = std::filesystem::perms(0600));
  void add_directory(const std::string& name,
                     std::filesystem::perms mode = std::filesystem::perms(0700));

  // The archive is complete and on the disk when this returns.
  void finish();

 private:
  struct State;
  std::unique_ptr<State> state_;
};

}  // namespace orvane::archive
