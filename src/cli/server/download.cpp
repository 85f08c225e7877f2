#include "cli/server/download.h"

#include "admin/backup.h"
#include "base/byte_size.h"
#include "base/error.h"
#include "base/unfinished_file.h"
#include "cli/line/progress.h"

namespace orvane::cli {

std::uint64_t download(ServerClient& server, std::string_view route, const QueryPairs& pairs,
                       const std::filesystem::path& to, const archive::Limits& limits,
                       const Invocation& invocation, std::string_view note,
                       const std::function<void(const archive::Member&)>& look) {
  const std::string shown = display_path(to);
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
  file.close();
  progress.show(invocation.localizer.text("cli-download-checking"));
  archive::Reader reader(file.path(), limits);
  while (const auto member = reader.next()) look(*member);
  progress.clear();
  in_context("replacing " + shown, [&] { file.put_in_place(); });

  const auto notes = json::parse_or_null(answer.headers.find(admin::notes_header).value_or(""));
  if (notes.is_array())
    for (const json::Value& text : notes.get_array())
      if (text.is_string())
        invocation.note(note, {{"note", percent_decode(std::string_view(text.get_string()))}});
  return file.size();
}

}  // namespace orvane::cli
