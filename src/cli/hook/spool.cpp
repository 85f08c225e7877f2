/*
 * Keeps events that wait for a server as JSON files, in a folder for each pair of server and
 * profile. add() and take_over() write them, and sort_into_queues() moves those that lie loose in
 * the parent folder. A drain goes through list() and read(), and reports back with try_again(),
 * note_failure() or note_success(). File names begin with the time of creation; order, age and the
 * progress of clean() rest on that. Processes share the folders without a lock, so new files get
 * their final name by a rename once they are written.
 */
#include "cli/hook/spool.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <chrono>
#include <stdexcept>
#include <system_error>

#include "base/digest.h"
#include "base/files.h"
#include "base/text.h"
#include "base/time.h"
#include "base/uuid.h"
#include "core/agents/payload.h"

namespace orvane::cli::spool {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

// What the server takes in one request.
constexpr std::size_t most_bytes = 10'485'760;
// Counted in different days on which a delivery failed, with no success noted in between.
constexpr std::size_t most_days_of_failure = 7;
// No hook lives that long.
constexpr auto longest_writing = 5min;

std::uint64_t now_ms() {
  return static_cast<std::uint64_t>(now_micros() / 1000);
}

// Files still being written end in ".json.tmp", and the notes of a queue have no such ending, so
// neither is taken for an event.
bool is_event(std::string_view name) { return name.ends_with(".json"); }

// By the name that its writer gave the file; 0 when it does not say.
std::uint64_t created_ms(std::string_view name) {
  // As many as add() writes. Reading stops at the first other character: "1700000000000-ab.json"
  // gives 1700000000000, and "note.json" leaves 0.
  constexpr std::size_t digits = 13;
  std::uint64_t time = 0;
  std::from_chars(name.data(), name.data() + std::min(name.size(), digits), time);
  return time;
}

// A writer has died with its event in a file that has no final name yet. One that is not whole is found
// out when it is read.
void finish(const fs::path& unfinished) {
  std::error_code failure;
  const auto written = fs::last_write_time(unfinished, failure);
  // The writer of a younger file may still be at work. A file whose time can't be read is left
  // alone too, as another process may have dealt with it.
  if (failure || fs::file_time_type::clock::now() - written < longest_writing) return;
  // Takes off the last ending alone: "a.json.tmp" becomes "a.json". If that exists already, the
  // unfinished file is removed, because a rename would replace the finished one.
  const fs::path file = fs::path(unfinished).replace_extension();
  if (file.extension() == ".json" && !fs::exists(file, failure))
    fs::rename(unfinished, file, failure);
  else
    fs::remove(unfinished, failure);
}

// By these the server knows where an event belongs, and some look as if a generator had made them.
bool tells_place(std::string_view member) {
  const std::string name = text::ascii_lower(member);
  // Compared with the end of the name in lower case, so "session_id", "sessionId" and "file_path"
  // all match.
  for (const char* end : {"id", "ids", "cwd", "path", "paths", "roots", "dir", "directory", "session"})
    if (name.ends_with(end)) return true;
  return false;
}

void clean_texts(json::Value& value, const Sanitizer& sanitizer) {
  if (json::Array* items = value.if_array()) {
    for (json::Value& item : *items) clean_texts(item, sanitizer);
  } else if (json::Object* members = value.if_object()) {
    for (auto& member : *members) {
      if (member.value().is_structured()) {
        clean_texts(member.value(), sanitizer);
      } else if (!tells_place(member.key())) {
        // Wrapped together with its name, so that the sanitizer sees that as well. The name must
        // still be there afterwards, since the value is fetched back by it.
        json::Value alone = json::Object{{member.key(), std::move(member.value())}};
        sanitizer.clean_texts(alone);
        member.value() = std::move(*alone.get_object().if_contains(member.key()));
      }
    }
  } else {
    sanitizer.clean_texts(value);
  }
}

// Nothing where that is no event that could be sent.
std::optional<Entry> parse(const std::string& content) {
  // These two errors mean that the content is damaged, and callers get nothing. Other exceptions
  // pass through to them.
  try {
    auto entry = record::from_json<Entry>(json::parse(content));
    json::Value payload = parse_payload(entry.body);
    // The agent's whole answer, which plugins leave in. What may be kept of it stands elsewhere.
    if (payload.is_object()) {
      payload.get_object().erase("last_assistant_message");
      payload.get_object().erase("prompt_response");
    }
    // Written anew even if nothing was erased: clean() compares its result with this text to see
    // whether anything changed, so both must come from the same writer.
    entry.body = json::write(payload);
    return entry;
  } catch (const json::ParseError&) {
    return std::nullopt;
  } catch (const record::Error&) {
    return std::nullopt;
  }
}

// Nobody sees half of it.
void write(const files::Directory& queue, const std::string& name, std::string_view content) {
  // The added ending hides the file from is_event() until it is complete. If the process dies
  // before the rename, finish() settles the matter later.
  const std::string unfinished = name + ".tmp";
  // For the owner alone, since an entry may hold a token.
  queue.write_new(unfinished, content, fs::perms::owner_read | fs::perms::owner_write);
  try {
    queue.rename(unfinished, queue, name);
  } catch (...) {
    queue.remove(unfinished);
    throw;
  }
  queue.flush();
}

}  // namespace

