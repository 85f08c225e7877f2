/*
 * Turns a packed archive into an HTTP download and makes the server's own backup that way. The
 * backup first asks the store for damage and refuses with 409, then packs the data directory and
 * the wiki and hands archive and left-out notes to the download builder. Those notes travel in a
 * header, since the body is the archive itself.
 */
#include "admin/backup.h"

#include <fmt/format.h>

#include "base/url.h"
#include "wiki/backup.h"

namespace orvane::admin {

http::Response download(std::string_view name, files::SharedFile file,
                        const std::vector<std::string>& notes) {
  http::Response response{.file = std::make_shared<const files::SharedFile>(std::move(file))};
  response.headers.add("content-type", "application/gzip");
  response.headers.add("content-disposition", fmt::format("attachment; filename=\"{}\"", name));
  // Readers refuse long headers.
  constexpr std::size_t most = 4096;
  json::Array sent;
  std::size_t size = 0;
  for (const std::string& note : notes) {
    // Percent-encoded so that line breaks or non-ASCII text in a note can't break the header.
    const std::string encoded = percent_encode(note);
    // Only encoded notes count, not the JSON around them. If 4 of 10 notes fit, the fifth is
    // replaced by "... 6 more".
    if ((size += encoded.size()) > most) {
      sent.emplace_back(percent_encode(fmt::format("... {} more", notes.size() - sent.size())));
      break;
    }
    sent.emplace_back(encoded);
  }
  if (!sent.empty()) response.headers.add(notes_header, json::write(sent));
  return response;
}

http::Response backup(const Context& context) {
  // Most people write over the last one, which may still be sound.
  if (const auto damage = context.store.damage())
    throw Refusal(
        409, fmt::format(
                 "the database is damaged ({}), and so would be its copy. Keep your last backup; "
                 "`orvane doctor` says what to do",
                 *damage));
  orvane::backup::Sendable packed = orvane::backup::pack(context.config.data_dir, context.wiki);
  return download("backup.tar.gz", std::move(packed.archive), packed.left_out);
}

}  // namespace orvane::admin
