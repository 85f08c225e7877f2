// What somebody has begun with `orvane run` on this machine, to go on with from anywhere.
#pragma once

#include <filesystem>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "cli/checkout/event_project.h"
#include "cli/line/invocation.h"
#include "cli/server/client.h"
#include "cli/workstreams/known_checkouts.h"
#include "store/sessions/workstreams.h"

namespace orvane::cli {

// For what can be done without the server, too: one that has lately let somebody wait in vain gets little time.
ServerClient impatient_client(const Invocation& invocation);

// To which project an agent's work would belong that started there.
struct CheckoutProject : ProjectNames {
  std::optional<Uuid> id{};  // nothing where it would begin now
};
CheckoutProject project_of(const std::filesystem::path& directory, ServerClient& server, const Invocation& invocation);
// As far as that can be said without the server.
ProjectNames project_by_itself(const std::filesystem::path& directory, const ProcessEnv& env);

std::string label_of(const ProjectNames& project);
std::string label_of(const workstreams::Placed& workstream);

std::string agents_of(const workstreams::Summary& workstream, const Localizer& localizer);

// Why no agent that starts in its directory can go on with it; empty where one can.
std::string obstacle_to(const workstreams::Placed& workstream, ServerClient& server, const Invocation& invocation);

class EarlierWork {
 public:
  EarlierWork(ServerClient& server, const Invocation& invocation, const std::optional<std::string>& workspace = {});

  // The one chosen last comes first. They may be in checkouts that are no longer what they were.
  const std::vector<workstreams::Placed>& workstreams() const { return workstreams_; }

  // Whether nothing is in the way, looked up once for each checkout.
  bool is_usable(const workstreams::Placed& workstream);

  // What that has found.
  struct Obstacle {
    std::string project;
    std::string directory;
    std::string reason;
  };
  const std::vector<Obstacle>& obstacles() const { return obstacles_; }
  // By a message that takes `project` and `reason`. People who make and remove checkouts every day have many.
  void tell_of_obstacles(std::string_view message) const;

 private:
  ServerClient& server_;
  const Invocation& invocation_;
  const KnownCheckouts known_;
  std::vector<workstreams::Placed> workstreams_;
  std::map<std::string, bool> is_usable_;  // by project and directory
  std::set<std::string> usable_directories_;
  std::vector<Obstacle> obstacles_;
};

}  // namespace orvane::cli
