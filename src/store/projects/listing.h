// The projects as people see them in lists: what is in them and when something last happened.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/record.h"
#include "base/sqlite.h"
#include "base/time.h"
#include "store/access.h"
#include "store/people/reader.h"

namespace orvane::projects {

struct Summary {
  std::string workspace_id;
  std::string workspace_name;
  std::string project_id;
  std::string project_name;
  std::uint64_t page_count = 0;
  std::uint64_t session_count = 0;
  std::uint64_t observation_count = 0;
  std::uint64_t open_session_count = 0;
  std::optional<std::string> last_updated{};   // of its pages
  std::optional<std::string> last_activity{};  // of any kind

  static const record::Table& table();
};

// Those that the reader may read, the one in use last first, with what they may see there. Names narrow the list.
std::vector<Summary> list(db::Connection& db, const Reader& reader, Micros now,
                          const std::optional<std::string>& workspace = {},
                          const std::optional<std::string>& project = {});
// For whoever has to choose one: "workspace/project" of those that the viewer may read, the one in use
// last first.
std::vector<std::string> labels(db::Connection& db, const Viewer& viewer, std::int64_t most);

}  // namespace orvane::projects
