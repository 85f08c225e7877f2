/*
 * Builds the page of one session: its details, a slice of its events and a panel of its token
 * usage. A single store read resolves the project, looks up the session with the reader's access,
 * reports the calls and lists the events. That order matters, because the later steps need the
 * project and the first event shown depends on the session's event count. The rest formats the
 * results, with links that keep the place among the events while the usage panel changes.
 */
#include <algorithm>

#include "core/clip.h"
#include "store/sessions/listing.h"
#include "store/sessions/observation_listing.h"
#include "web/frame/links.h"
#include "web/pages/pages.h"
#include "web/pages/usage_panel.h"

namespace orvane::web {
namespace {

// Extends the panel's parameters because both share one address. The table starts from the base's
// fields, and the query can be handed to usage_panel as a CallsQuery.
struct Query : CallsQuery {
  std::optional<std::uint64_t> offset;
  std::optional<std::uint64_t> limit;
  std::optional<std::uint64_t> at;  // the page with this event, counted from 1

  static const record::Table& table() {
    static const auto table = [] {
      std::vector<record::Field> fields = CallsQuery::table().fields();
      fields.push_back(record::optional<&Query::offset>("offset").also_as(absent_if_blank));
      fields.push_back(record::optional<&Query::limit>("limit").also_as(absent_if_blank));
      fields.push_back(record::optional<&Query::at>("at").also_as(absent_if_blank));
      return record::Table::of<Query>("SessionQuery", std::move(fields));
    }();
    return table;
  }
};

constexpr std::size_t longest_body = 4000;

// Index from 0 of the first event to show. The limit must not be zero, which session_page ensures
// by clamping it.
std::uint64_t first_shown(const Query& query, std::uint64_t limit, std::uint64_t count) {
  // at wins over offset. An offset is capped at count but not moved to the start of a page: 30
  // with a limit of 50 stays 30.
  if (!query.at) return std::min(query.offset.value_or(0), count);
  // With a limit of 50 and at 120 of 300 events, wanted is 119 and the page starts at 100. An at
  // of 0 counts as 1, and one beyond the end leads to the last page. The inner max keeps the range
  // valid when there are no events; wanted is then 0.
  const std::uint64_t wanted = std::clamp<std::uint64_t>(*query.at, 1, std::max<std::uint64_t>(count, 1)) - 1;
  return wanted - wanted % limit;
}

// first is a copy raised before each use, so the event at offset 100 gets position 101. A title
// that the body already begins with is left blank, so that the text doesn't appear twice.
json::Array events(const Visit& visit, const observations::Page& page, std::uint64_t first) {
  json::Array events;
  for (const observations::Entry& event : page.entries)
    events.push_back({{"position", ++first},
                      {"kind", event.kind},
                      {"title", event.body.starts_with(event.title) ? "" : event.title},
                      {"body", clip(event.body, longest_body, "body")},
                      {"at", event.created_at},
                      {"ago", visit.localizer.relative_time(event.created_at)}});
  return events;
}

}  // namespace

http::Response session_page(const Visit& visit) {
  const auto query = visit.query<Query>();
  const auto id = Uuid::parse(visit.request.parameter("session"));
  if (!id) throw NotFound();
  const std::uint64_t limit = std::clamp<std::uint64_t>(query.limit.value_or(50), 1, 200);
  // The read below fills these. project and session can be used without a test afterwards, because
  // a session that isn't found throws.
  std::uint64_t first = 0;
  std::optional<ResolvedScope> project;
  std::optional<sessions::Entry> session;
  usage::Report calls;
  const observations::Page page = visit.site.store.read([&](db::Connection& db) {
    project = visit.project(db);
    session = sessions::entry(db, project->ids, visit.reader.sessions, *id);
    if (!session) throw NotFound();
    // Making the filter throws on a time that can't be read, so such a request ends before the
    // events are listed.
    calls = usage::report(db, project->ids, visit.reader.sessions, id, query.filter());
    first = first_shown(query, limit, session->observation_count);
    return observations::list(db, {*id, project->ids},
                              {.limit = static_cast<std::int64_t>(limit), .offset = static_cast<std::int64_t>(first)},
                              {});
  });

  const std::string here = session_link(project->workspace, project->project, id->text());
  const std::string project_address = project_link(project->workspace, project->project);
  json::Object values = paging(here, page.total, first, page.entries.size(), limit);
  values["workspace"] = project->workspace;
  values["project"] = project->project;
  values["project_link"] = project_address;
  values["session"] = id->text();
  values["agent"] = record::name(session->agent_kind);
  values["agent_link"] = fmt::format("{}/agents/{}", project_address, record::name(session->agent_kind));
  values["link"] = here;
  values["started"] = visit.time(*parse_rfc3339(session->started_at));
  // The key is missing while the session is open, which lets the template tell the two states
  // apart.
  if (session->ended_at) values["ended"] = visit.time(*parse_rfc3339(*session->ended_at));
  // The panel's links grow from an address that holds first and limit, and the same two go along
  // as kept values. Without them, a change in the panel would lose the place among the events.
  values["usage"] = usage_panel(visit, *project, calls, query, fmt::format("{}?offset={}&limit={}", here, first, limit),
                                {{{"name", "offset"}, {"value", first}}, {{"name", "limit"}, {"value", limit}}});
  values["events"] = events(visit, page, first);
  values["elsewhere"] = page.elsewhere;
  // Counted from 1 like the at parameter: a first of 100 gives 101, which leads back to the page
  // with that event.
  values["at"] = first + 1;
  return visit.show({.title = fmt::format("{} {}", visit.text("web-session-title"), id->text()),
                     .workspace = project->workspace,
                     .project = project->project},
                    "web/templates/session.html", std::move(values));
}

}  // namespace orvane::web
