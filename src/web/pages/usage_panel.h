// What a project's or a session's calls of language models cost, as a part of their pages.
#pragma once

#include "store/sessions/usage_listing.h"
#include "web/frame/visit.h"

namespace orvane::web {

// Members of the page's query. The records of pages that show the panel begin with this one as their base and
// have its rows of the table among their own.
struct CallsQuery {
  enum class Order { tokens, recent };
  enum class Signal { all, signals };

  std::string calls_q;
  Order calls_sort = Order::tokens;
  Signal calls_signal = Signal::all;
  std::uint64_t calls_offset = 0;
  std::string calls_model;
  std::optional<AgentKind> calls_agent;
  std::optional<Uuid> calls_session;
  std::string calls_from;
  std::string calls_until;
  std::string calls_turn;
  std::string calls_tool;

  static const record::Table& table();

  // Throws a record::Error where a time is none.
  usage::Filter filter() const;
};
const record::Names& names_of(CallsQuery::Order);
const record::Names& names_of(CallsQuery::Signal);

// For web/templates/usage_panel.html. `here` is the page's address with a query, and `kept` the members of it
// that the filter's form sends along.
json::Object usage_panel(const Visit& visit, const ResolvedScope& project, const usage::Report& report,
                         const CallsQuery& query, const std::string& here, const json::Array& kept);

}  // namespace orvane::web
