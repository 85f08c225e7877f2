/*
 * Finds passwords on command lines by where they stand, since no word beside them tells what they
 * are. A table says behind which option, or at which place, a program takes its password. The
 * search looks for the name of such a program in the text, cuts what follows into words and hands
 * them in their order to a Command. That judges a word by the words before it and adds the place
 * of a password to the caller's list. The last decision about a value lies with the judges shared
 * with other searches.
 */
#include "core/secrets/commands.h"

#include <algorithm>
#include <map>
#include <optional>
#include <re2/re2.h>
#include <utility>

#include "base/text.h"
#include "core/secrets/judges.h"
#include "core/secrets/values.h"

namespace orvane::secrets {
namespace {

// How the password is joined to what stands before it. The forms with a user name differ in what
// is reported: `login` gives name and password as one find, while `percent`, `comma` and `oracle`
// give the password alone.
enum class Form {
  next,        // -p X, or -pX
  apart,       // -p X: longer options begin so, too
  glued,       // -pX: otherwise the program asks for it
  login,       // -u ana:X
  percent,     // -U ana%X
  comma,       // -u ana,X
  position,    // the word at this place behind the program and its subcommand
  oracle,      // ana/X@db
};

// Programs and options are lists parted by blanks. A program that takes passwords in several ways
// has several rows, and a word is judged by all of them.
struct Row {
  std::string_view programs;
  Form form;
  std::string_view options{};  // or the subcommand before the word at `position`
  int position = 0;
  std::string_view needs{};  // a word that stands before
};

constexpr Row rows[] = {
    {"mysql mysqladmin mysqldump mysqlimport mysqlsh mariadb mariadb-dump mariadb-admin", Form::glued, "-p"},
    {"docker podman nerdctl helm az oc skopeo buildah crane", Form::next, "-p", 0, "login"},
    {"sshpass mongo mongosh mongodump mongorestore mongoexport mongoimport useradd usermod", Form::next, "-p"},
    {"redis-cli", Form::next, "-a"},
    {"zip unzip sqlcmd bcp", Form::next, "-P"},
    {"7z 7za 7zz unrar rar", Form::glued, "-p -hp"},
    {"ldapsearch ldapadd ldapmodify ldapdelete ldapwhoami ldappasswd", Form::next, "-w -s"},
    {"ssh-keygen", Form::next, "-N -P"},
    {"curl wget http https xh", Form::login, "-u --user --proxy-user -U"},
    {"http https xh", Form::login, "-a --auth"},
    {"openssl", Form::apart, "-k"},
    {"openssl", Form::position, "passwd", 1},
    {"twine", Form::apart, "-p"},
    {"ipmitool mosquitto_pub mosquitto_sub", Form::next, "-P"},
    {"snmpwalk snmpget snmpset", Form::apart, "-A -X"},
    {"xfreerdp", Form::glued, "/p:"},
    {"schtasks", Form::apart, "/rp"},
    {"erl iex", Form::apart, "-setcookie --cookie"},
    {"smbclient rpcclient net", Form::percent, "-U"},
    {"sqlplus sqlldr expdp impdp", Form::oracle},
    {"htpasswd", Form::position, "", 3, "-b"},
    {"htpasswd", Form::position, "", 2, "-n"},
    {"rabbitmqctl", Form::position, "add_user change_password", 2},
    {"mc", Form::position, "set", 4, "alias"},
    {"mc", Form::position, "add", 3, "user"},
    {"security", Form::apart, "-p -w"},
    {"altool", Form::apart, "-p"},
    {"net", Form::position, "user", 2},
    {"net", Form::position, "use", 3},
    {"nmcli", Form::apart, "password"},
    {"snmpwalk snmpget snmpset", Form::next, "-c"},
    {"lftp ncftp", Form::comma, "-u"},
    {"wpa_passphrase", Form::position, "", 2},
    {"pulumi", Form::position, "set", 2, "--secret"},
    {"ansible-vault", Form::position, "encrypt_string", 1},
    {"bw", Form::position, "unlock", 1},
    {"bw", Form::position, "login", 2},
    {"requirepass masterauth bindpw rootpw", Form::position, "", 1},
    {"ConvertTo-SecureString", Form::position, "", 1},
    {"ConvertTo-SecureString", Form::next, "-String"},
};

// An empty word matches nothing, so a row without options does not find one in an empty argument
// such as "".
bool has(std::string_view list, std::string_view word) {
  for (const std::string_view each : text::split(list, ' '))
    if (!each.empty() && each == word) return true;
  return false;
}

// Built at the first call and kept. The pointers lead into the constant table and the keys into
// its literals, so both stay valid.
const std::map<std::string_view, std::vector<const Row*>>& rows_by_program() {
  static const auto all = [] {
    std::map<std::string_view, std::vector<const Row*>> found;
    for (const Row& row : rows)
      for (const std::string_view program : text::split(row.programs, ' ')) found[program].push_back(&row);
    return found;
  }();
  return all;
}

// One word of a command. Commands also stand in JSON, where quotes have backslashes.
struct Word {
  std::size_t begin, end;  // without quotes around it
};

bool ends_command(char c) { return c == '\n' || c == '\r' || c == '|' || c == ';' || c == '`' || c == ')' || c == '}'; }

// {"command": "net use", "description": ...}
bool names_member(std::string_view text, std::size_t at) {
  static const RE2 name(R"(\\*"\w+\\*"[ \t]*:)");
  constexpr std::size_t longest = 60;
  // The first character is compared before the expression runs, because this is asked for every
  // word. A name that does not end within the limit counts as an ordinary word.
  return (text[at] == '"' || text[at] == '\\') && name.Match(text, at, std::min(text.size(), at + longest), RE2::ANCHOR_START, nullptr, 0);
}

// The next word from `at` on, which goes behind it. Nothing where the command ends.
std::optional<Word> next_word(std::string_view text, std::size_t& at) {
  // Bounds the work on text without blanks. What is beyond the limit comes back as the next word.
  constexpr std::size_t longest = 1000;
  while (at < text.size() && (is_blank(text[at]) || text[at] == ',' || text[at] == '[' || text[at] == ']')) ++at;
  // These signs end a command only outside quotes, and "&&" only where a word would begin.
  if (at >= text.size() || ends_command(text[at]) || text.substr(at).starts_with("&&") || names_member(text, at)) return std::nullopt;
  Word word{at, at};
  // Steps over a quote together with the backslashes before it and returns the quote. Where none
  // stands it returns 0 and leaves `at` alone, so backslashes within a word stay part of it.
  const auto skip_quote = [&]() -> char {
    std::size_t quote = at;
    while (quote < text.size() && text[quote] == '\\') ++quote;
    if (quote >= text.size() || (text[quote] != '"' && text[quote] != '\'')) return 0;
    at = quote + 1;
    return text[quote];
  };
  char inside = skip_quote();
  if (inside != 0) word.begin = at;
  while (at < text.size() && at - word.begin < longest) {
    const std::size_t here = at;
    if (const char quote = skip_quote()) {
      // Outside quotes, a quote before a blank, a bracket or the end closes a string that began
      // before this word: in "mysql -pX" the last one belongs to the whole command and not to X.
      // Any other quote opens a quoted part of the word.
      if (inside == quote || (inside == 0 && (at >= text.size() || std::string_view(" \t,}]:\r\n").find(text[at]) !=
                                                                       std::string_view::npos))) {
        // `here` lies before the backslashes of the closing quote, while `at` is already behind it
        // for the next call.
        word.end = here;
        return word;
      }
      if (inside == 0) inside = quote;
      continue;
    }
    // A line break ends even a quoted word, so a quote that is left open cannot swallow the
    // following lines.
    if (text[at] == '\n' || text[at] == '\r' || (inside == 0 && (is_blank(text[at]) || ends_command(text[at])))) break;
    ++at;
  }
  word.end = at;
  return word;
}

// One command, from its program on. It keeps views into the text and a reference to the list, so
// both must outlive it.
class Command {
 public:
  Command(std::string_view text, std::vector<Found>& found) : text_(text), found_(found) {}

