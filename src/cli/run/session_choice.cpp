/*
 * Decides which earlier session of the agent a launch goes on with; nothing returned means that it
 * starts without one from here. A session that the server has linked to the workstream is settled
 * first and alone. Without a link, the sessions kept on this machine are filtered down to those of
 * the same project that the agent can resume, and then either the first is taken or the user picks
 * one. Much of the rest explains to the user why a session was moved, is gone or lies in another
 * store.
 */
#include "cli/run/session_choice.h"

#include <algorithm>
#include <map>
#include <tuple>

#include "base/text.h"
#include "cli/agents/table.h"
#include "cli/checkout/event_project.h"
#include "cli/harness/claude_background.h"
#include "cli/harness/kiro.h"
#include "cli/harness/session_stores.h"
#include "cli/transcripts/local_sessions.h"
#include "cli/transcripts/reading.h"
#include "cli/workstreams/questions.h"
#include "core/clean_text.h"

namespace orvane::cli {
namespace {

using namespace std::chrono_literals;
using transcripts::LocalSession;

// Holds references to the arguments of session_to_resume, so it must not outlive that call.
class Choice {
 public:
  Choice(const Launch& launch, const Harness& harness, const managed_runs::Started& started, const std::string& server,
         const Invocation& invocation)
      : launch_(launch), harness_(harness), started_(started), server_(server), invocation_(invocation),
        name_(harness.name), store_(transcripts::store_of(harness.agent, invocation.env)) {}

  // The order matters: a session chosen in the agent's own arguments wins over everything, and a
  // linked one is looked at before the launch's wish for a fresh start. Once there is a link, no
  // other session is taken in its place.
  std::optional<EarlierSession> session() {
    if (chooses_session(harness_, launch_.arguments)) return std::nullopt;
    if (started_.native_session_id) return linked();
    if (launch_.fresh)
      invocation_.note("cli-run-fresh", {{"harness", name_}, {"workstream", started_.workstream_name}});
    if (launch_.fresh || launch_.new_workstream || !started_.may_adopt_existing_session || is_elsewhere())
      return std::nullopt;
    // With no harness named, the newest is taken without a question. With one named, the user is
    // asked, and where that can't be done nothing is resumed.
    if (!launch_.harness) return newest();
    return can_ask() && is_conversation(harness_, launch_.arguments) ? chosen() : std::nullopt;
  }

 private:
  std::optional<EarlierSession> linked() {
    // What a server says goes into a command line.
    const std::string& id = *started_.native_session_id;
    check_native_session_id(Sanitizer(), id);
    const auto word = PlainWord::of(id);
    if (word && harness_.agent == AgentKind::kiro_cli)
      if (const auto session = find_kiro_session(id, launch_.arguments, invocation_)) {
        if (session->is_at_home) invocation_.note("cli-run-kiro-at-home");
        return EarlierSession{.id = *word,
                              .source_cursor = started_.source_cursor,
                              .option = session->option,
                              .misleading_variable = session->is_at_home ? "KIRO_HOME" : ""};
      }
    // Kiro's sessions were looked up above, and an id that is no plain word can't be passed on, so
    // both count as not found here.
    if (const auto session = !word || harness_.agent == AgentKind::kiro_cli ? std::nullopt : find(id)) {
      if (!can_resume(harness_, *session, launch_.directory)) return std::nullopt;
      EarlierSession earlier{*word, started_.source_cursor};
      return harness_.agent == AgentKind::claude_code ? followed(std::move(earlier), *session) : earlier;
    }
    // Comes before the check of the store, so that a session known to be empty causes neither an
    // error nor a note.
    if (started_.is_session_empty) return std::nullopt;
    // Throws if the session was last seen in another store, and so has to come before the note
    // that says it is gone.
    check_store(id);
    if (!started_.source_cursor) return std::nullopt;  // nothing was ever said there, and some agents keep no such session
    invocation_.note("cli-run-session-gone", {{"harness", name_},
                                              {"session", shown(id)},
                                              {"workstream", started_.workstream_name}});
    if (launch_.harness && is_conversation(harness_, launch_.arguments)) tell_newest();
    return std::nullopt;
  }

  std::optional<LocalSession> find(const std::string& id) const {
    return transcripts::find_local_session(harness_.agent, id, store_, launch_.directory);
  }

  // Its user may have sent the conversation into the background, and that again, while nobody looked.
  EarlierSession followed(EarlierSession earlier, LocalSession session) const {
    const std::string program = program_of(harness_, launch_.program);
    const bool may_attach = is_conversation(harness_, launch_.arguments);
    // Follows the chain one session at a time: if A went on in B and B in C, two rounds reach C
    // and the third finds no next one. The bound also ends a chain that leads back to itself.
    for (int moves = 0; moves < 16; ++moves) {
      const auto next = continued_in_background(session);
      if (!next) break;
      auto moved = find(next->text());
      // The background is searched only if there is no local session of that id, and only for a
      // conversation, as nothing else can attach.
      auto handle = may_attach && !moved ? find_in_background(*next, session.directory, program) : std::nullopt;
      // The next one can't be reached in either way, so the last one that could be is kept.
      if (!moved && !handle) break;
      invocation_.note("cli-run-moved", {{"session", shown(earlier.id.text())}, {"next", shown(next->text())}});
      // The cursor is left out on purpose of the new value: it came with the linked id, not with
      // this one.
      earlier = {.id = *next, .in_background = std::move(handle)};
      // Known only by its handle, it has no local session from which to follow the chain further.
      if (!moved) break;
      session = std::move(*moved);
    }
    // The last of the chain may itself be running in the background, with no successor to point to
    // it.
    if (!earlier.in_background && has_left_terminal(session))
      earlier.in_background = find_in_background(earlier.id, session.directory, program);
    if (earlier.in_background && may_attach)
      invocation_.note("cli-run-attaches", {{"session", shown(earlier.id.text())}, {"handle", earlier.in_background->text()}});
    return earlier;
  }

