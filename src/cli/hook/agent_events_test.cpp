// What real agents hand to their hooks, cut down to what matters: tests/payloads/agents/NAME.jsonl
// has a line for each event, which also says what it means.
#include <filesystem>
#include <gtest/gtest.h>

#include "base/files.h"
#include "base/test_data.h"
#include "base/text.h"
#include "cli/hook/agent_event.h"
#include "core/agents/payload.h"
#include "core/observation_text.h"
#include "hooks/event.h"
#include "hooks/observation.h"

namespace orvane::cli {
namespace {

const std::filesystem::path payloads = test_data("payloads/agents");

// "main /shop non-file error: No such file": whose session, which folder, and what is kept of the
// event.
std::string meaning(std::string_view agent, std::string_view name, const json::Value& input) {
  const HookEvent kind = record::find<HookEvent>(name).value_or(HookEvent::other);
  const AgentEvent told =
      read_agent_event(parse_agent_kind(agent), kind, json::write(input), "/nowhere", {});
  if (tells_nothing(told.agent, kind, told.payload)) return "nothing";
  const hooks::Event event =
      hooks::read_event({.event = std::string(name), .agent = std::string(agent)}, told.payload);
  EXPECT_EQ(event.session, told.session);
  EXPECT_EQ(event.place.directory, told.directory);

  const auto kept = hooks::observation_of(event, {}, Sanitizer());
  std::string what(record::name(event.kind)), text = kept.body;
  if (kept.trust) what = fmt::format("{} ({})", what, record::name(*kept.trust));
  if (event.kind == HookEvent::pre_tool_use || event.kind == HookEvent::post_tool_use) {
    what = record::name(event.tool.family);
    if (event.kind == HookEvent::post_tool_use)
      what = fmt::format("{} {}", what, record::name(event.tool.outcome));
    text = observation_text::tool_text_in(kept.body);
  }
  if (text.empty() && kept.title != record::name(event.kind) && !kept.title.starts_with("tool "))
    text = kept.title;
  const std::string place = event.place.directory.empty() ? "nowhere" : event.place.directory;
  return fmt::format("{} {} {}{}{}", event.session, place, what, text.empty() ? "" : ": ", text);
}

TEST(AgentEventsTest, EachEventIsUnderstoodAsItsAgentMeansIt) {
  int events = 0;
  for (const auto& file : std::filesystem::directory_iterator(payloads)) {
    const std::string agent = file.path().stem();
    const std::string lines = files::read(file.path());
    for (const std::string_view line : text::split(text::trim(lines), '\n')) {
      const json::Value event = json::parse(line);
      EXPECT_EQ(meaning(agent, json::text_of(event, "event"), event.at("input")),
                json::text_of(event, "means"))
          << agent << ": " << line;
      ++events;
    }
  }
  EXPECT_GT(events, 100);
}

}  // namespace
}  // namespace orvane::cli
