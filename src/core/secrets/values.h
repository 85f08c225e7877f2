// What a word looks like by itself, whatever stands around it: random, or a variable, a path, an id, a sentence.
#pragma once

#include <string_view>

namespace orvane::secrets {

// Whether somebody, or a generator, made the word up so that nobody can guess it: within eight letters and digits
// or more, small ones, capitals and digits follow each other too often for a language or a name.
bool looks_random(std::string_view word);

// The same with signs among the letters and digits, "R5{bX7}nH2@wL9": programs like to make such passwords.
bool looks_generated(std::string_view word);

// Where a password ends that is in no quotes and has been read up to `end`, where a sign stands that ends most
// words. It goes on there if it only so looks generated; the next setting, "&b=..." or ";b=...", is no part of it.
std::size_t end_of_password(std::string_view text, std::size_t begin, std::size_t end);

// "convertV2FinishReasonToV3" changes as often, but can be read.
bool consists_of_words(std::string_view text);

// Of git, of GPG, a UUID, and what agents and models call their own calls and sessions.
bool is_id(std::string_view word);

// The first question about every value, in quotes or not. Variables' names, paths, files, references and sentences
// can't be secrets.
bool can_be_secret(std::string_view value);

// Whether the same word can hardly stand anywhere and mean something else.
bool is_unmistakable(std::string_view secret);

// "src/auth/jwt2.ts", but not a key in base64 with a slash in it.
bool is_path(std::string_view value);

// What the judges ask besides.

inline bool is_digit(char c) { return c >= '0' && c <= '9'; }
inline bool is_lower(char c) { return c >= 'a' && c <= 'z'; }
inline bool is_upper(char c) { return c >= 'A' && c <= 'Z'; }
inline bool is_letter(char c) { return is_lower(c) || is_upper(c); }
inline bool is_blank(char c) { return c == ' ' || c == '\t'; }

// Whether the list has the word, with a blank between two.
bool is_one_of(std::string_view word, std::string_view list);

// Types and states that stand where a value would.
extern const std::string_view value_words;

// "xxx", "sk-..."
bool is_left_out(std::string_view value);
bool is_identifier(std::string_view value);
// "args.password", "z.string"
bool is_member(std::string_view value);
// A variable, a placeholder, or nothing.
bool is_reference(std::string_view value);
// "newPassword", "my-app-secret"
bool names_secret(std::string_view value);
// What is called, as the expressions cut it out: "toUint8Array(key"
bool is_call(std::string_view value);
// REFRESH_TOKEN = "refresh_token" gives a name a name.
bool repeats_name(std::string_view name, std::string_view value);
bool is_file_name(std::string_view value);
// "Enter your password.", "This link has expired."
bool is_sentence(std::string_view value);
// "correct-horse-battery", but not "end-to-end"
bool is_phrase(std::string_view value);

}  // namespace orvane::secrets
