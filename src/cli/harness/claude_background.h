// Claude Code lets sessions go on without a terminal, and refuses to resume one meanwhile.
#pragma once

#include <optional>
#include <string>

#include "cli/harness/plain_word.h"
#include "cli/transcripts/local_sessions.h"

namespace orvane::cli {

// Into which session its user has sent the conversation then, if nothing was said in this one since. That one has no
// transcript before somebody says something there.
std::optional<PlainWord> continued_in_background(const transcripts::LocalSession& session);

// Whether it has ever worked there.
bool has_left_terminal(const transcripts::LocalSession& session);

// The name by which `claude attach` opens the session; nothing where it does not run there. Asking takes half a second.
// `directory`: where it works; `program`: Claude Code's.
std::optional<PlainWord> find_in_background(const PlainWord& session, const std::string& directory, const std::string& program);

}  // namespace orvane::cli
