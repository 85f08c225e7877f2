/*
 * Builds the page of one project: its counts, sessions, agents, use of tokens, messages and
 * written pages. project_page reads the query, look fills a Found within one read of the store,
 * and the functions after it turn the folders and recent pages into what the template takes. look
 * resolves the project first, since the other lookups depend on it. The written pages are the one
 * part that a refresh leaves out, so folders, recent pages and writers are then empty.
 */
#include <algorithm>
#include <map>

#include "base/text.h"
#include "core/clip.h"
#include "store/pages/evidence.h"
#include "store/pages/listing.h"
#include "store/projects/listing.h"
#include "store/sessions/messages.h"
#include "store/sessions/sessions.h"
#include "web/frame/links.h"
#include "web/pages/agent_card.h"
#include "web/pages/pages.h"
#include "web/pages/session_rows.h"
#include "web/pages/usage_panel.h"

namespace orvane::web {
namespace {

enum class SessionState { all, open };
const record::Names& names_of(SessionState) {
  static const record::Names names("SessionState",
                                   {{SessionState::all, "all", {""}}, {SessionState::open, "open"}});
  return names;
}
enum class SessionOrder { recent, events };
const record::Names& names_of(SessionOrder) {
  static const record::Names names("SessionOrder",
                                   {{SessionOrder::recent, "recent", {""}}, {SessionOrder::events, "events"}});
  return names;
}

// Extends the query for the calls, so that one set of parameters serves both the list of sessions
// and the usage panel, which gets this same object.
struct Query : CallsQuery {
  SessionState state = SessionState::all;
  SessionOrder sort = SessionOrder::recent;

