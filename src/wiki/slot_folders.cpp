/*
 * Goes through the store's projects and moves each slot folder named after the former namespace to
 * the present one.
 */
#include "wiki/slot_folders.h"

#include "core/page_path.h"
#include "store/projects/projects.h"
#include "wiki/page_files.h"

namespace orvane::wiki {

void rename_slot_folders(Store& store, Files& files, const ActorContext& from, const ActorContext& to) {
  const auto former = from.slot_namespace(), present = to.slot_namespace();
  // An empty namespace names no folder of one person, so there is nothing to move.
  if (!former || !present || former == present) return;
  for (const projects::Project& project : store.read([](db::Connection& db) { return projects::all(db); })) {
    const auto folder = [&](const std::string& owner) {
      return file_of({project.scope, std::string(page_path::slots) + owner});
    };
    // Projects already moved fail the first test, so a run cut off halfway can be repeated.
    if (files.kind(folder(*former)) == files::Kind::directory && files.kind(folder(*present)) == files::Kind::missing)
      files.rename(folder(*former), folder(*present));
  }
}

}  // namespace orvane::wiki
