/*
 * Takes a model's answer proposal by proposal, in its order, and sorts each into accepted or
 * rejected. A proposal is mended first, then passes general checks and those for its edit mode,
 * and the first fault found is its reason. Accepted ones change the state for those after them:
 * their paths are taken, new pages count as known, and edits use up a budget for the run. A patch
 * is carried out on a copy of its target, so that the page is judged as it would be.
 */
#include "knowledge/reviews/proposal_checks.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/text.h"
#include "core/page_path.h"
#include "core/title_key.h"
#include "core/topic_words.h"
#include "llm/token_estimate.h"

namespace orvane::knowledge {
namespace {

constexpr std::string_view rules = "_rules/", procedures = "procedures/";

using Fault = std::optional<std::string_view>;

// --- What models write in their own way ----------------------------------------------------------

std::string folded(std::string_view word, std::string_view ignored) {
  // Makes spellings comparable: with " -_" ignored, "Full-Page" becomes "fullpage".
  std::string result = text::ascii_lower(text::trim(word));
  std::erase_if(result, [&](char c) { return ignored.find(c) != ignored.npos; });
  return result;
}

struct Kind {
  std::string_view name;
  std::vector<std::string_view> folders;  // where such pages may be, their own first
  std::vector<std::string_view> other_names;
};

// The order counts when a proposal names no kind, for then the first kind whose own folder matches
// is taken. Below "notes/" that is "note", as it stands before "fact".
const std::vector<Kind>& kinds() {
  static const std::vector<Kind> kinds = {
      {"gotcha", {"gotchas/"}, {"gotchas", "pitfall", "pitfalls"}},
      {"decision", {"decisions/"}, {"decisions", "design_decision", "architecture_decision"}},
      {"concept", {"concepts/"}, {"concepts", "architecture", "domain_knowledge"}},
      {"procedure", {procedures}, {"procedures", "process", "workflow", "workflows"}},
      {"rule", {rules}, {"rules", "policy", "policies"}},
      {"slot", {page_path::slots}, {"slots"}},
      {"note", {"notes/", "concepts/"}, {"notes"}},
      {"fact", {"notes/", "concepts/"}, {"facts"}},
  };
  return kinds;
}

bool is_below(const Kind& kind, std::string_view path) {
  return std::ranges::any_of(kind.folders, [&](auto folder) { return path.starts_with(folder); });
}

bool fits(std::string_view kind, std::string_view path) {
  const auto found = std::ranges::find(kinds(), kind, &Kind::name);
  return found != kinds().end() && is_below(*found, path);
}

// Turns "Design-Decision" for decisions/a.md into "decision". A known word in the wrong folder, or
// an unknown word, comes back as it was, and `fits` refuses it later as kind_path_mismatch.
std::string usual_kind(const ReviewProposal& proposal) {
  std::string word = text::ascii_lower(text::trim(proposal.kind));
  std::ranges::replace(word, '-', '_');
  for (const Kind& kind : kinds()) {
    const bool is_meant = word.empty()
                              ? proposal.path.starts_with(kind.folders.front())
                              : kind.name == word || std::ranges::count(kind.other_names, word);
    if (is_meant && is_below(kind, proposal.path)) return std::string(kind.name);
  }
  return proposal.kind;
}

std::string usual_edit_mode(const std::string& mode) {
  const std::string word = folded(mode, " -_");
  if (word == "full" || word == "fullpage") return "full_page";
  // Another word, such as "diff", is returned unchanged, so that fault_of can refuse it.
  return word == "patch" ? word : mode;
}

std::string usual_operation(const std::string& operation) {
  constexpr std::string_view known[] = {"write",  "create",       "update",
                                        "upsert", "createupdate", "createorupdate"};
  // "Create-Or-Update" folds to "createorupdate" and "create/update" to "createupdate"; both are
  // known. "delete" is not, and stays to be refused.
  return std::ranges::count(known, folded(operation, " -_/")) ? "create_or_update" : operation;
}

bool begins_with_title(std::string_view body) {
  // The space matters: "## Steps" has a second # in its place and is no title.
  return text::trim(body).starts_with("# ");
}

// --- Checks --------------------------------------------------------------------------------------

class Checks {
 public:
  // The settings are only referred to and have to outlive the object. The context is its own,
  // since accepted pages are added to it.
  Checks(const AutoImproveSettings& settings, ProposalContext context)
      : settings_(settings), context_(std::move(context)) {}

