// For tests: a new directory that goes with its owner.
#pragma once

#include <filesystem>

#include "base/uuid.h"

namespace orvane {

class TestDirectory {
 public:
  TestDirectory()
      : path_(std::filesystem::temp_directory_path() / ("orvane-test-" + Uuid::generate().text())) {
    std::filesystem::create_directory(path_);
  }
  ~TestDirectory() {
    std::error_code ignored;
    std::filesystem::remove_all(path_, ignored);
  }
  TestDirectory(const TestDirectory&) = delete;
  TestDirectory& operator=(const TestDirectory&) = delete;

  const std::filesystem::path& path() const { return path_; }

 private:
  std::filesystem::path path_;
};

}  // namespace orvane
