/*
 * Checks how texts become agent kinds, strictly through record::parse and leniently through
 * parse_agent_kind, and how session ids become Uuids.
 */
#include "core/agent_kind.h"

#include <gtest/gtest.h>

namespace orvane {
namespace {

TEST(AgentKindTest, StoredNamesAreReadStrictlyAndSpokenOnesGenerously) {
  EXPECT_EQ(parse_agent_kind("opencode-v2"), AgentKind::open_code);
  EXPECT_EQ(parse_agent_kind("qwen"), AgentKind::qwen_code);
  EXPECT_EQ(parse_agent_kind("Claude"), AgentKind::other);
  EXPECT_EQ(record::parse<AgentKind>("bob"), AgentKind::ibm_bob);
  EXPECT_EQ(record::name(AgentKind::ibm_bob), "ibm-bob");
  // "claude" is a spoken name only: parse_agent_kind knows it, strict reading throws.
  EXPECT_THROW(record::parse<AgentKind>("claude"), record::Error);
  // Guards the stored names against the lenient reader: each must lead back to the kind it stands
  // for.
  for (const record::Name& name : names_of(AgentKind{}).all())
    EXPECT_EQ(static_cast<int>(parse_agent_kind(name.name)), name.value) << name.name;
}

TEST(AgentKindTest, ANativeSessionIdAlwaysGivesTheSameId) {
  const std::string_view id = "0192F3C4-0000-7000-8000-00000000ABCD";
  EXPECT_EQ(session_uuid_from_native(id).text(), "0192f3c4-0000-7000-8000-00000000abcd");
  // Braces and upper case are mere spelling; both forms are the same UUID.
  EXPECT_EQ(session_uuid_from_native("{0192F3C4-0000-7000-8000-00000000ABCD}"),
            session_uuid_from_native(id));
  // By RFC 4122, version 5 in the namespace of object identifiers.
  EXPECT_EQ(session_uuid_from_native("session-1").text(), "d4f2839f-5879-59fd-8c15-84c3e6db0525");
}

}  // namespace
}  // namespace orvane