  // A refused proposal takes no path, adds no known page and uses no edits, so a later one for the
  // same page still has its chance.
  void consider(ReviewProposal proposal) {
    if (const Fault fault = fault_of(proposal)) {
      std::string evidence = proposal.path;
      checked_.rejected.push_back(RejectedCandidate::of(proposal, *fault, std::move(evidence)));
      return;
    }
    // Of two for one page only the first can wait for its decision.
    taken_.insert(page_path::key(proposal.path));
    // From here on, a later proposal with the same title, or a rule that says the same, is refused
    // even under another path. A patch adds nothing, as its page is not new.
    if (proposal.edit_mode == "full_page") context_.pages.add(proposal.path, proposal.title);
    checked_.accepted.push_back(std::move(proposal));
  }

  void warn(std::string text) { checked_.warnings.push_back(std::move(text)); }
  CheckedProposals take() { return std::move(checked_); }

 private:
  // Works on the proposal itself, so a refused one is also reported in its mended form.
  void mend(ReviewProposal& proposal) {
    const auto use = [&](std::string_view what, std::string& word, std::string usual) {
      // No warning where nothing changes. The warning has to be put together before the
      // assignment, as it names the old word too.
      if (word == usual) return;
      warn(
          fmt::format("proposal {} {} normalized from {} to {}", proposal.path, what, word, usual));
      word = std::move(usual);
    };
    use("kind", proposal.kind, usual_kind(proposal));
    // A missing mode means a whole page. It is filled in without a warning, and before the next
    // line, which would leave a blank as it is.
    if (text::is_blank(proposal.edit_mode)) proposal.edit_mode = "full_page";
    use("edit_mode", proposal.edit_mode, usual_edit_mode(proposal.edit_mode));
    const std::string_view body = text::trim(proposal.body_markdown);
    const std::string_view title = text::trim(proposal.title);
    // Title "The cache" with body "Clear it." gives "# The cache\n\nClear it.". A patch is left
    // out because its body is made from the edits later. With a blank title or body nothing is
    // added, and the checks of the page decide.
    if (proposal.edit_mode != "patch" && !begins_with_title(body) && !title.empty() &&
        !body.empty()) {
      proposal.body_markdown = fmt::format("# {}\n\n{}", title, body);
      warn(fmt::format("proposal {}; body lacked an H1; prepended title as H1 before validation",
                       proposal.path));
    }
    proposal.operation = usual_operation(proposal.operation);
  }

