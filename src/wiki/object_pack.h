// Gathers what is written into a repository's storage, and writes it there in one piece: a thousand
// objects cost one flush of the disk instead of a thousand, and a tenth of the room.
//
// From its making on, everything that this handle of the repository writes waits in memory for
// `write`. For the modules of the wiki's history only.
#pragma once

#include <cstddef>
#include <memory>
#include <string>

#include "wiki/git.h"

namespace orvane::wiki {

class ObjectPack {
 public:
  explicit ObjectPack(git_repository* repository);

  // Of the written objects, those that are not added get lost. The name helps to find similar ones.
  void add(const git_oid& id, const std::string& name, std::size_t size);
  void write();

 private:
  using Builder = std::unique_ptr<git_packbuilder, git::Free<git_packbuilder_free>>;

  git_repository* const repository_;
  git_odb_backend* memory_;  // belongs to the repository
  Builder builder_;
  std::size_t gathered_ = 0;  // in bytes
};

}  // namespace orvane::wiki
