/*
 * Reads which live pages name source files in their frontmatter, and describes how these pages and
 * the drift of such files are written out as records. The query narrows by scope, expiry and
 * reader, and the rows are then turned into DescribingPage values one by one, ordered by path.
 */
#include "store/pages/source_files.h"

#include <fmt/format.h>

#include "base/text.h"
#include "base/time.h"
#include "core/page_metadata.h"
#include "store/pages/conditions.h"

namespace orvane {

// Built once, at the first call, and shared by later ones. Of the fields only `kind` may be
// absent.
const record::Table& DescribingPage::table() {
  using P = DescribingPage;
  static const auto table = record::Table::of<P>(
      "PageWithSourceFiles", {
                                 record::required<&P::path>("path"),
                                 record::required<&P::title>("title"),
                                 record::required<&P::tier>("tier"),
                                 record::optional<&P::kind>("kind"),
                                 record::required<&P::source_files>("source_files"),
                             });
  return table;
}

// The argument has no name because only its type counts: it selects the overload for Drift.
const record::Names& names_of(Drift) {
  static const record::Names names("DriftStatus",
                                   {{Drift::missing, "missing"}, {Drift::modified, "modified"}});
  return names;
}

const record::Table& SourceDrift::table() {
  using D = SourceDrift;
  static const auto table = record::Table::of<D>(
      "CodeStaleDrift", {
                            record::required<&D::page_path>("page_path"),
                            record::required<&D::source_file>("source_file"),
                            record::required<&D::recorded_commit>("recorded_commit"),
                            record::required<&D::status>("status"),
                        });
  return table;
}

std::vector<DescribingPage> describing_pages(db::Connection& db, const Scope& scope, const Reader& reader) {
  // live takes ?3, the time, and visible takes ?4 to ?6, the reader, so the arguments must keep
  // this order. The type check passes over pages whose `source_files` is missing or a single
  // string.
  static const std::string statement = fmt::format(
      "SELECT pg.path, pg.title, pg.tier, pg.frontmatter_json FROM pages pg"
      " WHERE pg.workspace_id = ?1 AND pg.project_id = ?2 AND {} AND {}"
      " AND json_type(pg.frontmatter_json, '$.source_files') = 'array' ORDER BY pg.path",
      pages::live("pg", 3), pages::visible("pg", 4));
  std::vector<DescribingPage> pages;
  for (const db::Row& row : db.query(statement, scope.workspace, scope.project, now_micros(), reader.own_slots,
                                     reader.sessions.sees_all, reader.sessions.owner)) {
    const json::Value frontmatter = json::parse(row.get<std::string_view>(3));
    DescribingPage page{.path = row.get<std::string>(0),
                        .title = row.get<std::string>(1),
                        .tier = record::parse<Tier>(row.get<std::string_view>(2)),
                        .source_files = source_files_of(frontmatter)};
    // An array may still yield no files, for instance when it is empty, and such a page describes
    // nothing.
    if (page.source_files.empty()) continue;
    // A blank kind stays unset. The trimmed text is only a view, so it is copied before
    // `frontmatter` ends with this round of the loop.
    if (const std::string_view kind = text::trim(json::text_of(frontmatter, "kind")); !kind.empty())
      page.kind = std::string(kind);
    pages.push_back(std::move(page));
  }
  return pages;
}

}  // namespace orvane
