/*
 * Shows, rebuilds and prunes the profile that the server keeps of a user's or a team's
 * preferences. Status, list and review each read a server report and explain an empty one: the
 * profile is off, is kept per user and no user was named, or has nothing in it. Show and forget
 * first resolve the project that holds the profile and then read the page there, and forget
 * deletes the page under the path which that read returned. Rebuild sends one request and reports
 * its counts. `apply` is only registered here.
 */
#include "cli/commands/profile.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include "admin/delete_page.h"
#include "admin/profile.h"
#include "admin/read_page.h"
#include "base/error.h"
#include "base/text.h"
#include "cli/commands/console.h"
#include "cli/server/client.h"
#include "cli/server/command_scope.h"

namespace orvane::cli {
namespace {

using namespace std::chrono_literals;

// Which profile is meant, where there are several.
struct ProfileArgs {
  std::string workspace{project_names::default_workspace};
  std::optional<std::string> user;

  // The user is sent only when given. Its absence has a meaning of its own: with one profile per
  // user, the commands below then say that a user has to be named.
  QueryPairs query() const {
    QueryPairs pairs = {{"workspace", workspace}};
    if (user) pairs.emplace_back("user", *user);
    return pairs;
  }
};

struct EntryArgs : ProfileArgs {
  std::string path;
};

// Has no members because rebuild takes no options, yet Command::of needs a type for its arguments.
struct RebuildArgs {};

std::string_view switch_text(bool is_on) {
  return is_on ? "on" : "off";
}
std::string_view truth(bool is_true) {
  return is_true ? "true" : "false";
}

// Shared by show_status() and by show_list(), which needs it to explain a missing scope.
admin::ProfileStatus status_of(const ProfileArgs& args, ServerClient& server,
                               const Invocation& invocation) {
  return in_message(invocation, "cli-profile-reading-status", [&] {
    return server.get_json<admin::ProfileStatus>("/admin/profile/status", args.query());
  });
}

// --- What there is -------------------------------------------------------------------------------

void say_scope(const admin::ProfileStatus& status, const ProfileArgs& args,
               const Invocation& invocation) {
  // The order of the tests matters. A known scope is described with its size; otherwise a per-user
  // profile without a named user is told apart from one that is merely empty. With sharing off
  // nothing is said, as show_status() has already said so.
  if (status.scope)
    invocation.say("cli-profile-scope", {{"workspace", status.scope->workspace},
                                         {"project", status.scope->project},
                                         {"count", status.entries},
                                         {"bytes", std::to_string(status.digest_bytes)},
                                         {"most", std::to_string(status.digest_max_bytes)}});
  else if (status.effective_share == ProfileShare::user && !args.user)
    invocation.say("cli-profile-scope-per-user");
  else if (status.effective_share)
    invocation.say("cli-profile-scope-empty");
}

int show_status(const ProfileArgs& args, Invocation& invocation) {
  ServerClient server = client_for_checkout(invocation);
  const admin::ProfileStatus status = status_of(args, server, invocation);
  const std::string_view deployment = status.distinguishes_operators ? "multi-user" : "single-user";
  // The effective share is what counts for on or off. The configured values are printed separately
  // below, since the two can differ.
  if (status.effective_share)
    invocation.say("cli-profile-on",
                   {{"share", record::name(*status.effective_share)}, {"deployment", deployment}});
  else
    invocation.say("cli-profile-off", {{"deployment", deployment}});
  invocation.say("cli-profile-configured", {{"enabled", status.enabled}, {"share", status.share}});
  say_scope(status, args, invocation);
  invocation.say("cli-profile-digest", {{"state", switch_text(status.inject_on_session_start)},
                                        {"bytes", std::to_string(status.baseline_max_bytes)}});
  invocation.say("cli-profile-limits", {{"projects", std::to_string(status.min_projects)},
                                        {"lines", std::to_string(status.apply_max_lines)},
                                        {"llm", truth(status.llm)}});
  // An optional member, so the whole line is left out when the answer lacks it, the count of
  // do_not_record included.
  if (status.min_sessions)
    invocation.say("cli-profile-more-limits",
                   {{"sessions", std::to_string(*status.min_sessions)},
                    {"count", std::to_string(status.do_not_record.size())}});
  // An empty list gets a sentence of its own, so that the heading below is not printed with
  // nothing beneath it.
  if (status.contribute_opt_outs.empty()) {
    invocation.say("cli-profile-all-contribute");
    return 0;
  }
  invocation.say("cli-profile-opted-out");
  for (const admin::ProfilePlace& place : status.contribute_opt_outs)
    write_stdout(
        fmt::format("    {}\n", terminal_safe_line(place.workspace + "/" + place.project)));
  return 0;
}

int show_list(const ProfileArgs& args, Invocation& invocation) {
  ServerClient server = client_for_checkout(invocation);
  const auto list = in_message(invocation, "cli-profile-listing", [&] {
    return server.get_json<admin::ProfileList>("/admin/profile/list", args.query());
  });
  // The list answer does not say why there is no scope, so the status is requested as well, and
  // only in this case. The tests below go from off, through per user without a named user, to
  // empty.
  if (!list.scope) {
    const auto share = status_of(args, server, invocation).effective_share;
    invocation.say(!share                                      ? "cli-profile-is-off"
                   : share == ProfileShare::user && !args.user ? "cli-profile-scope-per-user"
                                                               : "cli-profile-empty");
    return 0;
  }
  std::string report =
      terminal_safe_line(list.scope->workspace + "/" + list.scope->project) + ":\n";
  for (const admin::ListedEntry& entry : list.entries) {
    // Two tags "a" and "b" give " [a, b]"; without tags nothing is added, not even the space.
    const std::string tags =
        entry.applies_to.empty() ? "" : fmt::format(" [{}]", fmt::join(entry.applies_to, ", "));
    const std::string enforced =
        entry.enforced_by ? " " + invocation.localizer.text("cli-profile-enforced") : "";
    // Path, tags and the enforced mark are filtered as one line, so tags from the server cannot
    // break the layout. The statement gets a line of its own.
    report += fmt::format("  {}\n      {}\n", terminal_safe_line(entry.path + tags + enforced),
                          terminal_safe_line(entry.statement));
  }
  write_stdout(report);
  return 0;
}

// --- Its evidence --------------------------------------------------------------------------------

std::string evidence_text(const json::Value& evidence) {
  // At most three quotes are shown for an entry, whatever the server sends: with five, the last
  // two are left out.
  constexpr std::size_t most = 3;
  std::string text;
  // The evidence is loose JSON, so another shape gives an empty string and the entry is still
  // shown.
  if (!evidence.is_array()) return text;
  const json::Array& all = evidence.get_array();
  for (std::size_t i = 0; i < std::min(most, all.size()); ++i)
    text += fmt::format("        \"{}\" ({})\n", terminal_safe_line(json::text_of(all[i], "quote")),
                        terminal_safe_line(json::text_of(all[i], "project")));
  return text;
}

// Collects the facts that the answer has and joins them in brackets. The last one, harvested or
// your own, is always there, so the brackets are never empty.
std::string entry_text(const admin::ReviewedEntry& entry, const Localizer& localizer) {
  std::vector<std::string> facts;
  if (entry.projects)
    facts.push_back(localizer.text("cli-profile-projects", {{"count", *entry.projects}}));
  // Rounded to two decimals: 0.876 is shown as 0.88.
  if (entry.confidence)
    facts.push_back(localizer.text("cli-profile-confidence",
                                   {{"value", fmt::format("{:.2f}", *entry.confidence)}}));
  if (entry.last_seen)
    facts.push_back(localizer.text("cli-profile-last-seen", {{"date", *entry.last_seen}}));
  facts.push_back(localizer.text(entry.managed ? "cli-profile-harvested" : "cli-profile-yours"));
  return fmt::format("  {}  [{}]\n      {}\n{}", terminal_safe_line(entry.path),
                     terminal_safe_line(fmt::format("{}", fmt::join(facts, ", "))),
                     terminal_safe_line(entry.statement), evidence_text(entry.evidence));
}

// Says how many projects back a preference and how many it needs. Missing sessions and
// contributors are added only when above zero, so a preference short of projects alone gets no
// further text.
void say_waiting(const knowledge::WaitingPreference& waiting, const Invocation& invocation) {
  const Localizer& localizer = invocation.localizer;
  std::string more;
  if (waiting.sessions_needed > 0)
    more += localizer.text("cli-profile-sessions-needed", {{"count", waiting.sessions_needed}});
  if (waiting.contributors_needed > 0)
    more += localizer.text("cli-profile-people-needed", {{"count", waiting.contributors_needed}});
  invocation.say("cli-profile-waiting-entry", {{"statement", waiting.statement},
                                               {"count", waiting.projects},
                                               {"needs", std::to_string(waiting.needs)},
                                               {"more", more}});
}

// Prints what is in the profile, what is still waiting and what is kept out. It returns early,
// with status 0, where the profile is off or no user was named for a per-user one.
int review(const ProfileArgs& args, Invocation& invocation) {
  ServerClient server = client_for_checkout(invocation);
  // Not const, because the waiting preferences are rearranged in place further down.
  auto review = in_message(invocation, "cli-profile-reviewing", [&] {
    return server.get_json<admin::ProfileReview>("/admin/profile/review", args.query());
  });
  if (!review.share) {
    invocation.say("cli-profile-is-off");
    return 0;
  }
  if (review.share == ProfileShare::user && !args.user) {
    invocation.say("cli-profile-scope-per-user");
    return 0;
  }
  // Skips a group without items, so no heading appears without its list.
  const auto say_items = [&](std::string_view id, const std::vector<std::string>& items) {
    if (!items.empty()) invocation.say(id, {{"items", fmt::format("{}", fmt::join(items, ", "))}});
  };
  invocation.say("cli-profile-review-heading",
                 {{"share", record::name(*review.share)}, {"count", review.entries.size()}});
  for (const admin::ReviewedEntry& entry : review.entries)
    write_stdout(entry_text(entry, invocation.localizer));
  say_items("cli-profile-pending", review.pending_updates);
  // Moves entries without a doubt to the front; `doubts` is where the others begin. From a, b with
  // a doubt, and c, the first group is a and c and the second is b. std::ranges::partition does
  // not promise to keep the order within a group, so nothing may depend on it.
  const auto [doubts, end] = std::ranges::partition(review.waiting, [](const auto& waiting) { return !waiting.doubt; });
  // True when at least one entry has no doubt, so the heading is printed only if the loop after it
  // has something to say.
  if (doubts != review.waiting.begin()) invocation.say("cli-profile-waiting");
  for (auto waiting = review.waiting.begin(); waiting != doubts; ++waiting) say_waiting(*waiting, invocation);
  if (doubts != end) invocation.say("cli-profile-doubts");
  // The optional is dereferenced without a check, which holds because the partition put only
  // entries with a doubt in this range. Any value other than "pasted" gets the second message.
  for (auto doubt = doubts; doubt != end; ++doubt)
    invocation.say(*doubt->doubt == "pasted" ? "cli-profile-doubt-pasted" : "cli-profile-doubt-filled-in",
                   {{"statement", doubt->statement}});
  say_items("cli-profile-hand-edited", review.hand_edited);
  say_items("cli-profile-forgotten", review.forgotten);
  say_items("cli-profile-blocked", review.blocked);
  invocation.say("cli-profile-how-to-mend");
  return 0;
}

// Starts a rebuild and waits for its report. Problems that the report lists are printed one by one
// at the end, and the exit status stays 0; a failed request throws instead.
int rebuild(const RebuildArgs&, Invocation& invocation) {
  // A model may be asked about years of work.
  ServerClient server = client_for_checkout(invocation, 24h);
  const auto report = in_message(invocation, "cli-profile-rebuilding", [&] {
    return server.post_json<knowledge::ProfileReport>("/admin/profile/rebuild",
                                                        json::Value(json::Object()));
  });
  // The share is optional in the report, and "?" keeps the sentence complete when it is missing.
  invocation.say("cli-profile-rebuilt",
                 {{"share", report.share ? record::name(*report.share) : "?"},
                  {"projects", report.projects_harvested},
                  {"candidates", report.candidates_added},
                  {"written", report.entries_written},
                  {"unchanged", std::to_string(report.entries_unchanged)}});
  // Fallbacks count as well: a run in which no model call succeeded still gets this line if it
  // fell back even once.
  if (report.llm_calls + report.llm_fallbacks > 0)
    invocation.say("cli-profile-llm-calls", {{"calls", std::to_string(report.llm_calls)},
                                             {"fallbacks", std::to_string(report.llm_fallbacks)}});
  if (!report.skipped_manual.empty())
    invocation.say("cli-profile-left-alone",
                   {{"items", fmt::format("{}", fmt::join(report.skipped_manual, ", "))}});
  for (const std::string& error : report.errors)
    invocation.say("cli-profile-error", {{"error", error}});
  return 0;
}

// --- One entry -----------------------------------------------------------------------------------

// "tools/pnpm" is profile/tools/pnpm.md.
std::string full_path(std::string_view path) {
  constexpr std::string_view folder = "profile/";
  // Trimming comes first, so that leading slashes behind a space are found too: " /tools/pnpm"
  // becomes profile/tools/pnpm. A path that already starts with the folder is not given it twice.
  // The ending .md is left to read_entry().
  path = text::trim(path);
  // For a path of nothing but slashes the search returns npos, and min() turns that into the full
  // length. Removing more than the length would be undefined behaviour.
  path.remove_prefix(std::min(path.find_first_not_of('/'), path.size()));
  return path.starts_with(folder) ? std::string(path) : fmt::format("{}{}", folder, path);
}

// Reads the page as named and, if it is not found, once more with .md added. The path is taken by
// value because the second attempt changes it.
admin::PageAnswer read_entry(std::string path, const admin::ProfilePlace& place,
                             ServerClient& server) {
  // Captures the path by reference, so the second call requests the longer path and names it in
  // its error context as well.
  const auto read = [&] {
    return in_context("reading " + terminal_safe_line(path), [&] {
      return server.get_json<admin::PageAnswer>(
          "/admin/read-page",
          {{"workspace", place.workspace}, {"project", place.project}, {"path", path}});
    });
  };
  // Compared in lower case, so NOTES.MD also counts as complete and does not become NOTES.MD.md.
  const bool is_whole = text::ascii_lower(path).ends_with(".md");
  try {
    return read();
  } catch (const std::exception& error) {
    // Only a "not found" for a path without the ending leads to a second attempt. Connection or
    // permission errors, for example, leave at once.
    if (is_whole || !is_json_not_found(error)) throw;
  }
  path += ".md";
  return read();
}

// profile_place() turns workspace and user into the project that holds the profile, and the page
// is then read from there like any other.
int show(const EntryArgs& args, Invocation& invocation) {
  ServerClient server = client_for_checkout(invocation);
  const admin::ProfilePlace place = profile_place(invocation, server, args.workspace, args.user);
  const admin::PageAnswer page = read_entry(full_path(args.path), place, server);
  write_stdout(fmt::format("# {} ({})\n\n{}\n", terminal_safe_line(page.path),
                           terminal_safe_line(place.workspace + "/" + place.project),
                           terminal_safe_text(page.body)));
  return 0;
}

// Reads the entry before deleting it, so that a short name like tools/pnpm is resolved in the same
// way as for show and an unknown one is reported before anything is deleted.
int forget(const EntryArgs& args, Invocation& invocation) {
  ServerClient server = client_for_checkout(invocation);
  const admin::ProfilePlace place = profile_place(invocation, server, args.workspace, args.user);
  const std::string asked = full_path(args.path);
  const auto unknown = [&](const std::string& path) {
    return invocation.localizer.text("cli-profile-unknown", {{"path", terminal_safe_line(path)}});
  };
  std::string path;
  try {
    // The path from the answer is used from here on, not the typed one, which may lack the ending.
    path = read_entry(asked, place, server).path;
  } catch (const std::exception& error) {
    // The message names the path that was asked for, with the server's error nested beneath it.
    if (is_json_not_found(error)) std::throw_with_nested(Context(unknown(asked)));
    throw;
  }
  const auto answer = in_context("forgetting " + path, [&] {
    return server.post_json<admin::DeletePageAnswer>(
        "/admin/delete-page", admin::DeletePageRequest{place.workspace, place.project, path});
  });
  // The page was there a moment ago, but the server may still report that it deleted nothing, for
  // instance because it went in between. That counts as an unknown entry, not as success.
  if (!answer.deleted) throw std::runtime_error(unknown(answer.path));
  invocation.say("cli-profile-forgot", {{"path", answer.path}});
  return 0;
}

template <class Args>
std::vector<Argument> with_profile(std::vector<Argument> arguments = {}) {
  // Args is named explicitly because &EntryArgs::workspace has the type of a pointer to a member
  // of ProfileArgs, where the member is declared. Deduced from the pointer, the option would
  // belong to the base and not to the command's own struct.
  arguments.push_back(option<&Args::workspace, Args>("workspace"));
  arguments.push_back(option<&Args::user, Args>("user"));
  return arguments;
}

}  // namespace

// Builds the `profile` group. Most subcommands get their workspace and user options from
// with_profile(), whereas apply lists its own and has no workspace; its `remove` and `dry_run`
// cannot be combined.
Command profile_command() {
  using Apply = ProfileApplyArgs;
  // Called once for show and once for forget, so that both take the same arguments: the required
  // path first, then the profile options.
  const auto of_entry = [] {
    return with_profile<EntryArgs>({positional<&EntryArgs::path>("path").required()});
  };
  return Command::group(
      "profile",
      {
          Command::of<ProfileArgs>("status", show_status, with_profile<ProfileArgs>()),
          Command::of<ProfileArgs>("list", show_list, with_profile<ProfileArgs>()),
          Command::of<EntryArgs>("show", show, of_entry()),
          Command::of<EntryArgs>("forget", forget, of_entry()),
          Command::of<ProfileArgs>("review", review, with_profile<ProfileArgs>()),
          Command::of<RebuildArgs>("rebuild", rebuild),
          Command::of<Apply>(
              "apply", apply_profile,
              {option<&Apply::target>("target"), flag<&Apply::dry_run>("dry_run"),
               flag<&Apply::remove>("remove").excludes({"dry_run"}), option<&Apply::user>("user")}),
      });
}

}  // namespace orvane::cli
