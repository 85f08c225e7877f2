/*
 * Puts questions on standard error and turns the typed lines into decisions. `ask` is the one
 * place that reads input; the others build on its difference between an empty line, which is an
 * answer, and no line at all. What an empty or unclear answer means is decided by each caller.
 */
#include "cli/workstreams/questions.h"

#include <algorithm>
#include <chrono>
#include <fmt/format.h>
#include <iostream>

#include "base/paint.h"
#include "base/terminal.h"
#include "base/text.h"
#include "core/language.h"

namespace orvane::cli {

// Standard output isn't tested, so it can be redirected while somebody still answers.
bool can_ask() { return is_terminal(stdin) && is_terminal(stderr); }

std::optional<std::string> ask(std::string_view question, const Invocation& invocation) {
  std::fputs((invocation.localizer.text(question) + " ").c_str(), stderr);
  std::string line;
  if (std::getline(std::cin, line)) return std::string(text::trim(line));
  // At the end of input nobody has pressed Enter, so the cursor still stands behind the question.
  std::fputs("\n", stderr);
  return std::nullopt;
}

bool agree_to_trust(bool offers_jail, const Invocation& invocation) {
  const auto says = [](std::string_view answer, language::Meaning meaning) {
    return language::words(meaning).contains(SpokenText(answer).words());
  };
  const auto refuse = [&] { throw std::runtime_error(invocation.localizer.text("cli-run-yolo-refused")); };
  const Paint painted(use_colour(is_terminal(stderr), invocation.env));
  std::fputs(fmt::format("{}\n{}\n", painted(Paint::yellow, invocation.localizer.text("cli-run-yolo-warning")),
                         painted(Paint::quiet, invocation.localizer.text("cli-run-yolo-dangers")))
                 .c_str(),
             stderr);
  // What is unclear is no agreement.
  const auto agreed = ask("cli-run-yolo-proceed", invocation);
  // Enter alone agrees. No answer, or one that isn't among the words for agreement, throws.
  if (!agreed || !(agreed->empty() || says(*agreed, language::Meaning::agreed))) refuse();
  if (!offers_jail) return false;
  const auto answer = ask("cli-run-yolo-jail", invocation);
  if (!answer) refuse();
  // This leans the other way: only a clear refusal does without the sandbox, and an unclear answer
  // gets it.
  return !says(*answer, language::Meaning::refused);
}

std::string age_of(const transcripts::LocalSession& session, const Invocation& invocation) {
  const auto age =
      std::chrono::duration_cast<std::chrono::seconds>(std::filesystem::file_time_type::clock::now() - session.changed);
  // A file time ahead of the clock would give a negative age; it is told as 0 seconds.
  return invocation.localizer.elapsed(std::max<std::int64_t>(age.count(), 0));
}

// `sessions` must not be empty, since Enter takes its first entry. `0`, `n` and `new` mean a new
// one, as does the end of input; something else is asked again. The id is shortened only for
// display and returned whole.
std::optional<std::string> ask_for_session(const Harness& harness, const std::string& workstream,
                                           const std::vector<transcripts::LocalSession>& sessions,
                                           const Invocation& invocation) {
  const std::string name(harness.name);
  invocation.note("cli-run-sessions-heading", {{"harness", name}, {"workstream", workstream}});
  for (std::size_t i = 0; i < sessions.size(); ++i)
    invocation.note("cli-run-sessions-entry", {{"number", i + 1},
                                               {"session", text::shortened_to_characters(sessions[i].id, 64)},
                                               {"age", age_of(sessions[i], invocation)}});
  invocation.note("cli-run-sessions-new", {{"harness", name}});
  while (const auto answer = ask("cli-run-sessions-prompt", invocation)) {
    if (answer->empty()) return sessions.front().id;
    const std::string word = text::ascii_lower(*answer);
    if (word == "0" || word == "n" || word == "new") return std::nullopt;
    if (const auto choice = text::read_choice(word, sessions.size())) return sessions[*choice].id;
    invocation.note("cli-run-sessions-invalid", {{"count", sessions.size()}});
  }
  return std::nullopt;
}

}  // namespace orvane::cli
