#include "base/log.h"
#include "store/care/backfills.h"
#include "store/migrations.h"
#include "store/projects/lookup.h"

namespace orvane {
namespace {

constexpr log::Target log_store{"orvane_store"};

}  // namespace

void migrations::complete_data(db::Connection& db) {
  db.transaction("BEGIN IMMEDIATE", [&] {
    if (const int count = projects::fill_in_names(db))
      log_store.info("project coordinate keys backfilled", {{"projects", count}});
    if (const int count = backfills::index_cjk_words(db))
      log_store.info("CJK search words backfilled", {{"rows", count}});
  });
  projects::warn_of_twins(db);
}

}  // namespace orvane
