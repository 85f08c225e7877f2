/*
 * Builds the page that shows the mail of one project beside a list of the viewer's inboxes.
 * inbox_page reads the query, and look then gathers what the page needs in one read of the store:
 * first the inboxes, because chosen falls back on them when the query names no project, then the
 * agents, the messages and the count of held ones. The links to other boxes, states and pages go
 * through link, which carries the choice of project and state from one request to the next. With
 * no project to show, the page still appears, with empty names and no messages.
 */
#include "store/sessions/agents.h"
#include "store/sessions/messages.h"
#include "web/frame/links.h"
#include "web/pages/pages.h"

namespace orvane::web {
namespace {

using messages::Box;

// look fetches one message more than this, to learn whether an older page exists.
constexpr std::int64_t page_size = 50;

struct Query {
  std::string workspace;
  std::string project;
  std::string agent;  // to write to
  std::uint64_t offset = 0;
  Box box = Box::inbox;
  std::optional<std::string> state;  // empty for all

  static const record::Table& table() {
    using Q = Query;
    static const auto table = record::Table::of<Q>(
        "InboxQuery", {record::defaulted<&Q::workspace>("workspace"), record::defaulted<&Q::project>("project"),
                       record::defaulted<&Q::agent>("agent"), record::defaulted<&Q::offset>("offset"),
                       record::defaulted<&Q::box>("box"), record::optional<&Q::state>("state")});
    return table;
  }