const record::Names& names_of(AuthMode) {
  using enum AuthMode;
  // These words stand in files that wait on disk. An enumerator can get another name, but a
  // changed word would no longer match them.
  static const record::Names names("SpoolAuthMode",
                                   {{token, "static"}, {login, "oidc"}, {none, "none"}});
  return names;
}

const record::Table& Entry::table() {
  static const auto table = record::Table::of<Entry>("SpoolEntry", {
      record::required<&Entry::url>("url"),
      record::required<&Entry::body>("body"),
      record::required<&Entry::created_ms>("created_ms"),
      record::required<&Entry::auth_mode>("auth_mode"),
      record::optional<&Entry::token>("token").left_out().holds_secrets(),
      record::defaulted<&Entry::attempts>("attempts"),
      record::optional<&Entry::profile>("profile").left_out(),
  });
  return table;
}

// The address without its query and route: "host/base/hook?a=1" gives "host/base". The view points
// into `url`, so it must not be used after that has changed.
std::string_view Entry::server() const {
  constexpr std::string_view route = "/hook";
  std::string_view server = std::string_view(url).substr(0, url.find('?'));
  if (server.ends_with(route)) server.remove_suffix(route.size());
  return server;
}

fs::path directory(const fs::path& data_dir) {
  return data_dir / "hook-spool";
}

fs::path queue(const fs::path& data_dir, std::string_view server, std::string_view profile) {
  // No profile and an empty one give the same folder. The server must be written as
  // Entry::server() returns it, since even one more slash at its end leads to another folder.
  return directory(data_dir) / digest::sha256_hex_of({server, profile}).substr(0, 16);
}

Waiting waiting_in(const fs::path& queue) {
  Waiting waiting;
  std::string oldest;
  // A folder that does not exist reads like an empty one: no events, and 0 for the oldest.
  std::error_code missing;
  for (const fs::directory_entry& file : fs::directory_iterator(queue, missing)) {
    const std::string& path = file.path().native();
    const std::string_view name = std::string_view(path).substr(path.rfind('/') + 1);
    if (!is_event(name)) continue;
    ++waiting.events;
    // Names begin with the time in 13 digits, so the smallest name is the oldest event and no file
    // has to be opened.
    if (oldest.empty() || name < oldest) oldest = name;
  }
  waiting.oldest_ms = created_ms(oldest);
  return waiting;
}

std::uint64_t attempts_in(const fs::path& queue) {
  std::uint64_t attempts = 0;
  std::error_code missing;
  for (const fs::directory_entry& file : fs::directory_iterator(queue, missing)) {
    if (!is_event(file.path().native())) continue;
    try {
      if (const auto entry = read(file.path())) attempts += entry->attempts;
    } catch (const std::exception&) {
      // A drain has just sent it.
    }
  }
  return attempts;
}

std::size_t count(const fs::path& data_dir) {
  // Events that have not been sorted yet lie in the parent folder itself and count as well.
  std::size_t events = waiting_in(directory(data_dir)).events;
  for (const fs::path& queue : queues(data_dir)) events += waiting_in(queue).events;
  return events;
}

