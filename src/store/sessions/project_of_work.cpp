/*
 * Works out which project a piece of work belongs to, and finds, adopts or makes it. Deciding
 * collects signs (the repository, a name, folders, earlier work) until one of them is settled,
 * then weighs them against what the worker may read and against closed work nearby, which closes a
 * new project that begins there. find() and carry_out() both start from decide(), so a question
 * and the work itself get the same answer while nothing changes in between. carry_out() alone
 * writes, and for a project that is there it ends with keep_up(), which brings name and folder up
 * to date.
 */
#include "store/sessions/project_of_work.h"

#include <filesystem>
#include <vector>

#include "base/text.h"
#include "core/directory_path.h"
#include "core/project_names.h"
#include "store/projects/lookup.h"
#include "store/projects/scope.h"
#include "store/projects/successor.h"
#include "store/projects/workspaces.h"
#include "store/sessions/managed_runs.h"
#include "store/sessions/repository_projects.h"

namespace orvane::work {
namespace {

using projects::Project;

constexpr std::uint64_t most_namesakes = 20;

// Without a slash rfind() gives npos, and npos + 1 is 0, so the whole text is the name.
std::string folder_name(std::string_view directory) {
  const std::string path = with_plain_slashes(directory);
  return path.substr(path.rfind('/') + 1);
}

// Where the project is looked for by its directory.
const std::string& directory_of(const Place& place) {
  // A further working tree beside the main one stands for the main one: /srv/api-fix of the
  // repository /srv/api is looked for as /srv/api, while /srv/api/src stays what it is. The result
  // refers into the place, which has to outlive it.
  const bool is_elsewhere = !place.repository.empty() && !is_within(place.directory, place.repository);
  return is_elsewhere ? place.repository : place.directory;
}

bool is_named(const Place& place) { return !text::is_blank(place.project); }

std::string name_for(const Place& place) {
  // What somebody says goes first, then the given folder name, then the last part of the
  // directory. A place with none of these ends up as the scratch project.
  const std::string name = is_named(place)                ? place.project
                           : text::is_blank(place.folder) ? folder_name(directory_of(place))
                                                          : place.folder;
  return project_names::possible(name, project_names::scratch);
}

std::string workspace_for(const Place& place) {
  return project_names::possible(place.workspace, project_names::default_workspace);
}

// A name in a marker file outweighs the repository, unless the place has aliases, which make both
// the same project.
bool is_known_by_repository(const Place& place) {
  return place.identity && (!place.is_marked || place.has_aliases);
}

former_work::Spot spot_of(const Place& place) {
  return {.directory = place.directory, .repository = place.repository, .repository_id = place.repository_id};
}

// Reads the identity without asking whether there is one, so is_known_by_repository() must have
// been true for the place.
repository_projects::Checkout checkout_at(const Place& place) {
  return {.identity = *place.identity,
          .workspace = workspace_for(place),
          .name = name_for(place),
          .name_is_chosen = !place.takes_repository_name,
          .names_project = place.is_marked,
          .spot = spot_of(place)};
}

[[noreturn]] void refuse_reserved() {
  throw StoreError(StoreError::Kind::forbidden, "nothing is captured into a reserved project");
}

bool is_closed(const Project& project) { return project.access_mode == AccessMode::restricted; }

// Serves one decision and is then thrown away: signs_ and the two flags are not reset, so a second
// decide() would start from old signs. It holds references to its arguments, which have to outlive
// it.
class Deciding {
 public:
  Deciding(db::Connection& db, const Place& place, const Worker& worker, const Ground& ground)
      : db_(db), place_(place), worker_(worker), ground_(ground), name_(name_for(place)), workspace_(workspace_for(place)) {}

