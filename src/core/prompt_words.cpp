#include "core/prompt_words.h"

#include <algorithm>
#include <re2/re2.h>

#include "base/text.h"
#include "core/code_fence.h"
#include "core/prompts.h"
#include "core/untrusted_history.h"

namespace orvane {
namespace {

std::string_view without_leading_blanks(std::string_view text) {
  const std::string_view words = text::trim(text);
  return words.empty() ? words : text.substr(static_cast<std::size_t>(words.data() - text.data()));
}

bool is_all(std::string_view text, std::string_view others, bool takes_letters = true) {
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
  if (!text.starts_with(beginning) || end == text.npos) return false;
  const std::string_view name = text.substr(beginning.size(), end - beginning.size());
  text.remove_prefix(end + 1);
  if (name.size() > longest_name || !is_all(name, "-./_") || !text.starts_with(rest)) return false;
  text.remove_prefix(rest.size());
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
  text.remove_prefix(std::min(text.find('\n'), text.size()));
  bool is_quoted = false, has_gap = false;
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
  return is_quoted ? std::optional(text) : std::nullopt;
}

// "<system-reminder>...</system-reminder>", "<file path="README.md">...</file>", wherever they
// stand. One that never ends was cut off, if it has attributes, or begins a line with a name like a
// program's. "Vec<u8>" and "deploy <branch-name>" are just words.
std::string without_elements(std::string_view text) {
  static const re2::RE2 opening(R"(<([A-Za-z][A-Za-z0-9_-]*)(\s[^<>]*)?>)");
  const auto was_cut_off = [](std::string_view before, std::string_view name,
                              std::string_view attributes) {
    const std::string_view line = before.substr(before.rfind('\n') + 1);
    return attributes.find('=') != attributes.npos ||
           (text::is_blank(line) && name.find_first_of("-_") != name.npos);
  };
  std::string rest;
  re2::StringPiece found[3];
  while (opening.Match(text, 0, text.size(), re2::RE2::UNANCHORED, found, 3)) {
    const std::string_view name(found[1].data(), found[1].size());
    const std::size_t begin = static_cast<std::size_t>(found[0].data() - text.data());
    const std::string_view behind = text.substr(begin + found[0].size());
    rest += text.substr(0, begin);
    const std::string end = "</" + std::string(name) + ">";
    const std::size_t close = behind.find(end);
    if (found[0].ends_with("/>")) {
      text = behind;
    } else if (close != behind.npos) {
      text = behind.substr(close + end.size());
    } else if (was_cut_off(rest, name, {found[2].data(), found[2].size()})) {
      return rest;
    } else {
      rest += text.substr(begin, found[0].size());
      text = behind;
    }
  }
  return rest.append(text);
}

// Editors put what is open there before the request.
std::string_view behind_editor_context(std::string_view text) {
  constexpr std::string_view heading = "# Context from my IDE setup", request = "\n## My request";
  if (!without_leading_blanks(text).starts_with(heading)) return text;
  const std::size_t at = text.rfind(request);
  const std::size_t line = at == text.npos ? at : text.find('\n', at + 1);
  return line == text.npos ? std::string_view() : text.substr(line + 1);
}

bool is_quoted(std::string_view line, CodeFence& fence) {
  const std::string_view words = text::trim(line);
  return fence.is_code(line) || line.starts_with("    ") || line.starts_with('\t') || words.starts_with('>') ||
         words.starts_with('|');
}

// Behind "The README says:" and "Translate this mail:" stands what somebody else says. Whoever writes "as I said:" goes on
// himself.
std::optional<std::size_t> begin_of_others_words(std::string_view text) {
  static const re2::RE2 leads_up(
      R"re((?i)(?:(\S+) (?:says?|said|writes?|wrote|reads|diz|disse|escreveu|escreve|sagt|sagte|schreibt|schrieb|steht))re"
      R"re(|^\W*(?:please |bitte )?(?:translate|summari[sz]e|proofread|rewrite|reword|rephrase|traduz|resum|reescrev|übersetz)re"
      R"re(|korrigier)\w*\b[^:]*):(?:\s|$))re");
  re2::StringPiece found[2];
  if (!leads_up.Match(text, 0, text.size(), re2::RE2::UNANCHORED, found, 2)) return std::nullopt;
  const std::string speaker = text::lower(found[1]);
  if (speaker == "i" || speaker == "eu" || speaker == "ich") return std::nullopt;
  return static_cast<std::size_t>(found[0].data() - text.data()) + found[0].size();
}

// What follows such a line has been pasted: "I get this error:", "Here is the contributing guide:".
bool announces_text(std::string_view line) {
  static const re2::RE2 announcement(
      R"re((?i)\b(?:errors?|output|logs?|traceback|e-?mail|mail|ticket|issue|article|guide|readme|erro|saída|fehler\w*|ausgabe))re"
      R"re(\s*:$)re");
  return re2::RE2::PartialMatch(line, announcement);
}

// Whoever writes a line of prose, and then the title of a document, has pasted that.
bool begins_document(std::string_view line, std::string_view words_before) {
  return line.starts_with("# ") && !text::is_blank(words_before) &&
         words_before.find("\n#") == words_before.npos && !words_before.starts_with('#');
}

// An apostrophe stands within a word, and prose in code has nothing but words.
std::string without_quoted_parts(std::string_view text) {
  static const re2::RE2 quotation(
      R"re(\B"(\S[^"]*)"|“([^”]*)”|„([^“”]*)[“”]|«([^»]*)»|\B'(\S.*?\S)'\B|`([\pL ,.']+)`)re");
  static const re2::RE2 order(
      R"((?i)^\W*(?:always|never|do not|don['’]t|sempre|nunca|immer|nie) )");
  constexpr std::ptrdiff_t most_in_name = 3;  // words
  std::string rest;
  re2::StringPiece found;
  while (quotation.Match(text, 0, text.size(), re2::RE2::UNANCHORED, &found, 1)) {
    const std::size_t begin = static_cast<std::size_t>(found.data() - text.data());
    const std::string words = text::collapse_white_space(found);
    const bool is_name =
        std::ranges::count(words, ' ') < most_in_name && !re2::RE2::PartialMatch(words, order);
    rest += text.substr(0, is_name ? begin + found.size() : begin);
    text.remove_prefix(begin + found.size());
  }
  return rest.append(text);
}

void add_sentence(std::vector<std::string>& sentences, std::string_view piece) {
  piece.remove_prefix(std::min(piece.find_first_not_of(" *-"), piece.size()));
  if (std::string sentence = text::collapse_white_space(piece); !sentence.empty())
    sentences.push_back(std::move(sentence));
}

std::string without_files(std::string_view text) {
  std::string rest;
  bool is_file = false;
  while (!text.empty()) {
    const std::string_view line = text.substr(0, text.find('\n'));
    const std::string_view whole = text.substr(0, line.size() + 1);
    const std::string_view words = text::trim(line);
    is_file |= words.starts_with("<context ref=\"");
    if (!is_file)
      rest += whole;
    else if (words.ends_with("</context>"))
      is_file = false;
    text.remove_prefix(whole.size());
  }
  return rest;
}

}  // namespace

std::optional<std::string> own_text(std::string_view prompt) {
  const std::string_view text = without_leading_blanks(prompt);
  if (is_injected_prompt(text) || is_codex_internal_prompt(text) || starts_with_markup_tag(text) ||
      is_agents_md_preamble(text) || text.starts_with(">>> TRANSCRIPT START") ||
      is_transcript_line(text) || is_of_plugin(text) || is_of_application(text))
    return std::nullopt;
  std::string words(behind_editor_context(behind_note(prompt).value_or(prompt)));
  words = without_parts(words, "<!-- orvane:start -->", "<!-- orvane:end -->");
  words = without_history(words);
  words = without_parts(words, message_begins, message_ends);
  return without_elements(without_files(words));
}

std::string own_words(std::string_view prompt) {
  const std::string text = without_parts(own_text(prompt).value_or(""), "<!--", "-->");
  std::string words;
  CodeFence fence;
  for (const std::string_view line : text::split(text, '\n')) {
    if (is_quoted(line, fence)) continue;
    if (begins_document(line, words)) break;
    const std::string_view said = text::trim(line);
    const std::size_t end = begin_of_others_words(said).value_or(said.npos);
    words.append(end < said.size() ? said.substr(0, end) : line).append("\n");
    if (end == said.size() || announces_text(said)) break;
  }
  // A quotation may have several sentences, on several lines.
  return without_quoted_parts(words);
}

std::vector<std::string> sentences_of(std::string_view text) {
  std::vector<std::string> sentences;
  CodeFence fence;
  for (const std::string_view line : text::split(text, '\n')) {
    if (is_quoted(line, fence)) continue;
    std::size_t begin = 0;
    for (std::size_t i = 0; i < line.size(); ++i) {
      std::string_view behind = line.substr(i + 1);
      const bool is_end = line[i] == '.' || line[i] == '!' || line[i] == ';';
      if (!is_end || (!behind.empty() && !text::is_white_space(text::next_code_point(behind))))
        continue;
      add_sentence(sentences, line.substr(begin, i + 1 - begin));
      begin = i + 1;
    }
    add_sentence(sentences, line.substr(begin));
  }
  return sentences;
}

bool leaves_open(std::string_view sentence) {
  static const re2::RE2 question(
      R"((?i)\?$|^(should|shall|must|do|did) (i|we)\b|^why\b[^?]*$|^(devo|devemos|será que)\b|^(soll|sollen|sollte|sollten|muss|müssen) (ich|wir)\b)"
      R"(|\b(not|don['’]?t) (think|believe|agree) (that |we|you|it|this|one)|\bnão acho que\b)");
  // "He says that we should never rebase", "according to the docs".
  static const re2::RE2 hearsay(
      R"((?i)\b(?:he|she|they|someone|somebody|some people) (?:says?|said|thinks?|claims?)\b|\baccording to the\b)"
      R"(|\bi(?: have|['’]ve)? (?:read|heard) (?:that|somewhere)\b|\bnot true that\b|\bsegundo (?:o|a)\b|\blaut (?:der|dem)\b)");
  return re2::RE2::PartialMatch(sentence, question) || re2::RE2::PartialMatch(sentence, hearsay);
}

std::string without_quotations(std::string_view sentence) {
  return without_quoted_parts(
      sentence.substr(0, begin_of_others_words(sentence).value_or(sentence.npos)));
}

}  // namespace orvane
