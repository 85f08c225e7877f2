/*
 * Shows an operator the workstreams as a table, 100 to a page, in the order that by_attention
 * gives. The caller is checked before anything is read. The read then asks for one row more than
 * fits, which tells whether a next page exists without counting them all, and `row` turns each
 * Overview into values for the template.
 */
#include <algorithm>

#include "store/sessions/workstream_listing.h"
#include "web/frame/links.h"
#include "web/pages/pages.h"

namespace orvane::web {
namespace {

// The limit on the number also bounds the offset, at 9,999 * 100 = 999,900 rows.
constexpr std::uint64_t per_page = 100, last_page = 10'000;

struct Query {
  std::uint64_t page = 1;

  static const record::Table& table() {
    static const auto table = record::Table::of<Query>("WorkstreamsQuery", {record::defaulted<&Query::page>("page")});
    return table;
  }
};

json::Object row(const Visit& visit, const workstreams::Overview& one) {
  // Also the end of a text's key below, so each state needs a text under common-status- and its
  // name.
  const std::string_view state = record::name(one.attention);
  json::Object row = {{"link", project_link(one.workspace, one.project)},
                      {"place", fmt::format("{}/{}", one.workspace, one.project)},
                      {"name", one.name},
                      {"id", short_id(one.id.text())},
                      {"state", state},
                      {"state_label", visit.text(fmt::format("common-status-{}", state))},
                      {"events", one.events},
                      {"updated", visit.time(one.updated_at)}};
  json::Array agents;
  for (const AgentKind agent : one.agents) agents.push_back(json::Object{{"label", label_of(agent)}});
  row["agents"] = std::move(agents);
  // Without a run both members are absent, and "ended" also while the run goes on.
  if (one.run) {
    row["run"] = {{"agent", label_of(one.run->agent)},
                  {"id", short_id(one.run->id.text())},
                  {"started", visit.time(one.run->started_at)}};
    if (one.run->ended_at) row["ended"] = visit.time(*one.run->ended_at);
  }
  return row;
}

}  // namespace

http::Response workstreams_page(const Visit& visit) {
  visit.check_operator();
  // 0 becomes 1, or else page - 1 would wrap.
  const std::uint64_t page = std::clamp<std::uint64_t>(visit.query<Query>().page, 1, last_page);
  auto found = visit.site.store.read([&](db::Connection& db) {
    // Page 3 asks for 101 rows after the first 200.
    return workstreams::by_attention(db, now_micros(), per_page + 1, (page - 1) * per_page);
  });
  const bool has_more = found.size() > per_page;
  // The 101st row belongs to the next page.
  if (has_more) found.pop_back();
  json::Array rows;
  for (const workstreams::Overview& one : found) rows.push_back(row(visit, one));
  const auto link = [](std::uint64_t number) { return fmt::format("workstreams?page={}", number); };
  return visit.show({.title = visit.text("web-frame-workstreams"), .entry = "workstreams"},
                    "web/templates/workstreams.html",
                    {{"page", page},
                     {"workstreams", std::move(rows)},
                     {"previous_link", page > 1 ? link(page - 1) : ""},
                     {"next_link", has_more ? link(page + 1) : ""}});
}

}  // namespace orvane::web
