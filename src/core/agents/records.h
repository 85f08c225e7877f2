// How agents write down their sessions: the form of their records, and what those that go through them share.
#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "core/agent_kind.h"
#include "core/agents/branch.h"
#include "core/agents/teller.h"

namespace orvane::transcripts {

// Tells what is in one record. One for each session: it may remember what came before.
using Reader = std::function<void(const json::Value& record, Teller& teller)>;

struct Form {
  AgentKind agent;

  // --- One database for all sessions ---
  // The first selects directory, time of the last change in milliseconds and id of those without subagents, the latest
  // first and at most ?1; the second, of the session ?1, each record's name, time and JSON (null where it is broken) in
  // their order. Only in a database with such a table.
  struct Database {
    std::string_view file;  // below the agent's folder; below the checkout where that has one of its own
    std::string_view table;
    std::string_view sessions;
    std::string_view records;
    bool is_in_checkout = false;
  };
  std::optional<Database> database{};

  // --- Files with a record on each line ---
  // The file that says where a session works, so many folders below the one that cli/agents/table.h names as a
  // sign of the agent. Subagents have files elsewhere.
  int folders = 0;
  std::string_view root{};  // from there, where the files lie elsewhere
  std::string_view prefix{};
  std::string_view suffix{};

  // Where the id stands by which hooks name the session: in the name of the file, whole or behind its last "_", or
  // as a UUID at the end of its first part; in the name of a folder above it; or in the member "sessionId".
  enum class Id { file, behind_underscore, uuid, folder, member } id = Id::file;
  // The records, where they stand in another file: its path from there, with the session's id in place of "{}". Of
  // several the first that exists.
  std::string_view records{};
  // Where the session works, if no JSON says it there.
  std::string (*directory)(const std::filesystem::path& file) = nullptr;

  // A record names itself by this member. Else its whole text is its name.
  std::string_view record_id{};
  // When the user goes on from an earlier point in a new session, the old records are copied with their names.
  bool copies_records = false;

  // Where the agent begins a new file when its user goes back: all that the conversation stands in by now, the oldest
  // first, and before them those that nothing counts of any more. `file`: the newest.
  struct Piece {
    std::filesystem::path file;
    std::uint64_t bytes = UINT64_MAX;  // so much of it still counts
  };
  std::vector<Piece> (*pieces)(const std::filesystem::path& file) = nullptr;
  // Where its user can go back: the record's place, nothing for those that are no part of the conversation.
  std::optional<Node> (*node)(const json::Value& record) = nullptr;

  // Stands in each record with words of a person that no hook tells.
  std::string_view before_unheard{};

  // --- Both ---
  Reader (*reader)() = nullptr;
};
// The UUID at the end of a file's name, or before the first "_" there.
std::string_view uuid_in(std::string_view name);

// What several forms have.
// A member of an object, or null.
const json::Value& member(const json::Value& value, std::string_view name);
// The text of a message: a text itself, or the parts that hold some.
std::string message_text(const json::Value* content);
// "2026-12-31T21:42:41.878Z" from milliseconds since 1970; empty where there are none, or no such year.
std::string time_of_millis(std::int64_t millis);
std::string time_of_millis(const json::Value* millis);

}  // namespace orvane::transcripts
