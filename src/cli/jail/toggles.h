// What the sandbox can leave open to an agent, and what this machine and the checkout have of it.
#pragma once

#include <filesystem>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/process_env.h"
#include "cli/jail/boxkeep.h"
#include "cli/jail/known_origin.h"
#include "core/i18n.h"

namespace orvane::cli::jail {

struct Toggle {
  enum class Kind { credentials, ssh, worktree, resource, only_named };

  Kind kind;
  std::string_view name;     // as people write it; boxkeep's option for it has dashes before it
  std::string_view version;  // of boxkeep, from which on it has that
  std::string_view path{};   // of credentials, below the home

  bool is_credential() const { return kind == Kind::credentials || kind == Kind::ssh; }
  // What people read of it.
  std::string label(const Localizer& localizer) const;
  std::string note(const Localizer& localizer) const;
};

struct Offer {
  const Toggle* toggle;
  bool is_usual;            // on unless its user says otherwise
  std::string_view reason;  // the id of a text
};
// In the order in which people see them.
std::vector<Offer> offered_toggles(const Boxkeep& boxkeep, const std::filesystem::path& directory, const KnownOrigin& origin,
                                   const ProcessEnv& env);
// The reason for which SSH keys stay outside until its user asks for them.
constexpr std::string_view origin_has_changed = "cli-jail-origin-changed";

// Settings for boxkeep, of a project or, in the home, of a person. Where a project has some, nothing is usual.
bool has_settings(const std::filesystem::path& directory);

struct Choice {
  const Toggle* toggle;
  bool is_on;
  bool is_implied = false;  // nobody has named it
};
// "ssh,no-aws", "all", "none". What is offered and not named is off; an empty list means what is usual. Throws, with what to
// write instead.
std::vector<Choice> read_toggles(std::string_view list, std::span<const Offer> offers, const Boxkeep& boxkeep,
                                 const Localizer& localizer);
// The same list again.
std::string list_of(std::span<const Choice> choices);

}  // namespace orvane::cli::jail
