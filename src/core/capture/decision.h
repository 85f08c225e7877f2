// What of an agent's event is recorded. The hook command decides before anything is written or
// sent; the server decides again, as far as it can without the checkout's rules.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "base/json.h"
#include "base/record.h"
#include "core/capture/ignore_policy.h"
#include "core/capture/tool_reach.h"

namespace orvane::capture {

// The later ones are stricter.
enum class Disposition { keep, metadata_only, drop };
const record::Names& names_of(Disposition);

// Travels with the event, under this name.
constexpr std::string_view record_member = "_orvane_capture";
struct CaptureRecord {
  std::uint8_t version = 1;
  Disposition disposition = Disposition::keep;
  PolicyState policy_state = PolicyState::inactive;
  ToolFamily tool_family = ToolFamily::unknown;
  std::uint16_t path_count = 0;
  Extraction extraction_state = Extraction::unsupported_schema;

  bool operator==(const CaptureRecord&) const = default;
  static const record::Table& table();
};

// An event that calls no tool is always kept.
CaptureRecord decide(const IgnorePolicy& policy, const ToolReach& reach);

// Nothing for a value that is no such record, or one of another version.
std::optional<CaptureRecord> read_capture_record(const json::Value& value);

// Takes the place of an event's payload: nothing of what the tool was given, or gave back, is in
// it. Empty texts are left out.
json::Object metadata_only_payload(std::string_view session_id, std::string_view directory,
                                   std::string_view call_id, const CaptureRecord& record);

}  // namespace orvane::capture
