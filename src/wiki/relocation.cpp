#include "wiki/relocation.h"

#include <algorithm>
#include <thread>

#include "base/error.h"
#include "base/log.h"
#include "core/okf.h"
#include "core/page_path.h"
#include "store/pages/entities.h"
#include "store/care/gone.h"
#include "store/learning/proposals.h"
#include "store/people/audit_log.h"
#include "store/people/page_owner.h"
#include "store/projects/file_moves.h"
#include "store/projects/lookup.h"
#include "store/projects/scope.h"
#include "store/projects/settings.h"
#include "store/projects/successor.h"
#include "store/projects/workspaces.h"
#include "store/space.h"
#include "wiki/errors.h"
#include "wiki/event_ledger.h"
#include "wiki/joined_page.h"
#include "wiki/page_files.h"
#include "wiki/staged_file.h"

namespace orvane {

constexpr log::Target log_wiki{"orvane_wiki::wiki"};

using Follow = file_moves::Manner;

// --- Files follow their rows -----------------------------------------------------------------------------------------

std::optional<std::string> Wiki::relocate(std::string_view op, const std::function<void(db::Connection&)>& change) {
  std::optional<std::string> warning;
  {
    const auto lock = locks_.lock_tree();
    files_.check_presence();
    ++relocations_;
    store_.write(op, change);
    warning = try_to_follow([this] { follow_rows(); });
  }
  // Beside the work: this may read all of the history.
  return warning ? warning : try_to_follow([this] { forget_history(); });
}

void Wiki::read_together(const std::function<void()>& files, const std::function<void(db::Connection&)>& rows) {
  // Others wait only where something has moved while the files were read. The second time that takes a moment.
  for (const bool must_wait : {false, true}) {
    const bool is_one_moment = store_.read([&](db::Connection& db) {
      std::uint64_t before = 0;
      {
        const auto lock = locks_.lock_tree();
        before = relocations_;
        db.value<int>("SELECT COUNT(*) FROM sqlite_schema");  // from here on, it sees what is there now
        if (must_wait) files();
      }
      if (!must_wait) files();
      if (!must_wait && relocations_ != before) return false;
      rows(db);
      return true;
    });
    if (is_one_moment) return;
  }
}

std::optional<std::string> Wiki::try_to_follow(const std::function<void()>& step) {
  try {
    step();
    return std::nullopt;
  } catch (const std::exception& error) {
    std::string warning = fmt::format("files of the wiki could not follow their pages ({}); the server goes on "
                                      "trying",
                                      describe(error));
    log_wiki.error(warning);
    return warning;
  }
}

void Wiki::follow_rows() {
  const auto moves = store_.read(file_moves::all);
  if (moves.empty()) return;
  files_.check_presence();
  // What people wrote there a moment ago.
  std::set<std::string> changed;
  for (const auto& move : moves)
    if (move.manner == Follow::replace || move.manner == Follow::join) changed.insert(move.target);
  if (!changed.empty()) history_.keep(changed, "before joining projects");

  const auto has_row = [this](Micros at) {
    return store_.read([&](db::Connection& db) {
      return db.value<bool>("SELECT EXISTS (SELECT 1 FROM observations WHERE created_at = ?1)", at);
    });
  };
  for (const auto& move : moves)
    if (move.manner == Follow::events) wiki::move_events(files_, move, has_row);
  const auto events = wiki::hold_events();
  for (const auto& [manner, source, target, mark, number] : moves) {
    if (manner == Follow::events || source.find('*') != source.npos) continue;
    const bool is_there = files_.kind(source) != files::Kind::missing;
    const bool is_folder = is_there && files_.kind(source) == files::Kind::directory;
    switch (manner) {
      case Follow::place:
        files_.note_moved(source, target);
        files_.move_into(source, target);
        break;
      case Follow::replace:
        if (is_there) files_.rename(source, target);
        break;
      case Follow::join:
        if (is_there) join_files(source, target, mark);
        break;
      case Follow::drop:
      case Follow::forget:
        if (!wiki::page_at(source)) files_.note_moved(source, "");
        if (is_folder)
          files_.remove_tree(source);
        else if (is_there)
          files_.remove(source);
        break;
      case Follow::events: break;
    }
  }
  store_.write("finish_file_moves", [&](db::Connection& db) { file_moves::finish(db, moves.back().number); });
}

void Wiki::join_files(const std::string& source, const std::string& target, std::string_view mark) {
  constexpr int most_attempts = 60;
  for (int attempt = 1; attempt <= most_attempts; ++attempt) {
    const auto present = files_.read(target);
    const std::string theirs = files_.read(source).value_or("");
    const std::string text = present ? wiki::joined_page(*present, theirs, mark) : theirs;
    if (text == present || wiki::StagedFile(files_, target, text, present).install()) {
      files_.remove(source);
      return;
    }
    std::this_thread::sleep_for(std::chrono::milliseconds(attempt));
  }
  throw WikiError(WikiError::Kind::io, fmt::format("another program keeps writing {}", target));
}

void Wiki::finish_relocations() {
  {
    const auto lock = locks_.lock_tree();
    follow_rows();
  }
  forget_history();
}

void Wiki::forget_history() {
  std::set<std::string> paths;
  std::int64_t last = 0;
  // Whoever purges at this moment has to remove the files first: the next commit would bring them back.
  const auto moves = [&] {
    const auto lock = locks_.lock_tree();
    return store_.read(file_moves::all);
  }();
  for (const auto& move : moves) {
    if (move.manner != Follow::forget) continue;
    paths.insert(move.source);
    last = move.number;
  }
  if (paths.empty()) return;
  space::forget_deleted_words(store_);
  history_.forget(paths);
  store_.write("finish_forgetting", [&](db::Connection& db) { file_moves::finish(db, last, true); });
}

pages::NewPage Wiki::read_text(const WikiFile& place, std::string_view text) {
  pages::NewPage page{.scope = place.scope, .path = place.path, .is_by_hand = true};
  std::string ignored;
  read_back(page, text, &ignored);
  return page;
}

bool Wiki::follow_project(Scope& place) {
  const Scope now = store_.read([&](db::Connection& db) { return projects::present_place(db, place); });
  return std::exchange(place, now) != now;
}

namespace wiki {
namespace {

std::string folder_of(const Scope& scope) { return page_file(scope.workspace, scope.project); }

// In a transaction, or only to see what would come of it.
std::optional<std::string> carry_out(Wiki& wiki, Doing doing, std::string_view op,
                                     const std::function<void(db::Connection&)>& change) {
  if (doing == Doing::really) return wiki.relocate(op, change);
  wiki.store().write(op, [&](db::Connection& db) {
    db.roll_back_at_end();
    change(db);
  });
  return std::nullopt;
}

projects::Project still_there(db::Connection& db, const projects::Project& project) {
  return projects::require(db, project.scope);
}

void refuse_obstacle(db::Connection& db, const projects::Project& from, const projects::Project& into) {
  if (const auto obstacle = project_changes::obstacle(db, from, into))
    throw StoreError(StoreError::Kind::invalid_state, *obstacle);
}

// Rights change with the place.
void tell(const project_changes::Readers& readers, Relocated& result) {
  result.new_readers.assign(readers.gained.begin(), readers.gained.end());
  result.former_readers.assign(readers.lost.begin(), readers.lost.end());
}

// Makes one latest page of two at a path, before their projects become one.
class Conflicts {
 public:
  Conflicts(Wiki& wiki, db::Connection& db, const projects::Project& from, const projects::Project& into,
            OnConflict policy)
      : wiki_(wiki), db_(db), from_(from), into_(into), policy_(policy) {}

