// Takes files out of all commits of the wiki's history, for people who want something gone. For History only.
//
//   HistoryForgetting forgetting(root, paths);
//   forgetting.rewrite();     // takes a minute after a busy year, in which others go on committing
//   forgetting.take_place();  // nobody may commit meanwhile
#pragma once

#include <filesystem>
#include <memory>
#include <set>
#include <string>

namespace orvane::wiki {

class HistoryForgetting {
 public:
  // Files or folders; a name "*" stands for any. The folder of a project goes with those where it lay before.
  HistoryForgetting(const std::filesystem::path& root, const std::set<std::string>& paths);
  ~HistoryForgetting();

  // Writes the history as it will be, beside the present one.
  void rewrite();
  // Does so with what came since, and takes the old one away. Commits that were about nothing else go too, and what
  // nobody needs any more leaves the disk. All commits after the first with such a file get new ids. Throws while another
  // client is at work, and where it fails, leaves the history as it was.
  void take_place();

 private:
  struct State;
  const std::filesystem::path root_;
  const std::unique_ptr<State> state_;
};

}  // namespace orvane::wiki
