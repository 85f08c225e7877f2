/*
 * Reads secrets and whole inputs from standard input, writes to standard output, and makes texts
 * fit to be shown. Texts are decoded through text::next_code_point, so bytes that are no UTF-8
 * come out as U+FFFD wherever a text is rebuilt from its code points. TerminalWriter only appends
 * to report_; printing is left to its caller. When styled, its text() splits at line feeds and has
 * styled_line wrap, indent and colour each piece.
 */
#include "base/terminal.h"

#include <fmt/format.h>
#include <openssl/evp.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <cerrno>
#include <system_error>

#include "base/files.h"
#include "base/text.h"

namespace orvane {
namespace {

// Zero-width characters and those that turn the direction of writing. Joiners stay for the emoji.
bool is_hidden(char32_t c) {
  // U+200C and U+200D fall between the listed values and pass. U+2028 and U+2029 would break a
  // line.
  return c == 0x061C || c == 0x200B || c == 0x200E || c == 0x200F || (c >= 0x2028 && c <= 0x202E) ||
         (c >= 0x2060 && c <= 0x2069 && c != 0x2065) || c == 0xFEFF;
}

// Marks are tested first, so "e" with a separate U+0301 takes 1 + 0 columns. Sequences are not
// known here: two emoji joined by U+200D count 2 + 0 + 2.
std::size_t columns_of_letter(char32_t letter) {
  const auto c = static_cast<UChar32>(letter);
  if (U_MASK(u_charType(c)) & (U_GC_MN_MASK | U_GC_ME_MASK | U_GC_CF_MASK)) return 0;  // part of the one before
  const int shape = u_getIntPropertyValue(c, UCHAR_EAST_ASIAN_WIDTH);
  return shape == U_EA_WIDE || shape == U_EA_FULLWIDTH ? 2 : 1;
}

// Each style ends in a full reset, so styles cannot be nested: the inner reset would end the outer
// style too.
constexpr std::string_view title = "\x1b[1;36m";
constexpr std::string_view quiet = "\x1b[90m";
constexpr std::string_view warning = "\x1b[1;33m";
constexpr std::string_view success = "\x1b[1;32m";

std::string styled(std::string_view style, std::string_view text) {
  return fmt::format("{}{}\x1b[0m", style, text);
}

// Letter by letter: the Unicode library's mapping of whole texts would add 31 MB to the program.
std::string upper(std::string_view text) {
  std::string result;
  while (!text.empty()) {
    const auto letter = static_cast<UChar32>(text::next_code_point(text));
    // Maps one code point to one, so "ß", whose capital form has two letters, stays as it is.
    text::append_code_point(result, static_cast<char32_t>(u_toupper(letter)));
  }
  return result;
}

// In bytes, with the margin; what is longer before a colon is a sentence.
constexpr std::size_t longest_label = 22;

}  // namespace

bool use_colour(bool stream_is_terminal, const ProcessEnv& env) {
  // NO_COLOR counts as soon as it is set, even to nothing. A missing TERM does not forbid colour.
  return stream_is_terminal && !env.var("NO_COLOR") && env.var("TERM") != "dumb";
}

std::string read_secret(const std::string& prompt) {
  if (is_terminal(stdin)) {
    char typed[4096];  // no terminal gives longer lines
    // The last 0 asks for no second entry to compare. A failed or interrupted prompt gives the
    // same empty text as an empty entry.
    return EVP_read_pw_string(typed, sizeof typed, prompt.c_str(), 0) == 0 ? typed : "";
  }
  std::string line;
  // Stops at the first line feed and leaves what follows for later reads. The end of input ends
  // the line too.
  for (int c = std::getc(stdin); c != EOF && c != '\n'; c = std::getc(stdin))
    line += static_cast<char>(c);
  return line;
}

// A read error ends the loop just as the end of input does; what came before it is returned.
std::string read_stdin() {
  std::string input;
  char piece[65'536];
  while (const std::size_t size = std::fread(piece, 1, sizeof piece, stdin)) input.append(piece, size);
  return input;
}

void write_stdout(std::string_view text) {
  // The flush belongs to the check: fwrite may only have filled the buffer, and the error would
  // then show up later.
  if (std::fwrite(text.data(), 1, text.size(), stdout) == text.size() && std::fflush(stdout) == 0)
    return;
  if (errno != EPIPE)
    throw std::system_error(errno, std::generic_category(), "writing to standard output");
}

std::string terminal_safe_text(std::string_view text) {
  constexpr std::string_view line_break = "\r\n";  // both or none: alone, the first would steer the cursor
  std::string result;
  for (;;) {
    const std::size_t end = text.find(line_break);
    // Without a further line break, `end` is npos and substr takes all that is left. Of an escape
    // sequence only the escape character is replaced; its parameters stay as visible text.
    result += text::question_marks_for(
        [](char32_t c) { return (text::is_control(c) && c != '\t' && c != '\n') || is_hidden(c); },
        text.substr(0, end));
    if (end == text.npos) return result;
    result += line_break;
    text.remove_prefix(end + line_break.size());
  }
}

std::string terminal_safe_line(std::string_view text) {
  return text::question_marks_for([](char32_t c) { return text::is_control(c) || is_hidden(c); },
                                  text);
}

std::size_t columns_of(std::string_view line) {
  std::size_t columns = 0;
  while (!line.empty()) columns += columns_of_letter(text::next_code_point(line));
  return columns;
}

std::string shortened_to_columns(std::string_view line, std::size_t columns) {
  if (columns_of(line) <= columns) return std::string(line);
  if (columns == 0) return "";
  std::string_view rest = line;
  std::size_t end = 0;
  // One column is kept for "…". `end` moves only after a letter has fitted, so it stays before the
  // one that does not. For "記憶する" in 6 columns, 5 go down to 3 and 1, the third letter needs 2,
  // and "記憶…" is left. The line is known to be too wide, so the loop returns before `rest` runs
  // out.
  for (std::size_t left = columns - 1;; end = line.size() - rest.size()) {
    const std::size_t needed = columns_of_letter(text::next_code_point(rest));
    if (needed > left) return std::string(line.substr(0, end)) + "…";
    left -= needed;
  }
}

std::string display_path(const std::filesystem::path& path) {
  return text::question_marks_for(text::is_control, files::strip_verbatim_prefix(path.string()));
}

void TerminalWriter::banner(std::string_view subtitle) {
  if (!styled_) return;
  std::string rule;
  for (int i = 0; i < 48; ++i) rule += "─";
  report_ += fmt::format("\n  {}\n  {}\n  {}\n\n", styled(title, "◈ orvane"), subtitle,
                         styled(quiet, rule));
}

void TerminalWriter::heading(std::string_view text) {
  if (styled_) report_ += fmt::format("\n  {}\n", styled(title, upper(text)));
}

void TerminalWriter::text(std::string_view text) {
  if (!styled_) {
    report_ += text;
    return;
  }
  // A line feed at the end leaves nothing for another round, so no stray margin follows it. An
  // empty line in between still gets its margin.
  while (!text.empty()) {
    const std::size_t end = text.find('\n');
    report_ += styled_line(text.substr(0, end));
    if (end == std::string_view::npos) return;
    report_ += '\n';
    text.remove_prefix(end + 1);
  }
}

void TerminalWriter::line(std::string_view text) {
  // The parameter hides the method of the same name, hence `this`.
  this->text(text);
  report_ += '\n';
}

std::string TerminalWriter::styled_line(std::string_view line) const {
  // A line of blanks only gives npos, which the minimum turns into its whole length.
  const std::size_t indentation = std::min(line.find_first_not_of(" \t"), line.size());
  const std::string_view text = line.substr(indentation);
  const std::string margin(std::max<std::size_t>(indentation, 2), ' ');
  // Leaves the last column free. The comparison keeps the unsigned subtraction from wrapping on a
  // very narrow terminal.
  const std::size_t available = width_ > margin.size() + 1 ? width_ - margin.size() - 1 : 1;

  std::string lines = margin;
  std::string_view rest = text;
  // Counts bytes, which are never fewer than the columns, so lines in other scripts may break
  // early but not late. The blank may lie right at `available`, as the piece before it then just
  // fits.
  while (rest.size() > available) {
    const std::size_t blank = rest.rfind(' ', available);
    // A first word that is too long ends the wrapping, and all of the rest stays on one line.
    // Cutting at 0 would only add an empty line.
    if (blank == std::string_view::npos || blank == 0) break;
    lines.append(rest.substr(0, blank)).append("\n").append(margin);
    rest.remove_prefix(blank + 1);
  }
  lines += rest;

  const auto begins_with = [&](std::initializer_list<std::string_view> any_of) {
    return std::ranges::any_of(any_of, [&](auto beginning) { return text.starts_with(beginning); });
  };
  if (begins_with({"!", "?", "⚠"})) return styled(warning, lines);
  if (text.starts_with("✓")) return styled(success, lines);
  if (begins_with({"pages:", "sessions:", "observations:"})) return styled(title, lines);
  // Searched in the wrapped text, so the margin counts: in "  status: ok" the colon is at 8,
  // within the limit.
  const std::size_t colon = lines.find(':');
  if (colon == std::string::npos || colon > longest_label) return lines;
  return styled(quiet, lines.substr(0, colon)) + lines.substr(colon);
}

}  // namespace orvane
