/*
 * Turns session entries into table rows, in the order given, with a link, labels and readable
 * times for each.
 */
#include "web/pages/session_rows.h"

#include "web/frame/links.h"

namespace orvane::web {

json::Array session_rows(const Visit& visit, const ResolvedScope& project, const std::vector<sessions::Entry>& found) {
  json::Array rows;
  for (const sessions::Entry& session : found) {
    // A session without an end counts as open and gets an empty duration; a missing display name
    // becomes an empty string.
    json::Object row = {{"link", session_link(project.workspace, project.project, session.session_id)},
                        {"id", short_id(session.session_id)},
                        {"agent", label_of(session.agent_kind)},
                        {"agent_name", record::name(session.agent_kind)},
                        {"name", session.display_name.value_or("")},
                        {"is_open", !session.ended_at},
                        {"started", visit.localizer.relative_time(session.started_at)},
                        {"duration", session.ended_at ? duration_label(session.started_at, session.ended_at) : ""},
                        {"events", session.observation_count}};
    // Without usage both keys are left out rather than set to zero, so that unknown figures don't
    // look like a count of 0.
    if (session.usage) {
      row["input"] = compact_count(session.usage->input_tokens);
      row["output"] = compact_count(session.usage->output_tokens);
    }
    rows.push_back(std::move(row));
  }
  return rows;
}

}  // namespace orvane::web
