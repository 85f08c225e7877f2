/*
 * Reads what a project holds for one reader: counts, activity, lists of pages and the result of
 * the last lint. Each free function makes a `Snapshot`, which first settles the time and whether
 * any session is hidden from the reader, and then answers with one query or several. The
 * statements number their parameters: the project's two ids come first, then what the query adds,
 * so a condition is told the number at which its own values begin. `ProjectSnapshot::add` joins
 * the snapshots of several projects into one, and the `table` functions name the fields of the
 * records.
 */
#include "store/search/project_snapshot.h"

#include <algorithm>
#include <fmt/format.h>
#include <limits>

#include "store/pages/conditions.h"
#include "store/pages/pages.h"

namespace orvane {
namespace {

using record::optional;
using record::required;

// The least value there is: with `> ever` the statements that ask for a time also serve for all
// time.
constexpr Micros ever = std::numeric_limits<Micros>::min();
constexpr std::string_view lint_report = "_lint/report.md";

// Keeps references to the connection, the project and the reader, so it must not outlive them. The
// functions below use it only within one call.
class Snapshot {
 public:
  // Looks for one session, in whatever project, that this reader may not see. IS NOT TRUE also
  // finds those for which the condition is null; a plain NOT would be null as well and pass them
  // over. The answer decides how observations are counted, and is asked for only once.
  Snapshot(db::Connection& db, const Scope& project, const Reader& reader)
      : db_(db),
        project_(project),
        reader_(reader),
        hides_sessions_(db.value<bool>(
            fmt::format("SELECT EXISTS (SELECT 1 FROM sessions WHERE {} IS NOT TRUE)",
                        visible_to_owner("actor_user", 1)),
            reader.sessions.sees_all, reader.sessions.owner)) {}

  // Binds the workspace as ?1 and the project as ?2, so `values` begin at ?3. SQLite counts
  // parameters up to the highest number, so a statement that names only ?2 still takes both.
  template <class... Values>
  std::uint64_t count(std::string_view sql, const Values&... values) const {
    return db_.value<std::uint64_t>(sql, project_.workspace, project_.project, values...);
  }

  // The time is ?3, and the condition takes ?4 and ?5. A session that started exactly at `since`
  // is not counted.
  std::uint64_t sessions(Micros since) const {
    static const std::string statement = fmt::format(
        "SELECT COUNT(*) FROM sessions WHERE workspace_id = ?1 AND project_id = ?2"
        " AND started_at > ?3 AND {}",
        visible_to_owner("actor_user", 4));
    return count(statement, since, reader_.sessions.sees_all, reader_.sessions.owner);
  }

  std::uint64_t observations(std::optional<Micros> since = {}) const {
    // Only its session tells whose an observation is. Where that matters, it counts in the project
    // in which the session began, and need not be looked at itself.
    static const std::string visible = fmt::format(
        "SELECT COUNT(*) FROM sessions s CROSS JOIN observations o ON o.session_id = s.id"
        " WHERE s.workspace_id = ?1 AND s.project_id = ?2 AND o.created_at > ?3 AND {}",
        visible_to_owner("s.actor_user", 4));
    // One hidden session is enough for the join, even when it belongs to another project. CROSS
    // JOIN makes SQLite begin with the project's sessions and look up the observations of each.
    if (hides_sessions_)
      return count(visible, since.value_or(ever), reader_.sessions.sees_all, reader_.sessions.owner);
    // A project's id says its workspace too, and the index of that alone is half as long.
    if (!since) return count("SELECT COUNT(*) FROM observations WHERE project_id = ?2");
    return count("SELECT COUNT(*) FROM observations WHERE workspace_id = ?1 AND project_id = ?2"
                 " AND created_at > ?3",
                 *since);
  }

  // For a reader from whom sessions are hidden, it takes the last observation of each visible
  // session, then the latest of those. Sessions without observations give null, which MAX passes
  // over. When nothing is left the result is null, and the function returns nothing.
  std::optional<std::string> last_observation_at() const {
    static const std::string visible = fmt::format(
        "SELECT MAX((SELECT MAX(created_at) FROM observations WHERE session_id = s.id))"
        " FROM sessions s WHERE s.workspace_id = ?1 AND s.project_id = ?2 AND {}",
        visible_to_owner("s.actor_user", 3));
    const auto last =
        hides_sessions_
            ? db_.value<std::optional<Micros>>(visible, project_.workspace, project_.project,
                                               reader_.sessions.sees_all, reader_.sessions.owner)
            : db_.value<std::optional<Micros>>(
                  "SELECT MAX(created_at) FROM observations WHERE workspace_id = ?1"
                  " AND project_id = ?2",
                  project_.workspace, project_.project);
    return last ? std::optional(rfc3339(*last)) : std::nullopt;
  }

