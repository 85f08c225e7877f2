/*
 * Lists the proposals that wait for a decision, each with the text of the commands that approve or
 * reject it. pending_page checks for an operator, then takes the counts by project and the
 * proposals themselves in one read of the store, narrowed to a project if the query names one. The
 * list is cut to most_shown before it is sorted, so the chosen order holds among the proposals
 * that were fetched, not among all that wait.
 */
#include <algorithm>
#include <cmath>

#include "base/text.h"
#include "store/learning/proposals.h"
#include "web/frame/links.h"
#include "web/pages/pages.h"

namespace orvane::web {
namespace {

constexpr std::int64_t most_shown = 500;

enum class Order { project, surest_last, surest_first, newest_first };
// These names serve as values of the sort parameter and as endings of text keys, such as
// web-pending-by-staged-desc, so renaming one needs a matching text.
const record::Names& names_of(Order) {
  static const record::Names names("PendingOrder", {{Order::project, "project"},
                                                    {Order::surest_last, "confidence-asc"},
                                                    {Order::surest_first, "confidence-desc"},
                                                    {Order::newest_first, "staged-desc"}});
  return names;
}

struct Query {
  // Kept as text rather than as an Order, so that pending_page can fall back on the order by
  // project when it does not know the name.
  std::string sort;  // the usual one where it is none
  std::string project;

  static const record::Table& table() {
    static const auto table = record::Table::of<Query>(
        "PendingQuery", {record::defaulted<&Query::sort>("sort"), record::defaulted<&Query::project>("project")});
    return table;
  }
};

// Both the label of a choice and the value that the project parameter is compared with, so the two
// must be formed in the same way.
std::string label_of(std::string_view workspace, std::string_view project) {
  return fmt::format("{}/{}", workspace, project);
}

void sort(std::vector<proposals::Waiting>& waiting, Order order) {
  const auto label = [](const proposals::Waiting& one) { return label_of(one.workspace, one.project); };
  // Leaves before the sort by label: proposals staged at the same time keep the order in which the
  // store gave them.
  if (order == Order::newest_first) {
    std::ranges::stable_sort(waiting, std::ranges::greater(), &proposals::Waiting::staged_at);
    return;
  }
  // The order by label is laid down first and survives among equals, because the sorts by
  // confidence are stable. With surest_first, b/x at 0.9, a/y at 0.5 and a/z at 0.9 become a/z,
  // b/x, a/y.
  std::ranges::stable_sort(waiting, {}, label);
  if (order == Order::surest_last) std::ranges::stable_sort(waiting, {}, &proposals::Waiting::confidence);
  if (order == Order::surest_first)
    std::ranges::stable_sort(waiting, std::ranges::greater(), &proposals::Waiting::confidence);
}

json::Object row(const Visit& visit, const proposals::Waiting& one) {
  // Workspace and project are quoted for the shell, where a space in a name would otherwise split
  // it into two arguments.
  const auto command = [&](std::string_view decision) {
    return visit.command(fmt::format("pending-writes {} {} --workspace {} --project {}", decision, one.id.text(),
                                     text::shell_quoted(one.workspace), text::shell_quoted(one.project)));
  };
  // Confidence is shown in whole percent, so 0.875 becomes 88. The length counts code points
  // rather than bytes: an "é" stored as one code point counts once, though it takes two bytes in
  // UTF-8.
  return {{"id", one.id.text()},
          {"workspace", one.workspace},
          {"project", one.project},
          {"path", one.target_path},
          {"page_link", page_link(one.workspace, one.project, one.target_path)},
          {"title", one.title},
          {"kind", one.kind},
          {"is_update", one.operation == ProposalOperation::update},
          {"is_rule", one.target_path.starts_with("_rules/")},
          {"confidence", std::lround(one.confidence * 100)},
          {"staged", visit.time(one.staged_at)},
          {"rationale", one.rationale},
          {"body", one.body},
          {"characters", text::count_code_points(one.body)},
          {"approve", command("approve")},
          {"reject", command("reject")}};
}

}  // namespace

http::Response pending_page(const Visit& visit) {
  visit.check_operator();
  const auto query = visit.query<Query>();
  const Order order = record::find<Order>(query.sort).value_or(Order::project);
  std::vector<PendingProposals> projects;
  std::vector<proposals::Waiting> waiting = visit.site.store.read([&](db::Connection& db) {
    projects = proposals::pending(db);
    // A label has at least its slash, so an empty project parameter matches none; chosen then
    // stays empty and the proposals are not tied to one project.
    std::optional<Scope> chosen;
    for (const PendingProposals& project : projects)
      if (label_of(project.workspace, project.project) == query.project)
        chosen = scope::by_names(db, project.workspace, project.project, visit.viewer, Access::read).ids;
    return proposals::waiting(db, chosen, most_shown + 1);
  });
  // One more than most_shown was requested, so 501 proposals mean that there are more than the
  // page shows. The extra one goes before the sort, while it is still the last in the store's
  // order.
  const bool is_cut = std::ssize(waiting) > most_shown;
  if (is_cut) waiting.pop_back();
  sort(waiting, order);

  json::Array rows, choices, orders;
  for (const proposals::Waiting& one : waiting) rows.push_back(row(visit, one));
  // Adds up the projects whichever one is chosen, so the total can exceed the number of rows.
  std::uint64_t total = 0;
  for (const PendingProposals& project : projects) {
    total += project.count;
    const std::string label = label_of(project.workspace, project.project);
    choices.push_back({{"name", label}, {"count", project.count}, {"is_chosen", label == query.project}});
  }
  for (const record::Name& one : names_of(Order{}).all())
    orders.push_back({{"name", one.name},
                      {"label", visit.text(fmt::format("web-pending-by-{}", one.name))},
                      {"is_chosen", one.value == static_cast<int>(order)}});
  // The entries of a braced list are evaluated in order, so rows.size() is read before rows is
  // moved away in the last entry. Keep them in that order.
  return visit.show({.title = visit.text("web-pending-title"), .entry = "pending"}, "web/templates/pending.html",
                    {{"projects", std::move(choices)},
                     {"orders", std::move(orders)},
                     {"may_only_read", visit.may_only_read()},
                     {"shown", rows.size()},
                     {"total", total},
                     {"project_count", projects.size()},
                     {"is_cut", is_cut},
                     {"most", most_shown},
                     {"proposals", std::move(rows)}});
}

}  // namespace orvane::web