  // The order is that of authority. An id or a run's project ends the matter before any name is
  // looked at, and a reserved name ends it before projects are searched. After that just one of
  // the three looks runs, so a place that is looked for by name gets no sign from its folder.
  Decision decide() {
    if (place_.id) return there({chosen(), Reason::chosen});
    // Nothing is passed as begun, so only a run that is still active decides here.
    if (const auto kept = kept_project(db_, place_)) return there({projects::require(db_, *kept), Reason::run});
    if (project_names::is_reserved(name_)) return {Decision::What::is_reserved, Reason::name};
    if (is_known_by_repository(place_)) look_by_repository();
    else if (is_named(place_)) look_by_name();
    else look_by_folder();

    // Before a project begins, closed work nearby is asked for, because the new one has to be as
    // closed. Only when there is none does lost work count, which can lead to a project that is
    // shut to the worker.
    if (signs_.empty()) {
      if (auto closed = closed_beside()) return to_make(std::move(closed), is_known_by_repository(place_));
      look_for_lost_work();
    }
    // Points into signs_, so no sign may be added while it is in use.
    const Sign* sign = strongest();
    if (!sign) return to_make(std::nullopt, is_known_by_repository(place_));
    // A project that the worker can't read stays the answer, unless they can have one of their
    // own. Handing it on lets readable() refuse; making an open project in its place would carry
    // the words out of the closed one.
    if (!may(sign->project, Access::read)) return may_have_own() ? own() : there(*sign);
    // This concerns an open project in which the worker has not worked before. If closed work
    // nearby is older than that project, a new closed one is made instead; if it is younger, the
    // open one was there first and stays. The new one goes without the repository, which the open
    // one may hold already.
    if (!is_settled_ && !is_closed(sign->project) && !former_work::is_in(db_, worker_, sign->project))
      // It may be somebody else's trap. Ids grow with time.
      if (auto closed = closed_beside(); closed && closed->scope.project < sign->project.scope.project)
        return to_make(std::move(closed), false);
    return there(*sign);
  }

 private:
  struct Sign {
    Project project;
    Reason why;
    // Only look_by_repository() sets this; carry_out() then gives the project its repository.
    bool is_to_adopt = false;
  };

  // Whether no other sign has to be looked for: the worker is known to have worked there. A name is believed, and who
  // works alone is misled by nobody.
  bool offer(Project project, Reason why) {
    // This speaks of the sign that is added below, and strongest() depends on that: callers stop
    // at the first true, so a settled sign is the last one. Among many workers, a repository has
    // to be confirmed by work in that project, and a folder by work in it from this very spot.
    is_settled_ = !worker_.is_one_of_many() || why == Reason::name ||
                  (why == Reason::repository ? former_work::is_in(db_, worker_, project)
                                             : former_work::is_here(db_, worker_, spot_of(place_), project));
    // The project is moved only now, because the questions above still read it.
    signs_.push_back({std::move(project), why});
    return is_settled_;
  }

  const Sign* strongest() const {
    if (signs_.empty()) return nullptr;
    // A settled sign wins though others stand before it. Otherwise a closed project that the
    // worker may write goes before open ones found earlier, so that somebody else's open project
    // can't draw the words away. Failing that the first sign counts, since the looks go from
    // strong to weak.
    if (is_settled_) return &signs_.back();
    for (const Sign& sign : signs_)
      if (is_closed(sign.project) && may(sign.project, Access::write)) return &sign;
    return &signs_.front();
  }

  void look_by_repository() {
    const repository_projects::Checkout checkout = checkout_at(place_);
    // Without a workspace in the place, the repository's project is found in whatever workspace it
    // is. A place that says "own" doesn't get work/till, but begins a project in "own".
    if (auto owner = repository_projects::owner(db_, checkout, text::is_blank(place_.workspace))) {
      if (offer(*std::move(owner), Reason::repository)) return;
    } else if (auto own = repository_projects::adoptable(db_, checkout, worker_)) {
      // This goes past offer(), which can't mark a sign as one to adopt; the sign is settled by
      // hand instead.
      signs_.push_back({*std::move(own), Reason::earlier_work, true});
      is_settled_ = true;
      return;
    }
    // In containers the checkouts of all people have the same path.
    for (Project& each : repository_projects::earlier(db_, checkout, worker_))
      if (is_closed(each) || former_work::is_here(db_, worker_, checkout.spot, each))
        if (offer(std::move(each), Reason::earlier_work)) return;
    if (!signs_.empty()) return;
    const auto offer_former = [&](std::optional<Project> heir, Reason why) {
      // A former folder or name must not hand one repository the project of another, so an heir
      // counts only if it has no repository or this same one.
      const bool is_its_own = heir && (!heir->identity || heir->identity == place_.identity);
      if (is_its_own) offer(*std::move(heir), why);
    };
    if (!is_named(place_)) offer_former(projects::successor_at(db_, workspace_, directory_of(place_)), Reason::folder);
    else offer_former(projects::successor(db_, workspace_, name_), Reason::name);
  }