  // `live` needs the time as ?3 and `visible` the three values of the reader as ?4 to ?6, which
  // leaves ?7 for `since`. A change in how many values a condition takes moves all numbers after
  // it.
  std::uint64_t pages_updated(Micros since) const {
    static const std::string statement = fmt::format(
        "SELECT COUNT(*) FROM pages pg WHERE pg.workspace_id = ?1 AND pg.project_id = ?2 AND {}"
        " AND {} AND pg.updated_at > ?7",
        pages::live("pg", 3), pages::visible("pg", 4));
    return count(statement, now, reader_.own_slots, reader_.sessions.sees_all, reader_.sessions.owner, since);
  }

  statistics::Counts counts() const {
    // Goes without `live`, so it also counts the pages that this condition keeps out of
    // `pages_latest`. No time is bound then, and `visible` begins at ?3 instead of ?4.
    static const std::string versions = fmt::format(
        "SELECT COUNT(*) FROM pages pg WHERE pg.workspace_id = ?1 AND pg.project_id = ?2 AND {}",
        pages::visible("pg", 3));
    // The index tells all that is asked of a page. Left alone, SQLite may read every page's row.
    static const std::string evidence = fmt::format(
        "SELECT COUNT(*) FROM pages pg INDEXED BY idx_pages_project"
        " CROSS JOIN page_evidence ON page_id = pg.id WHERE pg.project_id = ?2 AND {}",
        pages::visible("pg", 3));
    // Both statements take the reader's values from ?3 on. The one for evidence names its index,
    // and SQLite refuses such a statement when the index is missing, so whoever renames or removes
    // `idx_pages_project` has to change it too.
    const auto pages = [&](const std::string& statement) {
      return count(statement, reader_.own_slots, reader_.sessions.sees_all, reader_.sessions.owner);
    };
    return {.pages_latest = pages_updated(ever),
            .pages_all = pages(versions),
            .sessions = sessions(ever),
            .observations = observations(),
            .evidence_rows = pages(evidence)};
  }

  ProjectActivity activity(std::uint32_t days) const {
    // Reckoned from the one `now`, so the windows of 7 and of 30 days end at the same moment, and
    // the shorter lies within the longer.
    const Micros since = now - days * micros_per_day;
    return {.days = days,
            .sessions = sessions(since),
            .observations = observations(since),
            .pages_updated = pages_updated(since)};
  }

  // `which` is a condition for pages `pg`, and their order.
  std::vector<SnapshotPage> list(std::string_view which, std::int64_t limit = -1) const {
    // `which` becomes part of the statement and is not bound, so it has to be SQL written in this
    // code, not a value from elsewhere. It stands last before LIMIT, which lets it end with an
    // ORDER BY. SQLite takes the limit of -1 as none.
    const std::string statement = fmt::format(
        "SELECT pg.path, pg.title, pg.kind, pg.updated_at FROM pages pg WHERE pg.workspace_id = ?1"
        " AND pg.project_id = ?2 AND {} AND {} AND {} LIMIT ?7",
        pages::live("pg", 3), pages::visible("pg", 4), which);
    std::vector<SnapshotPage> pages;
    for (const db::Row& row : db_.query(statement, project_.workspace, project_.project, now,
                                        reader_.own_slots, reader_.sessions.sees_all,
                                        reader_.sessions.owner, limit)) {
      pages.push_back({row.get<std::string>(0), row.get<std::string>(1), row.get<std::string>(2),
                       rfc3339(row.get<Micros>(3))});
    }
    return pages;
  }

  std::vector<SnapshotPage> recent(std::uint64_t count) const {
    // The 1 is a condition that holds for each row, since `list` puts an AND before it. A count of
    // 0 becomes 1 and one of 500 becomes 100. The clamp comes before the cast: a huge count could
    // otherwise turn negative, which means no limit.
    return list("1 ORDER BY pg.updated_at DESC",
                static_cast<std::int64_t>(std::clamp<std::uint64_t>(count, 1, 100)));
  }

