// A request that is answered with an error. Its text goes to the agent, which acts on it.
#pragma once

#include <stdexcept>
#include <string>
#include <utility>

#include "base/json.h"

namespace orvane::mcp {

class Error : public std::runtime_error {
 public:
  enum Code : int {  // servers may send others
    parse_error = -32700,
    internal = -32603,
    invalid_params = -32602,
    method_not_found = -32601,
    invalid_request = -32600,
    header_mismatch = -32020,
    unsupported_version = -32022,
  };

  // `http_status` differs from 200 where HTTP itself is to tell of the failure.
  Error(Code code, const std::string& message, json::Value data = {}, int http_status = 200)
      : std::runtime_error(message),
        code_(code),
        data_(std::move(data)),
        http_status_(http_status) {}

  Code code() const { return code_; }
  const json::Value& data() const { return data_; }
  int http_status() const { return http_status_; }

 private:
  Code code_;
  json::Value data_;
  int http_status_;
};

}  // namespace orvane::mcp
