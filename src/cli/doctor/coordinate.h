// To which project the work in a directory belongs: what this machine sees of it, and what the
// server knows.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/process_env.h"
#include "base/record.h"
#include "store/projects/coordinate.h"

namespace orvane::cli {

class ServerClient;

// About which project, where it is not that of the working directory.
struct CoverageQuestion {
  std::optional<std::string> workspace{};
  std::optional<std::string> project{};
  std::uint32_t since_days = 30;  // a session is recent; 0: each is
};

// What becomes of the checkout's .orvane.toml.
enum class MarkerStatus {
  absent,  // or it says nothing of the project
  valid,
  invalid,  // no TOML
  unreadable,
  conflicting,  // hooks read it line by line, and see other names than TOML has
  ignored,      // ORVANE_IGNORE_MARKER is set
};
const record::Names& names_of(MarkerStatus);

struct Coordinate {
  struct Local {
    std::optional<MarkerStatus> marker_status{};  // not looked at where both names were given
    std::string scope_source{};                   // who names the project
    std::optional<std::string> identity_source{};
    std::optional<std::string> identity_style{};
    std::optional<std::string> canonical_candidate{};
    std::optional<std::string> legacy_candidate{};
    std::vector<std::string> messages{};
    static const record::Table& table();
  };

  Local local{};
  std::optional<projects::Coordinate> server{};
  std::optional<std::string> server_problem{};   // why the server's part is missing
  std::optional<RepositoryIdentity> identity{};  // of the checkout; not shown
  static const record::Table& table();
};

// Without the server's part.
Coordinate coordinate_here(const CoverageQuestion& question, const ProcessEnv& env);
// Adds it. Never fails.
void ask_coordinate(Coordinate& coordinate, const std::string& workspace,
                    const std::string& project, ServerClient& server);

}  // namespace orvane::cli