  void settle() {
    struct Pair {
      std::string theirs, ours;
    };
    std::vector<Pair> pairs;
    for (const db::Row& row :
         db_.query("SELECT own.path, other.path FROM pages own JOIN pages other"
                   " ON other.workspace_id = ?3 AND other.project_id = ?2 AND other.path_key = own.path_key"
                   " AND other.is_latest = 1 WHERE own.project_id = ?1 AND own.is_latest = 1 ORDER BY own.path",
                   from_.scope.project, into_.scope.project, into_.scope.workspace))
      pairs.push_back({row.get<std::string>(0), row.get<std::string>(1)});
    std::vector<std::string> blocked;
    for (const auto& [theirs, ours] : pairs) {
      if (theirs != ours) {
        make_duplicate(theirs);
      } else if (is_same(ours)) {
        drop(from_.scope, ours);
        file_moves::add(db_, {Follow::drop, file_of({from_.scope, ours})});
      } else if (policy_ == OnConflict::block) {
        blocked.push_back(ours);
      } else if (policy_ == OnConflict::duplicate) {
        make_duplicate(ours);
      } else if (policy_ == OnConflict::overwrite) {
        drop(into_.scope, ours);
        file_moves::add(db_, {Follow::replace, file_of({from_.scope, ours}), file_of({into_.scope, ours})});
        conflicts_.push_back({ours, ours});
      } else {
        join(ours);
      }
    }
    if (!blocked.empty()) throw BlockedPages(std::move(blocked));
  }

