#include "cli/hook/patience.h"

#include <system_error>

#include "base/time.h"
#include "cli/hook/cursor_file.h"

namespace orvane::cli {
namespace {

constexpr std::int64_t memory = 300 * micros_per_second;
// While a backup holds its database, a server answers whoever only reads, and one such answer says little.
constexpr std::int64_t least_memory = 30 * micros_per_second;
constexpr std::chrono::milliseconds bearable(200);

bool is_within(std::int64_t span, const json::Value& time) {
  const std::int64_t age = time.is_int64() ? now_micros() - time.get_int64() : -1;
  return age >= 0 && age < span;
}

}  // namespace

Patience::Patience(const std::filesystem::path& data_dir, std::string_view server)
    : note_(cursor_path(data_dir / "hook-state" / "silent-servers", server)),
      is_short_(is_within(memory, read_cursor_file(note_))) {}

std::chrono::milliseconds Patience::of(std::chrono::milliseconds usual) const {
  return is_short_ ? usual / 5 : usual;
}

void Patience::learn(std::chrono::steady_clock::time_point begin, bool is_answered) {
  if (is_answered == !is_short_) return;
  // A server that is not running says so at once.
  if (!is_answered && std::chrono::steady_clock::now() - begin < bearable) return;
  if (is_answered && is_within(least_memory, read_cursor_file(note_))) return;
  is_short_ = !is_answered;
  if (is_short_) return write_cursor_file(note_, now_micros());
  std::error_code ignored;
  std::filesystem::remove(note_, ignored);
}

}  // namespace orvane::cli