  Fault fault_of(ReviewProposal& proposal) {
    // Counts accepted proposals only, so refused ones use up no place. It stands before the
    // mending, so those over the limit give no warnings about their spelling.
    if (checked_.accepted.size() >= settings_.max_proposals_per_run)
      return "max_proposals_exceeded";
    mend(proposal);
    if (proposal.operation != "create_or_update") return "unsupported_operation";
    // Written as a negation so that NaN, for which both comparisons are false, is refused too.
    if (!(proposal.confidence >= 0 && proposal.confidence <= 1)) return "confidence_out_of_range";
    // The threshold itself passes: at 0.75, a confidence of 0.75 is enough and 0.74 is not.
    if (proposal.confidence < settings_.min_confidence) return "confidence_below_threshold";
    if (text::is_blank(proposal.rationale)) return "missing_rationale";
    const auto says_nothing = [](const ReviewEvidence& evidence) {
      return text::is_blank(evidence.page) || text::is_blank(evidence.quote);
    };
    // One piece of evidence without page or quote is enough to refuse the proposal, however good
    // the others are.
    if (proposal.evidence.empty() || std::ranges::any_of(proposal.evidence, says_nothing))
      return "missing_evidence";

    std::string path = text::is_blank(proposal.path) ? "" : page_path::of_proposal(proposal.path);
    if (page_path::fault(path)) return "invalid_path";
    // The checks below, and whoever gets the result, see the path in this form and not as the
    // model wrote it.
    proposal.path = std::move(path);
    if (proposal.edit_mode == "full_page") return fault_of_page(proposal);
    if (proposal.edit_mode != "patch") return "unsupported_edit_mode";
    if (const Fault fault = fault_of_patch(proposal)) return fault;
    // Comes after the patch's own checks, so only patches that pass them count. With a budget of 5
    // and 4 used, a patch of 2 edits is refused, yet a later one with a single edit still fits.
    if (edits_ + proposal.edits.size() > settings_.max_patch_edits_per_run)
      return "patch_run_edit_budget_exceeded";
    edits_ += proposal.edits.size();
    return std::nullopt;
  }

  Fault fault_of_page(const ReviewProposal& proposal) const {
    const std::string& path = proposal.path;
    if (text::is_blank(proposal.body_markdown)) return "empty_body";
    if (const Fault fault = fault_of_text(path, proposal.body_markdown, "extra_h1")) return fault;
    constexpr std::string_view folders[] = {"gotchas/", "decisions/", "concepts/",
                                            procedures, rules,        "notes/"};
    if (path != focus &&
        std::ranges::none_of(folders, [&](auto folder) { return path.starts_with(folder); }))
      return "unsupported_path_prefix";
    // Before the case of the focus, which skips the known pages: without this a second focus in
    // one run would pass.
    if (taken_.contains(page_path::key(path))) return "duplicate_existing_path";
    // The focus may replace a page that exists, so its path and title are not held against it.
    // Only a newer one stands in its way.
    if (path == focus) {
      if (context_.is_focus_newer) return "newer_focus_exists";
    } else {
      if (context_.pages.has_path(path)) return "duplicate_existing_path";
      const auto is_told_by = [&](const KnownPages& pages) {
        // Rules are also compared by what they say: "Use pnpm" is refused where "Always use pnpm"
        // exists, though the titles differ.
        return pages.has_title(proposal.title) ||
               (is_rule(proposal) && pages.has_rule(proposal.title));
      };
      if (is_told_by(context_.pages)) return "duplicate_existing_title";
      if (context_.global.has_path(path)) return "duplicate_global_path";
      if (is_told_by(context_.global)) return "duplicate_global_title";
    }
    return fits(proposal.kind, path) ? Fault() : "kind_path_mismatch";
  }

  Fault fault_of_patch(ReviewProposal& proposal) const {
    const std::string& path = proposal.path;
    if (!path.starts_with(rules) && !path.starts_with(procedures)) return "patch_unsupported_path";
    // Looked up by the exact path, unlike the known pages, which are compared by key.
    const auto target = context_.patchable.find(path);
    if (target == context_.patchable.end()) return "patch_target_not_in_context";
    if (proposal.edits.empty()) return "patch_missing_edits";
    if (proposal.edits.size() > settings_.max_edits_per_proposal) return "patch_too_many_edits";
    std::size_t all = 0, longest = 0;
    for (const AnchoredEdit& edit : proposal.edits) {
      // The limits speak of characters, but size() counts bytes, so text outside ASCII reaches
      // them sooner.
      all += edit.content.size();
      longest = std::max(longest, edit.content.size());
    }
    if (all > settings_.max_changed_chars_per_proposal) return "patch_changed_chars_too_large";
    if (longest > settings_.max_edit_content_chars) return "patch_edit_content_too_large";
    // A copy: if an edit fails, the target is unchanged for the next patch.
    std::string body = target->second.body;
    // Edits find their place by heading, so the old page must have no ambiguous ones before they
    // are made. fault_of_text asks the same of the result.
    if (has_ambiguous_heading(sections_of(body))) return "duplicate_anchor";
    if (const Fault fault = make_edits(body, proposal.edits)) return fault;
    if (const Fault fault = fault_of_text(path, body, "patch_extra_h1")) return fault;
    if (taken_.contains(page_path::key(path))) return "duplicate_existing_path";
    if (!fits(proposal.kind, path)) return "kind_path_mismatch";
    // Only now does the proposal get the whole page as its body, along with the hash of the body
    // that the edits were made on. From here it can be handled like a full page.
    proposal.body_markdown = std::move(body);
    proposal.expected_base_body_sha256 = target->second.body_sha256;
    return std::nullopt;
  }

