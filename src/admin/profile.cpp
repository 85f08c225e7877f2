/*
 * Answers questions about the learned profile and starts its rebuild. The reading operations open
 * one store read and call find in it, which works out how profiles are shared, which name the
 * profile in question has and whether it exists; entries_of then loads the entries for status,
 * list and lines. A missing profile is no error: the answers come back without entries. Status
 * measures the digest, list shows entries, review adds a preview of the next pass, and lines picks
 * what fits one project. Rebuild alone skips find and leaves the work to context.profiles.
 */
#include "admin/profile.h"

#include <algorithm>
#include <cmath>

#include "base/given.h"
#include "base/text.h"
#include "store/learning/profile.h"
#include "store/people/operators.h"
#include "store/people/users.h"
#include "store/projects/settings.h"

namespace orvane::admin {
namespace {

constexpr std::string_view is_off = "the profile is off on this server";

// What find learned, in steps that can each end early: without a name there is no profile, but a
// name may belong to a profile that has yet to be written.
struct Found {
  ProfileShare share;
  std::optional<scope::FullName> name;   // if somebody has one
  std::optional<ResolvedScope> profile;  // if it exists

  std::optional<ProfileShare> effective_share() const {
    return share == ProfileShare::off ? std::nullopt : std::optional(share);
  }
  std::optional<ProfilePlace> place() const {
    if (!profile) return std::nullopt;
    return ProfilePlace{profile->workspace, profile->project};
  }
};

// Returns null if profiles are per user and the query names none, as it is then open whose is
// meant. A user who is named must exist, even if profiles are shared in another way; otherwise the
// answer is 404.
std::optional<scope::FullName> name_of(db::Connection& db, const std::string& workspace,
                                       const std::optional<std::string>& user,
                                       const Context& context) {
  Viewer viewer{.is_unrestricted = true};
  if (const auto name = given(user)) {
    viewer.user = users::find(db, *name);
    if (!viewer.user) throw Refusal(404, "no user named " + *name);
  }
  if (share_of_profile(db, context.config) == ProfileShare::user && !viewer.user)
    return std::nullopt;
  return profile_scope(db, context.config, viewer, workspace);
}

Found find(db::Connection& db, const std::string& workspace, const std::optional<std::string>& user,
           const Context& context) {
  const auto name = name_of(db, workspace, user, context);
  return {share_of_profile(db, context.config), name,
          name ? scope::find(db, *name, {.is_unrestricted = true}, Access::read) : std::nullopt};
}

std::vector<ProfileEntry> entries_of(db::Connection& db, const Found& found,
                                     const Context& context) {
  if (!found.profile) return {};
  return profile_entries(db, found.profile->ids, context.config.profile);
}

// The folder below profile/; empty for a page beside them.
std::string category_of(std::string_view path) {
  // profile/tools/git.md gives tools. profile/git.md gives an empty string, since after the prefix
  // no slash is left and the substring has length 0.
  constexpr std::string_view folder = "profile/";
  if (path.starts_with(folder)) path.remove_prefix(folder.size());
  const std::size_t end = path.find('/');
  return std::string(path.substr(0, end == path.npos ? 0 : end));
}

ReviewedEntry reviewed(const ProfilePage& page, std::string statement) {
  const json::Value& frontmatter = page.page.frontmatter;
  // Frontmatter can hold any JSON type, so a value that is no string counts as missing.
  const auto text = [&](std::string_view name) -> std::optional<std::string> {
    const json::Value* value = json::find(frontmatter, name);
    return value && value->is_string() ? std::optional(std::string(value->get_string()))
                                       : std::nullopt;
  };
  ReviewedEntry entry{.path = page.path,
                      .category = category_of(page.path),
                      .statement = std::move(statement),
                      .first_seen = text("first_seen"),
                      .last_seen = text("last_seen"),
                      .generality = text("generality"),
                      .managed = knowledge::is_untouched(page)};
  const json::Value* projects = json::find(frontmatter, "projects");
  // A negative count is left out rather than cast, which would make -1 a huge unsigned number.
  if (projects && projects->is_int64() && projects->get_int64() >= 0)
    entry.projects = static_cast<std::uint64_t>(projects->get_int64());
  const json::Value* confidence = json::find(frontmatter, "confidence");
  if (confidence && confidence->is_number() && std::isfinite(confidence->to_number<double>()))
    entry.confidence = confidence->to_number<double>();
  if (const json::Value* evidence = json::find(frontmatter, "evidence")) entry.evidence = *evidence;
  return entry;
}

}  // namespace

ProfileStatus profile_status(const ProfileQuery& query, const Context& context) {
  const ProfileSettings& settings = context.config.profile;
  // The two byte limits are clamped, the rest is reported as configured: a digest_max_bytes of 500
  // is shown as 1500, one of 50000 as 12000.
  ProfileStatus status{
      .enabled = std::string(record::name(settings.enabled)),
      .share = std::string(record::name(settings.share)),
      .min_projects = settings.min_projects,
      .min_sessions = settings.min_sessions,
      .do_not_record = settings.do_not_record,
      .do_not_record_count = settings.do_not_record.size(),
      .inject_on_session_start = settings.inject_on_session_start,
      .digest_max_bytes = std::clamp<std::uint64_t>(settings.digest_max_bytes, 1500, 12000),
      .baseline_max_bytes = std::clamp<std::uint64_t>(settings.baseline_max_bytes, 2000, 20000),
      .apply_max_lines = settings.apply_max_lines,
      .llm = settings.llm};
  context.store.read([&](db::Connection& db) {
    const Found found = find(db, query.workspace, query.user, context);
    const auto entries = entries_of(db, found, context);
    status.distinguishes_operators = has_operators(db, context.config.auth);
    status.effective_share = found.effective_share();
    status.scope = found.place();
    status.entries = entries.size();
    // Built with the clamped budget from above, so that digest_bytes is the length of a text made
    // under the limit that this answer reports.
    const ProfileDigest digest{
        .budget = status.digest_max_bytes,
        .is_of_team = status.distinguishes_operators && found.share != ProfileShare::user};
    status.digest_bytes = digest.text(entries, {}).size();
    for (const projects::Project& project : project_settings::kept_from_profiles(db))
      status.contribute_opt_outs.push_back({project.workspace_name, project.name});
  });
  return status;
}

ProfileList profile_list(const ProfileQuery& query, const Context& context) {
  return context.store.read([&](db::Connection& db) {
    const Found found = find(db, query.workspace, query.user, context);
    ProfileList list{.scope = found.place()};
    for (const ProfileEntry& entry : entries_of(db, found, context))
      list.entries.push_back({entry.path,
                              category_of(entry.path),
                              entry.told(),
                              {entry.applies_to.begin(), entry.applies_to.end()},
                              entry.is_enforced});
    return list;
  });
}

ProfileReview profile_review(const ProfileQuery& query, const Context& context) {
  return context.store.read([&](db::Connection& db) {
    const Found found = find(db, query.workspace, query.user, context);
    ProfileReview review{.share = found.effective_share()};
    // Without a name or a profile pass there is nothing to preview, so the answer holds the share
    // alone.
    if (!found.name || !context.profiles) return review;
    // A profile that doesn't exist yet starts from an empty state, so the preview can still tell
    // what the next pass would do.
    const auto state = found.profile ? knowledge::ProfileState::read(db, found.profile->ids)
                                     : knowledge::ProfileState();
    // Pages from which no ruling can be read are skipped.
    for (const ProfilePage& page : state.pages)
      if (auto ruling = knowledge::ProfileRuling::of(page))
        review.entries.push_back(reviewed(page, std::move(ruling->statement)));
    // What was seen last first; what people wrote by themselves has no such date.
    std::ranges::stable_sort(review.entries, std::ranges::greater(), &ReviewedEntry::last_seen);
    knowledge::ProfilePlan plan = context.profiles->preview(db, *found.name, state);
    for (auto& entry : plan.entries) review.pending_updates.push_back(std::move(entry.path));
    review.waiting = std::move(plan.waiting);
    review.hand_edited = std::move(plan.hand_edited);
    review.forgotten = std::move(plan.forgotten);
    review.blocked = std::move(plan.blocked);
    return review;
  });
}

ProfileLines profile_lines(const ProfileLinesQuery& query, const Context& context) {
  return context.store.read([&](db::Connection& db) {
    const Found found = find(db, query.workspace, query.user, context);
    if (!found.effective_share()) throw Refusal(409, std::string(is_off));
    ProfileLines answer{.scope = found.place()};
    StackTags stack;
    // An unknown workspace or project throws before consume and stack are set, so consume stays
    // true and the stack as constructed, and lines are still picked. Other scope errors go on to
    // the caller.
    try {
      const Viewer viewer{.is_unrestricted = true};
      const Scope project =
          scope::by_names(db, query.workspace, query.project, viewer, Access::read).ids;
      answer.consume = project_settings::profile_participation(db, project.project).consumes;
      stack = stack_of(db, project);
    } catch (const ScopeError& error) {
      using enum ScopeError::Kind;  // a new project gets a profile too
      if (error.kind() != workspace_not_found && error.kind() != project_not_found) throw;
    }
    // The scope is already filled in here, but lines stays empty and omitted 0.
    if (!answer.consume) return answer;
    const auto entries = fitting_entries(entries_of(db, found, context), stack);
    // With 30 fitting entries and an apply_max_lines of 20, the first 20 become lines and omitted
    // is 10. Entries that don't fit the stack are not counted there.
    const std::size_t count =
        std::min<std::size_t>(entries.size(), context.config.profile.apply_max_lines);
    for (std::size_t i = 0; i < count; ++i) answer.lines.push_back(profile_line(entries[i]));
    answer.omitted = entries.size() - count;
    return answer;
  });
}

knowledge::ProfileReport rebuild_profile(const Context& context) {
  // Two ways to be off: the server has no profile pass, or the pass ran and reported no share.
  // Both give the same 409.
  if (!context.profiles) throw Refusal(409, std::string(is_off));
  auto report = context.profiles->run({.from_start = true, .is_awaited = true});
  if (!report.share) throw Refusal(409, std::string(is_off));
  return report;
}

}  // namespace orvane::admin
