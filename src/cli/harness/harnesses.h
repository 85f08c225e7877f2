// The agents that `orvane run` starts: a row for each with what its command line understands of sessions.
#pragma once

#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/process_env.h"
#include "cli/agents/table.h"
#include "cli/harness/plain_word.h"
#include "cli/line/invocation.h"
#include "cli/transcripts/local_sessions.h"
#include "core/agent_kind.h"

namespace orvane::cli {

// Lists have blanks between their words.
struct Harness {
  std::string_view name;  // as people type it
  std::string_view program;
  AgentKind agent;
  std::string_view install{};  // what to type to have it

  // Behind one of these commands its user talks with it. Our options stand there too, else in front of all others.
  std::string_view commands{};
  bool needs_command = false;  // it takes our options behind the first of them only
  // Options with a value of their own, that may stand before a command. Without them only the first word can be one.
  std::string_view values{};

  // Goes on with a session: words with its id in place of "{}". Where they are a command themselves, they follow the
  // options of the one before, right in front of the prompt.
  std::string_view resume;
  bool stays_in_folder = false;  // refuses that elsewhere, or works where the session began
  std::string_view directory_options{};  // with the first of these it works where it is told, and not there

  // By these the user chooses a session, or begins one.
  std::string_view choosing_options{};
  std::string_view choosing_words{};
  // With these the agent opens none, whatever else is said.
  std::string_view closed_options{};
  std::string_view closed_words{};
  // It answers once and ends: options or commands.
  std::string_view single{};

  // It asks nobody before it does something; not needed when one of the others is there.
  std::string_view trusting_option{};
  std::string_view trusting_options{};

  // Keeps it out of a background program, whose hooks know nothing of our run. Where there is one, the agent has left
  // this beside its sessions.
  std::string_view own_process_option{};
  std::string_view background_sign{};
  bool shares_commands = false;  // they go there too, and not only what is on the screen

  // Pairs of an option and the variable that says the same: where the agent keeps its things.
  std::string_view places{};
};

std::span<const Harness> harnesses();
// "claude, codex, ...": for people who have to name one.
std::string harness_names();
// Nothing for a name that is none. "claude-work" is a program of its user that starts Claude Code.
const Harness* find_harness(std::string_view name);

// Those whose programs are on PATH.
std::vector<const Harness*> installed_harnesses(const ProcessEnv& env);

// One of those above.
const Harness& harness_of(AgentKind agent);

// What to start: the agent's own program where `program` is empty, as in all that follows.
std::string program_of(const Harness& harness, const std::string& program);

// The row that says where its hooks and tools are set up: OpenCode's two versions have different ones.
const agents::Agent& settings_of(const Harness& harness, const std::string& program, const Invocation& invocation);

// Throws, and says how to get it, where the agent's program is not there.
void require_program(const Harness& harness, const std::string& program, const Invocation& invocation);


using Arguments = std::vector<std::string>;

// Whether the agent opens a session at all: not to tell its version.
bool opens_session(const Harness& harness, const Arguments& arguments);
bool chooses_session(const Harness& harness, const Arguments& arguments);
// Whether somebody sits in front of it.
bool is_conversation(const Harness& harness, const Arguments& arguments);
// What the arguments say of the agent's folders, as the variables that say the same: "NAME=value".
std::vector<std::string> places_in(const Harness& harness, const Arguments& arguments);

// Whether the agent goes on with the session when it is started in this directory.
bool can_resume(const Harness& harness, const transcripts::LocalSession& session, const std::filesystem::path& directory);

// Puts options of ours where the agent takes them; `session` stands in the place of "{}".
Arguments with_options(const Harness& harness, Arguments arguments, std::string_view options, std::string_view session = {});
Arguments with_session(const Harness& harness, Arguments arguments, const PlainWord& session);
// So that a session from elsewhere goes on here, unless the user says where.
Arguments in_directory(const Harness& harness, Arguments arguments, const std::filesystem::path& directory);
Arguments with_trust(const Harness& harness, Arguments arguments);
Arguments in_own_process(const Harness& harness, Arguments arguments, const agents::Agent& settings,
                         const ProcessEnv& env);

}  // namespace orvane::cli
