#include "base/end_signals.h"

#include <gtest/gtest.h>
#include <unistd.h>

namespace orvane {
namespace {

TEST(EndSignalsTest, WhatHasToBeDoneBeforeTheEndIsDone) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto end_by = [](int signal) {
    const BeforeTheEnd guard([] { std::fputs("given back", stderr); });
    ::kill(::getpid(), signal);  // it may come when the guard is about to go
  };
  for (const int signal : {SIGINT, SIGHUP, SIGTERM})
    EXPECT_EXIT(end_by(signal), testing::KilledBySignal(signal), "given back");
}

}  // namespace
}  // namespace orvane
