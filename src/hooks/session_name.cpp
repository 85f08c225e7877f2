/*
 * Finds the name of a session in Codex's index on the agent's machine, and checks such a name when
 * it arrives in a payload. The hook reads the end of the index, takes the latest entry of the
 * session and passes it on as JSON; the server takes that member out of the payload. Both go
 * through `checked`, which wants a plausible time and a name that is not blank once cleaned.
 */
#include "hooks/session_name.h"

#include <algorithm>
#include <ranges>

#include "base/files.h"
#include "base/text.h"
#include "base/time.h"
#include "store/clock.h"

namespace orvane::hooks {
namespace {

constexpr std::size_t longest_name = 4096;
constexpr std::size_t longest_kept = 256;
constexpr std::uint64_t read_at_most = 64 * 1024;  // hooks run at every step of an agent

// The complete lines at the end of a file that may be written to right now.
std::string last_lines(const std::filesystem::path& path) {
  const auto file = files::SharedFile::open(path);
  if (!file) return {};
  const std::uint64_t size = file->size();
  // Of 100000 bytes the first 34464 are left out; a file of up to 65536 bytes is read whole.
  const std::uint64_t left_out = size - std::min(size, read_at_most);
  std::string lines = file->read(left_out, read_at_most);
  // Drops a last line that is still being written. Without any line feed, `rfind` gives `npos`,
  // and adding one makes it zero, so nothing is left.
  lines.resize(lines.rfind('\n') + 1);
  // The block most likely begins within a line, so everything up to the first line feed goes.
  if (left_out > 0) lines.erase(0, lines.find('\n') + 1);
  return lines;
}

// Refuses times that cannot be read, are not after 1970 began, or lie further ahead than clocks
// may differ. Otherwise a name from the far future would look newer than later ones.
std::optional<Micros> plausible_time(std::string_view text) {
  const auto time = parse_rfc3339(text);
  return time && *time > 0 && *time <= now_micros() + clock::longest_skew ? time : std::nullopt;
}

struct Named {
  std::string name;
  Micros updated_at;
};
std::optional<Named> checked(std::string_view name, std::string_view updated_at,
                             const Sanitizer& sanitizer) {
  const auto time = plausible_time(updated_at);
  if (!time || name.size() > longest_name) return std::nullopt;
  const std::string clean = sanitizer.clean(name);
  if (text::is_blank(clean)) return std::nullopt;
  return Named{std::string(text::trim(clean)), *time};
}

}  // namespace

std::optional<json::Value> find_session_name(const std::filesystem::path& codex_home,
                                             std::string_view session, const Sanitizer& sanitizer) {
  if (!codex_home.is_absolute() || !Uuid::parse(session)) return std::nullopt;
  const std::string lines = last_lines(codex_home / "session_index.jsonl");
  for (const std::string_view line : text::split(lines, '\n') | std::views::reverse) {
    // A plain search spares parsing the lines of other sessions. The id is compared again below,
    // since it may also occur within a name.
    if (line.find(session) == line.npos) continue;
    const json::Value entry = json::parse_or_null(line);
    if (json::text_of(entry, "id") != session) continue;
    const auto named =
        checked(json::text_of(entry, "thread_name"), json::text_of(entry, "updated_at"), sanitizer);
    // The latest entry decides. If it is refused, an older name is not brought back in its place.
    if (!named) return std::nullopt;
    return json::Value{{"name", named->name}, {"updated_at", rfc3339(named->updated_at)}};
  }
  return std::nullopt;
}

std::optional<sessions::DisplayName> session_name(const json::Value& payload,
                                                  const Sanitizer& sanitizer) {
  const json::Value* member = json::find(payload, session_name_member);
  const auto named = member ? checked(json::text_of(*member, "name"),
                                      json::text_of(*member, "updated_at"), sanitizer)
                            : std::nullopt;
  if (!named) return std::nullopt;
  return sessions::DisplayName{text::shortened(named->name, longest_kept),
                               named->updated_at * 1000};
}

}  // namespace orvane::hooks
