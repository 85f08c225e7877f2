// POST /admin/embed
#pragma once

#include <string>

#include "admin/operation.h"
#include "core/project_names.h"

namespace orvane::admin {

struct EmbedRequest {
  std::string workspace{project_names::default_workspace};
  std::string project{project_names::scratch};
  bool reembed = false;
  bool dry_run = false;
  bool all_projects = false;  // of the workspace, or of all where it is blank

  static const record::Table& table();
};

struct EmbedAnswer {
  std::uint64_t embedded = 0;
  std::uint64_t skipped = 0;  // they have a vector of this embedder
  std::uint64_t failed = 0;
  std::uint64_t would_embed = 0;
  std::string provider;
  std::string model;
  std::uint32_t dim = 0;

  static const record::Table& table();
};

// Gives vectors to pages now. The server does so by itself, too, when pages are written.
EmbedAnswer embed(const EmbedRequest& request, const Context& context);

}  // namespace orvane::admin
