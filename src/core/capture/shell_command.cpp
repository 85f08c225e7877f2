#include "core/capture/shell_command.h"

#include <algorithm>
#include <span>
#include <utility>

#include "base/text.h"
#include "core/capture/place.h"
#include "core/capture/shell_programs.h"
#include "core/capture/shell_variables.h"
#include "core/capture/shell_words.h"

namespace orvane::capture {
namespace {

constexpr int deepest_nesting = 32;
constexpr std::size_t most_documents = 64;
constexpr std::size_t most_words = 20'000;

constexpr std::string_view blanks_and_operators = " \t\r\n;&|()<>";

// "if (...)" of PowerShell
bool takes_condition(std::string_view word) {
  constexpr std::string_view words[] = {"elseif", "for", "foreach", "if", "in", "switch", "while"};
  return std::ranges::count(words, word) > 0;
}

class Reader {
 public:
  Reader(ShellSyntax syntax, ShellCommand& result) : syntax_(syntax), result_(result) {}

  void read(std::string_view script) {
    const std::string_view outer_rest = std::exchange(rest_, script);
    const std::string_view outer_script = std::exchange(script_, script);
    const LoopVariables outer_loops = std::exchange(loops_, LoopVariables(script));
    read_commands('\0');
    loops_ = outer_loops;
    script_ = outer_script;
    rest_ = outer_rest;
  }

