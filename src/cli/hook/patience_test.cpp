#include "cli/hook/patience.h"

#include <gtest/gtest.h>

#include "base/test_directory.h"

namespace orvane::cli {
namespace {

using namespace std::chrono_literals;

TEST(PatienceTest, OneAnswerDoesNotMakeUpForASilence) {
  const TestDirectory data_dir;
  const auto patience = [&] { return Patience(data_dir.path(), "http://127.0.0.1:1"); };
  const auto now = std::chrono::steady_clock::now();
  EXPECT_EQ(patience().of(5s), 5s);
  patience().learn(now - 3s, false);
  patience().learn(now, true);
  EXPECT_EQ(patience().of(5s), 1s);
}

}  // namespace
}  // namespace orvane::cli
