#include "cli/jail/saved_choices.h"

#include <algorithm>
#include <map>

#include "base/error.h"
#include "base/files.h"
#include "base/terminal.h"
#include "base/text.h"
#include "base/time.h"

namespace orvane::cli::jail {
namespace {

namespace fs = std::filesystem;

constexpr std::size_t most_checkouts = 200;

struct File {
  std::map<std::string, SavedChoices> checkouts;

  static const record::Table& table() {
    static const auto table = record::Table::of<File>("File", {record::defaulted<&File::checkouts>("checkouts")});
    return table;
  }
};

fs::path path_in(const fs::path& data_dir) { return data_dir / "jail-choices.json"; }

File load(const fs::path& data_dir) {
  try {
    return record::from_json<File>(json::parse(files::read(path_in(data_dir)), json::RepeatedKeys::refused));
  } catch (const std::exception&) {
    return {};
  }
}

}  // namespace

const record::Table& SavedChoices::table() {
  static const auto table = record::Table::of<SavedChoices>("SavedChoices", {
      record::defaulted<&SavedChoices::enabled>("enabled"),
      record::defaulted<&SavedChoices::disabled>("disabled"),
      record::defaulted<&SavedChoices::folders>("folders"),
      record::defaulted<&SavedChoices::saved_at>("saved_at"),
  });
  return table;
}

std::optional<SavedChoices> load_choices(const fs::path& data_dir, const std::string& checkout) {
  File file = load(data_dir);
  const auto found = file.checkouts.find(checkout);
  return found == file.checkouts.end() ? std::nullopt : std::optional(std::move(found->second));
}

void save_choices(const fs::path& data_dir, const std::string& checkout, SavedChoices choices) {
  File file = load(data_dir);
  choices.saved_at = rfc3339(now_micros());
  file.checkouts[checkout] = std::move(choices);
  while (file.checkouts.size() > most_checkouts)
    file.checkouts.erase(std::ranges::min_element(
        file.checkouts, {}, [](const auto& entry) -> const std::string& { return entry.second.saved_at; }));
  const std::string text = json::write_pretty(record::to_json(file)) + "\n";
  if (!text::is_valid_utf8(text)) throw std::runtime_error("encoding the jail choices: a folder's name is no UTF-8");
  const fs::path path = path_in(data_dir);
  in_context("writing " + display_path(path), [&] { files::replace(path, text); });
}

}  // namespace orvane::cli::jail
