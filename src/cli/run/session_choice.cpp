#include "cli/run/session_choice.h"

#include <algorithm>

#include "cli/run/questions.h"
#include "cli/transcripts/local_sessions.h"
#include "core/clean_text.h"

namespace orvane::cli {
namespace {

using namespace std::chrono_literals;

std::optional<EarlierSession> linked_session(const Launch& launch, const Harness& harness,
                                             const managed_runs::Started& started, const ProcessEnv& env) {
  // What a server says goes into a command line.
  const std::string& session = *started.native_session_id;
  if (session.starts_with('-')) return std::nullopt;
  check_native_session_id(Sanitizer(), session);
  const auto found = transcripts::find_local_session(harness.agent, session, launch.directory, env);
  if (!found || !can_resume(harness, *found, launch.directory)) return std::nullopt;
  return EarlierSession{session, started.source_cursor};
}

std::optional<EarlierSession> chosen_session(const Launch& launch, const Harness& harness,
                                             const std::string& workstream, const Invocation& invocation) {
  constexpr std::size_t most = 8;
  auto sessions =
      transcripts::find_local_sessions(launch.directory, std::chrono::steady_clock::now() + 2s, invocation.env);
  std::erase_if(sessions, [&](const transcripts::LocalSession& each) {
    return each.agent != harness.agent || !can_resume(harness, each, launch.directory);
  });
  if (sessions.empty()) return std::nullopt;
  sessions.resize(std::min(sessions.size(), most));
  auto session = ask_for_session(harness, workstream, sessions, invocation);
  return session ? std::optional(EarlierSession{std::move(*session)}) : std::nullopt;
}

}  // namespace

std::optional<EarlierSession> session_to_resume(const Launch& launch, const Harness& harness,
                                                const managed_runs::Started& started, const Invocation& invocation) {
  if (chooses_session(harness, launch.arguments)) return std::nullopt;
  if (started.native_session_id) return linked_session(launch, harness, started, invocation.env);
  const bool may_choose = launch.harness && !launch.fresh && !launch.new_workstream && !started.previous_native_session;
  if (!may_choose || !can_ask() || !is_conversation(harness, launch.arguments)) return std::nullopt;
  return chosen_session(launch, harness, started.workstream_name, invocation);
}

}  // namespace orvane::cli