  // One command without operators, as its words.
  void take_command(const std::vector<std::string>& words) {
    take_directories(words);
    std::vector<std::string> command;
    for (const std::string& word : words) {
      if (result_.words.size() + command.size() > most_words) return stop_reading();
      add_texts_of(word, command);
    }
    const ProgramTraits traits = program_traits(command);
    result_.reads_trees |= traits.reads_trees;
    result_.hides_work |=
        traits.opens_others || traits.hides_work || (traits.runs_input && has_input_);
    runs_texts_ |= traits.runs_texts;
    loops_.learn_from(std::span(command).subspan(traits.first_program));
    for (std::size_t i = 0; i < command.size(); ++i) {
      std::string& word = command[i];
      if (traits.runs_texts) {
        word = as_text(std::move(word));
        read_again(word);
      }
      const bool is_folder =
          traits.reads_below || (traits.takes_folders && word.find('.', 1) == word.npos);
      if (is_folder && i > 0 && !word.starts_with('-')) result_.words.push_back(word + "/**");
      const bool opens_file = !traits.shows_nothing && !is_sum_ && i >= traits.first_program;
      take_word(std::move(word), opens_file);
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

  // A command of which some words have been read.
  struct Command {
    const char group_end;  // behind which the commands around it go on
    std::vector<std::string> words{};
    std::string word{};  // the next one
    bool is_in_word = false;
    bool is_opened = false;      // the next word, by the shell itself, whatever the program does
    bool is_comparison = false;  // "<" redirects nothing
  };

  // A word of a command that runs what it is given.
  void read_again(const std::string& word) {
    const bool may_differ = has_any(word, blanks_and_operators) || has_any(word, "*?[{$`'\"\\");
    if (may_differ && word != script_) read(word);
  }

  void take_word(std::string word, bool opens_file) {
    if (has_any(word, blanks_and_operators)) result_.texts.push_back(as_text(word));
    if (syntax_ == ShellSyntax::windows && word.find('^') != word.npos)  // an escape in cmd.exe
      result_.words.push_back(text::replace_all(word, "^", ""));
    if (opens_file || word.find(unknown_text) == word.npos)
      result_.words.push_back(std::move(word));
  }

  // Up to `end`, or all of it for '\0'.
  void read_commands(char end) {
    const Level level(*this);
    Command command{.group_end = end, .is_comparison = is_sum_};
    while (!rest_.empty() && (rest_.front() != end || end == '\0')) read_on(next(), command);
    end_command(command);
  }

  void read_on(char c, Command& command) {
    if (c == ' ' || c == '\t' || c == '\r') {
      end_word(command);
    } else if (c == '\n') {
      end_command(command);
      take_documents();
    } else if (c == ';' || c == '&' || c == ')') {
      end_command(command);
    } else if (c == '|') {
      end_command(command);
      if (!skip("|")) has_input_ = true;
    } else if (c == '(') {
      take_group(command);
    } else if (c == '<' || c == '>') {
      end_word(command);
      if (c == '<' && skip("<")) return take_input_text();
      if (!skip("&")) skip("|");
      command.is_opened = !command.is_comparison && !rest_.starts_with('(');
    } else if (c == '#' && !command.is_in_word) {
      const char* const ends = command.group_end == '`' ? "\n`" : "\n";
      rest_.remove_prefix(std::min(rest_.find_first_of(ends), rest_.size()));
    } else {
      command.is_in_word = true;
      take_character(c, command.word);
    }
  }

  void end_word(Command& command) {
    if (!std::exchange(command.is_in_word, false)) return;
    const std::string word = std::exchange(command.word, {});
    if (std::exchange(command.is_opened, false)) add_texts_of(word, result_.words);
    command.is_comparison |= word == "[[";
    command.words.push_back(word);
  }

  void end_command(Command& command) {
    end_word(command);
    command.is_comparison = is_sum_;
    const std::vector<std::string> words = std::exchange(command.words, {});
    if (words.empty()) return;
    // The brackets behind its patterns look like the end of the group.
    if (command.group_end == ')' && words.front() == "case") result_.hides_work = true;
    take_command(words);
  }

  // A subshell, or the choice of names and lists that may stand within a word.
  void take_group(Command& command) {
    if (command.is_in_word && skip(")")) return end_command(command);  // "name()" begins a function
    read_commands(')');
    expect(')');
    if (!rest_.empty() && !has_any(rest_.substr(0, 1), blanks_and_operators))
      command.is_in_word = true;
    if (syntax_ == ShellSyntax::windows && !command.words.empty() &&
        !takes_condition(command.words.back()))
      command.is_in_word = true;  // "cat (...)" is given what comes out of the group
    if (command.is_in_word) command.word += unknown_text;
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
    } else if (c == '%' && syntax_ == ShellSyntax::windows) {
      take_percent(word);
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
      } else if (c == '`' || (c == '%' && syntax_ == ShellSyntax::windows)) {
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
    const bool is_in_name =
        !word.empty() && (is_name_character(word.back()) || has_any({&word.back(), 1}, ".}"));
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
      word += as_text(loops_.value_of(name));
  }

  // "%NAME%". What is shorter is a format, as in "%Y%m%d".
  void take_percent(std::string& word) {
    const std::string_view rest = rest_;
    const std::string_view name = take_name();
    if (name.size() > 1 && skip("%")) {
      take_value(name == "CD" ? "PWD" : name == "USERPROFILE" ? "HOME" : name, word);
    } else {
      rest_ = rest;
      word += '%';
    }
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
      add_texts_of(change.substr(sign + 1), result_.words);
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
      const std::string_view text = take_lines_before(pending.end);
      std::string document(pending.is_literal ? text : "");
      if (!pending.is_literal) {
        const std::string_view outer = std::exchange(rest_, text);
        take_quoted('\0', document);
        rest_ = outer;
      }
      documents_.push_back(as_text(std::move(document)));
    }
  }

  std::string_view take_lines_before(std::string_view end) {
    const std::string_view text = rest_;
    while (!rest_.empty()) {
      const std::size_t size = text.size() - rest_.size();
      std::string_view line = rest_.substr(0, rest_.find('\n'));
      rest_.remove_prefix(std::min(line.size() + 1, rest_.size()));
      line.remove_prefix(std::min(line.find_first_not_of('\t'), line.size()));
      if (line.ends_with('\r')) line.remove_suffix(1);
      if (line == end) return text.substr(0, size);
    }
    result_.hides_work = true;  // or "<<" was something else
    return text;
  }

  void take_directories(const std::vector<std::string>& command) {
    for (std::size_t i = 0; i < command.size(); ++i) {
      const std::string directory = directory_entered(std::span(command).subspan(i));
      if (!directory.empty()) add_texts_of(directory, result_.directories);
      for (const char* variable : {"HOME=", "PWD=", "CDPATH="})
        result_.hides_work |= command[i].starts_with(variable);  // "~" and `cd` mean something else
    }
  }

  const ShellSyntax syntax_;
  ShellCommand& result_;
  std::string_view script_;
  std::string_view rest_;  // of it
  LoopVariables loops_{{}};  // of it too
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
  if (texts.size() > 1) {
    std::vector<std::string> words;
    for (const std::string& text : texts) words.push_back(quoted(text));
    reader.take_command(words);
  }
  reader.read_documents();
}

}  // namespace orvane::capture
