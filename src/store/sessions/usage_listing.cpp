/*
 * Builds and runs the queries behind a project's list of model calls, their token sums and the
 * usage of each agent. The report first adds up all calls in scope, then filters them, and the
 * outlier limit worked out from those sums becomes one parameter of the filter. The two filtered
 * queries share one condition and one list of bound values, so the numbers in the SQL and the
 * order of the values must change together.
 */
#include "store/sessions/usage_listing.h"

#include <fmt/format.h>

#include "base/text.h"

namespace orvane::usage {
namespace {

constexpr std::string_view total = "(c.input_tokens + c.output_tokens + c.cache_write_tokens + c.cache_read_tokens)";
constexpr std::string_view context = "(c.input_tokens + c.cache_write_tokens + c.cache_read_tokens)";
constexpr std::string_view time = "COALESCE(c.response_at, c.observed_at)";
constexpr std::uint64_t large_context = 100'000, long_output = 20'000;

// Uses ?1 to ?5: workspace, project, the two values of the owner rule, and the session, where NULL
// lets all through. Conditions added behind it count on from ?6.
std::string calls_in_scope() {
  return fmt::format(
      " FROM token_calls c JOIN sessions s ON s.id = c.session_id"
      " WHERE s.workspace_id = ?1 AND s.project_id = ?2 AND {} AND (?5 IS NULL OR s.id = ?5)",
      visible_to_owner("s.actor_user", 3));
}

// From ?9 on, a filter is off while its parameter is NULL. Without an outlier limit ?8 is NULL, so
// that comparison is never true and the two fixed limits decide alone. The searched text needs
// COALESCE because one NULL would make the whole concatenation NULL. The start of the time span
// counts, its end does not.
std::string matching_calls() {
  return fmt::format(
      "{} AND (?6 = '' OR instr(lower(c.call_id || ' ' || COALESCE(c.native_response_id, '') || ' ' || s.agent_kind"
      "   || ' ' || replace(s.agent_kind, '-', ' ') || ' ' || COALESCE(c.model, '')), ?6) > 0)"
      " AND (NOT ?7 OR {} >= {} OR c.output_tokens >= {} OR {} > ?8)"
      " AND (?9 IS NULL OR COALESCE(c.model, 'Not reported') = ?9) AND (?10 IS NULL OR s.agent_kind = ?10)"
      " AND (?11 IS NULL OR s.id = ?11) AND (?12 IS NULL OR {} >= ?12) AND (?13 IS NULL OR {} < ?13)"
      " AND (?14 IS NULL OR c.turn_id = ?14) AND (?15 IS NULL OR EXISTS (SELECT 1 FROM token_call_tools t"
      "   WHERE t.session_id = c.session_id AND t.call_id = c.call_id AND t.tool_name = ?15))",
      calls_in_scope(), context, large_context, long_output, total, time, time);
}

// Reads four neighbouring columns, so a query has to select input, output, cache write and cache
// read in this order.
Tokens tokens_from(const db::Row& row, int first) {
  return {.input = row.get<std::uint64_t>(first),
          .output = row.get<std::uint64_t>(first + 1),
          .cache_write = row.get<std::uint64_t>(first + 2),
          .cache_read = row.get<std::uint64_t>(first + 3)};
}

std::vector<Tool> tools_of(db::Connection& db, const ListedCall& call) {
  std::vector<Tool> tools;
  for (const db::Row& row : db.query(
           "SELECT tool_id, tool_name, relation, is_error FROM token_call_tools WHERE session_id = ?1 AND call_id = ?2"
           " ORDER BY tool_id, relation LIMIT ?3",
           call.session, call.id, listed_tools))
    tools.push_back({row.get<std::string>(0), row.get<std::string>(1),
                     record::parse<ToolRelation>(row.get<std::string_view>(2)), row.get<std::optional<bool>>(3)});
  return tools;
}

}  // namespace

std::uint64_t sum(const Tokens& tokens) {
  return tokens.input + tokens.output + tokens.cache_write + tokens.cache_read;
}

// The average is cut to a whole number before it is tripled: 222'000 tokens in 5 calls give 44'400
// and a limit of 133'200, while 14 tokens in 5 calls give 6. The minimum also keeps the division
// away from zero.
std::optional<std::uint64_t> Report::outlier() const {
  constexpr std::uint64_t fewest = 5;
  return total_calls < fewest ? std::nullopt : std::optional(sum(total) / total_calls * 3);
}

// The first rule that holds wins. The outlier limit must be exceeded, the other two only reached;
// matching_calls has the same rules in SQL, and both must change together.
Signal signal_of(const Tokens& tokens, const Report& report) {
  const auto outlier = report.outlier();
  if (outlier && sum(tokens) > *outlier) return Signal::above_average;
  if (sum(tokens) - tokens.output >= large_context) return Signal::large_context;
  return tokens.output >= long_output ? Signal::long_output : Signal::none;
}

Report report(db::Connection& db, const Scope& project, const OwnerVisibility& viewer,
              const std::optional<Uuid>& session, const Filter& filter) {
  static const std::string totals = fmt::format(
      "SELECT COUNT(*), COALESCE(SUM(c.input_tokens), 0), COALESCE(SUM(c.output_tokens), 0),"
      " COALESCE(SUM(c.cache_write_tokens), 0), COALESCE(SUM(c.cache_read_tokens), 0){}",
      calls_in_scope());
  static const std::string matches =
      fmt::format("SELECT COUNT(*), COALESCE(SUM({}), 0){}", total, matching_calls());
  // While ?16 is false the CASE is NULL for every row, so the first key ties and the total
  // decides. The ids at the end settle ties between pages.
  static const std::string calls = fmt::format(
      "SELECT c.call_id, s.id, s.agent_kind, c.model, c.observed_at, c.turn_id, c.native_response_id, c.response_at,"
      " c.input_tokens, c.output_tokens, c.cache_write_tokens, c.cache_read_tokens{0}"
      " ORDER BY CASE WHEN ?16 THEN {1} END DESC, {2} DESC, c.observed_at DESC, c.session_id, c.call_id"
      " LIMIT {3} OFFSET ?17",
      matching_calls(), time, total, listed_calls);

  Report report;
  {
    // An aggregate without GROUP BY yields one row even when there are no calls, so next() needs
    // no check. This has to run before the filtered queries, which bind outlier() from the sums
    // set here.
    db::Rows rows = db.query(totals, project.workspace, project.project, viewer.sees_all, viewer.owner, session);
    rows.next();
    report.total_calls = rows.row().get<std::uint64_t>(0);
    report.total = tokens_from(rows.row(), 1);
  }
  const auto agent = filter.agent ? std::optional(record::name(*filter.agent)) : std::nullopt;
  // The SQL lowers only its own side, so the text is lowered here. Blanks alone become '' and
  // switch the text filter off.
  const std::string text = text::lower(text::trim(filter.text));
  const auto query = [&](const std::string& statement, const auto&... more) {
    return db.query(statement, project.workspace, project.project, viewer.sees_all, viewer.owner, session, text,
                    filter.only_signals, report.outlier(), filter.model, agent, filter.session, filter.from,
                    filter.until, filter.turn, filter.tool, more...);
  };
  {
    db::Rows rows = query(matches);
    rows.next();
    report.matched_calls = rows.row().get<std::uint64_t>(0);
    report.matched_tokens = rows.row().get<std::uint64_t>(1);
  }
  for (const db::Row& row : query(calls, filter.is_latest_first, filter.offset)) {
    ListedCall call{{.id = row.get<std::string>(0), .tokens = tokens_from(row, 8)}};
    call.session = row.get<Uuid>(1);
    call.agent = parse_agent_kind(row.get<std::string_view>(2));
    call.model = row.get<std::optional<std::string>>(3);
    call.observed_at = row.get<Micros>(4);
    call.turn = row.get<std::optional<std::string>>(5);
    call.response = row.get<std::optional<std::string>>(6);
    call.answered_at = row.get<std::optional<Micros>>(7);
    report.calls.push_back(std::move(call));
  }
  // One more query for each listed call, at most 50.
  for (ListedCall& call : report.calls) call.tools = tools_of(db, call);
  return report;
}

std::vector<AgentUsage> by_agent(db::Connection& db, const Scope& project, const OwnerVisibility& viewer,
                                 const std::optional<AgentKind>& agent) {
  // Calls are counted in a subquery, because joining them would repeat a session's tokens for each
  // call. The LEFT JOIN keeps sessions without usage: they count as sessions, but
  // COUNT(u.session_id) passes over their NULL. An agent without sessions in scope has no entry.
  static const std::string statement = fmt::format(
      "SELECT s.agent_kind, COUNT(*), SUM(s.ended_at IS NULL), COUNT(u.session_id),"
      " SUM((SELECT COUNT(*) FROM token_calls c WHERE c.session_id = s.id)),"
      " COALESCE(SUM(u.input_tokens), 0), COALESCE(SUM(u.output_tokens), 0),"
      " COALESCE(SUM(u.cache_write_tokens), 0), COALESCE(SUM(u.cache_read_tokens), 0)"
      " FROM sessions s LEFT JOIN session_usage u ON u.session_id = s.id"
      " WHERE s.workspace_id = ?1 AND s.project_id = ?2 AND {} AND (?5 IS NULL OR s.agent_kind = ?5)"
      " GROUP BY s.agent_kind ORDER BY COUNT(*) DESC, s.agent_kind",
      visible_to_owner("s.actor_user", 3));
  const auto name = agent ? std::optional(record::name(*agent)) : std::nullopt;
  std::vector<AgentUsage> agents;
  for (const db::Row& row :
       db.query(statement, project.workspace, project.project, viewer.sees_all, viewer.owner, name))
    agents.push_back({.agent = parse_agent_kind(row.get<std::string_view>(0)),
                      .sessions = row.get<std::uint64_t>(1),
                      .open_sessions = row.get<std::uint64_t>(2),
                      .reporting_sessions = row.get<std::uint64_t>(3),
                      .calls = row.get<std::uint64_t>(4),
                      .tokens = tokens_from(row, 5)});
  return agents;
}

}  // namespace orvane::usage
