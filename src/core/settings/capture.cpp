/*
 * Lists the keys of four small sections about what is taken in from agents, what is left out and
 * how events are sent again. The tables stand apart and share no state. One key, `max_attempts`,
 * has a conversion of its own, so that a bad value there doesn't stop the loading of settings.
 */
#include "core/settings/capture.h"

namespace orvane {
namespace {

// A value that does not fit must not keep hooks from running: the default takes its place.
json::Value attempts_or_default(const json::Value& value, record::Source source) {
  // Only `record::Error` is caught, so any other exception still reaches the caller.
  try {
    return record::from_json<std::uint32_t>(value, source);
  } catch (const record::Error&) {
    // Takes the number from a newly made record, so that the default is written in the struct
    // alone and can't drift apart from this one.
    return HookSpoolSettings().max_attempts;
  }
}

}  // namespace

using record::defaulted;

const record::Table& CaptureSettings::table() {
  using S = CaptureSettings;
  static const auto table = record::Table::of<S>("CaptureSettings", {
      defaulted<&S::antigravity_transcript_roots>("antigravity_transcript_roots")
          .says("Further directories in which Antigravity keeps its conversations."),
  });
  return table;
}

const record::Table& IngestSettings::table() {
  using S = IngestSettings;
  // `drop_events` has a second conversion, `comma_text`, which the other lists here lack.
  static const auto table = record::Table::of<S>("IngestSettings", {
      defaulted<&S::drop_tool_use_id_prefixes>("drop_tool_use_id_prefixes")
          .says("Ignores tool calls whose id begins with one of these texts."),
      defaulted<&S::drop_tool_names>("drop_tool_names").says("Ignores calls of these tools."),
      defaulted<&S::drop_events>("drop_events").also_as(record::comma_text)
          .says("Ignores events of these kinds. session-start and session-end can't be ignored."),
      defaulted<&S::record_tool_names>("record_tool_names")
          .says("Notes which tools a session has used, never with what arguments."),
      defaulted<&S::index_file_paths>("index_file_paths")
          .says("Notes which files of the checkout a session has read or written."),
  });
  return table;
}

const record::Table& SanitizeConfig::table() {
  using S = SanitizeConfig;
  static const auto table = record::Table::of<S>("SanitizeConfig", {
      defaulted<&S::extra_patterns>("extra_patterns")
          .says("Regular expressions of further secrets that the server removes."),
      defaulted<&S::allowlist>("allowlist").says("Texts that look like secrets and are none."),
  });
  return table;
}

const record::Table& HookSpoolSettings::table() {
  using S = HookSpoolSettings;
  // The conversion takes a value as a 32-bit unsigned number, at most 4294967295. 0 is such a
  // number and so is kept, not replaced by the default.
  static const auto table = record::Table::of<S>("HookSpoolSettings", {
      defaulted<&S::max_attempts>("max_attempts").also_as(attempts_or_default)
          .says("How often an event is sent again before it is given up. 0 never gives up."),
  });
  return table;
}

}  // namespace orvane