  static const record::Table& table() {
    static const auto table = [] {
      // Starts from a copy of the base fields and adds two, so a field added to CallsQuery is read
      // here as well without a change.
      std::vector<record::Field> fields = CallsQuery::table().fields();
      fields.push_back(record::defaulted<&Query::state>("state"));
      fields.push_back(record::defaulted<&Query::sort>("sort"));
      return record::Table::of<Query>("ProjectQuery", std::move(fields));
    }();
    return table;
  }
};

constexpr std::int64_t most_sessions = 50, most_messages = 10;
constexpr std::size_t recent_pages = 20, pages_of_a_folder = 5;

// What the server keeps for itself, in contrast to what agents and people wrote to be read.
bool is_system_page(std::string_view path) {
  // A leading underscore marks a system page except below _rules/: "_rules/style.md" is for
  // readers, "_other/a.md" is not.
  if (path.starts_with('_')) return !path.starts_with("_rules/");
  // A log counts only at the top: "log-1.md" is a system page, while "log-1/notes.md" has a slash
  // and is not.
  return path.starts_with("sessions/") || path == "index.md" ||
         (path.starts_with("log-") && path.find('/') == path.npos);
}

// count covers all paths of the folder, while pages holds just those picked for display; shown
// compares the two to see whether some were left out.
struct Folder {
  std::string name;  // empty for the top
  std::size_t count = 0;
  std::vector<pages::Heading> pages;  // the latest
};

// What look gathers for project_page. A part that was not looked up stays empty, which the
// functions for the template must accept.
struct Found {
  std::optional<ResolvedScope> project;
  projects::Summary summary;
  std::vector<Folder> folders, system_folders;
  std::vector<pages::Heading> recent;  // for people, the latest first
  std::map<std::string, AgentKind> writers;  // of the recent pages, by path
  std::vector<sessions::Entry> sessions;
  std::vector<usage::AgentUsage> agents;
  usage::Report calls;
  json::Array messages;  // that wait for its agents, the oldest first
  std::uint64_t message_count = 0;
};

// The agent whose session led to the page.
std::optional<AgentKind> writer_of(db::Connection& db, const Scope& project, std::string_view path,
                                   const OwnerVisibility& viewer) {
  // The first origin with a session that can be found decides. Origins without a session, or with
  // one that is no longer there, are passed over.
  for (const page_evidence::Origin& origin : page_evidence::of_page(db, project, path, viewer))
    if (const auto session = origin.session ? sessions::find(db, *origin.session) : std::nullopt)
      return session->agent;
  return std::nullopt;
}

// By their names, from paths of which the latest come first.
std::vector<Folder> folders(db::Connection& db, const Scope& project, const std::vector<std::string>& paths, bool of_system) {
  // Holds for each folder the number of its pages and the paths to show. The map sorts by name,
  // which puts the top, with its empty name, first.
  std::map<std::string, std::pair<std::size_t, std::vector<std::string>>> by_name;
  for (const std::string& path : paths) {
    // add_knowledge calls this twice with the same paths, and each call takes its own kind, so a
    // page lands in one of the two lists and not in both.
    if (is_system_page(path) != of_system) continue;
    // The last slash ends the folder's name, so "a/b/c.md" counts for "a/b" and not for "a" as
    // well.
    const std::size_t slash = path.rfind('/');
    auto& [count, shown] = by_name[slash == path.npos ? "" : path.substr(0, slash)];
    ++count;
    // The latest paths come first, so the first five of a folder are its latest. A folder with
    // eight pages gets a count of 8 and five paths. The top keeps all of its paths.
    if (shown.size() < pages_of_a_folder || slash == path.npos) shown.push_back(path);
  }
  std::vector<Folder> folders;
  for (const auto& [name, folder] : by_name)
    folders.push_back({name, folder.first, pages::headings(db, project, folder.second)});
  return folders;
}

json::Object message_row(db::Connection& db, const Visit& visit, const messages::Message& message) {
  constexpr std::size_t longest_preview = 160;
  // White space is collapsed before the cut, so that line breaks and indentation do not use up the
  // 160 characters.
  return {{"title", message.subject.value_or(visit.text("web-inbox-untitled"))},
          {"from", visit.named_project(db, message.from_project_id, message.from)},
          {"nature", message.nature == messages::Nature::unknown ? "" : record::name(message.nature)},
          {"preview", std::string(first_characters(text::collapse_white_space(message.body), longest_preview))},
          {"created", visit.time(parse_rfc3339(message.created_at).value_or(0))}};
}

// Fills in the folders, the recent pages and their writers. found.project must be set before the
// call.
void add_knowledge(db::Connection& db, const Visit& visit, Found& found) {
  const Scope& project = found.project->ids;
  std::vector<std::string> paths = pages::paths(db, project, visit.reader);
  found.folders = folders(db, project, paths, false);
  found.system_folders = folders(db, project, paths, true);
  // Must come after both calls of folders: it drops the system pages from the list, and the second
  // call still needs them.
  std::erase_if(paths, is_system_page);
  // A span may not hand out more elements than it has, hence the minimum: 7 paths give 7 headings,
  // 300 give 20.
  found.recent = pages::headings(db, project, std::span(paths).first(std::min(paths.size(), recent_pages)));
  // Looks up origins and sessions page by page, which the limit on recent pages keeps to 20
  // rounds. A page without a known writer gets no entry, and recent then shows an empty agent.
  for (const pages::Heading& page : found.recent)
    if (const auto writer = writer_of(db, project, page.path, visit.reader.sessions)) found.writers[page.path] = *writer;
}

Found look(db::Connection& db, const Visit& visit, const Query& query) {
  Found found{.project = visit.project(db)};
  const Scope& project = found.project->ids;
  const OwnerVisibility& viewer = visit.reader.sessions;
  // Narrowed by name to this one project, so the first entry is the one wanted. If the list is
  // empty, the summary keeps its default values.
  const auto summaries =
      projects::list(db, visit.reader, now_micros(), found.project->workspace, found.project->project);
  if (!summaries.empty()) found.summary = summaries.front();
  // An open page asks again every ten seconds, for what its agents do: what they know stays as it is.
  if (visit.request.headers.find("x-orvane-ui") != "refresh") add_knowledge(db, visit, found);
  found.sessions = sessions::list(db, project, viewer,
                                  {.state = query.state == SessionState::open ? sessions::State::open : sessions::State::any,
                                   .is_busiest_first = query.sort == SessionOrder::events},
                                  most_sessions);
  found.agents = usage::by_agent(db, project, viewer);
  found.calls = usage::report(db, project, viewer, {}, query.filter());
  // The rows stop at most_messages while the count below has no such limit. With 14 waiting, 10
  // rows stand against a count of 14, and project_page can tell that some are not shown.
  for (const messages::Message& message : messages::list(db, project, messages::Box::inbox, visit.viewer, most_messages))
    found.messages.push_back(message_row(db, visit, message));
  found.message_count = messages::count(db, project, messages::State::pending);
  return found;
}

// --- As the template shows it --------------------------------------------------------------------

json::Array shown(const ResolvedScope& project, const std::vector<Folder>& folders) {
  json::Array shown;
  for (const Folder& folder : folders) {
    json::Array links;
    for (const pages::Heading& page : folder.pages)
      links.push_back({{"link", page_link(project.workspace, project.project, page.path)}, {"title", page.title}});
    // Five links for a folder of eight pages mean that it was cut, and it gets a link to the whole
    // folder; with five of five the link stays empty.
    const bool is_cut = links.size() < folder.count;
    shown.push_back({{"name", folder.name},
                     {"count", folder.count},
                     {"pages", std::move(links)},
                     {"all_link", is_cut ? page_link(project.workspace, project.project, folder.name) + "/" : ""}});
  }
  return shown;
}

json::Array recent(const Visit& visit, const Found& found) {
  json::Array rows;
  for (const pages::Heading& page : found.recent) {
    const auto writer = found.writers.find(page.path);
    rows.push_back({{"link", page_link(found.project->workspace, found.project->project, page.path)},
                    {"title", page.title},
                    {"kind", page.kind},
                    {"path", page.path},
                    {"agent", writer == found.writers.end() ? "" : label_of(writer->second)},
                    {"updated", visit.time(page.updated_at)}});
  }
  return rows;
}

}  // namespace

http::Response project_page(const Visit& visit) {
  const auto query = visit.query<Query>();
  Found found = visit.site.store.read([&](db::Connection& db) { return look(db, visit, query); });
  // look has already read through found.project, so it holds a value here. This is a reference
  // into found, which therefore has to live until the page is built; the move below takes only the
  // messages.
  const ResolvedScope& project = *found.project;
  const std::string here = project_link(project.workspace, project.project);

  json::Array agents;
  // Sums the input and output tokens of the agents. One agent with a reporting session is enough
  // for the sum to be shown; without any, the page has a dash instead of zeros, which would look
  // like a measured result.
  usage::Tokens total;
  bool is_reported = false;
  for (const usage::AgentUsage& agent : found.agents) {
    agents.push_back(agent_card(agent, project));
    total.input += agent.tokens.input;
    total.output += agent.tokens.output;
    is_reported |= agent.reporting_sessions > 0;
  }
  const projects::Summary& summary = found.summary;
  // has_all_messages has to stay ahead of messages: the entries are evaluated in order, and once
  // the array is moved away its size no longer tells how many messages there were.
  return visit.show(
      {.title = fmt::format("{}/{}", project.workspace, project.project),
       .entry = "projects",
       .workspace = project.workspace,
       .project = project.project},
      "web/templates/project.html",
      {{"workspace", project.workspace},
       {"project", project.project},
       {"link", here},
       {"inbox_link", with_query("inbox", {{"workspace", project.workspace}, {"project", project.project}})},
       {"page_count", summary.page_count},
       {"session_count", summary.session_count},
       {"event_count", summary.observation_count},
       {"open_count", summary.open_session_count},
       {"tokens", is_reported ? fmt::format("{} / {}", compact_count(total.input), compact_count(total.output)) : "—"},
       {"last_activity", summary.last_activity ? visit.localizer.relative_time(*summary.last_activity) : ""},
       {"agents", std::move(agents)},
       {"has_all_messages", found.messages.size() == found.message_count},
       {"messages", std::move(found.messages)},
       {"message_count", found.message_count},
       {"usage", usage_panel(visit, project, found.calls, query, here + "?tab=tokens",
                             {{{"name", "tab"}, {"value", "tokens"}}})},
       {"sessions", session_rows(visit, project, found.sessions)},
       {"folders", shown(project, found.folders)},
       {"system_folders", shown(project, found.system_folders)},
       {"recent", recent(visit, found)}});
}

}  // namespace orvane::web
