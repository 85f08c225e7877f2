// Settings, options and code all say "password" and then something else. Most of the time that is no secret:
// `password: string`, `token = getToken()`, `password=$DB_PASS`. Here the two are told apart.
#pragma once

#include <string_view>

namespace orvane::secrets {

// What was found, in three parts: the name with all that stands between it and the value ("password: '"), the
// value, and the text behind it. Each answers whether the value is a secret and not only the name of one.

// For names that always mean a secret, and may have a short one.
bool tells_password(std::string_view name, std::string_view value, std::string_view after);
// For tokens and keys. Compilers and pagers have such things too, so it must look like a secret.
bool tells_token(std::string_view name, std::string_view value, std::string_view after);
// For names that rarely mean a secret.
bool tells_random(std::string_view name, std::string_view value, std::string_view after);
// For the cells of a table, and what stands in marks of Markdown.
bool is_shown(std::string_view name, std::string_view value, std::string_view after);
// For what follows an option of a command: "--password", and a blank.
bool tells_option(std::string_view name, std::string_view value, std::string_view after);

// For "the password is ...": sentences go on in many ways.
bool is_spoken(std::string_view name, std::string_view value, std::string_view after);

// For "correct horse battery staple": sentences have other words.
bool is_phrase_of_words(std::string_view name, std::string_view value, std::string_view after);

// For what stands behind somebody's address, "ana@acme.dev / ...": also times and commits do.
bool is_login_word(std::string_view name, std::string_view value, std::string_view after);

// For groups of letters and digits, of which words have none.
bool has_digits(std::string_view name, std::string_view value, std::string_view after);

// For "with password ...", where nothing stands between the two.
bool follows_name(std::string_view name, std::string_view value, std::string_view after);

// For a whole assignment, `name = value`.
bool tells_setting(std::string_view name, std::string_view setting, std::string_view after);

// For "Authorization: Scheme ...", whatever the scheme is called.
bool is_authorization(std::string_view name, std::string_view value, std::string_view after);

// For "user:password" in base64, as registries keep it.
bool is_basic_login(std::string_view name, std::string_view value, std::string_view after);

// For what stands between the tags of XML.
bool is_text(std::string_view name, std::string_view value, std::string_view after);

// For URLs: a port is no password, http://localhost:80/@x.
bool has_login(std::string_view name, std::string_view url, std::string_view after);

// For short numbers: "my code is 2000 lines long".
bool counts_nothing(std::string_view name, std::string_view value, std::string_view after);

// For the last part of an address that lets in whoever has it: an invitation, a new password, a hook.
bool opens_address(std::string_view name, std::string_view value, std::string_view after);

// For "user:password" of curl's option. Others take a user's and a group's number so.
bool is_login(std::string_view name, std::string_view value, std::string_view after);

}  // namespace orvane::secrets
