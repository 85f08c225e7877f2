// In which project somebody works where the checkout doesn't tell: they choose it by its id. That is remembered for the
// checkout with the server, as long as its marker file says the same.
#pragma once

#include <filesystem>
#include <optional>
#include <string>

#include "cli/line/invocation.h"
#include "cli/server/client.h"
#include "hooks/project_route.h"
#include "hooks/workstream_routes.h"

namespace orvane::cli {

// As it is typed: by its name, or by its id.
struct TypedProject {
  std::optional<std::string> workspace{};
  std::optional<std::string> project{};
  std::optional<Uuid> id{};
};

class ProjectChoice {
 public:
  // `request` says what `named` does. `server` and `invocation` must outlive this.
  ProjectChoice(hooks::CheckoutRequest request, const TypedProject& named, const ServerTarget& server,
                const Invocation& invocation);

  // The project that was chosen, now or earlier: no other will do.
  const std::optional<Uuid>& id() const { return request_.project_id; }
  // With its names, if that was earlier.
  const std::optional<managed_runs::Project>& remembered() const { return remembered_; }

  // Somebody has typed a name that the server does not know: it makes a project of it, also where they have mistyped.
  bool begins_one() const { return named_.project && !own_project().project_id; }

  // Calls `ask` with the request. Where several projects fit a name, or the one that was chosen earlier is gone, the user
  // chooses, and it is called again. Throws where they can't, or don't want to.
  template <class Ask>
  auto resolve(bool may_ask, const Ask& ask) {
    if (former_) tell_of_former();
    try {
      return ask(request_);
    } catch (const std::exception& error) {
      if (!needs_choice(error)) throw;
    }
    choose(may_ask);
    return ask(request_);
  }

  // The server has opened a run there; in another one, where the chosen one has joined that. Choosing the project that is
  // the checkout's own anyway takes an earlier choice back.
  void remember(const managed_runs::Project& project);

 private:
  void tell_of_former();
  bool needs_choice(const std::exception& error) const;
  void choose(bool may_ask);
  void forget();
  hooks::ProjectAnswer own_project() const;
  std::filesystem::path note() const;

  const TypedProject named_;
  const ServerTarget& server_;
  const Invocation& invocation_;
  hooks::CheckoutRequest request_;
  std::vector<std::string> remotes_;
  std::optional<managed_runs::Project> remembered_;
  std::optional<managed_runs::Project> former_;  // chosen for another repository that lay here
};

}  // namespace orvane::cli
