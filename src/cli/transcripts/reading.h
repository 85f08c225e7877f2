// Reads the transcript of a session, whichever agent has written it.
#pragma once

#include "cli/transcripts/forms.h"
#include "cli/transcripts/local_sessions.h"

namespace orvane::cli::transcripts {

// Whether we know the form of its records.
bool is_readable(const LocalSession& session);
// An agent in a sandbox (cli/jail) writes its records beside those of all others, with whatever words it likes.
bool may_be_forged(const std::filesystem::path& data_dir);

// Whether its agent has written into it within the last minutes, and may go on.
bool is_at_work(const LocalSession& session);

// In its order. What the agent has said last is told once its turn is over: where nobody knows that, when it has been
// silent for long. Returns how many records could not be read. Throws when there is nothing to read from.
std::size_t read_session(const LocalSession& session, const Teller::Take& take, bool is_over);
inline std::size_t read_session(const LocalSession& session, const Teller::Take& take) {
  return read_session(session, take, !is_at_work(session));
}

}  // namespace orvane::cli::transcripts
