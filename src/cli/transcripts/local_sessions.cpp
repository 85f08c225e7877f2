#include "cli/transcripts/local_sessions.h"

#include <algorithm>
#include <optional>
#include <map>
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
#include "cli/transcripts/forms.h"

namespace orvane::cli::transcripts {
namespace {

namespace fs = std::filesystem;
using Clock = std::chrono::steady_clock;

constexpr std::size_t most_sessions = 1000;

struct SessionFile {
  fs::path path;
  fs::file_time_type changed;
};

void list(const fs::path& folder, int folders, const Form& form, Clock::time_point end,
          std::vector<SessionFile>& files) {
  std::error_code failure;
  for (fs::directory_iterator entry(folder, failure), last; !failure && entry != last;
       entry.increment(failure)) {
    if (Clock::now() > end) return;
    std::error_code gone;
    if (folders > 0) {
      if (entry->is_directory(gone) && !entry->is_symlink(gone))
        list(entry->path(), folders - 1, form, end, files);
      continue;
    }
    const std::string name = entry->path().filename().native();
    if (!name.starts_with(form.prefix) || !name.ends_with(form.suffix)) continue;
    if (name.find('.') != name.rfind('.')) continue;  // ID.checkpoints.jsonl stands beside ID.jsonl
    const fs::file_time_type changed = entry->last_write_time(gone);
    if (!gone) files.push_back({entry->path(), changed});
  }
}

// What a file says of its session. All these agents say it near the beginning; a long prompt may stand before it.
struct Head {
  std::string directory;  // of Gemini CLI only the digest of that path
  std::string id;         // where it says one
};
std::optional<Head> head_of(const fs::path& path) {
  static const RE2 member(R"re("(?:cwd|projectHash)"\s*:\s*("(?:[^"\\]|\\.)*"))re");
  static const RE2 id(R"re("sessionId"\s*:\s*"([^"\\]+)")re");
  static const RE2 subagent(R"re("thread_source"\s*:\s*"subagent")re");
  const auto file = files::SharedFile::open(path);
  if (!file) return std::nullopt;
  for (std::size_t length = 16 * 1024; length <= 8 * 1024 * 1024; length *= 8) {
    const std::string text = file->read(0, length);
    std::string quoted;
    if (RE2::PartialMatch(text, member, &quoted)) {
      if (RE2::PartialMatch(std::string_view(text).substr(0, text.find('\n')), subagent)) return std::nullopt;
      const json::Value directory = json::parse_or_null(quoted);
      if (!directory.is_string()) return std::nullopt;
      Head head{.directory = std::string(directory.get_string())};
      RE2::PartialMatch(text, id, &head.id);
      return head;
    }
    if (text.size() < length) break;
  }
  return std::nullopt;
}

std::string id_of(const Form& form, const fs::path& file, const Head& head) {
  constexpr std::size_t uuid = 36;
  const std::string name = file.stem();
  switch (form.id) {
    case Form::Id::file: return name;
    case Form::Id::behind_underscore: return name.substr(name.rfind('_') + 1);
    case Form::Id::uuid: return name.substr(name.size() - std::min(uuid, name.size()));
    case Form::Id::folder: return file.parent_path().filename();
    case Form::Id::member: return head.id;
  }
  return {};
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

  // `place` is what the session says of its directory.
  bool is_here(const std::string& place) {
    const auto [known, is_new] = is_here_.try_emplace(place);
    if (is_new) known->second = place.starts_with('/') && home_of(place) == home_;
    return known->second;
  }

 private:
  const fs::path home_;
  std::map<std::string, bool> is_here_;
};

// Both versions of OpenCode keep all sessions in one database, each in a table of its own.
void search_open_code(Search& search, const ProcessEnv& env, std::vector<LocalSession>& found) {
  const fs::path file = agents::path_of(agents::agent_of(AgentKind::open_code).signs->folder, env) / "opencode.db";
  if (!fs::exists(file)) return;
  // While nobody has it open, reading it as usual would leave files beside it.
  const bool is_open = fs::exists(file.native() + "-wal");
  db::Connection db(is_open ? file
                            : fs::path("file:" + text::replace_all(percent_encode(file.native()), "%2F", "/") +
                                       "?immutable=1"),
                    db::Connection::Mode::read_only);
  for (const std::string table : {"session", "session_v2"}) {
    if (!db.value<bool>("SELECT EXISTS (SELECT 1 FROM sqlite_schema WHERE name = ?1)", table)) continue;
    for (const db::Row& row : db.query("SELECT directory, time_updated, id FROM " + table +
                                           " WHERE parent_id IS NULL ORDER BY time_updated DESC LIMIT ?1",
                                       std::int64_t(most_sessions))) {
      if (!search.is_here(row.get<std::string>(0))) continue;
      const std::chrono::sys_time<std::chrono::milliseconds> changed{
          std::chrono::milliseconds(row.get<std::int64_t>(1))};
      found.push_back({AgentKind::open_code, row.get<std::string>(2), file, std::chrono::file_clock::from_sys(changed)});
    }
  }
}

}  // namespace

std::vector<LocalSession> find_local_sessions(const fs::path& directory, Clock::time_point end, const ProcessEnv& env) {
  Search search(directory);
  std::vector<LocalSession> found;
  for (const Form& form : forms()) {
    try {
      std::vector<SessionFile> sessions;
      list(agents::path_of(agents::agent_of(form.agent).signs->folder, env), form.folders, form, end, sessions);
      std::ranges::sort(sessions, std::greater(), &SessionFile::changed);
      sessions.resize(std::min(sessions.size(), most_sessions));
      for (const SessionFile& session : sessions) {
        if (Clock::now() > end) return found;
        const auto head = head_of(session.path);
        if (head && search.is_here(head->directory))
          found.push_back(
              {form.agent, id_of(form, session.path, *head), session.path, session.changed, &form});
      }
    } catch (const std::exception&) {  // the agent has no folder here
    }
  }
  try {
    search_open_code(search, env, found);
  } catch (const std::exception&) {  // a version that keeps them in another way
  }
  return found;
}

}  // namespace orvane::cli::transcripts
