// Two versions of a page to compare, among its others.
#pragma once

#include "store/pages/history.h"
#include "web/frame/visit.h"

namespace orvane::web {

struct PageChanges {
  ResolvedScope project;
  pages::History history;  // the part that was asked for
  pages::FullVersion to;
  std::optional<pages::FullVersion> from;  // nothing for the first version
};

struct WantedVersions {
  std::optional<Uuid> from{}, to{};  // without them the latest, and the one that it replaced
  std::uint64_t limit = 50;
  std::uint64_t offset = 0;
};

// Nothing where there is no such page or version, or none for this visitor.
std::optional<PageChanges> page_changes(db::Connection& db, const Visit& visit, const ResolvedScope& project,
                                        std::string_view path, const WantedVersions& wanted);

}  // namespace orvane::web
