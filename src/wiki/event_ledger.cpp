/*
 * Writes events into monthly ledger files, and moves those of a purge from one directory's ledgers
 * to another's. One mutex guards both, so no event is appended between reading a ledger and
 * writing it back.
 */
#include "wiki/event_ledger.h"

#include <fmt/format.h>
#include <map>
#include <mutex>
#include <set>

#include "base/time.h"

namespace orvane::wiki {
namespace {

// Nothing is added while a file is written anew.
std::mutex changing;

std::string ledger_of(Micros at) { return "log-" + utc_date(at).substr(0, 7) + ".md"; }

constexpr std::string_view beginning = "## [";

std::string line_of(const LedgerEvent& event) {
  return fmt::format("{}{}] {} | {}\n", beginning, rfc3339(event.at), event.kind, event.title);
}

}  // namespace

// Whoever holds this must not call `note_event` or `move_events` in the same thread: both lock the
// same mutex, which is not recursive.
std::unique_lock<std::mutex> hold_events() { return std::unique_lock(changing); }

void note_event(Files& files, const Scope& project, const LedgerEvent& event) {
  const std::lock_guard lock(changing);
  if (const std::string file = files.present_place(page_file(project.workspace, project.project, ledger_of(event.at))); !file.empty())
    files.append_events(file, line_of(event));
}

void move_events(Files& files, const file_moves::Move& move, const std::function<bool(Micros at)>& has_row) {
  const sessions::PurgedEvents events = sessions::events_in(move.mark);
  std::set<std::string> known;
  for (const LedgerEvent& event : events.known) known.insert(line_of(event));
  const auto goes = [&](const std::string& line, Micros at) {
    // An event goes if its line is known, or if its time is in the range, `end` excluded, and no
    // row has it. `has_row` runs under the lock.
    return known.contains(line) || (events.begin <= at && at < events.end && !has_row(at));
  };
  // Keyed by the line, so an event that several copies of a ledger hold is appended once.
  std::map<std::string, Micros> found;
  const std::lock_guard lock(changing);
  std::vector<std::string> ledgers;  // with the copies that synchronisers make
  files.for_each(
      move.source,
      [&](const std::string& file) {
        if (files.is_log_page(file)) ledgers.push_back(file);
      },
      Files::Obstacles::passed_over);
  for (const std::string& file : ledgers) {
    const std::string text = files.read(file).value_or("");
    std::string rest;
    // A title may go on over several lines.
    for (std::size_t begin = 0, end; begin < text.size(); begin = end) {
      end = text.find("\n" + std::string(beginning), begin);
      // The line break stays with the event before it. What precedes the first heading has no time
      // and is kept.
      end = end == text.npos ? text.size() : end + 1;
      std::string line = text.substr(begin, end - begin);
      const auto at = line.starts_with(beginning) ? parse_rfc3339(line.substr(beginning.size(), line.find(']') - beginning.size()))
                                                  : std::nullopt;
      if (at && goes(line, *at))
        found.emplace(std::move(line), *at);
      else
        rest += line;
    }
    if (rest.empty() && !text.empty())
      files.remove(file);
    else if (rest.size() < text.size())
      files.write(file, rest);
  }
  // Without a target the events are only taken out.
  if (move.target.empty()) return;
  for (const auto& [line, at] : found) files.append_events(move.target + "/" + ledger_of(at), line);
}

}  // namespace orvane::wiki
