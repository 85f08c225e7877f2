/*
 * Finds the sessions that agents have stored on this machine and ties each to the checkout in
 * which it took place. Each form describes one way of storing them: files are listed, sorted by
 * time and opened for their head, while databases are queried for rows. A Search object, shared by
 * all forms of one request, decides whether a directory belongs to the checkout and remembers its
 * answers. A form that throws is passed over, so one agent's unusual folder does not hide the
 * sessions of the others. Deadlines cut the work short and leave what was found until then.
 */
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
#include "base/text.h"
#include "cli/agents/table.h"
#include "cli/checkout/checkout.h"
#include "cli/checkout/ignored_files.h"
#include "cli/checkout/strangers_files.h"
#include "cli/settings/config.h"
#include "cli/transcripts/forms.h"

namespace orvane::cli::transcripts {
namespace {

namespace fs = std::filesystem;
using Clock = std::chrono::steady_clock;

// Holds for each form by itself, not for all forms together.
constexpr std::size_t most_sessions = 1000;

struct SessionFile {
  fs::path path;
  fs::file_time_type changed;
};

// `id`: only what has it somewhere in its path. Looking at each of thousands of files would be felt.
void list(const fs::path& folder, int folders, const Form& form, Clock::time_point end, std::vector<SessionFile>& files,
          std::string_view id = {}) {
  // With an error code, a folder that is missing or unreadable ends the loop instead of throwing,
  // and its siblings are still listed.
  std::error_code failure;
  for (fs::directory_iterator entry(folder, failure), last; !failure && entry != last;
       entry.increment(failure)) {
    // What has been collected so far stays in `files`, and the callers go on with it.
    if (Clock::now() > end) return;
    std::error_code gone;
    if (entry->is_directory(gone)) {
      // `folders` is how many levels may still be entered; at 0 only the files right here count.
      // Linked folders are not entered, as they could lead in circles or out of the store.
      if (folders > 0 && !entry->is_symlink(gone)) list(entry->path(), folders - 1, form, end, files, id);
      continue;
    }
    // Where its user has chosen the folder, an agent may put all of them right there.
    const std::string name = entry->path().filename().native();
    if (!name.starts_with(form.prefix) || !name.ends_with(form.suffix)) continue;
    if (name.find('.') != name.rfind('.')) continue;  // ID.checkpoints.jsonl stands beside ID.jsonl
    // The default empty id is found in every path, so it filters nothing.
    if (entry->path().native().find(id) == std::string::npos) continue;
    const fs::file_time_type changed = entry->last_write_time(gone);
    // A file can vanish between the listing and the question for its time; it is then left out.
    if (!gone) files.push_back({entry->path(), changed});
  }
}

// What a file says of its session. All these agents say it near the beginning; a long prompt may stand before it.
struct Head {
  std::string directory;  // of Gemini CLI only the digest of that path
  std::string id;         // where it says one
};
// Gives nothing for the session of a subagent, and for a file that names no directory within its
// first 8 MiB.
std::optional<Head> head_of(const fs::path& path, const Form& form) {
  // Some forms tell the directory by the path alone, so the file is not opened and the id stays
  // empty.
  if (form.directory) return Head{form.directory(path), {}};
  // Captures the string with its quotes, so that it can be parsed as JSON. Of a list, such as that
  // of workspacePaths, it takes the first element.
  static const RE2 member(R"re("(?:cwd|projectHash|workspacePaths)"\s*:\s*\[?\s*("(?:[^"\\]|\\.)*"))re");
  static const RE2 id(R"re("sessionId"\s*:\s*"([^"\\]+)")re");
  static const RE2 subagent(R"re("(?:thread_source|session_kind)"\s*:\s*"subagent")re");
  const auto file = files::SharedFile::open(path);
  if (!file) return std::nullopt;
  // Reads 16 KiB, 128 KiB, 1 MiB and at last 8 MiB, each time from the beginning, so that a string
  // cut off by one length is whole in the next.
  for (std::size_t length = 16 * 1024; length <= 8 * 1024 * 1024; length *= 8) {
    const std::string text = file->read(0, length);
    std::string quoted;
    if (RE2::PartialMatch(text, member, &quoted)) {
      // Later lines may quote anything.
      const std::size_t end = form.records.empty() ? text.find('\n') : text.npos;
      // Without `records` only the first line is searched. With them it is all of the text read so
      // far, which a head spread over several lines needs.
      if (RE2::PartialMatch(std::string_view(text).substr(0, end), subagent)) return std::nullopt;
      // Parsing resolves the escapes in the path. A string with a bad escape, such as "\q",
      // becomes null, and the file is passed over.
      const json::Value directory = json::parse_or_null(quoted);
      if (!directory.is_string()) return std::nullopt;
      Head head{.directory = std::string(directory.get_string())};
      RE2::PartialMatch(text, id, &head.id);
      return head;
    }
    // A short read means that the file has ended, so a greater length would bring nothing new.
    if (text.size() < length) break;
  }
  return std::nullopt;
}

std::string id_of(const Form& form, const fs::path& file, const Head& head) {
  const std::string name = file.stem();
  switch (form.id) {
    case Form::Id::file: return name;
    // "2026_a" gives "a". Without an underscore rfind returns npos, and adding 1 wraps it to 0, so
    // the whole name is the id.
    case Form::Id::behind_underscore: return name.substr(name.rfind('_') + 1);
    case Form::Id::uuid: return std::string(uuid_in(name));
    // For session_1/state.json this is "session_1".
    case Form::Id::folder: return file.parent_path().filename();
    case Form::Id::member: return head.id;
  }
  return {};
}

// The same for all working trees of a repository.
fs::path home_of(const fs::path& directory) {
  // Working trees share the repository's metadata folder, which makes it fit for comparing them.
  // Outside a repository the directory stands for itself.
  const auto repository = find_repository(directory);
  return files::absolutize(repository ? repository->metadata : directory);
}

// Answers for one directory whether other places belong to the same checkout. Finding a repository
// touches the disk, so each place is examined once and its answer kept, also when it is no.
class Search {
 public:
  explicit Search(const fs::path& directory) : home_(home_of(directory)), directory_(directory) {
    const auto repository = find_repository(directory);
    root_ = repository ? repository->root : directory;
    // Gemini CLI stores a digest in place of the path. A digest cannot be turned back, so those of
    // the two likely directories are entered beforehand; a session begun in another subdirectory
    // is not recognized.
    for (const fs::path& known : {directory, root_})
      known_[digest::sha256_hex(files::absolutize(known).native())] = known;
  }

  const fs::path& root() const { return root_; }

  // The nearest directory that has the file, from here up to the root of the checkout.
  fs::path holder_of(std::string_view file) const {
    std::error_code unknown;
    // The root itself is not tested but returned as the last resort, so the caller must still
    // check that the file exists there.
    for (fs::path each = directory_; files::is_within(each, root_) && each != root_; each = each.parent_path())
      if (fs::exists(each / file, unknown)) return each;
    return root_;
  }

  // The directory that a session means by `place`; empty where that is none of ours.
  const std::string& find(const std::string& place) {
    // A new place gets an empty string at once, which stands as the answer unless it is replaced
    // below. References into a std::map survive later insertions, so the returned one stays valid
    // as long as this object.
    const auto [known, is_new] = known_.try_emplace(place);
    // An unknown digest or a relative path ends here, with the empty answer.
    if (!is_new || !place.starts_with('/')) return known->second;
    const fs::path directory = with_names_on_disk(place);
    if (home_of(directory) == home_) known->second = directory;
    return known->second;
  }

 private:
  const fs::path home_;
  const fs::path directory_;
  fs::path root_;
  std::map<std::string, std::string> known_;
};

// Finds the newest file with this id, whichever directory it belongs to, with neither a deadline
// nor the limit on the number of sessions.
std::optional<LocalSession> find_file(const Form& form, std::string_view id, const fs::path& store) {
  std::vector<SessionFile> sessions;
  // If the id is written inside the file, the path cannot narrow the list, and all files of the
  // form have to be considered.
  const bool is_in_path = form.id != Form::Id::member;
  list((store / form.root).lexically_normal(), form.folders, form, Clock::time_point::max(), sessions,
       is_in_path ? id : std::string_view());
  std::ranges::sort(sessions, std::greater(), &SessionFile::changed);
  for (const SessionFile& session : sessions) {
    // Heads are read beforehand only if the id is in them; otherwise the empty Head lets the path
    // decide, and only the match is opened.
    const auto head = form.id == Form::Id::member ? head_of(session.path, form) : Head();
    // The list has matched the id anywhere in the path, so "a" would also bring "ab.jsonl"; here
    // it must be equal. A match whose head gives nothing is still returned, with an empty
    // directory.
    if (head && id_of(form, session.path, *head) == id)
      return LocalSession{form.agent, std::string(id), head_of(session.path, form).value_or(Head()).directory,
                          session.path, session.changed, &form};
  }
  return std::nullopt;
}

void search_files(const Form& form, Search& search, Clock::time_point end, const fs::path& store,
                  std::vector<LocalSession>& found) {
  std::vector<SessionFile> sessions;
  list((store / form.root).lexically_normal(), form.folders, form, end, sessions);
  // Sorting has to come before the cut, so that the oldest are dropped.
  std::ranges::sort(sessions, std::greater(), &SessionFile::changed);
  sessions.resize(std::min(sessions.size(), most_sessions));
  for (const SessionFile& session : sessions) {
    if (Clock::now() > end) return;
    const auto head = head_of(session.path, form);
    const std::string directory = head ? search.find(head->directory) : "";
    // A file without a head has an empty directory too, so `head` may be dereferenced below.
    if (directory.empty()) continue;
    LocalSession local{form.agent, id_of(form, session.path, *head), directory, session.path, session.changed, &form};
    // With `pieces`, several files can make up one session. The newest comes first, so whatever
    // has the same id later is older and is dropped.
    const bool is_older_piece = form.pieces && std::ranges::any_of(found, [&](const LocalSession& each) {
      return each.agent == local.agent && each.id == local.id;
    });
    if (!is_older_piece) found.push_back(std::move(local));
  }
}

void search_database(const Form& form, Search& search, const fs::path& store, std::vector<LocalSession>& found) {
  const bool is_in_checkout = form.database->is_in_checkout;
  // A database in the checkout is looked for from the directory upwards; any other has its fixed
  // place in the store.
  const fs::path holder = is_in_checkout ? search.holder_of(form.database->file) : store;
  const fs::path file = holder / form.database->file;
  if (!fs::exists(file)) return;
  // Whoever has made the repository could put words into its user's mouth.
  if (is_in_checkout) {
    const std::string name = file.lexically_relative(search.root());
    // A link could lead to a file outside the checkout. The "-wal" file counts as well, because
    // SQLite reads it together with the database.
    if (fs::is_symlink(file) || fs::is_symlink(file.native() + "-wal")) return;
    // A file that the ignore rules do not cover may have come with the repository, so it is not
    // read.
    if (!IgnoredFiles(search.root(), name).cover(name)) return;
  }
  strangers_files::read_rows(file, form.database->table, form.database->sessions, std::to_string(most_sessions),
                             std::chrono::seconds(2), [&](const strangers_files::Row& row) {
    // Rows of a database in the checkout need not name a directory: the one that holds the
    // database is taken.
    const std::string directory = is_in_checkout ? holder.native() : search.find(row.name);
    if (directory.empty()) return;
    // The row counts milliseconds since the Unix epoch. They are converted to the file clock, so
    // that rows and files can be compared by time.
    const std::chrono::sys_time<std::chrono::milliseconds> changed{std::chrono::milliseconds(row.number)};
    LocalSession session{form.agent, row.text.value_or(""), directory, file, std::chrono::file_clock::from_sys(changed), &form};
    // A later version of the agent takes over the sessions of an earlier one, with their names.
    const auto other = std::ranges::find_if(found, [&](const LocalSession& each) {
      return each.agent == session.agent && each.id == session.id;
    });
    // At equal times the later form wins, so the order of the forms matters here.
    if (other == found.end())
      found.push_back(std::move(session));
    else if (other->changed <= session.changed)
      *other = std::move(session);
  });
}

void search_forms(AgentKind agent, Search& search, const fs::path& store, Clock::time_point end,
                  std::vector<LocalSession>& found) {
  for (const Form& form : forms()) {
    // The deadline is checked between forms; a database search that has begun runs on under its
    // own limit of two seconds.
    if (form.agent != agent || Clock::now() > end) continue;
    try {
      form.database ? search_database(form, search, store, found) : search_files(form, search, end, store, found);
    } catch (const std::exception&) {  // the agent has no folder here, or keeps its sessions in another way by now
    }
  }
}

}  // namespace

bool is_of_checkout(const LocalSession& session, const fs::path& directory) {
  return !Search(directory).find(session.directory).empty();
}

// The session must have its form set, as those found here do. Forms that keep files give false.
bool is_in_checkout(const LocalSession& session) { return session.form->database && session.form->database->is_in_checkout; }

fs::path store_of(AgentKind agent, const ProcessEnv& env) {
  const auto& signs = agents::agent_of(agent).signs;
  if (!signs) return {};
  // The variable's value may be relative, so it is made absolute before use.
  const auto chosen = env.path(signs->sessions_variable);
  return chosen ? files::absolutize(*chosen) : agents::path_of(signs->folder, env);
}

fs::path usual_store_of(AgentKind agent, const ProcessEnv& env) {
  // An environment with nothing but HOME hides the variable by which the user may have chosen
  // another folder.
  return store_of(agent, ProcessEnv{{"HOME", env.home().value_or("").native()}});
}

std::vector<LocalSession> find_local_sessions(AgentKind agent, const fs::path& store, const fs::path& directory,
                                              Clock::time_point end) {
  Search search(directory);
  std::vector<LocalSession> found;
  search_forms(agent, search, store, end, found);
  return found;
}

std::vector<LocalSession> find_local_sessions(const fs::path& directory, Clock::time_point end, const ProcessEnv& env) {
  Search search(directory);
  std::vector<LocalSession> found;
  std::optional<AgentKind> last;
  try {
    // search_forms goes through all forms of an agent by itself, so it is called only where the
    // agent changes: for forms A, A, B it runs twice. If the forms of A were split up, its
    // sessions would be searched for again.
    for (const Form& form : forms())  // those of an agent stand together
      if (std::exchange(last, form.agent) != form.agent)
        search_forms(form.agent, search, store_of(form.agent, env), end, found);
  } catch (const ConfigError&) {  // its user has no home
  }
  return found;
}

std::optional<LocalSession> find_local_session(AgentKind agent, std::string_view id, const fs::path& store,
                                               const fs::path& directory) {
  // A later version of the agent takes over the sessions of an earlier one, with their names, and leaves those as they are.
  std::optional<LocalSession> latest;
  // Keeps the newest across all forms; at equal times the one taken last stays.
  const auto take = [&](LocalSession session) {
    if (!latest || latest->changed <= session.changed) latest = std::move(session);
  };
  for (const Form& form : forms()) {
    if (form.agent != agent) continue;
    try {
      // Files are matched by id alone. For a database, its sessions are collected as for a listing
      // and then filtered by id.
      if (!form.database) {
        if (auto found = find_file(form, id, store)) take(std::move(*found));
        continue;
      }
      Search search(directory);
      std::vector<LocalSession> found;
      search_database(form, search, store, found);
      for (LocalSession& session : found)
        if (session.id == id) take(std::move(session));
    } catch (const std::exception&) {  // it has none here
    }
  }
  return latest;
}

}  // namespace orvane::cli::transcripts
