// Folders beside the checkout that an agent in the sandbox may see, too.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "base/record.h"
#include "cli/line/invocation.h"

namespace orvane::cli::jail {

struct ExtraFolder {
  std::filesystem::path path;
  bool is_writable = false;

  // "/home/ann/notes (ro)"
  std::string text() const;
  bool operator==(const ExtraFolder&) const = default;
  static const record::Table& table();
};

// Which folders may be shown to it: none with keys of their user or with the memory itself, or the sandbox would hold
// nothing back.
class FolderRules {
 public:
  // `checkout` is there anyway.
  FolderRules(const std::filesystem::path& checkout, const Invocation& invocation);

  // The first of those that whoever sees the folder can read, as people know it.
  std::optional<std::string> exposed_by(const std::filesystem::path& folder) const;
  // What speaks against a folder, for people; nothing for those that may be shown.
  std::optional<std::string> refusal(const std::filesystem::path& folder) const;

  // As people write folders: "~/notes", "../api".
  std::filesystem::path resolve(const std::string& typed, const std::filesystem::path& directory) const;
  // The other way round: "~/notes" for what lies in the home.
  std::string shown(const std::filesystem::path& folder) const;

 private:
  const Localizer localizer_;
  const std::filesystem::path checkout_;
  const std::filesystem::path home_;
  struct Closed {
    std::filesystem::path name;    // as people know it
    std::filesystem::path place;   // of the name, without links above it
    std::filesystem::path leads_to;
  };
  std::vector<Closed> closed_;
};

}  // namespace orvane::cli::jail
