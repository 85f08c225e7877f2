#include "cli/commands/completions.h"

#include <fmt/format.h>
#include <string>

#include "base/embedded.h"
#include "base/terminal.h"
#include "base/text.h"
#include "cli/line/commands.h"
#include "cli/line/help.h"
#include "cli/line/invocation.h"

namespace orvane::cli {
namespace {

enum class Shell { bash, elvish, fish, powershell, zsh };
const record::Names& names_of(Shell) {
  using enum Shell;
  static const record::Names names("Shell", {{bash, "bash"},
                                             {elvish, "elvish"},
                                             {fish, "fish"},
                                             {powershell, "powershell"},
                                             {zsh, "zsh"}});
  return names;
}

struct CompletionsArgs {
  Shell shell = Shell::bash;
};

// What may come next on a command line, one line each: the words so far, the next word and what it
// is, with tabs between them. Options are not among the words so far, except for one that waits for
// its value:
//
//   orvane server             add          Register a server profile, or replace one ...
//   orvane serve              --transport  Transport to expose the MCP server on
//   orvane serve --transport  http
//   orvane serve --bind                    (any value)
//
// Each shell has a script in completions/ that looks its answers up in this list.
class WordList {
 public:
  explicit WordList(const Localizer& localizer) : localizer_(localizer) {
    add_command("orvane", {});
  }

  const std::string& text() const { return text_; }

 private:
  void add(std::string_view place, std::string_view word, std::string_view description = {}) {
    // Each shell has the list in single quotes.
    const std::string text = text::replace_all(first_clause(std::string(description)), "'", "’");
    text_ += fmt::format("{}\t{}\t{}\n", place, word, text::shortened_to_characters(text, 80));
  }

  void add_command(const std::string& place, const CommandPath& path) {
    for (const CommandPath& command : commands_below(path)) {
      const std::string_view name = command.back()->name;
      if (command.back()->hides) continue;
      add(place, name, brief(command, localizer_));
      add_command(fmt::format("{} {}", place, name), command);
    }
    if (!path.empty())
      for (const Argument& argument : path.back()->arguments) add_argument(place, path, argument);
    for (const Argument& argument : global_arguments()) add_argument(place, {}, argument);
    add(place, "--help", localizer_.text("cli-help-option-help"));
  }

  void add_argument(const std::string& place, const CommandPath& path, const Argument& argument) {
    if (argument.hides) return;
    if (argument.kind == Argument::Kind::positional) return add_values(place, argument);
    std::vector<std::string> flags = {argument.flag()};
    if (argument.short_name) flags.push_back({'-', argument.short_name});
    for (const std::string& flag : flags) {
      add(place, flag, about(path, argument, localizer_));
      // Where a value is optional, the next word is none.
      if (!argument.is_value_optional) add_values(place + " " + flag, argument);
    }
  }

  void add_values(const std::string& place, const Argument& argument) {
    if (const record::Names* names = argument.type().names()) {
      for (const record::Name& name : names->all()) add(place, name.name);
    } else if (argument.kind == Argument::Kind::option) {
      add(place, "");
    }
  }

  const Localizer& localizer_;
  std::string text_;
};

int run(const CompletionsArgs& args, Invocation& invocation) {
  const auto path = fmt::format("cli/commands/completions/{}.txt", record::name(args.shell));
  write_stdout(text::replace_all(std::string(embedded::text(path)), "{words}",
                                 WordList(invocation.localizer).text()));
  return 0;
}

}  // namespace

Command completions_command() {
  return Command::of<CompletionsArgs>("completions", run,
                                      {positional<&CompletionsArgs::shell>("shell").required()})
      .needs(Preparation::none);
}

}  // namespace orvane::cli
