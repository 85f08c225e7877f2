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

std::string file_for(const Scope& project, Micros at) {
  return page_file(project.workspace, project.project, "log-" + utc_date(at).substr(0, 7) + ".md");
}

constexpr std::string_view beginning = "## [";

std::string line_of(const LedgerEvent& event) {
  return fmt::format("{}{}] {} | {}\n", beginning, rfc3339(event.at), event.kind, event.title);
}

}  // namespace

std::unique_lock<std::mutex> hold_events() { return std::unique_lock(changing); }

void note_event(Files& files, const Scope& project, const LedgerEvent& event) {
  const std::lock_guard lock(changing);
  if (const std::string file = files.present_place(file_for(project, event.at)); !file.empty())
    files.append_events(file, line_of(event));
}

std::vector<LedgerEvent> forget_events(Files& files, const Scope& project, const std::vector<LedgerEvent>& events) {
  std::map<std::string, std::map<std::string, LedgerEvent>> lines;
  for (const LedgerEvent& event : events) lines[file_for(project, event.at)].emplace(line_of(event), event);
  std::vector<LedgerEvent> found;
  const std::lock_guard lock(changing);
  for (const auto& [file, forgotten] : lines) {
    const std::string text = files.is_rotated_ledger(file) ? files.read(file).value_or("") : "";
    std::string rest;
    // A title may go on over several lines.
    for (std::size_t begin = 0, end; begin < text.size(); begin = end) {
      end = text.find("\n" + std::string(beginning), begin);
      end = end == text.npos ? text.size() : end + 1;
      const std::string line = text.substr(begin, end - begin);
      if (const auto event = forgotten.find(line); event != forgotten.end())
        found.push_back(event->second);
      else
        rest += line;
    }
    if (rest.empty() && !text.empty())
      files.remove(file);
    else if (rest.size() < text.size())
      files.write(file, rest);
  }
  return found;
}

}  // namespace orvane::wiki
