#include "cli/server/download.h"

#include <cerrno>
#include <fstream>
#include <system_error>

#include "admin/backup.h"
#include "base/byte_size.h"
#include "base/error.h"
#include "base/files.h"
#include "base/uuid.h"
#include "cli/line/progress.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;

// Beside its place, and gone unless it gets there.
class UnfinishedFile {
 public:
  explicit UnfinishedFile(const fs::path& place)
      : place_(place),
        folder_(place.has_parent_path() ? place.parent_path() : "."),
        path_(folder_ / (".orvane-download." + Uuid::generate().text())) {
    files::create_private_file(path_);
    file_.open(path_, std::ios::binary);
    check();
  }
  ~UnfinishedFile() {
    std::error_code ignored;
    fs::remove(path_, ignored);
  }

  const fs::path& path() const { return path_; }

  void write(std::string_view piece) {
    file_.write(piece.data(), static_cast<std::streamsize>(piece.size()));
    check();
  }
  void close() {
    file_.close();
    check();
    files::flush(path_);
  }
  void put_in_place() {
    in_context([&] { return "replacing " + display_path(place_); }, [&] { fs::rename(path_, place_); });
    files::Directory(folder_).flush();
  }

 private:
  void check() const {
    if (!file_) throw std::system_error(errno, std::generic_category(), display_path(path_));
  }

  const fs::path place_;
  const fs::path folder_;
  const fs::path path_;
  std::ofstream file_;
};

}  // namespace

std::uint64_t download(ServerClient& server, std::string_view route, const QueryPairs& pairs, const fs::path& to,
                       const archive::Limits& limits, const Invocation& invocation,
                       std::string_view note, const std::function<void(const archive::Member&)>& look) {
  const std::string shown = display_path(to);
  if (to.has_parent_path())
    in_context("creating parent dir for " + shown, [&] { fs::create_directories(to.parent_path()); });
  UnfinishedFile file(to);
  std::uint64_t size = 0;
  Progress progress;
  progress.show(invocation.localizer.text("cli-download-waiting"));
  const auto answer = server.request("POST", route, pairs, {}, [&](const auto&, std::string_view piece) {
    file.write(piece);
    size += piece.size();
    if (progress.is_due())
      progress.show(invocation.localizer.text("cli-download-received", {{"size", short_byte_size_text(size)}}));
  });
  file.close();
  progress.show(invocation.localizer.text("cli-download-checking"));
  archive::Reader reader(file.path(), limits);
  while (const auto member = reader.next()) look(*member);
  progress.clear();
  file.put_in_place();

  const auto notes = json::parse_or_null(answer.headers.find(admin::notes_header).value_or(""));
  if (notes.is_array())
    for (const json::Value& text : notes.get_array())
      if (text.is_string()) invocation.note(note, {{"note", percent_decode(std::string_view(text.get_string()))}});
  return size;
}

}  // namespace orvane::cli
