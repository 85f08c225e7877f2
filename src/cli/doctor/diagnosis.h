// What keeps orvane from working on this machine, and what to type against it. Looking changes
// nothing and takes less than a second: whatever needs longer counts as unknown.
#pragma once

#include <cstdint>
#include <cstdio>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "auth/identity.h"
#include "cli/agents/installed_plugin.h"
#include "cli/doctor/local_sessions.h"
#include "cli/invocation.h"
#include "core/agent_kind.h"

namespace orvane::cli {

struct Finding {
  // A hint is for those who expected something else: an agent that is not connected, for example.
  enum class Weight { problem, hint };

  std::string name;  // for programs, and stays: "server-silent"
  Weight weight;
  std::string text;
  std::string advice;   // a command, where one mends it
  std::string agent{};  // that it is about

  void print(std::FILE* stream = stdout) const;
};
json::Value to_json(const std::vector<Finding>& findings);

// Texts are the messages cli-doctor-<name> and cli-doctor-<name>-fix, with the same arguments.
class Findings {
 public:
  // `own_command` stands in the advice, as $orvane.
  Findings(const Localizer& localizer, std::string own_command)
      : localizer_(localizer), own_command_(std::move(own_command)) {}

  void add(Finding::Weight weight, std::string_view name, const fluent::Arguments& arguments = {},
           std::string_view agent = {});
  void problem(std::string_view name, const fluent::Arguments& arguments = {}) {
    add(Finding::Weight::problem, name, arguments);
  }
  void hint(std::string_view name, const fluent::Arguments& arguments = {}) {
    add(Finding::Weight::hint, name, arguments);
  }

  std::vector<Finding> all;  // each text once

 private:
  const Localizer localizer_;
  const std::string own_command_;
};

// About which project, where it is not that of the working directory.
struct CoverageQuestion {
  std::optional<std::string> workspace{};
  std::optional<std::string> project{};
  std::uint32_t since_days = 30;  // a session is recent; 0: each is
};

// Sessions that agents keep in their own files for the working directory, and those that the server
// knows of its project.
struct Coverage {
  struct Row {
    AgentKind agent;
    LocalSessions local{};
    std::optional<std::uint64_t> captured{};  // nothing where the server does not say it
    std::optional<bool> is_uncaptured{};  // it worked here recently, and the server knows nothing
  };

  std::string workspace;
  std::string project;
  std::uint32_t since_days = 0;
  std::optional<std::string> problem{};  // why the server's counts are missing
  std::vector<Row> rows{};               // what is uncaptured first
};

// A folder with what an agent notes for itself.
struct NativeMemory {
  // What becomes of a file there that the agent reads: the memory sees it, or not, or only its
  // name.
  enum class Status { not_excluded, excluded, metadata_only, marker_invalid };

  AgentKind agent;
  std::filesystem::path path;
  std::uint64_t file_count = 0;
  Status status;
};
const record::Names& names_of(NativeMemory::Status);

struct Diagnosis {
  std::string server;  // that this machine is configured for
  bool server_answers = false;
  std::optional<Identity> identity;  // who we are to it
  std::size_t waiting_events = 0;
  std::optional<std::uint64_t> oldest_event_ms{};  // when the first of them was made
  Coverage coverage{};
  std::vector<NativeMemory> native_memories{};
  std::vector<agents::InstalledPlugin> plugins{};
  std::vector<std::string> connected{};  // agents that report to orvane
  std::vector<Finding> findings{};       // problems first
};

Diagnosis diagnose(const Invocation& invocation, const CoverageQuestion& question = {});

}  // namespace orvane::cli
