// What `orvane setup` will do. People see it before anything changes.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "cli/agents/presence.h"
#include "cli/line/invocation.h"
#include "cli/server/user_service.h"

namespace orvane::cli {

struct PlannedAgent {
  const agents::Agent* agent;
  std::optional<agents::FoundAgent> found;  // nothing where its user has named it
  // The marketplace plugin brings hooks, MCP tools and skills.
  bool has_plugin = false;

  bool gets_tools() const;  // as an entry among its MCP servers
};

struct SetupPlan {
  std::filesystem::path data_dir;
  std::filesystem::path config_file;
  bool is_new = false;  // there is neither a configuration nor a memory yet

  struct Service {
    UserService manager;
    std::string unit;
    // That of a server which somebody has started by hand on the same data: the service takes over.
    std::optional<std::string> process{};
  };
  std::optional<Service> service;
  std::string why_no_service;    // else
  bool is_server_there = false;  // it answers already

  std::vector<PlannedAgent> agents;

  std::vector<std::string_view> other_agents() const;
  void print(const Invocation& invocation) const;
};

// What an agent is asked first, to see that it works.
constexpr std::string_view first_question = "What do you remember about this project?";

struct SetupChoice {
  std::vector<agents::HookAgent> agents;  // none: those that this machine has
  bool no_service = false;
};
SetupPlan plan_setup(const SetupChoice& choice, const Invocation& invocation);

// Programs read it too, so its members stay.
json::Value to_json(const SetupPlan& plan);

}  // namespace orvane::cli
