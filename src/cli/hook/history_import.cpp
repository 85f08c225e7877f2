/*
 * Decides whether a checkout's history is to be imported, and gives that work to one process by
 * means of files. `history_import_command` looks at the settings and the note first, then takes
 * the claim, and only then asks the server whether the project is empty. It returns a command that
 * carries the claim's token, or releases the claim. The claim is written, refreshed and removed
 * only under the lock that `alone` takes. `start_history_import` later runs the command detached.
 */
#include "cli/hook/history_import.h"

#include <algorithm>
#include <system_error>

#include "admin/agent_sessions.h"
#include "base/child_process.h"
#include "base/digest.h"
#include "base/file_lock.h"
#include "base/files.h"
#include "base/url.h"
#include "base/uuid.h"
#include "cli/checkout/event_project.h"
#include "cli/hook/drain.h"
#include "cli/settings/config.h"
#include "hooks/project_route.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

constexpr auto longest_silence = 30min;  // of a process that is at it

// Runs `work` while nobody else looks at the claim. Nothing when somebody does, and when it fails.
template <class Work>
auto alone(const fs::path& claim, const Work& work) -> decltype(work()) {
  try {
    files::create_private_directories(claim.parent_path());
    // A lock that is taken is not waited for: the caller gets the same empty result as after a
    // failure, `nullopt` or `false`.
    if (const auto lock = FileLock::try_lock(claim.native() + ".lock")) return work();
  } catch (const std::system_error&) {  // a disk that is full, or can't be written to
  }
  return {};
}

// A time in the future is that of a clock which was wrong.
bool is_alive(const fs::path& claim) {
  // A claim touched 29 minutes ago is alive, one touched 30 minutes ago is up for taking, and so
  // is one that does not exist.
  std::error_code missing;
  const auto silence = fs::file_time_type::clock::now() - fs::last_write_time(claim, missing);
  return !missing && silence >= 0s && silence < longest_silence;
}

bool is_empty_at(ServerClient& server, const fs::path& directory, const ProcessEnv& env) {
  const std::string place = project_query(directory, find_event_project(directory, {}, env));
  // The query begins with the `&` that joins it to others, which is cut off here. A project
  // without an id counts as empty below.
  const auto project = server.get_json<hooks::ProjectAnswer>("/hook/project", form_decode(place.substr(1)));
  return !project.project_id || has_no_sessions(server, project.workspace, *project.project_id);
}

}  // namespace

HistoryImport::HistoryImport(const fs::path& data_dir, const fs::path& directory)
    : state_(data_dir / "backfill-state" / digest::sha256_hex(directory.native())),
      claim_(state_.native() + ".inflight") {}

bool HistoryImport::is_done() const {
  std::error_code missing;
  return fs::exists(state_, missing);
}

void HistoryImport::note_done() const {
  try {
    files::create_private_directories(state_.parent_path());
    files::create_private_file(state_);
  } catch (const std::system_error&) {
  }
}

std::optional<HistoryImport::Claim> HistoryImport::claim() const {
  return alone(claim_, [&]() -> std::optional<Claim> {
    // Has to be asked before `replace` makes the file. If the next line lets it pass, its owner
    // has fallen silent. That line asks `is_done` again, since the import may have ended before
    // the lock was taken.
    const bool goes_on = fs::exists(claim_);
    if (is_done() || is_alive(claim_)) return std::nullopt;
    const std::string token = digest::hex(Uuid::generate().bytes);
    files::replace(claim_, token);
    return Claim{token, goes_on};
  });
}

void HistoryImport::show_life(std::string_view token) const {
  alone(claim_, [&] {
    // A process that was silent too long may have lost its claim to another, whose token then
    // stands here. It must not keep that one alive, nor remove it in `release`.
    if (files::read_if_exists(claim_) == token) fs::last_write_time(claim_, fs::file_time_type::clock::now());
    // `alone` needs a value to return, even where nobody reads it.
    return true;
  });
}

void HistoryImport::release(std::string_view token) const {
  alone(claim_, [&] { return files::read_if_exists(claim_) == token && fs::remove(claim_); });
}

std::optional<std::string> normal_claim_token(std::string_view text) {
  // Gives the 32 hex digits that `claim` writes, so that tokens can be compared as text.
  const auto id = Uuid::parse(text);
  return id ? std::optional(digest::hex(id->bytes)) : std::nullopt;
}

bool has_no_sessions(ServerClient& server, const std::string& workspace, const std::string& project) {
  try {
    const auto sessions = server.get_json<admin::AgentSessions>("/admin/sessions/by-agent",
                                                                {{"workspace", workspace}, {"project", project}});
    return std::ranges::all_of(sessions.by_agent, [](const auto& agent) { return agent.sessions == 0; });
  } catch (const std::exception& error) {
    // Only a refusal leads to the simpler question below, whether the project is used at all. Any
    // other error goes to the caller.
    if (!is_forbidden(error)) throw;
  }
  return !server.get_json<hooks::ProjectAnswer>("/hook/project", {{"workspace", workspace}, {"project", project}}).is_used;
}

bool may_import_unasked(std::string_view server_url) { return is_this_machine(server_url); }

std::vector<std::string> history_import_command(const Invocation& invocation, const Outbox& outbox,
                                                std::string_view server_name, const fs::path& directory,
                                                std::string_view session, std::chrono::milliseconds patience) {
  const fs::path& data_dir = invocation.config.data_dir;
  const HistoryImport import(data_dir, directory);
  if (!invocation.config.backfill_on_start || directory.empty() || session.empty() || import.is_done() ||
      !may_import_unasked(outbox.server()))
    return {};
  const auto claim = import.claim();
  if (!claim) return {};
  try {
    ServerClient server(build_server_target(outbox.server(), outbox.token(), true), invocation.localizer, patience);
    // An import that was cut off may have left sessions on the server, so one that goes on does
    // not ask whether the project is empty. Where it isn't, the note keeps later sessions from
    // asking again.
    if (claim->goes_on || is_empty_at(server, directory, invocation.env))
      return {program_path(), "--data-dir", data_dir, "backfill", "--auto", "--quiet", "--force",
              "--inflight-claim", claim->token, "--live-session", std::string(session),
              server_name.empty() ? "--server-url" : "--server-profile",
              server_name.empty() ? outbox.server() : std::string(server_name)};
    import.note_done();
  } catch (const std::exception&) {  // the next session tries again
  }
  import.release(claim->token);
  return {};
}

void start_history_import(const std::vector<std::string>& command, const fs::path& directory,
                          const fs::path& data_dir) {
  // If the start fails, the claim stays. After 30 minutes of silence another session can take it,
  // and goes on without asking the server.
  try {
    if (!command.empty()) start_detached(command, detached_log(data_dir, "backfill.log"),
                                        {"ORVANE_HOST_CWD=" + directory.native()});
  } catch (const std::exception&) {  // a later session takes it up
  }
}

}  // namespace orvane::cli