  std::vector<SettledPage> settled() const {
    // ORDER BY 4 is the fourth column, the count of evidence, so the best supported rules and
    // decisions come first, and of equal ones the last updated. Those that `replaced` matches are
    // left out before the eight are chosen.
    static const std::string statement = fmt::format(
        "SELECT pg.path, pg.title, pg.kind, (SELECT COUNT(*) FROM page_evidence WHERE page_id = pg.id)"
        " FROM pages pg WHERE pg.workspace_id = ?1 AND pg.project_id = ?2 AND {} AND {}"
        " AND pg.kind IN ('rule', 'decision') AND NOT {} ORDER BY 4 DESC, pg.updated_at DESC LIMIT 8",
        pages::live("pg", 3), pages::visible("pg", 4), pages::replaced("pg"));
    std::vector<SettledPage> pages;
    for (const db::Row& row : db_.query(statement, project_.workspace, project_.project, now,
                                        reader_.own_slots, reader_.sessions.sees_all,
                                        reader_.sessions.owner)) {
      pages.push_back({row.get<std::string>(0), row.get<std::string>(1), row.get<std::string>(2),
                       row.get<std::uint32_t>(3)});
    }
    return pages;
  }

  // How many other projects have pages at the other end of this project's links. Such links say the
  // other project's name, and few do.
  std::uint64_t linked_projects(std::string_view own_end, std::string_view other_end) const {
    // The two column names give the direction: with `to_page_id` as the own end, it counts
    // projects that link to this one, and the other way round those that it links to. Three links
    // from two pages of the same project count once. Both pages must be live and visible, and the
    // other project readable. Both ends share their parameters, ?3 for the time and ?4 to ?6 for
    // the reader, so each value is bound once.
    const std::string statement = fmt::format(
        "SELECT COUNT(DISTINCT other.project_id) FROM links l INDEXED BY idx_links_scope"
        " CROSS JOIN pages own ON own.id = l.{} CROSS JOIN pages other ON other.id = l.{}"
        " WHERE l.to_project IS NOT NULL AND own.workspace_id = ?1 AND own.project_id = ?2"
        " AND other.project_id <> ?2 AND {} AND {} AND {} AND {} AND {}",
        own_end, other_end, pages::live("own", 3), pages::live("other", 3),
        pages::visible("own", 4), pages::visible("other", 4), access::readable("other.project_id", 7));
    return count(statement, now, reader_.own_slots, reader_.sessions.sees_all, reader_.sessions.owner,
                 reader_.viewer.is_unrestricted, reader_.viewer.person());
  }

  std::optional<LintSummary> lint() const {
    // The summary is read from the frontmatter of the report's page, not from its text. A report
    // that is missing or expired gives nothing, as does one without both numbers.
    const auto report = pages::latest(db_, project_, lint_report);
    if (!report || report->is_expired(now)) return std::nullopt;
    const auto number = [&](std::string_view name) -> std::optional<std::uint64_t> {
      const json::Value* value = json::find(report->frontmatter, name);
      if (!value || !value->is_number()) return std::nullopt;
      boost::system::error_code error;
      // With `error` given, a number that does not fit, such as -1 or 2.5, is reported there and
      // not thrown, and then counts as missing.
      const auto read = value->to_number<std::uint64_t>(error);
      return error ? std::nullopt : std::optional(read);
    };
    const auto warnings = number("warnings");
    const auto findings = number("findings");
    if (!warnings || !findings) return std::nullopt;
    LintSummary summary{.report_path = std::string(lint_report),
                        .updated_at = rfc3339(*db_.one<Micros>(
                            "SELECT updated_at FROM pages WHERE id = ?1", report->id)),
                        .warnings = *warnings,
                        .findings = *findings};
    // The list may be missing: the summary is then given without pages. Entries that are no text,
    // or belong to others, are passed over and take none of the five places: when the first two of
    // seven are hidden, the other five are named. The size is tested before the database is asked,
    // so after the fifth there are no more queries. `warnings` still counts all.
    const json::Value* pages = json::find(report->frontmatter, "warning_pages");
    if (pages && pages->is_array()) {
      for (const json::Value& page : pages->get_array())
        if (page.is_string() && summary.warning_pages.size() < 5 &&
            !pages::belongs_to_others(db_, project_, page.get_string(), reader_))
          summary.warning_pages.emplace_back(page.get_string());
    }
    return summary;
  }