  void look_by_name() {
    const auto workspace = workspaces::find(db_, workspace_);
    // The very name goes first, because find() below also follows short and former names: "loan"
    // may lead to "acme-loan".
    if (auto exact = workspace ? projects::find_exactly(db_, *workspace, name_) : std::nullopt) {
      offer(*std::move(exact), Reason::name);
      return;
    }
    try {
      if (auto found = projects::find(db_, workspace_, name_)) offer(*std::move(found), Reason::name);
    } catch (const projects::AmbiguousName&) {
      // Only somebody who can answer is asked. A name from a marker file goes the way of the hooks
      // even then, since it was not typed just now.
      if (place_.can_ask && !place_.is_marked) throw;
      look_among_namesakes(*workspace);
    }
  }

  // Several repositories are called so for short. Hooks can't ask which one is meant.
  void look_among_namesakes(const Uuid& workspace) {
    std::vector<Project> called = projects::called(db_, workspace, name_, most_namesakes);
    for (Project& each : numbered_namesakes(workspace)) called.push_back(std::move(each));
    for (Project& each : called) {
      // Once a closed project is among those called so, a new one must not get the bare name:
      // to_make() then asks for a free one.
      is_taken_by_closed_ |= is_closed(each);
      if (worker_.is_one_of_many() && former_work::is_in(db_, worker_, each)) {
        offer(std::move(each), Reason::name);
        return;
      }
    }
    // If this finds none either, there is no sign, and a new project begins under the name: two
    // open repositories a/x/lib and b/x/lib leave "lib" to a third project.
    for (Project& each : called)
      if (is_closed(each) && may(each, Access::write)) {
        offer(std::move(each), Reason::name);
        return;
      }
  }

  // Signs that don't settle the matter pile up on the way, so that strongest() can still choose a
  // closed project among them.
  void look_by_folder() {
    const std::string& directory = directory_of(place_);
    const auto workspace = workspaces::find(db_, workspace_);
    // A place that brings its own folder name skips this. Within a repository, projects around it
    // don't count: with a project at /srv/api, the repository /srv/api/lib gets nothing from it.
    if (workspace && text::is_blank(place_.folder))
      for (Project& each : projects::around(db_, *workspace, directory, ground_.home))
        if (place_.repository.empty() || is_within(*each.repo_path, place_.repository))
          if (offer(std::move(each), Reason::folder)) return;
    for (Project& each : former_work::of_repository(db_, worker_, spot_of(place_)))
      if (offer(std::move(each), Reason::earlier_work)) return;
    for (Project& each : former_work::of_folder(db_, worker_, spot_of(place_)))
      if (offer(std::move(each), Reason::earlier_work)) return;
    // People tidy up in the wiki, where a project's folder is called by its id.
    if (const auto id = workspace ? Uuid::parse(name_) : std::nullopt)
      if (auto own = projects::get(db_, *id); own && own->scope.workspace == *workspace)
        if (offer(*std::move(own), Reason::folder)) return;
    if (workspace)
      for (Project& each : namesakes(*workspace))
        if (offer(std::move(each), Reason::folder)) return;
    // Former folders and names count only when nothing of today leads anywhere. After "api" was
    // renamed to "engine", /elsewhere/api still reaches it by this way.
    if (!signs_.empty()) return;
    if (auto heir = projects::successor_at(db_, workspace_, directory)) {
      offer(*std::move(heir), Reason::folder);
    } else if (auto renamed = projects::successor(db_, workspace_, name_); renamed && !is_another_folder(*renamed)) {
      offer(*std::move(renamed), Reason::folder);
    }
  }

  // Somebody was shut out of a closed project, and has its checkout still: that opens nothing under another address.
  void look_for_lost_work() {
    // These signs go past offer(), so none is settled, and decide() still checks whether the
    // worker may read the project.
    if (worker_.is_one_of_many())
      for (Project& each : former_work::of_repository(db_, worker_, spot_of(place_)))
        if (is_closed(each)) signs_.push_back({std::move(each), Reason::earlier_work});
  }

