// How far the text of a page version may be trusted: no further than what it was made from, and
// after a page was deleted, a new one at its path no further than that.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "base/sqlite.h"
#include "core/page.h"
#include "core/scope.h"
#include "store/pages/evidence.h"

namespace orvane::page_trust {

// The least trusted of the observations that a version was made from; nothing when none is known.
std::optional<TrustClass> of_sources(db::Connection& db, const Uuid& page);

// The same for what a version is about to be made from.
std::optional<TrustClass> of_evidence(db::Connection& db, const Scope& scope,
                                      const std::vector<PageEvidence>& evidence);

// The least trusted of all versions at a path.
std::optional<TrustClass> of_versions(db::Connection& db, const Scope& scope,
                                      std::string_view path);

// What was deleted at a path, as `deletion_detail` recorded it.
std::optional<TrustClass> of_deleted(db::Connection& db, const Scope& scope, std::string_view path);
// The detail of the audit entry for a deleted page.
std::string deletion_detail(const Scope& scope, std::string_view path, TrustClass trust);

// For a text that stands in a page's file: what the version had that said all the same, in whatever
// line ends. Nothing for news.
std::optional<TrustClass> of_known(db::Connection& db, const Scope& scope, std::string_view path,
                                   const json::Value& frontmatter, std::string_view body);

// For a page that comes back from an earlier state of its file: the class that this content had.
TrustClass of_restored(db::Connection& db, const Scope& scope, std::string_view path,
                       const json::Value& frontmatter, std::string_view body);

}  // namespace orvane::page_trust
