// What an agent may reach in the sandbox, as its user has decided in each checkout: the file jail-choices.json in the data
// directory.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "base/record.h"
#include "cli/jail/folders.h"

namespace orvane::cli::jail {

struct SavedChoices {
  std::vector<std::string> enabled;   // names of toggles
  std::vector<std::string> disabled;  // a name in neither list was not decided on yet
  std::vector<ExtraFolder> folders;
  std::string saved_at;  // as RFC 3339 writes it, in UTC

  static const record::Table& table();
};

// `checkout` is a digest that names it. A damaged file is as good as none.
std::optional<SavedChoices> load_choices(const std::filesystem::path& data_dir, const std::string& checkout);
// Stamps them with the time. The 200 checkouts that were saved last are kept.
void save_choices(const std::filesystem::path& data_dir, const std::string& checkout, SavedChoices choices);

}  // namespace orvane::cli::jail
