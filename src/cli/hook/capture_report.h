// `orvane hook --check-capture`: what would become of an event, for people who wonder why theirs is
// or isn't there.
#pragma once

#include <filesystem>
#include <string>

#include "cli/hook/judged_event.h"

namespace orvane::cli {

struct CaptureCheck {
  const JudgedEvent& event;
  bool needs_marker;  // nothing is captured without a marker file
  std::filesystem::path home;
  bool has_directory;
  bool has_other_owner;  // another program captures the session
};

std::string capture_report(const CaptureCheck& check);

}  // namespace orvane::cli
