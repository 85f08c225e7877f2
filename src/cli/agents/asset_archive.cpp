/*
 * Packs found assets into an archive and unpacks one again, with the manifest as the tie between
 * both. Writing reads each asset, takes secrets out unless they shall stay, adds it and notes its
 * hash and mode; the manifest goes in last because it holds all those notes. Reading unpacks the
 * members and keeps the manifest's text aside until the end, so it may stand anywhere in the
 * archive. Then check() compares manifest and files in both directions before the manifest is
 * returned.
 */
#include "cli/agents/asset_archive.h"

#include <fmt/format.h>
#include <set>

#include "base/archive.h"
#include "base/digest.h"
#include "base/error.h"
#include "base/files.h"
#include "base/terminal.h"
#include "base/text.h"
#include "base/time.h"
#include "cli/agents/redact_settings.h"

namespace orvane::cli::agents {
namespace {

namespace fs = std::filesystem;

#ifdef __aarch64__
// Any target but aarch64 is recorded as x86_64.
constexpr const char* architecture = "aarch64";
#else
constexpr const char* architecture = "x86_64";
#endif

constexpr std::string_view manifest_name = "manifest.json";
// 128 MiB for an asset and 4 MiB for the manifest. Both are held in memory whole, so the size is
// tested before reading.
constexpr std::uint64_t largest_asset = 134'217'728;
constexpr std::uint64_t largest_manifest = 4'194'304;

std::string content_of(const Asset& asset) {
  const std::string name = display_path(asset.source);
  const auto size = in_context("inspecting " + name, [&] { return fs::file_size(asset.source); });
  if (size > largest_asset)
    throw std::runtime_error(
        fmt::format("refusing to archive {}: {} bytes exceeds the per-asset limit of {}", name,
                    size, largest_asset));
  return in_context("reading " + name, [&] { return files::read(asset.source); });
}

// Takes hex digits of both cases; check() lowers them before it compares.
bool is_sha256(std::string_view text) {
  return text.size() == 64 && text.find_first_not_of("0123456789abcdefABCDEF") == text.npos;
}

// Expects the members to lie in the directory already. A missing mode counts as 0; 0755 passes,
// while 04755 is refused, since the sticky, setgid and setuid bits begin at 01000.
void check(const AssetManifest& manifest, const std::set<std::string>& members,
           const fs::path& directory) {
  std::set<std::string> known;
  for (const ArchivedAsset& entry : manifest.entries) {
    const std::string name = text::quoted(entry.member);
    if (!known.insert(entry.member).second)
      throw archive::Error("archive manifest contains duplicate asset path " + name);
    // Must precede the read below: a name goes to the disk only after it has been found among the
    // unpacked members.
    if (!members.contains(entry.member))
      throw archive::Error("archive manifest references missing asset " + name);
    if (!entry.sha256)
      throw archive::Error("archive asset " + name + " is missing its required SHA-256 checksum");
    if (!is_sha256(*entry.sha256))
      throw archive::Error("archive asset " + name + " has a malformed SHA-256 checksum");
    const std::string found = digest::sha256_hex(files::read(directory / entry.member));
    if (text::ascii_lower(*entry.sha256) != found)
      throw archive::Error(
          fmt::format("SHA-256 integrity mismatch for asset {}: expected {}, got {}", name,
                      *entry.sha256, found));
    // Nobody gets a program that runs with another's rights.
    if (entry.mode.value_or(0) >= 01000)
      throw archive::Error(
          fmt::format("archive asset {} has unsafe permission bits {:o}", name, *entry.mode));
  }
  // The other direction: a file that no entry describes has no hash to compare with, so it is
  // refused.
  for (const std::string& member : members)
    if (!known.contains(member))
      throw archive::Error("archive contains unmanifested asset " + text::quoted(member));
}

}  // namespace

// --- The manifest --------------------------------------------------------------------------------

const record::Table& ArchivedAsset::table() {
  using A = ArchivedAsset;
  // The hash may be absent as far as the record goes, so that check() can refuse it with the
  // asset's name.
  static const auto table = record::Table::of<A>(
      "AgentBackupEntry", {
                              record::required<&A::agent>("agent"),
                              record::required<&A::kind>("asset_kind"),
                              record::required<&A::scope>("scope"),
                              record::required<&A::member>("archive_path"),
                              record::required<&A::target>("target_relative"),
                              record::defaulted<&A::is_redacted>("sanitized"),
                              record::optional<&A::sha256>("sha256").left_out(),
                              record::optional<&A::mode>("mode").left_out(),
                          });
  return table;
}

const record::Table& AssetManifest::Host::table() {
  static const auto table =
      record::Table::of<Host>("HostInfo", {
                                              record::required<&Host::os>("os"),
                                              record::required<&Host::architecture>("arch"),
                                              record::optional<&Host::home>("home_dir").left_out(),
                                          });
  return table;
}

const record::Table& AssetManifest::table() {
  using M = AssetManifest;
  static const auto table = record::Table::of<M>("AgentBackupManifest",
                                                 {
                                                     record::required<&M::version>("version"),
                                                     record::required<&M::created_at>("created_at"),
                                                     record::required<&M::host>("host"),
                                                     record::required<&M::is_redacted>("sanitized"),
                                                     record::required<&M::entries>("entries"),
                                                 });
  return table;
}

// --- Writing and reading -------------------------------------------------------------------------

void write_asset_archive(const fs::path& path, const std::vector<Asset>& assets,
                         bool keeps_secrets) {
  const Sanitizer sanitizer;
  AssetManifest manifest{.created_at = rfc3339(now_micros()), .host = {"linux", architecture}};
  archive::Writer writer(path);
  for (const Asset& asset : assets) {
    const std::string original = content_of(asset);
    // Settings are cleaned by their kind, other assets when holds_variables() says so of their
    // path.
    const bool is_cleaned =
        !keeps_secrets && (asset.kind == AssetKind::settings || holds_variables(asset.source));
    const std::string content =
        is_cleaned ? redacted_settings(asset.source, original, sanitizer) : original;
    in_context("archiving " + asset.member, [&] { writer.add(asset.member, content); });
    // The hash is of the content as archived, since unpacking compares it with that file, not with
    // the original. The mask drops the bits that check() refuses: 04755 is noted as 0755.
    manifest.entries.push_back(
        {.agent = asset.agent,
         .kind = asset.kind,
         .scope = asset.scope,
         .member = asset.member,
         .target = asset.target,
         .is_redacted = content != original,
         .sha256 = digest::sha256_hex(content),
         .mode = static_cast<std::uint32_t>(fs::status(asset.source).permissions()) & 0777});
    // One changed asset marks the whole archive; cleaning that changed nothing does not.
    manifest.is_redacted |= content != original;
  }
  writer.add(std::string(manifest_name), json::write_pretty(record::to_json(manifest)),
             fs::perms(0644));
  writer.finish();
}

AssetManifest unpack_asset_archive(const fs::path& path, const fs::path& directory) {
  archive::Reader reader(path);
  std::optional<std::string> text;
  std::set<std::string> members;
  while (const auto member = reader.next()) {
    if (member->is_directory) continue;  // of somebody who has packed it again
    if (member->name != manifest_name) {
      // Unpacks the member that next() has just returned, so it must run before the next turn. The
      // files are there before anything is checked: they count only once this function has
      // returned.
      reader.unpack(directory);
      members.insert(member->name);
      continue;
    }
    // The first manifest sets text even if it is empty, so a second one is noticed in that case
    // too.
    if (text) throw archive::Error("archive contains more than one manifest.json");
    if (member->size > largest_manifest)
      throw archive::Error(fmt::format("archive entry {} exceeds the {} byte limit", manifest_name,
                                       largest_manifest));
    text = reader.read();
  }
  if (!text) throw archive::Error("archive at " + display_path(path) + " is missing manifest.json");
  const AssetManifest manifest = in_context("parsing agent backup manifest", [&] {
    // With a repeated key it would be open which value counts, so such a manifest is refused.
    return record::from_json<AssetManifest>(json::parse(*text, json::RepeatedKeys::refused));
  });
  // Only the current version passes; 0 is refused as well as 2.
  if (manifest.version != AssetManifest::current_version)
    throw archive::Error(
        fmt::format("archive manifest schema version {} is not supported (supported: 1..={})",
                    manifest.version, AssetManifest::current_version));
  check(manifest, members, directory);
  return manifest;
}

}  // namespace orvane::cli::agents
