// The archive in which `backup-agents` keeps what people have taught their agents: a packed tar
// file with a member for each file, and manifest.json, which says what each is and where it
// belongs. People carry it to other machines, so it may come from anywhere: what is read here is
// whole, and leads only to places where agents keep such files.
#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "base/process_env.h"
#include "base/record.h"
#include "cli/agents/assets.h"

namespace orvane::cli::agents {

// --- The manifest --------------------------------------------------------------------------------

struct ArchivedAsset {
  AgentKind agent{};
  AssetKind kind{};
  AssetScope scope{};
  std::string member;
  std::string target;
  bool is_redacted = false;
  std::optional<std::string> sha256;
  std::optional<std::uint32_t> mode;

  static const record::Table& table();
};

struct AssetManifest {
  static constexpr std::uint32_t current_version = 1;

  struct Host {
    std::string os;
    std::string architecture;
    std::optional<std::string> home;  // others may write it; we don't

    static const record::Table& table();
  };

  std::uint32_t version = current_version;
  std::string created_at;
  Host host;
  bool is_redacted = false;  // one entry at least
  std::vector<ArchivedAsset> entries;

  static const record::Table& table();
};

// --- Writing and reading -------------------------------------------------------------------------

// Writes a new private file. Secrets are taken out of settings unless they shall stay.
void write_asset_archive(const std::filesystem::path& path, const std::vector<Asset>& assets,
                         bool keeps_secrets);

// Unpacks the archive into the folder, each member as a file of its name, and returns its manifest.
// Throws unless every entry has its file, every file its entry, and each is what was archived.
AssetManifest unpack_asset_archive(const std::filesystem::path& path,
                                   const std::filesystem::path& directory);

}  // namespace orvane::cli::agents
