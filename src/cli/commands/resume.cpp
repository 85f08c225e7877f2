/*
 * Finds earlier workstreams and starts an agent in the directory of one of them. The continue
 * command takes the first usable one without asking, and falls back on locally known checkouts
 * when the server is away. The resume command gathers candidates, sorts and trims them, and lets
 * the user pick a row and an agent. Both load their candidates through EarlierWork, turn the
 * chosen Placed into a Launch with launch_of(), and hand that to go_and_launch(), whose status
 * they return.
 */
#include "cli/commands/resume.h"

#include <algorithm>
#include <tuple>

#include "base/text.h"
#include "cli/checkout/checkout.h"
#include "cli/run/menu.h"
#include "cli/server/command_scope.h"
#include "cli/workstreams/earlier_work.h"
#include "cli/workstreams/picker.h"
#include "cli/workstreams/workstream.h"

namespace orvane::cli {
namespace {

using workstreams::Placed;

struct Options {
  std::optional<std::string> workspace;
  bool yolo = false;
  bool fresh = false;
};

// With the agent that worked there last, unless another one is named.
Launch launch_of(const Placed& workstream, const Harness* harness, const Options& options, const ServerTarget& server,
                 const Invocation& invocation) {
  // The launch will use the server that belongs to the workstream's directory. If that isn't the
  // server that listed the workstream, the name would be looked up in the wrong place, so this
  // stops before anything starts.
  if (display_server_url(agents_server(invocation, workstream.cwd)) != display_server_url(server))
    throw std::runtime_error(invocation.localizer.text("cli-resume-other-server"));
  const auto installed = installed_harnesses(invocation.env);
  // The last agent is used only if it's still installed. Otherwise harness stays null, and the
  // launch goes on without a fixed agent.
  if (!harness && workstream.last_agent && std::ranges::count(installed, &harness_of(*workstream.last_agent)) > 0)
    harness = &harness_of(*workstream.last_agent);
  return {.harness = harness,
          .directory = workstream.cwd,
          .workstream = workstream.name,
          .fresh = options.fresh,
          .requires_server = true,
          .trusts = options.yolo};
}

// --- continue ------------------------------------------------------------------------------------

const Placed& latest_usable(EarlierWork& earlier, const Localizer& localizer) {
  if (earlier.workstreams().empty()) throw std::runtime_error(localizer.text("cli-continue-nothing"));
  // Stops at the first usable workstream, so the ones behind it aren't examined. The result
  // depends on the order in which EarlierWork lists them.
  const auto last = std::ranges::find_if(earlier.workstreams(), [&](const Placed& each) { return earlier.is_usable(each); });
  earlier.tell_of_obstacles("cli-checkout-skipped");
  // Differs from the empty list above: there were workstreams, but each one was refused, and the
  // message says how many obstacles there were.
  if (last == earlier.workstreams().end())
    throw std::runtime_error(localizer.text("cli-continue-nothing-usable", {{"count", earlier.obstacles().size()}}));
  return *last;
}

// The project label and the launch are declared outside the try block because both the normal path
// and the fallback fill them. The reference to the latest workstream points into `earlier` and
// ends with that block, so what is needed later has to be copied out before.
int run_continue(const Options& options, Invocation& invocation) {
  refuse_blank(options.workspace, "--workspace");
  ServerClient server = impatient_client(invocation);
  std::string project;
  Launch launch;
  try {
    EarlierWork earlier(server, invocation, options.workspace);
    const Placed& last = latest_usable(earlier, invocation.localizer);
    project = label_of(last);
    launch = launch_of(last, nullptr, options, server.target(), invocation);
  } catch (const std::exception& error) {
    // Errors of other kinds, such as a missing usable workstream or a different server, must reach
    // the user and not be covered up by the fallback.
    if (!is_server_away(error)) throw;
    // An agent starts without it, too.
    const auto known = KnownCheckouts(invocation.config.data_dir, server.target()).list();
    // Without the server, the workspace is worked out from each directory itself. With no
    // --workspace, the first known checkout is taken.
    const auto last = std::ranges::find_if(known, [&](const std::filesystem::path& directory) {
      return !options.workspace || project_by_itself(directory, invocation.env).workspace == *options.workspace;
    });
    // Rethrows the original error, so the user hears that the server is away and not that a local
    // list was empty.
    if (last == known.end()) throw;
    project = label_of(project_by_itself(*last, invocation.env));
    // No workstream, agent or server requirement is set here, since the server that would know the
    // workstream can't be reached.
    launch = {.directory = *last, .fresh = options.fresh, .trusts = options.yolo};
  }
  invocation.note("cli-continue-going-on", {{"project", project}, {"directory", launch.directory.native()}});
  return go_and_launch(std::move(launch), invocation);
}

// --- resume --------------------------------------------------------------------------------------

struct ResumeArgs {
  std::optional<std::string> workspace;
  bool all = false;
  std::optional<std::uint32_t> limit;
  std::optional<std::string> search;
  bool yolo = false;
  bool fresh = false;
};

// Filters out unusable workstreams before the user sees them. If none is left, the error gives one
// of two reasons: some were skipped, or none had been saved in the first place.
std::vector<Placed> workstreams_everywhere(EarlierWork& earlier, const Localizer& localizer) {
  std::vector<Placed> found;
  std::ranges::copy_if(earlier.workstreams(), std::back_inserter(found),
                       [&](const Placed& each) { return earlier.is_usable(each); });
  earlier.tell_of_obstacles("cli-checkout-skipped");
  if (!found.empty()) return found;
  const std::size_t skipped = earlier.obstacles().size();
  const std::string_view reason = skipped > 0 ? "cli-resume-all-skipped" : "cli-resume-none-saved";
  throw std::runtime_error(
      localizer.text("cli-resume-nothing", {{"reason", localizer.text(reason, {{"count", skipped}})}}));
}

// Unlike workstreams_everywhere(), this doesn't test whether the entries are usable; run_resume()
// checks the picked one before it launches.
std::vector<Placed> workstreams_of_checkout(const EarlierWork& earlier, const std::optional<std::string>& workspace,
                                            ServerClient& server, const Invocation& invocation) {
  const Localizer& localizer = invocation.localizer;
  const auto directory = working_directory(invocation.env);
  if (!directory) throw std::runtime_error(localizer.text("cli-run-no-directory"));
  const auto project = project_of(*directory, server, invocation);
  // Here --workspace can't widen the search, because the directory already settles the workspace.
  // A different name is refused rather than ignored.
  if (workspace && *workspace != project.workspace)
    throw std::runtime_error(
        localizer.text("cli-resume-other-workspace", {{"project", label_of(project)}, {"workspace", *workspace}}));
  const std::string tree = checkout_request(*directory, invocation.env).worktree_fingerprint;
  std::vector<Placed> found;
  // Both must match: the project alone would let in other working trees of the same repository.
  std::ranges::copy_if(earlier.workstreams(), std::back_inserter(found), [&](const Placed& each) {
    return each.worktree_fingerprint == tree && each.project_id == project.id;
  });
  if (found.empty()) throw std::runtime_error(localizer.text("cli-resume-nothing-here", {{"project", label_of(project)}}));
  return found;
}

// The current ones first, then the latest.
void sort(std::vector<Placed>& workstreams) {
  // Tuples compare from left to right. `!current` is false for current entries, and false sorts
  // before true; the negated time puts later activity first, so 200 becomes -200 and precedes
  // -100. A time that can't be parsed counts as 0. Workspace, project and name settle ties.
  std::ranges::stable_sort(workstreams, {}, [](const Placed& each) {
    return std::tuple(!each.current, -parse_rfc3339(each.last_active_at).value_or(0), each.workspace, each.project,
                      each.name);
  });
}

// Without --limit nothing is removed, and the search text merely prefills the picker. With a limit
// the search has to be applied before the cut, or matches further down would be lost to entries
// that don't match.
void cut(std::vector<Placed>& workstreams, const ResumeArgs& args, const Localizer& localizer) {
  if (!args.limit) return;
  const std::string search = text::lower(args.search.value_or(""));
  // Letter case is ignored, and an empty search is found at position 0 of every name, so it
  // removes nothing.
  std::erase_if(workstreams, [&](const Placed& each) { return text::lower(each.name).find(search) == std::string::npos; });
  if (workstreams.empty())
    throw std::runtime_error(
        localizer.text(args.all ? "cli-resume-no-match" : "cli-resume-no-match-here", {{"search", search}}));
  // The smaller number keeps resize() from adding blank entries: 7 matches with a limit of 3 leave
  // 3, but 2 matches with a limit of 5 stay 2.
  workstreams.resize(std::min<std::size_t>(workstreams.size(), *args.limit));
}

std::string name_of(const Harness* harness) { return std::string(harness ? harness->name : "auto"); }

// With the directory where that tells them apart: working trees of one repository share their project.
std::string place_of(const Placed& workstream, const std::vector<Placed>& all) {
  const bool is_shared = std::ranges::any_of(all, [&](const Placed& other) {
    return other.project_id == workstream.project_id && other.worktree_fingerprint != workstream.worktree_fingerprint;
  });
  return label_of(workstream) + (is_shared ? " (" + workstream.cwd + ")" : "");
}

// Used for the first display and again whenever the agent changes. A null harness is shown as
// "auto".
PickerRow row_of(const Placed& workstream, const std::vector<Placed>& all, const Harness* harness,
                 const Localizer& localizer) {
  return {(workstream.current ? "* " : "") + workstream.name,
          localizer.text("cli-picker-workstream", {{"project", place_of(workstream, all)},
                                                   {"age", localizer.relative_time(workstream.last_active_at)},
                                                   {"harness", name_of(harness)},
                                                   {"linked", agents_of(workstream, localizer)}})};
}

int run_resume(const ResumeArgs& args, Invocation& invocation) {
  const Localizer& localizer = invocation.localizer;
  if (!can_pick()) throw std::runtime_error(localizer.text("cli-resume-needs-terminal"));
  refuse_blank(args.workspace, "--workspace");
  ServerClient server(agents_server(invocation), localizer);
  // The workspace filter is passed on only with --all. Otherwise workstreams_of_checkout()
  // compares it with the checkout's own workspace.
  EarlierWork earlier(server, invocation, args.all ? args.workspace : std::nullopt);
  auto found = args.all ? workstreams_everywhere(earlier, localizer)
                        : workstreams_of_checkout(earlier, args.workspace, server, invocation);
  sort(found);
  cut(found, args, localizer);

  // The first choice is whoever worked there last.
  std::vector<const Harness*> harnesses = installed_harnesses(invocation.env);
  // Index 0 holds null, which launch_of() later resolves to the last agent. It also keeps the list
  // from being empty, so the modulo below can't divide by zero.
  harnesses.insert(harnesses.begin(), nullptr);
  // One agent index for each row, starting at 0. Rows keep their own choice while the user moves
  // between them, and the order of `found` must not change from here on.
  std::vector<std::size_t> choices(found.size());
  PickerList list{.title = localizer.text("cli-picker-resume-title"), .search = args.search.value_or("")};
  for (const Placed& each : found) list.rows.push_back(row_of(each, found, nullptr, localizer));
  list.turn = [&](std::size_t row, int step) {
    // Adding the size makes a step back wrap round: with 3 entries, index 0 and step -1 give (0 +
    // 3 - 1) % 3 = 2. A step of 1 from index 2 gives 6 % 3 = 0.
    choices[row] = (choices[row] + harnesses.size() + static_cast<std::size_t>(step)) % harnesses.size();
    return row_of(found[row], found, harnesses[choices[row]], localizer);
  };
  const auto row = pick(std::move(list), invocation);
  // Leaving the picker without a choice is a normal end, not an error.
  if (!row) return 0;

  const Placed& chosen = found[*row];
  const Harness* const harness = harnesses[choices[*row]];
  // Checked before the note and the launch, so the user isn't told of going on with a workstream
  // that can't be opened.
  if (const std::string obstacle = obstacle_to(chosen, server, invocation); !obstacle.empty())
    throw std::runtime_error(obstacle);
  invocation.note("cli-resume-going-on", {{"workstream", chosen.name},
                                          {"harness", name_of(harness)},
                                          {"project", label_of(chosen)},
                                          {"directory", chosen.cwd}});
  // Filled by position, so the order has to match the fields of Options.
  const Options options{args.workspace, args.yolo, args.fresh};
  return go_and_launch(launch_of(chosen, harness, options, server.target(), invocation), invocation);
}

}  // namespace

Command resume_command() {
  using A = ResumeArgs;
  return Command::of<A>("resume", run_resume,
                        {
                            option<&A::workspace>("workspace"),
                            flag<&A::all>("all"),
                            option<&A::limit>("limit").at_least(1),
                            option<&A::search>("search"),
                            flag<&A::yolo>("yolo").alias("--true-yolo"),
                            flag<&A::fresh>("fresh"),
                        })
      .needs(Preparation::configuration);
}

Command continue_command() {
  return Command::of<Options>("continue", run_continue,
                              {
                                  option<&Options::workspace>("workspace"),
                                  flag<&Options::yolo>("yolo").alias("--true-yolo"),
                                  flag<&Options::fresh>("fresh"),
                              })
      .needs(Preparation::configuration);
}

}  // namespace orvane::cli
