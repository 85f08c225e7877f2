// What HTTP servers and clients share.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace orvane::http {

// In the order in which they were sent; names are compared without regard to case.
class Headers {
 public:
  void add(std::string_view name, std::string_view value) {
    fields_.emplace_back(name, value);
  }
  // In place of every earlier value.
  void set(std::string_view name, std::string_view value);
  // The first value, or nothing when there is no such field.
  std::optional<std::string_view> find(std::string_view name) const;
  // The same, without the blanks around it; nothing when it is blank or has bytes that are no plain text.
  std::optional<std::string_view> find_text(std::string_view name) const;
  bool contains(std::string_view name) const { return find(name).has_value(); }

  auto begin() const { return fields_.begin(); }
  auto end() const { return fields_.end(); }

 private:
  std::vector<std::pair<std::string, std::string>> fields_;
};

bool is_header_name(std::string_view text);
// Whether it has no control characters but tabs.
bool is_header_value(std::string_view text);
// Whether a header's value is visible ASCII, blanks and tabs.
bool is_plain_text(std::string_view value);

// "Not Found"; empty for a status that has no name.
std::string_view reason(int status);
// "404 Not Found", "599 <unknown status code>"
std::string status_text(int status);

}  // namespace orvane::http
