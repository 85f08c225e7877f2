// What the checkouts of this machine keep from the memory: `ignore_paths` under [capture] in their
// marker files.
//
// Every checkout has a say in what happens to its files, wherever the agent works that touches
// them. Here is the part that asks the disk; core/capture/ knows how tools name files and what the
// rules mean.
#pragma once

#include <chrono>
#include <filesystem>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "base/process_env.h"
#include "cli/checkout/marker.h"
#include "core/capture/decision.h"

namespace orvane::cli {

// Those of one marker file. `home` may be empty. Throws when they can't be understood, and says why.
capture::IgnorePolicy read_ignore_policy(const marker::File& marker, std::string_view home);

class CheckoutRules {
 public:
  // `directory` is where the agent works. `last_marker` is the marker that it had, where the directory is gone.
  CheckoutRules(const std::filesystem::path& directory, const ProcessEnv& env,
                const std::optional<marker::File>& last_marker = {});

  // The marker file of the directory, in itself or above. Its own directory is as the agent knows it.
  const std::optional<marker::File>& own_marker() const { return own_; }

  // The strictest answer among those of all checkouts that the call reaches.
  capture::CaptureRecord judge(capture::ToolReach reach);

 private:
  struct Place {
    std::string path;  // without links
    bool is_directory = false;
    std::string marker;  // the directory of the nearest marker file; empty when there is none
    // The nearest further working tree of a repository, and its main one. Empty in the latter.
    std::string tree{}, main_tree{};
  };
  const Place& look_at(std::string_view path);

  // Finds the markers whose checkouts the place belongs to, and where links lead from there.
  void look_up(std::string_view place, bool and_below, std::vector<std::string>& behind_links);
  void find_markers_below(const std::string& folder, const std::vector<std::string_view>& names,
                          std::vector<std::string>& behind_links);
  void add_marker(const std::string& directory);
  // The same place in the main working tree, where its rules mean it, too.
  std::optional<std::string> in_main_tree(std::string_view place);
  bool has_time();

  const std::string home_;
  std::string start_;  // the directory, as it can be found from here
  std::map<std::string, Place, std::less<>> places_;
  std::string own_marker_;  // its directory, as it can be found from here
  std::optional<marker::File> own_;
  std::vector<std::string> markers_;  // of other checkouts
  std::set<std::string> searched_;    // folders
  std::size_t listings_left_ = 0;
  std::size_t folders_left_ = 0;
  std::chrono::steady_clock::time_point end_{};
  bool is_complete_ = true;
};

}  // namespace orvane::cli
