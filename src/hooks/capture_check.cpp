/*
 * Compares the capture record that a hook put into the payload with one worked out here from the
 * same tool call. `check_capture` returns false if the event is to be dropped; otherwise it leaves
 * the event whole or strips it with `keep_only_metadata`. For file tools it also picks the counter
 * in `IngestReport` that the event falls under.
 */
#include "hooks/capture_check.h"

#include "core/capture/decision.h"

namespace orvane::hooks {
namespace {

using capture::CaptureRecord;
using capture::Disposition;
using capture::PolicyState;
using capture::ToolFamily;

CaptureRecord decide(const Event& event, PolicyState policy) {
  const std::string& directory = event.place.directory;
  return capture::decide(capture::IgnorePolicy(policy),
                         capture::reach_of_tool_call(event.agent, event.payload,
                                                     directory.empty() ? "/" : directory, ""));
}

void keep_only_metadata(Event& event) {
  event.payload = json::Object();
  event.tool.name.clear();
}

}  // namespace

bool check_capture(Event& event) {
  const json::Value* member = json::find(event.payload, capture::record_member);
  if (!member) return true;
  const auto claimed = capture::read_capture_record(*member);
  if (!claimed) {
    // The record can't be read, so the call is judged under an invalid policy, and loses its
    // content only if that asks for metadata alone.
    const CaptureRecord found = decide(event, PolicyState::invalid);
    if (found.disposition != Disposition::metadata_only) return true;
    keep_only_metadata(event);
    if (found.tool_family == ToolFamily::file)
      event.file_count = &IngestReport::file_path_invalid_claim;
    return true;
  }
  if (claimed->disposition == Disposition::drop) return false;
  if (claimed->disposition == Disposition::metadata_only) {
    // The hook has sent no more than this; whatever else stands there is not looked at.
    const std::string_view call_id = json::text_of(event.payload, "tool_call_id");
    // `call_id` is a view into the payload, so it must be copied here, before `keep_only_metadata`
    // empties the payload.
    event.tool = {.family = claimed->tool_family,
                  .call_id = is_tool_call_id(call_id) ? std::string(call_id) : ""};
    keep_only_metadata(event);
    if (claimed->tool_family == ToolFamily::file)
      event.file_count = &IngestReport::file_path_metadata_only;
    return true;
  }

  const CaptureRecord found = decide(event, claimed->policy_state);
  if (found == *claimed) return true;
  const bool is_about_files =
      claimed->tool_family == ToolFamily::file || found.tool_family == ToolFamily::file;
  // Where no files are concerned, the finding made here simply replaces the claim.
  if (!is_about_files && found.disposition != Disposition::metadata_only)
    return found.disposition == Disposition::keep;
  // A disagreement that involves files costs the payload even if the finding here is to keep it.
  keep_only_metadata(event);
  if (found.tool_family == ToolFamily::file)
    event.file_count = &IngestReport::file_path_invalid_claim;
  return true;
}

}  // namespace orvane::hooks
