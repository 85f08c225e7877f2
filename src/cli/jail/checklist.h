// Lets people decide what an agent may reach in the sandbox: a list with a mark for each thing, and an answer on a line. Enter
// takes it as it stands.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "cli/jail/folders.h"
#include "cli/jail/saved_choices.h"
#include "cli/jail/toggles.h"

namespace orvane::cli::jail {

class Checklist {
 public:
  // As the checkout's last choices have it; what they don't decide is as usual. `folders` are chosen in any case.
  Checklist(std::span<const Offer> offers, const std::optional<SavedChoices>& last, std::vector<ExtraFolder> folders,
            bool can_mount_folders, const FolderRules& rules);

  // Throws where nobody can be understood.
  void ask(const std::filesystem::path& checkout, const Invocation& invocation);

  enum class Answer { accepted, changed, folders, reset, unclear };
  Answer take(std::string_view answer);

  std::vector<Choice> choices() const;
  const std::vector<ExtraFolder>& folders() const { return folders_; }

 private:
  struct Row {
    Offer offer;
    bool is_on;
    bool is_new = false;  // there was nothing to decide last time
  };

  void show(const Invocation& invocation) const;
  void reset();

  const FolderRules& rules_;
  const bool can_mount_folders_;
  std::vector<Row> rows_;
  std::vector<ExtraFolder> folders_;
  std::string saved_on_;              // a date
  std::vector<std::string> dropped_;  // chosen then, and gone
  std::string unclear_;               // the part of an answer that is no row
};

}  // namespace orvane::cli::jail
