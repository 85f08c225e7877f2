#include "admin/backup.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/url.h"
#include "wiki/backup.h"

namespace orvane::admin {

http::Response download(std::string_view name, files::SharedFile file, const std::vector<std::string>& left_out) {
  http::Response response{.file = std::make_shared<const files::SharedFile>(std::move(file))};
  response.headers.add("content-type", "application/gzip");
  response.headers.add("content-disposition", fmt::format("attachment; filename=\"{}\"", name));
  // Readers refuse long headers. The log names them all.
  constexpr std::size_t most = 20;
  json::Array named;
  for (const std::string& path : left_out)
    if (named.size() < most) named.emplace_back(percent_encode(path));
  if (!named.empty()) response.headers.add(left_out_header, json::write(named));
  return response;
}

http::Response backup(const Context& context) {
  orvane::backup::Sendable packed = orvane::backup::pack(context.config.data_dir, context.store);
  return download("backup.tar.gz", std::move(packed.archive), packed.left_out);
}

}  // namespace orvane::admin
