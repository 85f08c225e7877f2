#include "core/capture/shell_command.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "core/capture/braces.h"
#include "core/capture/place.h"
#include "core/capture/shell_programs.h"

namespace orvane::capture {
namespace {

constexpr int deepest_nesting = 32;
constexpr std::size_t most_documents = 64;
constexpr std::size_t most_words = 20'000;

constexpr std::string_view blanks_and_operators = " \t\r\n;&|()<>";

// Wildcards in quotes are ordinary characters, unless the word is read as a command again.
constexpr char quoted_star = '\x02';
constexpr char quoted_question_mark = '\x03';
char quoted(char c) {
  return c == '*' ? quoted_star : c == '?' ? quoted_question_mark : c;
}
std::string as_text(std::string word) {
  std::ranges::replace(word, quoted_star, '*');
  std::ranges::replace(word, quoted_question_mark, '?');
  return word;
}

bool has_any(std::string_view text, std::string_view characters) {
  return text.find_first_of(characters) != text.npos;
}

// Where the choice of characters ends that `text` begins with, as in "a-z]" or "![:digit:]_]". No
// such place when there is none.
std::size_t end_of_choice(std::string_view text) {
  constexpr std::size_t longest = 256;
  text = text.substr(0, longest);
  const std::size_t first = has_any(text.substr(0, 1), "!^") ? 1 : 0;
  for (std::size_t i = first; i < text.size(); ++i) {
    const char c = text[i];
    if (c == ']' && i > first) return i;
    if (c == '\\') {
      ++i;
    } else if (c == '"' || c == '\'') {
      i = std::min(text.find(c, i + 1), text.size());
    } else if (c == '[' && has_any(text.substr(i + 1, 1), ":.=")) {
      const char end[] = {text[i + 1], ']'};
      const std::size_t found = text.find({end, sizeof end}, i + 2);
      if (found != text.npos) i = found + 1;
    } else if (has_any({&c, 1}, "/ \t\n;&|<>($`")) {
      break;
    }
  }
  return text.npos;
}

bool is_name_character(char c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_';
}

// Whether the next word is a directory that the command enters: "cd", "--cwd", "-C", "-xzC".
bool enters_next(std::string_view word) {
  constexpr std::string_view words[] = {"cd",          "chdir",         "pushd",       "sl",
                                        "--chdir",     "--cwd",         "--directory", "--prefix",
                                        "--work-tree", "Push-Location", "Set-Location"};
  return (word.starts_with('-') && !word.starts_with("--") && word.ends_with('C')) ||
         std::ranges::count(words, word) > 0;
}

class Reader {
 public:
  Reader(ShellSyntax syntax, ShellCommand& result) : syntax_(syntax), result_(result) {}

  void read(std::string_view script) {
    const std::string_view outer = std::exchange(rest_, script);
    read_commands('\0');
    rest_ = outer;
  }

  // One command without operators, as its words.
  void take_command(std::vector<std::string> command) {
    const ProgramTraits traits = program_traits(command);
    result_.reads_trees |= traits.reads_trees;
    result_.hides_work |=
        traits.opens_others || traits.hides_work || (traits.runs_input && has_input_);
    runs_texts_ |= traits.runs_texts;
    take_directories(command);
    if (result_.words.size() > most_words) return stop_reading();
    for (std::size_t i = 0; i < command.size(); ++i) {
      std::string& word = command[i];
      if (traits.runs_texts) {
        word = as_text(std::move(word));
        if (has_any(word, blanks_and_operators) || has_any(word, "*?[{$`'\"\\")) read(word);
      }
      if (has_any(word, blanks_and_operators)) result_.texts.push_back(as_text(word));
      const bool is_folder =
          traits.reads_below || (traits.takes_folders && word.find('.', 1) == word.npos);
      if (is_folder && i > 0 && !word.starts_with('-')) result_.words.push_back(word + "/**");
      const bool opens_file = !traits.shows_nothing && !is_sum_ && i >= traits.first_program;
      if (opens_file || word.find(unknown_text) == word.npos)
        result_.words.push_back(std::move(word));
    }
  }

