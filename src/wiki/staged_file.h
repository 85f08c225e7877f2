// A new text on its way into a file of the wiki. People save the same file at any moment, with
// programs that know nothing of our locks, so it only takes the place of what its writer has seen:
//
//   const auto seen = files.read(path);
//   StagedFile file(files, path, new_text, seen);  // what can fail with a full disk fails here
//   if (!file.install()) ...                       // somebody changed it: read it again
//   if (...) file.take_back();                     // the store refused
//
// The texts are exchanged in one step, and what comes out is looked at afterwards. Comparing first
// would leave a moment in which a save gets lost.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "wiki/files.h"

namespace orvane::wiki {

class StagedFile {
 public:
  // `seen` is what the file holds now; nothing where there is none. Makes missing directories.
  StagedFile(Files& files, std::string path, std::string_view content,
             std::optional<std::string> seen);
  StagedFile(StagedFile&& other) noexcept;
  ~StagedFile();

  // Returns false, with the file as somebody left it, when that is not what was seen, or when a
  // program still writes into it.
  bool install();
  // Makes the file what it was, unless somebody changed it again: that stays. Needs no room on the
  // disk.
  void take_back();

 private:
  void put_back(const files::Directory& directory, const std::string& name,
                const files::Fingerprint& ours);

  Files* files_;
  std::string path_;
  std::optional<std::string> seen_;
  std::string temporary_;  // where the new or the old text waits, if there is one
  std::optional<files::Fingerprint> installed_;
};

// All files or none. Returns false when one of them was changed.
bool install(std::vector<StagedFile>& files);
// After the store refused them. Throws when that fails too, with a text that holds both failures.
void take_back(std::vector<StagedFile>& files, std::string_view store_failure);

}  // namespace orvane::wiki
