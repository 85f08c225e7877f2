// What keeps orvane from working on this machine, and what to type against it. Looking changes
// nothing and takes less than a second: whatever needs longer counts as unknown.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "auth/identity.h"
#include "cli/invocation.h"

namespace orvane::cli {

struct Finding {
  // A hint is for those who expected something else: an agent that is not connected, for example.
  enum class Weight { problem, hint };

  std::string name;  // for programs, and stays: "server-silent"
  Weight weight;
  std::string text;
  std::string advice;   // a command, where one mends it
  std::string agent{};  // that it is about

  void print() const;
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

struct Diagnosis {
  std::string server;  // that this machine is configured for
  bool server_answers = false;
  std::optional<Identity> identity;  // who we are to it
  std::size_t waiting_events = 0;
  std::optional<std::uint64_t> oldest_event_ms;  // when the first of them was made
  std::vector<std::string> connected;            // agents that report to orvane
  std::vector<Finding> findings;                 // problems first
};

Diagnosis diagnose(const Invocation& invocation);

}  // namespace orvane::cli
