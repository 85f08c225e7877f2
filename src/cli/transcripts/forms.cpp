/*
 * Lists for each agent where its sessions lie, how their names give an id, and which reader
 * understands their records. Rows for files match names by prefix and suffix, while rows for
 * databases carry two SQL queries, one for the sessions and one for the records of a session. An
 * agent with several places or formats has several rows. A new agent needs a row here and a reader
 * declared in the header.
 */
#include "cli/transcripts/forms.h"

#include "core/agents/agent.h"

namespace orvane::cli::transcripts {

namespace {

// Its programs have a folder each. What was typed stands in a file for all of them where the log is gone.
constexpr Form antigravity(std::string_view root) {
  // The three rows made from this differ only in the root. The paths in records are parted by
  // spaces; the shared history stands last, as it has only what was typed.
  return {.agent = AgentKind::antigravity_cli, .root = root, .prefix = "", .suffix = ".db", .id = Form::Id::file,
          .records = "../brain/{}/.system_generated/logs/transcript_full.jsonl"
                     " ../brain/{}/.system_generated/logs/transcript.jsonl ../history.jsonl",
          .directory = directory_of_antigravity, .reader = read_antigravity};
}

}  // namespace

// An agent can have more than one row, as kiro_cli and open_code do, so a search that stops at the
// first match sees only one of its forms. The order of such rows therefore matters to whoever
// searches that way.
std::span<const Form> forms() {
  using enum AgentKind;
  using Id = Form::Id;
  // The database rows select the same columns in the same order: directory, time and id for a
  // session; id, time and JSON for a record. ?1 is the limit in the first query and the session's
  // id in the second. Where json_valid fails, CASE has no ELSE and gives NULL, so json() never
  // meets broken text. Crush times below 100000000000 are taken as seconds: 1796119201 becomes
  // 1796119201000, which itself would stay as it is. In a fork known by its title, a message 500
  // after the session's start is left out and one at 501 is kept.
  static const Form rows[] = {
      claude_code_agent.records, codex_agent.records,
      antigravity(""), antigravity("../../antigravity/conversations"), antigravity("../../antigravity-ide/conversations"),
      {.agent = command_code, .folders = 1, .prefix = "", .suffix = ".jsonl", .id = Id::file, .record_id = "id",
       .reader = read_command_code},
      {.agent = copilot_cli, .folders = 1, .prefix = "events.jsonl", .suffix = "", .id = Id::folder,
       .record_id = "id", .reader = read_copilot},
      {.agent = gemini_cli, .folders = 2, .prefix = "session-", .suffix = ".jsonl", .id = Id::member,
       .record_id = "id", .node = gemini_node, .reader = read_gemini},
      {.agent = grok, .folders = 2, .prefix = "summary.json", .suffix = "", .id = Id::folder,
       .records = "updates.jsonl", .copies_records = true, .reader = read_grok},
      {.agent = kimi_code, .folders = 2, .prefix = "state.json", .suffix = "", .id = Id::folder,
       .records = "agents/main/wire.jsonl", .copies_records = true, .reader = read_kimi},
      {.agent = kiro_cli, .prefix = "", .suffix = ".json", .id = Id::file, .records = "{}.jsonl", .reader = read_kiro},
      {.agent = kiro_cli, .folders = 1, .root = "..", .prefix = "session.json", .suffix = "", .id = Id::folder,
       .records = "messages.jsonl", .reader = read_kiro_3},
      // The year. Subagents have files with names in a folder beside it.
      {.agent = omp, .folders = 1, .prefix = "20", .suffix = ".jsonl", .id = Id::behind_underscore,
       .copies_records = true, .node = pi_node, .reader = read_pi},
      {.agent = pi, .folders = 1, .prefix = "", .suffix = ".jsonl", .id = Id::behind_underscore,
       .copies_records = true, .node = pi_node, .reader = read_pi},
      {.agent = open_code, .database = Form::Database{
           .file = "opencode.db", .table = "part",
           .sessions = "SELECT directory, time_updated, id FROM session WHERE parent_id IS NULL"
                       " ORDER BY time_updated DESC LIMIT ?1",
           // A copied conversation has new names and times, all of the moment of copying.
           .records = "SELECT part.id, part.time_created,"
                      " CASE WHEN json_valid(message.data) AND json_valid(part.data)"
                      "  THEN json_object('message', json(message.data), 'part', json(part.data)) END"
                      " FROM part JOIN message ON message.id = part.message_id"
                      " JOIN session ON session.id = part.session_id WHERE part.session_id = ?1"
                      " AND (session.title NOT LIKE '% (fork #%)' OR message.time_created > session.time_created + 500)"
                      " ORDER BY message.time_created, message.id, part.id"},
       .reader = read_open_code},
      {.agent = open_code, .database = Form::Database{
           .file = "opencode.db", .table = "session_v2",
           .sessions = "SELECT directory, time_updated, id FROM session_v2 WHERE parent_id IS NULL"
                       " ORDER BY time_updated DESC LIMIT ?1",
           // What was copied has its old time.
           .records = "SELECT id, time_created, CASE WHEN json_valid(data) THEN json_object('type', type, 'data', json(data)) END"
                      " FROM session_message"
                      " WHERE session_id = ?1"
                      " AND time_created >= (SELECT time_created FROM session_v2 WHERE id = ?1) ORDER BY seq"},
       .reader = read_open_code_2},
      {.agent = crush, .database = Form::Database{
           .file = ".crush/crush.db", .table = "messages",
           .sessions = "SELECT '', CASE WHEN updated_at < 100000000000 THEN updated_at * 1000 ELSE updated_at END, id"
                       " FROM sessions WHERE parent_session_id IS NULL ORDER BY updated_at DESC LIMIT ?1",
           .records = "SELECT id, CASE WHEN created_at < 100000000000 THEN created_at * 1000 ELSE created_at END,"
                      " CASE WHEN json_valid(parts) THEN json_object('role', role, 'parts', json(parts)) END"
                      // Older versions have no such column: then the name means the second table's.
                      " FROM messages m, (SELECT 0 AS is_summary_message) WHERE session_id = ?1"
                      " AND (SELECT is_summary_message FROM messages WHERE id = m.id) = 0 ORDER BY created_at, id",
           .is_in_checkout = true},
       .reader = read_crush},
  };
  // The span only points to the array, which has to be static to outlive this call.
  return rows;
}

}  // namespace orvane::cli::transcripts
