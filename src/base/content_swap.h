// Gives a folder another content. What it had is kept until the new one is in place, and comes back
// where that fails. After a kill at any moment, either can be done again from where it was.
//
// The folder itself stays: it may be a link, or the root of a disk. So the new content has to lie
// in it, too, or moving it would be copying.
#pragma once

#include <filesystem>

namespace orvane::files {

class ContentSwap {
 public:
  explicit ContentSwap(std::filesystem::path folder);

  // Where the new content has to be made: a folder of the same name, in one that is otherwise
  // empty. What is left of an earlier swap goes.
  std::filesystem::path prepare();

  // The new content, wherever it has got to, is on the disk and in place when this returns.
  void put_in_place();
  // The former content is back in place; the new one waits again.
  void take_back();
  // Removes the content that is not in place, the former or the new one.
  void clear();

 private:
  const std::filesystem::path folder_;
  const std::filesystem::path next_;  // as long as the former content is in place, or a part of it
  const std::filesystem::path arriving_;  // as soon as all of that has gone
  const std::filesystem::path former_;
};

}  // namespace orvane::files
