// For tests: a wiki on an empty store, with the project default/scratch.
#pragma once

#include "base/files.h"
#include "base/test_directory.h"
#include "store/projects/lookup.h"
#include "store/projects/workspaces.h"
#include "wiki/page_files.h"
#include "wiki/wiki.h"

namespace orvane {

// Members are built from top to bottom, each from those above it, and `project` comes last because
// `add_project` writes to the store.
struct TestWiki {
  TestDirectory directory;
  Store store{directory.path()};
  Sanitizer sanitizer;
  AdmissionChain admission{{}, sanitizer};
  Wiki wiki{directory.path(), store, sanitizer, admission};
  Scope project = add_project("scratch");

  Scope add_project(std::string_view name) {
    // One write makes both, as the project needs the id of its workspace.
    return store.write("add_project", [&](db::Connection& db) {
      const Uuid workspace = workspaces::get_or_create(db, "default");
      return Scope{workspace,
                   projects::get_or_create(db, workspace, {.name = name}, AccessMode::open)};
    });
  }

  Uuid write(std::string path, std::string body) {
    return wiki.write({.scope = project, .path = std::move(path), .body = std::move(body)}, {});
  }
  // Asks the store and not the file, so a test can tell whether an edit has arrived there.
  std::optional<pages::Page> stored(std::string_view path) {
    return store.read([&](db::Connection& db) { return pages::latest(db, project, path); });
  }
  // As an editor does it, without a word to the wiki.
  std::filesystem::path file(const std::string& path) const {
    // Follows `project`: a test that changes its id gets the paths of another project from here
    // on, in `edit` too.
    return directory.path() / "wiki" / wiki::file_of({project, path});
  }
  void edit(const std::string& path, std::string_view text) { files::replace(file(path), text); }
};

}  // namespace orvane
