// For tests: a new directory that goes with its owner.
#pragma once

#include "base/temporary_directory.h"

namespace orvane {

struct TestDirectory : TemporaryDirectory {
  TestDirectory() : TemporaryDirectory("orvane-test-") {}
};

}  // namespace orvane
