// What projects may be called, and the names that mean more than others.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/uuid.h"

namespace orvane::project_names {

constexpr std::string_view default_workspace = "default";
// In the default workspace: what holds for every project.
constexpr std::string_view global = "_global";
// In any workspace: what is known of the people who work there.
constexpr std::string_view workspace_profile = "_profile";
constexpr std::string_view scratch = "scratch";

// "_profile.<user id>", in the default workspace: what one user's agents know of them.
bool is_private_profile(std::string_view name);
std::string private_profile_of(const Uuid& user);
std::optional<Uuid> owner_of_private_profile(std::string_view name);
// A private one or that of a workspace.
inline bool is_profile(std::string_view name) {
  return name == workspace_profile || is_private_profile(name);
}

// What stands there is shown to agents of other projects too.
inline bool is_reserved(std::string_view name) {
  return name == global || is_profile(name);
}

// Agents of all projects need it: it can't be closed to any by the way.
inline bool is_for_all(std::string_view name) {
  return name == workspace_profile || name == global || name == scratch;
}

// Any text as a name: "My Repo!" is "My-Repo".
std::string slug(std::string_view text);
// What a checkout says, as a name that can be had: "acme-api" for "acme/api", `otherwise` for a blank one.
std::string possible(std::string_view name, std::string_view otherwise);

// Equal for names that differ only in case, or only in case and accents: people mix them up.
std::string case_key(std::string_view name);
std::string accent_key(std::string_view name);
// The same question, cheaply. Blank names are like none.
bool are_alike(std::string_view a, std::string_view b);

}  // namespace orvane::project_names