  // Once all pages are in one project.
  void write_joined() {
    for (pages::NewPage& page : joined_) pages::write(db_, std::move(page));
  }
  std::vector<PageConflict> take() { return std::move(conflicts_); }

 private:
  std::string text_of(const WikiFile& page) {
    if (auto text = wiki_.files().read_page(file_of(page))) return *std::move(text);
    const auto stored = pages::latest(db_, page.scope, page.path);
    return render_page({stored->frontmatter, stored->body});
  }

  bool is_same(const std::string& path) {
    const ParsedPage theirs = parse_page(text_of({from_.scope, path})), ours = parse_page(text_of({into_.scope, path}));
    return theirs.body == ours.body &&
           okf::without_generation(theirs.frontmatter) == okf::without_generation(ours.frontmatter);
  }

  void drop(const Scope& scope, const std::string& path) {
    const auto version = pages::latest_id(db_, scope, path);
    const Micros now = now_micros();
    db_.run("UPDATE pages SET is_latest = 0, valid_to = ?2 WHERE id = ?1", *version, now);
    entities::close(db_, *version, now);
  }

  void join(const std::string& path) {
    const WikiFile theirs{from_.scope, path}, ours{into_.scope, path};
    const std::string mark = merge_mark(fmt::format("{}/{}", from_.workspace_name, from_.name));
    const std::string text = joined_page(text_of(ours), text_of(theirs), mark);
    if (text.size() > Files::largest_page) return make_duplicate(path);
    pages::NewPage page = wiki_.read_text(ours, text);
    page.trust = std::min(pages::latest(db_, ours.scope, path)->trust, pages::latest(db_, theirs.scope, path)->trust);
    joined_.push_back(std::move(page));
    drop(from_.scope, path);
    file_moves::add(db_, {Follow::join, file_of(theirs), file_of(ours), mark});
    conflicts_.push_back({path, path});
  }

  // notes/plan.md becomes notes/plan-from-work.md
  void make_duplicate(const std::string& path) {
    const bool is_neighbour = from_.scope.workspace == into_.scope.workspace;
    std::string origin = is_neighbour ? from_.name : from_.workspace_name;
    for (char& letter : origin)
      if (!std::isalnum(static_cast<unsigned char>(letter)) && letter != '-' && letter != '_') letter = '-';
    const std::string stem = fmt::format("{}-from-{}", path.substr(0, path.size() - page_path::extension.size()), origin);
    std::string free = stem + std::string(page_path::extension);
    const auto is_taken = [&](const Scope& scope) {
      return pages::latest_id(db_, scope, free) || pages::twin(db_, scope, free) ||
             wiki_.files().kind(file_of({scope, free})) != files::Kind::missing;
    };
    for (int number = 1; is_taken(from_.scope) || is_taken(into_.scope); ++number)
      free = fmt::format("{}-{}{}", stem, number, page_path::extension);
    pages::move(db_, {from_.scope, path}, {from_.scope, free});
    file_moves::add(db_, {Follow::place, file_of({from_.scope, path}), file_of({into_.scope, free})});
    conflicts_.push_back({path, free});
  }

