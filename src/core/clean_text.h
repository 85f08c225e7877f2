// What agents report, as it may be stored: without secrets, and within its bounds. Whatever is cut
// here was cleaned before, so that no half of a secret is left.
#pragma once

#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>

#include "base/json.h"
#include "core/sanitize.h"

namespace orvane {

// Beginning and end, with a line between them that tells how much is missing.
std::string without_middle(std::string_view text, std::size_t bytes);
// The same for a text of which only the beginning and the end were kept, without `missing` bytes.
std::string without_middle(std::string_view beginning, std::size_t missing, std::string_view end,
                           std::size_t bytes);

// At most 80 characters.
std::string clean_title(const Sanitizer& sanitizer, std::string_view title);
// At most 16 KiB.
std::string clean_body(const Sanitizer& sanitizer, std::string_view body);

// Whether a path leads down from the checkout's root, as a text.
bool is_path_in_checkout(std::string_view path);
// And names no place where secrets lie, such as ".ssh/id_rsa".
bool is_clean_file_path(const Sanitizer& sanitizer, std::string_view path);

// Of an event in a workstream; nothing where nothing is left.
std::optional<std::string> clean_event_text(const Sanitizer& sanitizer, std::string_view text);
std::optional<json::Object> clean_event_metadata(const Sanitizer& sanitizer,
                                                 const json::Object& metadata);

// An agent's own session id that could not be told from another one.
class UnknownSessionIdentity : public std::runtime_error {
 public:
  UnknownSessionIdentity()
      : std::runtime_error("native session identity is UNKNOWN; refusing managed binding") {}
};
void check_native_session_id(const Sanitizer& sanitizer, std::string_view id);

}  // namespace orvane
