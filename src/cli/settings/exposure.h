// Whether a server may speak plain HTTP on an address that others can reach.
#pragma once

#include <string>
#include <string_view>

namespace orvane::cli {

struct ExposureFacts {
  std::string address;  // that was really bound
  bool is_loopback = false;
  bool has_authentication = false;
  bool people_sign_in = false;
  bool cookies_need_https = false;
  bool allows_no_authentication = false;
  bool allows_people_in_clear = false;
  bool in_container = false;
};

// What the operator is told: the banner goes to standard error whatever the log's level is.
struct ExposureWarning {
  std::string banner;
  std::string_view log_line;
};

// Throws when the server must not start.
ExposureWarning check_exposure(const ExposureFacts& facts);

}  // namespace orvane::cli