  // Of the whole page, as it will be.
  Fault fault_of_text(std::string_view path, std::string_view body,
                      std::string_view extra_title) const {
    // Holds whatever the settings say: a configured 50,000 still ends at 32,000, while 20,000 is
    // kept.
    constexpr std::uint64_t longest = 32'000;
    const std::uint64_t tokens = llm::tokens_of_bytes(body.size());
    if (body.size() > std::min(settings_.max_final_body_chars, longest)) return "body_too_large";
    if (path.starts_with(rules) && tokens > settings_.max_rule_page_tokens)
      return "rule_page_budget_exceeded";
    if (path.starts_with(procedures) && tokens > settings_.max_procedure_page_tokens)
      return "procedure_page_budget_exceeded";
    if (!begins_with_title(body)) return "body_missing_h1";
    const auto sections = sections_of(body);
    // The name of the fault comes from the caller, so that a second title is reported as extra_h1
    // in a page and as patch_extra_h1 in a patch.
    if (count_titles(sections) != 1) return extra_title;
    return has_ambiguous_heading(sections) ? Fault("duplicate_anchor") : Fault();
  }

  const AutoImproveSettings& settings_;
  ProposalContext context_;
  std::set<std::string> taken_;  // the keys of their paths, by the proposals before
  std::size_t edits_ = 0;        // of all patches
  CheckedProposals checked_;
};

}  // namespace

void KnownPages::add(std::string_view path, std::string_view title) {
  paths_.insert(page_path::key(path));
  // A title without a key is left out; otherwise all such titles would count as the same one.
  if (std::string key = title_key(title); !key.empty()) titles_.insert(std::move(key));
  // Rules keep their full titles as well, since comparing what they say needs the words and not
  // just a key.
  if (path.starts_with(rules)) rules_.emplace_back(title);
}
bool KnownPages::has_path(std::string_view path) const {
  return paths_.contains(page_path::key(path));
}
bool KnownPages::has_title(std::string_view title) const {
  return titles_.contains(title_key(title));
}
bool KnownPages::has_rule(std::string_view title) const {
  return std::ranges::any_of(rules_,
                             [&](std::string_view rule) { return say_the_same(rule, title); });
}

CheckedProposals check_proposals(ReviewAnswer answer, const AutoImproveSettings& settings,
                                 ProposalContext context) {
  Checks checks(settings, std::move(context));
  // In the model's order, so of two that clash the earlier one wins if it passes.
  for (ReviewProposal& proposal : answer.proposals) checks.consider(std::move(proposal));
  // Only worth a warning: the proposals stand without a summary.
  if (text::is_blank(answer.summary)) checks.warn("LLM returned an empty review summary");
  return checks.take();
}

bool is_rule(const ReviewProposal& proposal) {
  // Either sign is enough. While a page is being checked the two may still disagree, as kind and
  // path are compared last.
  return proposal.kind == "rule" || proposal.path.starts_with(rules);
}

}  // namespace orvane::knowledge
