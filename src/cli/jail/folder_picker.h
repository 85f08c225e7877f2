// Lets people look for folders on the screen and choose those that an agent in the sandbox may see.
#pragma once

#include <cstddef>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "base/dialog.h"
#include "cli/jail/folders.h"

namespace orvane::cli::jail {

// Begins beside the checkout. Nothing when its user thinks better of it.
std::optional<std::vector<ExtraFolder>> pick_folders(const std::vector<ExtraFolder>& chosen,
                                                     const std::filesystem::path& checkout, const FolderRules& rules,
                                                     const Invocation& invocation);

// What is on the screen, and what each key does to it.
class FolderPicker {
 public:
  FolderPicker(std::vector<ExtraFolder> chosen, std::filesystem::path folder, const FolderRules& rules,
               const Localizer& localizer);

  enum class State { choosing, done, cancelled };
  State press(const Key& key);
  std::vector<Line> lines(std::size_t rows_of_terminal);
  const std::vector<ExtraFolder>& chosen() const { return chosen_; }

 private:
  bool is_typing() const { return !typed_.empty(); }
  bool is_path_typed() const { return typed_.starts_with('/') || typed_.starts_with('~'); }
  // The typed path up to the name that is being typed, and that name.
  std::string typed_folder() const;
  std::string typed_name() const;

  void open(const std::filesystem::path& folder);
  void open_parent();
  void list(const std::filesystem::path& folder);
  void find_matches();
  const std::filesystem::path* current() const { return shown_.empty() ? nullptr : &shown_[cursor_]; }
  void move(std::size_t step);
  void type(std::string text);
  void complete();
  void choose(const std::filesystem::path& folder);
  std::vector<ExtraFolder>::iterator find_chosen(const std::filesystem::path& folder);
  State press_while_typing(const Key& key);
  State press_while_looking(const Key& key);
  Line line_of(std::size_t entry);

  const FolderRules& rules_;
  const Localizer localizer_;
  std::vector<ExtraFolder> chosen_;
  std::filesystem::path folder_;
  std::string typed_;
  std::filesystem::path listed_;                // the folder that holds these
  std::vector<std::filesystem::path> folders_;  // by name
  std::vector<std::filesystem::path> shown_;    // those that fit what was typed
  std::size_t cursor_ = 0;
  std::size_t first_ = 0;  // on the screen
  std::string refusal_;
};

}  // namespace orvane::cli::jail
