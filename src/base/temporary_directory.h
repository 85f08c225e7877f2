// A private directory that goes with its owner, and with all that is in it by then.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>

#include "base/files.h"
#include "base/uuid.h"

namespace orvane {

class TemporaryDirectory {
 public:
  explicit TemporaryDirectory(std::string_view name_begins = "orvane-")
      : path_(std::filesystem::temp_directory_path() / (std::string(name_begins) + Uuid::generate().text())) {
    files::create_private_directories(path_);
  }
  ~TemporaryDirectory() {
    std::error_code ignored;
    std::filesystem::remove_all(path_, ignored);
  }
  TemporaryDirectory(const TemporaryDirectory&) = delete;
  TemporaryDirectory& operator=(const TemporaryDirectory&) = delete;

  const std::filesystem::path& path() const { return path_; }

 private:
  const std::filesystem::path path_;
};

}  // namespace orvane
