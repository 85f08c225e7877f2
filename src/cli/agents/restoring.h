// Puts files of an archive in their places, with a way back: what was there stays beside it as a
// copy, and when one file can't be written all before it get their old content again.
#pragma once

#include <filesystem>
#include <optional>
#include <vector>

#include "cli/agents/asset_archive.h"

namespace orvane::cli::agents {

struct Restored {
  ArchivedAsset asset;
  std::filesystem::path source;  // unpacked
  std::filesystem::path path;
  bool replaces = false;
};

struct RestorePlan {
  std::vector<Restored> files;
  std::size_t unchanged = 0;  // there already, as they were archived
};

// What the choice takes of the unpacked archive. Throws where anything of it, chosen or not, leads
// to another place than agents have for such files.
RestorePlan plan_restoring(const AssetManifest& manifest, const std::filesystem::path& unpacked,
                           const AssetChoice& choice, const ProcessEnv& env);

class Restoring {
 public:
  // Throws when that fails, with all that was written taken back.
  void write(const Restored& file);

 private:
  struct Written {
    std::filesystem::path path;
    std::optional<std::filesystem::path> backup;
  };
  void take_back();

  std::vector<Written> written_;
};

}  // namespace orvane::cli::agents
