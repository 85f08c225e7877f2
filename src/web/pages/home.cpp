/*
 * Builds the start page: the projects listed for the reader, totals over them, and the messages
 * that wait for agents. look() gathers all this in one read of the store; home_page() then adds
 * what only operators get, the counts of capture and a note about an archive. Both fill one Home
 * record, which goes to the template as a whole. Sorting and filter come from the query, but the
 * filter only marks rows as hidden, and the totals cover those too. A field reaches the output
 * through the table of its record, so a new one needs an entry there.
 */
#include <algorithm>
#include <map>

#include "base/byte_size.h"
#include "core/agent_kind.h"
#include "store/projects/listing.h"
#include "store/sessions/agents.h"
#include "store/sessions/messages.h"
#include "web/frame/links.h"
#include "web/pages/pages.h"
#include "wiki/migration_archive.h"

namespace orvane::web {
namespace {

// latest has the empty name below, so it is also what a blank sort means.
enum class Order { latest, open, pages, events, sessions };
const record::Names& names_of(Order) {
  static const record::Names names("Order", {{Order::latest, ""},
                                             {Order::open, "open"},
                                             {Order::pages, "pages"},
                                             {Order::events, "events"},
                                             {Order::sessions, "sessions"}});
  return names;
}

enum class State { all, open };
const record::Names& names_of(State) {
  // Unlike latest, this has a written name, with the empty text beside it as a second one.
  static const record::Names names("State", {{State::all, "all", {""}}, {State::open, "open"}});
  return names;
}

struct Query {
  Order sort = Order::latest;
  State state = State::all;

  static const record::Table& table() {
    static const auto table = record::Table::of<Query>(
        "Query", {record::defaulted<&Query::sort>("sort"), record::defaulted<&Query::state>("state")});
    return table;
  }
};

struct ProjectRow {
  std::string workspace;
  std::string project;
  std::string link;
  std::string agents;  // "Claude Code · Codex"
  // Already relative to now, in words; empty if nothing has happened in the project.
  std::string last_activity;
  std::uint64_t pages = 0;
  std::uint64_t sessions = 0;
  std::uint64_t events = 0;
  std::uint64_t open_sessions = 0;
  std::uint64_t messages = 0;  // that wait for its agents
  std::string inbox_link;
  bool is_hidden = false;  // by the filter, until a script looks after it

  static const record::Table& table() {
    using P = ProjectRow;
    static const auto table = record::Table::of<P>(
        "ProjectRow",
        {record::required<&P::workspace>("workspace"), record::required<&P::project>("project"),
         record::required<&P::link>("link"), record::required<&P::agents>("agents"),
         record::required<&P::last_activity>("last_activity"), record::required<&P::pages>("pages"),
         record::required<&P::sessions>("sessions"), record::required<&P::events>("events"),
         record::required<&P::open_sessions>("open_sessions"), record::required<&P::messages>("messages"),
         record::required<&P::inbox_link>("inbox_link"), record::required<&P::is_hidden>("is_hidden")});
    return table;
  }
};

// Filled from the ingest report: dropped from dropped_by_policy, shed from shed_saturated and
// limited from shed_rate_limited.
struct Capture {
  std::uint64_t accepted = 0;
  std::uint64_t dropped = 0;
  std::uint64_t shed = 0;
  std::uint64_t limited = 0;

  static const record::Table& table() {
    using C = Capture;
    static const auto table = record::Table::of<C>(
        "Capture", {record::required<&C::accepted>("accepted"), record::required<&C::dropped>("dropped"),
                    record::required<&C::shed>("shed"), record::required<&C::limited>("limited")});
    return table;
  }
};

// What waits for agents, with the projects in which most does.
struct Mail {
  struct Waiting {
    std::string label;
    std::string link;
    std::uint64_t count = 0;
    // True for one entry at most, the one that was added while the list was still empty.
    bool is_first = false;

