/*
 * Prepares titles, bodies, event values, paths and session ids from outside before they are kept.
 * Texts pass through the Sanitizer first and are shortened afterwards, because a cut through the
 * middle of something might keep it from being recognised. Paths and ids are not altered but
 * accepted or refused, since a changed one would name something else.
 */
#include "core/clean_text.h"

#include <algorithm>
#include <fmt/format.h>
#include <limits>

#include "base/text.h"
#include "base/uuid.h"

namespace orvane {
namespace {

constexpr std::size_t longest_title = 80;  // characters
constexpr std::size_t longest_body = 16384;
constexpr std::size_t longest_path = 512;  // characters
constexpr std::size_t longest_event_text = 512;
constexpr std::size_t longest_session_id = 512;

// With less, the line in the middle would be longer than the rest.
constexpr std::size_t least_with_line = 64;
// The line takes 26 bytes with its line breaks, and a 64-bit count at most 20 more.
constexpr std::size_t room_for_line = 48;

// The shortest end that has at least `bytes` bytes and begins between two characters.
std::string_view last_bytes(std::string_view text, std::size_t bytes) {
  if (text.size() <= bytes) return text;
  return text.substr(text::first_bytes(text, text.size() - bytes).size());
}

std::string with_gap(std::string_view beginning, std::size_t missing, std::string_view end,
                     std::size_t bytes) {
  // `bytes` must not be less than room_for_line, or the unsigned subtraction wraps around. Both
  // callers see to that with least_with_line.
  const std::size_t half = (bytes - room_for_line) / 2;
  const std::string_view first = text::first_bytes(beginning, half);
  const std::string_view last = last_bytes(end, half);
  // Adds what both ends lose to what was missing before. For 100 ASCII bytes cut to 64, each half
  // of 50 keeps 8, and the line says 84.
  missing += beginning.size() - first.size() + end.size() - last.size();
  return fmt::format("{}\n...[truncated {} bytes]...\n{}", first, missing, last);
}

// Besides control characters, these are zero-width characters and marks for the direction of
// writing, with which two ids could look alike and differ.
bool is_invisible(char32_t c) {
  return text::is_control(c) || (c >= 0x200B && c <= 0x200F) || (c >= 0x202A && c <= 0x202E) ||
         (c >= 0x2060 && c <= 0x2069) || c == 0xFEFF;
}

std::string clean_event_value(const Sanitizer& sanitizer, std::string_view text) {
  return text::shortened(sanitizer.clean(text), longest_event_text);
}

}  // namespace

std::string without_middle(std::string_view text, std::size_t bytes) {
  if (text.size() <= bytes || bytes < least_with_line) return text::shortened(text, bytes);
  const std::size_t middle = text::first_bytes(text, text.size() / 2).size();
  return with_gap(text.substr(0, middle), 0, text.substr(middle), bytes);
}

std::string without_middle(std::string_view beginning, std::size_t missing, std::string_view end,
                           std::size_t bytes) {
  // Nothing is missing between the two parts, so they may fit together without a gap.
  if (missing == 0) return without_middle(std::string(beginning).append(end), bytes);
  if (bytes < least_with_line) return text::shortened(beginning, bytes);
  return with_gap(beginning, missing, end, bytes);
}

std::string clean_title(const Sanitizer& sanitizer, std::string_view title) {
  // A code point takes at most four bytes in UTF-8, so 320 bytes have room for eighty of the
  // longest.
  return text::shortened_to_characters(sanitizer.clean_beginning(title, 4 * longest_title), longest_title);
}

std::string clean_body(const Sanitizer& sanitizer, std::string_view body) {
  return without_middle(sanitizer.clean(body), longest_body);
}

bool is_path_in_checkout(std::string_view path) {
  if (path.empty() || text::count_code_points(path) > longest_path) return false;
  std::string slashes(path);
  std::ranges::replace(slashes, '\\', '/');
  // Any letter before a colon in second place is a drive, so "C:a" is refused as well as "C:\a".
  // Of the parts, only a whole ".." is refused; "a..b" may stay.
  const bool has_drive = slashes.find(':') == 1 && text::ascii_lower(slashes)[0] >= 'a' &&
                         text::ascii_lower(slashes)[0] <= 'z';
  return !slashes.starts_with('/') && !has_drive &&
         std::ranges::count(text::split(slashes, '/'), "..") == 0;
}

bool is_clean_file_path(const Sanitizer& sanitizer, std::string_view path) {
  const std::string from_root = "/" + std::string(path);  // directories are recognised by it
  return is_path_in_checkout(path) && sanitizer.clean(from_root) == from_root;
}

std::optional<std::string> clean_event_text(const Sanitizer& sanitizer, std::string_view text) {
  // Judged after cleaning, as a text may be blank only then.
  std::string result = clean_event_value(sanitizer, text);
  return text::is_blank(result) ? std::nullopt : std::optional(std::move(result));
}

std::optional<json::Object> clean_event_metadata(const Sanitizer& sanitizer,
                                                 const json::Object& metadata) {
  using Limits = std::numeric_limits<std::int32_t>;
  // Only the members named here are taken over. One with another type or out of range is left out
  // without an error: an exit_code of 4294967295 doesn't fit into 32 bits, and a negative
  // loss_count is dropped.
  json::Object result;
  for (const char* name :
       {"tool", "tool_call_id", "tool_use_id", "parent_id", "summary_type", "status"})
    if (const json::Value* value = metadata.if_contains(name); value && value->is_string())
      result[name] = clean_event_value(sanitizer, value->get_string());
  if (const json::Value* value = metadata.if_contains("is_error"); value && value->is_bool())
    result["is_error"] = *value;
  if (const json::Value* value = metadata.if_contains("exit_code"))
    if (const auto* code = value->if_int64();
        code && *code >= Limits::min() && *code <= Limits::max())
      result["exit_code"] = *code;
  if (const json::Value* value = metadata.if_contains("loss_count"))
    if (value->is_uint64() || (value->is_int64() && value->get_int64() >= 0))
      result["loss_count"] = *value;
  return result.empty() ? std::nullopt : std::optional(std::move(result));
}

// Without an underscore, rfind gives npos, and adding 1 makes it 0, so the whole id is tried as a
// UUID.
void check_native_session_id(const Sanitizer& sanitizer, std::string_view id) {
  // "session_" before a UUID reads like the value of a cookie.
  const bool is_name = Uuid::parse(id.substr(id.rfind('_') + 1)).has_value();
  // Ending in a UUID excuses an id only from the comparison with its cleaned form; the other
  // conditions still hold.
  bool is_trusted = !text::is_blank(id) && id.size() <= longest_session_id &&
                    id.find("[REDACTED:") == id.npos && (is_name || sanitizer.clean(id) == id);
  for (std::string_view rest = id; !rest.empty();)
    if (is_invisible(text::next_code_point(rest))) is_trusted = false;
  if (!is_trusted) throw UnknownSessionIdentity();
}

}  // namespace orvane
