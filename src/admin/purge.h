// What every purge ends with, and what its report says of that.
#pragma once

#include "admin/reorganization.h"
#include "wiki/migration_archive.h"

namespace orvane::admin {

// `Rows` counts what went from the database.
template <class Rows>
struct PurgeReport : Rows {
  std::vector<std::string> files_deleted;
  std::vector<std::string> files_failed;
  std::optional<std::string> still_in_archive;  // see wiki/migration_archive.h
  bool compacted = false;
  std::optional<std::string> checkpoint;
  bool dry_run = false;
};

// For the table of a report: its own fields and then these.
template <class Rows>
std::vector<record::Field> with_purge_fields(std::vector<record::Field> fields) {
  using record::defaulted, record::optional, record::required;
  using R = PurgeReport<Rows>;
  const std::vector<record::Field> common{
      required<&R::files_deleted>("files_deleted"),
      required<&R::files_failed>("files_failed"),
      optional<&R::still_in_archive>("still_in_archive").left_out(),
      required<&R::compacted>("compacted"),
      optional<&R::checkpoint>("checkpoint").left_out(),
      defaulted<&R::dry_run>("dry_run").left_out(),
  };
  fields.insert(fields.end(), common.begin(), common.end());
  return fields;
}

// After the rows are gone. `warning` is of `files` that could not follow.
template <class Rows>
void finish_purge(PurgeReport<Rows>& report, std::vector<std::string> files, const std::optional<std::string>& warning,
                  Reorganization& around, bool is_to_compact, const Context& context) {
  (warning ? report.files_failed : report.files_deleted) = std::move(files);
  if (const auto archive = backup::receipt(context.config.data_dir)) report.still_in_archive = archive->archive_path;
  around.warn(warning);
  around.finish();
  report.checkpoint = around.checkpoint();
  report.compacted = is_to_compact && compact_database(context);
}

}  // namespace orvane::admin
