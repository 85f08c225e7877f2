/*
 * Turns a usage report into the values of the token-usage panel and keeps the panel's state in the
 * query string. CallsQuery reads the parameters, and its filter is what a page asks the store for
 * a report with; the page then hands the report and the same query to usage_panel. There each call
 * becomes a row, and calls_link writes the links as the current query with a few members changed,
 * so that paging and narrowing keep the other filters.
 */
#include "web/pages/usage_panel.h"

#include "base/text.h"
#include "web/frame/links.h"

namespace orvane::web {
namespace {

// A date, a date and time as forms send it, or a whole timestamp.
std::optional<Micros> read_time(std::string_view text) {
  if (text.empty()) return std::nullopt;
  constexpr std::size_t date = 10, minute = 16, second = 19;
  std::string whole(text);
  // The length alone picks the form: 10 characters get midnight UTC, 16 get seconds and the zone,
  // 19 just the zone, and any other length goes to the parser as it is. The tests look at text,
  // not at the growing string, so at most one ending is added.
  if (text.size() == date) whole += "T00:00:00Z";
  if (text.size() == minute) whole += ":00Z";
  if (text.size() == second) whole += "Z";
  const auto time = parse_rfc3339(whole);
  // Quotes the text as it was given, without the ending added above.
  if (!time) throw record::Error(fmt::format("invalid value: string {}, expected a time", text::quoted(text)));
  return time;
}

// Throws on an unreadable time, as read_time does. The first 19 characters leave off fractions and
// zone, a form that read_time accepts when the form sends it back.
std::string shown_time(std::string_view text) {
  const auto time = read_time(text);
  return time ? rfc3339(*time).substr(0, 19) : "";
}

// An empty parameter means no restriction, so the filter must get no value rather than an empty
// text to match.
std::optional<std::string> given(const std::string& text) {
  return text.empty() ? std::nullopt : std::optional(text);
}

// Writes the members that differ from a default query, which keeps the links short, and skips
// those whose JSON isn't a string. The offset comes separately because each link sets its own; 0
// is written as an empty value.
std::string calls_link(const std::string& here, const CallsQuery& query, std::uint64_t offset) {
  QueryMembers members = {{"calls_offset", offset ? fmt::to_string(offset) : ""}};
  static const json::Value usual = record::to_json(CallsQuery{});
  const json::Value written = record::to_json(query);
  for (const auto& [name, value] : written.as_object())
    if (name != "calls_offset" && value.is_string() && value != usual.at(name)) members.emplace_back(name, value.get_string());
  return with_query(here, members) + "#token-usage";
}

// The key is made from the relation's name, so a new relation needs a text under that key.
std::string relation_text(const Visit& visit, usage::ToolRelation relation) {
  return visit.text(fmt::format("web-usage-relation-{}", record::name(relation)));
}

std::string signal_text(const Visit& visit, usage::Signal signal) {
  // Without a default case, compilers can warn when a new signal isn't handled; the return after
  // the switch covers values outside the enumeration.
  switch (signal) {
    case usage::Signal::above_average: return visit.text("web-usage-above-average");
    case usage::Signal::large_context: return visit.text("web-usage-large-context");
    case usage::Signal::long_output: return visit.text("web-usage-long-output");
    case usage::Signal::none: return "";
  }
  return "";
}

json::Object row(const Visit& visit, const ResolvedScope& project, const usage::Report& report,
                 const usage::ListedCall& call, const CallsQuery& query, const std::string& here) {
  // Links narrow in two steps: the turn link keeps to this call's session and turn, and a tool
  // link adds the tool's name. A call without a turn clears that filter, so its link covers the
  // whole session. Both start at offset 0, since the current offset belongs to a different list.
  CallsQuery narrower = query;
  narrower.calls_session = call.session;
  narrower.calls_turn = call.turn.value_or("");
  json::Array tools;
  for (const usage::Tool& tool : call.tools) {
    CallsQuery of_tool = narrower;
    of_tool.calls_tool = tool.name;
    // is_error is false for an unknown outcome as well as for a success, so is_known has to be
    // read with it.
    tools.push_back({{"id", tool.id},
                     {"name", tool.name},
                     {"link", calls_link(here, of_tool, 0)},
                     {"relation", relation_text(visit, tool.relation)},
                     {"is_known", tool.is_error.has_value()},
                     {"is_error", tool.is_error.value_or(false)}});
  }
  const usage::Tokens& tokens = call.tokens;
  // The time is that of the answer if there is one, else when the call was observed;
  // is_answer_time says which.
  return {{"id", call.id},
          {"link", session_link(project.workspace, project.project, call.session.text())},
          {"agent", label_of(call.agent)},
          {"session", call.session.text()},
          {"turn", call.turn.value_or("")},
          {"turn_link", calls_link(here, narrower, 0)},
          {"response", call.response.value_or("")},
          {"time", visit.time(call.answered_at.value_or(call.observed_at))},
          {"is_answer_time", call.answered_at.has_value()},
          {"model", call.model.value_or(visit.text("web-usage-no-model"))},
          {"input", compact_count(tokens.input)},
          {"output", compact_count(tokens.output)},
          {"cache_read", compact_count(tokens.cache_read)},
          {"cache_write", compact_count(tokens.cache_write)},
          {"total", compact_count(usage::sum(tokens))},
          {"total_tokens", usage::sum(tokens)},
          {"signal", signal_text(visit, usage::signal_of(tokens, report))},
          {"tools", std::move(tools)}};
}

std::string cache_share(const usage::Tokens& tokens) {
  // Whatever the sum holds besides output counts as input. If that is 500 tokens and 300 were read
  // from the cache, the share is 60%.
  const std::uint64_t input = usage::sum(tokens) - tokens.output;
  // Avoids a division by zero and tells no input apart from a share of 0%.
  if (input == 0) return "—";
  return fmt::format("{:.0f}%", 100.0 * static_cast<double>(tokens.cache_read) / static_cast<double>(input));
}

}  // namespace

const record::Names& names_of(CallsQuery::Order) {
  using enum CallsQuery::Order;
  static const record::Names names("CallsOrder", {{tokens, "tokens", {""}}, {recent, "recent"}});
  return names;
}
const record::Names& names_of(CallsQuery::Signal) {
  using enum CallsQuery::Signal;
  static const record::Names names("CallsSignal", {{all, "all", {""}}, {signals, "signals"}});
  return names;
}

const record::Table& CallsQuery::table() {
  using Q = CallsQuery;
  // The session page appends offset, limit and at to these fields, so new names here must differ
  // from those.
  static const auto table = record::Table::of<Q>(
      "CallsQuery",
      {record::defaulted<&Q::calls_q>("calls_q"), record::defaulted<&Q::calls_sort>("calls_sort"),
       record::defaulted<&Q::calls_signal>("calls_signal"), record::defaulted<&Q::calls_offset>("calls_offset"),
       record::defaulted<&Q::calls_model>("calls_model"),
       record::optional<&Q::calls_agent>("calls_agent").also_as(absent_if_blank),
       record::optional<&Q::calls_session>("calls_session").also_as(absent_if_blank),
       record::defaulted<&Q::calls_from>("calls_from"), record::defaulted<&Q::calls_until>("calls_until"),
       record::defaulted<&Q::calls_turn>("calls_turn"), record::defaulted<&Q::calls_tool>("calls_tool")});
  return table;
}

// Can throw, because both times are parsed here. Blank model, turn and tool texts become unset
// members; the search text is passed on even when empty.
usage::Filter CallsQuery::filter() const {
  return {.text = calls_q,
          .model = given(calls_model),
          .agent = calls_agent,
          .session = calls_session,
          .from = read_time(calls_from),
          .until = read_time(calls_until),
          .turn = given(calls_turn),
          .tool = given(calls_tool),
          .only_signals = calls_signal == Signal::signals,
          .is_latest_first = calls_sort == Order::recent,
          .offset = calls_offset};
}

// The report must come from the same query: the positions and the paging links combine the query's
// offset with the number of calls in the report. Links extend here, and kept is passed through
// unchanged.
json::Object usage_panel(const Visit& visit, const ResolvedScope& project, const usage::Report& report,
                         const CallsQuery& query, const std::string& here, const json::Array& kept) {
  json::Array calls;
  for (const usage::ListedCall& call : report.calls)
    calls.push_back(row(visit, project, report, call, query, here));
  json::Array agents;
  for (const record::Name& agent : names_of(AgentKind{}).all()) {
    const auto kind = static_cast<AgentKind>(agent.value);
    // An unset agent equals no kind, so nothing is marked as chosen.
    agents.push_back({{"name", agent.name}, {"label", label_of(kind)}, {"is_chosen", query.calls_agent == kind}});
  }
  // With an offset of 50 and 20 calls, last is 70: the panel shows 51 to 70 and offers a next link
  // only if more than 70 match.
  const std::uint64_t offset = query.calls_offset, last = offset + calls.size();
  const usage::Tokens& total = report.total;
  // Going back, min keeps the unsigned offset from wrapping, so one smaller than listed_calls
  // leads to 0. Without calls, first and last are both 0 instead of a range that doesn't exist.
  return {{"captured", report.total_calls},
          {"input", compact_count(total.input)},
          {"output", compact_count(total.output)},
          {"cache_read", compact_count(total.cache_read)},
          {"cache_write", compact_count(total.cache_write)},
          {"cache_share", cache_share(total)},
          {"kept", kept},
          {"text", query.calls_q},
          {"signal", record::name(query.calls_signal)},
          {"sort", record::name(query.calls_sort)},
          {"from", shown_time(query.calls_from)},
          {"until", shown_time(query.calls_until)},
          {"model", query.calls_model},
          {"agents", std::move(agents)},
          {"session", query.calls_session ? query.calls_session->text() : ""},
          {"turn", query.calls_turn},
          {"tool", query.calls_tool},
          {"first", calls.empty() ? 0 : offset + 1},
          {"last", calls.empty() ? 0 : last},
          {"matching", report.matched_calls},
          {"matching_tokens", compact_count(report.matched_tokens)},
          {"previous_link", offset ? calls_link(here, query, offset - std::min(offset, usage::listed_calls)) : ""},
          {"next_link", last < report.matched_calls ? calls_link(here, query, offset + usage::listed_calls) : ""},
          {"calls", std::move(calls)}};
}

}  // namespace orvane::web
