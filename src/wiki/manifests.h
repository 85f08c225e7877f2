// The wiki's directories are called by ids. A file _meta.md in each says which workspace or project
// it is, to people and to whoever has to make the database anew.
#pragma once

#include <mutex>
#include <optional>
#include <set>

#include "store/projects/projects.h"
#include "wiki/files.h"

namespace orvane::wiki {

class Manifests {
 public:
  explicit Manifests(Files& files) : files_(files) {}

  // Before the first page of a project is written. Does its work once in the life of the program,
  // and never fails: the page matters more.
  void ensure(const projects::Project& project);

  // What the files say of a project. Nothing when they don't name it and its workspace.
  static std::optional<projects::Project> read(const Files& files, const Scope& scope);

  // After something in them has changed. Returns how many files did.
  int write(const projects::Project& project);

 private:
  bool write(const std::string& directory, json::Object content);

  Files& files_;
  std::mutex lock_;  // held for a few instructions only
  std::set<Uuid> written_;
};

}  // namespace orvane::wiki