  // Without a choice, what waits for agents and all that was sent.
  std::optional<messages::State> wanted_state() const {
    if (!state) return box == Box::inbox ? std::optional(messages::State::pending) : std::nullopt;
    // An empty state asks for all, while a missing one takes the default above. In the inbox the
    // two differ: empty shows mail of every state, missing only what is pending.
    return state->empty() ? std::nullopt : std::optional(record::parse<messages::State>(*state));
  }
};

struct Found {
  std::vector<messages::Inbox> inboxes;
  std::optional<ResolvedScope> project;  // whose mail is shown
  json::Array agents;
  bool has_agents = false;  // in that project
  json::Array messages;
  bool has_more = false;
  std::uint64_t held = 0;
};

std::optional<ResolvedScope> chosen(db::Connection& db, const Visit& visit, const Query& query,
                                    const std::vector<messages::Inbox>& inboxes) {
  // One name without the other is refused, so below this line a project that is given has its
  // workspace too.
  if (query.workspace.empty() != query.project.empty()) throw record::Error("Select both workspace and project.");
  if (!query.project.empty()) return visit.project(db, query.workspace, query.project);
  if (inboxes.empty()) return std::nullopt;
  // Without a choice, the first inbox with pending mail wins, or simply the first where none has
  // any. With pending counts of 0, 3 and 5 the second is shown, not the fullest.
  const auto waiting = std::ranges::find_if(inboxes, [](const messages::Inbox& inbox) { return inbox.pending > 0; });
  const messages::Inbox& first = waiting == inboxes.end() ? inboxes.front() : *waiting;
  return visit.project(db, first.workspace, first.project);
}

json::Object row(db::Connection& db, const Visit& visit, const messages::Message& message) {
  // A missing subject and an empty one are treated alike: the title falls back on a text for
  // untitled messages, while the subject itself stays empty.
  const std::string subject = message.subject.value_or("");
  const std::string_view state = record::name(message.state);
  // A creation time that cannot be parsed becomes 0, so that one odd message does not keep the
  // others from being shown.
  return {{"id", message.id},
          {"subject", subject},
          {"title", subject.empty() ? visit.text("web-inbox-untitled") : subject},
          {"body", message.body},
          {"from", visit.named_project(db, message.from_project_id, message.from)},
          {"to", visit.named_project(db, message.to_project_id, message.to)},
          {"agent", message.to_agent ? std::string(label_of(parse_agent_kind(*message.to_agent))) : visit.text("web-inbox-any-agent")},
          {"state", state},
          {"state_label", visit.text(fmt::format("web-inbox-{}", state))},
          {"created", visit.time(parse_rfc3339(message.created_at).value_or(0))}};
}

Found look(db::Connection& db, const Visit& visit, const Query& query) {
  Found found{.inboxes = messages::inboxes(db, visit.viewer)};
  // Needs the inboxes from the line above, as they decide the project when the query does not.
  found.project = chosen(db, visit, query, found.inboxes);
  // Whoever may write to a project may choose among all agents that work there.
  const auto agents = sessions::agents_by_project(db, {.sees_all = true});
  for (const messages::Inbox& inbox : found.inboxes) {
    const auto known = agents.find(inbox.project_id);
    // A project without known agents adds nothing to choose from and leaves has_agents as it was.
    if (known == agents.end()) continue;
    const bool is_here = found.project && found.project->ids.project.text() == inbox.project_id;
    // Joined with "or", since a later inbox of another project must not undo what the chosen one
    // has set.
    found.has_agents |= is_here;
    // The agents of the other inboxes are listed as well, told apart by is_here. The same agent
    // may work in several projects, so is_chosen asks for the right project besides the right
    // name.
    for (const AgentKind agent : known->second)
      found.agents.push_back({{"workspace", inbox.workspace},
                              {"project", inbox.project},
                              {"name", record::name(agent)},
                              {"label", label_of(agent)},
                              {"is_here", is_here},
                              {"is_chosen", is_here && record::name(agent) == query.agent}});
  }
  if (!found.project) return found;
  const Scope& project = found.project->ids;
  // The offset is unsigned in the query but signed for the store. It is capped at INT64_MAX first,
  // as a larger value would turn negative in the cast.
  const auto mail = messages::latest(db, project, query.box, query.wanted_state(), page_size + 1,
                                     static_cast<std::int64_t>(std::min<std::uint64_t>(query.offset, INT64_MAX)));
  for (const messages::Message& message : mail) {
    // Of 51 messages, the 50th still finds 49 rows and is added; the 51st finds 50, sets has_more
    // and is left out. With exactly 50 messages has_more stays false.
    found.has_more = std::ssize(found.messages) == page_size;
    if (!found.has_more) found.messages.push_back(row(db, visit, message));
  }
  // Counted for the inbox only; in the outbox held stays 0.
  if (query.box == Box::inbox) found.held = messages::count(db, project, messages::State::editing);
  return found;
}

// Writes the state even when it is empty, because Query reads an empty state as all and a missing
// one as the default of the box.
std::string link(std::string_view workspace, std::string_view project, Box box, std::string_view state,
                 std::uint64_t offset = 0) {
  return fmt::format("{}&offset={}&state={}",
                     with_query("inbox", {{"workspace", std::string(workspace)},
                                          {"project", std::string(project)},
                                          {"box", std::string(record::name(box))}}),
                     offset, state);
}

}  // namespace

http::Response inbox_page(const Visit& visit) {
  const auto query = visit.query<Query>();
  const auto state = query.wanted_state();
  // Empty when all states are shown, which is also how link passes that choice on.
  const std::string_view state_name = state ? record::name(*state) : "";
  Found found = visit.site.store.read([&](db::Connection& db) { return look(db, visit, query); });
  const std::string workspace = found.project ? found.project->workspace : "";
  const std::string project = found.project ? found.project->project : "";

  json::Array inboxes;
  std::uint64_t pending = 0, waiting = 0;
  // pending adds up messages and waiting counts projects: inboxes with 0, 3 and 5 pending give 8
  // and 2.
  for (const messages::Inbox& inbox : found.inboxes) {
    pending += inbox.pending;
    waiting += inbox.pending > 0;
    inboxes.push_back({{"workspace", inbox.workspace},
                       {"project", inbox.project},
                       {"link", link(inbox.workspace, inbox.project, Box::inbox, record::name(messages::State::pending))},
                       {"pending", inbox.pending},
                       {"is_here", inbox.workspace == workspace && inbox.project == project}});
  }
  json::Array states;
  for (const record::Name& one : names_of(messages::State{}).all())
    states.push_back({{"name", one.name},
                      {"label", visit.text(fmt::format("web-inbox-{}", one.name))},
                      {"is_chosen", one.name == state_name}});
  // Changes the offset alone; project, box and state stay as they are now.
  const auto page_at = [&](std::uint64_t offset) { return link(workspace, project, query.box, state_name, offset); };
  // The newer link steps back by a page but not below 0: from offset 120 it leads to 70, from 30
  // to 0. The offset is unsigned, so taking 50 from 30 without the minimum would wrap to a huge
  // number.
  return visit.show(
      {.title = visit.text("web-frame-inbox"), .entry = "inbox", .workspace = workspace, .project = project},
      "web/templates/inbox.html",
      {{"workspace", workspace},
       {"project", project},
       {"project_link", project_link(workspace, project)},
       {"inboxes", std::move(inboxes)},
       {"pending", pending},
       {"waiting_projects", waiting},
       {"is_inbox", query.box == Box::inbox},
       {"box", record::name(query.box)},
       {"state", state_name},
       {"states", std::move(states)},
       {"inbox_link", link(workspace, project, Box::inbox, state_name)},
       {"outbox_link", link(workspace, project, Box::outbox, state_name)},
       {"held", found.held},
       {"held_link", link(workspace, project, Box::inbox, record::name(messages::State::editing))},
       {"messages", std::move(found.messages)},
       {"newer_link", query.offset > 0 ? page_at(query.offset - std::min<std::uint64_t>(query.offset, page_size)) : ""},
       {"older_link", found.has_more ? page_at(query.offset + page_size) : ""},
       {"agents", std::move(found.agents)},
       {"has_agents", found.has_agents},
       {"needs_token", visit.may_only_read()},
       {"protocol_errors", visit.localizer.protocol_errors_js()}});
}

}  // namespace orvane::web
