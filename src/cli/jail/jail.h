// `orvane run --jail`: the whole command runs once more inside boxkeep, and the agent with it. What that one may reach there
// is what its user has said, and nothing else of theirs.
#pragma once

#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "cli/jail/boxkeep.h"
#include "cli/jail/folders.h"
#include "cli/jail/toggles.h"
#include "cli/line/invocation.h"
#include "cli/server/client.h"
#include "cli/settings/server_profiles.h"

namespace orvane::cli::jail {

struct Inmate {
  std::optional<AgentKind> agent;  // nothing: whichever worked there last
  std::filesystem::path directory;
  std::string checkout;  // a digest that names it: what was chosen for it is kept by that
  ServerTarget server;   // as the agent knows it
  std::string launcher;  // this process, as others know it
  std::vector<ExtraFolder> folders{};  // that its user has named

  std::vector<std::string> words{};      // what this program is given in there
  std::vector<std::string> variables{};  // names of those that its user has set for it
  // What its user types again next time, before and behind what they choose now.
  std::vector<std::string> options{};
  std::vector<std::string> agent_words{};
  bool has_secret_options = false;  // and has to add by themselves
};

class Jail {
 public:
  // Throws where the agent could not work in there as its user wants it. Nothing is asked or started before that is sure.
  // Both arguments are used as long as this lives.
  Jail(const Inmate& inmate, const Invocation& invocation);

  // Both return the status of what has run in there. The first takes a list of toggles; an empty one means what this machine
  // and the checkout need.
  int run(std::string_view toggles);
  // The second lets the user choose, as they did last time in this checkout unless they say otherwise.
  int ask_and_run();

  // What the agent's hooks told of it, and nobody has sent: all that runs in there ends with the agent.
  void take_over_events() const;

  // That of the run in there: it sees nothing of ours. It stays for the next time.
  std::filesystem::path data_directory() const { return invocation_.config.data_dir / "jails" / inmate_.checkout; }

 private:
  std::string key_for(ServerTarget server) const;
  void prepare_data_directory() const;
  std::vector<std::string> variables(const std::string& next_run) const;
  std::vector<std::string> names_to_pass(const std::vector<std::string>& variables) const;
  std::string next_run(std::span<const Choice> choices, std::span<const ExtraFolder> folders) const;
  std::string summary(std::span<const Choice> choices, std::span<const ExtraFolder> folders) const;
  void refuse_blocked(const std::vector<std::string>& options, const std::vector<std::string>& command,
                      const std::vector<std::string>& variables) const;
  void check_settings() const;
  int enter(std::span<const Choice> choices, std::span<const ExtraFolder> folders, const std::string& next_run) const;

  const Inmate& inmate_;
  const Invocation& invocation_;
  const FolderRules rules_;
  const std::vector<ExtraFolder> folders_;
  const Boxkeep boxkeep_;
  const std::optional<ChosenServer> chosen_server_;  // by the checkout
  const KnownOrigin origin_;
  const std::string key_;  // with which the agent works on its server; empty where that asks for none
};

// In there, before the agent starts. Some give their hooks and tools few variables, and these look for our data where it is
// outside: what they need of it is put there.
void settle_in(const ProcessEnv& env);
// In there, when the agent has ended: how to start it so again without being asked.
void tell_next_run(const Invocation& invocation);

}  // namespace orvane::cli::jail
