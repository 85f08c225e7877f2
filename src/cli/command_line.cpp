/*
 * Turns the words of a command line into a command with its filled record, or into a request for
 * help or the version; what doesn't fit is thrown as a UsageError. find_path first separates the
 * names of commands from the rest. A Reader then matches the rest with the arguments of the
 * command and of the program, and writes the values straight into their records. The environment
 * comes after the words and the check for missing or conflicting arguments last, since both depend
 * on what was given before. initial_language looks through the words by itself and doesn't throw
 * over a language it can't read.
 */
#include "cli/command_line.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>

#include "cli/commands.h"

namespace orvane::cli {
namespace {

struct Words {
  CommandPath path;
  std::vector<std::string> rest;  // options and values, wherever they stood
  std::optional<HelpRequest> help;
};

// A single "-" is a value, but "-5" and "--" count as options here.
bool is_option(std::string_view word) { return word.size() > 1 && word.starts_with('-'); }
std::string_view name_in(std::string_view word) { return word.substr(0, word.find('=')); }

// A short name must be the whole word: where "-n" is known, neither "-n5" nor "-n=5" is. Long
// names are compared up to the "=".
bool names(const Argument& argument, std::string_view word) {
  if (argument.kind == Argument::Kind::positional || word.empty()) return false;
  return argument.flag() == name_in(word) || argument.other_flag == name_in(word) ||
         (argument.short_name && word == std::string{'-', argument.short_name});
}

// Goes one command deeper.
void enter(CommandPath& path, const std::string& name) {
  // The path keeps pointers to commands and to members inside them, so these must outlive it.
  const Command* found = nullptr;
  if (path.empty()) {
    found = find_command(name);
  } else {
    const auto member = std::ranges::find(path.back()->members, name, &Command::name);
    if (member != path.back()->members.end()) found = &*member;
  }
  if (!found) throw UsageError("cli-parse-unknown-command", {name});
  path.push_back(found);
}

Words find_path(std::span<const std::string> words) {
  Words result;
  CommandPath& path = result.path;
  for (std::size_t i = 0; i < words.size(); ++i) {
    const std::string& word = words[i];
    // A command without members ends the path, and what follows is left unread, even "help": in
    // `api-key revoke help` it is the id.
    if (!path.empty() && path.back()->members.empty()) {
      result.rest.insert(result.rest.end(), words.begin() + static_cast<std::ptrdiff_t>(i), words.end());
      break;
    }
    if (is_option(word)) {
      // The next word may be the value of a global option: in `orvane --config hook status` the
      // command is `status`.
      const bool takes_next = std::ranges::any_of(global_arguments(), [&](const Argument& argument) {
        // The whole word is compared, so "--config=x", which brings its value along, doesn't take
        // the next word.
        return argument.flag() == word;
      });
      result.rest.push_back(word);
      if (takes_next && i + 1 < words.size()) result.rest.push_back(words[++i]);
    } else if (word == "help") {
      // Help may stand before or between the names: `help api-key add` and `api-key help add` give
      // the same path. Everything behind it must be the name of a command, or enter throws.
      for (const std::string& name : words.subspan(i + 1)) enter(path, name);
      result.help = HelpRequest{path, true};
      break;
    } else {
      enter(path, word);
    }
  }
  return result;
}

// Reads options and values into the records of the command and of the program.
class Reader {
 public:
  // Without a command there is no record, and own_ refers to the empty none_, which is static
  // because a reference needs something that lasts. Global options can still be read that way.
  Reader(const Command* command, GlobalOptions& globals)
      : own_(command ? command->arguments : none_),
        globals_(globals),
        values_(command ? command->new_arguments() : nullptr) {}

  // Stops at a request for help and returns it.
  std::optional<std::string> read(const std::vector<std::string>& words);
  void take_from(const ProcessEnv& env);
  void check() const;
  const std::shared_ptr<void>& values() const { return values_; }

