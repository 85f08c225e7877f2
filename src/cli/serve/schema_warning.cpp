/*
 * Prints a warning to standard error when the schema on disk is older than the one this program
 * supports, and stays silent for an equal or newer one or where there is none.
 */
#include "cli/serve/schema_warning.h"

#include <cstdio>
#include <fmt/format.h>

#include "base/error.h"
#include "base/log.h"
#include "store/store.h"

namespace orvane::cli {
namespace {

constexpr log::Target log_serve{"orvane_cli::commands::serve"};

}  // namespace

void warn_of_schema_change(const std::filesystem::path& data_dir) {
  try {
    const auto version = inspect_schema_version(data_dir);
    if (!version || version->applied >= version->supported) return;
    fmt::print(
        stderr,
        "about to migrate the database schema without a new backup: this boot did not create a "
        "pre-migration package (current schema {}, target schema {}). Run `orvane backup` with "
        "the previous binary before upgrading to keep a restorable snapshot\n",
        version->applied, version->supported);
  } catch (const std::exception& error) {
    // Only the warning is lost here: a version that can't be read doesn't stop the caller, whereas
    // back_up_before_migration lets that error through.
    log_serve.debug(
        "could not read the database schema version; the pre-migration backup warning is "
        "skipped",
        {{"error", describe(error)}});
  }
}

}  // namespace orvane::cli
