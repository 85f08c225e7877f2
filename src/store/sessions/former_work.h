// Where somebody has worked so far, as their sessions tell. What others did in the same folder says nothing of their work.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/sqlite.h"
#include "store/projects/projects.h"

namespace orvane::former_work {

struct Worker {
  Viewer viewer;
  std::optional<std::string> owner{};  // ActorContext::identity_key; nothing where the server knows one person alone

  bool is_one_of_many() const { return owner.has_value(); }
};

// Directories may be those of another machine: they are texts here.
struct Spot {
  std::string directory{};
  std::string repository{};     // the folder of the repository around it
  std::string repository_id{};  // of that folder, whatever it is called
};

bool is_in(db::Connection& db, const Worker& worker, const projects::Project& project);
// In this folder, in one around it, or anywhere in its repository.
bool is_here(db::Connection& db, const Worker& worker, const Spot& spot, const projects::Project& project);

// Of sessions in this very repository, before its folder got another name; the latest first.
std::vector<projects::Project> of_repository(db::Connection& db, const Worker& worker, const Spot& spot);

// Of sessions in this folder or one around it, where that is in no repository. A project notes the folder of one person alone.
std::vector<projects::Project> of_folder(db::Connection& db, const Worker& worker, const Spot& spot);

// The restricted project in which they worked here last, if they may write it still.
std::optional<projects::Project> closed_here(db::Connection& db, const Worker& worker, const Spot& spot);

}  // namespace orvane::former_work
