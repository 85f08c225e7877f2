/*
 * Gives each byte of a prompt a voice, judged by the marks that programs leave. A prompt that
 * begins like a program's own is marked as a whole. Otherwise what stands before the request is
 * marked first, then delimited parts, files and elements. All steps write to the same array in
 * `Marks`, and most skip a match whose first byte is already taken, so their order decides which
 * voice wins. take() moves the array out and must come last.
 */
#include "core/program_texts.h"

#include <algorithm>
#include <fmt/format.h>
#include <re2/re2.h>

#include "base/text.h"
#include "core/prompts.h"
#include "core/untrusted_history.h"

namespace orvane {
namespace {

std::string_view without_leading_blanks(std::string_view text) {
  const std::string_view words = text::trim(text);
  // The trimmed view points into `text`, so the distance between the two is the number of leading
  // blanks. Trailing ones stay, which keeps the result a suffix of the input.
  return words.empty() ? words : text.substr(static_cast<std::size_t>(words.data() - text.data()));
}

bool is_all(std::string_view text, std::string_view others, bool takes_letters = true) {
  // Empty text is refused, so "[] user:" is no transcript line and "The <>" names no plugin.
  return !text.empty() && std::ranges::all_of(text, [&](char c) {
    const bool is_letter = (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
    return (c >= '0' && c <= '9') || (takes_letters && is_letter) || others.find(c) != others.npos;
  });
}

// "[12] user: run the tests"
bool is_transcript_line(std::string_view text) {
  constexpr std::string_view speakers[] = {
      "user:", "assistant:", "developer:", "system:", "tool exec call:", "tool exec result:"};
  const std::size_t end = text.find("] ");
  // In "[12] user: run", `end` is 3: the digits are the 2 bytes from 1, and the speaker begins at
  // 5. The test for '[' comes first, so `end` is at least 1 and `end - 1` can't wrap.
  return text.starts_with('[') && end != text.npos && is_all(text.substr(1, end - 1), "", false) &&
         std::ranges::any_of(speakers, [&](std::string_view speaker) {
           return text.substr(end + 2).starts_with(speaker);
         });
}

// "The <linter-bot> plugin sent a message:"
bool is_of_plugin(std::string_view text) {
  constexpr std::string_view beginning = "The <";
  constexpr std::string_view rest = " plugin sent a message:";
  constexpr std::size_t longest_name = 64;
  const std::size_t end = text.find('>');
  // Once the beginning matches, the first '>' must lie behind it, so the length of the name can't
  // go below zero.
  if (!text.starts_with(beginning) || end == text.npos) return false;
  const std::string_view name = text.substr(beginning.size(), end - beginning.size());
  text.remove_prefix(end + 1);
  if (name.size() > longest_name || !is_all(name, "-./_") || !text.starts_with(rest)) return false;
  text.remove_prefix(rest.size());
  // The line must end here; words behind the colon on the same line make it no plugin's message.
  return text.empty() || text.starts_with('\n') || text.starts_with("\r\n");
}

// An application's brief for one of its side sessions, or a request that it made by itself.
bool is_of_application(std::string_view text) {
  const auto has = [&](std::string_view words) { return text.find(words) != text.npos; };
  if (has("Shared notes folder for this group of sessions") &&
      (has("side-session-notes/") || has("side-session-notes\\")))
    return true;
  return text.starts_with("This is an app-generated request") &&
         text.substr(0, text.find('\n')).find("The user did not write this message.") != text.npos;
}

// What stands behind the quoted note of another agent and an empty line. Nothing where there is
// none.
std::optional<std::string_view> behind_note(std::string_view text) {
  constexpr std::string_view header = "Here is a note offered by a side agent:";
  text = without_leading_blanks(text);
  if (!text.starts_with(header)) return std::nullopt;
  text.remove_prefix(header.size());
  if (!text.empty() && text[0] != '\r' && text[0] != '\n') return std::nullopt;
  // Stops at the line feed rather than behind it. The first round of the loop thus sees a blank
  // line, which is harmless as nothing is quoted yet.
  text.remove_prefix(std::min(text.find('\n'), text.size()));
  bool is_quoted = false, has_gap = false;
  // For "> a", an empty line and "Do it", the result is "Do it". An unquoted line directly below
  // the quotation gives nothing, while behind the gap even a line with '>' belongs to the rest.
  while (!text.empty()) {
    const std::string_view line = text.substr(0, text.find('\n'));
    if (text::is_blank(line))
      has_gap = is_quoted;
    else if (is_quoted && has_gap)
      return text;
    else if (!line.starts_with('>'))
      return std::nullopt;
    else
      is_quoted = true;
    text.remove_prefix(std::min(line.size() + 1, text.size()));
  }
  // The text ran out behind the quotation: the note is all there is, and the rest is empty, which
  // differs from no note.
  return is_quoted ? std::optional(text) : std::nullopt;
}

// Editors put what is open there before the request.
std::string_view behind_editor_context(std::string_view text) {
  constexpr std::string_view heading = "# Context from my IDE setup", request = "\n## My request";
  if (!without_leading_blanks(text).starts_with(heading)) return text;
  // The last heading counts, as an open file may hold the same words. The search for the line's
  // end starts at `at + 1` because `at` is itself a line feed. Without a request the result is
  // empty, so the caller marks everything.
  const std::size_t at = text.rfind(request);
  const std::size_t line = at == text.npos ? at : text.find('\n', at + 1);
  return line == text.npos ? std::string_view() : text.substr(line + 1);
}

class Marks {
 public:
  explicit Marks(std::string_view prompt) : prompt_(prompt), voices_(prompt.size(), Voice::typed) {}

  std::vector<Voice> take() { return std::move(voices_); }

  void mark(std::size_t begin, std::size_t end, Voice voice = Voice::program) {
    // Overwrites whatever voice was there; callers that must respect earlier marks ask is_free()
    // first.
    std::fill(voices_.begin() + static_cast<std::ptrdiff_t>(begin), voices_.begin() + static_cast<std::ptrdiff_t>(end), voice);
  }
  bool is_free(std::size_t at) const { return voices_[at] == Voice::typed; }

  // One that never ends takes the rest along: nobody's words are better than those of others.
  void mark_parts(std::string_view begins, std::string_view ends, Voice voice = Voice::program) {
    for (std::size_t at = 0; (at = prompt_.find(begins, at)) != prompt_.npos;) {
      const std::size_t close = prompt_.find(ends, at + begins.size());
      const std::size_t end = close == prompt_.npos ? prompt_.size() : close + ends.size();
      // Only the first byte is tested. A part that begins inside a marked one is passed over, up
      // to its end.
      if (is_free(at)) mark(at, end, voice);
      at = end;
    }
  }

  // From the first one to the last: what a file holds may look like its end.
  void mark_files() {
    // The group leaves out the line feed before the first tag, so that byte keeps its voice.
    // `(?s)` lets the greedy `.*` run across lines.
    static const re2::RE2 files(R"re((?s)(?:^|\n)([ \t]*<context ref=".*</context>[ \t\r]*(?:\n|$)))re");
    re2::StringPiece found;
    if (!re2::RE2::PartialMatch(prompt_, files, &found)) return;
    const std::size_t begin = static_cast<std::size_t>(found.data() - prompt_.data());
    mark(begin, begin + found.size());
  }

  // "<system-reminder>...</system-reminder>", "<file path="README.md">...</file>", wherever they stand. One that never ends was
  // cut off, if it has attributes, or begins a line with a name like a program's. "Vec<u8>" and "deploy <branch-name>" are
  // just words.
  void mark_elements() {
    static const re2::RE2 opening(R"(<([A-Za-z][A-Za-z0-9_-]*)(\s[^<>]*)?>)");
    re2::StringPiece found[3];
    for (std::size_t at = 0; opening.Match(prompt_, at, prompt_.size(), re2::RE2::UNANCHORED, found, 3);) {
      const std::string_view name(found[1].data(), found[1].size());
      const std::size_t begin = static_cast<std::size_t>(found[0].data() - prompt_.data());
      // Moved on before the checks below, so that each `continue` resumes behind this tag.
      at = begin + found[0].size();
      if (!is_free(begin)) continue;
      const Voice voice = name == "pasted_content" ? Voice::pasted : Voice::program;
      if (!found[0].ends_with("/>")) {
        const std::size_t close = end_of_element(name, {found[2].data(), found[2].size()}, at);
        const std::string_view before = prompt_.substr(0, begin);
        // On the first line rfind() gives npos, and adding 1 wraps to 0, the start of the prompt.
        const bool is_alone = text::is_blank(before.substr(before.rfind('\n') + 1));
        const bool was_cut_off = found[2].find('=') != re2::StringPiece::npos ||
                                 (is_alone && name.find_first_of("-_") != name.npos);
        if (close == prompt_.npos && !was_cut_off) continue;
        // An element that was cut off has npos as its end, which becomes the end of the prompt.
        at = std::min(close, prompt_.size());
      }
      mark(begin, at, voice);
    }
  }

 private:
  // Some agents repeat the attributes there. Else the last one counts: what a file holds may look like its end.
  std::size_t end_of_element(std::string_view name, std::string_view attributes, std::size_t at) const {
    // Without attributes both strings are equal, so the first end tag behind `at` counts. The last
    // one is only sought for an element whose attributes are not repeated.
    const std::string own = fmt::format("</{}{}>", name, attributes), any = fmt::format("</{}>", name);
    if (const std::size_t close = prompt_.find(own, at); close != prompt_.npos) return close + own.size();
    const std::size_t last = prompt_.rfind(any);
    return last == prompt_.npos || last < at ? prompt_.npos : last + any.size();
  }

  const std::string_view prompt_;
  std::vector<Voice> voices_;
};

}  // namespace

std::vector<Voice> mark_program_texts(std::string_view prompt) {
  constexpr std::string_view of_skill = "Base directory for this skill: ", of_hook = "Stop hook feedback:";
  Marks marks(prompt);
  const std::string_view text = without_leading_blanks(prompt);
  if (is_injected_prompt(text) || is_codex_internal_prompt(text) || is_agents_md_preamble(text) ||
      text.starts_with(">>> TRANSCRIPT START") || is_transcript_line(text) || is_of_plugin(text) ||
      is_of_application(text) || text.starts_with(of_skill) || text.starts_with(of_hook) ||
      (starts_with_markup_tag(text) && !text.starts_with("<pasted_content"))) {
    marks.mark(0, prompt.size());
    return marks.take();
  }
  const std::string_view rest = behind_editor_context(behind_note(prompt).value_or(prompt));
  // `rest` is a suffix of the prompt, so the difference in size is exactly what precedes the
  // request.
  marks.mark(0, prompt.size() - rest.size());
  marks.mark_parts("<!-- orvane:start -->", "<!-- orvane:end -->");
  marks.mark_parts(history_begins, history_ends);
  marks.mark_parts(message_begins, message_ends);
  marks.mark_parts("\n--- Content from referenced files ---", "\n--- End of content ---");
  // Must follow the "orvane:start" blocks, which open with the same "<!--". The other way round,
  // their first byte would be taken and the text inside them would stay typed.
  marks.mark_parts("<!--", "-->", Voice::pasted);
  marks.mark_files();
  marks.mark_elements();
  return marks.take();
}

}  // namespace orvane