  // Returns whether the next word is of interest, too. Not behind another program: that has a command of its own.
  bool take(Word word) {
    const std::string_view written = text_.substr(word.begin, word.end - word.begin);
    // A program may be written with its path. Without a slash, npos + 1 is 0 and the whole word is
    // the name.
    const std::string_view name = written.substr(written.find_last_of("/\\") + 1);
    const auto& programs = rows_by_program();
    // The first program sets the rows and lets the command go on; a second one ends it. In
    // "sshpass -p X mysql -pY" the first command stops at mysql, and the search later begins
    // another there.
    if (const auto known = programs.find(name); known != programs.end()) return std::exchange(rows_, &known->second) == nullptr;
    if (!rows_) return false;
    for (const Row* row : *rows_)
      if (row->needs.empty() || has_before(row->needs)) judge(*row, word, written);
    constexpr std::size_t most_words = 100;
    // Added after the judging, so that `words_` holds just the words before the one in question.
    words_.push_back(written);
    return words_.size() < most_words;
  }

 private:
  bool has_before(std::string_view needed) const {
    return std::ranges::any_of(words_, [&](std::string_view word) {
      // "-nb" has the letter of "-b", too.
      return word == needed || (needed.size() == 2 && needed[0] == '-' && word.size() > 1 && word[0] == '-' &&
                                word[1] != '-' && word.find(needed[1]) != word.npos);
    });
  }

