// To which project the work in a directory belongs, as far as its own machine can tell: from the checkout's
// marker file and its repository. The server has the last word, for hooks, commands and tools alike.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/process_env.h"
#include "base/record.h"
#include "cli/checkout/marker.h"

namespace orvane::cli {

struct EventProject {
  std::optional<std::string> workspace;
  std::optional<std::string> project;
  std::optional<std::string> project_src;  // "marker", or "repo-root" for the repository's folder
  std::optional<std::string> project_strategy;
  std::optional<std::string> identity;
  std::optional<std::string> identity_src;
  std::optional<std::string> identity_style;
  std::optional<std::string> repository;  // its main working tree
  std::optional<std::string> repository_id;  // of that folder, whatever it is called
  std::optional<std::string> origin;         // the folder from which it was cloned
  std::optional<std::string> aliases;  // JSON, or "invalid": the server then refuses the event
  bool server_may_remap = true;

  std::optional<marker::File> marker;  // that says so; not a part of the record
  // See home_routes.h: nobody knows whose work it is, and nothing is sent.
  bool has_unusable_route() const;
  // Nothing of them is kept.
  bool drops_subagents() const;
  // What is said there never speaks for the user's profile.
  bool stays_out_of_profile() const;
  // The agent is told at each prompt what messages wait for the project.
  bool tells_of_messages() const;
  // Agents work in a workstream, also where `orvane run` has not started them.
  struct Workstream {
    std::string name;     // or "newest", or "new"
    std::string silence;  // after so many seconds they leave it
  };
  std::optional<Workstream> workstream() const;

  static const record::Table& table();
};

struct ProjectNames {
  std::string workspace;
  std::string project;
};

// `strategy` counts where the marker names none.
EventProject find_event_project(const std::filesystem::path& directory,
                                const std::optional<std::string>& strategy, const ProcessEnv& env);

// What the project of a checkout is called as long as the server has not said otherwise: some names are
// taken. Nothing where there is neither a marker nor a repository.
std::optional<ProjectNames> project_of_checkout(const std::filesystem::path& directory,
                                                const ProcessEnv& env);

// The checkout to which all the files belong, if that is another one than the agent's: work on them is
// work on that project. Files are as the tool names them.
std::optional<std::filesystem::path> checkout_of_files(const std::vector<std::string>& files,
                                                       const std::filesystem::path& directory,
                                                       const ProcessEnv& env);

// That the agent wants to work there.
std::string workstream_query(const std::filesystem::path& directory, const EventProject::Workstream& workstream);

// For what an agent has started, a tool or a command: to which run of `orvane run` that belongs. Its user may have
// chosen another project than the directory's.
std::string run_query(const ProcessEnv& env);

// As they stand in the URLs of hooks, each with "&" before it: what tells the project...
std::string project_query(const std::filesystem::path& directory, const EventProject& project);
// ...and what the marker says of the texts that agents get. `briefing_key` is its switch for a
// briefing at this event.
std::string context_settings_query(const EventProject& project, std::string_view briefing_key);

}  // namespace orvane::cli
