// The address of a checkout's remote "origin", by which the sandbox gets SSH keys or none. An agent in there can change it,
// so what it was the last time is kept outside.
#pragma once

#include <filesystem>
#include <string>

#include "base/json.h"

namespace orvane::cli::jail {

class KnownOrigin {
 public:
  KnownOrigin(const std::filesystem::path& data_dir, const std::filesystem::path& directory);

  bool is_ssh() const;
  // It was none of SSH the last time.
  bool has_turned_to_ssh() const;
  // To be called when its user has agreed to what it means.
  void remember() const;

 private:
  std::filesystem::path note_;
  std::string address_;
  json::Value last_;  // nothing where no agent was in there yet
};

}  // namespace orvane::cli::jail
