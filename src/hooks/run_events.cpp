/*
 * Turns what a managed run reports into the events its workstream stores. Events that are reserved
 * or not the run's own are refused on the raw data first; then the texts are cleaned, once or
 * twice, and a complete run gets closing events from the server. Those are made after the check,
 * which would refuse their ids. The session id is chosen once and shared by the check, the
 * conversation and the closing events.
 */
#include "hooks/run_events.h"

#include <algorithm>
#include <fmt/format.h>
#include <iterator>

#include "base/text.h"
#include "core/clean_text.h"
#include "core/conversation.h"

namespace orvane::hooks {
namespace {

using workstreams::EventKind;
using workstreams::NewEvent;

constexpr std::size_t longest_id = 512;
constexpr std::string_view own_events = "managed-run:";

void check(const std::vector<NewEvent>& events, const managed_runs::Run& run, const std::string& session) {
  for (const NewEvent& event : events) {
    // `closing_events` makes ids with this prefix, so one brought by an agent could clash with
    // them.
    if (event.event_id.starts_with(own_events)) throw UnfitEvent("reserved workstream event id");
    // Comes before the tests that print the id, so their messages never hold one that is blank or
    // over 512 bytes.
    if (text::is_blank(event.event_id) || event.event_id.size() > longest_id)
      throw UnfitEvent("invalid workstream event id");
    if (event.agent != run.agent)
      throw UnfitEvent(fmt::format("event {} agent does not match managed run", event.event_id));
    if (event.native_session_id != session)
      throw UnfitEvent(fmt::format("event {} native session does not match managed run", event.event_id));
  }
}

std::vector<NewEvent> clean(std::vector<NewEvent> events, const Sanitizer& sanitizer) {
  for (NewEvent& event : events) {
    event.content = clean_body(sanitizer, event.content);
    if (event.source_record_id) event.source_record_id = clean_event_text(sanitizer, *event.source_record_id);
    if (event.role) event.role = clean_event_text(sanitizer, *event.role);
    // Metadata that is no object, or for which cleaning gives back nothing, is stored as null.
    const auto metadata =
        event.metadata.is_object() ? clean_event_metadata(sanitizer, event.metadata.get_object()) : std::nullopt;
    event.metadata = metadata ? json::Value(*metadata) : json::Value();
  }
  return events;
}

// Empty if the checkpoint tells nothing, and then `add` leaves the event out.
std::string told(const Checkpoint& checkpoint) {
  std::string text;
  const auto add = [&](std::string_view name, const std::optional<std::string>& value) {
    if (value) text += fmt::format("{}: {}\n", name, *value);
  };
  add("HEAD", checkpoint.head);
  add("Branch", checkpoint.branch);
  add("Dirty-state hash", checkpoint.dirty_hash);
  if (!checkpoint.changed_paths.empty()) text += "Changed paths:\n";
  for (const std::string& path : checkpoint.changed_paths) text += fmt::format("- {}\n", path);
  return text;
}

// What the server adds itself when a run is over.
std::vector<NewEvent> closing_events(const FinishRun& finish, const managed_runs::Run& run, const std::string& session,
                                     const Sanitizer& sanitizer) {
  std::vector<NewEvent> events;
  const auto add = [&](std::string_view name, EventKind kind, const std::string& text, json::Value metadata) {
    // For a run id R the ids are managed-run:R:checkpoint and managed-run:R:losses, the same each
    // time the run is reported as complete.
    if (!text.empty())
      events.push_back({.event_id = fmt::format("{}{}:{}", own_events, run.id.text(), name),
                        .agent = run.agent,
                        .native_session_id = session,
                        .kind = kind,
                        .content = clean_body(sanitizer, text),
                        .metadata = std::move(metadata)});
  };
  json::Value exit_code;  // null where nobody knows it
  if (finish.exit_code) exit_code = *finish.exit_code;
  add("checkpoint", EventKind::checkpoint, told(finish.checkpoint), {{"exit_code", std::move(exit_code)}});
  std::string losses;
  for (const std::string& loss : finish.losses) losses += fmt::format("- {}\n", loss);
  if (!losses.empty()) losses.insert(0, "Transcript extraction losses:\n");
  add("losses", EventKind::annotation, losses, {{"loss_count", finish.losses.size()}});
  return events;
}

}  // namespace

managed_runs::Yield yield_of(FinishRun finish, const managed_runs::Run& run, const Sanitizer& sanitizer) {
  if (finish.native_session_id) check_native_session_id(sanitizer, *finish.native_session_id);
  // An id given now goes before the one stored with the run. Where neither is known, one made from
  // the run's id stands in, and the events brought have to carry it too, or `check` refuses them.
  const std::string session =
      finish.native_session_id ? *finish.native_session_id : run.session.value_or("unresolved:" + run.id.text());
  check(finish.events, run, session);
  const Conversation conversation(run.owner.value_or(""), session);
  // A copy, because the second pass has to start from the events as they came.
  std::vector<NewEvent> events = clean(finish.events, sanitizer);
  if (conversation.knows_secrets()) events = clean(std::move(finish.events), sanitizer);  // those before it was told, too
  // `session` stays empty if no id was given, although the events carry the one chosen above.
  managed_runs::Yield yield{.session = finish.native_session_id,
                            .source_cursor = finish.source_cursor,
                            .events = std::move(events),
                            .is_complete = finish.complete,
                            .exit_code = finish.exit_code};
  if (finish.complete) std::ranges::move(closing_events(finish, run, session, sanitizer), std::back_inserter(yield.events));
  return yield;
}

}  // namespace orvane::hooks
