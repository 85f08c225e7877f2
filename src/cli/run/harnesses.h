// The agents that `orvane run` starts: a row for each with what its command line understands of sessions.
#pragma once

#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/process_env.h"
#include "core/agent_kind.h"

namespace orvane::cli {

// Lists have blanks between their words.
struct Harness {
  std::string_view name;  // as people type it
  std::string_view program;
  AgentKind agent;

  // Goes on with a session: words with its id in place of "{}". They stand before the user's own, but behind the first
  // of these if it is one of `commands`.
  std::string_view resume;
  std::string_view commands{};
  // Behind a command they stand right before the prompt: only these options have a value of their own.
  std::string_view command_values{};

  // By these the user chooses a session, or begins one.
  std::string_view choosing_options{};
  std::string_view choosing_words{};
  // With these the agent opens none, whatever else is said.
  std::string_view closed_options{};
  std::string_view closed_words{};
  // It answers once and ends.
  std::string_view single_options{};

  // It asks nobody before it does something; not needed when one of the others is there.
  std::string_view trusting_option{};
  std::string_view trusting_options{};

  // Keeps it out of a background program, whose hooks know nothing of our run. Where there is one, the agent has left
  // this beside its sessions.
  std::string_view own_process_option{};
  std::string_view background_sign{};
  bool shares_commands = false;  // they go there too, and not only what is on the screen
};

std::span<const Harness> harnesses();
// Nothing for a name that is none. "claude-work" is a program of its user that starts Claude Code.
const Harness* find_harness(std::string_view name);

// One of those above.
const Harness& harness_of(AgentKind agent);

using Arguments = std::vector<std::string>;

// Whether the agent opens a session at all: not to tell its version.
bool opens_session(const Harness& harness, const Arguments& arguments);
bool chooses_session(const Harness& harness, const Arguments& arguments);
// Whether somebody sits in front of it.
bool is_conversation(const Harness& harness, const Arguments& arguments);

Arguments with_session(const Harness& harness, Arguments arguments, std::string_view session);
Arguments with_trust(const Harness& harness, Arguments arguments);
Arguments in_own_process(const Harness& harness, Arguments arguments, const ProcessEnv& env);

}  // namespace orvane::cli