Waiting add(const fs::path& data_dir, Entry entry) {
  // Serves for the file's name and, if the address has no key yet, for that too. It is stored with
  // the entry, so later tries send the same key.
  const std::string id = Uuid::generate().text();
  // By this the server knows the event when it comes again.
  if (entry.url.find("ingest_key=") == std::string::npos)
    entry.url += (entry.url.find('?') == std::string::npos ? "?ingest_key=" : "&ingest_key=") + id;
  // A token that comes with the event overrules the mode that was set.
  if (entry.token) entry.auth_mode = AuthMode::token;
  entry.created_ms = now_ms();
  const std::string content = json::write(record::to_json(entry));
  // Checked before anything is written, because read() gives nothing for a longer file.
  if (content.size() > most_bytes)
    throw std::runtime_error("hook spool entry exceeds its byte limit");

  const fs::path queue = spool::queue(data_dir, entry.server(), entry.profile.value_or(""));
  files::create_private_directories(queue);
  Waiting waiting = waiting_in(queue);
  // A full queue turns the new event away and keeps the old ones.
  if (waiting.events >= most_entries)
    throw std::runtime_error(fmt::format("{} events wait for this server already", waiting.events));
  // Padded with zeros so that names sort by time; the id keeps events of the same millisecond
  // apart.
  write(files::Directory(queue), fmt::format("{:013}-{}.json", entry.created_ms, id), content);
  // In a queue that was empty the new event is the oldest; otherwise the time found above stays.
  if (++waiting.events == 1) waiting.oldest_ms = entry.created_ms;
  return waiting;
}

std::size_t take_over(const fs::path& sandbox, std::string_view server, const std::string& key, std::string_view profile,
                      const fs::path& data_dir) {
  // The sandbox has the same layout, so the names of this path lead to the matching queue in
  // there, too.
  const fs::path own = queue(data_dir, server, profile);
  // No link leads out of there.
  const auto spool = files::Directory(sandbox).open(own.parent_path().filename());
  const auto waiting = spool ? spool->open(own.filename()) : std::nullopt;
  if (!waiting) return 0;
  std::size_t taken = 0;
  std::error_code gone;
  for (const fs::directory_entry& file : fs::directory_iterator(waiting->path(), gone)) {
    const std::string name = file.path().filename();
    if (!is_event(name) || taken == most_entries) continue;
    auto entry = parse(waiting->read(name, most_bytes).value_or(""));
    // The entry itself must name this server, whatever folder it lies in: the key that is set
    // below goes wherever the entry points.
    if (!entry || entry->server() != server || entry->profile.value_or("") != profile) continue;
    entry->auth_mode = key.empty() ? AuthMode::none : AuthMode::token;
    entry->token = key.empty() ? std::nullopt : std::optional(key);
    files::create_private_directories(own);
    // Written here before it is removed there. If the process ends in between, the event exists
    // twice under the same name instead of being lost.
    write(files::Directory(own), name, json::write(record::to_json(*entry)));
    waiting->remove(name);
    ++taken;
  }
  return taken;
}

// --- For drains ----------------------------------------------------------------------------------

std::size_t sort_into_queues(const fs::path& data_dir) {
  std::size_t damaged = 0;
  for (const fs::path& file : list(directory(data_dir))) {
    std::error_code gone;  // another process does the same
    try {
      if (const std::optional<Entry> entry = read(file)) {
        const fs::path queue = spool::queue(data_dir, entry->server(), entry->profile.value_or(""));
        files::create_private_directories(queue);
        // The file keeps its name, and with it the event's age and place in the order.
        fs::rename(file, queue / file.filename(), gone);
      } else if (fs::remove(file, gone)) {
        // Counted by the process whose removal succeeds, so two at the same work do not both
        // report the file.
        ++damaged;
      }
    } catch (const std::system_error&) {
      // Perhaps it can be read another time.
    }
  }
  return damaged;
}

std::vector<fs::path> queues(const fs::path& data_dir) {
  std::vector<fs::path> found;
  std::error_code missing;
  for (const fs::directory_entry& entry : fs::directory_iterator(directory(data_dir), missing))
    if (entry.is_directory(missing)) found.push_back(entry.path());
  return found;
}

// The folder must exist, or the iterator throws; clean() and note_failure() look for it first.
std::vector<fs::path> list(const fs::path& queue) {
  std::vector<fs::path> events;
  bool has_unfinished = false;
  const auto look = [&] {
    events.clear();
    for (const fs::directory_entry& file : fs::directory_iterator(queue)) {
      if (is_event(file.path().native())) events.push_back(file.path());
      has_unfinished |= file.path().extension() == ".tmp";
    }
  };
  look();
  if (has_unfinished) {
    for (const fs::directory_entry& file : fs::directory_iterator(queue))
      if (file.path().extension() == ".tmp") finish(file.path());
    // Finishing has renamed or removed files, so the list is made again from the start.
    look();
  }
  // All of them lie in one folder, so the order of the paths is that of the names: oldest first.
  std::ranges::sort(events, {}, &fs::path::native);
  return events;
}

