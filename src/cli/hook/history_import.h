// The import of what agents have written down in a checkout before orvane came. The first session that begins there
// starts it behind the agent's back. Of each checkout there stand in the data directory:
//
//   backfill-state/<digest>                 empty: the import was made, or was not wanted
//   backfill-state/<digest>.inflight        the token of the process that is at it; as old as its last sign of life
//   backfill-state/<digest>.inflight.lock   held by whoever looks at the latter
#pragma once

#include <chrono>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "cli/hook/outbox.h"
#include "cli/line/invocation.h"
#include "cli/server/client.h"

namespace orvane::cli {

class HistoryImport {
 public:
  HistoryImport(const std::filesystem::path& data_dir, const std::filesystem::path& directory);

  bool is_done() const;
  // Never fails: without the note the next session tries again.
  void note_done() const;

  struct Claim {
    std::string token;
    bool goes_on = false;  // where another one has died: it is finished, whatever the server has of it by then
  };
  // The work, for one process alone. Nothing while another one is at it, and when it can't be noted.
  std::optional<Claim> claim() const;
  // With the token that `claim` gave. They do nothing for any other.
  void show_life(std::string_view token) const;
  void release(std::string_view token) const;

 private:
  std::filesystem::path state_;
  std::filesystem::path claim_;
};

// The form in which a claim's token is kept. Nothing when the text is none.
std::optional<std::string> normal_claim_token(std::string_view text);

// Whoever's they are: what was said alone must not get among the work of others unasked.
bool has_no_sessions(ServerClient& server, const std::string& workspace, const std::string& project);

// Nobody is asked, so what was said here goes to no other machine.
bool may_import_unasked(std::string_view server_url);

// The command that makes the import of the directory; empty when none is wanted. To be asked before the server hears of
// the session that begins, which the import leaves alone: hooks tell of it. Never fails.
std::vector<std::string> history_import_command(const Invocation& invocation, const Outbox& outbox,
                                                std::string_view server_name, const std::filesystem::path& directory,
                                                std::string_view session, std::chrono::milliseconds patience);
// To be called once the agent has its answer, which shall not tell of sessions that are half imported. Never fails.
void start_history_import(const std::vector<std::string>& command, const std::filesystem::path& directory,
                          const std::filesystem::path& data_dir);

}  // namespace orvane::cli
