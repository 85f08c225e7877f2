// What the store knows for a review.
#include <algorithm>

#include "base/digest.h"
#include "core/page_path.h"
#include "core/project_names.h"
#include "knowledge/reviews/context.h"
#include "store/projects/lookup.h"
#include "store/projects/scope.h"

namespace orvane::knowledge {
namespace {

// Applied only at the end of load. Patch targets are picked before that, from the full list, so a
// page past the hundredth can still be offered for edits.
constexpr std::size_t most_listed = 100;

// Session pages are too many to be shown, and nobody proposes them. What one person has is not for the others.
std::vector<pages::Heading> knowledge(db::Connection& db, const Scope& scope,
                                      pages::Expired expired) {
  // Both what the model is shown and what its proposals are checked against come through here, so
  // the two leave out the same kinds of pages.
  std::vector<pages::Heading> pages = pages::headings(db, scope, expired);
  const auto personal = pages::personal_paths(db, scope);
  std::erase_if(pages, [&](const pages::Heading& page) {
    return page.kind == "session" || personal.contains(page.path);
  });
  // Newest first, because patch_targets stops at its limit and load cuts off the tail: what falls
  // away is the oldest.
  std::ranges::stable_sort(pages, std::ranges::greater(), &pages::Heading::updated_at);
  return pages;
}

std::vector<pages::Heading> pages_for_all(db::Connection& db, const Scope& project) {
  const auto global = scope::find(db, scope::global(), {.is_unrestricted = true}, Access::read);
  // When the project is itself the global one, its pages are in the first list already and would
  // be shown twice.
  if (!global || global->ids.project == project.project) return {};
  return knowledge(db, global->ids, pages::Expired::hidden);
}

std::vector<PatchTarget> patch_targets(db::Connection& db, const Scope& scope,
                                       const std::vector<pages::Heading>& pages,
                                       const AutoImproveSettings& settings) {
  std::vector<PatchTarget> targets;
  for (const pages::Heading& page : pages) {
    if (targets.size() >= settings.max_patchable_pages) break;
    const auto is_below = [&](const std::string& prefix) {
      // Every path starts with an empty string, so a blank prefix in the settings would open all
      // pages to edits.
      return !prefix.empty() && page.path.starts_with(prefix);
    };
    if (std::ranges::none_of(settings.patchable_page_prefixes, is_below)) continue;
    pages::Page latest = *pages::latest(db, scope, page.path);
    // Skipped after the limit is tested, so a pinned page uses up none of it.
    if (latest.pinned) continue;  // it stays as it is
    // Has to come before the next statement, which moves the body away. It travels with the target
    // and ends up in the proposal as expected_base_body_sha256.
    std::string sha256 = digest::sha256_hex(latest.body);
    targets.push_back(
        {page.path, page.title, page.kind, std::move(latest.body), std::move(sha256)});
  }
  return targets;
}

}  // namespace

ReviewMaterial ReviewMaterial::load(db::Connection& db, const Scope& scope,
                                    const AutoImproveSettings& settings) {
  ReviewMaterial material{.pages = knowledge(db, scope, pages::Expired::hidden)};
  material.patchable = patch_targets(db, scope, material.pages, settings);
  if (settings.include_global_titles) material.global_pages = pages_for_all(db, scope);
  // The minimum keeps a short list as it is; a plain resize to 100 would fill it up with empty
  // headings.
  for (auto* pages : {&material.pages, &material.global_pages})
    pages->resize(std::min(pages->size(), most_listed));
  // Zero in either setting turns the rejections off.
  if (settings.max_rejection_context > 0 && settings.rejection_context_days > 0) {
    material.rejections =
        rejections::recent(db, scope, now_micros() - settings.rejection_context_days * micros_per_day,
                           static_cast<std::int64_t>(settings.max_rejection_context));
  }
  return material;
}

// Takes the material by value, since the bodies of the targets are moved out of it.
// `is_focus_newer` keeps its default of false here.
ProposalContext proposal_context(db::Connection& db, const Scope& scope, ReviewMaterial material,
                                 const std::set<std::string>& shown) {
  ProposalContext context;
  // Others may have written pages meanwhile, and the model saw only the latest.
  for (const pages::Heading& page : knowledge(db, scope, pages::Expired::shown))
    context.pages.add(page.path, page.title);
  for (const pages::Heading& page : material.global_pages)
    context.global.add(page.path, page.title);
  // A target that is not in `shown` is dropped, so a patch for it is refused as
  // patch_target_not_in_context.
  for (PatchTarget& target : material.patchable)
    if (shown.contains(target.path)) context.patchable.emplace(target.path, std::move(target));
  return context;
}

}  // namespace orvane::knowledge
