// What `orvane status` shows: the server's own report, and what only this machine knows.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>

#include "admin/status.h"
#include "base/terminal.h"
#include "cli/settings/auth_posture.h"
#include "cli/settings/capture_mode.h"
#include "core/i18n.h"

namespace orvane::cli {

// Events that wait on this machine, for whichever server.
struct SpoolSummary {
  std::uint64_t pending = 0;
  std::optional<std::uint64_t> oldest_age_ms;
  std::uint64_t retries_total = 0;
  std::uint64_t capacity = 0;  // for each server
  bool is_full = false;        // for one of them

  static const record::Table& table();
};
SpoolSummary summarize_hook_spool(const std::filesystem::path& data_dir);

struct LocalFacts {
  SpoolSummary spool;
  CaptureMode capture_mode = CaptureMode::denylist;
  std::string server_url;
  bool has_token = false;

  AuthPosture auth_posture() const { return auth_posture_of(has_token, server_url); }
};

void render_status_text(TerminalWriter& writer, const Localizer& localizer,
                        const admin::StatusAnswer& report, const LocalFacts& facts);

// For programs: the server's report with the local facts in it.
json::Object build_status_json(const admin::StatusAnswer& report, const LocalFacts& facts);

// "42s", "5m 3s", "2h 17m", "3d 4h"
std::string format_age_ms(const std::optional<std::uint64_t>& age_ms);

}  // namespace orvane::cli
