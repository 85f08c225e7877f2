// Small operations on UTF-8 texts that know nothing of what the texts mean.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace orvane::text {

// Without the white space (by Unicode's White_Space property) at both ends.
std::string_view trim(std::string_view text);
inline bool is_blank(std::string_view text) { return trim(text).empty(); }

// Only A to Z change; every other byte stays.
std::string ascii_lower(std::string_view text);
std::string ascii_upper(std::string_view text);
bool equal_ignoring_ascii_case(std::string_view a, std::string_view b);

// By the rules of Unicode, in no language in particular.
std::string lower(std::string_view text);

// With each accent joined to its letter where there is such a letter (Unicode's form NFC).
std::string composed(std::string_view text);

// All pieces between the separators, empty ones included.
std::vector<std::string_view> split(std::string_view text, char separator);

// The words, with one space between them.
std::string collapse_white_space(std::string_view text);

// "a, b and c"
std::string joined_with_and(const std::vector<std::string>& texts);

std::string replace_all(std::string text, std::string_view from, std::string_view to);

// With its lines broken at blanks where they would pass the width. All but the first are indented.
std::string wrapped(std::string_view text, std::size_t width, std::size_t indent = 0);

// In double quotes, with escapes: how messages name what somebody wrote.
std::string quoted(std::string_view text);
// As one word of a command line for people to copy.
std::string shell_quoted(std::string_view text);

// What a free text says of a switch: on for "1", "on", "yes" and "true", off for "0", "off", "no" and
// "false", in any case, blanks ignored. Nothing for every other text.
std::optional<bool> read_switch(std::string_view text);
inline bool is_truthy(std::string_view text) { return read_switch(text) == true; }
// "2" or "+2": which entry of a list somebody means, from 0 on, where they see numbers from 1 on.
std::optional<std::size_t> read_choice(std::string_view text, std::size_t entries);

// The longest beginning of `text` that has at most `bytes` bytes and ends between two characters.
std::string_view first_bytes(std::string_view text, std::size_t bytes);

// The text if it has at most `bytes` bytes, else a beginning with "…" that has.
std::string shortened(std::string_view text, std::size_t bytes);
// The same with a limit in characters.
std::string shortened_to_characters(std::string_view text, std::size_t characters);

// --- Code points ---------------------------------------------------------------------------------

// Takes the first code point off `text`. Bytes that are no UTF-8 come as U+FFFD, one at a time.
char32_t next_code_point(std::string_view& text);
void append_code_point(std::string& out, char32_t code_point);
std::size_t count_code_points(std::string_view text);
bool is_white_space(char32_t code_point);
// In any script.
bool is_letter_or_digit(char32_t code_point);
// In lower case and without its accent: that of "É" is "e".
char32_t plain_letter(char32_t code_point);
bool is_control(char32_t code_point);
bool has_control(std::string_view text);
bool is_valid_utf8(std::string_view text);
// Each invalid sequence becomes U+FFFD.
std::string to_valid_utf8(std::string_view text);
// The same, and each unwanted code point becomes "?".
std::string question_marks_for(bool (*is_unwanted)(char32_t), std::string_view text);

}  // namespace orvane::text
