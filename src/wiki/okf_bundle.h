// The pages of a project as an OKF bundle, a packed folder that other programs read. It is made to
// be passed on: no secrets, nothing that names the machine, no pages of single people, and whatever
// people have written is brought into the form that its readers expect.
#pragma once

#include <string>
#include <vector>

#include "base/files.h"
#include "core/scope.h"
#include "wiki/wiki.h"

namespace orvane::wiki {

struct OkfBundle {
  files::SharedFile archive;  // without a name: gone when nobody holds it any more
  // What the bundle has otherwise than the files, a sentence for each.
  std::vector<std::string> changes;
};

// Throws a WikiError for a project without a folder.
OkfBundle pack_okf_bundle(Wiki& wiki, const Scope& project, std::string_view workspace_name,
                          std::string_view project_name);

}  // namespace orvane::wiki
