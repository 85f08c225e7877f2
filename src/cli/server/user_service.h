// The server as its user's own service: systemd starts it with the first login, and again when it
// fails. `setup` installs it, `doctor` looks at it and `uninstall` removes it.
#pragma once

#include <chrono>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "base/process_env.h"

namespace orvane::cli {

// The text of the unit. Throws ConfigError for paths that can't stand in one.
std::string service_unit(const std::filesystem::path& program,
                         const std::filesystem::path& data_dir,
                         const std::filesystem::path& config_file);

// The file from which the service has variables, besides those of its user's session.
std::filesystem::path service_variables_path(const ProcessEnv& env);

// Whether `service_unit` has made the text, and nobody has changed it since.
bool is_own_unit(std::string_view unit);

// Whether systemd runs the process as a service, whosever it is: ended, it may come back.
bool is_in_service(const std::string& process);

class UserService {
 public:
  // Asks systemd whether it serves this user. It does not in containers, and not in every shell by
  // `su`.
  explicit UserService(const ProcessEnv& env,
                       std::chrono::milliseconds patience = std::chrono::seconds(2));
  bool has_manager() const { return has_manager_; }

  const std::filesystem::path& path() const { return path_; }  // of the unit

  enum class Unit { missing, ours, changed };  // changed: by somebody else, or edited since
  Unit unit() const;

  bool serves_other_data(const std::filesystem::path& data_dir) const;  // by a unit of ours

  // Each of these throws when systemd refuses, with what it says.
  enum class Outcome { installed, updated, started, running };
  // A server that runs already stays, if it is up to date.
  Outcome install(const std::string& unit, bool is_up_to_date) const;
  // Stops the server too. Works without a manager: then nothing runs.
  void remove() const;

 private:
  void control(const std::vector<std::string>& words) const;
  bool is_running() const;

  std::filesystem::path path_;
  std::vector<std::string> environment_;  // what `systemctl` needs besides ours
  bool has_manager_ = false;
};

}  // namespace orvane::cli