  // To be called last: whether they are commands may show behind them.
  void read_documents() {
    for (std::size_t i = 0; i < documents_.size(); ++i) {
      const std::string document = std::move(documents_[i]);
      if (runs_texts_ && i < most_documents) read(document);
      result_.texts.push_back(document);
    }
    result_.hides_work |= documents_.size() > most_documents;
  }

 private:
  struct PendingDocument {
    std::string end;
    bool is_literal;
  };

  // Counts the groups around the place that is being read. Below the deepest, nothing is read any
  // more.
  class Level {
   public:
    explicit Level(Reader& reader) : reader_(reader) {
      if (++reader_.nesting_ > deepest_nesting) reader_.stop_reading();
    }
    ~Level() { --reader_.nesting_; }

   private:
    Reader& reader_;
  };

  void stop_reading() {
    result_.hides_work = true;
    rest_ = {};
  }
  char next() {
    const char c = rest_.front();
    rest_.remove_prefix(1);
    return c;
  }
  bool skip(std::string_view text) {
    if (!rest_.starts_with(text)) return false;
    rest_.remove_prefix(text.size());
    return true;
  }
  // Takes what ends a quotation or a group. No command goes on without it, so if it is missing,
  // this reader has lost its way.
  void expect(char end) {
    if (!skip({&end, 1})) result_.hides_work = true;
  }

  // Up to `end`, or all of it for '\0'.
  void read_commands(char end) {
    const Level level(*this);
    std::vector<std::string> command;
    std::string word;
    bool is_in_word = false;
    bool has_braces = false;
    bool is_opened = false;  // by the shell itself, whatever the program does
    const auto end_word = [&] {
      if (!std::exchange(is_in_word, false)) return;
      if (std::exchange(is_opened, false)) result_.words.push_back(word);
      if (std::exchange(has_braces, false))
        std::ranges::move(expand_braces(word), std::back_inserter(command));
      else
        command.push_back(std::move(word));
      word.clear();
    };
    const auto end_command = [&] {
      end_word();
      if (command.empty()) return;
      // The brackets behind its patterns look like the end of the group.
      if (end == ')' && command.front() == "case") result_.hides_work = true;
      take_command(std::exchange(command, {}));
    };
    while (!rest_.empty() && (rest_.front() != end || end == '\0')) {
      const char c = next();
      if (c == ' ' || c == '\t' || c == '\r') {
        end_word();
      } else if (c == '\n') {
        end_command();
        take_documents();
      } else if (c == ';' || c == '&' || c == ')') {
        end_command();
      } else if (c == '|') {
        end_command();
        if (!skip("|")) has_input_ = true;
      } else if (c == '(' && is_in_word && skip(")")) {
        end_command();  // "name()" begins a function
      } else if (c == '(') {
        // A subshell, or the choice of names and lists that may stand within a word.
        read_commands(')');
        expect(')');
        if (!rest_.empty() && !has_any(rest_.substr(0, 1), blanks_and_operators)) is_in_word = true;
        if (is_in_word) word += unknown_text;
      } else if (c == '<' || c == '>') {
        end_word();
        if (c == '<' && skip("<")) {
          take_input_text();
        } else {
          if (!skip("&")) skip("|");
          const bool is_comparison = is_sum_ || std::ranges::count(command, "[[") > 0;
          is_opened = !is_comparison && !rest_.starts_with('(');
        }
      } else if (c == '#' && !is_in_word) {
        const char* const ends = end == '`' ? "\n`" : "\n";
        rest_.remove_prefix(std::min(rest_.find_first_of(ends), rest_.size()));
      } else {
        is_in_word = true;
        has_braces |= c == '{';
        take_character(c, word);
      }
    }
    end_command();
  }

