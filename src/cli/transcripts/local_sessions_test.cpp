/*
 * Builds a home folder with sessions laid out as the agents store them, next to files that must
 * not count, and compares what the search returns with the expected agents and ids. The later
 * steps reuse this home and change it, so their order matters: a database moves into a
 * subdirectory, and then the user's own choice of folder is tried. The last check makes sure that
 * reading has left no files beside a database.
 */
#include "cli/transcripts/local_sessions.h"

#include <gtest/gtest.h>

#include "base/digest.h"
#include "base/files.h"
#include "base/sqlite.h"
#include "base/test_directory.h"

namespace orvane::cli::transcripts {
namespace {

namespace fs = std::filesystem;

TEST(LocalSessionsTest, AreFoundWhereEachAgentKeepsThem) {
  const TestDirectory home;
  const ProcessEnv env = {{"HOME", home.path().native()}};
  const fs::path shop = home.path() / "shop";
  // These folders and HEAD are enough for the directory to be recognized as a repository, without
  // running git.
  fs::create_directories(shop / ".git/objects");
  fs::create_directories(shop / ".git/refs");
  files::replace(shop / ".git/HEAD", "ref: refs/heads/main\n");
  fs::create_directories(shop / "src");
  const auto write = [&](const std::string& path, const std::string& text) {
    fs::create_directories((home.path() / path).parent_path());
    files::replace(home.path() / path, text);
  };
  const std::string here = R"("cwd":")" + shop.native() + "\"";
  // Has a space behind the colon, unlike `here`, as both spellings occur in JSON. It names a
  // subdirectory, which must be traced to the same checkout.
  const std::string below = R"("cwd": ")" + (shop / "src").native() + "\"";

