/*
 * Reads back the stored observations of one session, a page at a time, for an agent that names the
 * session or leaves the choice to the server. The arguments are first turned into a store query,
 * with text trimmed and matched and numbers forced into range. The session is then found by its
 * id, by "current", by the id of one of its observations, or by picking recent work of others in
 * the project. Everything that touches the store runs in a single read callback, and a refusal at
 * any step leaves as an invalid_params error. Bodies are shortened last, just before the answer is
 * built.
 */
#include <algorithm>
#include <fmt/format.h>
#include <limits>

#include "base/text.h"
#include "core/clip.h"
#include "mcp/error.h"
#include "mcp/tools.h"
#include "store/sessions/latest_work.h"
#include "store/sessions/listing.h"
#include "store/sessions/observation_listing.h"
#include "store/sessions/sessions.h"

namespace orvane::mcp {
namespace {

// Every field is optional, so a call without arguments is valid: it reads the first 20
// observations, oldest first, of a session chosen by latest_other_session.
struct ReadSessionObservationsArgs {
  std::optional<std::string> session_id;
  std::optional<std::uint64_t> limit;
  std::optional<std::uint64_t> offset;
  std::optional<std::string> order;
  std::optional<std::vector<std::string>> kinds;
  std::optional<std::string> query;
  std::optional<std::uint64_t> body_max_chars;
  std::optional<std::string> project;
  std::optional<std::string> workspace;

