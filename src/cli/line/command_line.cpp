/*
 * Turns the words of a command line into a command with its values, a request for help or the
 * version, or a UsageError. find_path first parts the names of commands from the options and
 * values; parse_arguments then lets a Reader fill the command's own record and the GlobalOptions.
 * The Reader's steps have a fixed order: read takes the typed words, take_from fills gaps from
 * environment variables, and check looks for clashes and gaps. They share given_, the list of
 * arguments that were set.
 */
#include "cli/line/command_line.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <limits>
#include <utility>

#include "base/foreground_program.h"
#include "base/text.h"
#include "cli/line/commands.h"
#include "cli/line/misspelt.h"

namespace orvane::cli {
namespace {

struct Words {
  CommandPath path;
  std::vector<std::string> rest;  // options and values, wherever they stood
  std::optional<HelpRequest> help;
};

// Without a '=' find returns npos and substr keeps the whole word, so `--name=value` and `--name`
// both give `--name`.
std::string_view name_in(std::string_view word) { return word.substr(0, word.find('=')); }

// Whether a word is made like an option: "-x", "--name", "--name=value". Texts may begin like "- item", "-5" and
// "---"; whoever wants "--name" for a value writes it behind "=".
bool is_option(std::string_view word) {
  // Counting as an option keeps "--" from being taken as the value of the option before it.
  if (word == "--") return true;
  if (!word.starts_with('-')) return false;
  // Only the name is judged, so the value may hold anything. `-5` leaves `5` and `---` leaves `-`;
  // neither begins with a letter, so both are plain texts.
  const std::string_view name = name_in(word).substr(word.starts_with("--") ? 2 : 1);
  const auto is_letter = [](char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); };
  const auto may_follow = [&](char c) {
    return is_letter(c) || (c >= '0' && c <= '9') || c == '-' || c == '_';
  };
  return !name.empty() && is_letter(name[0]) && std::ranges::all_of(name, may_follow);
}

bool names(const Argument& argument, std::string_view word) {
  if (argument.kind == Argument::Kind::positional || word.empty()) return false;
  return argument.flag() == name_in(word) || argument.other_flag == name_in(word) ||
         (argument.short_name && word == std::string{'-', argument.short_name});
}

// What somebody has meant who typed the name of no command: one that looks like it, `auth login` for `login`, or `run claude`
// for an agent.
std::string meant_command(const CommandPath& path, const std::string& name) {
  // find_path treats "help" as a word of its own, so it is no declared command and has to be added
  // by hand.
  std::vector<std::string> names = {"help"}, members;
  for (const CommandPath& command : commands_below(path)) {
    if (command.back()->hides) continue;
    names.emplace_back(command.back()->name);
    for (const Command& member : command.back()->members)
      if (member.name == name) members.push_back(fmt::format("{} {}", names.back(), name));
  }
  if (path.empty() && is_agent(name)) return "run " + name;
  const std::string similar = misspelt(name, names);
  // A similar name at this level goes first. A member is proposed only if a single command has one
  // of exactly that name; with two there would be no telling which was meant.
  return similar.empty() && members.size() == 1 ? members.front() : similar;
}

// Goes one command deeper.
void enter(CommandPath& path, const std::string& name) {
  // The path keeps bare pointers, so the commands have to stay in place: find_command stores those
  // of the top level, and members live inside their parent.
  const Command* found = nullptr;
  if (path.empty()) {
    found = find_command(name);
  } else {
    const auto member = std::ranges::find(path.back()->members, name, &Command::name);
    if (member != path.back()->members.end()) found = &*member;
  }
  if (!found) {
    // The path still ends before the wrong name, so proposals come from the level where it was
    // typed and the help hint names the last command that was found. It is set here because
    // parse_command_line calls find_path outside its try block.
    UsageError error("cli-parse-unknown-command", {name}, meant_command(path, name));
    error.path = path;
    throw error;
  }
  path.push_back(found);
}

Words find_path(std::span<const std::string> words) {
  Words result;
  CommandPath& path = result.path;
  for (std::size_t i = 0; i < words.size(); ++i) {
    const std::string& word = words[i];
    // A command without members ends the path. All that follows goes to rest unread, so a later
    // `help` is an ordinary word for the Reader.
    if (!path.empty() && path.back()->members.empty()) {
      result.rest.insert(result.rest.end(), words.begin() + static_cast<std::ptrdiff_t>(i), words.end());
      break;
    }
    if (is_option(word)) {
      // The next word may be the value of a global option: in `orvane --config hook status` the
      // command is `status`.
      const bool takes_next = std::ranges::any_of(global_arguments(), [&](const Argument& argument) {
        return argument.flag() == word;
      });
      result.rest.push_back(word);
      // Only the bare flag takes the next word along; `--config=x` carries its value already. Both
      // go to rest, where the Reader reads them properly.
      if (takes_next && i + 1 < words.size()) result.rest.push_back(words[++i]);
    } else if (word == "help") {
      // Every word behind `help` must name a command, one level deeper each time: `help server
      // add` and `server help add` both end at {server, add}.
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
  // Without a command there is no record and only the global options are known, which is enough to
  // read what stands around an incomplete path.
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
  // The record is the object that holds the argument's member: the command's own, or the
  // GlobalOptions.
  struct Found {
    const Argument* argument;
    void* record;
  };
  std::optional<Found> find_option(std::string_view word) const;
  const Argument* next_positional() const;
  // Whether the agent's own words begin with this one.
  bool begins_rest(const Argument& place, std::string_view word) const;
  UsageError unknown(std::string_view word) const;
  // `source` is how people know where the value comes from.
  void set(const Found& found, std::string_view value, const std::string& source);
  void set(const Found& found, std::string_view value) { set(found, value, found.argument->usage()); }
  bool is_given(const Argument& argument) const { return std::ranges::count(given_, &argument) > 0; }
  bool is_given(std::string_view id) const { return std::ranges::count(given_, id, &Argument::id) > 0; }
  // The id must be that of one of the command's own arguments; the declarations have to see to it.
  const Argument& own(std::string_view id) const { return *std::ranges::find(own_, id, &Argument::id); }
  // What was typed and can't stand beside the argument.
  const Argument* rival(const Argument& argument) const;

  // own_ is a reference, so the empty list has to outlive the Reader.
  static inline const std::vector<Argument> none_{};
  const std::vector<Argument>& own_;
  GlobalOptions& globals_;
  std::shared_ptr<void> values_;
  // In the order of setting; an argument that collects values stands here once for each time it
  // was given. The pointers lead into own_ and global_arguments().
  std::vector<const Argument*> given_;
  std::size_t typed_ = 0;  // so many of them; the others come from variables
};

std::optional<Reader::Found> Reader::find_option(std::string_view word) const {
  // The command's own options come first and so win over a global one of the same name.
  for (const Argument& argument : own_)
    if (names(argument, word)) return Found{&argument, values_.get()};
  for (const Argument& argument : global_arguments())
    if (names(argument, word)) return Found{&argument, &globals_};
  return std::nullopt;
}

const Argument* Reader::next_positional() const {
  // Declaration order decides. One that collects values is never used up, so a positional declared
  // behind it would get nothing.
  for (const Argument& argument : own_) {
    if (argument.kind == Argument::Kind::positional && (argument.add || !is_given(argument)))
      return &argument;
  }
  return nullptr;
}

bool Reader::begins_rest(const Argument& place, std::string_view word) const {
  if (!place.takes_rest) return false;
  const auto is_place = [](const Argument* argument) { return argument->kind == Argument::Kind::positional; };
  const bool is_ours = find_option(word) || word == "-h" || word == "--help" || word == "--";
  // Once a positional has been given, even our own options belong to the rest; before that, only a
  // word that we don't know begins it. So in `agent --small 4` the option goes to the agent.
  return !is_ours || std::ranges::any_of(given_, is_place);
}

UsageError Reader::unknown(std::string_view word) const {
  // `--help` is handled in read and not declared, so it is added for the proposals.
  std::vector<std::string> flags = {"--help"};
  for (const auto* arguments : {&own_, &global_arguments()})
    for (const Argument& argument : *arguments)
      if (argument.kind != Argument::Kind::positional && !argument.hides) flags.push_back(argument.flag());
  // Cuts off the value, which would spoil the comparison with the flags.
  word = name_in(word);
  return UsageError("cli-parse-unknown-argument", {std::string(word)}, misspelt(word, flags));
}

void check_bounds(const Argument& argument, std::string_view text) {
  const auto type = argument.type().bounds();
  if (!type || argument.read) return;
  constexpr std::uint64_t greatest_signed = std::numeric_limits<std::int64_t>::max();
  const std::int64_t least = argument.least.value_or(type->least);
  const std::uint64_t greatest = argument.greatest.value_or(type->greatest);
  const auto check = [&](auto number) {
    // The number may be signed or unsigned while the limits are one of each. Plain operators would
    // turn -1 into a huge number and let it pass the lower limit.
    if (std::cmp_greater_equal(number, least) && std::cmp_less_equal(number, greatest)) return;
    throw std::runtime_error(
        fmt::format("{} is not in {}..{}{}", number, least, greatest < greatest_signed ? "=" : "", greatest));
  };
  // Reads in the widest type rather than the member's own, so that 70000 for a 16-bit member bound
  // to 1..=500 is answered with that range and not with a failed conversion.
  const json::Value given(text);
  if (type->greatest > greatest_signed)
    check(record::from_json<std::uint64_t>(given, record::Source::texts));
  else
    check(record::from_json<std::int64_t>(given, record::Source::texts));
}

void Reader::set(const Found& found, std::string_view value, const std::string& source) {
  const Argument& argument = *found.argument;
  // Only arguments that collect values may come twice. take_from skips what is already given, so a
  // variable never ends up here as a repetition.
  if (is_given(argument) && !argument.add)
    throw UsageError("cli-parse-conflicting-arguments", {argument.usage(), "it was given twice"});
  given_.push_back(&argument);
  if (argument.is_secret) hide_own_word(value);
  void* member = argument.at(found.record);
  try {
    check_bounds(argument, value);
    if (argument.read) {
      argument.read(member, value);
    } else if (argument.add) {
      // With splits, `a,b` is added as two items; otherwise the value is one item, commas
      // included.
      for (const std::string_view item : argument.splits ? text::split(value, ',') : std::vector{value})
        argument.add(member, json::Value(item));
    } else {
      argument.type().read(json::Value(value), member, record::Source::texts);
    }
  } catch (const std::runtime_error& error) {
    std::vector<std::string> details = {source};
    // An empty value would leave a gap between two semicolons in the message.
    if (!value.empty() && !argument.is_secret) details.emplace_back(value);
    const record::Names* const names = argument.read ? nullptr : argument.type().names();
    // The names are looked at only after reading has failed. If the value is among them, something
    // else was wrong and the general message below applies.
    if (names && !names->find(value)) {
      std::vector<std::string> accepted;  // without the other names under which each is read
      for (const record::Name& entry : names->all()) accepted.emplace_back(entry.name);
      const std::vector<std::string_view> shown(accepted.begin(), accepted.end());
      details.push_back(fmt::format("unknown variant `{}`{}", value, record::expected_names(shown, "variants")));
      throw UsageError("cli-parse-invalid-value", std::move(details), misspelt(value, accepted));
    }
    if (argument.read || !argument.is_secret) details.emplace_back(error.what());
    throw UsageError("cli-parse-invalid-value", std::move(details));
  }
}

std::optional<std::string> Reader::read(const std::vector<std::string>& words) {
  bool options_ended = false;
  for (std::size_t i = 0; i < words.size(); ++i) {
    const std::string& word = words[i];
    // Asked anew for each word, since every value that is set may move on to the next positional.
    const Argument* const place = next_positional();
    const bool is_rest = place && begins_rest(*place, word);
    // Only the first "--" is dropped. A later one is a value, and so is one that belongs to the
    // rest.
    if (!options_ended && !is_rest && word == "--") {
      options_ended = true;
      continue;
    }
    if (options_ended || is_rest || !is_option(word)) {
      if (!place) throw unknown(word);
      set({place, values_.get()}, word);
      // Once the rest has begun, no later word is looked at as an option.
      options_ended |= place->takes_rest;
      continue;
    }
    // Returns before anything is checked for completeness, so help is given even when required
    // arguments are missing. A bad value in front of it is still refused.
    if (word == "-h" || word == "--help") return word;

    const auto found = find_option(word);
    if (!found) throw unknown(word);
    const std::string usage = found->argument->usage();
    const std::size_t equals = word.find('=');
    // A flag is stored as the text "true" and refuses a value. Other options take what follows
    // '='. Without it, one whose value is optional gets an empty text and leaves the next word
    // alone, so in `--jail here` the word is a positional; the others take the next word.
    if (found->argument->kind == Argument::Kind::flag) {
      if (equals != word.npos) throw UsageError("cli-parse-value-count", {usage, word.substr(equals + 1)});
      set(*found, "true");
    } else if (equals != word.npos) {
      set(*found, std::string_view(word).substr(equals + 1));
    } else if (found->argument->is_value_optional) {
      set(*found, "");
    } else {
      // A next word that looks like an option means that the value was forgotten: `--key --locale`
      // is refused, while `--key -5` is taken.
      if (i + 1 == words.size() || is_option(words[i + 1])) throw UsageError("cli-parse-value-count", {usage});
      set(*found, words[++i]);
    }
  }
  return std::nullopt;
}

const Argument* Reader::rival(const Argument& argument) const {
  // Looks at one side's declaration only; the caller asks both ways round, so it is enough if one
  // of the two names the other.
  const auto excludes = [](const Argument& one, const Argument& other) {
    return one.alternative == other.id || std::ranges::count(one.excluded, other.id) > 0;
  };
  for (std::size_t i = 0; i < typed_; ++i)
    if (excludes(argument, *given_[i]) || excludes(*given_[i], argument)) return given_[i];
  return nullptr;
}

void Reader::take_from(const ProcessEnv& env) {
  // Fixed before any variable is read, so that only typed arguments count as rivals. Until then it
  // is 0, and check would find no clash.
  typed_ = given_.size();
  for (const Argument& argument : own_) {
    // A variable that clashes with a typed argument is passed over without a word, and its value
    // isn't even read.
    if (argument.environment.empty() || is_given(argument) || rival(argument)) continue;
    if (const auto value = env.text(argument.environment)) set({&argument, values_.get()}, *value, std::string(argument.environment));
  }
}

void Reader::check() const {
  for (std::size_t i = 0; i < typed_; ++i) {
    if (const Argument* other = rival(*given_[i]))
      throw UsageError("cli-parse-conflicting-arguments", {given_[i]->usage(), other->usage()});
  }
  std::vector<std::string> missing;
  // Two rules may ask for the same argument, one because a companion needs it and one because its
  // substitute is absent; it is named once.
  const auto miss = [&](const std::string& usage) {
    if (!std::ranges::count(missing, usage)) missing.push_back(usage);
  };
  // An empty id means that no such relation was declared, not that something is absent.
  const auto is_absent = [&](std::string_view id) { return !id.empty() && !is_given(id); };
  for (const Argument& argument : own_) {
    // Here values from variables count as given, unlike in the search for clashes above.
    if (is_given(argument)) {
      if (is_absent(argument.companion)) miss(own(argument.companion).usage());
    } else if (argument.needed || is_absent(argument.substitute)) {
      miss(argument.usage());
    } else if (is_absent(argument.alternative)) {
      miss(argument.usage() + " | " + own(argument.alternative).usage());
    }
  }
  if (!missing.empty()) throw UsageError("cli-parse-required-argument", std::move(missing));
}

// No directory is ever meant by an empty text: a script has left a variable unset.
void read_path(void* member, std::string_view text) {
  // The cast below fits only members of type std::optional<std::filesystem::path>.
  if (text::is_blank(text)) throw std::runtime_error("the path is empty");
  *static_cast<std::optional<std::filesystem::path>*>(member) = text;
}

}  // namespace

const std::vector<Argument>& global_arguments() {
  static const std::vector<Argument> arguments = {
      option<&GlobalOptions::language>("language").read_by([](void* member, std::string_view text) {
        const auto language = parse_language(text);
        // Reader::set adds this text to the details of the usage error.
        if (!language) throw std::runtime_error(std::string(supported_languages));
        *static_cast<std::optional<Language>*>(member) = language;
      }),
      option<&GlobalOptions::data_dir>("data_dir").read_by(read_path),
      option<&GlobalOptions::config>("config").read_by(read_path),
  };
  return arguments;
}

std::string command_name(const CommandPath& path) {
  std::string name = "orvane";
  for (const Command* command : path) name += fmt::format(" {}", command->name);
  return name;
}

// The base is built before the members, so the details are still there to be joined when what() is
// made. id_ is only a view: the id must outlive the error, as a literal does.
UsageError::UsageError(std::string_view id, std::vector<std::string> details, std::string meant)
    : std::runtime_error(fmt::format("{}: {}", id, fmt::join(details, "; "))),
      id_(id),
      details_(std::move(details)),
      meant_(std::move(meant)) {}

std::string UsageError::text(const Localizer& localizer) const {
  std::vector<std::string> details;
  for (const std::string& detail : details_) details.push_back(localizer.diagnostic(detail));
  std::string message = fmt::format("{}{}{}\n", localizer.text(id_), details.empty() ? "" : ": ", fmt::join(details, "; "));
  if (!meant_.empty()) message += localizer.text("cli-parse-did-you-mean", {{"word", meant_}}) + "\n";
  // The message already ends its line, so the hint follows after a blank one. It relies on the
  // path having been filled in by whoever caught or threw the error.
  return fmt::format("{}\n{}\n", message, localizer.text("cli-parse-help-hint", {{"command", command_name(path)}}));
}

Parsed parse_command_line(std::span<const std::string> words, const ProcessEnv& env) {
  if (words.empty()) return HelpRequest{.in_full = false, .for_want_of_a_command = true};
  const Words found = find_path(words);
  // Options in front of `help` are not read, so mistakes in them go unmentioned.
  if (found.help) return *found.help;

  if (found.path.empty() && !found.rest.empty() &&
      (found.rest.back() == "-V" || found.rest.back() == "--version"))
    return VersionRequest{};
  try {
    return parse_arguments(found.path, found.rest, env);
  } catch (UsageError& error) {
    // The Reader knows nothing of the path. Whoever calls parse_arguments directly has to set it
    // likewise.
    error.path = found.path;
    throw;
  }
}

Parsed parse_arguments(const CommandPath& path, const std::vector<std::string>& words,
                       const ProcessEnv& env) {
  CommandLine line{};
  // A command with members only groups others and can't be run itself.
  const bool complete = !path.empty() && path.back()->members.empty();
  if (complete) line.command = path.back();
  Reader reader(line.command, line.globals);
  if (const auto help = reader.read(words)) return HelpRequest{path, *help == "--help"};
  if (!complete) {
    // `orvane server` alone gets short help; with options but no member behind it, it is an error.
    if (!path.empty() && words.empty()) return HelpRequest{path, false, true};
    throw UsageError("cli-parse-missing-command");
  }
  reader.take_from(env);
  reader.check();
  // Shares ownership, so the record outlives the Reader.
  line.arguments = reader.values();
  return line;
}

Language initial_language(std::span<const std::string> words, const ProcessEnv& env) {
  constexpr std::string_view name = "--language";
  std::optional<Language> language;
  if (const auto set = env.text("ORVANE_LANGUAGE")) language = parse_language(*set);
  for (std::size_t i = 0; i < words.size() && words[i] != "--"; ++i) {
    // An invalid language is passed over here and leaves an earlier valid one standing; the real
    // reading reports it later.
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
