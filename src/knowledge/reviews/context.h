// What a model is told beside the session that it reviews, within a budget: pages that exist, those
// that it may change, and what was turned down before. All lengths are in bytes.
#pragma once

#include <cstdint>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "knowledge/reviews/proposal_checks.h"
#include "store/learning/rejections.h"
#include "store/pages/listing.h"
#include "store/pages/pages.h"

namespace orvane::knowledge {

struct ReviewMaterial {
  std::vector<pages::Heading> pages;  // of the project, those that changed last first
  std::vector<pages::Heading> global_pages;
  std::vector<PatchTarget> patchable;
  std::vector<rejections::Rejection> rejections;

  static ReviewMaterial load(db::Connection& db, const Scope& scope,
                             const AutoImproveSettings& settings);
};

// What proposals are checked against, as things are after the model has answered. `shown` are the
// paths of the pages that it may change.
ProposalContext proposal_context(db::Connection& db, const Scope& scope, ReviewMaterial material,
                                 const std::set<std::string>& shown);

struct ReviewContext {
  std::string recent_pages;
  std::string global_pages;
  std::string patchable_targets;
  std::set<std::string> patchable_paths;  // that stand in it
  std::string rejections;
  std::string session_page;
  std::vector<std::string> notes;  // what was cut or left out
  std::size_t observation_room = 0;
  std::size_t most_observations = 0;
};

// `budget` is for all of it and the observations.
ReviewContext review_context(const ReviewMaterial& material,
                             const std::optional<pages::Page>& session_page, std::size_t budget,
                             const AutoImproveSettings& settings);

// --- Its sections --------------------------------------------------------------------------------

// The marker counts too.
std::string cut_with_marker(std::string_view text, std::size_t limit, std::string_view marker);

std::string page_list(const std::vector<pages::Heading>& pages);
std::string recent_pages_section(const std::vector<pages::Heading>& pages, std::size_t budget,
                                 std::vector<std::string>& notes);

struct PatchableSection {
  std::string text;
  std::set<std::string> paths;
};
PatchableSection patchable_section(const std::vector<PatchTarget>& targets,
                                   std::size_t longest_body, std::size_t budget,
                                   std::vector<std::string>& notes);

std::string rejections_section(const std::vector<rejections::Rejection>& rejections,
                               std::size_t budget);

// The events of a session are told beside its page, so the page needs no list of them. Stays as it
// is where somebody has written something else among them.
std::string without_observation_index(std::string_view body);

}  // namespace orvane::knowledge