  // One that lies elsewhere is not gone: its user has started the agent with another account this time.
  void check_store(const std::string& id) const {
    // No remembered store proves nothing, so only one that is known and different stops the
    // launch.
    const auto then = remembered_store(invocation_.config.data_dir, {server_, harness_.agent, id});
    if (!then || *then == store_) return;
    const auto& signs = agents::agent_of(harness_.agent).signs;
    // An agent without a known variable gets the message that names none.
    const std::string_view variable = signs ? signs->folder.variable : "";
    throw std::runtime_error(
        invocation_.localizer.text(variable.empty() ? "cli-run-other-environment" : "cli-run-other-store",
                                   {{"harness", name_},
                                    {"session", shown(id)},
                                    {"then", then->native()},
                                    {"now", store_.native()},
                                    {"variable", std::string(variable)}}));
  }

  void tell_newest() const {
    const auto sessions = here();
    if (sessions.empty()) return;
    const LocalSession& newest = sessions.front();
    // An id of more than 64 characters is shown cut and gets another message; the words of the
    // command hold it whole in both cases.
    const bool is_whole = shown(newest.id) == newest.id;
    std::string words;
    // Each word is quoted for the shell, so that the command can be typed as shown. The id is a
    // plain word, since here() drops those that are not.
    for (const std::string& word : with_session(harness_, {}, *PlainWord::of(newest.id)))
      words += (words.empty() ? "" : " ") + text::shell_quoted(word);
    invocation_.note(is_whole ? "cli-run-newest-session" : "cli-run-newest-long-session",
                     {{"harness", name_}, {"session", shown(newest.id)}, {"age", age_of(newest, invocation_)}, {"words", words}});
  }

  std::optional<EarlierSession> newest() const {
    auto sessions = here();
    // Nobody is asked: of those that came with the checkout, or out of a sandbox, only ours go on.
    const bool is_any_forged = transcripts::may_be_forged(invocation_.config.data_dir);
    // A session counts as ours if its store was remembered for this server. Where forging is
    // possible each one needs that, otherwise only those that lie in the checkout do.
    std::erase_if(sessions, [&](const LocalSession& each) {
      return (is_any_forged || is_in_checkout(each)) &&
             !remembered_store(invocation_.config.data_dir, {server_, each.agent, each.id});
    });
    if (sessions.empty()) {
      // Nothing is resumed, but the user can still do it by hand. This reads the sessions again,
      // as the list here has just been emptied.
      if (is_any_forged) tell_newest();
      return std::nullopt;
    }
    invocation_.note("cli-run-continues", {{"harness", name_}, {"session", shown(sessions.front().id)}});
    return EarlierSession{*PlainWord::of(sessions.front().id)};
  }

  std::optional<EarlierSession> chosen() const {
    constexpr std::size_t most = 8;
    auto sessions = here();
    // Has to come before the question, which takes the first session on an empty answer.
    if (sessions.empty()) return std::nullopt;
    // The smaller of the two sizes only ever cuts: 12 sessions become 8, and 3 stay 3.
    sessions.resize(std::min(sessions.size(), most));
    const auto session = ask_for_session(harness_, started_.workstream_name, sessions, invocation_);
    return session ? std::optional(EarlierSession{*PlainWord::of(*session)}) : std::nullopt;
  }

  // Its user has named another project than the one of the sessions here.
  bool is_elsewhere() const { return launch_.workspace || launch_.project || started_.resolved_project; }

  // With which the agent can be told to go on.
  std::vector<LocalSession> here() const {
    auto sessions = transcripts::find_local_sessions(harness_.agent, store_, launch_.directory,
                                                     std::chrono::steady_clock::now() + 2s);
    // A folder in the checkout may have a project of its own.
    const auto project_of = [&](const std::string& directory) {
      const EventProject found = find_event_project(directory, {}, invocation_.env);
      return std::tuple(found.workspace, found.project, found.identity);
    };
    // Many sessions can share a directory, so its project is looked up once and the verdict kept
    // for the others.
    std::map<std::string, bool> is_of_project;
    const auto own = project_of(launch_.directory);
    std::erase_if(sessions, [&](const LocalSession& each) {
      const auto [known, is_new] = is_of_project.try_emplace(each.directory);
      if (is_new) known->second = project_of(each.directory) == own;
      // Requiring a plain word here is what lets the callers use PlainWord::of on these ids
      // without a check. Sessions that the server lists as belonging elsewhere are dropped, so
      // that they are not taken into this workstream too.
      return !known->second || !PlainWord::of(each.id) || !can_resume(harness_, each, launch_.directory) ||
             std::ranges::count(started_.sessions_elsewhere, each.id) > 0;
    });
    return sessions;
  }

  // For messages only; lookups and the command line take the whole id.
  static std::string shown(const std::string& id) { return text::shortened_to_characters(id, 64); }

  const Launch& launch_;
  const Harness& harness_;
  const managed_runs::Started& started_;
  const std::string& server_;
  const Invocation& invocation_;
  const std::string name_;
  const std::filesystem::path store_;
};

}  // namespace

std::optional<EarlierSession> session_to_resume(const Launch& launch, const Harness& harness,
                                                const managed_runs::Started& started, const std::string& server,
                                                const Invocation& invocation) {
  return Choice(launch, harness, started, server, invocation).session();
}

}  // namespace orvane::cli