  write(".claude/projects/-shop/a.jsonl", "{" + here + "}\n");
  // Belongs to a subagent of session "a" and must not appear as a session of its own.
  write(".claude/projects/-shop/a/subagents/agent-1.jsonl", "{" + here + "}\n");
  write(".codex/sessions/2026/12/31/rollout-a.jsonl", "{\"payload\":{" + below + "}}\n");
  // Lies in the right place and names the right directory; only the subagent mark keeps it out.
  write(".codex/sessions/2026/12/31/rollout-b.jsonl",
        "{\"payload\":{" + here + ",\"thread_source\":\"subagent\"}}\n");
  write(".commandcode/projects/shop/a.jsonl", R"({"type":"session",)" + here + "}\n");
  // The second dot in the name keeps this one from being a second session "a".
  write(".commandcode/projects/shop/a.checkpoints.jsonl", "{" + here + "}\n");
  write(".copilot/session-state/1/events.jsonl", "{\"data\":{\"context\":{" + here + "}}}\n");
  // Names the directory only by its digest, and the id "7" comes from the content, not from the
  // file name.
  write(".gemini/tmp/shop/chats/session-1.jsonl",
        R"({"sessionId":"7","projectHash":")" + digest::sha256_hex(files::absolutize(shop).native()) + "\"}\n");
  // Spread over several lines, so the head is not complete in the first one. The id is the
  // folder's name.
  write(".grok/sessions/shop/1/summary.json", "{\n  \"info\": {" + below + "}}");
  write(".grok/sessions/shop/2/summary.json", "{\n  \"info\": {" + below + "},\n  \"session_kind\": \"subagent\"}");
  write(".kimi-code/sessions/wd_shop_1/session_1/state.json", "{" + here + "}");
  // The directory stands only in the second line, and the id is what follows the underscore.
  write(".omp/agent/sessions/-shop/2026_a.jsonl", "{\"type\":\"title\"}\n{" + here + "}\n");
  // "\q" is no valid JSON escape, so no directory can be read and the file is passed over without
  // an error.
  write(".omp/agent/sessions/-shop/2027_b.jsonl", R"({"cwd":"\q"})");
  // A well-formed session of another directory, which must be left out.
  write(".pi/agent/sessions/--shop--/1_a.jsonl", R"({"cwd":"/elsewhere"})");

  write(".kiro/sessions/cli/k.json", "{" + here + "}");
  // The directory is the first element of a list here. Both Kiro layouts have to be found side by
  // side.
  write(".kiro/sessions/sess_k/session.json", R"({"workspacePaths": [")" + shop.native() + "\"]}");
  const auto make_database = [&](const std::string& path, const std::string& script) {
    fs::create_directories((home.path() / path).parent_path());
    db::Connection(home.path() / path, db::Connection::Mode::create).script("PRAGMA journal_mode = WAL;" + script);
  };
  // The path is a file URL in the midst of a blob. The expected id is "g", from the name of the
  // database, not "main" from the row.
  make_database(".gemini/antigravity-cli/conversations/g.db",
                "CREATE TABLE trajectory_metadata_blob (id TEXT, data BLOB);"
                "INSERT INTO trajectory_metadata_blob VALUES ('main', CAST(char(10, 30) || 'file://" +
                    shop.native() + "' || char(18) AS BLOB))");
  // No column names a directory: the session belongs to wherever the database lies.
  make_database("shop/.crush/crush.db",
                "CREATE TABLE messages (id TEXT);"
                "CREATE TABLE sessions (id TEXT, parent_session_id TEXT, updated_at INTEGER);"
                "INSERT INTO sessions VALUES ('c', NULL, 1)");

  // The second session has a parent, so only "ses_1" is expected although "ses_2" is newer.
  make_database(".local/share/opencode/opencode.db",
                "CREATE TABLE session_v2 (id TEXT, directory TEXT, parent_id TEXT, time_updated INTEGER);"
                "INSERT INTO session_v2 VALUES ('ses_1', '" +
                    shop.native() + "', NULL, 1), ('ses_2', '" + shop.native() + "', 'a', 2)");

  // Without this rule the Crush database would count as part of the repository and not be read.
  write("shop/.gitignore", ".crush/\n");

  const auto soon = std::chrono::steady_clock::now() + std::chrono::minutes(1);
  // A multimap, because Kiro has two sessions, and because the order in which agents are searched
  // should not matter.
  std::multimap<std::string, std::string> found;
  for (const LocalSession& session : find_local_sessions(shop, soon, env))
    found.emplace(record::name(session.agent), session.id);
  EXPECT_EQ(found, (std::multimap<std::string, std::string>{{"antigravity-cli", "g"},
                                                            {"claude-code", "a"},
                                                            {"codex", "rollout-a"},
                                                            {"command-code", "a"},
                                                            {"copilot-cli", "1"},
                                                            {"crush", "c"},
                                                            {"gemini-cli", "7"},
                                                            {"grok", "1"},
                                                            {"kimi-code", "session_1"},
                                                            {"kiro-cli", "k"},
                                                            {"kiro-cli", "sess_k"},
                                                            {"omp", "a"},
                                                            {"open-code", "ses_1"}}));
  // Crush keeps them where it was started first.
  fs::create_directories(shop / "src/deep");
  // The ignore rule has no leading slash, so it covers the folder in its new place too.
  fs::rename(shop / ".crush", shop / "src/.crush");
  // From src/deep the search climbs to src and finds the database. From the root, in the next
  // check, it does not look down into src. The store is empty because this agent's database lies
  // in the checkout.
  EXPECT_EQ(find_local_sessions(AgentKind::crush, {}, shop / "src/deep", soon).size(), 1u);
  EXPECT_EQ(find_local_sessions(AgentKind::crush, {}, shop, soon).size(), 0u);

  // Its user has chosen the folder, and all of them lie right there.
  write("mine/2027_m.jsonl", "{" + here + "}\n");
  // Lies in a folder named after the session and must not be counted as a second one.
  write("mine/2027_m/Scout.jsonl", "{" + here + "}\n");
  const ProcessEnv chosen = {{"HOME", home.path().native()}, {"PI_CODING_AGENT_SESSION_DIR", home.path() / "mine"}};
  const auto mine = find_local_sessions(AgentKind::omp, store_of(AgentKind::omp, chosen), shop, soon);
  ASSERT_EQ(mine.size(), 1u);
  EXPECT_EQ(mine[0].id, "m");
  EXPECT_TRUE(find_local_session(AgentKind::omp, "m", home.path() / "mine", shop));
  const fs::directory_iterator database(home.path() / ".local/share/opencode");
  // The database is in WAL mode, and opening it in the ordinary way could leave "-wal" and "-shm"
  // files beside it; only the database itself may be there.
  EXPECT_EQ(std::distance(begin(database), end(database)), 1);
}

}  // namespace
}  // namespace orvane::cli::transcripts
