// What is taken in from agents.
#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

#include "base/record.h"

namespace orvane {

// [capture]
struct CaptureSettings {
  std::vector<std::filesystem::path> antigravity_transcript_roots;

  static const record::Table& table();
};

// [ingest]
struct IngestSettings {
  // All three lists start empty, so a default configuration names nothing to drop.
  std::vector<std::string> drop_tool_use_id_prefixes;
  std::vector<std::string> drop_tool_names;
  std::vector<std::string> drop_events;
  // Both switches start off and have to be turned on in the configuration.
  bool record_tool_names = false;
  bool index_file_paths = false;

  static const record::Table& table();
};

// [sanitize]
struct SanitizeConfig {
  std::vector<std::string> extra_patterns;
  std::vector<std::string> allowlist;

  static const record::Table& table();
};

// [hook_spool]
struct HookSpoolSettings {
  // The initialiser is the default: changing it changes what a configuration without this key
  // gets.
  std::uint32_t max_attempts = 8;

  static const record::Table& table();
};

}  // namespace orvane
