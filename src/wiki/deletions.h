// Files that somebody deletes while a watcher looks on. Their pages go too, a moment later: agents
// must not be told for ever what a person took out of the wiki. Only where the rest stays: a disk
// that is not there just now must not cost anybody a page.
#pragma once

#include <chrono>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "wiki/wiki.h"

namespace orvane::wiki {

// The stored pages, with their versions, whose file is at the path or below it.
std::vector<std::pair<WikiFile, Uuid>> stored_pages_at(Store& store, const std::string& path);

// Whether so many missing files look like a disk that is not there, or a folder put elsewhere.
bool are_too_many(std::size_t missing, std::size_t pages);

class Deletions {
 public:
  using Clock = std::chrono::steady_clock;

  explicit Deletions(Wiki& wiki) : wiki_(wiki) {}

  // Nothing is at the path any more, which was that of a file or a directory.
  void note(std::string path, Clock::time_point now);
  // When to call `follow`; never, while there is nothing to do.
  Clock::time_point due() const;
  // Retires the pages whose files have stayed away.
  void follow(Clock::time_point now);

 private:
  void retire(const std::map<WikiFile, Uuid>& pages);

  Wiki& wiki_;
  std::map<std::string, Clock::time_point> gone_;
};

}  // namespace orvane::wiki