  // Folders of one name share a project, wherever they lie, unless they are seen to be two. That of a repository is for
  // its checkouts.
  std::vector<Project> namesakes(const Uuid& workspace) {
    std::vector<Project> found = numbered_namesakes(workspace);
    // A number alone proves nothing: "api-2" at /work/api is a namesake of "api", but a project
    // whose folder is itself called api-2 is not.
    std::erase_if(found, [&](const Project& each) { return !each.repo_path || folder_name(*each.repo_path) != name_; });
    if (auto exact = projects::find_exactly(db_, workspace, name_)) found.insert(found.begin(), *std::move(exact));
    // This runs after the exact one was put in front, so that one is held to the same two
    // conditions.
    std::erase_if(found, [&](const Project& each) { return each.identity || is_another_folder(each); });
    return found;
  }
  // "api-2" and so on, whose name was taken when they began.
  std::vector<Project> numbered_namesakes(const Uuid& workspace) {
    std::vector<Project> found;
    // The count ends at the first gap: without "api-3", an "api-4" is not found.
    for (int number = 2;; ++number) {
      auto next = projects::find_exactly(db_, workspace, fmt::format("{}-{}", name_, number));
      if (!next) return found;
      found.push_back(*std::move(next));
    }
  }

  // "acme/backend" and "umbrella/backend" stand side by side here. A folder that is gone was moved; and those of another
  // machine are texts, which may name the same one.
  bool is_another_folder(const Project& namesake) const {
    if (!text::is_blank(place_.folder) || !namesake.repo_path) return false;
    const std::filesystem::path first(*namesake.repo_path), second(directory_of(place_));
    std::error_code unknown;
    // Both must be directories on this machine to be told apart. The overloads with an error code
    // don't throw, and a folder that can't be seen makes the answer no, so the project is shared.
    return std::filesystem::is_directory(first, unknown) && std::filesystem::is_directory(second, unknown) &&
           !std::filesystem::equivalent(first, second, unknown);
  }

  Project chosen() {
    const auto known = projects::known_by(db_, *place_.id);
    // Without a workspace in the place, the project's own one is passed on, so an id is enough.
    // With one, the project has to be in that workspace.
    const bool is_anywhere = known && text::is_blank(place_.workspace);
    const ResolvedScope found = scope::by_id(db_, is_anywhere ? known->workspace_name : workspace_,
                                             known ? known->scope.project : *place_.id, worker_.viewer, Access::read);
    if (project_names::is_reserved(found.project)) refuse_reserved();
    // This counts on by_id() having thrown for an id that nobody knows.
    return *known;
  }

  // Where closed work of the same person closes what begins here: a clone has what its origin has, and as long as a
  // repository has no remote, it is a part of what lies around it.
  std::vector<former_work::Spot> closing_spots() const {
    std::vector<former_work::Spot> spots{spot_of(place_)};
    if (!place_.origin.empty()) spots.push_back({.directory = place_.origin, .repository = place_.origin});
    // The folder is asked for once more without its repository. So /a/bill/part, a repository with
    // no remote, is still seen as part of /a/bill and becomes as closed as that.
    if (!place_.identity) spots.push_back({.directory = place_.repository});
    return spots;
  }

