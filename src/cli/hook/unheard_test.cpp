/*
 * Writes small transcripts of three agents and expects find_unheard to give the times of the
 * prompts that people took back. A test writes some records and asks once, so that the cursors
 * stand at their end; then it adds records that abandon a prompt and asks again. Transcripts and
 * cursors share one directory, so the order of calls within a test matters.
 */
#include "cli/hook/unheard.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>

#include "base/test_directory.h"
#include "base/uuid.h"
#include "hooks/event.h"

namespace orvane::cli {
namespace {

class Unheard : public testing::Test {
 protected:
  // Appends, so that a second call lets the transcript grow and leaves the bytes already read in
  // place. The stream is a temporary and is closed before the path is returned.
  std::filesystem::path write(std::string_view name, std::string_view records) {
    std::ofstream(directory.path() / name, std::ios::app) << records;
    return directory.path() / name;
  }
  // The payload goes in without the member for the times and is searched for it afterwards,
  // because find_unheard adds it there. Committing the cursors is what keeps the next call from
  // telling the same again.
  std::string taken_back(AgentKind agent, const std::filesystem::path& transcript) {
    json::Value payload = {{"session_id", "s"}, {"transcript_path", transcript.string()}};
    find_unheard(payload, agent, directory.path(), Sanitizer()).cursors.commit();
    const json::Value* times = json::find(payload, hooks::taken_back_member);
    return times ? json::write(*times) : "";
  }
  TestDirectory directory;
};

TEST_F(Unheard, TellsWhatPiTookBackInItsTree) {
  const auto file = write("pi.jsonl", R"({"id":"1","parentId":null,"timestamp":"T1","message":{"role":"user"}}
{"id":"2","parentId":"1","timestamp":"T2","message":{"role":"assistant"}}
{"id":"3","parentId":"2","timestamp":"T3","message":{"role":"user"}}
)");
  EXPECT_EQ(taken_back(AgentKind::pi, file), "");
  // Record 4 has the same parent as record 3, so the tree now goes on from 2 without T3.
  write("pi.jsonl", R"({"id":"4","parentId":"2","timestamp":"T4","message":{"role":"user"}}
)");
  EXPECT_EQ(taken_back(AgentKind::pi, file), R"(["T3"])");
  EXPECT_EQ(taken_back(AgentKind::pi, file), "") << "once";
}

TEST_F(Unheard, TellsWhatGeminiWentBackBefore) {
  const auto file = write("gemini.jsonl", R"({"id":"1","type":"user","timestamp":"T1","content":[{"text":"Sand it"}]}
{"id":"2","type":"gemini","timestamp":"T2","content":"Sanded."}
{"id":"3","type":"user","timestamp":"T3","content":[{"text":"Paint it"}]}
{"$rewindTo":"3"}
)");
  EXPECT_EQ(taken_back(AgentKind::gemini_cli, file), "");
  // The rewind to 3 is already written at the first call, which tells nothing. T3 is expected once
  // the next prompt follows.
  write("gemini.jsonl", R"({"id":"4","type":"user","timestamp":"T4","content":[{"text":"Varnish it"}]}
)");
  EXPECT_EQ(taken_back(AgentKind::gemini_cli, file), R"(["T3"])");
}

TEST_F(Unheard, TellsWhatCodexLeftBehindInAnotherFile) {
  const std::string id = "01a2d33d-560a-7e41-b6fc-7be4c46e27b8", part = "01a2d33e-d564-74d2-866c-c322b69d6456";
  const auto said = [](std::string_view time, std::string_view prompt) {
    const json::Value content = json::Array{{{"type", "input_text"}, {"text", prompt}}};
    return json::write({{"timestamp", time},
                        {"type", "response_item"},
                        {"payload", {{"type", "message"}, {"role", "user"}, {"content", content}}}}) + "\n";
  };
  std::filesystem::create_directories(directory.path() / "2027/01/01");
  const std::string begin = said("T1", "Sand the shelf");
  const auto file = write("2027/01/01/rollout-1-" + id + ".jsonl", begin + said("T2", "Paint it black"));
  EXPECT_EQ(taken_back(AgentKind::codex, file), "");
  // The offset is the length of the first record with its line end, so the new file keeps T1 of
  // the old one and leaves T2 behind.
  const json::Value base = {{"thread_id", id}, {"end_byte_offset", static_cast<std::int64_t>(begin.size())}};
  const std::string goes_on = json::write({{"type", "session_meta"}, {"payload", {{"history_base", base}}}}) + "\n";
  const auto next = write("2027/01/01/rollout-2-" + id + "_" + part + ".jsonl", goes_on + said("T3", "Varnish it"));
  EXPECT_EQ(taken_back(AgentKind::codex, next), R"(["T2"])");
  // Branches off at the same offset and has no prompt of its own, which leaves both T3 of the
  // second file and T2 of the first behind. T2 is expected here although the call before has told
  // it.
  const auto last = write("2027/01/01/rollout-3-" + id + "_" + Uuid::generate().text() + ".jsonl", goes_on);
  EXPECT_EQ(taken_back(AgentKind::codex, last), R"(["T3","T2"])");
}

}  // namespace
}  // namespace orvane::cli
