#include "hooks/query.h"

namespace orvane::hooks {

using record::defaulted;

const record::Table& HookQuery::table() {
  using Q = HookQuery;
  static const auto table = record::Table::of<Q>("HookQuery", {
      record::required<&Q::event>("event"),
      defaulted<&Q::agent>("agent"),
      defaulted<&Q::cwd>("cwd"),
      defaulted<&Q::workspace>("workspace"),
      defaulted<&Q::project>("project"),
      defaulted<&Q::session_id>("session_id"),
      defaulted<&Q::extension>("extension"),
      defaulted<&Q::source_event>("source_event"),
      defaulted<&Q::drop_subagent>("drop_subagent"),
      defaulted<&Q::default_global>("default_global"),
      defaulted<&Q::session_origin>("session_origin"),
      defaulted<&Q::capture_assistant>("capture_assistant"),
      defaulted<&Q::ingest_key>("ingest_key"),
      defaulted<&Q::all_owners>("all_owners"),
      defaulted<&Q::auto_handoff>("auto_handoff"),
      defaulted<&Q::project_src>("project_src"),
      defaulted<&Q::identity>("identity"),
      defaulted<&Q::identity_src>("identity_src"),
      defaulted<&Q::identity_style>("identity_style"),
      record::optional<&Q::aliases>("aliases"),
  });
  return table;
}

}  // namespace orvane::hooks
