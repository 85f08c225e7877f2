/*
 * Decides which archived files have to be written, then writes them one at a time with a rollback.
 * `plan_restoring` maps each manifest entry to its place, refuses bad ones, and leaves out files
 * that are already the same. `Restoring::write` takes the planned files one by one and remembers
 * each in `written_`. When one fails, `take_back` undoes what that list holds, so a single
 * `Restoring` object has to write the whole plan.
 */
#include "cli/agents/restoring.h"

#include <fmt/format.h>
#include <fmt/ranges.h>
#include <set>

#include "base/archive.h"
#include "base/error.h"
#include "base/files.h"
#include "base/settings_file.h"
#include "base/terminal.h"
#include "cli/agents/redact_settings.h"

namespace orvane::cli::agents {
namespace {

namespace fs = std::filesystem;

// Whoever packed the archive may have let others write to his files; here they may not.
std::optional<fs::perms> mode_of(const ArchivedAsset& asset) {
  // The mask drops write access for group and others, and the setuid, setgid and sticky bits: 0666
  // becomes 0644, 04777 becomes 0755.
  return asset.mode ? std::optional(static_cast<fs::perms>(*asset.mode & 0755)) : std::nullopt;
}

// Somebody's link could lead the file anywhere.
void refuse_links(const AssetPlace& place) {
  // The base itself isn't checked, just the parts below it. Parts that don't exist yet are no
  // links and pass.
  fs::path path = place.base;
  for (const fs::path& part : place.path.lexically_relative(place.base)) {
    path /= part;
    if (fs::is_symlink(fs::symlink_status(path)))
      throw std::runtime_error("refusing to restore through symlinked path " + display_path(path));
  }
}

bool is_same(const fs::path& path, const Restored& file) {
  // Permissions count as a difference too, but just where the manifest has a mode.
  const auto mode = mode_of(file.asset);
  if (mode && *mode != fs::status(path).permissions()) return false;
  const std::string archived = files::read(file.source), present = files::read(path);
  // Settings that only lack their secrets in the archive would lose them here.
  return archived == present ||
         (file.asset.is_redacted && archived == redacted_settings(path, present, Sanitizer()));
}

}  // namespace

RestorePlan plan_restoring(const AssetManifest& manifest, const fs::path& unpacked,
                           const AssetChoice& choice, const ProcessEnv& env) {
  RestorePlan plan;
  std::set<fs::path> taken;
  for (const ArchivedAsset& asset : manifest.entries) {
    const auto place = place_of_asset(asset.scope, asset.target, env);
    if (!place)
      throw archive::Error(fmt::format("refusing to restore {} asset to unauthorized path: {}",
                                       record::name(asset.scope), asset.target));
    const std::string name = display_path(place->path);
    // This stands before the choice is asked, so two entries for one place are refused even if
    // neither is wanted.
    if (!taken.insert(place->path).second)
      throw archive::Error("archive manifest maps more than one asset to " + name);
    if (!choice.takes(asset.scope) || !choice.takes(asset.agent)) continue;
    refuse_links(*place);

    Restored file{asset, unpacked / asset.member, place->path};
    // Looks at the link, not through it: a link at the destination is no regular file and is
    // refused, even when its target is missing.
    const fs::file_status present = fs::symlink_status(place->path);
    if (fs::exists(present) && !fs::is_regular_file(present))
      throw std::runtime_error("refusing to replace non-file destination " + name);
    file.replaces = fs::exists(present);
    if (file.replaces && is_same(place->path, file))
      ++plan.unchanged;
    else
      plan.files.push_back(std::move(file));
  }
  return plan;
}

void Restoring::write(const Restored& file) {
  const std::string name = display_path(file.path);
  try {
    files::create_directories(file.path.parent_path());
    Written record{file.path, {}};
    if (file.replaces) record.backup = back_up_file(file.path);
    // Recorded after the backup and before the write. If the backup fails, `take_back` leaves this
    // untouched file alone; if the write fails halfway, it puts the file right as well.
    written_.push_back(record);
    in_context("writing " + name, [&] {
      const auto mode = mode_of(file.asset);
      files::replace(file.path, files::read(file.source), mode.value_or(fs::perms(0600)));
      if (mode) fs::permissions(file.path, *mode);
    });
  } catch (...) {
    // Read before `take_back` empties the list. The file that failed is counted once it was
    // recorded.
    const std::size_t count = written_.size();
    take_back();
    std::throw_with_nested(Context(fmt::format(
        "restoration failed after {} write(s); earlier writes were rolled back", count)));
  }
}

void Restoring::take_back() {
  std::vector<std::string> failures;
  // Goes from the newest to the oldest, and a file that can't be put back doesn't stop the others.
  for (; !written_.empty(); written_.pop_back()) {
    const auto& [path, backup] = written_.back();
    try {
      if (backup) {
        files::replace(path, files::read(*backup));
        fs::permissions(path, fs::status(*backup).permissions());
      } else {
        fs::remove(path);
      }
    } catch (const std::exception& error) {
      failures.push_back(display_path(path) + ": " + describe(error));
    }
  }
  // `write` is still handling its own exception here, and the inner ones are done with, so it is
  // the error of the failed write that gets nested.
  if (!failures.empty())
    std::throw_with_nested(Context(fmt::format("restoration failed and rollback was incomplete: {}",
                                               fmt::join(failures, "; "))));
}

}  // namespace orvane::cli::agents