  void judge(const Row& row, Word word, std::string_view written) {
    if (row.form == Form::position) {
      // Counts places from 1 behind the subcommand and passes over options. In "rabbitmqctl
      // add_user ana X", ana has place 1 and X has place 2, which is the place in the row. Without
      // a subcommand the count starts right behind the program.
      int position = 1;
      bool is_behind = row.options.empty();
      for (const std::string_view before : words_) {
        if (is_behind && !before.starts_with('-')) ++position;
        is_behind |= has(row.options, before);
      }
      if (is_behind && position == row.position && !written.starts_with('-')) add(word.begin, word.end);
      return;
    }
    if (row.form == Form::oracle) {
      // The first slash and the last "@" are the borders, so the password may contain either sign.
      // "ana/X@db" gives X; an empty name or password gives nothing.
      const std::size_t slash = written.find('/'), at = written.rfind('@');
      if (slash != written.npos && slash > 0 && at != written.npos && at > slash + 1)
        add(word.begin + slash + 1, word.begin + at);
      return;
    }
    std::size_t begin = word.begin;
    // The word before is no option of this row, so the password can only be glued to an option
    // within this word. `apart` does not allow that.
    if (words_.empty() || !is_option(row, words_.back())) {
      if (row.form == Form::apart) return;
      // 0 stands for no option found. No real result can be 0, since the length of the option is
      // added.
      begin = 0;
      for (const std::string_view option : text::split(row.options, ' '))
        if (written.starts_with(option) && written.size() > option.size()) begin = word.begin + option.size();
      if (begin == 0) return;
      while (begin < word.end && (text_[begin] == '"' || text_[begin] == '\'' || text_[begin] == '\\')) ++begin;
    } else if (row.form == Form::glued) {
      // "-p X" of such a program asks for the password, and X is something else, such as the name
      // of a database.
      return;
    }
    const char sign = row.form == Form::login ? ':' : row.form == Form::percent ? '%' : row.form == Form::comma ? ',' : 0;
    if (sign == 0) return add(begin, word.end);
    const std::size_t separator = text_.substr(begin, word.end - begin).find(sign);
    // Without a sign, or with no name before it, there is no login to take apart.
    if (separator == std::string_view::npos || separator == 0) return;
    if (sign != ':') return add(begin + separator + 1, word.end);
    const std::string_view login = text_.substr(begin, word.end - begin);
    // A login has a judge of its own and does not pass through add().
    if (separator + 1 < login.size() && is_login("", login, "")) found_.push_back({begin, word.end, "login"});
  }

  // curl takes several in one: "-su".
  bool is_option(const Row& row, std::string_view word) const {
    if (has(row.options, word)) return true;
    return row.form == Form::login && word.size() > 2 && word[0] == '-' && word[1] != '-' && word.ends_with('u');
  }

  void add(std::size_t begin, std::size_t end) {
    // The word may reach further than the password, so its end is set anew before the value is
    // judged.
    end = end_of_password(text_, begin, end);
    const std::string_view value = text_.substr(begin, end - begin);
    if (!value.empty() && tells_option("", value, text_.substr(end))) found_.push_back({begin, end});
  }

  const std::string_view text_;
  std::vector<Found>& found_;
  const std::vector<const Row*>* rows_ = nullptr;  // of its program
  std::vector<std::string_view> words_;  // behind the program
};

// Joins the names with "|" for the expression. They go in unescaped, so a name with a sign that
// means something to RE2 would need escaping first.
std::string program_names() {
  std::string names;
  for (const Row& row : rows)
    for (const std::string_view name : text::split(row.programs, ' ')) (names += names.empty() ? "" : "|") += name;
  return names;
}

}  // namespace

void find_passwords_of_commands(std::string_view text, std::vector<Found>& found) {
  // The sign required behind the name keeps "mysql" from matching within "mysqldump".
  static const RE2 program(R"(\b(?:)" + program_names() + R"()(?:\.exe)?[ \t"'\\])");
  std::size_t at = 0;
  re2::StringPiece match;
  while (at < text.size() && program.Match(text, at, text.size(), RE2::UNANCHORED, &match, 1)) {
    const auto begin = static_cast<std::size_t>(match.data() - text.data());
    Command command(text, found);
    std::size_t end = begin;
    // Reading starts at the program itself, because take() must see it first to know its rows.
    for (auto word = next_word(text, end); word && command.take(*word);) word = next_word(text, end);
    // A sentence may speak of a program before the command stands in quotes.
    at = begin + match.size();
  }
}

}  // namespace orvane::secrets