  // What closes a project that is to begin here.
  std::optional<Project> closed_beside() {
    // The first closed project found is the one whose access the new project copies, so the
    // worker's own work is asked before repositories, neighbours and names.
    if (worker_.is_one_of_many())
      for (const former_work::Spot& spot : closing_spots())
        if (auto closed = former_work::closed_here(db_, worker_, spot)) return closed;
    // In whatever workspace the repository's project is.
    static const std::string sql =
        fmt::format("{} WHERE p.identity = ?1 AND p.identity <> '' AND p.access_mode = 'restricted'", projects::select);
    if (is_known_by_repository(place_))
      for (const db::Row& row : db_.query(sql, place_.identity->text))
        if (Project each = projects::from_row(row); may(each, Access::write)) return each;
    const auto workspace = workspaces::find(db_, workspace_);
    if (workspace && !place_.origin.empty())
      for (Project& each : projects::around(db_, *workspace, place_.origin, ground_.home))
        if (is_closed(each) && may(each, Access::write)) return std::move(each);
    // Whoever forks it has a repository of the same short name under another owner, and so has everybody once it moves there.
    if (workspace && is_known_by_repository(place_) && worker_.is_one_of_many())
      for (Project& each : projects::called(db_, *workspace, place_.identity->legacy_name(), most_namesakes))
        if (is_closed(each) && may(each, Access::write) && former_work::is_in(db_, worker_, each)) return std::move(each);
    // It is for its maker alone.
    if (ground_.new_projects == AccessMode::restricted) return std::nullopt;
    const auto repository = is_known_by_repository(place_) ? place_.identity : std::nullopt;
    return projects::closed_namesake(db_, workspace_, name_, repository, worker_.viewer);
  }

  // Where new projects are for their makers alone, whoever came first, or only claimed to work there, must
  // not end the memory of all others. They get a project of their own, unless they ask for that one by name.
  bool may_have_own() const {
    // A name or an id is a request for one certain project, and without a directory or a person
    // the new one could not be found again as theirs.
    return ground_.new_projects == AccessMode::restricted && !is_named(place_) && !place_.directory.empty() &&
           worker_.viewer.person();
  }
  Decision own() {
    // Looks for the one made on an earlier occasion. Without this, each session in the same folder
    // would begin another project.
    if (const auto workspace = workspaces::find(db_, workspace_))
      for (Project& each : projects::around(db_, *workspace, directory_of(place_), ground_.home))
        if (is_closed(each) && may(each, Access::write)) return there({std::move(each), Reason::folder});
    return to_make(std::nullopt, false);
  }

  // No denial means yes.
  bool may(const Project& project, Access access) const {
    return !access::denial(db_, worker_.viewer, project.scope.project, access);
  }

  static Decision there(Sign sign) {
    return {sign.is_to_adopt ? Decision::What::to_adopt : Decision::What::is_there, sign.why, std::move(sign.project)};
  }
  Decision to_make(std::optional<Project> closed, bool has_repository) {
    Decision decision{.what = Decision::What::to_make,
                      .why = closed ? Reason::closed_work : Reason::nothing,
                      .project = std::move(closed),
                      .workspace = workspace_,
                      .has_repository = has_repository};
    // A name that somebody gave is taken as it stands, as long as no closed project goes by it; a
    // name that comes from a folder has to be free.
    const bool is_believed = is_named(place_) && !is_taken_by_closed_;
    decision.name = has_repository ? repository_projects::free_name(db_, checkout_at(place_))
                    : is_believed  ? name_
                                   : projects::free_name(db_, workspace_, name_);
    const std::string& directory = has_repository ? place_.directory : directory_of(place_);
    // A named project is not tied to the folder where the name was read. Otherwise a marker in
    // /srv/api would draw /srv/api/src, read without the marker, into its project.
    if (!is_named(place_) && text::is_blank(place_.folder) && !directory.empty()) decision.directory = directory;
    return decision;
  }

