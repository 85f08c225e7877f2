/*
 * Keeps a folder for each run under `runs`, in which run.json is what makes it a run.
 * RunFolder::create makes the folder, takes its lock and writes the entry; left_behind gathers the
 * folders that nobody holds and whose agents are silent, and take_over copies ended runs out of a
 * sandbox by way of create. A RunFolder owns its lock, so whoever has one may write or remove the
 * run. Folders that can't be understood are passed over, so that one bad folder does not stop the
 * others.
 */
#include "cli/workstreams/journal.h"

#include <algorithm>
#include <system_error>

#include "base/files.h"
#include "base/text.h"
#include "cli/checkout/checkout.h"
#include "cli/harness/harnesses.h"
#include "cli/hook/managed_run.h"
#include "cli/transcripts/local_sessions.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;

fs::path all_runs(const fs::path& data_dir) { return data_dir / "runs"; }

// Throws on text that is no entry, which both callers catch for each folder. The paths get their
// names on disk because take_over compares the directory as text.
RunEntry read_entry(std::string_view text) {
  auto entry = record::from_json<RunEntry>(json::parse(text));
  for (std::string* place : {&entry.directory, &entry.store}) *place = with_names_on_disk(*place);
  return entry;
}

}  // namespace

const record::Table& RunEntry::table() {
  using E = RunEntry;
  static const auto table = record::Table::of<E>("RunEntry", {
      record::required<&E::server>("server"),
      record::optional<&E::run_id>("run_id").left_out(),
      record::optional<&E::workstream>("workstream").left_out(),
      record::required<&E::agent>("agent"),
      record::required<&E::directory>("directory"),
      record::required<&E::store>("store"),
      record::required<&E::place>("place"),
      record::required<&E::started_at>("started_at"),
      record::optional<&E::session>("session").left_out(),
      record::optional<&E::source_cursor>("source_cursor").left_out(),
      record::optional<&E::exit_code>("exit_code").left_out(),
      record::defaulted<&E::was_refused>("was_refused"),
      record::defaulted<&E::is_attached>("is_attached"),
  });
  return table;
}

RunFolder RunFolder::create(const fs::path& data_dir, const RunEntry& entry) {
  const fs::path folder = all_runs(data_dir) / Uuid::generate().text();
  files::create_private_directories(folder);
  // Taken before run.json is written: left_behind finds either no entry yet or a lock that is
  // held, and never takes a run that is just beginning.
  auto lock = FileLock::try_lock(folder / "lock");
  if (!lock) throw std::system_error(std::make_error_code(std::errc::device_or_resource_busy), folder);
  RunFolder run(folder, std::move(*lock));
  run.write(entry);
  expect_sessions(run.sessions(), entry.agent);
  return run;
}

std::vector<RunFolder> RunFolder::left_behind(const fs::path& data_dir) {
  // Listed in full first, since the loop below removes some of these folders.
  std::vector<fs::path> folders;
  std::error_code missing;
  for (fs::directory_iterator each(all_runs(data_dir), missing), last; !missing && each != last; each.increment(missing))
    folders.push_back(each->path());
  std::ranges::sort(folders);
  std::vector<RunFolder> runs;
  for (const fs::path& folder : folders) {
    try {
      const auto text = files::read_if_exists(folder / "run.json");
      if (!text) {  // one that was ended while it began, or is just beginning
        // create makes the folder a moment before run.json, so one without it gets a minute before
        // it counts as abandoned.
        if (fs::last_write_time(folder) < fs::file_time_type::clock::now() - std::chrono::minutes(1)) fs::remove_all(folder);
        continue;
      }
      auto lock = FileLock::try_lock(folder / "lock");
      // Looked for again under the lock, because the former holder may have removed the run after
      // it was read above.
      if (!lock || !fs::exists(folder / "run.json")) continue;
      RunFolder run(folder, std::move(*lock));
      if (is_at_work(run.sessions())) continue;  // more will be said
      // Goes before the entry is parsed, so that a broken run.json does not keep it.
      std::error_code ignored;
      fs::remove_all(run.context(), ignored);
      run.entry_ = read_entry(*text);
      if (run.entry_.started_at < now_micros() - 30 * micros_per_day) run.remove();
      else runs.push_back(std::move(run));
    } catch (const std::exception&) {  // whatever that is, it is no run of ours
    }
  }
  return runs;
}

void RunFolder::take_over(const fs::path& sandbox, const std::string& directory, const std::string& place,
                          const Invocation& invocation) {
  // 1,048,576 bytes for each file, so that an agent can't fill our memory with what it left.
  constexpr std::size_t most = 1 << 20;
  std::error_code missing;
  for (fs::directory_iterator each(all_runs(sandbox), missing), last; !missing && each != last; each.increment(missing)) {
    try {
      // It follows no links.
      const auto runs = files::Directory(sandbox).open(all_runs("").filename());
      // Once open, the folder is read from and cleaned up through this handle alone, not by a path
      // that could lead elsewhere later.
      const auto folder = runs ? runs->open(each->path().filename()) : std::nullopt;
      const auto text = folder ? folder->read("run.json", most) : std::nullopt;
      if (!text) continue;
      RunEntry entry = read_entry(*text);
      if (entry.directory != directory || !entry.exit_code) continue;  // it may still last
      // An agent for which there is no harness can't be read, so its run stays where it is.
      if (std::ranges::count(harnesses(), entry.agent, &Harness::agent) == 0) continue;
      // Out here we would read for it what it may not.
      if (entry.store != transcripts::usual_store_of(entry.agent, invocation.env))
        entry.store = transcripts::store_of(entry.agent, invocation.env);
      // From the caller, whatever the entry said: the sandbox does not choose the project that
      // gets its work.
      entry.place = place;
      const auto is_of_checkout = [&](const std::string& id) {
        const auto session = transcripts::find_local_session(entry.agent, id, entry.store, directory);
        return session && transcripts::is_of_checkout(*session, directory);
      };
      // The cursor belongs to the session and means nothing without it, so both go together. The
      // run itself is still taken over.
      if (entry.session && !is_of_checkout(*entry.session)) entry.session = entry.source_cursor = std::nullopt;
      const RunFolder run = create(invocation.config.data_dir, entry);
      const fs::path told = run.folder_ / "told";
      // The sandbox's list of sessions is kept apart in `told`, and only ids that pass the check
      // reach the run's own list. A missing list counts as empty.
      files::replace(told, folder->read("sessions", most).value_or(""));
      for (const std::string& id : joined_sessions(told))
        if (is_of_checkout(id)) add_session(run.sessions(), id);
      // Last, so that a failure before this leaves the entry in the sandbox, to be tried again.
      folder->remove("run.json");
    } catch (const std::exception&) {  // whatever that is, it is no run of ours
    }
  }
}

// Directory names may hold bytes that are not UTF-8, which JSON can't carry, so the text is mended
// before it is stored.
void RunFolder::write(const RunEntry& entry) {
  entry_ = entry;
  files::replace(folder_ / "run.json", text::to_valid_utf8(json::write(record::to_json(entry))) + "\n");
}

void RunFolder::remove() {
  std::error_code ignored;
  fs::remove(folder_ / "run.json", ignored);  // first: without it there is no run
  fs::remove_all(folder_, ignored);
}

}  // namespace orvane::cli
