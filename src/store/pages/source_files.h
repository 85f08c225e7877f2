// Pages that say which files of the repository they describe, and as of which commit.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/record.h"
#include "base/sqlite.h"
#include "core/page.h"
#include "core/scope.h"
#include "store/people/reader.h"

namespace orvane {

struct DescribingPage {
  std::string path;
  std::string title;
  Tier tier;
  std::optional<std::string> kind;
  std::vector<PageSource> source_files;  // at least one

  static const record::Table& table();
};

// What became of such a file in a checkout.
enum class Drift { missing, modified };
const record::Names& names_of(Drift);

struct SourceDrift {
  std::string page_path;
  std::string source_file;
  std::string recorded_commit;
  Drift status;

  static const record::Table& table();
};

// By path.
std::vector<DescribingPage> describing_pages(db::Connection& db, const Scope& scope, const Reader& reader);

}  // namespace orvane