  Wiki& wiki_;
  db::Connection& db_;
  const projects::Project& from_;
  const projects::Project& into_;
  const OnConflict policy_;
  std::vector<pages::NewPage> joined_;
  std::vector<PageConflict> conflicts_;
};

}  // namespace

Relocated move_project(Wiki& wiki, const projects::Project& project, const std::string& to_workspace,
                       const Caller& caller, Doing doing) {
  Relocated result;
  result.warning = carry_out(wiki, doing, "move_project", [&](db::Connection& db) {
    const projects::Project now = still_there(db, project);
    const Uuid workspace = workspaces::get_or_create(db, to_workspace);
    const auto readers = project_changes::readers(db, now.scope.project);
    file_moves::add(db, {Follow::place, folder_of(now.scope), page_file(workspace, now.scope.project)});
    result.rows = project_changes::move(db, now, workspace, caller.user_id);
    project_changes::Readers changed;
    changed.compare(readers, project_changes::readers(db, now.scope.project));
    tell(changed, result);
  });
  return result;
}

Relocated join_projects(Wiki& wiki, const projects::Project& from, const projects::Project& into,
                        OnConflict on_conflict, const Caller& caller, Doing doing) {
  Relocated result;
  result.warning = carry_out(wiki, doing, "merge_project", [&](db::Connection& db) {
    const projects::Project source = still_there(db, from), target = still_there(db, into);
    refuse_obstacle(db, source, target);
    Conflicts conflicts(wiki, db, source, target, on_conflict);
    conflicts.settle();
    const auto of_source = project_changes::readers(db, source.scope.project),
               of_target = project_changes::readers(db, target.scope.project);
    file_moves::add(db, {Follow::place, folder_of(source.scope), folder_of(target.scope)});
    result.rows = project_changes::join(db, source, target, caller.user_id);
    const auto now = project_changes::readers(db, target.scope.project);
    project_changes::Readers changed;
    changed.compare(of_source, now);
    changed.compare(of_target, now);
    tell(changed, result);
    conflicts.write_joined();
    result.conflicts = conflicts.take();
  });
  return result;
}

namespace {

void count(db::Connection& db, const std::vector<projects::Project>& projects, bool is_forced, Purged& result) {
  for (const projects::Project& project : projects) {
    result.rows += project_changes::count(db, still_there(db, project), is_forced, now_micros());
    result.files.push_back(folder_of(project.scope));
  }
}

}  // namespace

Purged purge_project(Wiki& wiki, const projects::Project& project, bool is_forced, const Caller& caller, Doing doing) {
  Purged result;
  const auto look = [&](db::Connection& db) { count(db, {project}, is_forced, result); };
  if (doing == Doing::preview)
    wiki.store().read(look);
  else
    result.warning = wiki.relocate("purge_project", [&](db::Connection& db) {
      look(db);
      project_changes::purge(db, still_there(db, project), caller.user_id, now_micros());
    });
  return result;
}

Purged purge_workspace(Wiki& wiki, const Uuid& workspace, const std::vector<projects::Project>& projects,
                       const Caller& caller, Doing doing) {
  Purged result;
  const auto look = [&](db::Connection& db) {
    count(db, projects, true, result);
    result.files = {workspace.text()};
  };
  if (doing == Doing::preview) {
    wiki.store().read(look);
    return result;
  }
  result.warning = wiki.relocate("purge_workspace", [&](db::Connection& db) {
    look(db);
    for (const projects::Project& project : projects)
      project_changes::purge(db, still_there(db, project), caller.user_id, now_micros());
    workspaces::remove_empty(db, workspace);
    if (workspaces::name_of(db, workspace))
      throw StoreError(StoreError::Kind::invalid_state, "somebody has begun a project there just now; look again");
    // Projects that nobody knows yet may lie in the folder: they stay, unless all was to go.
    if (projects.empty())
      file_moves::add(db, {Follow::drop, fmt::format("{}/{}", workspace.text(), page_path::manifest)});
    else
      file_moves::add(db, {Follow::forget, workspace.text()});
  });
  return result;
}

// --- Sessions --------------------------------------------------------------------------------------------------------

const record::Names& names_of(SessionPages) {
  static const record::Names names("SessionPagesMode",
                                   {{SessionPages::move, "move"}, {SessionPages::regenerate, "regenerate"}});
  return names;
}

namespace {

projects::Project find_destination(db::Connection& db, const Destination& destination, const projects::Project& source,
                                   AccessMode new_projects, MovedSession& result) {
  const auto workspace = destination.is_made_if_missing
                             ? std::optional(workspaces::get_or_create(db, destination.workspace))
                             : workspaces::find(db, destination.workspace);
  if (!workspace) throw ScopeError(ScopeError::Kind::workspace_not_found, destination.workspace);
  if (auto found = projects::find_exactly(db, *workspace, destination.project)) return *std::move(found);
  if (!destination.is_made_if_missing)
    throw ScopeError(ScopeError::Kind::project_not_found, destination.project, destination.workspace, "");
  result.is_new_project = true;
  return *projects::get(db, projects::create_like(db, *workspace, source, {.name = destination.project}, new_projects));
}

}  // namespace

MovedSession move_session(Wiki& wiki, const Uuid& session, const Destination& destination, SessionPages pages,
                          const Caller& caller, Doing doing) {
  const std::string path = page_path::of_session(session);
  MovedSession result;
  result.warning = carry_out(wiki, doing, "move_session", [&](db::Connection& db) {
    const auto known = sessions::find(db, session);
    if (!known) throw StoreError(StoreError::Kind::not_found, fmt::format("session {}", session.text()));
    const std::vector<Scope> sources = sessions::places_of(db, session);
    const projects::Project target = find_destination(db, destination, projects::require(db, sources.front()),
                                                      wiki.store().new_projects(), result);
    const Scope& to = result.to = target.scope;
    for (const Scope& scope : sources) refuse_obstacle(db, projects::require(db, scope), target);
    const std::string events = sessions::to_text(sessions::events_of(db, session));
    for (const Scope& scope : sources)
      if (scope != to) file_moves::add(db, {Follow::events, folder_of(scope), folder_of(to), events});
    for (const WikiFile& proposal : proposals::files_of(db, session))
      if (proposal.scope != to)
        file_moves::add(db, {Follow::place, file_of(proposal), file_of({to, proposal.path})});
    result.has_page_there = pages::latest_id(db, to, path).has_value();
    for (const Scope& scope : pages::scopes_with_page(db, path)) {
      if (scope == to) continue;
      if (pages == SessionPages::move) {
        result.page_versions += pages::move(db, {scope, path}, {to, path});
        file_moves::add(db, {Follow::place, file_of({scope, path}), file_of({to, path})});
      } else {
        result.retired_pages += pages::retire(db, scope, path, *pages::latest_id(db, scope, path), "move_session");
        file_moves::add(db, {Follow::drop, file_of({scope, path})});
      }
    }
    result.rows = belongings::move_session(db, session, to);
    const auto person = known->owner ? std::optional(name_of_owner(db, *known->owner)) : std::nullopt;
    const auto may_read = [&](const Scope& scope) { return project_changes::readers(db, scope.project).contains(*person); };
    if (person && may_read(sources.front()) && !may_read(to)) result.former_readers = {*person};
    audit::record(db,
                  {.op = "move_session",
                   .workspace = to.workspace,
                   .project = to.project,
                   .author = caller.user_id,
                   .detail = json::write({{"session", session.text()}})},
                  now_micros());
  });
  return result;
}

PurgedSession purge_session(Wiki& wiki, const Uuid& session, const Scope& project, const Caller& caller, Doing doing) {
  PurgedSession result;
  result.warning = carry_out(wiki, doing, "purge_session", [&](db::Connection& db) {
    const auto known = sessions::find(db, session);
    if (!known || known->scope != project)
      throw StoreError(StoreError::Kind::not_found,
                       fmt::format("session {} not found in this workspace/project", session.text()));
    result.rows = gone::purge_session(db, session, project, caller.user_id, now_micros());
  });
  return result;
}

}  // namespace wiki
}  // namespace orvane
