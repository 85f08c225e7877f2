/*
 * Finds the two versions of a page to compare, after asking whether this visitor's reader gets the
 * page at all, and adds the requested part of its history.
 */
#include "web/pages/page_changes.h"

namespace orvane::web {

std::optional<PageChanges> page_changes(db::Connection& db, const Visit& visit, const ResolvedScope& project,
                                        std::string_view path, const WantedVersions& wanted) {
  const Scope& scope = project.ids;
  if (!pages::detail(db, scope, path, visit.reader)) return std::nullopt;
  // Asked for separately, as the history returned below may start at a later offset and miss the
  // newest version.
  const auto newest = pages::history(db, scope, path, 1);
  if (newest.versions.empty()) return std::nullopt;
  auto to = pages::version(db, scope, path, wanted.to.value_or(newest.versions.front().id));
  if (!to) return std::nullopt;
  const auto before = wanted.from ? wanted.from : to->supersedes;
  auto from = before ? pages::version(db, scope, path, *before) : std::nullopt;
  // A version that was asked for must exist; a predecessor that is not found merely leaves from
  // empty.
  if (wanted.from && !from) return std::nullopt;
  return PageChanges{project,
                     pages::history(db, scope, path, static_cast<std::int64_t>(wanted.limit),
                                    static_cast<std::int64_t>(wanted.offset)),
                     *std::move(to), std::move(from)};
}

}  // namespace orvane::web