    static const record::Table& table() {
      using W = Waiting;
      static const auto table = record::Table::of<W>(
          "WaitingProject", {record::required<&W::label>("label"), record::required<&W::link>("link"),
                             record::required<&W::count>("count"), record::required<&W::is_first>("is_first")});
      return table;
    }
  };
  std::uint64_t total = 0;
  std::vector<Waiting> projects;
  // How many projects with mail aren't named in the list. Their messages are still part of the
  // total.
  std::uint64_t more_projects = 0;

  static const record::Table& table() {
    using M = Mail;
    static const auto table = record::Table::of<M>(
        "Mail", {record::required<&M::total>("total"), record::required<&M::projects>("projects"),
                 record::required<&M::more_projects>("more_projects")});
    return table;
  }
};

// What was packed before the database got another form.
struct Archive {
  std::string path;
  std::string size;
  // Only the first ten characters of the time at which the archive was made, as many as a date of
  // the form YYYY-MM-DD has.
  std::string made_on;
  std::string goes_on;

  static const record::Table& table() {
    using record::required;
    static const auto table = record::Table::of<Archive>("Archive", {
        required<&Archive::path>("path"),
        required<&Archive::size>("size"),
        required<&Archive::made_on>("made_on"),
        required<&Archive::goes_on>("goes_on"),
    });
    return table;
  }
};

struct Home {
  std::string last_activity;
  std::uint64_t page_count = 0;
  std::uint64_t session_count = 0;
  std::uint64_t event_count = 0;
  std::uint64_t open_count = 0;
  std::uint64_t project_count = 0;
  // Absent for everybody but operators, which is different from counts that are all 0.
  std::optional<Capture> capture;
  // Absent for others as well, and for operators too when the data directory has no receipt.
  std::optional<Archive> archive;
  Mail mail;
  // Repeats the filter from the query, as the rows alone don't tell which one was chosen.
  State state = State::all;
  std::vector<ProjectRow> projects;