  // A character of a word, with all that belongs to it.
  void take_character(char c, std::string& word) {
    if (c == (syntax_ == ShellSyntax::unix ? '\\' : '`')) {
      if (!rest_.empty() && !skip("\n")) word += quoted(next());
    } else if (c == '\'') {
      while (!rest_.empty() && rest_.front() != '\'') word += quoted(next());
      expect('\'');
    } else if (c == '"') {
      take_quoted('"', word);
      expect('"');
    } else if (c == '`') {
      read_commands('`');
      expect('`');
      word += unknown_text;
    } else if (c == '$' && skip("'")) {
      take_escapes(word);
    } else if (c == '$') {
      if (!rest_.starts_with('"')) take_expansion(word, false);  // $"text" is translated
    } else if (c == '[') {
      take_choice(word);
    } else {
      word += c;
    }
  }

  // Text in double quotes, or in a here-document that is read like that.
  void take_quoted(char end, std::string& word) {
    while (!rest_.empty() && (rest_.front() != end || end == '\0')) {
      const char c = next();
      if (c == '\\' && syntax_ == ShellSyntax::unix && !rest_.empty()) {
        if (skip("\n")) continue;
        if (!has_any(rest_.substr(0, 1), "$`\"\\")) word += c;
        word += quoted(next());
      } else if (c == '$') {
        take_expansion(word, true);
      } else if (c == '`') {
        take_character(c, word);
      } else {
        word += quoted(c);
      }
    }
  }

  // $'a\tb'
  void take_escapes(std::string& word) {
    while (!rest_.empty() && rest_.front() != '\'') {
      char c = next();
      if (c == '\\' && !rest_.empty()) {
        c = next();
        if (has_any({&c, 1}, "01234567xuUc"))
          c = unknown_text;  // a character by its number
        else if (is_name_character(c))
          c = ' ';  // "\n" and the like
      }
      word += quoted(c);
    }
    expect('\'');
  }

  // "[a-z]" is one of these letters, or itself when there is no such file.
  void take_choice(std::string& word) {
    const std::size_t end = end_of_choice(rest_);
    if (end == rest_.npos) {
      word += '[';
      return;
    }
    rest_.remove_prefix(end + 1);
    while (skip("*")) continue;
    if (!word.ends_with('*')) word += '*';
  }

  // What follows a "$".
  void take_expansion(std::string& word, bool in_quotes) {
    if (skip("(")) {
      const std::string_view text = rest_;
      const bool was_sum = std::exchange(is_sum_, text.starts_with('('));  // "$((a + b))"
      read_commands(')');
      expect(')');
      if (std::exchange(is_sum_, was_sum)) {
        result_.hides_work |= !text.substr(0, text.size() - rest_.size()).ends_with("))");
        take_number(word);
      } else {
        word += unknown_text;
      }
    } else if (skip("{")) {
      take_parameter(word, in_quotes);
    } else if (!rest_.empty() && is_name_character(rest_.front())) {
      take_value(take_name(), word);
    } else if (has_any(rest_.substr(0, 1), "?#$!")) {
      next();
      take_number(word);
    } else if (has_any(rest_.substr(0, 1), "@*-")) {
      next();
      word += unknown_text;
    } else {
      word += '$';
    }
  }

  // Of a sum or an exit status.
  void take_number(std::string& word) {
    const bool is_in_name = !word.empty() && (is_name_character(word.back()) || word.back() == '.');
    word += is_in_name && !word.starts_with('-') ? '*' : '0';
  }

  std::string_view take_name() {
    std::size_t end = 0;
    const bool may_have_colon = syntax_ == ShellSyntax::windows;  // "env:HOME"
    while (end < rest_.size() &&
           (is_name_character(rest_[end]) || (may_have_colon && rest_[end] == ':')))
      ++end;
    const std::string_view name = rest_.substr(0, end);
    rest_.remove_prefix(end);
    return name;
  }

  void take_value(std::string_view name, std::string& word) {
    const bool begins_path = !word.ends_with('/');  // elsewhere "~" and "." have no meaning
    if (name == "HOME" && begins_path)
      word += '~';
    else if (name == "PWD" && begins_path)
      word += '.';
    else
      word += unknown_text;
  }

