// What agents are told of a project before anybody asks: its rules, what people pinned and, by their
// titles, the pages that changed last.
#pragma once

#include <cstddef>
#include <optional>
#include <string>

#include "base/sqlite.h"
#include "core/scope.h"
#include "store/people/reader.h"

namespace orvane::hooks {

// As much as fits into so many bytes. Nothing where nothing would be told.
std::optional<std::string> brief(db::Connection& db, const Scope& project, const Reader& reader,
                                 std::size_t budget);

}  // namespace orvane::hooks
