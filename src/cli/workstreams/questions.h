// Questions on the terminal. They stand on standard error, and Ctrl-C ends the program as ever.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "cli/harness/harnesses.h"
#include "cli/line/invocation.h"
#include "cli/transcripts/local_sessions.h"

namespace orvane::cli {

// Whether somebody is there to answer.
bool can_ask();

// The answer without blanks around it. Nothing when no more comes.
std::optional<std::string> ask(std::string_view question, const Invocation& invocation);
// Before an agent starts that asks for nothing: throws unless the user agrees. Returns whether they would rather have it
// in a sandbox, where `offers_jail`.
bool agree_to_trust(bool offers_jail, const Invocation& invocation);

// Since somebody has worked in it: "5 minutes ago".
std::string age_of(const transcripts::LocalSession& session, const Invocation& invocation);

// With which of the agent's earlier conversations the user wants to go on; nothing for a new one.
std::optional<std::string> ask_for_session(const Harness& harness, const std::string& workstream,
                                           const std::vector<transcripts::LocalSession>& sessions,
                                           const Invocation& invocation);

}  // namespace orvane::cli
