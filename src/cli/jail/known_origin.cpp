#include "cli/jail/known_origin.h"

#include <exception>
#include <string_view>

#include "base/files.h"
#include "base/text.h"
#include "cli/checkout/strangers_repository.h"
#include "cli/hook/cursor_file.h"

namespace orvane::cli::jail {
namespace {

bool is_ssh_address(std::string_view address) {
  address = text::trim(address);
  if (const std::size_t scheme = address.find("://"); scheme != address.npos) {
    const std::string name = text::ascii_lower(address.substr(0, scheme));
    return name == "ssh" || name == "git+ssh" || name == "ssh+git";
  }
  const std::size_t colon = address.find(':');
  return colon != address.npos && colon > 1 && address.substr(0, colon).find('/') == address.npos;
}

}  // namespace

KnownOrigin::KnownOrigin(const std::filesystem::path& data_dir, const std::filesystem::path& directory) {
  const auto repository = find_repository(directory);
  const std::filesystem::path root = files::absolutize(repository ? repository->root : directory);
  const auto note_of = [&](const std::filesystem::path& place) { return cursor_path(data_dir / "jail-origins", place.native()); };
  note_ = note_of(root);
  // An agent could have made a repository in any folder of the one around it, too.
  for (std::filesystem::path place = root; !last_.is_string() && place.has_relative_path(); place = place.parent_path())
    last_ = read_cursor_file(note_of(place));
  if (!repository) return;
  try {
    address_ = origin_of(*repository);
  } catch (const std::exception&) {  // no git here, or it can't be asked: then it gets no keys
  }
}

bool KnownOrigin::is_ssh() const { return is_ssh_address(address_); }

bool KnownOrigin::has_turned_to_ssh() const {
  return is_ssh() && last_.is_string() && !is_ssh_address(last_.get_string());
}

void KnownOrigin::remember() const {
  write_cursor_file(note_, json::Value(address_));
}

}  // namespace orvane::cli::jail
