// [auth]: who may use the server.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "base/record.h"

namespace orvane {

struct AuthSettings {
  std::optional<std::string> bearer_token;
  std::optional<std::filesystem::path> bearer_token_file;  // absolute once loaded
  bool new_projects_restricted = false;
  bool secure_cookie = false;
  std::optional<std::string> root_username;
  std::optional<std::string> root_issuer;
  std::optional<std::string> root_subject;
  std::optional<std::string> root_email;
  std::optional<std::string> root_name;
  std::optional<std::string> token_pepper;
  std::optional<std::string> actor_proxy_bearer_token;
  std::optional<std::string> initial_root_password;
  std::optional<std::string> recovery_token;
  std::vector<std::string> trusted_proxy_cidrs;

  // Found out by the loader.
  bool token_from_file = false;        // `bearer_token` was read from `bearer_token_file`
  bool token_file_is_default = false;  // nobody named that file: it is the one beside the data
  // What `bearer_token` would be without ORVANE_AUTH_TOKEN, which may be for another server.
  std::optional<std::string> stored_token;

  static const record::Table& table();
};

}  // namespace orvane
