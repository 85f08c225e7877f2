// What the web interface shows, and where it lies.
#pragma once

#include <functional>
#include <string>

#include "auth/auth_state.h"
#include "core/i18n.h"
#include "core/ingest_counts.h"
#include "core/settings.h"
#include "knowledge/ranked_search.h"
#include "knowledge/recall_notes.h"
#include "store/store.h"
#include "wiki/wiki.h"

namespace orvane::web {

// Paths as browsers see them, all below the server's base path.
struct SitePaths {
  std::string base;  // "/memory", or empty
  std::string root;  // of the pages: "/memory/web", or empty

  // What all relative links of a page begin at.
  std::string href() const { return root + "/"; }
  std::string login() const { return root + "/login"; }
  std::string new_password() const { return root + "/change-password"; }
};

// The server's report as `GET /admin/status` has it, with `checks`, what is wrong with it: [{name, is_problem, text,
// advice}], and `spool`, the events that wait on its machine.
using Health = std::function<json::Object(const Localizer& localizer)>;

struct Site {
  Store& store;
  Wiki& wiki;
  AdmissionChain& admission;
  const Config& config;
  AuthState& auth;
  const IngestCounts& ingest;
  SitePaths paths;
  Health health;
  knowledge::Ranker ranker;
  bool has_model;  // that writes sessions up
  knowledge::RecallNotes& recall;  // pages that people read are kept, too
};

}  // namespace orvane::web
