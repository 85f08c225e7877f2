// The git repository in the wiki's root: made when there is none, and kept in order for its two
// kinds of users, our commits and people's own clients. For the modules of the wiki's history only.
#pragma once

#include <filesystem>
#include <string>

namespace orvane::wiki::repository {

// Makes it where there is none, and removes what a killed commit left locked.
//
// Where the history was known before (`remember`) and is missing now, this throws and makes none:
// the folder is another one, or its disk is not mounted.
void prepare(const std::filesystem::path& root);

// Notes the commit beside the wiki, once, so that its history is known again.
void remember(const std::filesystem::path& root, const std::string& commit);

// Exists while a commit is under way. Whoever finds it at the start of the program knows that locks
// in the repository are its own, and nobody's any more.
class CommitMark {
 public:
  explicit CommitMark(const std::filesystem::path& root);
  ~CommitMark();
  CommitMark(const CommitMark&) = delete;
  CommitMark& operator=(const CommitMark&) = delete;

 private:
  const std::filesystem::path path_;
};

}  // namespace orvane::wiki::repository
