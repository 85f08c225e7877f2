/*
 * Builds the page that lists the recorded retrievals of one session, each with its hits.
 * retrievals_page resolves the project, looks up the session with the reader's access and loads
 * one slice of the history inside a single store read, then turns each entry into JSON with row
 * and hands the values to the template. The project and the offset live outside the read because
 * the callback sets them and the paging and links use them afterwards.
 */
#include <algorithm>

#include "store/search/retrieval_history.h"
#include "store/sessions/listing.h"
#include "web/frame/links.h"
#include "web/pages/pages.h"

namespace orvane::web {
namespace {

struct Query {
  std::optional<std::uint64_t> offset;
  std::optional<std::uint64_t> limit;

  static const record::Table& table() {
    static const auto table = record::Table::of<Query>(
        "RetrievalsQuery", {record::optional<&Query::offset>("offset").also_as(absent_if_blank),
                            record::optional<&Query::limit>("limit").also_as(absent_if_blank)});
    return table;
  }
};

// Zero is a number here and prints as 0; a missing value becomes the dash.
template <class Number>
std::string or_dash(const std::optional<Number>& number) {
  return number ? fmt::to_string(*number) : "—";
}

json::Object row(const Visit& visit, const ResolvedScope& project, const retrieval_history::Entry& entry) {
  json::Array hits;
  for (const retrieval_history::Hit& hit : entry.hits) {
    // A hit without a version gives an empty string, which also leaves version_link empty instead
    // of pointing into the history with no target.
    const std::string version = hit.page_version.value_or("");
    // The size is read before the push, so the first hit sees an empty array and gets position 1.
    hits.push_back({{"position", hits.size() + 1},
                    {"path", hit.page_path},
                    {"link", page_link(project.workspace, project.project, hit.page_path)},
                    {"version", short_id(version)},
                    {"version_link", version.empty() ? ""
                                                     : with_query(history_link(project.workspace, project.project, hit.page_path),
                                                                  {{"to", version}})},
                    {"relevance", or_dash(hit.relevance)},
                    {"explanation", hit.explanation.value_or("")}});
  }
  // Braces evaluate from left to right, so results has to stay before hits, whose move may leave
  // the array empty. A duration_us of 1234 is shown as 1.2.
  return {{"query", entry.query},
          {"kind", entry.scope_kind},
          {"time", visit.time(entry.created_at)},
          {"streams", entry.source},
          {"results", hits.size()},
          {"result_limit", or_dash(entry.result_limit)},
          {"floor", or_dash(entry.min_relevance)},
          {"milliseconds", fmt::format("{:.1f}", static_cast<double>(entry.duration_us) / 1000)},
          {"filters", entry.filters.value_or("")},
          {"notice", entry.notice.value_or("")},
          {"hits", std::move(hits)}};
}

}  // namespace

http::Response retrievals_page(const Visit& visit) {
  const auto query = visit.query<Query>();
  const auto id = Uuid::parse(visit.request.parameter("session"));
  // A malformed id gets the same answer as a session that the lookup below doesn't find.
  if (!id) throw NotFound();
  // A limit of 0 becomes 1 and 500 becomes 200. The lower bound also keeps the remainder below
  // from dividing by zero.
  const std::uint64_t limit = std::clamp<std::uint64_t>(query.limit.value_or(25), 1, 200);
  std::uint64_t offset = query.offset.value_or(0);
  std::optional<ResolvedScope> project;
  const auto history = visit.site.store.read([&](db::Connection& db) {
    project = visit.project(db);
    // People's questions are as private as their sessions.
    if (!sessions::entry(db, project->ids, visit.reader.sessions, *id)) throw NotFound();
    // Captures offset by reference, so the second call reads from the corrected place.
    const auto list = [&] {
      return retrieval_history::of_session(db, project->ids, *id, static_cast<std::int64_t>(limit),
                                           static_cast<std::int64_t>(offset));
    };
    auto found = list();
    if (found.entries.empty() && found.total > 0) {  // beyond the end: its last page
      // The total is above zero here, so the subtraction can't wrap. With 53 entries and a limit
      // of 25, last is 52 and offset becomes 52 - 2 = 50, where the final three entries begin.
      const auto last = static_cast<std::uint64_t>(found.total) - 1;
      offset = last - last % limit;
      found = list();
    }
    return found;
  });
  json::Array rows;
  for (const retrieval_history::Entry& entry : history.entries) rows.push_back(row(visit, *project, entry));
  const std::string session = session_link(project->workspace, project->project, id->text());
  // Takes the size of rows now, since they are moved into the values below.
  json::Object values =
      paging(session + "/retrievals", static_cast<std::uint64_t>(history.total), offset, rows.size(), limit);
  values["workspace"] = project->workspace;
  values["project"] = project->project;
  values["project_link"] = project_link(project->workspace, project->project);
  values["session"] = id->text();
  values["session_link"] = session;
  values["retrievals"] = std::move(rows);
  return visit.show({.title = fmt::format("{} {}", visit.text("web-retrievals-title"), id->text()),
                     .workspace = project->workspace,
                     .project = project->project},
                    "web/templates/retrievals.html", std::move(values));
}

}  // namespace orvane::web