// Gives nothing for a file that is too long or damaged, but throws for one that is gone.
// sort_into_queues() deletes the former and leaves the latter.
std::optional<Entry> read(const fs::path& file) {
  return fs::file_size(file) > most_bytes ? std::nullopt : parse(files::read(file));
}

bool try_again(const fs::path& file, std::uint32_t most_attempts) {
  // Many agents make all attempts within a second, and a folder that the server can't write to just now is mended later.
  constexpr std::uint64_t shortest_time = 10 * 60 * 1000;
  std::optional<Entry> entry = read(file);
  if (!entry) return false;
  ++entry->attempts;
  // The subtraction is unsigned, so a creation time ahead of the clock wraps round to a huge age.
  const bool is_old = now_ms() - entry->created_ms > shortest_time;  // also one from a clock that was ahead
  // With a limit of 5, an entry with 4 attempts from eleven minutes ago ends here and its file
  // stays as it was; one from two minutes ago is stored with 5 and may be tried again. A limit of
  // 0 means none.
  if (most_attempts != 0 && entry->attempts >= most_attempts && is_old) return false;
  files::replace(file, json::write(record::to_json(*entry)));
  return true;
}

// The times of the latest failures, one for each day, oldest first.
fs::path failures_path(const fs::path& queue) { return queue / ".failures"; }

std::size_t note_failure(const fs::path& queue) {
  if (!fs::exists(queue)) return 0;  // whoever removed it during the delivery wants nothing of it back
  constexpr std::uint64_t day = 24 * 60 * 60 * 1000;
  std::vector<std::uint64_t> days;
  const json::Value noted = json::parse_or_null(files::read_if_exists(failures_path(queue)).value_or(""));
  if (const json::Array* times = noted.if_array())
    for (const json::Value& time : *times) days.push_back(time.to_number<std::uint64_t>());
  // Whole days are compared, so further failures on the same day neither add a time nor write the
  // file.
  if (days.empty() || days.back() / day != now_ms() / day) {
    days.push_back(now_ms());
    // The eighth day pushes out the first, so the seven latest days of failure remain.
    if (days.size() > most_days_of_failure) days.erase(days.begin());
    files::replace(failures_path(queue), json::write(json::Array(days.begin(), days.end())));
  }
  if (days.size() < most_days_of_failure) return 0;
  std::size_t given_up = 0;
  for (const fs::path& file : list(queue)) {
    const std::uint64_t created = created_ms(file.filename().native());
    std::error_code gone;
    // The first of the seven times is the bound: with failures on days 1, 2, 3, 5, 6, 8 and 9, an
    // event from day 0 goes and one from day 2 stays. A name that tells no time gives 0, and its
    // event is kept.
    if (created != 0 && created < days.front() && fs::remove(file, gone)) ++given_up;
  }
  return given_up;
}

// The name of the last event that was cleaned. Later ones sort behind it.
fs::path cleaned_path(const fs::path& queue) { return queue / ".cleaned"; }

void clean(const fs::path& queue, const Sanitizer& sanitizer) {
  if (!fs::exists(queue)) return;
  const std::string last = files::read_trimmed(cleaned_path(queue)).value_or("");
  std::string newest = last;
  // Whoever brings the server its events waits for this. What is left comes next time.
  std::size_t left = 200;
  for (const fs::path& file : list(queue)) {
    // The mark lets calls go on where the last one stopped: a queue of 450 events takes three,
    // with 200, 200 and 50.
    if (file.filename().native() <= last) continue;
    if (left-- == 0) break;
    // Moves on before the file is read, so a damaged one is passed over and does not hold up those
    // behind it.
    newest = file.filename();
    std::optional<Entry> entry = read(file);
    if (!entry) continue;
    json::Value payload = json::parse(entry->body);
    clean_texts(payload, sanitizer);
    std::string body = json::write(payload);
    if (body == entry->body) continue;
    entry->body = std::move(body);
    files::replace(file, json::write(record::to_json(*entry)));
  }
  // Set after the events have been replaced. If something throws before, the next call goes over
  // the same ones again.
  if (newest != last) files::replace(cleaned_path(queue), newest);
}

// Days of failure count from nothing after a delivery, and clean() begins again with the oldest
// event that is left. It is no error if either note does not exist.
void note_success(const fs::path& queue) {
  std::error_code ignored;
  fs::remove(failures_path(queue), ignored);
  fs::remove(cleaned_path(queue), ignored);
}

}  // namespace orvane::cli::spool
