// What an agent finds in files of the work before it, beside what its hooks tell.
#pragma once

#include <filesystem>
#include <future>
#include <string>
#include <vector>

#include "cli/harness/harnesses.h"
#include "cli/server/client.h"
#include "store/sessions/managed_runs.h"

namespace orvane::cli {

class Briefing {
 public:
  // `directory`: where the agent works.
  Briefing(const ServerTarget& server, const std::filesystem::path& directory, const Invocation& invocation)
      : server_(server), directory_(directory), invocation_(invocation) {}

  // Writes it into `folder`, and is done with the long parts before the agent gets to its first answer. Throws where the
  // agent would hear nothing.
  void write(const managed_runs::Started& run, const Harness& harness, const std::filesystem::path& folder);
  // By which the agent finds it: changes as in ProgramOptions.
  const std::vector<std::string>& variables() const { return variables_; }

  // The agent has ended, and has read it.
  void finish();
  // It was not started.
  void abandon() const;

 private:
  void write_history(const managed_runs::Session& previous, const std::filesystem::path& file);
  void tell_of_missing_history(const std::exception& error) const;
  void write_news(const std::filesystem::path& configuration);

  const ServerTarget& server_;
  const std::filesystem::path directory_;
  const Invocation& invocation_;
  std::vector<std::string> variables_{"ORVANE_PREVIOUS_SESSION_HISTORY"};  // of a run in which this one was typed
  std::string route_;
  std::string previous_;       // the agent before
  std::future<void> history_;  // while it is written
  bool is_told_ = false;       // there, what others did
};

}  // namespace orvane::cli
