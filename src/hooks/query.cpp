/*
 * Turns the query texts of hooks into records, and those into places, sessions and limits. The
 * fields of the place are shared: `with_place` adds them to the table of each kind of request, so
 * all of them can be asked for their `place`. The records hold the texts as sent, and the methods
 * interpret them when they are called. That is where blanks are dropped and where numbers get
 * their defaults and bounds.
 */
#include "hooks/query.h"

#include <algorithm>

#include "core/token.h"
#include "store/sessions/managed_runs.h"
#include "store/sessions/sessions.h"

namespace orvane::hooks {
namespace {

using record::defaulted;

// It has no fields of its own. It gives the place a table, so that a query about nothing else can
// be read like the others.
struct OnlyPlace : PlaceQuery {
  static const record::Table& table() {
    static const auto table = record::Table::of<OnlyPlace>("ProjectQuery", with_place({}));
    return table;
  }
};

std::string unless_blank(std::string_view text) {
  return std::string(text::is_blank(text) ? "" : text);
}

}  // namespace

work::Place PlaceQuery::place(std::string_view directory) const {
  // With project "api" from "repo-root", `folder` becomes "api" and `project` stays empty: the
  // text then gives a name, but doesn't choose a project.
  const bool is_folder = project_src == "repo-root";
  work::Place place{
      .run = Uuid::parse(managed_run),
      .directory = directory.empty() ? unless_blank(cwd) : std::string(directory),
      .workspace = unless_blank(workspace),
      .project = unless_blank(is_folder ? "" : project),
      .folder = unless_blank(is_folder ? project : ""),
      .repository = unless_blank(repository),
      .repository_id = is_token(repository_id, 64, "") ? repository_id : "",
      .origin = origin,
      .identity = accept_identity(identity, identity_src),
      .is_marked = project_src == "marker",
      .takes_repository_name = text::trim(identity_style) == "path",
  };
  // Any identity that isn't blank keeps `remote` from being looked at, even if it wasn't accepted
  // above. One made from the remote takes the repository's name, whatever `identity_style` says.
  if (const auto known = text::is_blank(identity) ? identity_of_remote(remote) : std::nullopt) {
    place.identity = accept_identity(*known, record::name(IdentitySource::git_remote));
    place.takes_repository_name = true;
  }
  // This has to follow the remote, since an identity that came from there satisfies the check
  // below too. Absent aliases end here, while an empty text still goes on to the parser and the
  // check.
  if (!aliases) return place;
  place.has_aliases = !parse_aliases(*aliases).empty();
  // They only say how the project of a repository was called before.
  const bool has_remote = place.identity && place.identity->source == IdentitySource::git_remote;
  if (place.project.empty() || !place.is_marked || !has_remote) throw AliasError();
  return place;
}

work::Place place_in(std::string_view query) { return record::from_query<OnlyPlace>(query).place(); }

// The list comes by value, so it can be extended and handed back. That of the place is built once
// and copied into it at each call.
std::vector<record::Field> with_place(std::vector<record::Field> fields) {
  using Q = PlaceQuery;
  static const std::vector<record::Field> place = {
      defaulted<&Q::cwd>("cwd"),
      defaulted<&Q::workspace>("workspace"),
      defaulted<&Q::project>("project"),
      defaulted<&Q::project_src>("project_src"),
      defaulted<&Q::identity>("identity"),
      defaulted<&Q::identity_src>("identity_src"),
      defaulted<&Q::identity_style>("identity_style"),
      defaulted<&Q::remote>("remote"),
      record::optional<&Q::aliases>("aliases"),
      defaulted<&Q::repository>("repository"),
      defaulted<&Q::repository_id>("repository_id"),
      defaulted<&Q::origin>("origin"),
      defaulted<&Q::default_global>("default_global"),
      defaulted<&Q::managed_run>("managed_run"),
  };
  fields.insert(fields.end(), place.begin(), place.end());
  return fields;
}

// `event` is the one field that a request can't leave out; the others fall back to their defaults.
const record::Table& HookQuery::table() {
  using Q = HookQuery;
  static const auto table = record::Table::of<Q>("HookQuery", with_place({
      record::required<&Q::event>("event"),
      defaulted<&Q::agent>("agent"),
      defaulted<&Q::session_id>("session_id"),
      defaulted<&Q::extension>("extension"),
      defaulted<&Q::source_event>("source_event"),
      defaulted<&Q::drop_subagent>("drop_subagent"),
      defaulted<&Q::session_origin>("session_origin"),
      defaulted<&Q::capture_assistant>("capture_assistant"),
      defaulted<&Q::ingest_key>("ingest_key"),
      defaulted<&Q::all_owners>("all_owners"),
      defaulted<&Q::auto_handoff>("auto_handoff"),
      defaulted<&Q::profile_contribute>("profile_contribute"),
      defaulted<&Q::doubtful>("doubtful"),
      defaulted<&Q::unread_answer>("unread_answer"),
      defaulted<&Q::ws_idle>("ws_idle"),
  }));
  return table;
}

// A blank id gives nothing, so that no session is looked up under an empty name.
std::optional<Uuid> ContextQuery::session(db::Connection& db, const OwnerVisibility& who) const {
  const std::string_view id = text::trim(session_id);
  return id.empty() ? std::nullopt : std::optional(sessions::id_for(db, id, who));
}

// Takes seconds and returns microseconds. A text that is no number counts as 900, and "30" is
// raised to 60. The upper bound is applied before the multiplication, so a huge number can't
// overflow there.
Micros longest_silence(std::string_view seconds) {
  constexpr std::int64_t most = managed_runs::longest_silence / micros_per_second;
  return std::clamp<std::int64_t>(read_number<std::int64_t>(seconds).value_or(900), 60, most) * micros_per_second;
}

// The switch comes first: without a truthy `briefing` the budget has no effect. Otherwise a
// missing number gives 4000, "100" gives 1500 and "50000" gives 20000.
std::optional<std::size_t> ContextQuery::brief_budget() const {
  if (!text::is_truthy(briefing)) return std::nullopt;
  return std::clamp<std::size_t>(read_number<std::size_t>(briefing_budget).value_or(4000), 1500, 20000);
}

// The result limit and the relevance are optional rather than defaulted, because for them a blank
// text means something else than an absent one.
const record::Table& ContextQuery::table() {
  using Q = ContextQuery;
  static const auto table = record::Table::of<Q>("ContextQuery", with_place({
      defaulted<&Q::agent>("agent"),
      defaulted<&Q::session_id>("session_id"),
      defaulted<&Q::briefing>("briefing"),
      defaulted<&Q::briefing_budget>("briefing_budget"),
      defaulted<&Q::profile_contribute>("profile_contribute"),
      defaulted<&Q::profile_consume>("profile_consume"),
      record::optional<&Q::default_result_limit>("default_result_limit"),
      record::optional<&Q::min_relevance>("min_relevance"),
      defaulted<&Q::profile_digest>("profile_digest"),
      defaulted<&Q::handoff>("handoff"),
      defaulted<&Q::recovery>("recovery"),
      defaulted<&Q::claim>("claim"),
      defaulted<&Q::inbox_only>("inbox_only"),
      defaulted<&Q::project_change>("project_change"),
      defaulted<&Q::auto_handoff>("auto_handoff"),
      defaulted<&Q::from_conversation>("from_conversation"),
      defaulted<&Q::checkout>("checkout"),
      defaulted<&Q::request>("request"),
      defaulted<&Q::ws_attach>("ws_attach"),
      defaulted<&Q::ws_select>("ws_select"),
      defaulted<&Q::ws_idle>("ws_idle"),
      defaulted<&Q::ws_repo_fp>("ws_repo_fp"),
      defaulted<&Q::ws_worktree_fp>("ws_worktree_fp"),
  }));
  return table;
}

}  // namespace orvane::hooks
