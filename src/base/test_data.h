#pragma once

#include "base/child_process.h"

namespace orvane {

// What lies below tests/, from wherever the tests are started. The compiler may know this file by its
// path from the build directory, which is the program's.
inline std::filesystem::path test_data(std::string_view name) {
  const auto source = std::filesystem::path(__FILE__).parent_path().parent_path().parent_path();
  return program_path().parent_path() / source / "tests" / name;
}

}  // namespace orvane
