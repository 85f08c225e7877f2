/*
 * Works out from environment variables where OMP keeps its agent files and its data. A named
 * profile takes precedence over PI_CODING_AGENT_DIR; without one, or with "default", that variable
 * or the plain `agent` folder applies. omp_data_directory falls back on omp_agent_directory.
 */
#include "cli/agents/omp_profile.h"

#include <optional>
#include <re2/re2.h>

#include "base/text.h"
#include "cli/settings/config.h"

namespace orvane::cli::agents {
namespace {

namespace fs = std::filesystem;

// PI_CONFIG_DIR names a folder of the home, even where it looks like a path from the root.
fs::path configuration_directory(const fs::path& home, const ProcessEnv& env) {
  const fs::path name = env.text("PI_CONFIG_DIR").value_or(".omp");
  // relative_path drops the root, so "/x/omp" under /home/ana gives /home/ana/x/omp. Joined as it
  // is, an absolute path would replace the home.
  return (home / name.relative_path()).lexically_normal();
}

bool is_profile_name(std::string_view name) {
  static const RE2 form("[a-z0-9][a-z0-9._-]{0,63}");
  static const RE2 device("(con|prn|aux|nul|(com|lpt)[0-9])(\\..*)?");
  // The form admits a final dot and names such as "nul.txt", so both need checks of their own.
  // "console" passes, because the whole name has to match.
  return RE2::FullMatch(name, form) && !name.ends_with('.') && !RE2::FullMatch(name, device);
}

std::optional<std::string> profile_of(const ProcessEnv& env) {
  auto text = env.var("OMP_PROFILE");
  if (!text) text = env.var("PI_PROFILE");
  const std::string name(text::trim(text.value_or("")));
  if (name.empty() || name == "default") return std::nullopt;
  if (is_profile_name(name)) return name;
  // `text` has a value here: with neither variable set, the name is empty and the function has
  // already returned.
  throw ConfigError(
      "Invalid OMP profile {}. Profile names must match ^[a-z0-9][a-z0-9._-]{{0,63}}$, cannot be "
      "\".\" or \"..\", cannot end with \".\", and cannot be a Windows reserved device name (CON, "
      "PRN, AUX, "
      "NUL, COM0-9, LPT0-9, or any of those with an extension).",
      text::quoted(*text));
}

}  // namespace

fs::path omp_agent_directory(const fs::path& home, const ProcessEnv& env) {
  const fs::path directory = configuration_directory(home, env);
  if (const auto profile = profile_of(env)) return directory / "profiles" / *profile / "agent";
  return env.path("PI_CODING_AGENT_DIR").value_or(directory / "agent");
}

fs::path omp_data_directory(const fs::path& home, const ProcessEnv& env) {
  const auto profile = profile_of(env);
  const auto shared = env.path("XDG_DATA_HOME");
  // Without a profile, an explicit PI_CODING_AGENT_DIR rules out the shared folder. With /data and
  // the profile "work", the candidate is /data/omp/profiles/work, taken only if it exists.
  if (shared && (profile || !env.path("PI_CODING_AGENT_DIR"))) {
    const fs::path directory = profile ? *shared / "omp/profiles" / *profile : *shared / "omp";
    std::error_code unknown;
    if (fs::is_directory(directory, unknown)) return directory;
  }
  return omp_agent_directory(home, env);
}

ProcessEnv with_omp_profile(const ProcessEnv& env, const std::string& profile) {
  // PI_PROFILE need not be carried over, because profile_of consults it only when OMP_PROFILE is
  // unset.
  return {{"OMP_PROFILE", profile},
          {"HOME", env.home().value_or("").native()},
          {"PI_CONFIG_DIR", env.text("PI_CONFIG_DIR").value_or("")},
          {"PI_CODING_AGENT_DIR", env.text("PI_CODING_AGENT_DIR").value_or("")}};
}

}  // namespace orvane::cli::agents
