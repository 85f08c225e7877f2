/*
 * Compares the schema version on disk with the one this program supports and, only where the disk
 * is behind, packs the memory into an archive. The folder comes from the environment. A failure
 * reaches the caller with context added.
 */
#include "cli/serve/migration_backup.h"

#include <fmt/format.h>

#include "base/error.h"
#include "base/files.h"
#include "base/log.h"
#include "cli/serve/container.h"
#include "store/store.h"
#include "wiki/migration_archive.h"

namespace orvane::cli {
namespace {

constexpr log::Target log_serve{"orvane_cli::commands::serve"};

// Beside the memory, which goes with its disk, only where there is no other place that lasts.
std::filesystem::path folder_for(const std::filesystem::path& data_dir, const ProcessEnv& env) {
  if (const auto chosen = env.path("ORVANE_BACKUP_DIR")) return *chosen;
  // The home counts as none in a container. With home /data/me and data directory /data it isn't
  // outside either, and both cases end in /data/backups.
  const auto home = in_container(env) ? std::nullopt : env.home();
  const bool is_outside =
      home && !files::is_within(files::absolutize(*home), files::absolutize(data_dir));
  return is_outside ? *home : data_dir / "backups";
}

}  // namespace

void back_up_before_migration(const std::filesystem::path& data_dir, const ProcessEnv& env) {
  const auto version = inspect_schema_version(data_dir);
  // Applied 6 of supported 7 goes on; 7 of 7, or no version at all, packs nothing.
  if (!version || version->applied >= version->supported) return;
  log_serve.info(
      "packing the memory before the database gets a new form; that may take some minutes",
      {{"from", version->applied}, {"to", version->supported}});
  const backup::Receipt receipt = in_context("taking the pre-migration safety backup", [&] {
    return backup::pack_before_migration(data_dir, folder_for(data_dir, env),
                                         fmt::format("schema-{}", version->applied));
  });
  log_serve.info("pre-migration backup taken before the DB schema migration",
                 {{"archive", receipt.archive_path},
                  {"size_bytes", receipt.size_bytes},
                  {"goes_on", receipt.goes_on()}});
}

}  // namespace orvane::cli