  // "${NAME}", "${NAME%.*}", "${NAME:-secret/key}"
  void take_parameter(std::string& word, bool in_quotes) {
    const Level level(*this);
    const bool is_length = skip("#");
    const std::string_view name = take_name();
    std::string change;
    while (!rest_.empty() && rest_.front() != '}') {
      const char c = next();
      if (c == '\'' && in_quotes)
        change += c;
      else
        take_character(c, change);
    }
    expect('}');
    if (is_length)
      take_number(word);
    else if (change.empty())
      take_value(name, word);
    else
      word += unknown_text;
    const std::size_t sign = change.starts_with(':') ? 1 : 0;
    if (change.size() > sign && has_any({&change[sign], 1}, "-=+?"))
      result_.words.push_back(change.substr(sign + 1));
  }

  // Behind "<<" of "<<END" and "<<<text".
  void take_input_text() {
    has_input_ = true;
    if (skip("<")) return;
    skip("-");
    rest_.remove_prefix(std::min(rest_.find_first_not_of(" \t"), rest_.size()));
    const std::string_view written = rest_.substr(0, rest_.find_first_of(blanks_and_operators));
    PendingDocument document{.end = {}, .is_literal = has_any(written, "'\"\\")};
    while (!rest_.empty() && !has_any(rest_.substr(0, 1), blanks_and_operators))
      take_character(next(), document.end);
    pending_.push_back(std::move(document));
  }

  // The here-documents of the line that has just ended.
  void take_documents() {
    for (const PendingDocument& pending : std::exchange(pending_, {})) {
      const std::string_view text = rest_;
      std::size_t size = 0;
      bool has_end = false;
      while (!rest_.empty() && !has_end) {
        std::string_view line = rest_.substr(0, rest_.find('\n'));
        rest_.remove_prefix(std::min(line.size() + 1, rest_.size()));
        line.remove_prefix(std::min(line.find_first_not_of('\t'), line.size()));
        if (line.ends_with('\r')) line.remove_suffix(1);
        has_end = line == pending.end;
        if (!has_end) size = text.size() - rest_.size();
      }
      result_.hides_work |= !has_end;  // or "<<" was something else
      std::string document;
      if (pending.is_literal) {
        document = text.substr(0, size);
      } else {
        const std::string_view outer = std::exchange(rest_, text.substr(0, size));
        take_quoted('\0', document);
        rest_ = outer;
      }
      documents_.push_back(as_text(std::move(document)));
    }
  }

  void take_directories(const std::vector<std::string>& command) {
    for (std::size_t i = 0; i < command.size(); ++i) {
      const std::string_view word = command[i];
      const std::size_t sign = word.find('=');
      if (enters_next(word)) {
        const auto target = std::find_if(
            command.begin() + i + 1, command.end(),
            [](const std::string& next) { return !next.starts_with('-') || next == "-"; });
        if (target == command.end())
          result_.directories.emplace_back("~");
        else if (*target == "-")
          result_.directories.emplace_back(1, unknown_text);
        else
          result_.directories.push_back(*target);
      } else if (word.starts_with("-C")) {
        result_.directories.emplace_back(word.substr(2));
      } else if (sign != word.npos && enters_next(word.substr(0, sign))) {
        result_.directories.emplace_back(word.substr(sign + 1));
      } else if (word.starts_with("HOME=") || word.starts_with("PWD=") ||
                 word.starts_with("CDPATH=")) {
        result_.hides_work = true;  // "~" and `cd` now mean something else
      }
    }
  }

  const ShellSyntax syntax_;
  ShellCommand& result_;
  std::string_view rest_;
  int nesting_ = 0;
  bool is_sum_ = false;
  bool has_input_ = false;   // some program is given text to read
  bool runs_texts_ = false;  // some program runs commands that it is given
  std::vector<PendingDocument> pending_;
  std::vector<std::string> documents_;
};

}  // namespace

void read_shell_commands(const std::vector<std::string>& texts, ShellSyntax syntax,
                         ShellCommand& result) {
  Reader reader(syntax, result);
  for (const std::string& text : texts) reader.read(text);
  if (texts.size() > 1) reader.take_command(texts);
  reader.read_documents();
}

}  // namespace orvane::capture
