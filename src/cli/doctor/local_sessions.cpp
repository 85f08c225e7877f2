#include "cli/doctor/local_sessions.h"

#include <algorithm>
#include <optional>
#include <re2/re2.h>
#include <string>
#include <string_view>
#include <vector>

#include "base/digest.h"
#include "base/files.h"
#include "base/json.h"
#include "base/sqlite.h"
#include "base/text.h"
#include "base/url.h"
#include "cli/agents/table.h"
#include "cli/checkout/checkout.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using Clock = std::chrono::steady_clock;

constexpr std::size_t most_sessions = 1000;

// Below the folder that the table of agents names as a sign of them. Subagents have files
// elsewhere.
struct Store {
  AgentKind agent;
  int folders;  // between that folder and the file which says where the session works
  std::string_view prefix;
  std::string_view suffix;
};
constexpr Store stores[] = {
    {AgentKind::claude_code, 1, "", ".jsonl"},
    {AgentKind::codex, 3, "rollout-", ".jsonl"},
    {AgentKind::command_code, 1, "", ".jsonl"},
    {AgentKind::copilot_cli, 1, "events.jsonl", ""},
    {AgentKind::gemini_cli, 2, "session-", ".jsonl"},
    {AgentKind::grok, 2, "summary.json", ""},
    {AgentKind::kimi_code, 2, "state.json", ""},
    {AgentKind::omp, 1, "", ".jsonl"},
    {AgentKind::pi, 1, "", ".jsonl"},
};

struct SessionFile {
  fs::path path;
  fs::file_time_type changed;
};

void list(const fs::path& folder, int folders, const Store& store, Clock::time_point end,
          std::vector<SessionFile>& files) {
  std::error_code failure;
  for (fs::directory_iterator entry(folder, failure), last; !failure && entry != last;
       entry.increment(failure)) {
    if (Clock::now() > end) return;
    std::error_code gone;
    if (folders > 0) {
      if (entry->is_directory(gone) && !entry->is_symlink(gone))
        list(entry->path(), folders - 1, store, end, files);
      continue;
    }
    const std::string name = entry->path().filename().native();
    if (!name.starts_with(store.prefix) || !name.ends_with(store.suffix)) continue;
    if (name.find('.') != name.rfind('.')) continue;  // ID.checkpoints.jsonl stands beside ID.jsonl
    const fs::file_time_type changed = entry->last_write_time(gone);
    if (!gone) files.push_back({entry->path(), changed});
  }
}

// Where the session works; of Gemini CLI only the digest of that path. All these agents say it near
// the beginning of the file; a long prompt may stand before it.
std::optional<std::string> directory_of(const fs::path& path) {
  static const RE2 member(R"re("(?:cwd|projectHash)"\s*:\s*("(?:[^"\\]|\\.)*"))re");
  static const RE2 subagent(R"re("thread_source"\s*:\s*"subagent")re");
  const auto file = files::SharedFile::open(path);
  if (!file) return std::nullopt;
  for (std::size_t length = 16 * 1024; length <= 1024 * 1024; length *= 8) {
    const std::string head = file->read(0, length);
    std::string quoted;
    if (RE2::PartialMatch(head, member, &quoted)) {
      if (RE2::PartialMatch(std::string_view(head).substr(0, head.find('\n')), subagent))
        return std::nullopt;
      const json::Value directory = json::parse_or_null(quoted);
      return directory.is_string() ? std::optional<std::string>(directory.get_string())
                                   : std::nullopt;
    }
    if (head.size() < length) break;
  }
  return std::nullopt;
}

// The same for all working trees of a repository.
fs::path home_of(const fs::path& directory) {
  const auto repository = find_repository(directory);
  return files::absolutize(repository ? repository->metadata : directory);
}

class Search {
 public:
  explicit Search(const fs::path& directory) : home_(home_of(directory)) {
    const auto repository = find_repository(directory);
    for (const fs::path& known : {directory, repository ? repository->root : directory})
      is_here_[digest::sha256_hex(files::absolutize(known).native())] = true;
  }

  // Those of an agent come the latest first.
  void count(AgentKind agent, const std::string& place, const SessionFile& session,
             fs::file_time_type recent_since) {
    const auto [known, is_new] = is_here_.try_emplace(place);
    if (is_new) known->second = place.starts_with('/') && home_of(place) == home_;
    if (!known->second) return;
    LocalSessions& counted = found[agent];
    if (counted.total++ == 0) {
      counted.latest = session.changed;
      counted.latest_file = session.path;
    }
    if (session.changed >= recent_since) ++counted.recent;
    if (counted.files.empty() || counted.files.back() != session.path)
      counted.files.push_back(session.path);
  }

  std::map<AgentKind, LocalSessions> found;

 private:
  const fs::path home_;
  std::map<std::string, bool> is_here_;  // by what a session says of its directory
};

// Both versions of OpenCode keep all sessions in one database, each in a table of its own.
void search_open_code(Search& search, fs::file_time_type recent_since, const ProcessEnv& env) {
  const fs::path file =
      agents::path_of(agents::agent_of(AgentKind::open_code).signs->folder, env) / "opencode.db";
  if (!fs::exists(file)) return;
  // While nobody has it open, reading it as usual would leave files beside it.
  const bool is_open = fs::exists(file.native() + "-wal");
  db::Connection db(
      is_open ? file
              : fs::path("file:" + text::replace_all(percent_encode(file.native()), "%2F", "/") +
                         "?immutable=1"),
      db::Connection::Mode::read_only);
  for (const std::string table : {"session", "session_v2"}) {
    if (!db.value<bool>("SELECT EXISTS (SELECT 1 FROM sqlite_schema WHERE name = ?1)", table))
      continue;
    for (const db::Row& row :
         db.query("SELECT directory, time_updated FROM " + table +
                      " WHERE parent_id IS NULL ORDER BY time_updated DESC LIMIT ?1",
                  std::int64_t(most_sessions))) {
      const std::chrono::sys_time<std::chrono::milliseconds> changed{
          std::chrono::milliseconds(row.get<std::int64_t>(1))};
      search.count(AgentKind::open_code, row.get<std::string>(0),
                   {file, std::chrono::file_clock::from_sys(changed)}, recent_since);
    }
  }
}

}  // namespace

std::map<AgentKind, LocalSessions> find_local_sessions(const fs::path& directory,
                                                       fs::file_time_type recent_since,
                                                       Clock::time_point end,
                                                       const ProcessEnv& env) {
  Search search(directory);
  for (const Store& store : stores) {
    try {
      std::vector<SessionFile> sessions;
      list(agents::path_of(agents::agent_of(store.agent).signs->folder, env), store.folders, store,
           end, sessions);
      std::ranges::sort(sessions, std::greater(), &SessionFile::changed);
      sessions.resize(std::min(sessions.size(), most_sessions));
      for (const SessionFile& session : sessions) {
        if (Clock::now() > end) return std::move(search.found);
        if (const auto place = directory_of(session.path))
          search.count(store.agent, *place, session, recent_since);
      }
    } catch (const std::exception&) {  // the agent has no folder here
    }
  }
  try {
    search_open_code(search, recent_since, env);
  } catch (const std::exception&) {  // a version that keeps them in another way
  }
  return std::move(search.found);
}

}  // namespace orvane::cli
