/*
 * Fetches a packed file and lets it take its place only once it has been read through. The target
 * is checked first, then the answer is streamed into an unfinished file, which archive::Reader
 * walks member by member. After that it gets the old file's mode and replaces it, and the server's
 * notes are shown last.
 */
#include "cli/server/download.h"

#include <cerrno>
#include <fstream>
#include <optional>
#include <system_error>

#include "admin/backup.h"
#include "base/byte_size.h"
#include "base/error.h"
#include "base/unfinished_file.h"
#include "cli/line/progress.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;

// Before minutes are spent on what can't be written in the end. Returns the mode of a file that is replaced.
std::optional<fs::perms> check_place(const fs::path& to) {
  // Links are not followed: a link counts as a new place, with no mode to carry over.
  const fs::file_status present = in_context("reading output file permissions", [&] { return fs::symlink_status(to); });
  if (present.type() == fs::file_type::not_found || present.type() == fs::file_type::symlink) return std::nullopt;
  if (fs::is_directory(present)) throw std::runtime_error("output path is a directory: " + display_path(to));
  // With `in`, opening neither empties the file nor creates one; an ofstream's usual mode would
  // truncate it.
  if (!std::ofstream(to, std::ios::in | std::ios::binary))  // as it is
    throw std::runtime_error(fmt::format("checking output file write permission for {}: {}", display_path(to),
                                         std::generic_category().message(errno)));
  return present.permissions();
}

}  // namespace

std::uint64_t download(ServerClient& server, std::string_view route, const QueryPairs& pairs,
                       const std::filesystem::path& to, const archive::Limits& limits,
                       const Invocation& invocation, std::string_view note,
                       const std::function<void(const archive::Member&)>& look) {
  const std::string shown = display_path(to);
  const auto mode = check_place(to);
  // A bare file name has no parent to create.
  if (to.has_parent_path())
    in_context("creating parent dir for " + shown,
               [&] { std::filesystem::create_directories(to.parent_path()); });
  files::UnfinishedFile file(to);
  Progress progress;
  progress.show(invocation.localizer.text("cli-download-waiting"));
  const auto answer =
      server.request("POST", route, pairs, {}, [&](const auto&, std::string_view piece) {
        file.write(piece);
        if (progress.is_due())
          progress.show(invocation.localizer.text("cli-download-received",
                                                  {{"size", short_byte_size_text(file.size())}}));
      });
  // Everything must be written out before the reader opens the file by its path.
  file.close();
  progress.show(invocation.localizer.text("cli-download-checking"));
  // Reading to the end is the check. If the reader or `look` throws, the target has not been
  // touched.
  archive::Reader reader(file.path(), limits);
  while (const auto member = reader.next()) look(*member);
  progress.clear();
  in_context("replacing " + shown, [&] {
    // Before the move, so that the file never stands in its place with another mode.
    if (mode) fs::permissions(file.path(), *mode);
    file.put_in_place();
  });

  // A header that is absent or no JSON gives no notes, and the download still counts.
  const auto notes = json::parse_or_null(answer.headers.find(admin::notes_header).value_or(""));
  if (notes.is_array())
    for (const json::Value& text : notes.get_array())
      if (text.is_string())
        invocation.note(note, {{"note", percent_decode(std::string_view(text.get_string()))}});
  return file.size();
}

}  // namespace orvane::cli