  static const record::Table& table() {
    using A = ReadSessionObservationsArgs;
    // Built once, on the first call, and shared by later ones; the function hands out a reference,
    // which stays valid because the table is static.
    static const auto table = record::Table::of<A>(
        "ReadSessionObservationsArgs",
        {
            record::optional<&A::session_id>("session_id")
                .says("Session id to read: the UUID from a `memory_query` raw hit,\n"
                      "`memory_briefing`'s `recent_sessions`, a session-start notice or an\n"
                      "admin session listing, or the harness's own native id (an OpenCode\n"
                      "`ses_…` id, for example), which maps to the same session. Pass\n"
                      "`\"current\"` for your own session when your client forwards its\n"
                      "lifecycle-hook session id (a session-aware bridge, OpenCode 2); otherwise\n"
                      "it is refused. Omit to read the session with the newest captured work\n"
                      "visible to you in the resolved project, ended or cut off, other than your\n"
                      "own: one in your own cwd first, then any; with no work in the last 30\n"
                      "days, the latest completed session."),
            record::optional<&A::limit>("limit").count().says(
                "Maximum observations per call (default 20, max 200)."),
            record::optional<&A::offset>("offset").count().says(
                "Observations to skip before the first returned one (default 0).\n"
                "Combine with `total` from a previous response to page."),
            record::optional<&A::order>("order").says(
                "`asc` (capture order, default) or `desc` (newest first)."),
            record::optional<&A::kinds>("kinds").says(
                "Keep only these observation kinds, e.g. `[\"user-prompt\", \"stop\"]`.\n"
                "Known kinds: `session-start`, `user-prompt`, `pre-tool-use`,\n"
                "`post-tool-use`, `pre-compact`, `post-compaction`, `notification`,\n"
                "`stop`, `session-end`, `other`. Omit to keep every kind."),
            record::optional<&A::query>("query").says(
                "Optional full-text query over observation titles and bodies,\n"
                "restricted to this session. Omit to list the session in order."),
            record::optional<&A::body_max_chars>("body_max_chars")
                .count()
                .says("Cap each returned body at this many characters (default 1000, min\n"
                      "200, max 16384). Longer bodies end with a visible truncation marker."),
            record::optional<&A::project>("project").says(
                "Project the session belongs to. Session-aware clients may omit it for\n"
                "the current project. Static MCP clients must pass it together with\n"
                "`workspace` for every project-scoped call."),
            record::optional<&A::workspace>("workspace")
                .says("Workspace to read together with `project`. Session-aware clients may omit\n"
                      "both for the current project; static MCP clients must pass both."),
        });
    return table;
  }
};

// Blank text means the default, which is why query_of can pass "" for a missing argument. Case and
// outer spaces don't matter: " DESC " gives newest_first, while "descending" matches neither word
// and is refused.
observations::Order order_of(std::string_view text) {
  const std::string_view order = text::trim(text);
  if (order.empty() || text::equal_ignoring_ascii_case(order, "asc"))
    return observations::Order::oldest_first;
  if (text::equal_ignoring_ascii_case(order, "desc")) return observations::Order::newest_first;
  throw Error(Error::invalid_params,
              fmt::format("unknown order {}: pass \"asc\" or \"desc\"", text::quoted(order)));
}

// A name must pass two tests: it has to be a known HookEvent, and stored_kind must give that same
// name back. An event that is stored under another name is therefore refused here, although
// record::find knows it.
HookEvent kind_of(std::string_view text) {
  const std::string_view name = text::trim(text);
  const auto kind = record::find<HookEvent>(name);
  if (kind && observations::stored_kind(*kind) == record::name(*kind)) return *kind;
  throw Error(Error::invalid_params, fmt::format("unknown observation kind: {}; there are user-prompt, stop, pre-tool-use, "
                          "post-tool-use, session-start and session-end, among others", name));
}

observations::Query query_of(const ReadSessionObservationsArgs& args) {
  // Caps the unsigned arguments before they become signed. Without it a limit of 2^64-1 would turn
  // into -1 and be clamped to 1; with it the value becomes 2^63-1 and then 200. A limit of 0 is
  // raised to 1, and an offset has no other upper bound than this one.
  constexpr std::uint64_t most = std::numeric_limits<std::int64_t>::max();
  observations::Query query{
      .text = args.query,
      .order = order_of(args.order.value_or("")),
      .limit = std::clamp<std::int64_t>(std::min(args.limit.value_or(20), most), 1, 200),
      .offset = static_cast<std::int64_t>(std::min(args.offset.value_or(0), most))};
  // One unknown kind refuses the whole call instead of being dropped. A missing list leaves
  // query.kinds empty, just as an empty list does.
  for (const std::string& kind : args.kinds.value_or(std::vector<std::string>()))
    query.kinds.push_back(kind_of(kind));
  return query;
}

// Where somebody most likely wants to go on.
std::optional<Uuid> latest_other_session(db::Connection& db, const Scope& project,
                                         const OwnerVisibility& viewer,
                                         const std::optional<Uuid>& own) {
  // The caller's own session is looked up for its directory alone. If the caller has no known
  // session, or it isn't in the store, the directory test below is skipped and the first activity
  // wins.
  const auto self = own ? sessions::find(db, *own) : std::nullopt;
  std::optional<Uuid> latest;
  for (const sessions::Activity& activity : sessions::recently_active(
           db, project, viewer, now_micros() - sessions::recent_activity, 16)) {
    // Compares with an optional: when own is empty this is never equal, so nothing is skipped.
    if (activity.session == own) continue;
    // A session in the caller's directory ends the search at once, even if another was met
    // earlier. With activities A (elsewhere), B (same directory), C, the result is B; without B it
    // would be A, since latest keeps the first one met. The result thus depends on the order that
    // recently_active delivers.
    if (self && self->directory && activity.directory == self->directory) return activity.session;
    if (!latest) latest = activity.session;
  }
  // Reached without a directory match. Only if the loop found no other session at all does the
  // latest ended one count, and that may be absent too, so callers must handle an empty result.
  return latest ? latest : sessions::latest_ended(db, project, viewer);
}

// What the call names, if anything: the agent's own id of a session, or ours.
std::string asked_session(const ReadSessionObservationsArgs& args, const ToolContext& context) {
  // An empty result means that no session was named, and read_observations relies on that to
  // choose one itself. Text other than "current" is passed on unchecked, because it may be a
  // harness's own id and not a UUID.
  const std::string asked = given(args.session_id).value_or("");
  if (!text::equal_ignoring_ascii_case(asked, "current")) return asked;
  if (const auto& own = context.caller.actor.session_id) return *own;
  throw Error(Error::invalid_params,
              "session_id \"current\" needs the session this client runs in, and the request does "
              "not carry it: pass the session id shown in the post-compaction anchor, or omit "
              "session_id and confirm the returned session's prompts match this conversation "
              "before trusting them");
}

// Agents know the ids of sessions that worked in other projects.
std::string place_elsewhere(db::Connection& db, const Uuid& id, const ToolContext& context) {
  // Gives the tail of the "not found" message. An unknown session, one whose owner the reader may
  // not see, and one in a project the viewer may not read all give the same empty text, so the
  // message doesn't tell these cases apart. The lookup goes by id alone, without the current
  // project, since the session is expected to lie outside it.
  const auto session = sessions::find(db, id);
  if (!session || !is_visible(session->owner, context.reader().sessions) ||
      access::denial(db, context.viewer, session->scope.project, Access::read))
    return "";
  const auto project = projects::require(db, session->scope);
  return fmt::format("; it worked in workspace \"{}\", project \"{}\"", project.workspace_name, project.name);
}

json::Value read_observations(const ReadSessionObservationsArgs& args, ToolContext& context) {
  const OwnerVisibility viewer = context.reader().sessions;
  // The scope, the session and its observations are all read through this one connection. The
  // arguments are checked in here too, after the scope, so a bad project is reported before a bad
  // order or kind.
  return context.store.read([&](db::Connection& db) -> json::Value {
    const ResolvedScope scope = scope_to_read(db, args, context);
    const observations::Query query = query_of(args);
    const std::string asked = asked_session(args, context);
    auto id = asked.empty()
                        ? latest_other_session(db, scope.ids, viewer, context.own_session(db))
                        : sessions::id_for(db, asked, viewer);
    if (!id) {
      throw Error(
          Error::invalid_params,
          fmt::format("no other session in {}; pass session_id to read one", scope.label()));
    }
    // Looks only within the resolved project and what the viewer may see, so an id that exists in
    // another project comes back empty here and goes on to the fallback below.
    auto session = sessions::entry(db, scope.ids, viewer, *id);
    // memory_query gives observations that no page tells of yet.
    const auto hit = session ? std::nullopt : Uuid::parse(asked);
    // Tries the given id as that of an observation. The session found this way passes through the
    // same scoped lookup as before, so an observation id opens nothing that its session's id would
    // not. id is replaced as well, because both the listing and the error message below use it.
    if (const auto found = hit ? observations::session_of(db, *hit) : std::nullopt) {
      id = found;
      session = sessions::entry(db, scope.ids, viewer, *id);
    }
    if (!session) {
      throw Error(Error::invalid_params,
                  fmt::format("session {} not found in {}{}", asked, scope.label(), place_elsewhere(db, *id, context)));
    }

    observations::Page page = observations::list(db, {*id, scope.ids}, query,
                                                 stopwords(context.config.search.fts.stopwords));
    // Out-of-range values are moved to the nearest bound and not refused: 50 becomes 200 and 20000
    // becomes 16384.
    const std::uint64_t body_chars =
        std::clamp<std::uint64_t>(args.body_max_chars.value_or(1000), 200, 16'384);
    // Clips the entries in place, so it has to come before they are turned into JSON in the
    // answer.
    for (observations::Entry& entry : page.entries)
      entry.body = clip(entry.body, body_chars, "body");
    const bool is_ascending = query.order == observations::Order::oldest_first;
    // offset, limit and body_max_chars are the values in effect, not those asked for. A caller who
    // asked for 500 sees a limit of 200 and has to page on by 200, or observations would be
    // skipped.
    return {{"session", record::to_json(*session)},
            {"observations", record::to_json(page.entries)},
            {"total", page.total},
            {"offset", query.offset},
            {"limit", query.limit},
            {"order", is_ascending ? "asc" : "desc"},
            {"elided_other_scope", page.elsewhere},
            {"body_max_chars", body_chars}};
  });
}

}  // namespace

Tool memory_read_session_observations() {
  return Tool::of<ReadSessionObservationsArgs>(
      "memory_read_session_observations", "Read session observations", reads, read_observations);
}

}  // namespace orvane::mcp
