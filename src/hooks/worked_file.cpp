/*
 * Decides for a finished tool call which single file it worked on, and which counter of the
 * IngestReport the event belongs to. The path comes from the record that the hook added to the
 * payload, and the file is set only if that path passes the server's own check.
 */
#include "hooks/worked_file.h"

#include "core/capture/file_record.h"
#include "core/capture/tool_reach.h"
#include "core/clean_text.h"

namespace orvane::hooks {
namespace {

using Count = std::uint64_t IngestReport::*;

// Turns the hook's reason into a counter; one that is not known here is still counted, as other.
Count count_of_skipped(std::string_view why) {
  if (why == "outside_checkout") return &IngestReport::file_path_skipped_outside_checkout;
  if (why == "no_checkout") return &IngestReport::file_path_skipped_no_checkout;
  if (why == "refused") return &IngestReport::file_path_skipped_refused;
  return &IngestReport::file_path_skipped_other;
}

// Only the hook beside the agent knows where the checkout begins.
Count read_file_record(const json::Value* record, const Sanitizer& sanitizer, std::string& file) {
  if (!record) return &IngestReport::file_path_field_absent;
  const json::Value* version = json::find(*record, "version");
  if (!version || *version != 1) return &IngestReport::file_path_unknown_version;
  if (json::find(*record, "skipped")) return count_of_skipped(json::text_of(*record, "skipped"));
  const std::string_view path = json::text_of(*record, "path");
  // The hook's word is not enough: a path that fails here is counted as rejected, and the file
  // stays as it was.
  if (!is_clean_file_path(sanitizer, path)) return &IngestReport::file_path_server_rejected;
  file = path;
  return &IngestReport::file_path_indexed;
}

}  // namespace

void find_worked_file(Event& event, const Sanitizer& sanitizer) {
  // A counter that is already set marks an event as judged, so a second call changes nothing.
  if (event.kind != HookEvent::post_tool_use || event.file_count) return;
  const auto reach =
      capture::reach_of_tool_call(event.agent, event.payload, event.place.directory, "");
  if (reach.family != capture::ToolFamily::file) return;
  // No file and several files are counted apart, and neither reads the record.
  if (!reach.single_file()) {
    event.file_count = reach.files.empty() ? &IngestReport::file_path_no_file
                                           : &IngestReport::file_path_multi_file;
    return;
  }
  event.file_count = read_file_record(json::find(event.payload, capture::file_record_member),
                                      sanitizer, event.file);
}

}  // namespace orvane::hooks