  static const record::Table& table() {
    using H = Home;
    static const auto table = record::Table::of<H>(
        "Home",
        {record::required<&H::last_activity>("last_activity"), record::required<&H::page_count>("page_count"),
         record::required<&H::session_count>("session_count"),
         record::required<&H::event_count>("event_count"), record::required<&H::open_count>("open_count"),
         record::required<&H::project_count>("project_count"), record::optional<&H::capture>("capture"),
         record::optional<&H::archive>("archive"),
         record::required<&H::mail>("mail"),
         record::required<&H::state>("state"), record::required<&H::projects>("projects")});
    return table;
  }
};

// latest gives every project the same key, so the stable sort in look() leaves the list as the
// store gave it. The other orders compare a count.
std::uint64_t key_of(const projects::Summary& project, Order order) {
  switch (order) {
    case Order::latest: return 0;
    case Order::open: return project.open_session_count;
    case Order::pages: return project.page_count;
    case Order::events: return project.observation_count;
    case Order::sessions: return project.session_count;
  }
  // A variable of this type can hold a number that none of the names has, so the function needs a
  // result after the switch too.
  return 0;
}

// The separator is added only once something stands before it: one agent gives just its label, and
// none an empty text.
std::string labels(const std::vector<AgentKind>& agents) {
  std::string labels;
  for (const AgentKind agent : agents) labels.append(labels.empty() ? "" : " · ").append(label_of(agent));
  return labels;
}

// The steps depend on their order. Mail and totals are summed over all projects first, since they
// decide whether the server counts as unused; only then is the list sorted and turned into rows.
// It uses the connection throughout, so it has to run inside a read.
Home look(db::Connection& db, const Visit& visit, const Query& query) {
  const Localizer& localizer = visit.localizer;
  std::vector<projects::Summary> known = projects::list(db, visit.reader, now_micros());
  const auto agents = sessions::agents_by_project(db, visit.reader.sessions);

  // Projects without mail have no entry; looking them up with [] further down gives them a 0.
  std::map<std::string, std::uint64_t> messages_in;  // by the project's id

  // The number of projects is taken before any filter, and is set back to 0 below if nothing has
  // been used yet.
  Home home{.project_count = known.size(), .state = query.state};
  for (const messages::Inbox& inbox : messages::waiting(db, visit.viewer)) {
    constexpr std::size_t most_named = 5;
    home.mail.total += inbox.pending;
    // This sets the number and doesn't add to it, so it expects one inbox for each project.
    messages_in[inbox.project_id] = inbox.pending;
    // The first five inboxes are named, in the order in which they come, and nothing here sorts
    // them. With seven of them more_projects ends at 2, while the total covers all seven.
    if (home.mail.projects.size() == most_named)
      ++home.mail.more_projects;
    else
      home.mail.projects.push_back({fmt::format("{}/{}", inbox.workspace, inbox.project),
                                    project_link(inbox.workspace, inbox.project), inbox.pending,
                                    home.mail.projects.empty()});
  }
  for (const projects::Summary& project : known) {
    // Takes the first project that has any activity and compares no times. It therefore relies on
    // a list that begins with the latest, and has to run before the sort below changes the order.
    if (home.last_activity.empty() && project.last_activity)
      home.last_activity = localizer.relative_time(*project.last_activity);
    home.page_count += project.page_count;
    home.session_count += project.session_count;
    home.event_count += project.observation_count;
    home.open_count += project.open_session_count;
  }
  // The server begins with a project in which nobody has worked: whoever has just installed it is welcome instead.
  if (home.page_count + home.session_count + home.event_count + home.mail.total == 0) {
    // Removes even the projects that exist, so the page gets no rows at all. A single waiting
    // message is enough to keep them.
    known.clear();
    home.project_count = 0;
  }
  // Largest count first. Equal counts keep their earlier order: open sessions of 2, 0 and 2 put
  // the third project before the second, but still behind the first.
  std::ranges::stable_sort(known, std::ranges::greater(),
                           [&](const projects::Summary& project) { return key_of(project, query.sort); });
  for (const projects::Summary& project : known) {
    // A project in which no agent has worked has no entry, and its agents stay an empty text.
    const auto at_work = agents.find(project.project_id);
    // Every project gets a row, whatever the filter says. With the state open, a project without
    // an open session is only marked as hidden, so a script can show it again without asking the
    // server.
    home.projects.push_back(
        {.workspace = project.workspace_name,
         .project = project.project_name,
         .link = project_link(project.workspace_name, project.project_name),
         .agents = at_work == agents.end() ? "" : labels(at_work->second),
         .last_activity = project.last_activity ? localizer.relative_time(*project.last_activity) : "",
         .pages = project.page_count,
         .sessions = project.session_count,
         .events = project.observation_count,
         .open_sessions = project.open_session_count,
         .messages = messages_in[project.project_id],
         .inbox_link = with_query("inbox", {{"workspace", project.workspace_name}, {"project", project.project_name}}),
         .is_hidden = query.state == State::open && project.open_session_count == 0});
  }
  return home;
}

}  // namespace

http::Response home_page(const Visit& visit) {
  const auto query = visit.query<Query>();
  Home home = visit.site.store.read([&](db::Connection& db) { return look(db, visit, query); });
  // Neither the ingest report nor the receipt takes the database, so both are fetched after the
  // read has ended.
  if (visit.is_operator) {
    const IngestReport report = visit.site.ingest.report();
    home.capture = {.accepted = report.accepted,
                    .dropped = report.dropped_by_policy,
                    .shed = report.shed_saturated,
                    .limited = report.shed_rate_limited};
    // The archive stays absent unless a receipt is found; its size is turned into a short text
    // here, so the template needs no arithmetic.
    if (const auto archive = backup::receipt(visit.site.config.data_dir))
      home.archive = {.path = archive->archive_path,
                      .size = short_byte_size_text(archive->size_bytes),
                      .made_on = archive->created_at.substr(0, 10),
                      .goes_on = archive->goes_on()};
  }
  return visit.show({.title = visit.text("web-frame-projects"), .entry = "projects"}, "web/templates/home.html",
                    home);
}

}  // namespace orvane::web
