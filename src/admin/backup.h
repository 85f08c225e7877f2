// POST /admin/backup
#pragma once

#include "admin/operation.h"
#include "base/http_response.h"

namespace orvane::admin {

// A packed file for the caller to keep, read from the disk while it is sent. What there is to know
// of it goes along in a header: a JSON list of texts, percent-encoded.
http::Response download(std::string_view name, files::SharedFile file,
                        const std::vector<std::string>& notes);
constexpr std::string_view notes_header = "x-orvane-notes";

// All that the server keeps, with the settings in its data directory.
http::Response backup(const Context& context);

}  // namespace orvane::admin
