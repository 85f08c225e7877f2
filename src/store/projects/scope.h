// From what a request says to the project that it works on:
//
//   const auto scope = store.read([&](db::Connection& db) {
//     return scope::for_reading(db, {args.workspace, args.project}, viewer, active);
//   });
//
// Whatever is returned exists, and the viewer may do with it what was asked for. Everything else is
// a ScopeError, whose text tells the caller what to do.
#pragma once

#include <exception>
#include <optional>
#include <string>
#include <string_view>

#include "base/fixed_error.h"
#include "core/active_projects.h"
#include "store/access.h"
#include "store/errors.h"
#include "store/projects/projects.h"
#include "store/store.h"

namespace orvane {

enum class ScopeErrorKind {
  pair_required,
  workspace_empty,
  project_empty,
  too_many_scopes,  // for callers that take a list of them
  workspace_not_found,
  project_not_found,
  project_not_begun,  // of the checkout in which the caller works
  project_ambiguous,
  project_not_found_anywhere,
  project_unclear,
  invalid_name,  // for a project or workspace that would have to be made
  forbidden,
};
std::string_view text_of(ScopeErrorKind kind);

class ScopeError : public FixedError<ScopeErrorKind> {
  using FixedError::FixedError;
};

struct ResolvedScope {
  Scope ids;
  std::string workspace;
  std::string project;
  ScopeSource source;
  // Set when the project got its canonical name just now: its files still show this one.
  std::optional<std::string> earlier_name{};
  // What was made for the write.
  bool is_new_project = false;
  bool is_new_workspace = false;

  std::string label() const { return workspace + "/" + project; }
};

namespace scope {

// Of a project that the server has foreseen for a checkout.
struct Beginning {
  std::string directory{};     // empty where it has none of its own
  std::optional<Uuid> like{};  // see projects::create_like

  static std::optional<Beginning> in(const std::optional<std::string>& directory) {
    return directory ? std::optional(Beginning{*directory}) : std::nullopt;
  }
};

// As a request gives them; blank ones count as not given.
struct Names {
  std::optional<std::string> workspace{};
  std::optional<std::string> project{};
  std::optional<Beginning> beginning{};  // then the server itself has given the names, and they are exact
};

// A call that names no project means the one in which its caller works, and is refused while that is only
// a guess: an agent would get another's texts, and write into another's memory.
//
// Without a workspace, the project is looked for where the caller works and in `default`.
ResolvedScope for_reading(db::Connection& db, const Names& names, const Viewer& viewer,
                          const ActiveProject& active);

// `creates`: a workspace and a project that are missing are made, the project in this mode
// (Store::new_projects). Most writes change what is there and must not make a typing error a
// project.
ResolvedScope for_writing(db::Connection& db, const Names& names, const Viewer& viewer,
                          const ActiveProject& active, std::optional<AccessMode> creates = {});

// Stands beside a write for which a project may have been made. When the write fails, the project goes
// again, unless somebody uses it by now.
class NewProjectGuard {
 public:
  NewProjectGuard(Store& store, const ResolvedScope& scope)
      : store_(store), scope_(scope), failures_(std::uncaught_exceptions()) {}
  ~NewProjectGuard();
  NewProjectGuard(const NewProjectGuard&) = delete;
  NewProjectGuard& operator=(const NewProjectGuard&) = delete;

 private:
  Store& store_;
  const ResolvedScope& scope_;
  const int failures_;
};

// For requests that must say which one they mean. Nothing is created or renamed.
ResolvedScope by_names(db::Connection& db, std::string_view workspace, std::string_view project,
                       const Viewer& viewer, Access access);
ResolvedScope by_id(db::Connection& db, std::string_view workspace, const Uuid& project,
                    const Viewer& viewer, Access access);

// --- What belongs to no single project -----------------------------------------------------------

// Requests ask for these by what they are: "global", "profile".
struct FullName {
  std::string workspace;
  std::string project;
};
FullName global();
FullName profile_of_workspace(std::string workspace);
// Refused for viewers without an account.
FullName own_profile(const Viewer& viewer);

// Nothing while it doesn't exist.
std::optional<ResolvedScope> find(db::Connection& db, const FullName& name, const Viewer& viewer,
                                  Access access);
// For writing.
ResolvedScope get_or_create(db::Connection& db, const FullName& name, const Viewer& viewer);

}  // namespace scope
}  // namespace orvane
