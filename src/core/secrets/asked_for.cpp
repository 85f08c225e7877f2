/*
 * Judges a command and what it printed together: the command must be one that shows secrets, or
 * name one, and the answer must be a single word that could be a secret. without_answer takes the
 * output of one tool and replaces the word in it, while find_answers goes through a longer text
 * line by line and only notes the places. Both rely on asks for the command and on is_alone for
 * the answer. The regular expressions are built at first use and then shared by all calls.
 */
#include "core/secrets/asked_for.h"

#include <algorithm>
#include <re2/re2.h>

#include "base/text.h"
#include "core/secrets/values.h"
#include "core/secrets/names.h"
#include "core/secrets/score.h"
#include "core/secrets/shapes_of_words.h"

namespace orvane::secrets {
namespace {

// The second or third group names what is shown, where the command may show anything.
const RE2& expression() {
  // Group 1 encloses all the choices, group 2 is the field of `vault` and group 3 the last name
  // behind `echo` and the like. asks reads them by number, so further groups have to be written as
  // "(?:".
  static const RE2 form(R"((?m)(?:^|[\s;&|($"'`])()"
      // Stores of secrets, and what makes new ones.
      R"(op[ \t]+(?:read|item[ \t]+get)|bw[ \t]+get|(?:go)?pass[ \t]+(?:show[ \t]+)?[\w.@-]+/|secret-tool[ \t]+lookup)"
      R"(|security[ \t]+find-[a-z]+-password[^\r\n]*[ \t]-w|aws[ \t]+secretsmanager[ \t]+get-secret-value)"
      R"(|aws[ \t]+ssm[ \t]+get-parameter[^\r\n]*--with-decryption|gcloud[ \t]+secrets[ \t]+versions[ \t]+access)"
      R"(|gcloud[ \t]+auth[ \t]+[a-z-]*[ \t]*print-[a-z]+-token|az[ \t]+keyvault[ \t]+secret[ \t]+show|(?:gh|heroku)[ \t]+auth[: \t]token)"
      R"(|(?:kubectl|oc)[^\r\n|]*[ \t]get[ \t]+secrets?[ \t/][^\r\n]*(?:jsonpath|template)|kubectl[ \t]+create[ \t]+token)"
      R"(|openssl[ \t]+rand|pwgen|wg[ \t]+gen[a-z]+|doppler[ \t]+secrets[ \t]+get)"
      R"(|vault[ \t][^\r\n]*-field[= ]([\w-]+))"
      R"(|(?:echo|printf|printenv|cat|head|tail|terraform|tofu|pulumi|heroku|chamber)[ \t][^\r\n]*?([\w-]+)(?:\.\w+)?["'})]*[ \t]*$))");
  return form;
}

bool asks(std::string_view command) {
  static const RE2 file(R"([^\s;&|]*/([\w-]+)(?:\.\w+)?)");
  re2::StringPiece file_name;
  // The request may be nothing but a path: of "/run/secrets/db_password.txt" the name
  // "db_password" is judged, or else the folder "secrets/" decides.
  if (RE2::FullMatch(command, file, &file_name))
    return told_by(file_name) >= Telling::a_key || command.find("secrets/") != command.npos;
  re2::StringPiece shown[4];
  if (!expression().Match(command, 0, command.size(), RE2::UNANCHORED, shown, 4)) return false;
  const re2::StringPiece& name = shown[3].empty() ? shown[2] : shown[3];
  // Stores of secrets fill neither group, and the command alone is enough. `echo $DB_PASSWORD`
  // gives "DB_PASSWORD", which has to tell of a secret itself.
  return name.empty() || told_by(name) >= Telling::a_key || command.find("secrets/") != command.npos;
}

// Whether the command speaks of one, and not of a file about it.
bool names_one(std::string_view command) {
  static const RE2 word(R"(([\w./:-]+))");
  re2::StringPiece rest(command), found;
  while (RE2::FindAndConsume(&rest, word, &found)) {
    const std::string_view whole(found.data(), found.size());
    const std::string_view path = whole.substr(0, whole.find_last_not_of('/') + 1);  // npos + 1 is 0
    // The slashes at the end are gone by now, so "a/token/" gives "token" and not an empty name.
    const std::string_view name = path.substr(path.rfind('/') + 1);
    if (!path.starts_with("src/") && !is_file_name(name) && told_by(name) >= Telling::a_key) return true;
  }
  return false;
}

// "MainPID=23871"; a secret that is named is found by its name.
bool is_setting(std::string_view word) {
  const std::size_t sign = word.find('=');
  // "=" or "==" at the end of base64 is padding, so something else must follow the first sign to
  // make it a setting.
  return sign != word.npos && sign + 1 < word.size() && word[sign + 1] != '=' && is_identifier(word.substr(0, sign));
}

bool is_alone(std::string_view word) {
  constexpr std::size_t shortest = 4;
  // find_answers passes a whole line, and the test for blanks is what turns down sentences.
  return word.size() >= shortest && word.find_first_of(" \t\r\n") == word.npos && can_be_secret(word) &&
         !is_harmless_shape(shape_of(word)) && !is_setting(word);
}

}  // namespace

std::string commands_for_secrets() {
  return R"(\b(?:op[ \t]+(?:read|item)|bw get|pass (?:show|\w+/)|secret-tool|find-[a-z]+-password|get-secret|ssm get|secrets versions|secret show)"
         R"(|auth[: ]token|print-[a-z]+-token|get secrets?|create token|openssl rand|pwgen|wg gen|secrets get|initial-password)\b)"
         R"(|(?:\b(?:echo|printf|printenv|cat|head|tail)|-raw|-field)[ \t=][^\s]*(?i:pass|pwd|secret|token|key|cred))";
}

std::string without_answer(std::string_view request, std::string output) {
  // Agents add lines that tell how long it took, and how it ended.
  constexpr std::size_t most_lines = 10;
  // Matches lines of a single word, also inside JSON: `{"output": "abc123\n"}` with an escaped
  // line break gives "abc123".
  static const RE2 answer(R"re((?m)^[ \t]*(?:\{?"(?:output|stdout)":[ \t]*"|Output:[ \t]*|")?([^\s"\\]+)(?:\\n)*(?:"|[ \t\r]*$))re");
  if (std::ranges::count(output, '\n') > most_lines) return output;
  re2::StringPiece rest(output), word, only;
  while (RE2::FindAndConsume(&rest, answer, &word)) {
    if (!is_alone(word)) continue;
    // With two candidates nothing tells which is the answer, so the output stays as it is, even if
    // both are the same word.
    if (!only.empty()) return output;
    only = word;
  }
  if (only.empty() || !std::ranges::any_of(std::string_view(only), is_letter)) return output;
  const std::string_view command = text::trim(request);
  if (!asks(command)) {
    constexpr float enough = 0.5;
    // The command is put on the line above the word, so that the score is worked out with the
    // command as its surroundings.
    const std::string both = std::string(command).append("\n").append(only);
    if (!names_one(command) || score_of(both, both.size() - only.size(), both.size()) < enough) return output;
  }
  // `only` points into `output`, and the distance of the pointers is its place. Nothing may change
  // `output` between the search and this line.
  return output.replace(static_cast<std::size_t>(only.data() - output.data()), only.size(), "[REDACTED:secret]");
}

void find_answers(std::string_view text, std::vector<Found>& found) {
  re2::StringPiece match;
  for (std::size_t at = 0; expression().Match(text, at, text.size(), RE2::UNANCHORED, &match, 1);) {
    const auto place = static_cast<std::size_t>(match.data() - text.data());
    // The match may begin with the line break in front of the command. The search includes that
    // character, so the line still begins behind it.
    const std::size_t begin = text.substr(0, place + 1).rfind('\n') + 1;  // npos + 1 is 0
    const std::size_t end = std::min(text.find('\n', place + 1), text.size());
    // The search goes on at the line break itself, which can open the match of a command on the
    // next line.
    at = std::max(end, at + 1);
    if (end == text.size()) return;
    std::string_view answer = text.substr(end + 1, text.find('\n', end + 1) - end - 1);
    answer = answer.substr(0, answer.find('"'));  // the text in quotes may end there
    // What stands below in a script is the next command.
    const bool is_made_up = std::ranges::any_of(answer, [](char c) { return c >= '0' && c <= '9'; });
    if (is_made_up && is_alone(text::trim(answer)) && asks(text.substr(begin, end - begin)))
      found.push_back({end + 1, end + 1 + answer.size()});
  }
}

}  // namespace orvane::secrets
