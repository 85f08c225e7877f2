// `orvane hook --check-capture`: what would become of an event, for people who wonder why theirs is
// or isn't there.
#pragma once

#include <optional>
#include <string>

#include "cli/hook/event_project.h"
#include "cli/server_profiles.h"
#include "core/capture/decision.h"

namespace orvane::cli {

struct CaptureCheck {
  bool needs_marker;  // nothing is captured without a marker file
  const std::optional<marker::File>& marker;  // of the directory
  std::filesystem::path home;
  bool has_directory;
  const EventProject& project;
  const capture::CaptureRecord& record;
  const std::optional<ServerChoice>& server;
  bool has_other_owner;  // another program captures the session
};

std::string capture_report(const CaptureCheck& check);

}  // namespace orvane::cli
