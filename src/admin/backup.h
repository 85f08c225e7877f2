// POST /admin/backup
#pragma once

#include "admin/operation.h"
#include "base/http_response.h"

namespace orvane::admin {

// The answer to a download names in this header what is not in the file, as a JSON list of paths in ASCII.
constexpr std::string_view left_out_header = "x-orvane-left-out";

// A packed file for the caller to keep, read from the disk while it is sent.
http::Response download(std::string_view name, files::SharedFile file, const std::vector<std::string>& left_out);

// All that the server keeps, with the settings in its data directory.
http::Response backup(const Context& context);

}  // namespace orvane::admin