 private:
  // An argument and the record it writes to: the command's own values or the program's globals.
  struct Found {
    const Argument* argument;
    void* record;
  };
  std::optional<Found> find_option(std::string_view word) const;
  const Argument* next_positional() const;
  void set(const Found& found, std::string_view value);
  // Arguments are told apart by address, so the lists they stand in must not be copied or grow
  // while a Reader is at work.
  bool is_given(const Argument& argument) const { return std::ranges::count(given_, &argument) > 0; }

  static inline const std::vector<Argument> none_{};
  const std::vector<Argument>& own_;
  GlobalOptions& globals_;
  std::shared_ptr<void> values_;
  std::vector<const Argument*> given_;
};

std::optional<Reader::Found> Reader::find_option(std::string_view word) const {
  // The command's own arguments come first, so they win over a global option of the same name.
  for (const Argument& argument : own_)
    if (names(argument, word)) return Found{&argument, values_.get()};
  for (const Argument& argument : global_arguments())
    if (names(argument, word)) return Found{&argument, &globals_};
  return std::nullopt;
}

// A positional with add is never used up, so one declared after it would get nothing.
const Argument* Reader::next_positional() const {
  for (const Argument& argument : own_) {
    if (argument.kind == Argument::Kind::positional && (argument.add || !is_given(argument)))
      return &argument;
  }
  return nullptr;
}

void Reader::set(const Found& found, std::string_view value) {
  const Argument& argument = *found.argument;
  // A second `--label` is an error, while arguments with add collect their values.
  if (is_given(argument) && !argument.add)
    throw UsageError("cli-parse-conflicting-arguments", {argument.usage()});
  given_.push_back(&argument);
  void* member = argument.at(found.record);
  try {
    // An argument's own reader goes before add, and add before the general reading by type. A
    // runtime_error from any of them becomes a UsageError that names the argument and the value;
    // other exceptions pass through.
    if (argument.read) argument.read(member, value);
    else if (argument.add) argument.add(member, json::Value(value));
    else argument.type().read(json::Value(value), member, record::Source::texts);
  } catch (const std::runtime_error& error) {
    throw UsageError("cli-parse-invalid-value", {argument.usage(), std::string(value), error.what()});
  }
}

// Words behind a request for help aren't looked at, but a mistake before it is still thrown.
std::optional<std::string> Reader::read(const std::vector<std::string>& words) {
  bool options_ended = false;
  for (std::size_t i = 0; i < words.size(); ++i) {
    const std::string& word = words[i];
    // Only the first "--" is dropped. A second one is a value like any other.
    if (!options_ended && word == "--") {
      options_ended = true;
      continue;
    }
    if (options_ended || !is_option(word)) {
      const Argument* place = next_positional();
      if (!place) throw UsageError("cli-parse-unknown-argument", {word});
      set({place, values_.get()}, word);
      // From here on words that look like options go to positionals too, as if "--" had been
      // written.
      options_ended |= place->takes_rest;
      continue;
    }
    if (word == "-h" || word == "--help") return word;

    const auto found = find_option(word);
    if (!found) throw UsageError("cli-parse-unknown-argument", {std::string(name_in(word))});
    const std::string usage = found->argument->usage();
    // The first "=" divides: "--label=a=b" gives "a=b", and "--label=" an empty value.
    const std::size_t equals = word.find('=');
    if (found->argument->kind == Argument::Kind::flag) {
      // A flag takes no value, not even a sensible one: "--json=false" is refused.
      if (equals != word.npos) throw UsageError("cli-parse-value-count", {usage, word.substr(equals + 1)});
      set(*found, "true");
    } else if (equals != word.npos) {
      set(*found, std::string_view(word).substr(equals + 1));
    } else {
      // A value may begin with "-" (a list item, a negative number), but an option is never a value.
      if (i + 1 == words.size() || words[i + 1] == "--" || find_option(words[i + 1]))
        throw UsageError("cli-parse-value-count", {usage});
      set(*found, words[++i]);
    }
  }
  return std::nullopt;
}

// Must follow read. What the words gave is skipped here, so they win; the other way round, set
// would refuse the word as a repetition. A value from the environment counts as given, so it
// satisfies needed and can conflict with others in check.
void Reader::take_from(const ProcessEnv& env) {
  for (const Argument& argument : own_) {
    if (argument.environment.empty() || is_given(argument)) continue;
    if (const auto value = env.text(argument.environment)) set({&argument, values_.get()}, *value);
  }
}

void Reader::check() const {
  for (const Argument& argument : own_) {
    if (argument.needed && !is_given(argument))
      throw UsageError("cli-parse-required-argument", {argument.usage()});
  }
  // Every given argument is compared with every other in both directions, so it is enough if one
  // of two names the other as excluded.
  for (const Argument* argument : given_) {
    for (const Argument* other : given_) {
      if (std::ranges::count(argument->excluded, other->id))
        throw UsageError("cli-parse-conflicting-arguments", {argument->usage(), other->usage()});
    }
  }
}

}  // namespace

// Built once and then kept, because Reader and find_option hold pointers into it.
const std::vector<Argument>& global_arguments() {
  static const std::vector<Argument> arguments = {
      option<&GlobalOptions::language>("language").read_by([](void* member, std::string_view text) {
        // The list of languages is thrown as plain text, and Reader::set makes it the last detail
        // of its UsageError.
        const auto language = parse_language(text);
        if (!language) throw std::runtime_error(std::string(supported_languages));
        *static_cast<std::optional<Language>*>(member) = language;
      }),
      option<&GlobalOptions::data_dir>("data_dir"),
      option<&GlobalOptions::config>("config"),
  };
  return arguments;
}

// The base class is initialised before details_, so the details are joined before they are moved
// away. Its text is for programmers; what users read comes from text.
UsageError::UsageError(std::string_view id, std::vector<std::string> details)
    : std::runtime_error(fmt::format("{}: {}", id, fmt::join(details, "; "))),
      id_(id),
      details_(std::move(details)) {}

std::string UsageError::text(const Localizer& localizer) const {
  std::vector<std::string> details;
  for (const std::string& detail : details_) details.push_back(localizer.diagnostic(detail));
  return fmt::format("{}{}{}\n\n{}\n", localizer.text(id_), details.empty() ? "" : ": ",
                     fmt::join(details, "; "), localizer.text("cli-parse-help-hint"));
}

Parsed parse_command_line(std::span<const std::string> words, const ProcessEnv& env) {
  if (words.empty()) return HelpRequest{.in_full = false, .for_want_of_a_command = true};
  const Words found = find_path(words);
  if (found.help) return *found.help;

  const CommandPath& path = found.path;
  // This has to come before the Reader, which knows no such option and would throw. After the name
  // of a command it doesn't apply.
  if (path.empty() && !found.rest.empty() &&
      (found.rest.back() == "-V" || found.rest.back() == "--version"))
    return VersionRequest{};
  CommandLine line{};
  const bool complete = !path.empty() && path.back()->members.empty();
  if (complete) line.command = path.back();
  // It also runs when the command is incomplete, so that `api-key --help` works and an unknown
  // option is named.
  Reader reader(line.command, line.globals);
  if (const auto help = reader.read(found.rest)) return HelpRequest{path, *help == "--help"};
  if (!complete) {
    // `orvane api-key` alone shows help, but with options and no command, as in `orvane --config
    // x`, something was meant and it is an error.
    if (!path.empty() && found.rest.empty())
      return HelpRequest{path, false, true};
    throw UsageError("cli-parse-missing-command");
  }
  reader.take_from(env);
  reader.check();
  line.arguments = reader.values();
  return line;
}

Language initial_language(std::span<const std::string> words, const ProcessEnv& env) {
  constexpr std::string_view name = "--language";
  std::optional<Language> language;
  if (const auto set = env.text("ORVANE_LANGUAGE")) language = parse_language(*set);
  for (std::size_t i = 0; i < words.size() && words[i] != "--"; ++i) {
    std::optional<Language> given;
    if (words[i] == name && i + 1 < words.size() && words[i + 1] != "--")
      given = parse_language(words[++i]);
    else if (words[i].starts_with(name) && words[i].size() > name.size() && words[i][name.size()] == '=')
      given = parse_language(std::string_view(words[i]).substr(name.size() + 1));
    if (given) language = given;
  }
  return language.value_or(Language::english);
}

}  // namespace orvane::cli