  // Taken once, so that all answers of one `Snapshot` agree on what has expired and where a window
  // begins.
  const Micros now = now_micros();

 private:
  db::Connection& db_;
  const Scope& project_;
  const Reader& reader_;
  const bool hides_sessions_;
};

}  // namespace

statistics::Counts project_counts(db::Connection& db, const Scope& project, const Reader& reader) {
  return Snapshot(db, project, reader).counts();
}

std::vector<SnapshotPage> recent_pages(db::Connection& db, const Scope& project,
                                       const Reader& reader, std::uint64_t count) {
  return Snapshot(db, project, reader).recent(count);
}

std::optional<LintSummary> lint_summary(db::Connection& db, const Scope& project,
                                        const Reader& reader) {
  return Snapshot(db, project, reader).lint();
}

// Without an agent ?3 is null, and all pending messages of the project count. With one, those for
// this agent count and those that name none, but not those for another.
std::uint64_t pending_messages(db::Connection& db, const Scope& project,
                               std::optional<AgentKind> agent) {
  return db.value<std::uint64_t>(
      "SELECT COUNT(*) FROM agent_messages WHERE to_workspace_id = ?1 AND to_project_id = ?2"
      " AND state = 'pending' AND (?3 IS NULL OR to_agent IS NULL OR to_agent = ?3)",
      project.workspace, project.project, agent ? std::optional(record::name(*agent)) : std::nullopt);
}

std::vector<SettledPage> settled_pages(db::Connection& db, const Scope& project,
                                       const Reader& reader) {
  return Snapshot(db, project, reader).settled();
}

ProjectSnapshot ProjectSnapshot::read(db::Connection& db, const Scope& project,
                                      const Reader& reader, std::uint64_t recent_pages) {
  // The reader's two values follow the project's ids as ?3 and ?4, in the order in which `count`
  // gets them below.
  static const std::string open_handoffs = fmt::format(
      "SELECT COUNT(*) FROM handoffs WHERE workspace_id = ?1 AND project_id = ?2"
      " AND state = 'open' AND {}",
      visible_to_owner("owner_user", 3));
  const Snapshot snapshot(db, project, reader);
  // Each value has its own query, so they show one state of the database when the caller has a
  // transaction open around them. The lists are ordered here as `add` expects them. `rules` and
  // `slots` have no limit, and `pinned` ends after ten. `settled` keeps its default: that list
  // comes from `settled_pages`.
  return {
      .counts = snapshot.counts(),
      .activity_7d = snapshot.activity(7),
      .activity_30d = snapshot.activity(30),
      .last_observation_at = snapshot.last_observation_at(),
      .pending_handoff_count =
          snapshot.count(open_handoffs, reader.sessions.sees_all, reader.sessions.owner),
      .pending_message_count = pending_messages(db, project),
      .rules = snapshot.list("pg.path GLOB '_rules/*' ORDER BY pg.updated_at DESC"),
      .slots = snapshot.list("pg.path GLOB '_slots/*' ORDER BY pg.path"),
      .recent_pages = snapshot.recent(recent_pages),
      .cross_project_dependents = snapshot.linked_projects("to_page_id", "from_page_id"),
      .cross_project_dependencies = snapshot.linked_projects("from_page_id", "to_page_id"),
      .pinned = snapshot.list(
          fmt::format("pg.pinned = 1 AND NOT {} ORDER BY pg.updated_at DESC", pages::replaced("pg")), 10),
      .lint = snapshot.lint()};
}

void ProjectSnapshot::add(ProjectSnapshot other, std::uint64_t most_recent) {
  counts.pages_latest += other.counts.pages_latest;
  counts.pages_all += other.counts.pages_all;
  counts.sessions += other.counts.sessions;
  counts.observations += other.counts.observations;
  counts.evidence_rows += other.counts.evidence_rows;
  // `days` is not added, as both sides cover the same window: 7 days joined with 7 days are still
  // 7.
  const auto add_activity = [](ProjectActivity& all, const ProjectActivity& more) {
    all.sessions += more.sessions;
    all.observations += more.observations;
    all.pages_updated += more.pages_updated;
  };
  add_activity(activity_7d, other.activity_7d);
  add_activity(activity_30d, other.activity_30d);
  // An empty optional is less than any value, so a project without observations does not hide the
  // time of the other. The times are compared as text, which gives their order as long as
  // `rfc3339` writes all of them in one form.
  last_observation_at = std::max(last_observation_at, other.last_observation_at);
  pending_handoff_count += other.pending_handoff_count;
  pending_message_count += other.pending_message_count;
  cross_project_dependents += other.cross_project_dependents;
  cross_project_dependencies += other.cross_project_dependencies;
  // Appends `more`, whose strings are moved out, and merges the two halves in place. `insert`
  // returns where the second half begins. Both must already be sorted by the same order and key:
  // {9, 5} and {7} become {9, 7, 5}, but unsorted halves would give no order at all. Whoever
  // changes an ORDER BY in `read` has to change the matching call below.
  const auto join = [](std::vector<SnapshotPage>& all, std::vector<SnapshotPage>& more, const auto& order, auto key) {
    const auto middle = all.insert(all.end(), std::move_iterator(more.begin()), std::move_iterator(more.end()));
    std::ranges::inplace_merge(all, middle, order, key);
  };
  const auto latest_first = std::ranges::greater();
  join(rules, other.rules, latest_first, &SnapshotPage::updated_at);
  join(slots, other.slots, std::ranges::less(), &SnapshotPage::path);
  join(recent_pages, other.recent_pages, latest_first, &SnapshotPage::updated_at);
  join(pinned, other.pinned, latest_first, &SnapshotPage::updated_at);
  // Cut only after the merge, since the latest pages may come from either side. Without the test,
  // a shorter list would be filled up with empty pages. `pinned` is not cut and may have ten from
  // each project.
  if (recent_pages.size() > most_recent) recent_pages.resize(most_recent);
  // A report belongs to one project, and its path and numbers would not say to which.
  lint.reset();
}

// Built at the first call and kept until the program ends, so the reference stays good; C++ lets
// only one thread build it. The same holds for the tables below. The record's name differs from
// that of the type here.
const record::Table& ProjectActivity::table() {
  using A = ProjectActivity;
  static const auto table =
      record::Table::of<A>("ActivityWindow", {
                                                 required<&A::days>("days"),
                                                 required<&A::sessions>("sessions"),
                                                 required<&A::observations>("observations"),
                                                 required<&A::pages_updated>("pages_updated"),
                                             });
  return table;
}

const record::Table& SnapshotPage::table() {
  using P = SnapshotPage;
  static const auto table =
      record::Table::of<P>("SnapshotPage", {
                                               required<&P::path>("path"),
                                               required<&P::title>("title"),
                                               required<&P::kind>("kind"),
                                               required<&P::updated_at>("updated_at"),
                                           });
  return table;
}

const record::Table& SettledPage::table() {
  using P = SettledPage;
  static const auto table =
      record::Table::of<P>("SettledPage", {
                                              required<&P::path>("path"),
                                              required<&P::title>("title"),
                                              required<&P::kind>("kind"),
                                              required<&P::evidence_count>("evidence_count"),
                                          });
  return table;
}

const record::Table& LintSummary::table() {
  using L = LintSummary;
  static const auto table =
      record::Table::of<L>("LintSummary", {
                                              required<&L::report_path>("report_path"),
                                              required<&L::updated_at>("updated_at"),
                                              required<&L::warnings>("warnings"),
                                              required<&L::findings>("findings"),
                                              required<&L::warning_pages>("warning_pages"),
                                          });
  return table;
}

// Each member is tied to its name in the record, so renaming a member leaves the record as it was,
// while a new one needs its own entry. `settled` has one although `read` does not fill it.
const record::Table& ProjectSnapshot::table() {
  using S = ProjectSnapshot;
  static const auto table = record::Table::of<S>(
      "ProjectSnapshot", {
                             required<&S::counts>("counts"),
                             required<&S::activity_7d>("activity_7d"),
                             required<&S::activity_30d>("activity_30d"),
                             optional<&S::last_observation_at>("last_observation_at"),
                             required<&S::pending_handoff_count>("pending_handoff_count"),
                             required<&S::pending_message_count>("pending_message_count"),
                             required<&S::rules>("rules"),
                             required<&S::slots>("slots"),
                             required<&S::recent_pages>("recent_pages"),
                             required<&S::cross_project_dependents>("cross_project_dependents"),
                             required<&S::cross_project_dependencies>("cross_project_dependencies"),
                             record::defaulted<&S::settled>("settled").left_out(),
                             record::defaulted<&S::pinned>("pinned").left_out(),
                             optional<&S::lint>("lint").left_out(),
                         });
  return table;
}

}  // namespace orvane
