/*
 * Weighs what a tool call reaches against the rules for ignored files, and puts the verdict in a
 * small record. decide calls judge for the verdict and adds figures that name no file. The record
 * can be read back with read_capture_record, and metadata_only_payload builds the event that
 * carries it when the original must not be kept.
 */
#include "core/capture/decision.h"

#include <algorithm>
#include <limits>

#include "core/capture/agent_output.h"
#include "core/capture/place.h"

namespace orvane::capture {
namespace {

Disposition judge(const IgnorePolicy& policy, const ToolReach& reach) {
  using enum Disposition;
  if (policy.state() == PolicyState::inactive || reach.extraction == Extraction::unsupported_schema)
    return keep;
  // Comes before the question of trees: without readable rules even a search of the whole tree is
  // reduced to its metadata, not dropped.
  if (policy.state() == PolicyState::invalid) {
    const bool shows_files = reach.family == ToolFamily::file || reach.reads_trees ||
                             reach.hides_work || !reach.places.empty() || !reach.mentions.empty();
    return shows_files ? metadata_only : keep;
  }
  if (reach.reads_trees) return drop;

  // About a millisecond.
  std::size_t steps_left = 1'000'000;
  // From here on the result only gets stricter. What could not be read starts at metadata_only,
  // and a covered place can still turn that into drop.
  Disposition result = reach.hides_work || reach.extraction == Extraction::missing_or_malformed
                           ? metadata_only
                           : keep;
  for (const auto* places : {&reach.places, &reach.mentions}) {
    for (const std::string& place : *places) {
      if (policy.covers(place, steps_left)) {
        // A place that might be anywhere meets the rules by its vagueness alone. That is too
        // little to drop the event, but too much to keep its text.
        if (!is_anywhere(place)) return drop;
        result = metadata_only;
      } else if (may_hold_tool_output(place)) {
        result = metadata_only;
      }
    }
  }
  // Places in what the tool gave back count only when they are definite; a vague one changes
  // nothing.
  for (const std::string& place : reach.shown)
    if (!is_anywhere(place) && policy.covers(place, steps_left)) return drop;
  return result;
}

}  // namespace

const record::Names& names_of(Disposition) {
  using enum Disposition;
  static const record::Names names(
      "CaptureDisposition", {{keep, "keep"}, {drop, "drop"}, {metadata_only, "metadata-only"}});
  return names;
}

const record::Table& CaptureRecord::table() {
  static const auto table =
      record::Table::of<CaptureRecord>(
          "CaptureRecord",
          {
              record::required<&CaptureRecord::version>("version"),
              record::required<&CaptureRecord::disposition>("disposition"),
              record::required<&CaptureRecord::policy_state>("policy_state"),
              record::required<&CaptureRecord::tool_family>("tool_family"),
              record::required<&CaptureRecord::path_count>("path_count"),
              record::required<&CaptureRecord::extraction_state>("extraction_state"),
          })
          .refuses_unknown();
  // Since unknown members are refused, a record with one more member is no longer read by
  // read_capture_record, even if its version is still 1.
  return table;
}

CaptureRecord decide(const IgnorePolicy& policy, const ToolReach& reach) {
  const bool is_search = reach.family == ToolFamily::search_list;
  const bool has_paths =
      reach.family == ToolFamily::file && reach.extraction == Extraction::extracted;
  // Larger counts stay at 65535. The cast alone would turn 65536 files into 0.
  constexpr std::size_t most = std::numeric_limits<std::uint16_t>::max();
  return {
      .disposition = judge(policy, reach),
      .policy_state = policy.state(),
      .tool_family = reach.family,
      .path_count = static_cast<std::uint16_t>(has_paths ? std::min(reach.files.size(), most) : 0),
      .extraction_state = is_search && policy.state() == PolicyState::active
                              ? Extraction::not_applicable
                              : reach.extraction,
  };
}

std::optional<CaptureRecord> read_capture_record(const json::Value& value) {
  try {
    // A missing, unknown or ill-typed member arrives as record::Error and ends in the same answer
    // as a foreign version.
    const auto record = record::from_json<CaptureRecord>(value);
    return record.version == 1 ? std::optional(record) : std::nullopt;
  } catch (const record::Error&) {
    return std::nullopt;
  }
}

json::Object metadata_only_payload(std::string_view session_id, std::string_view directory,
                                   std::string_view call_id, const CaptureRecord& record) {
  json::Object payload;
  if (!session_id.empty()) payload["session_id"] = session_id;
  if (!directory.empty()) payload["cwd"] = directory;
  const std::string_view family = record::name(record.tool_family);
  payload["tool_family"] = family;
  payload["tool_name"] = family;  // the tool's own name may tell too much
  if (!call_id.empty()) payload["tool_call_id"] = call_id;
  payload[record_member] = record::to_json(record);
  return payload;
}

}  // namespace orvane::capture
