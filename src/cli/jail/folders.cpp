/*
 * Decides which extra folders may be mounted and translates between paths and what people type or
 * read. The constructor collects the closed places once; exposed_by() compares a folder with them,
 * and refusal() turns that and the simpler checks into a localized reason.
 */
#include "cli/jail/folders.h"

#include <fmt/format.h>

#include "base/files.h"
#include "base/terminal.h"

namespace orvane::cli::jail {
namespace {

namespace fs = std::filesystem;

constexpr std::string_view closed_in_home[] = {".ssh",       ".gnupg",         ".aws",    ".kube",
                                               ".config/gh", ".config/gcloud", ".docker", ".local/share/orvane"};

}  // namespace

const record::Table& ExtraFolder::table() {
  static const auto table = record::Table::of<ExtraFolder>("ExtraFolder", {
      record::required<&ExtraFolder::path>("path"),
      record::defaulted<&ExtraFolder::is_writable>("writable"),
  });
  return table;
}

std::string ExtraFolder::text() const { return fmt::format("{} ({})", display_path(path), is_writable ? "rw" : "ro"); }

FolderRules::FolderRules(const fs::path& checkout, const Invocation& invocation)
    : localizer_(invocation.localizer),
      checkout_(files::absolutize(checkout)),
      home_(files::normalize(invocation.env.home().value_or(""))) {
  const auto close = [&](const fs::path& name) {
    // Keeps both the place of the name and its target. If ~/.ssh links to /keys/ssh, showing
    // either the home or /keys is caught.
    closed_.push_back({name, files::absolutize(name.parent_path()) / name.filename(), files::absolutize(name)});
  };
  if (!home_.empty())
    for (const std::string_view name : closed_in_home) close(home_ / name);
  close(files::normalize(invocation.config.data_dir));
}

std::optional<std::string> FolderRules::exposed_by(const fs::path& folder) const {
  const fs::path path = files::absolutize(folder);
  // Overlap counts in both directions: a folder above a closed one reveals it, and one inside it
  // is part of it.
  for (const Closed& closed : closed_)
    if (files::is_within(closed.place, path) || files::is_within(closed.leads_to, path) ||
        files::is_within(path, closed.leads_to))
      return shown(closed.name);
  return std::nullopt;
}

std::optional<std::string> FolderRules::refusal(const fs::path& folder) const {
  std::error_code unknown;
  // With an error code a failed lookup does not throw; it counts as a folder that is not there.
  if (!fs::exists(folder, unknown)) return localizer_.text("cli-jail-no-folder");
  if (!fs::is_directory(folder, unknown)) return localizer_.text("cli-jail-not-a-folder");
  if (const auto exposed = exposed_by(folder)) return localizer_.text("cli-jail-closed-folder", {{"folder", *exposed}});
  if (files::absolutize(folder) == checkout_) return localizer_.text("cli-jail-checkout");
  return std::nullopt;
}

fs::path FolderRules::resolve(const std::string& typed, const fs::path& directory) const {
  const bool is_in_home = !home_.empty() && (typed == "~" || typed.starts_with("~/"));
  // The rest of "~/notes" is "/notes", which would replace the home when joined, so its root is
  // dropped first. An absolute path replaces `directory` in just that way, and "~ann" is taken as
  // a plain name.
  return files::normalize(is_in_home ? home_ / fs::path(typed.substr(1)).relative_path() : directory / typed);
}

std::string FolderRules::shown(const fs::path& folder) const {
  if (home_.empty() || !files::is_within(folder, home_)) return display_path(folder);
  return folder == home_ ? "~" : "~/" + display_path(folder.lexically_relative(home_));
}

}  // namespace orvane::cli::jail
