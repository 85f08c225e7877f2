/*
 * Shows the history of one page: its versions, a part at a time, and the lines that differ between
 * two of them. The query names the two versions and the part of the list, and page_changes() looks
 * them up in one read of the store. Everything after that works on its result: the texts are
 * compared outside the read, and small helpers turn versions and differences into values for the
 * template.
 */
#include <algorithm>

#include "web/frame/links.h"
#include "web/pages/page_changes.h"
#include "web/pages/pages.h"
#include "wiki/line_changes.h"

namespace orvane::web {
namespace {

struct Query {
  std::optional<Uuid> from;
  std::optional<Uuid> to;
  std::uint64_t limit = 50;
  std::uint64_t offset = 0;

  static const record::Table& table() {
    static const auto table = record::Table::of<Query>(
        "HistoryQuery", {record::optional<&Query::from>("from").also_as(absent_if_blank),
                         record::optional<&Query::to>("to").also_as(absent_if_blank),
                         record::defaulted<&Query::limit>("limit"), record::defaulted<&Query::offset>("offset")});
    return table;
  }
};

json::Object side(const Visit& visit, const pages::FullVersion& version) {
  return {{"id", short_id(version.id.text())}, {"written", visit.time(version.created_at)}};
}

json::Array hunks(const wiki::TextDiff& diff) {
  json::Array hunks;
  for (const wiki::DiffHunk& hunk : diff.hunks) {
    json::Array lines;
    // A line with any other mark has both flags false, which is how unchanged lines are told
    // apart.
    for (const wiki::DiffLine& line : hunk.lines)
      lines.push_back({{"is_added", line.op == '+'}, {"is_removed", line.op == '-'}, {"text", line.text}});
    hunks.push_back({{"range", fmt::format("-{},{} +{},{}", hunk.old_start, hunk.old_lines, hunk.new_start, hunk.new_lines)},
                     {"lines", std::move(lines)}});
  }
  return hunks;
}

}  // namespace

http::Response history_page(const Visit& visit) {
  const auto query = visit.query<Query>();
  const std::string_view path = visit.request.parameter("path");
  // A limit of 0 would list nothing, and the next link would lead to where it started. So 0
  // becomes 1, and 1000 becomes 200; from here on this value counts and not the one in the query.
  const std::uint64_t limit = std::clamp<std::uint64_t>(query.limit, 1, 200);
  const PageChanges found = visit.site.store.read([&](db::Connection& db) {
    auto changes = page_changes(db, visit, visit.project(db), path, {query.from, query.to, limit, query.offset});
    if (!changes) throw NotFound();
    return *std::move(changes);
  });
  const ResolvedScope& project = found.project;
  const std::string here = history_link(project.workspace, project.project, path);
  // Keeps the two chosen versions while the reader moves through the list, and passes on the limit
  // as it was clamped.
  const auto link = [&](std::uint64_t offset) {
    return with_query(here, {{"from", query.from ? query.from->text() : ""},
                             {"to", query.to ? query.to->text() : ""},
                             {"limit", fmt::to_string(limit)},
                             {"offset", offset ? fmt::to_string(offset) : ""}});
  };

  json::Array versions;
  for (const pages::Version& version : found.history.versions) {
    const std::string id = version.id.text();
    // Empty for a version that replaced none, which then has no link to its changes. Where there
    // is a link, it names neither limit nor offset and so starts at the newest part of the list
    // again.
    const std::string before = version.supersedes ? version.supersedes->text() : "";
    versions.push_back({{"id", id},
                        {"short_id", short_id(id)},
                        {"replaced", short_id(before)},
                        {"is_latest", version.is_latest},
                        {"is_from", found.from && found.from->id == version.id},
                        {"is_to", found.to.id == version.id},
                        {"written", visit.time(version.created_at)},
                        {"author", version.author ? version.author->username : ""},
                        {"title", version.title},
                        {"characters", version.body_chars},
                        {"changes_link", before.empty() ? "" : with_query(here, {{"from", before}, {"to", id}})}});
  }
  // Without an earlier version the comparison is with an empty text, so the whole body counts as
  // added.
  const wiki::TextDiff diff = wiki::text_diff(found.from ? found.from->body : "", found.to.body);
  // Has to be computed before versions is moved into the page. With an offset of 50, 50 versions
  // and a total of 120 it is 100: the page shows 51 to 100, and the next link starts at 100.
  const std::uint64_t last = query.offset + versions.size();
  const auto total = static_cast<std::uint64_t>(found.history.total);
  // The earlier version is wrapped in json::Value because both sides of the choice need one type.
  // Back from 20 with a limit of 50 leads to 0, as the step is never larger than the offset.
  return visit.show(
      {.title = visit.text("web-history-title", {{"page", path}}), .workspace = project.workspace, .project = project.project},
      "web/templates/history.html",
      {{"workspace", project.workspace},
       {"project", project.project},
       {"project_link", project_link(project.workspace, project.project)},
       {"page", path},
       {"page_link", page_link(project.workspace, project.project, path)},
       {"link", here},
       {"limit", limit},
       {"from", found.from ? json::Value(side(visit, *found.from)) : ""},
       {"to", side(visit, found.to)},
       {"is_same", diff.is_same},
       {"refusal", visit.localizer.diagnostic(diff.refusal)},
       {"is_cut", diff.is_cut},
       {"hunks", hunks(diff)},
       {"first", versions.empty() ? 0 : query.offset + 1},
       {"last", last},
       {"total", total},
       {"versions", std::move(versions)},
       {"previous_link", query.offset ? link(query.offset - std::min(query.offset, limit)) : ""},
       {"next_link", last < total ? link(last) : ""}});
}

}  // namespace orvane::web