  db::Connection& db_;
  const Place& place_;
  const Worker& worker_;
  const Ground& ground_;
  const std::string name_, workspace_;
  std::vector<Sign> signs_;
  bool is_settled_ = false;          // by the last of them
  bool is_taken_by_closed_ = false;  // the name
};

// The repository's name comes with it, and people see where the project's folder is now.
void keep_up(db::Connection& db, const Project& project, const Decision& decision, const Place& place, const Worker& worker) {
  // Whoever may only read a project must not rename it or move its folder.
  if (access::denial(db, worker.viewer, project.scope.project, Access::write)) return;
  if (is_known_by_repository(place)) {
    const bool is_here = project.workspace_name == workspace_for(place);  // else a person has moved it
    if (is_here && project.identity == place.identity && project.name != place.identity->canonical_name())
      projects::promote(db, project, repository_projects::full_name(db, checkout_at(place)), worker.viewer.user);
    // What begins in the old folder is something else.
    if (project.repo_path && repository_projects::has_moved(*project.repo_path, place.repository))
      projects::settle(db, project, place.repository, true);
  } else if (!is_named(place)) {
    const std::string& folder = place.repository.empty() ? directory_of(place) : place.repository;
    // The repository /srv/toll is now /srv/toll-new, and earlier work still leads to its project:
    // the recorded folder lies outside the repository, so it has moved and is settled at the new
    // root. If nothing has moved, the place's own directory is passed.
    const bool is_elsewhere = decision.why == Reason::earlier_work && project.repo_path && !place.repository.empty() &&
                              !is_within(*project.repo_path, place.repository);
    const bool has_moved = is_elsewhere || (project.repo_path && repository_projects::has_moved(*project.repo_path, folder));
    projects::settle(db, project, has_moved ? folder : directory_of(place), has_moved);
  }
}

}  // namespace

const record::Names& names_of(Reason) {
  using enum Reason;
  // Each Reason has its text here, so a new one needs a line as well.
  static const record::Names names("ProjectReason", {{chosen, "chosen"},
                                                     {run, "run"},
                                                     {repository, "repository"},
                                                     {name, "name"},
                                                     {earlier_work, "earlier_work"},
                                                     {folder, "folder"},
                                                     {closed_work, "closed_work"},
                                                     {nothing, "nothing"}});
  return names;
}

std::optional<Scope> kept_project(db::Connection& db, const Place& place, const std::optional<Scope>& begun) {
  const auto run = place.run ? managed_runs::find(db, *place.run, {.sees_all = true}) : std::nullopt;
  // After the run's end it keeps only what began in its project. An empty begun equals no project,
  // so it leaves just the active runs.
  const bool is_kept = run && run->keeps_project && (run->is_active() || begun == run->project);
  return is_kept ? std::optional(run->project) : std::nullopt;
}

Decision decide(db::Connection& db, const Place& place, const Worker& worker, const Ground& ground) {
  return Deciding(db, place, worker, ground).decide();
}

Project readable(db::Connection& db, const Decision& decision, const Place& place, const Worker& worker) {
  if (decision.what == Decision::What::is_reserved) refuse_reserved();
  // The decision must carry a project. One that is to be made may have none, which is why find()
  // turns it away first.
  auto denial = access::denial(db, worker.viewer, decision.project->scope.project, Access::read);
  if (!denial) return *decision.project;
  denial->project = name_for(place);  // what they call it: nobody learns names by trying out directories
  throw ScopeError(ScopeError::Kind::forbidden, denial->advice());
}

std::optional<Project> find(db::Connection& db, const Place& place, const Worker& worker, const Ground& ground) {
  const Decision decision = decide(db, place, worker, ground);
  using enum Decision::What;
  // For a mere question a reserved name is no error but nothing, while carry_out() throws.
  if (decision.what == to_make || decision.what == is_reserved) return std::nullopt;
  return readable(db, decision, place, worker);
}

Scope carry_out(db::Connection& db, const Place& place, const Worker& worker, const Ground& ground) {
  Decision decision = decide(db, place, worker, ground);
  if (decision.what == Decision::What::is_reserved) refuse_reserved();
  if (decision.what == Decision::What::to_make) {
    const Uuid workspace = workspaces::get_or_create(db, decision.workspace);
    const projects::NewProject made{.name = decision.name,
                                    .repo_path = decision.directory,
                                    .identity = decision.has_repository ? place.identity : std::nullopt,
                                    .creator = worker.viewer.person()};
    // With a closed project beside it the new one is made after its pattern, so the same people
    // get in; otherwise the ground's access mode is passed alone.
    return {workspace, decision.project ? projects::create_like(db, workspace, *decision.project, made, ground.new_projects)
                                        : projects::create(db, workspace, made, ground.new_projects)};
  }
  Project& project = *decision.project;
  // Whoever may not write the project still gets it as the answer, but it keeps no trace of their
  // repository.
  if (decision.what == Decision::What::to_adopt &&
      !access::denial(db, worker.viewer, project.scope.project, Access::write)) {
    repository_projects::adopt(db, project, checkout_at(place));
    // keep_up() compares this copy with the place. Without the identity in it, the project would
    // not get the repository's name in the same call.
    project.identity = place.identity;
  }
  keep_up(db, project, decision, place, worker);
  return project.scope;
}

}  // namespace orvane::work
