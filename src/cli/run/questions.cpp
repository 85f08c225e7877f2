/*
 * Puts questions to the user on stderr and reads the answers from stdin, a line at a time. An
 * empty line and the end of input are kept apart throughout: the first takes the default, the
 * second declines.
 */
#include "cli/run/questions.h"

#include <algorithm>
#include <charconv>
#include <chrono>
#include <iostream>

#include "base/terminal.h"
#include "base/text.h"

namespace orvane::cli {

bool can_ask() { return is_terminal(stdin) && is_terminal(stderr); }

std::optional<std::string> ask(std::string_view question, const Invocation& invocation) {
  std::fputs((invocation.localizer.text(question) + " ").c_str(), stderr);
  std::string line;
  if (std::getline(std::cin, line)) return std::string(text::trim(line));
  std::fputs("\n", stderr);
  return std::nullopt;
}

// Whatever is not one of these words agrees, an empty line included. Only the end of input counts
// as a no without being typed.
bool is_agreed(std::string_view question, const Invocation& invocation) {
  const auto answer = ask(question, invocation);
  if (!answer) return false;
  const std::string word = text::lower(*answer);
  return word != "n" && word != "no" && word != "nao" && word != "não";
}

// From the number shown to an index: of 3 entries, "1" gives 0 and "3" gives 2, while "", "0",
// "4", "2x" and a number too large for the type give nothing.
std::optional<std::size_t> read_choice(std::string_view answer, std::size_t entries) {
  std::size_t number = 0;
  const char* const end = answer.data() + answer.size();
  const auto [read_until, error] = std::from_chars(answer.data(), end, number);
  const bool is_there = error == std::errc() && read_until == end && number >= 1 && number <= entries;
  return is_there ? std::optional(number - 1) : std::nullopt;
}

// There has to be at least one session, since an empty answer takes the first. Nothing returned
// means a new session.
std::optional<std::string> ask_for_session(const Harness& harness, const std::string& workstream,
                                           const std::vector<transcripts::LocalSession>& sessions,
                                           const Invocation& invocation) {
  const std::string name(harness.name);
  invocation.note("cli-run-sessions-heading", {{"harness", name}, {"workstream", workstream}});
  for (std::size_t i = 0; i < sessions.size(); ++i) {
    // A file time that lies ahead of the clock would give a negative age, which is shown as 0
    // below.
    const auto age = std::chrono::duration_cast<std::chrono::seconds>(std::filesystem::file_time_type::clock::now() -
                                                                      sessions[i].changed);
    invocation.note("cli-run-sessions-entry",
                    {{"number", i + 1},
                     {"session", text::shortened_to_characters(sessions[i].id, 64)},
                     {"age", invocation.localizer.elapsed(std::max<std::int64_t>(age.count(), 0))}});
  }
  invocation.note("cli-run-sessions-new", {{"harness", name}});
  // An answer that makes no sense is asked for again, so the loop ends by a valid one or by the
  // end of input.
  while (const auto answer = ask("cli-run-sessions-prompt", invocation)) {
    if (answer->empty()) return sessions.front().id;
    const std::string word = text::ascii_lower(*answer);
    if (word == "0" || word == "n" || word == "new") return std::nullopt;
    if (const auto choice = read_choice(word, sessions.size())) return sessions[*choice].id;
    invocation.note("cli-run-sessions-invalid", {{"count", sessions.size()}});
  }
  return std::nullopt;
}

}  // namespace orvane::cli
